using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A key and a pad button that press a button while its screen is on top.</summary>
[ExecutionOrder(-10)] // notifications on the road read their keys before the car does
public sealed class KeyPress : Component
{
    static readonly List<KeyPress> all = [];

    [Needed] public Button Button = null!;
    public Key Key;
    public PadButton? Pad;
    public float Patience; // seconds to hold it, against slips on the pad's cross or beside the arrow keys

    float heldFor = float.PositiveInfinity;

    /// <summary>Raised when the key was released too early.</summary>
    public event Action? LetGo;

    /// <summary>Whether a button may show its key. It may not if the key would not work: under another screen, or while another button has the focus.</summary>
    public static bool IsNamedOn(SceneObject button) => (button.Get<KeyPress>() is not KeyPress keys || keys.IsEnabled && Focus.IsOnTop(button))
        && (button.Get<Button>() is not Button main || main.IsInteractable && (!main.Confirms || Focus.WouldConfirm(main)));

    /// <summary>Whether a visible button uses this key, so that it does nothing else.</summary>
    public static bool IsTaken(Key key)
    {
        foreach (var keys in all)
            if (keys.Key == key && Focus.IsOnTop(keys.Object)) return true;
        return false;
    }

    public static bool IsTaken(PadButton pad)
    {
        foreach (var keys in all)
            if (keys.Pad == pad && Focus.IsOnTop(keys.Object)) return true;
        return false;
    }

    protected override void Enabled()
    {
        all.Add(this);
        heldFor = float.PositiveInfinity;
    }

    protected override void Disabled() => all.Remove(this);

    protected override void Frame()
    {
        bool isPressed = Devices.WasPressed(Key) || Pad is { } pad && !Focus.IsResting && Devices.WasPressed(pad); // driving uses every pad button
        if (Patience > 0) isPressed = IsMeant(isPressed, Devices.IsHeld(Key) || Pad is { } held && Devices.IsHeld(held));
        if (!isPressed || !Focus.Reaches(Object) || Focus.LetsTouchesThrough(Object)) return;
        if (Focus.IsOpenToTouches(Object) && (Button.WasSeenBy(Key, Pad) || Key == Key.Escape)) Button.Press(); // nobody needs to read the way back
        Focus.UseUpKey(); // even if nothing was pressed
    }

    bool IsMeant(bool isPressed, bool isHeld)
    {
        bool waits = heldFor < Patience;
        if (isPressed)
        {
            heldFor = 0;
            if (Focus.Reaches(Object)) Focus.UseUpKey(); // it must not trigger anything else while it is held
        }
        else if (isHeld) heldFor += Clock.UnscaledFrameTime;
        else
        {
            heldFor = float.PositiveInfinity;
            if (waits && Focus.Reaches(Object)) LetGo?.Invoke();
            return false;
        }
        return waits && heldFor >= Patience;
    }
}

public static class Escapes
{
    /// <summary>Adds the way out of a screen: Escape, or B on a pad.</summary>
    public static void AddEscape(this Button button) =>
        button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (button, Key.Escape, PadButton.East));
}
