using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Words as a shape, to be cut out or painted instead of written.</summary>
public static class TextOutline
{
    const float Size = 1000; // letters are spaced in whole units

    static readonly Dictionary<(SKTypeface Face, ushort Letter), SKPath> emoji = [];

    /// <summary>Whether letters must be shaped together, as in Arabic, Hebrew or Hindi.</summary>
    public static bool IsJoined(string words) => Writing.IsJoined(words);

    /// <summary>The baseline of the words is at y 0, and they begin at x 0; y runs down. Capitals have the given height.</summary>
    public static SKPath Of(string words, Weight weight, float capitals)
    {
        using var whole = new SKPathBuilder();
        if (IsJoined(words)) _ = new TextBlock(words, new(Size, weight), isLiteral: true, outline: whole);
        else AddLetters(whole, words, weight);
        var outline = whole.Detach();
        using var own = new SKFont(Typeface.Own(weight).Face, Size);
        outline.Transform(SKMatrix.CreateScale(capitals / own.Metrics.CapHeight, capitals / own.Metrics.CapHeight));
        return outline;
    }

    static void AddLetters(SKPathBuilder whole, string words, Weight weight)
    {
        float at = 0;
        for (int i = 0; i < words.Length;)
        {
            int end = i + 1, character = char.IsSurrogatePair(words, i) ? char.ConvertToUtf32(words, i) : words[i];
            if (character > char.MaxValue) end++;
            var face = Typeface.For(character, weight);
            while (end < words.Length && !char.IsSurrogate(words[end]) && Typeface.For(words[end], weight) == face) end++;
            using var font = new SKFont(face.Face, Size);
            string run = words[i..end];
            using var path = font.GetTextPath(run, new SKPoint(at, 0));
            whole.AddPath(path);
            at += font.MeasureText(run);
            i = end;
        }
    }

    internal static void AddLetter(SKPathBuilder whole, SKFont font, ushort letter, SKPoint at)
    {
        using var path = font.GetGlyphPath(letter);
        if (path is { IsEmpty: false }) whole.AddPath(path, SKMatrix.CreateTranslation(at.X, at.Y));
        else
        {
            if (!emoji.TryGetValue((font.Typeface, letter), out var shape)) emoji[(font.Typeface, letter)] = shape = CutOut(font.Typeface, letter);
            whole.AddPath(shape, SKMatrix.CreateScaleTranslation(font.Size, font.Size, at.X, at.Y));
        }
    }

    /// <summary>Turns the picture of an emoji into a shape, one unit large: its bright parts, or all of it when it is mostly dark.</summary>
    static SKPath CutOut(SKTypeface face, ushort letter)
    {
        const int Side = 320, Em = 200, Left = 20, Foot = 240, Bright = 120; // pixels; the last one of 255
        const float Share = 0.8f; // larger ones reach over the edge of a number plate
        using var picture = new SKBitmap(Side, Side, SKColorType.Rgba8888, SKAlphaType.Premul);
        using var canvas = new SKCanvas(picture);
        using var font = new SKFont(face, Em);
        using var text = new SKTextBlobBuilder();
        text.AddRun([letter], font, new SKPoint(Left, Foot));
        using var blob = text.Build();
        using var ink = new SKPaint { Color = SKColors.White };
        canvas.Clear();
        canvas.DrawText(blob, 0, 0, ink);
        canvas.Flush();

        var pixels = picture.Pixels;
        int seen = pixels.Count(IsSeen), bright = pixels.Count(IsBright);
        using var region = new SKRegion();
        region.SetRects([.. RowsOf(pixels, bright > seen / 4 ? IsBright : IsSeen)]);
        var path = region.GetBoundaryPath() ?? new SKPath(); // a space has none
        path.Transform(SKMatrix.CreateTranslation(-Left, -Foot));
        path.Transform(SKMatrix.CreateScale(Share, Share, font.MeasureText([letter]) / 2, -TextStyle.Capitals * Em / 2));
        path.Transform(SKMatrix.CreateScale(1f / Em, 1f / Em));
        return path;

        static bool IsSeen(SKColor pixel) => pixel.Alpha > 127;
        static bool IsBright(SKColor pixel) => IsSeen(pixel) && Math.Max(pixel.Red, Math.Max(pixel.Green, pixel.Blue)) > Bright;

        static IEnumerable<SKRectI> RowsOf(SKColor[] pixels, Func<SKColor, bool> isPart)
        {
            for (int i = 0; i < pixels.Length; i++)
            {
                int first = i, end = (i / Side + 1) * Side;
                while (i < end && isPart(pixels[i])) i++;
                if (i > first) yield return SKRectI.Create(first % Side, first / Side, i - first, 1);
                if (i == end) i--; // the next row begins there
            }
        }
    }
}
