using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.Gauges;

/// <summary>
/// The driver's instrument: speed in the middle, revolutions as lane marks around it, fuel and heat on the outer ring. It takes plain numbers:
/// <code>
/// var gauge = screen.Child&lt;Gauge&gt;();
/// gauge.Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size, x: 34, y: 32);
/// gauge.Speed = 86; gauge.Revolutions = 6300; gauge.Gear = "3";
/// </code>
/// </summary>
public sealed class Gauge : Graphic
{
    public const float Size = 184;

    const float Radius = Size / 2, Ring = Radius - 11, Numbers = Ring - 14;
    const float From = -150, To = 150, Between = 1.6f; // degrees; 0 is up
    const float Sides = 147;                            // degrees of the outer ring for fuel, and as many for heat

    static readonly string[] speeds = [.. Enumerable.Range(0, 1000).Select(number => number.ToString())]; // prepared, so that driving creates no garbage
    static readonly SKPath needle = SKPath.ParseSvgPathData("M-3.2 -89L3.2 -89L1.6 -64L-1.6 -64z"); // pointing up, from 8 outside the ring to 17 inside

    /// <summary>In <see cref="Unit"/>.</summary>
    public float Speed;
    public string Unit = "KPH";

    /// <summary>Per minute.</summary>
    public float Revolutions;
    public float MostRevolutions = 10000, RedFrom = 8000;
    public string Gear = "N";

    /// <summary>How full the tank or the battery is, 0 to 1.</summary>
    public float Fuel = 1;
    public bool IsLow;

    /// <summary>From cold to too hot, 0 to 1.</summary>
    public float Heat;
    public bool IsHot, IsElectric;

    /// <summary>−1 when braking fully, 1 at full throttle; the digits lean accordingly.</summary>
    public float Pull;

    protected override void Draw(Pen pen)
    {
        float x = pen.Width / 2, y = pen.Height / 2;
        pen.Glow(x, y, Radius * 1.5f, Ink.Night.WithAlpha(176), core: 0.6f);
        DrawRevolutions(pen, x, y);
        DrawSides(pen, x, y);
        DrawSpeed(pen, x - 1, y - 3);
        pen.Text(Unit, x, y + 30, Letters.Micro, Ink.Soft, 0.5f);
        pen.Box(SKRect.Create(x - 14, y + Radius - 31, 28, 28), Ink.Light, 6);
        pen.Text(Gear, x, y + Radius - 17, Letters.Lead with { Weight = Weight.Bold }, Ink.Dark, 0.5f);
    }

    void DrawRevolutions(Pen pen, float x, float y)
    {
        int marks = Math.Clamp(Maths.CeilToInt(MostRevolutions / 1000), 1, 24), step = marks > 6 ? 2 : 1;
        float each = (To - From) / marks, now = From + Math.Clamp(Revolutions / 1000, 0, marks) * each;
        for (int i = 0; i < marks; i++)
        {
            bool isRed = i * 1000 >= RedFrom;
            float from = From + i * each + Between, to = from + each - 2 * Between;
            pen.Arc(x, y, Ring, from, to, isRed ? Ink.Error.WithAlpha(120) : Ink.Light.WithAlpha(62), 7);
            if (now > from) pen.Arc(x, y, Ring, from, MathF.Min(to, now), isRed ? Ink.Error : Ink.Light, 7);
        }
        for (int i = 0; i <= marks; i += step)
        {
            var at = On(x, y, Numbers, From + i * each);
            pen.Text(speeds[i], at.X, at.Y, Letters.Micro with { Track = 0 }, i * 1000 >= RedFrom ? Ink.Falling : Ink.Light.WithAlpha(190), 0.5f);
        }
        pen.Canvas.Save();
        pen.Canvas.Translate(x, y);
        pen.Canvas.RotateDegrees(now);
        pen.Path(needle, Ink.Ember);
        pen.Canvas.Restore();
    }

    /// <summary>Fuel fills the left half of the outer ring, heat the right half, both from below.</summary>
    void DrawSides(Pen pen, float x, float y)
    {
        float fuel = Maths.Clamp01(Fuel) * Sides, heat = Maths.Clamp01(Heat) * Sides;
        pen.Arc(x, y, Radius, From, From + Sides, Ink.Light.WithAlpha(50), 2.5f);
        pen.Arc(x, y, Radius, From, From + fuel, IsLow ? Ink.Falling : Ink.Light, 2.5f);
        pen.Arc(x, y, Radius, To - Sides, To, Ink.Light.WithAlpha(50), 2.5f);
        pen.Arc(x, y, Radius, To - heat, To, IsHot ? Ink.Falling : Ink.Light, 2.5f);
        var (left, right) = (On(x, y, Radius + 1, -164), On(x, y, Radius + 1, 164));
        pen.Icon(IsElectric ? Icons.Charge : Icons.Fuel, left.X - 5, left.Y, 14, Ink.Light);
        pen.Icon(Icons.Heat, right.X + 6, right.Y, 14, Ink.Light);
    }

    /// <summary>Room for three digits, so that nothing moves when the number grows; zeros in front are faint.</summary>
    void DrawSpeed(Pen pen, float x, float y)
    {
        int speed = Math.Clamp(Maths.RoundToInt(MathF.Abs(Speed)), 0, speeds.Length - 1), zeros = speed > 99 ? 0 : speed > 9 ? 1 : 2;
        var style = Letters.Speed with { Size = 52, Lean = speed == 0 ? 0 : 0.14f + MathF.Round(Pull * 5) * 0.02f };
        float digit = Pen.WidthOf("00", style) - Pen.WidthOf("0", style), left = x - Pen.WidthOf("000", style) / 2;
        if (zeros > 0) pen.Text(zeros == 1 ? "0" : "00", left, y, style, Ink.Light.WithAlpha(70));
        pen.Text(speeds[speed], left + zeros * digit, y, style, Ink.Text);
    }

    static Vector2 On(float x, float y, float radius, float angle)
    {
        var (sin, cos) = MathF.SinCos(angle * Maths.Radians);
        return new(x + radius * sin, y - radius * cos);
    }
}
