using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>An on-screen joystick: the knob follows the finger within its ring, and springs back when released.</summary>
public sealed class Joystick : Graphic, IPointerDown, IPointerUp, IPointerDrag
{
    public const float Size = 156;
    const float Knob = 34, Way = Size / 2 - Knob; // units

    static readonly (Icon Icon, int Side, int Up)[] arrows =
        [(Icons.Up, 0, 1), (Icons.Down, 0, -1), (Icons.Back, -1, 0), (Icons.Next, 1, 0)];

    /// <summary>x to the right, y up; at most 1 long.</summary>
    public Vector2 Value;

    public event Action<Vector2>? Moved;

    public Joystick() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Take(e);
    public void DragBegan(PointerEvent e) => Take(e);
    public void Dragged(PointerEvent e) => Take(e);
    public void DragEnded(PointerEvent e) => Set(Vector2.Zero);
    public void PointerUp(PointerEvent e) => Set(Vector2.Zero);

    /// <summary>If the joystick is hidden during a touch, it never receives the release.</summary>
    protected override void Disabled() => Set(Vector2.Zero);

    void Take(PointerEvent e)
    {
        var pulled = (Area.PartAt(e.Position) - new Vector2(0.5f)) * Size / Way;
        Set(pulled / MathF.Max(1, pulled.Length()));
    }

    void Set(Vector2 value)
    {
        Value = value;
        Moved?.Invoke(value);
    }

    protected override void Draw(Pen pen)
    {
        float x = pen.Width / 2, y = pen.Height / 2;
        pen.Glass(pen.Bounds, x, 0.5f);
        foreach (var (icon, side, up) in arrows) pen.Icon(icon, x + side * (x - 13), y - up * (y - 13), 13, Ink.Light.WithAlpha(150));
        x += Value.X * Way;
        y -= Value.Y * Way;
        pen.FloatingShadow(SKRect.Create(x - Knob, y - Knob, 2 * Knob, 2 * Knob), Knob, 12, 4);
        pen.Disc(x, y, Knob, Ink.Light.WithAlpha(238));
    }
}
