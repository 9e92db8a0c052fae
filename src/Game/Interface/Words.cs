using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Interface;

/// <summary>The translations in <c>content/words.json</c>: for each text one of every language but the first.</summary>
static class Words
{
    static readonly Lazy<Dictionary<string, string[]>> all = new(static () => Table.Read<Dictionary<string, string[]>>("words.json"));

    public static Dictionary<string, string> In(int language) => all.Value.ToDictionary(static text => text.Key, text => text.Value[language]);
}
