using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Settings;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>A button to hold down on a touch screen; it turns white while held, and a pedal as far as it is pressed.</summary>
public sealed class TouchPad : Graphic, IPointerDown, IPointerUp, IPointerDrag
{
    const float FullFrom = 0.45f, Least = 0.15f; // height of the finger that presses a pedal fully; depth at the lower edge

    public Icon Icon = Icons.Throttle;
    public float Radius;

    /// <summary>With an analogue throttle, the lower the finger, the less the pedal is pressed.</summary>
    public bool IsGasPedal;

    /// <summary>The remaining amount, as a ring around the button. Below 0 there is no ring.</summary>
    public float Left = -1;

    float depth; // 0 to 1

    public event Action<float>? Pressed;

    public TouchPad() => CatchesTouches = true;

    public void PointerDown(PointerEvent e) => Press(DepthAt(e));
    public void PointerUp(PointerEvent e) => Press(0);
    public void DragBegan(PointerEvent e) { }
    public void DragEnded(PointerEvent e) { }
    protected override void Disabled() => Press(0);

    public void Dragged(PointerEvent e)
    {
        if (depth > 0) Press(DepthAt(e));
    }

    float DepthAt(PointerEvent e) =>
        IsGasPedal && ControlSettingsRuntime.GetIsProgressiveGas() ? Math.Clamp(Area.PartAt(e.Position).Y / FullFrom, Least, 1) : 1;

    void Press(float wanted)
    {
        if (depth == wanted) return;
        depth = wanted;
        Pressed?.Invoke(depth);
    }

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        if (depth < 1) pen.Glass(box, Radius, 0.5f);
        pen.Canvas.Save();
        pen.Canvas.ClipRect(SKRect.Create(box.Left, box.Bottom - depth * box.Height, box.Width, depth * box.Height));
        pen.Box(box, Ink.Light.WithAlpha(238), Radius);
        pen.Canvas.Restore();
        pen.Icon(Icon, pen.Width / 2, pen.Height / 2, MathF.Min(pen.Width, pen.Height) * 0.42f, depth > 0.5f ? Ink.Dark : Ink.Text);
        if (Left < 0) return;
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360, Ink.Night.WithAlpha(130), 5);
        pen.Arc(pen.Width / 2, pen.Height / 2, pen.Width / 2 - 3, 0, 360 * Left, Ink.Gem, 5);
    }
}
