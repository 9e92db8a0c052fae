using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Words as a shape, for whatever is cut or painted rather than written.</summary>
public static class TextOutline
{
    const float Size = 1000; // letters are spaced in whole units

    /// <summary>Arabic, Hebrew, Hindi and others: a word is more than its letters in a row.</summary>
    public static bool IsJoined(string words) => Writing.IsJoined(words);

    /// <summary>The words stand on y 0 and begin at x 0; y runs down. Capitals have the given height.</summary>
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
}
