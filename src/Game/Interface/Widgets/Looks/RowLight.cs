/*
 * Paints a faint box that fades in while the focused control is this object or lies beneath it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>Lights up the row whose control has the focus.</summary>
public sealed class RowLight : Graphic
{
    const float Wider = 16; // units on either side

    Glide light;

    protected override void Draw(Pen pen)
    {
        bool isHere = false;
        // Climbs from the control through its parents, so one nested at any depth counts; running
        // out of parents leaves the light off.
        if (Focus.IsShown && Focus.Current is Control control)
            for (var at = control.Object; at != null && !isHere; at = at.Parent) isHere = at == Object;
        float strength = light.Towards(isHere, Motion.Hover);
        if (strength > 0) pen.Box(new(-Wider, 0, pen.Width + Wider, pen.Height), Ink.Light.WithAlpha((byte)(20 * strength)), Surfaces.Button);
    }
}
