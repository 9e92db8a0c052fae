/*
 * Draws a switch at the right end of its area from the state of a Toggle. One eased value, from 0
 * for off to 1 for on, drives the knob's position, the colours and the check, which keeps them in
 * step.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>A switch: green with a check when it is on.</summary>
public sealed class ToggleLook : Graphic, IContent
{
    [Needed] public Toggle Toggle = null!;
    Glide on, focus;

    public ToggleLook() => CatchesTouches = true;

    public float NaturalWidth => 44;
    public float HeightAt(float width) => 24;

    protected override void Draw(Pen pen)
    {
        var box = SKRect.Create(pen.Width - 44, pen.Height / 2 - 12, 44, 24);
        // The knob's centre stays 12 units inside either end, which leaves 44 − 24 = 20 units of
        // travel.
        float way = on.Towards(Toggle.IsOn, Motion.Hover), knob = box.Left + 12 + 20 * way;
        bool isOff = Toggle.State == ControlState.Off;
        pen.Box(box, Ink.Mix(Ink.Light.WithAlpha(40), isOff ? Ink.Success.WithAlpha(90) : Ink.Success, way), 12);
        pen.Disc(knob, box.MidY, 8.5f, Ink.Mix(isOff ? Ink.Faint : Ink.Light, Ink.Dark, way));
        if (way > 0.5f) pen.Icon(Icons.Check, knob, box.MidY, 10, Ink.Success);
        pen.FocusRing(box, 12, focus.Towards(Toggle.ShowsFocus, Motion.Hover));
    }
}
