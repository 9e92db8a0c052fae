using System.Text.RegularExpressions;

namespace Kestrava.Game.Interface;

/// <summary>Names and lines that players wrote, for places where tags work.</summary>
public static partial class PlayerText
{
    const string Spoiler = "<\u200B"; // an invisible letter, after which nothing is a tag

    /// <summary>Only the currencies' signs may work in a message; every other tag stays a word, and a line stays one line.</summary>
    public static string Harmless(string? text) => LineEnd().Replace(Tag().Replace(text ?? "", Spoiler), " ");

    /// <summary>A name has no signs at all.</summary>
    public static string HarmlessName(string? name) => LineEnd().Replace((name ?? "").Replace("<", Spoiler), " ");

    [GeneratedRegex("<(?!sprite=[0-3]>)")]
    private static partial Regex Tag();

    [GeneratedRegex(@"[\p{Cc}\u2028\u2029]+")]
    private static partial Regex LineEnd();
}
