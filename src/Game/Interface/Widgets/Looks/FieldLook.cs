/*
 * Draws the ground, outline and focus ring of a text field and leaves the text itself to
 * InputField.DrawText, called last so that it lies on top.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>The look of a text field.</summary>
public sealed class FieldLook : Graphic, IContent
{
    [Needed] public InputField Field = null!;
    Glide writing, focus;

    public FieldLook() => CatchesTouches = true;

    public float NaturalWidth => 240;
    public float HeightAt(float width) => 44;

    protected override void Draw(Pen pen)
    {
        float active = writing.Towards(Field.IsWriting, Motion.Hover);
        pen.Box(pen.Bounds, Ink.Light.WithAlpha((byte)(22 + 14 * active)), Surfaces.Button);
        pen.Outline(pen.Bounds, Ink.Light.WithAlpha((byte)(28 + 150 * active)), Surfaces.Button, 1);
        // While the player writes, the outline rises from 28 to 178 in opacity and marks the
        // field, so the focus ring gives way.
        pen.FocusRing(pen.Bounds, Surfaces.Button, focus.Towards(Field.ShowsFocus && !Field.IsWriting, Motion.Hover));
        Field.DrawText(pen, Field.State == ControlState.Off ? Ink.Faint : Ink.Text, Ink.Faint, Ink.Primary);
    }
}
