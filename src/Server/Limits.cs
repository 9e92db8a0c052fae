using System.Globalization;
using System.Text;

namespace Kestrava.Server;

/// <summary>Limits for what players may write and own. All input from outside is checked here before it is used.</summary>
static class Limits
{
    public const int MostMoney = 2_000_000_000; // games count in 32 bits
    public const int HighestPicture = 100_000, FirstPictures = 100; // new players get one of the first ones at random
    const int LongestId = 32, LongestName = 24;

    /// <summary>Cleans a name that others will read. Null when nothing is left of it.</summary>
    public static string? Name(string? wish, int longest = LongestName)
    {
        var name = new StringBuilder(longest);
        foreach (var letter in (wish ?? "").Trim().EnumerateRunes())
        {
            if (name.Length + letter.Utf16SequenceLength > longest) break;
            bool isMarkup = letter.Value is '<' or '>'; // the game would read it as tags for colour and size
            if (!isMarkup && IsSeen(letter)) name.Append(letter);
        }
        return name.ToString().Trim() is { Length: > 0 } tidy ? tidy : null;
    }

    /// <summary>Whether it shows in a line of text, or is an ordinary space.</summary>
    public static bool IsSeen(Rune letter) =>
        Rune.GetUnicodeCategory(letter) is not (UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.LineSeparator
            or UnicodeCategory.ParagraphSeparator or UnicodeCategory.PrivateUse or UnicodeCategory.OtherNotAssigned)
        && letter.Value is not (0x115F or 0x1160 or 0x2800 or 0x3164 or 0xFFA0); // letters that are drawn as blanks

    public static string Id(string? id) => id is { Length: > 0 and <= LongestId } ? id : throw new Refused(404, "Nobody and nothing has this id.");

    public static string Text(string? text, int longest, string what) =>
        text is { Length: > 0 } && text.Length <= longest ? text : throw new Refused(400, $"{what} must have 1 to {longest} characters.");

    public static int Between(int value, int least, int most, string what) =>
        value >= least && value <= most ? value : throw new Refused(400, $"{what} must lie between {least} and {most}.");
}
