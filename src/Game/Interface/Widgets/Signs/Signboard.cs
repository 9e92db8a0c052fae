/*
 * Three signs that draw themselves from their public fields and report a natural size to the
 * layout: an icon on a coloured square, a row of stars and a running light. They keep no state
 * between draws; the light takes its position from the unscaled clock.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>An icon on its own colour, with the inner border of a road sign when it is large.</summary>
public sealed class Signboard : Graphic, IContent
{
    const float BorderFrom = 56;

    public Icon Icon = Icons.Info;
    public float Size = 44;

    /// <summary>The number of things that wait there.</summary>
    public int Badge;

    public Signboard() => Color = Ink.Primary;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create((pen.Width - Size) / 2, (pen.Height - Size) / 2, Size, Size);
        var ink = Ink.On(Color);
        pen.Box(box, Color, Size * 0.25f);
        // The radius shrinks by the same 6% as the inset, from 0.25 to 0.19 of Size, which keeps
        // the border parallel to the corners.
        if (Size >= BorderFrom) pen.Outline(SKRect.Inflate(box, -Size * 0.06f, -Size * 0.06f), ink.WithAlpha(210), Size * 0.19f, Size * 0.025f);
        pen.Icon(Icon, box.MidX, box.MidY, Size * (Size >= BorderFrom ? 0.5f : 0.57f), ink);
        if (Badge > 0) pen.Badge(box.Right - 3, box.Top + 3, Badge);
    }
}

/// <summary>
/// Stars won come first, in gold; if Won exceeds Shown, the whole row is gold.
/// </summary>
public sealed class StarRow : Graphic, IContent
{
    public const int All = 3;

    public int Won, Shown = All;
    public float Size = 18;

    /// <summary>For stars directly on the picture of the world.</summary>
    public bool HasShadow;

    /// <summary>
    /// Stars are 1.22 sizes apart and the last gap is taken off: three at size 18 need 61.92. With
    /// no stars the result would be negative, hence the Max.
    /// </summary>
    public float NaturalWidth => Math.Max(0, Shown * Size * 1.22f - Size * 0.22f);
    public float HeightAt(float width) => Size;

    protected override void Draw(Pen pen)
    {
        var missing = Ink.Light.WithAlpha(HasShadow ? (byte)190 : (byte)60);
        for (int i = 0; i < Shown; i++) pen.Icon(Icons.Star, Size * (0.5f + i * 1.22f), pen.Height / 2, Size, i < Won ? Ink.Gold : missing, HasShadow);
    }
}

/// <summary>A light that runs along a line of dashes, again and again.</summary>
public sealed class RunningLane : Graphic, IContent
{
    const float Dash = 22, Gap = 7, Thickness = 5, Speed = 9; // units; dashes a second

    public float NaturalWidth => 7 * (Dash + Gap) - Gap;
    public float HeightAt(float width) => Thickness;

    protected override void Draw(Pen pen)
    {
        int count = Math.Max(1, (int)((pen.Width + Gap) / (Dash + Gap)));
        // The 4 extra steps let the tail leave the last dash before the head starts again: 7
        // dashes make a cycle of 11 steps.
        float left = (pen.Width - count * (Dash + Gap) + Gap) / 2, head = (float)(Clock.UnscaledTime * Speed % (count + 4));
        for (int i = 0; i < count; i++)
        {
            // The light fades over four dashes behind the head: with head at 2.5, dash 2 gets
            // 0.875, dash 0 gets 0.375 and dash 3, still ahead, gets 0.
            float behind = head - i, light = behind is >= 0 and < 4 ? 1 - behind / 4 : 0;
            var dash = SKRect.Create(left + i * (Dash + Gap), (pen.Height - Thickness) / 2, Dash, Thickness);
            pen.Box(dash, Ink.Light.WithAlpha(Surfaces.Part(0.18f + 0.82f * light)), 1.5f);
        }
    }
}
