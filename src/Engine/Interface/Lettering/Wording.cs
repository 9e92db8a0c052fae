using System.Text.RegularExpressions;

namespace Kestrava.Engine.Interface;

/// <summary>
/// The interface in another language. It is asked wherever a text is set, so that no screen knows of it; what has no translation stays as it is.
/// </summary>
public static partial class Wording
{
    const int MostKept = 4000;

    static readonly Dictionary<string, string> known = []; // also what stays as it is
    static IReadOnlyDictionary<string, string>? words;

    /// <summary>Grows with each change of the language.</summary>
    internal static int Version { get; private set; }

    /// <summary>From the texts as they were written to those of a language. "Day # of #" serves for every day. Null gives back the first language.</summary>
    public static void Speak(IReadOnlyDictionary<string, string>? language)
    {
        words = language;
        known.Clear();
        Version++;
    }

    internal static string Of(string text)
    {
        if (words is null || text.Length == 0) return text;
        if (known.TryGetValue(text, out string? translated)) return translated;
        if (known.Count >= MostKept) known.Clear();
        return known[text] = Translate(text, words);
    }

    static string Translate(string text, IReadOnlyDictionary<string, string> words)
    {
        if (words.TryGetValue(text, out string? same)) return same;
        var figures = Figure().Matches(text);
        if (figures.Count == 0 || !words.TryGetValue(Figure().Replace(text, "#"), out string? pattern)) return text;
        int next = 0;
        return Place().Replace(pattern, _ => figures[Math.Min(next++, figures.Count - 1)].Value);
    }

    [GeneratedRegex(@"\d+(?:[.,]\d+)*")]
    private static partial Regex Figure();

    [GeneratedRegex("#")]
    private static partial Regex Place();
}
