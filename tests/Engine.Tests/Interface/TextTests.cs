/*
 * Measures, wraps, draws and outlines text, and checks the results mostly against each other: one
 * width must equal or double another, so few expectations depend on the metrics of a font. The
 * constructor starts a new game with a fixed display size, one canvas and a short icon list before
 * each test case. New adds a Text to that canvas, and WidthOf measures through New. The outline
 * tests skip the canvas and read the points of an SKPath, in which Y grows downwards, so the
 * smallest Y is the top of the tallest letter.
 */
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Engine.Tests.Interface;

public class TextTests
{
    readonly List<string> lines = [];
    readonly Area screen;

    public TextTests()
    {
        // Begin has to come before the canvas is made, because it ends the objects of the game
        // before it.
        GameLoop.Begin();
        Display.Size = new(1280, 720);
        screen = Canvas.New("screen").Area;
        // Index 0 is a real icon, index 1 an empty entry and 77 lies beyond the list, which gives
        // the sprite tags below their three cases.
        RichText.Icons = [new(new Icon("M0 0h24v24H0z", ""), SKColors.Green), null];
    }

    Text New(string content, bool wraps = false)
    {
        var text = screen.Child<Text>();
        (text.Content, text.Wraps) = (content, wraps);
        return text;
    }

    /// <summary>
    /// Each call leaves one more Text on the screen.
    /// </summary>
    float WidthOf(string content) => New(content).NaturalWidth;

    /// <summary>
    /// A tag without its closing partner, a closing tag without an opening one and an empty icon
    /// entry all vanish, while "a &lt; b &gt; c" is no tag and keeps its signs.
    /// </summary>
    [Theory]
    [InlineData("<color=#FF7438>warm", "warm")]
    [InlineData("<color=white>a</color></size>b", "ab")]
    [InlineData("<size=100%>same</size>", "same")]
    [InlineData("a < b > c", "a < b > c")]
    [InlineData("<sprite=1>nothing there", "nothing there")]
    public void Formatting_tags_add_no_width(string written, string seen) => Assert.Equal(WidthOf(seen), WidthOf(written), 0.3f);

    [Fact]
    public void Size_tags_icons_and_bold_text_change_the_width()
    {
        // Both forms double the width because the default size is 15: 200% of 15 is 30.
        Assert.Equal(WidthOf("mm") * 2, WidthOf("<size=200%>mm"), 0.6f);
        Assert.Equal(WidthOf("mm") * 2, WidthOf("<size=30>mm"), 0.6f);
        Assert.InRange(WidthOf("<sprite=0>"), 15, 25);
        Assert.True(WidthOf("<b>width</b>") > WidthOf("width"));
    }

    [Fact]
    public void Unknown_tags_are_shown_as_text_and_logged_once()
    {
        void Listen(LogLevel level, string line) => lines.Add(line);
        Log.Written += Listen;
        // The extra 40 is room for the characters of the tag itself, which must be visible.
        Assert.True(WidthOf("<blonk=3>x") > WidthOf("x") + 40);
        Assert.Equal(WidthOf("x"), WidthOf("<sprite=77>x"), 0.3f);
        // Across the texts measured here both tags occur twice, yet only two lines may be logged,
        // one for each tag.
        WidthOf("<blonk=3>y <sprite=77>");
        // Log.Written outlives the test, so the listener has to be taken off again.
        Log.Written -= Listen;
        Assert.Equal(2, lines.Count);
    }

    [Fact]
    public void Literal_text_ignores_formatting_tags()
    {
        var text = New("<size=300>BIG");
        float obeyed = text.HeightAt(1000);
        // Set after a first measurement, so the height must be worked out anew. At size 300 the
        // line is 20 times as high as at 15, hence less than a tenth remains.
        text.IsLiteral = true;
        Assert.True(text.HeightAt(1000) < obeyed / 10);
    }

    /// <summary>
    /// The width has room for 7 of the 12 characters, so breaking anywhere would give two lines.
    /// The Japanese words with their endings or commas are 4 long and only one fits: three lines.
    /// The Chinese words are 2 long, so three of them fill 6 places and two lines are enough.
    /// </summary>
    [Theory]
    [InlineData("決めよう決めよう決めよう", "決めよう決めよ", 3)] // a sign and its hiragana stay together
    [InlineData("テスト、テスト、テスト、", "テスト、テスト", 3)] // nor is a loanword divided
    [InlineData("驾驶汽车驾驶汽车驾驶汽车", "驾驶汽车驾驶汽", 2)]
    public void Japanese_and_Chinese_text_wraps_between_words(string content, string fits, int lines) =>
        Assert.Equal(New("決").HeightAt(1000) * lines, New(content, wraps: true).HeightAt(WidthOf(fits) + 1), 0.1f);

    [Fact]
    public void Long_texts_wrap_at_words_shrink_or_are_cut()
    {
        const string sentence = "one two three four five six seven";
        var text = New(sentence, wraps: true);
        float line = text.HeightAt(10000);
        // At 0.45 of the width two lines could hold only 0.9 of the sentence, so it takes three.
        Assert.Equal(line * 3, text.HeightAt(text.NaturalWidth * 0.45f), 0.1f);
        Assert.Equal(line * 2, New("first\nsecond").HeightAt(1000), 0.1f);
        // Only the second line is halved: 1 + 0.5.
        Assert.Equal(line * 1.5f, New("first\n<line-height=50%>second").HeightAt(1000), 0.1f);

        text.Wraps = false;
        text.SmallestSize = 5;
        // On a single line the text shrinks to half its size, 7.5, which is still above the
        // smallest size of 5.
        Assert.Equal(line / 2, text.HeightAt(text.NaturalWidth / 2), 1);
        text.Cuts = true; // only what is still too long
        Assert.Equal(line / 2, text.HeightAt(text.NaturalWidth / 2), 1);
        // A ninth of the width would need a size of about 1.7. Shrinking stops at 5, a third of
        // 15, and the rest is cut.
        Assert.Equal(line / 3, text.HeightAt(text.NaturalWidth / 9), 0.1f);
        Assert.Equal(line, New("שלום עולם 123", wraps: true).HeightAt(1000), 0.1f);
    }

    [Fact]
    public void Broken_characters_and_tags_cause_no_errors()
    {
        foreach (string odd in (string[])
        [
            "\uD83D", "a\0b", "\uDBFF\uDFFF", "नमस्ते", "مرحبا 12 abc", "\n\n",
            "<<<>>>", "<size=>x", "<color=#12>x", "<size=-4>x", "<size=1e9>x",
        ])
        {
            var text = New(odd, wraps: true);
            // The sum is finite only if both the width and the height are.
            Assert.True(float.IsFinite(text.NaturalWidth + text.HeightAt(20)));
        }
        Pictures.Draw(); // and they can be drawn
    }

    [Theory]
    [InlineData("مرحبا بكم")]
    [InlineData("क्षत्रिय")]
    public void Arabic_and_Hindi_letters_join_in_text_outlines(string words)
    {
        // What a second time adds: a single one ends before its width does, and much before where a box stands for letters that no font has.
        string twice = $"{words} {words}";
        using SKPath one = Painted(words), two = Painted(twice);
        Assert.Equal(WidthOf(twice) - WidthOf(words), two.TightBounds.Right - one.TightBounds.Right, 0.5f);

        // The size has to correspond to the default 15 of the texts that WidthOf measures, or the
        // two differences could not agree.
        static SKPath Painted(string words) => TextOutline.Of(words, Weight.Medium, 15 * TextStyle.Capitals);
    }

    [Fact]
    public void Hebrew_text_outlines_run_from_right_to_left()
    {
        using var shape = TextOutline.Of("לאאא", Weight.Medium, 10); // only the first letter is tall
        // The tall letter is written first, so in a line that runs to the left its top lies in the
        // right half.
        Assert.True(shape.Points.MinBy(static point => point.Y).X > shape.TightBounds.MidX);
    }

    [Theory]
    [InlineData("١٠٠٠")] // only the one is tall
    [InlineData("ـ ١٠٠٠")] // behind a letter that runs to the left
    [InlineData("١٠٠٫٠٠")]
    public void Arabic_numbers_run_from_left_to_right(string words)
    {
        using var shape = TextOutline.Of(words, Weight.Medium, 10);
        float one = shape.Points.MinBy(static point => point.Y).X;
        // The one is the first digit, so it must stand in the left half, with nothing more than 3
        // units further left.
        Assert.InRange(one, shape.TightBounds.Left, shape.TightBounds.MidX);
        Assert.DoesNotContain(shape.Points, point => point.X < one - 3);
    }

    [Fact]
    public void Brackets_stay_around_a_number_in_right_to_left_text()
    {
        using var shape = TextOutline.Of("אאאאאא nnnn (1)", Weight.Medium, 10);
        float lowest = shape.Points.Max(static point => point.Y); // nothing else reaches so far down
        float[] brackets = [.. shape.Points.Where(point => point.Y > lowest - 0.5f).Select(static point => point.X)];
        // At size 10 the brackets must enclose one digit: closer than 4 they would have no room
        // for it, and further than 20 apart other words would stand between them.
        Assert.InRange(brackets.Max() - brackets.Min(), 4, 20);
    }

    /// <summary>
    /// The name is in Latin letters both times, so only the first word of the quoted message can
    /// decide the direction.
    /// </summary>
    [Theory]
    [InlineData("سباق إلى Harbour Steps", true)]
    [InlineData("Harbour Steps سباق", false)]
    public void A_chat_line_takes_the_direction_of_its_message(string said, bool runsLeft)
    {
        New($"<color=#FF0000>Ann:</color> {Wording.Quote}{said}{Wording.Quote}").Area.Hang(At.TopLeft, 300, 40);
        using var picture = Pictures.Draw();
        // Finds the leftmost column with a red pixel, which only the name has. First throws if
        // nothing red was drawn.
        int name = Enumerable.Range(0, 300).First(x => Enumerable.Range(0, 40).Any(y => picture.GetPixel(x, y) is { Red: > 200, Green: < 50 }));
        Assert.Equal(runsLeft, name > 100);
    }

    [Fact]
    public void Korean_is_drawn_even_without_a_Korean_font()
    {
        var shapes = new HashSet<string>();
        // The last part changes with each letter and has 28 forms. 11 shares no factor with 28, so
        // the steps reach them all while drawing about a thousand letters instead of 11,172.
        for (char letter = '가'; letter <= '힣'; letter += (char)11) // meets every first, middle and last part
        {
            using var shape = TextOutline.Of(letter.ToString(), Weight.Medium, 727);
            // Add returns false for an outline seen before, as when one box stood for several
            // letters.
            Assert.True(shapes.Add(shape.ToSvgPathData()), $"{letter} looks like another letter");
            Assert.True(shape.TightBounds is { Left: >= 0, Right: < 1000, Height: > 500 and < 1100 }, $"{letter} covers {shape.TightBounds}");
        }
        Assert.Equal(WidthOf("한국어") * 2, WidthOf("한국어한국어"), 0.3f);
        Assert.True(WidthOf("한국어") > WidthOf("한국") + 10);
    }
}
