/*
 * Splits tagged text into bare text and a list of spans that say which style applies from which
 * position. Read walks the characters and hands each possible tag to Obey, which changes the State
 * or refuses the tag. After each accepted tag Read records the current State as a span, counted in
 * positions of the bare text. Icons and the list of reported warnings are shared by all texts.
 */
using System.Globalization;
using System.Text;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// Tags in texts: <c>&lt;color=#RRGGBB&gt;</c> or a colour's name, <c>&lt;size=30&gt;</c> or <c>&lt;size=250%&gt;</c>, <c>&lt;b&gt;</c>,
/// <c>&lt;line-height=82%&gt;</c>, <c>&lt;sprite=n&gt;</c>. A tag that is never closed applies until the end; an unknown one is shown as it was written.
/// </summary>
public static class RichText
{
    /// <summary>
    /// Stands in the bare text for an icon, so that the icon takes up one character and has a
    /// position of its own.
    /// </summary>
    internal const char IconMark = '\uFFFC';

    static readonly HashSet<string> reported = [];

    /// <summary>What <c>&lt;sprite=n&gt;</c> shows. An empty place shows nothing.</summary>
    public static IReadOnlyList<TextIcon?> Icons { get; set; } = [];

    /// <summary>How a stretch of text differs from the text's own style.</summary>
    internal record struct Span(int Start, float Size, SKColor? Color = null, bool IsBold = false, float LineHeight = 1, TextIcon? Icon = null);

    /// <summary>The style that the tags so far have set.</summary>
    sealed class State(float size)
    {
        /// <summary>
        /// Percentages refer to this size and not to the enclosing tag's: in a text of size 20,
        /// 150% inside 50% gives 30.
        /// </summary>
        public readonly float OwnSize = size;
        public readonly Stack<SKColor?> Colors = new([null]);
        public readonly Stack<float> Sizes = new([size]);
        /// <summary>
        /// A flag and not a stack, so one closing tag ends bold however often it was opened.
        /// </summary>
        public bool IsBold;
        public float LineHeight = 1;

        public Span SpanAt(int start, TextIcon? icon = null) => new(start, Sizes.Peek(), Colors.Peek(), IsBold, LineHeight, icon);
    }

    /// <summary>Returns the text without tags, and lists where its style changes.</summary>
    internal static string Read(string text, float size, bool isLiteral, List<Span> spans)
    {
        spans.Clear();
        // There is a span at 0 even for empty or literal text. "a<b>c</b>" becomes "ac" with spans
        // at 0, 1 and 2.
        spans.Add(new(0, size));
        if (isLiteral || !text.Contains('<')) return text;

        var bare = new StringBuilder(text.Length);
        var state = new State(size);
        for (int at = 0; at < text.Length; at++)
        {
            int end = text[at] == '<' ? text.IndexOf('>', at) : -1;
            // A refused tag loses nothing: only its first character is copied and reading goes on
            // right behind it, so in "<x<b>" the inner tag still works.
            if (end < 0 || !Obey(text.AsSpan(at + 1, end - at - 1), state, out var icon))
            {
                bare.Append(text[at]);
                continue;
            }
            at = end;
            if (icon is not null)
            {
                // The icon's span covers just the mark; the span added after it starts one
                // character later and returns to plain text style.
                spans.Add(state.SpanAt(bare.Length, icon));
                bare.Append(IconMark);
            }
            spans.Add(state.SpanAt(bare.Length));
        }
        return bare.ToString();
    }

    static bool Obey(ReadOnlySpan<char> tag, State state, out TextIcon? icon)
    {
        icon = null;
        int equals = tag.IndexOf('=');
        var value = equals < 0 ? default : tag[(equals + 1)..].Trim('"');
        switch (equals < 0 ? tag : tag[..equals])
        {
            // A value that can't be read fails the condition, so the tag ends up refused and stays
            // visible.
            case "color" when ReadColor(value) is { } color:
                state.Colors.Push(color);
                return true;
            case "/color":
                // The lowest entry is the text's own style and stays, so surplus closing tags do
                // no harm and Peek finds a value.
                if (state.Colors.Count > 1) state.Colors.Pop();
                return true;
            case "size" when ReadSize(value, state.OwnSize) is { } size:
                state.Sizes.Push(size);
                return true;
            case "/size":
                if (state.Sizes.Count > 1) state.Sizes.Pop();
                return true;
            case "b" or "/b":
                state.IsBold = tag.Length == 1;
                return true;
            // With 100 as the base, "82%" and "82" both give 0.82.
            case "line-height" when ReadSize(value, 100) is { } percent:
                state.LineHeight = percent / 100;
                return true;
            case "sprite" when int.TryParse(value, NumberStyles.Integer, CultureInfo.InvariantCulture, out int index):
                // A sprite tag with a readable number is removed from the text even if there is no
                // such icon. An empty place is passed over without a warning.
                if (index >= 0 && index < Icons.Count) icon = Icons[index];
                else ReportOnce($"There is no text icon {index}");
                return true;
        }
        // Only what looks like a tag is reported, so that a "<" used as a sign in ordinary text,
        // as in "1 < 2 > 0", causes no warning.
        if (tag.Length is > 0 and < 40 && (char.IsAsciiLetter(tag[0]) || tag[0] == '/')) ReportOnce($"The text tag <{tag}> is unknown");
        return false;
    }

    /// <summary>
    /// Names must match in lower case. Eight digits have alpha last, while SKColor wants it first:
    /// 11223344 becomes 44112233.
    /// </summary>
    static SKColor? ReadColor(ReadOnlySpan<char> value) => value switch
    {
        "white" => SKColors.White,
        "black" => SKColors.Black,
        "red" => SKColors.Red,
        "green" => SKColors.Green,
        "blue" => SKColors.Blue,
        "yellow" => SKColors.Yellow,
        "orange" => SKColors.Orange,
        "grey" => SKColors.Gray,
        ['#', .. var digits] when digits.Length == 6 && uint.TryParse(digits, NumberStyles.HexNumber, null, out uint rgb) => new(0xFF000000 | rgb),
        ['#', .. var digits] when digits.Length == 8 && uint.TryParse(digits, NumberStyles.HexNumber, null, out uint rgba) => new(rgba >> 8 | rgba << 24),
        _ => null,
    };

    /// <summary>
    /// Returns null for anything but a number, read with a decimal point in every culture. Results
    /// are held between 0.1 and 400, so zero and negative sizes become 0.1.
    /// </summary>
    static float? ReadSize(ReadOnlySpan<char> value, float size)
    {
        bool isPart = value is [.., '%'];
        if (!float.TryParse(isPart ? value[..^1] : value, NumberStyles.Float, CultureInfo.InvariantCulture, out float number)) return null;
        return Math.Clamp(isPart ? size * number / 100 : number, 0.1f, 400);
    }

    static void ReportOnce(string line)
    {
        // Texts may be read again and again, so each line is logged once; after 100 different
        // lines new ones are dropped, which bounds the set.
        if (reported.Count < 100 && reported.Add(line)) Log.Warn(line);
    }
}
