using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Workshop.Colors;

/// <summary>A saved colour. A tap uses it; while held it grows, and after a second it is deleted.</summary>
public sealed class Tintwell_Preset : Component
{
    const float Enough = 1, Growth = 0.4f; // seconds, part of its size

    [Needed] public Tintwell picker = null!;
    [Needed] public Button button = null!;
    public int index;

    float pressTime;

    protected override void Created() => button.Clicked += () =>
    {
        if (pressTime < Enough) picker.OnPresetClicked(index);
    };

    protected override void Frame()
    {
        bool isPressed = button.State == ControlState.Pressed;
        pressTime = isPressed ? pressTime + Clock.UnscaledFrameTime : 0;
        Transform.LocalScale = new(1 + Growth * pressTime);
        if (pressTime >= Enough) picker.OnPresetRemoved(index); // this also destroys this component
    }
}
