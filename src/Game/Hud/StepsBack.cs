using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Events.Screens;

namespace Kestrava.Game.Hud;

/// <summary>
/// Fades out parts of the interface that hide the road: in the interior view, where the car has dials of its own, and after two minutes for things that are
/// learnt only once. They return while Alt is held, or when keys or pad can reach them from an open screen. Touch players always see them.
/// </summary>
public sealed class StepsBack : Component
{
    const float Learnt = 120;  // seconds
    const float Recalled = 4;  // seconds
    const float Speed = 4;     // a second

    bool isLearnt, namesKeys;
    float shownFor;
    Group group = null!;

    /// <param name="namesKeys">whether it shows keys for driving, which do something else while a screen such as the phone is open</param>
    public static StepsBack Add(Area part, bool isLearnt = false, bool namesKeys = false) =>
        part.Object.Add<StepsBack>(steps => (steps.group, steps.isLearnt, steps.namesKeys) = (part.Object.Add<Group>(), isLearnt, namesKeys));

    /// <summary>Shows the part again for a moment after a change, so that players see what their key press did.</summary>
    public void Recall() => shownFor = MathF.Min(shownFor, Learnt - Recalled);

    protected override void Frame()
    {
        if (isLearnt) shownFor += Clock.FrameTime;
        var cameras = CameraManager.Instance;
        bool isInside = cameras != null && cameras.IsInside;
        bool isShown = !EventUIController.ShowsResult // the result's sheet would cover half of it
            && !(namesKeys && Focus.HasPanel)
            && (DrivingWidgets.ForFingers || Devices.IsModifierHeld(Key.LeftAlt) || Focus.HasPanel && Focus.IsOnTop(Object)
                || !isInside && !(isLearnt && shownFor > Learnt));
        group.Alpha = Maths.MoveTowards(group.Alpha, isShown ? 1 : 0, Speed * Clock.UnscaledFrameTime);
        group.CatchesTouches = group.IsInteractable = isShown;
    }
}
