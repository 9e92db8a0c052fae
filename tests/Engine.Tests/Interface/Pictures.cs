/*
 * Runs the layout before painting, so tests see their latest changes without stepping the game
 * loop, and hands the caller a new bitmap each time.
 */
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Engine.Tests.Interface;

static class Pictures
{
    /// <summary>What the player would see, on black.</summary>
    public static SKBitmap Draw()
    {
        Canvases.Layout();
        var picture = new SKBitmap((int)Display.Size.X, (int)Display.Size.Y);
        using var canvas = new SKCanvas(picture);
        canvas.Clear(SKColors.Black);
        Canvases.Draw(canvas);
        return picture;
    }
}
