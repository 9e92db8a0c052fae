/*
 * Turns a line of text into one filled outline. The text is split at semicolons, each piece
 * becomes a path, and the paths are joined under an even-odd fill, so a piece lying inside another
 * cuts a hole. Pieces can nest: repeating and mirroring words read their own numbers, then parse
 * what remains as another piece.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>Parses the shapes in <c>content/parts/vinyls.json</c>, which explains their syntax.</summary>
public static class VinylShape
{
    public const float Side = 100; // units of the square in which shapes are drawn

    public static SKPath Read(string shape)
    {
        using var whole = new SKPathBuilder { FillType = SKPathFillType.EvenOdd };
        foreach (string piece in shape.Split(';', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries)) whole.AddPath(Piece(piece));
        return whole.Detach();
    }

    /// <summary>
    /// Text must not be empty, so a repeating word with nothing after its numbers throws.
    /// </summary>
    static SKPath Piece(string text)
    {
        string word = text[..Math.Max(1, text.IndexOf(' '))], rest = text[word.Length..].Trim();
        using var path = new SKPathBuilder();
        switch (word)
        {
            case "o":
                var circle = Take(3);
                path.AddCircle(circle[0], circle[1], circle[2]);
                break;
            case "star":
                var star = Take(3);
                int points = (int)star[0];
                // Corners alternate between two radii, clockwise from the top: "star 5 50 20"
                // gives ten, 36 degrees apart, at 50, 20, 50 and so on.
                path.AddPoly([.. Enumerable.Range(0, points * 2).Select(i =>
                {
                    var (x, y) = MathF.SinCos(i * MathF.PI / points);
                    return new SKPoint(x * star[1 + i % 2], -y * star[1 + i % 2]);
                })], true);
                break;
            case "word":
                var line = Take(3);
                var letters = TextOutline.Of(rest, Weight.Bold, 10);
                float size = line[0] / letters.TightBounds.Width;
                // Centred before scaling, so that the second number is the middle of the text and
                // the first its exact width.
                letters.Transform(SKMatrix.CreateTranslation(-letters.TightBounds.MidX, 0));
                letters.Transform(SKMatrix.CreateScaleTranslation(size, size, line[1], line[2]));
                return letters;
            case "turn":
                int times = (int)Take(1)[0];
                var one = Piece(rest);
                for (int i = 0; i < times; i++) path.AddPath(one, SKMatrix.CreateRotationDegrees(360f * i / times));
                break;
            case "row":
                var steps = Take(4);
                var cell = Piece(rest);
                // "row 3 2 10 20 o 0 0 4" puts circles at x 0, 10, 20 and y 0, 20.
                for (int y = 0; y < steps[1]; y++)
                    for (int x = 0; x < steps[0]; x++) path.AddPath(cell, SKMatrix.CreateTranslation(x * steps[2], y * steps[3]));
                break;
            case "both":
                var half = Piece(rest);
                path.AddPath(half);
                // Mirrored across x = 0; where the halves overlap, even-odd filling leaves a gap.
                path.AddPath(half, SKMatrix.CreateScale(-1, 1));
                break;
            default: return SKPath.ParseSvgPathData(text) ?? throw new FormatException(text);
        }
        return path.Detach();

        // Removes the numbers from the front of the rest, so it must run before the rest is used.
        float[] Take(int count)
        {
            string[] parts = rest.Split(' ', count + 1, StringSplitOptions.RemoveEmptyEntries);
            rest = parts.Length > count ? parts[count] : "";
            return [.. parts.Take(count).Select(static part => float.Parse(part, CultureInfo.InvariantCulture))];
        }
    }
}
