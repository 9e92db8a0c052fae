using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Engine.Interface;

public enum ScreenOrientation { LandscapeLeft, LandscapeRight, Portrait, PortraitUpsideDown }

/// <summary>What the interface needs to know about the screen. The window sets it, or a test.</summary>
public static class Display
{
    static Vector2? size;
    static Vector4? safeArea;

    /// <summary>In pixels.</summary>
    public static Vector2 Size
    {
        get => size ?? new(Renderer.Width, Renderer.Height);
        set => size = value;
    }

    /// <summary>The part without notches and round corners: left, bottom, width and height in pixels, counted from the lower left.</summary>
    public static Vector4 SafeArea
    {
        get => safeArea ?? new(Vector2.Zero, Size.X, Size.Y);
        set => safeArea = value;
    }

    public static ScreenOrientation Orientation { get; set; }

    /// <summary>Pixels of one unit: a screen of 16:9 is 1280 × 720 units, wider ones are wider, higher ones higher.</summary>
    public static float Scale => MathF.Min(Size.X / 1280, Size.Y / 720);

    internal static void Reset()
    {
        size = null;
        safeArea = null;
        Orientation = ScreenOrientation.LandscapeLeft;
    }
}
