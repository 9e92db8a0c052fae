using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Interface;

/// <summary>The translations in <c>content/words</c>: a file for each language but the first, with the game's texts and "#" for any figure.</summary>
static class Words
{
    public static Dictionary<string, string> In(string language) => Table.Read<Dictionary<string, string>>($"words/{language}.json");
}
