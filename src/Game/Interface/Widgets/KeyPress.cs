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
    public float PadPatience; // seconds for which the pad button must be held: a thumb slips on its cross

    float heldFor = float.PositiveInfinity;

    /// <summary>The pad button was let go before it counted.</summary>
    public event Action? LetGo;

    /// <summary>Whether a button may name its key: under another screen, such as the phone, or from beside another button, it would not answer to it.</summary>
    public static bool IsNamedOn(SceneObject button) => (button.Get<KeyPress>() is not KeyPress keys || keys.IsEnabled && Focus.IsOnTop(button))
        && (button.Get<Button>() is not Button main || !main.Confirms || Focus.WouldConfirm(main));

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
        bool isPressed = Devices.WasPressed(Key) || Pad is { } pad && !Focus.IsResting && IsMeant(pad); // on a pad every button drives
        if (!isPressed || !Focus.Reaches(Object) || Focus.LetsTouchesThrough(Object)) return;
        if (Focus.IsOpenToTouches(Object)) Button.Press();
        Focus.UseUpKey(); // a shield takes it like a click
    }

    bool IsMeant(PadButton pad)
    {
        if (PadPatience == 0) return Devices.WasPressed(pad);
        bool waits = heldFor < PadPatience;
        if (Devices.WasPressed(pad))
        {
            heldFor = 0;
            if (Focus.Reaches(Object)) Focus.UseUpKey(); // it switches nothing else while it waits
        }
        else if (Devices.IsHeld(pad)) heldFor += Clock.UnscaledFrameTime;
        else
        {
            heldFor = float.PositiveInfinity;
            if (waits && Focus.Reaches(Object)) LetGo?.Invoke();
            return false;
        }
        return waits && heldFor >= PadPatience;
    }
}

public static class Escapes
{
    /// <summary>The way out of a screen: Escape, or B on a pad.</summary>
    public static void AddEscape(this Button button) =>
        button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (button, Key.Escape, PadButton.East));
}
