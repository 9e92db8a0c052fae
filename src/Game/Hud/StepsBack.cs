using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Events.Screens;

namespace Kestrava.Game.Hud;

/// <summary>
/// Leaves the picture to the road: behind the wheel, where the car has dials of its own, and, for what one learns once, after two minutes.
/// Holding Alt brings it back, and so does a screen from which keys and pad come to it. Fingers need their buttons always.
/// </summary>
public sealed class StepsBack : Component
{
    const float Learnt = 120;  // seconds
    const float Recalled = 4;  // seconds
    const float Speed = 4;     // a second

    bool isLearnt, namesKeys;
    float shownFor;
    Group group = null!;

    /// <param name="namesKeys">of the road, which mean something else in an open screen such as the phone</param>
    public static StepsBack Add(Area part, bool isLearnt = false, bool namesKeys = false) =>
        part.Object.Add<StepsBack>(steps => (steps.group, steps.isLearnt, steps.namesKeys) = (part.Object.Add<Group>(), isLearnt, namesKeys));

    /// <summary>Something changed there: whoever pressed a key sees for a moment what it did.</summary>
    public void Recall() => shownFor = MathF.Min(shownFor, Learnt - Recalled);

    protected override void Frame()
    {
        if (isLearnt) shownFor += Clock.FrameTime;
        var cameras = CameraManager.Instance;
        bool isInside = cameras != null && cameras.IsInside;
        bool isShown = !EventUIController.ShowsResult // its sheet would cut them in two
            && !(namesKeys && Focus.HasPanel)
            && (DrivingWidgets.ForFingers || Devices.IsModifierHeld(Key.LeftAlt) || Focus.HasPanel && Focus.IsOnTop(Object)
                || !isInside && !(isLearnt && shownFor > Learnt));
        group.Alpha = Maths.MoveTowards(group.Alpha, isShown ? 1 : 0, Speed * Clock.UnscaledFrameTime);
        group.CatchesTouches = group.IsInteractable = isShown;
    }
}
