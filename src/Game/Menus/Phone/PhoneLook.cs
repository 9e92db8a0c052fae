/*
 * Draws the phone's body with its wallpaper, and the small battery sign of its status row. Both
 * are painted from their current bounds on each Draw, so they hold no state except the battery's
 * Level, which the owner sets.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Menus.Phone;

/// <summary>The phone's body, with an evening scene on its display.</summary>
public sealed class PhoneBody : Graphic
{
    /// <summary>
    /// PhoneManager insets its display by a Rim of its own, and the two must stay equal for the
    /// content to fit the painted display.
    /// </summary>
    const float Radius = 46, Rim = 9;

    static readonly SKColor night = new(0xFF141D49), violet = new(0xFF3B376F), dusk = new(0xFFB8614F);
    static readonly SKColor far = new(0xFF352B55), sun = new(0x5AFFB070), near = new(0xFF171A3A);

    public PhoneBody() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        pen.FloatingShadow(pen.Bounds, Radius, 60, 20, 0.67f);
        pen.Box(pen.Bounds, new(0xFF05060D), Radius);
        pen.Edge(pen.Bounds, Radius, 2.2f);
        var display = SKRect.Inflate(pen.Bounds, -Rim, -Rim);
        pen.Canvas.Save();
        // The inner radius is 46 - 9 = 37, so the rim keeps its width around the corners. The cut
        // holds until Restore, so shadow, body and edge have to be drawn before it.
        pen.Cut(display, Radius - Rim);
        // For a display 622 high with its top at 9, turn is 9 + 342.1, rounded to 351, and the
        // horizon lies about 81 above the bottom.
        float turn = MathF.Round(display.Top + display.Height * 0.55f), horizon = display.Bottom - display.Height * 0.13f;
        pen.Box(new(display.Left, display.Top, display.Right, turn + 1), night, violet); // overlaps the other part, or a line would show at some sizes
        pen.Box(new(display.Left, turn, display.Right, display.Bottom), violet, dusk);
        pen.Glow(display.Right - 60, horizon, 190, sun);
        for (int range = 0; range < 2; range++)
        {
            using var hills = new SKPathBuilder();
            hills.MoveTo(display.Left, display.Bottom);
            // Goes up to 6 past the right edge, so the last point never falls short of it: at a
            // width of 301 the points end at 306 and not at 300. The cut removes the excess.
            for (float x = display.Left; x <= display.Right + 6; x += 6)
                hills.LineTo(x, horizon + range * 34 - 24 * MathF.Sin(x * 0.017f + 1 + range * 2) - 9 * MathF.Sin(x * 0.043f + range));
            hills.LineTo(display.Right, display.Bottom);
            using var shape = hills.Detach();
            // The far range is painted first, and the near one, 34 lower, covers its foot.
            pen.Path(shape, range == 0 ? far : near);
        }
        pen.Box(SKRect.Create(display.MidX - 56, display.Bottom - 13, 112, 5), Ink.Light.WithAlpha(200), 2.5f); // a press there puts the phone away
        pen.Canvas.Restore();
    }
}

/// <summary>The battery level, red when it is low.</summary>
public sealed class BatterySign : Graphic, IContent
{
    /// <summary>
    /// Inclusive: a level of exactly 0.2 is already red.
    /// </summary>
    const float Low = 0.2f;

    public float Level = 1;

    public float NaturalWidth => 27;
    public float HeightAt(float width) => 12;

    protected override void Draw(Pen pen)
    {
        float top = pen.Height / 2 - 6;
        pen.Outline(SKRect.Create(0, top, 24, 12), Ink.Soft, 3.5f, 1);
        // The fill is at most 20 wide, so a level of 0.5 gives 10. Clamping keeps it inside the
        // outline if Level leaves the range 0 to 1.
        pen.Box(SKRect.Create(2, top + 2, 20 * Math.Clamp(Level, 0, 1), 8), Level <= Low ? Ink.Error : Ink.Light, 2);
        pen.Box(SKRect.Create(25, top + 4, 2, 4), Ink.Soft, 1);
    }
}
