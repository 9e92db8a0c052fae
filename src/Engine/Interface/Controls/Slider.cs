using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Interface;

/// <summary>A horizontal slider.</summary>
public sealed class Slider : Control, IPointerDrag
{
    float value;

    public float Minimum, Maximum = 1;

    /// <summary>The distance between possible values, from the minimum on; 0: any value.</summary>
    public float Step;

    /// <summary>How much an arrow key changes the value; 0: one step, or a twentieth of the range.</summary>
    public float KeyStep;

    /// <summary>Units from the left edge to the line, and from its end to the right edge: space for half a knob, and for the value as text.</summary>
    public float Before, Behind;

    public event Action<float>? Changed;

    /// <summary>The player has released the slider.</summary>
    public event Action<float>? Settled;

    public float Value
    {
        get => value;
        set
        {
            float old = this.value;
            SetWithoutNotifying(value);
            if (this.value != old) Changed?.Invoke(this.value);
        }
    }

    /// <summary>Where the value lies between minimum and maximum, 0 to 1.</summary>
    public float Part => Maximum > Minimum ? (value - Minimum) / (Maximum - Minimum) : 0;

    /// <summary>Where the value lies on the element, in units from its left edge.</summary>
    public float KnobAt => Before + Line * Part;

    float Line => Area.Width - Before - Behind;

    public void SetRange(float minimum, float maximum)
    {
        (Minimum, Maximum) = (minimum, maximum);
        SetWithoutNotifying(value);
    }

    public void SetWithoutNotifying(float wanted)
    {
        if (!float.IsFinite(wanted)) return;
        if (Step > 0) wanted = Minimum + MathF.Round((wanted - Minimum) / Step) * Step;
        value = Math.Clamp(wanted, Minimum, MathF.Max(Minimum, Maximum));
    }

    public override void PointerDown(PointerEvent e)
    {
        base.PointerDown(e);
        Follow(e);
    }

    public override void PointerUp(PointerEvent e)
    {
        base.PointerUp(e);
        if (IsUsable) Settled?.Invoke(value);
    }

    public void DragBegan(PointerEvent e) { }
    public void Dragged(PointerEvent e) => Follow(e);
    public void DragEnded(PointerEvent e) { }

    void Follow(PointerEvent e)
    {
        if (IsUsable && Line > 0) Value = Maths.Lerp(Minimum, Maximum, (Area.PartAt(e.Position).X * Area.Width - Before) / Line);
    }

    protected internal override bool Change(int direction)
    {
        float before = value;
        if (IsUsable) Value += direction * (KeyStep > 0 ? KeyStep : Step > 0 ? Step : (Maximum - Minimum) / 20);
        if (value == before) return false;
        Settled?.Invoke(value);
        return true;
    }
}
