using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>Pictures of decals for cards and lists. Single shapes are white, to be tinted.</summary>
public static class VinylPictures
{
    const int Side = 128;   // pixels
    const float Dark = 0.25f, Corner = 14; // brightness, 0 to 1; pixels
    const float Room = 1.06f, Longest = 2.4f; // margin around the decals; metres, of longer groups only the middle is shown

    static readonly Dictionary<int, Texture> shapes = [];

    public static Texture Of(VinylInfo info)
    {
        if (shapes.TryGetValue(info.netId, out var known) && known != null) return known;
        var decal = new VinylDecalData { netId = info.netId, scale = Vector2.One, color = Vector4.One, isText = info.isText, text = "Aa", isBold = true };
        return shapes[info.netId] = Of([decal]);
    }

    /// <summary>Shows decals together, in their colours. If they are on several sides of the car, only one side is shown.</summary>
    public static Texture Of(IEnumerable<VinylDecalData> decals)
    {
        var cuts = VinylPainter.Prepare(decals, References.VinylDatabase!);
        if (cuts.Count > 0 && cuts.Exists(cut => cut.Sheet != cuts[0].Sheet)) cuts.RemoveAll(cut => cut.Sheet != cuts[0].Sheet);
        var frame = SKRect.Empty;
        foreach (var cut in cuts) frame = frame.IsEmpty ? cut.Outline.TightBounds : SKRect.Union(frame, cut.Outline.TightBounds);
        if (frame.Width > Longest) frame = SKRect.Create(frame.MidX - Longest / 2, frame.Top, Longest, frame.Height);
        using var picture = new SKBitmap(Side, Side, SKColorType.Rgba8888, SKAlphaType.Premul);
        using var canvas = new SKCanvas(picture);
        canvas.Clear(SKColors.Transparent);
        if (cuts.Count > 0 && cuts.TrueForAll(static cut => IsDark(cut.Color))) DrawPaper(canvas);
        canvas.Translate(Side / 2f, Side / 2f);
        float size = Side / (MathF.Max(MathF.Max(frame.Width, frame.Height), 0.001f) * Room);
        canvas.Scale(size, -size);
        canvas.Translate(-frame.MidX, -frame.MidY);
        using var ink = new SKPaint { IsAntialias = true };
        foreach (var (outline, color, _) in cuts)
        {
            ink.ColorF = color;
            canvas.DrawPath(outline, ink);
        }
        canvas.Flush();
        return Texture.FromBitmap(picture, "decal");
    }

    static bool IsDark(SKColorF color) => MathF.Max(color.Red, MathF.Max(color.Green, color.Blue)) < Dark;

    /// <summary>A light ground for dark decals, because cards are dark.</summary>
    static void DrawPaper(SKCanvas canvas)
    {
        using var paper = new SKPaint { IsAntialias = true, Color = new(0xFFD9D4C8) };
        canvas.DrawRoundRect(0, 0, Side, Side, Corner, Corner, paper);
    }
}
