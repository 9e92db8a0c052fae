using HarfBuzzSharp;

namespace Kestrava.Engine.Interface;

/// <summary>In which direction letters run, and where a line may end.</summary>
static class Writing
{
    const string NeverFirst = "、。，．：；！？）」』】々ーっッゃゅょャュョ,.:;!?)…%", NeverLast = "（「『【";

    /// <summary>European letters count as one script, so that they keep their spacing beside each other.</summary>
    public static Script Of(int character)
    {
        var script = UnicodeFunctions.Default.GetScript(character);
        return script == Script.Greek || script == Script.Cyrillic ? Script.Latin : script;
    }

    /// <summary>Punctuation and the like, which go with the letters around them.</summary>
    public static bool IsShared(Script script) =>
        script == Script.Common || script == Script.Inherited || script == Script.Unknown;

    public static bool RunsLeft(int character) =>
        character is >= 0x0590 and <= 0x08FF and not (>= 0x0660 and <= 0x066C or >= 0x06F0 and <= 0x06F9) // Arabic figures run to the right
            or >= 0xFB1D and <= 0xFDFF or >= 0xFE70 and <= 0xFEFC or >= 0x10800 and <= 0x10FFF;

    /// <summary>
    /// Whether letters change beside each other, run to the left, or form one emoji together, so that a word is more than its letters in a row.
    /// </summary>
    public static bool IsJoined(string text) => text.Any(static letter => RunsLeft(letter) || char.IsSurrogate(letter)
        || letter is >= '\u0900' and <= '\u109F' or >= '\u1780' and <= '\u18AF' or >= '\u2300' and <= '\u2BFF' or '\uFE0F');

    public const byte Right = 0, Left = 1;
    const byte Figure = 2, Neutral = 3; // where a character wants to run

    /// <summary>
    /// The nesting of each character: even ones run to the right, odd ones to the left. Figures keep their order inside a text that runs to the left,
    /// and punctuation goes with its neighbours when they agree, else with the paragraph.
    /// </summary>
    public static void FindLevels(string text, Span<byte> levels)
    {
        byte paragraph = DirectionOf(text), before = paragraph;
        for (int i = 0; i < text.Length; i++)
        {
            if (IsStrong(text[i]) || IsPartOfName(text, i)) levels[i] = before = RunsLeft(text[i]) ? Left : Right;
            else levels[i] = char.IsDigit(text[i]) || IsPartOfFigure(text, i) ? before == Right ? Right : Figure : Neutral;
        }

        before = paragraph;
        for (int i = 0; i < text.Length; i++)
        {
            if (levels[i] != Neutral)
            {
                before = levels[i] == Right ? Right : Left;
                levels[i] = levels[i] == Right && paragraph == Left ? (byte)2 : levels[i];
                continue;
            }
            int end = i;
            while (end < text.Length && levels[end] == Neutral) end++;
            byte after = end == text.Length ? paragraph : levels[end] == Right ? Right : Left;
            byte direction = before == after ? before : paragraph;
            levels[i..end].Fill(direction == Right && paragraph == Left ? (byte)2 : direction);
            i = end - 1;
        }
        PairBrackets(text, levels, paragraph);
    }

    /// <summary>Both marks of "Civic (2012)" run alike: with the paragraph if something between them does, else with what stands before them.</summary>
    static void PairBrackets(string text, Span<byte> levels, byte paragraph)
    {
        for (int i = 0, opening = -1; i < text.Length; i++)
        {
            if (text[i] is '(' or '[') opening = i;
            if (text[i] is not (')' or ']') || opening < 0) continue;
            if (levels[(opening + 1)..i].Contains(paragraph)) levels[opening] = paragraph;
            levels[i] = levels[opening];
            opening = -1;
        }
    }

    /// <summary>"max_" must not become "_max" among Arabic words.</summary>
    static bool IsPartOfName(string text, int at) => text[at] == '_'
        && (at > 0 && char.IsAsciiLetterOrDigit(text[at - 1]) || at + 1 < text.Length && char.IsAsciiLetterOrDigit(text[at + 1]));

    /// <summary>The marks in 23:34:58, 1.8/3 and +50%, which would part it where letters run to the left.</summary>
    static bool IsPartOfFigure(string text, int at)
    {
        bool follows = at > 0 && char.IsDigit(text[at - 1]), precedes = at + 1 < text.Length && char.IsDigit(text[at + 1]);
        return text[at] switch
        {
            ':' or '.' or ',' or '/' or '٫' or '٬' => follows && precedes,
            '+' or '-' or '−' => precedes && !follows,
            '%' or '٪' or '°' => follows || precedes,
            _ => false,
        };
    }

    /// <summary>
    /// The first letter decides, behind "Ann: " that of what she wrote. A sentence of a language that runs to the left may begin with a name from another.
    /// </summary>
    public static byte DirectionOf(string text)
    {
        if (Wording.RunsLeft && text.Any(static letter => RunsLeft(letter))) return Left;
        foreach (char letter in text.AsSpan(Math.Max(0, text.IndexOf(Wording.Quote, StringComparison.Ordinal))))
            if (IsStrong(letter)) return RunsLeft(letter) ? Left : Right;
        return Right;
    }

    static bool IsStrong(char letter) => char.IsLetter(letter) || char.IsSurrogate(letter) || RunsLeft(letter);

    /// <summary>
    /// Whether a line may end behind this character. Chinese and Japanese have no spaces, but begin no line with the end of a sentence or of a word.
    /// </summary>
    public static bool MayBreakAfter(string text, int at) =>
        text[at] is ' ' or '-' or '\u200B'
        || at + 1 < text.Length && (IsIdeograph(text[at]) || IsIdeograph(text[at + 1]))
            && !NeverFirst.Contains(text[at + 1]) && !NeverLast.Contains(text[at]) && !IsWithinWord(text[at], text[at + 1]);

    /// <summary>Japanese words begin with a sign and end in hiragana; those from abroad are all katakana.</summary>
    static bool IsWithinWord(char letter, char next) => char.IsLetter(letter) && IsHiragana(next) || IsKatakana(letter) && IsKatakana(next);

    static bool IsIdeograph(char letter) => letter is >= '\u3040' and <= '\u9FFF';
    static bool IsHiragana(char letter) => letter is >= '\u3041' and <= '\u309F';
    static bool IsKatakana(char letter) => letter is >= '\u30A1' and <= '\u30FF' and not '・';
}
