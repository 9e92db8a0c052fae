using HarfBuzzSharp;

namespace Kestrava.Engine.Interface;

/// <summary>In which direction text runs, and where a line may break.</summary>
static class Writing
{
    const string NeverFirst = "、。，．：；！？）」』】々ーっッゃゅょャュョ,.:;!?)…%", NeverLast = "（「『【";

    /// <summary>Greek and Cyrillic count as Latin, so that letters of these scripts keep their spacing next to each other.</summary>
    public static Script Of(int character)
    {
        var script = UnicodeFunctions.Default.GetScript(character);
        return script == Script.Greek || script == Script.Cyrillic ? Script.Latin : script;
    }

    /// <summary>Punctuation and the like, which go with the letters around them.</summary>
    public static bool IsShared(Script script) =>
        script == Script.Common || script == Script.Inherited || script == Script.Unknown;

    public static bool RunsLeft(int character) =>
        character is >= 0x0590 and <= 0x08FF and not (>= 0x0660 and <= 0x066C or >= 0x06F0 and <= 0x06F9) // Arabic digits run to the right
            or >= 0xFB1D and <= 0xFDFF or >= 0xFE70 and <= 0xFEFC or >= 0x10800 and <= 0x10FFF;

    /// <summary>Whether a text must be shaped as a whole, because its letters change next to each other, run to the left, or combine to an emoji.</summary>
    public static bool IsJoined(string text) => text.Any(static letter => RunsLeft(letter) || char.IsSurrogate(letter)
        || letter is >= '\u0900' and <= '\u109F' or >= '\u1780' and <= '\u18AF' or >= '\u2300' and <= '\u2BFF' or '\uFE0F');

    public const byte Right = 0, Left = 1;
    const byte Figure = 2, Neutral = 3; // number within text that runs to the left; character without a direction of its own

    /// <summary>
    /// Finds the nesting level of each character: even levels run to the right, odd ones to the left. Numbers keep their order within text that runs to the
    /// left. Punctuation follows its neighbours if they agree, otherwise the paragraph.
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

    /// <summary>
    /// Gives both brackets of a pair the same direction: that of the paragraph if anything between them has it, otherwise that of the text before them.
    /// </summary>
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

    /// <summary>An underscore belongs to the name next to it: "max_" must not become "_max" within Arabic text.</summary>
    static bool IsPartOfName(string text, int at) => text[at] == '_'
        && (at > 0 && char.IsAsciiLetterOrDigit(text[at - 1]) || at + 1 < text.Length && char.IsAsciiLetterOrDigit(text[at + 1]));

    /// <summary>The signs in 23:34:58, 1.8/3 and +50%. Otherwise these would fall apart in text that runs to the left.</summary>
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
    /// The direction of a paragraph. Its first letter decides; after a name, as in "Ann: hello", the first letter of what Ann wrote. In a language that runs to
    /// the left, any such letter is enough, because a sentence may begin with a foreign name.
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
    /// Whether a line may break after this character. Chinese and Japanese have no spaces, but a line must not begin with a closing mark or the rest of a word.
    /// </summary>
    public static bool MayBreakAfter(string text, int at) =>
        text[at] is ' ' or '-' or '\u200B'
        || at + 1 < text.Length && (IsIdeograph(text[at]) || IsIdeograph(text[at + 1]))
            && !NeverFirst.Contains(text[at + 1]) && !NeverLast.Contains(text[at]) && !IsWithinWord(text[at], text[at + 1]);

    /// <summary>Japanese words begin with an ideograph and end in hiragana; foreign words are all katakana.</summary>
    static bool IsWithinWord(char letter, char next) => char.IsLetter(letter) && IsHiragana(next) || IsKatakana(letter) && IsKatakana(next);

    static bool IsIdeograph(char letter) => letter is >= '\u3040' and <= '\u9FFF';
    static bool IsHiragana(char letter) => letter is >= '\u3041' and <= '\u309F';
    static bool IsKatakana(char letter) => letter is >= '\u30A1' and <= '\u30FF' and not '・';
}
