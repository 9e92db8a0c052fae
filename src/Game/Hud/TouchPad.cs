using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud;

/// <summary>A button to hold down on a touch screen; it turns white while held.</summary>
public sealed class TouchPad : Graphic, IPointerDown, IPointerUp
{
    public Icon Icon = Icons.Throttle;
    public float Radius;
    public bool IsHeld;

    /// <summary>The remaining amount, as a ring around the button. Below 0 there is no ring.</summary>
    public float Left = -1;

    public event Action<bool>? Held;

    public TouchPad() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Hold(true);
    public void PointerUp(PointerEvent e) => Hold(false);
    protected override void Disabled() => Hold(false);

    void Hold(bool held)
    {
        if (IsHeld == held) return;
        IsHeld = held;
        Held?.Invoke(held);
    }

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        if (IsHeld) pen.Box(box, Ink.Light.WithAlpha(238), Radius);
        else pen.Glass(box, Radius, 0.5f);
        pen.Icon(Icon, pen.Width / 2, pen.Height / 2, MathF.Min(pen.Width, pen.Height) * 0.42f, IsHeld ? Ink.Dark : Ink.Text);
        if (Left < 0) return;
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360, Ink.Night.WithAlpha(130), 5);
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360 * Left, Ink.Gem, 5);
    }
}
