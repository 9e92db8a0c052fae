using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Interface;

/// <summary>The translations in <c>content/words</c>: one file for each language except English, with the game's texts; "#" stands for any number.</summary>
static class Words
{
    public static Dictionary<string, string> In(string language) => Table.Read<Dictionary<string, string>>($"words/{language}.json");
}
