using System.Text.RegularExpressions;
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Interface;

/// <summary>Names and lines that players wrote, for places where tags work.</summary>
public static partial class PlayerText
{
    const string Unseen = Wording.Quote;
    const string Spoiler = "<" + Unseen; // after which nothing is a tag

    /// <summary>Only the currencies' signs may work in a message; every other tag stays a word, and a line stays one line.</summary>
    public static string Harmless(string? text) => LineEnd().Replace(Tag().Replace(text ?? "", Spoiler), " ");

    /// <summary>A name has no signs at all. Only the game's own words have a translation: Jordan is a friend here and no country.</summary>
    public static string HarmlessName(string? name)
    {
        string text = LineEnd().Replace((name ?? "").Replace("<", Spoiler), " ");
        return Wording.Of(text) == text ? text : AsWritten(text);
    }

    /// <summary>What somebody says in the chat. It stands there for long, and the language may change meanwhile.</summary>
    public static string HarmlessLine(string? text) => AsWritten(Harmless(text));

    static string AsWritten(string text) => Unseen + text + Unseen;

    [GeneratedRegex("<(?!sprite=[0-3]>)")]
    private static partial Regex Tag();

    [GeneratedRegex(@"[\p{Cc}\u2028\u2029]+")]
    private static partial Regex LineEnd();
}
