using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A key and a pad button that do the same as a click on a button, while its screen is the one on top.</summary>
[ExecutionOrder(-10)] // a question on the road has its keys before the driver
public sealed class KeyPress : Component
{
    static readonly List<KeyPress> all = [];

    [Needed] public Button Button = null!;
    public Key Key;
    public PadButton? Pad;
    public float Patience; // seconds for which it must be held: a thumb slips on the pad's cross, and a finger beside the arrow keys

    float heldFor = float.PositiveInfinity;

    /// <summary>It was let go before it counted.</summary>
    public event Action? LetGo;

    /// <summary>Whether a button may name its key: under another screen, such as the phone, or from beside another button, it would not answer to it.</summary>
    public static bool IsNamedOn(SceneObject button) => (button.Get<KeyPress>() is not KeyPress keys || keys.IsEnabled && Focus.IsOnTop(button))
        && (button.Get<Button>() is not Button main || main.IsInteractable && (!main.Confirms || Focus.WouldConfirm(main)));

    /// <summary>Whether a button on top answers to the key, before anybody else.</summary>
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
        bool isPressed = Devices.WasPressed(Key) || Pad is { } pad && !Focus.IsResting && Devices.WasPressed(pad); // on a pad every button drives
        if (Patience > 0) isPressed = IsMeant(isPressed, Devices.IsHeld(Key) || Pad is { } held && Devices.IsHeld(held));
        if (!isPressed || !Focus.Reaches(Object) || Focus.LetsTouchesThrough(Object)) return;
        if (Focus.IsOpenToTouches(Object)) Button.Press();
        Focus.UseUpKey(); // a shield takes it like a click
    }

    bool IsMeant(bool isPressed, bool isHeld)
    {
        bool waits = heldFor < Patience;
        if (isPressed)
        {
            heldFor = 0;
            if (Focus.Reaches(Object)) Focus.UseUpKey(); // it switches nothing else while it waits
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
    /// <summary>The way out of a screen: Escape, or B on a pad.</summary>
    public static void AddEscape(this Button button) =>
        button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (button, Key.Escape, PadButton.East));
}
