using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// A Korean font for machines that have none, drawn with a round pen. A syllable is a first consonant, a vowel to its right, below it or both, and often a last
/// consonant under them. The more is stacked, the closer the lines and the finer the pen.
/// </summary>
sealed class Hangul
{
    const int Advance = 900, Width = 700, Height = 770, Top = 745; // units; without the pen's own width
    const int Grid = 12, PenGrid = 6; // units; similar syllables share their parts
    const float Finest = 0.6f; // of the distance between lines
    const char FirstSyllable = '가', LastSyllable = '힣', FirstLetter = 'ㄱ', FirstVowel = 'ㅏ', LastLetter = 'ㅣ', None = ' ';
    const string Firsts = "ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ";
    const string Lasts = " ㄱㄲㄳㄴㄵㄶㄷㄹㄺㄻㄼㄽㄾㄿㅀㅁㅂㅄㅅㅆㅇㅈㅊㅋㅌㅍㅎ";

    /// <summary>Lines on a square of 100 units, and the height that they need, in distances between lines.</summary>
    readonly record struct Shape(float Height, string Lines);

    static readonly Dictionary<char, Shape> consonants = new()
    {
        [None] = new(1, ""), ['ㄱ'] = new(1.4f, "M0 0H100V100"), ['ㄴ'] = new(1.3f, "M0 0V100H100"), ['ㄷ'] = new(1.5f, "M100 0H0V100H100"),
        ['ㄹ'] = new(2, "M0 0H100V50H0V100H100"), ['ㅁ'] = new(1.5f, "M0 0H100V100H0z"), ['ㅂ'] = new(1.7f, "M0 0V100H100V0M0 46H100"),
        ['ㅅ'] = new(1.5f, "M50 0V14Q48 68 0 100M50 14Q52 68 100 100"), ['ㅇ'] = new(1.7f, "M50 0A50 50 0 0 1 50 100A50 50 0 0 1 50 0z"),
        ['ㅈ'] = new(1.7f, "M2 0H98M50 0V18Q48 72 0 100M50 18Q52 72 100 100"),
        ['ㅊ'] = new(2.3f, "M32 0H68M2 30H98M50 30V44Q48 80 0 100M50 44Q52 80 100 100"),
        ['ㅋ'] = new(1.6f, "M0 0H100V100M0 48H100"), ['ㅌ'] = new(2, "M100 0H0V100H100M0 50H100"),
        ['ㅍ'] = new(1.5f, "M0 0H100M0 100H100M28 0V100M72 0V100"),
        ['ㅎ'] = new(2.7f, "M32 0H68M0 29H100M50 55A36 22.5 0 0 1 50 100A36 22.5 0 0 1 50 55z"),
    };

    /// <summary>Two consonants have another shape when a vowel is on their right.</summary>
    static readonly Dictionary<char, string> beforeStem = new() { ['ㄱ'] = "M4 0H96Q94 68 0 100", ['ㅋ'] = "M4 0H96Q94 68 0 100M0 46H90" };

    static readonly Dictionary<char, string> pairs = new()
    {
        ['ㄲ'] = "ㄱㄱ", ['ㄸ'] = "ㄷㄷ", ['ㅃ'] = "ㅂㅂ", ['ㅆ'] = "ㅅㅅ", ['ㅉ'] = "ㅈㅈ",
        ['ㄳ'] = "ㄱㅅ", ['ㄵ'] = "ㄴㅈ", ['ㄶ'] = "ㄴㅎ", ['ㄺ'] = "ㄹㄱ",
        ['ㄻ'] = "ㄹㅁ", ['ㄼ'] = "ㄹㅂ", ['ㄽ'] = "ㄹㅅ", ['ㄾ'] = "ㄹㅌ", ['ㄿ'] = "ㄹㅍ", ['ㅀ'] = "ㄹㅎ", ['ㅄ'] = "ㅂㅅ",
    };

    /// <summary>In the order of the syllables: the flat part below the first consonant, and the upright part to its right.</summary>
    static readonly string[] vowels =
    [
        " ㅏ", " ㅐ", " ㅑ", " ㅒ", " ㅓ", " ㅔ", " ㅕ", " ㅖ",
        "ㅗ ", "ㅗㅏ", "ㅗㅐ", "ㅗㅣ", "ㅛ ", "ㅜ ", "ㅜㅓ", "ㅜㅔ", "ㅜㅣ", "ㅠ ", "ㅡ ", "ㅡㅣ", " ㅣ",
    ];

    /// <summary>Upright vowels: width, space on the left, lines.</summary>
    static readonly Dictionary<char, (float Width, float Room, string Lines)> stems = new()
    {
        ['ㅣ'] = (0, 26, "M0 0V100"), ['ㅏ'] = (18, 20, "M0 0V100M0 46H100"), ['ㅑ'] = (18, 20, "M0 0V100M0 33H100M0 60H100"),
        ['ㅐ'] = (24, 18, "M0 0V100M100 0V100M0 46H100"), ['ㅒ'] = (24, 18, "M0 0V100M100 0V100M0 33H100M0 60H100"),
        ['ㅓ'] = (18, 17, "M100 0V100M0 46H100"), ['ㅕ'] = (18, 17, "M100 0V100M0 33H100M0 60H100"),
        ['ㅔ'] = (36, 16, "M100 0V100M40 0V100M0 46H40"), ['ㅖ'] = (36, 16, "M100 0V100M40 0V100M0 33H40M0 60H40"),
    };

    /// <summary>Flat vowels: space above, height and space below, all in distances between lines, and lines.</summary>
    static readonly Dictionary<char, (float Above, float Height, float Below, string Lines)> bars = new()
    {
        [None] = (0, 0, 1, ""), ['ㅡ'] = (1, 0, 1, "M0 0H100"),
        ['ㅗ'] = (0.5f, 0.9f, 1, "M0 100H100M50 0V100"), ['ㅛ'] = (0.5f, 0.9f, 1, "M0 100H100M30 0V100M70 0V100"),
        ['ㅜ'] = (1, 0.8f, 0.6f, "M0 0H100M50 0V100"), ['ㅠ'] = (1, 0.8f, 0.6f, "M0 0H100M30 0V100M70 0V100"),
    };

    readonly FontFile file = new(Advance);
    readonly Dictionary<(string, SKRectI, int), int> parts = [];
    readonly float stroke;

    Hangul(float stroke)
    {
        this.stroke = stroke;
        for (char letter = FirstSyllable; letter <= LastSyllable; letter++)
        {
            var (start, last) = Math.DivRem(letter - FirstSyllable, Lasts.Length);
            file.Place(letter, Compose(Firsts[start / vowels.Length], vowels[start % vowels.Length], Lasts[last]));
        }
        for (char letter = FirstLetter; letter < FirstVowel; letter++) file.Place(letter, Compose(letter, "  ", None));
        for (char letter = FirstVowel; letter <= LastLetter; letter++) file.Place(letter, Compose(None, vowels[letter - FirstVowel], None));
    }

    public static bool Has(int character) => character is >= FirstSyllable and <= LastSyllable or >= FirstLetter and <= LastLetter;

    /// <param name="stroke">Width of the pen, in parts of the size.</param>
    public static byte[] MakeFont(float stroke) => new Hangul(stroke * FontFile.UnitsPerEm).file.ToArray();

    int Compose(char first, string vowel, char last)
    {
        bool isClosed = last != None, hasBar = vowel[0] != None, hasStem = vowel[1] != None;
        var bar = bars[vowel[0]];
        float height = HeightOf(first), whole = height + bar.Above + bar.Height + (isClosed ? bar.Below + HeightOf(last) : 0);
        float top = isClosed || hasBar ? 0 : 10, end = isClosed ? 100 : vowel[0] is 'ㅜ' or 'ㅠ' ? 100 : hasBar ? 90 : 84;
        float line = (end - top) / whole, pen = MathF.Min(stroke, Finest * line * Height / 100);

        var joined = new List<int>();
        float right = 100, middle = top + height * line;
        if (hasStem)
        {
            var (width, room, lines) = stems[vowel[1]];
            right -= width + room;
            joined.Add(Draw(lines, new(100 - width, 0, 100, isClosed ? end - (HeightOf(last) + 0.8f) * line : 100), pen));
        }
        float indent = hasStem ? 0 : 12;
        AddConsonant(first, new(indent, top, right - indent, middle), hasStem && !hasBar);
        if (hasBar)
        {
            middle += bar.Above * line;
            joined.Add(Draw(bar.Lines, new(0, middle, hasStem ? right + 8 : right, middle + bar.Height * line), pen));
        }
        if (isClosed) AddConsonant(last, new(12, end - HeightOf(last) * line, hasStem ? 100 : 88, end), false);
        return file.Join(joined);

        void AddConsonant(char letter, SKRect box, bool isBeforeStem)
        {
            if (letter == None) return;
            if (pairs.TryGetValue(letter, out string? pair))
            {
                float half = box.Width * 0.41f;
                AddConsonant(pair[0], box with { Right = box.Left + half }, isBeforeStem);
                AddConsonant(pair[1], box with { Left = box.Right - half }, isBeforeStem);
                return;
            }
            if (letter == 'ㅇ') box.Inflate(MathF.Min(0, (box.Height * 1.25f - box.Width) / 2), 0);
            joined.Add(Draw(isBeforeStem && beforeStem.TryGetValue(letter, out string? leaning) ? leaning : consonants[letter].Lines, box, pen));
        }
    }

    static float HeightOf(char consonant) =>
        pairs.TryGetValue(consonant, out string? pair) ? MathF.Max(HeightOf(pair[0]), HeightOf(pair[1])) : consonants[consonant].Height;

    /// <summary>The same lines at the same place are drawn once for all syllables.</summary>
    int Draw(string lines, SKRect box, float pen)
    {
        static int Snap(float part, int whole) => (int)MathF.Round(part * whole / 100 / Grid) * Grid;

        var place = new SKRectI(Snap(box.Left, Width), Snap(box.Top, Height), Snap(box.Right, Width), Snap(box.Bottom, Height));
        int width = (int)pen / PenGrid * PenGrid;
        if (parts.TryGetValue((lines, place, width), out int part)) return part;
        using var path = SKPath.ParseSvgPathData(lines);
        path.Transform(new SKMatrix(place.Width / 100f, 0, place.Left + (Advance - Width) / 2, 0, -place.Height / 100f, Top - place.Top, 0, 0, 1));
        using var paint = new SKPaint { Style = SKPaintStyle.Stroke, StrokeWidth = width, StrokeCap = SKStrokeCap.Round, StrokeJoin = SKStrokeJoin.Round };
        using var outline = paint.GetFillPath(path);
        return parts[(lines, place, width)] = file.Add(outline);
    }
}
