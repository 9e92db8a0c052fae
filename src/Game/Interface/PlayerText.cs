using System.Text.RegularExpressions;
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Interface;

/// <summary>Makes names and messages from players safe for texts that support tags.</summary>
public static partial class PlayerText
{
    const string Unseen = Wording.Quote;
    const string Spoiler = "<" + Unseen; // a bracket that cannot start a tag

    /// <summary>For messages: only the currency icons work; other tags are shown as plain text, and line breaks become spaces.</summary>
    public static string Harmless(string? text) => LineEnd().Replace(Tag().Replace(text ?? "", Spoiler), " ");

    /// <summary>For names: no tags work, and a name that is also one of the game's words is not translated. Jordan is a friend here, not a country.</summary>
    public static string HarmlessName(string? name)
    {
        string text = LineEnd().Replace((name ?? "").Replace("<", Spoiler), " ");
        return Wording.Of(text) == text ? text : AsWritten(text);
    }

    /// <summary>For chat messages: they are never translated, even if the language changes while they are shown.</summary>
    public static string HarmlessLine(string? text) => AsWritten(Harmless(text));

    static string AsWritten(string text) => Unseen + text + Unseen;

    [GeneratedRegex("<(?!sprite=[0-3]>)")]
    private static partial Regex Tag();

    [GeneratedRegex(@"[\p{Cc}\u2028\u2029]+")]
    private static partial Regex LineEnd();
}
