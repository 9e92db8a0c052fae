using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Interface;

/// <summary>
/// The control on which keys and gamepad act. Arrows move the focus only while a <see cref="FocusPanel"/> is open, so that they are free for driving. Moving
/// the mouse hides the focus; an arrow or a stick shows it again where it was.
/// </summary>
public static class Focus
{
    const float FirstRepeat = 0.4f, NextRepeats = 0.11f; // seconds until a held direction repeats
    const double FillsWithin = 0.5; // seconds that a new screen may take to create its controls
    const double StillDrives = 1; // seconds until a driver notices that a screen has opened
    const double StillTaps = 0.7, MostTaps = 2; // seconds between two taps on the handbrake, and for how long they may continue after a screen has opened
    const double StillWrites = 2; // seconds until a player who is typing notices that a screen has opened

    static readonly List<FocusPanel> panels = [];
    static Control? current, pressed;
    static bool isUntouched; // the screen is new, and the player has not moved the focus yet
    static SceneObject? row; // the parent of the current control
    static Vector2 place;    // the middle of the current control, in pixels
    static Vector2 direction;
    static bool isSteering; // the stick was used for driving, and has not been at rest since
    static double repeatsAt;
    static bool? changesValue; // fixed for as long as a direction is held, so that the focus does not move on when a value reaches its end
    static long typingEnded = long.MaxValue; // the frame in which the player stopped typing
    static long changedAt = -1;              // the frame in which a panel opened or closed, or a key was used up
    static double actsFrom, entersFrom, restedAt, openedAt, pressedAt = double.NegativeInfinity;

    public static Control? Current => current != null && current.IsActiveAndEnabled ? current : null;

    /// <summary>The control that had the focus last, even if it has been switched off since.</summary>
    public static Control? Last => current;

    public static bool IsShown { get; private set; }

    /// <summary>A screen or dialog is open, so keys and mouse are meant for it.</summary>
    public static bool HasPanel => panels.Count > 0;

    /// <summary>The screen or dialog on top.</summary>
    public static SceneObject? Screen => HasPanel ? panels[^1].Object : null;

    public static void Set(Control? control)
    {
        isUntouched = false;
        Choose(control);
    }

    static void Choose(Control? control)
    {
        if (current == control) return;
        var old = Current;
        current = control;
        if (old != null) old.FocusLost();
        if (control != null) control.FocusGained();
    }

    /// <summary>
    /// When the player began to see what is on top now: a screen or dialog has opened, the one above it has closed, or the focus has moved on by itself.
    /// </summary>
    internal static double OnTopSince => openedAt;

    /// <summary>
    /// Whether keys and gamepad are meant for an element: it belongs to the top screen, or none is open. False for the rest of a frame in which a key opened or
    /// closed a screen, because the next screen must not react to the same key.
    /// </summary>
    public static bool Reaches(SceneObject element) => !IsKeyUsedUp && IsOnTop(element);

    /// <summary>Whether the key pressed in this frame has already opened or closed a screen, or pressed a button there.</summary>
    public static bool IsKeyUsedUp => changedAt == Clock.Frame;

    /// <summary>The same for hints that show keys: they stay visible in a frame in which a key was used up.</summary>
    public static bool IsOnTop(SceneObject element) => Panel is not FocusPanel panel || IsWithin(element, panel.Object)
        || panel.IsOpen && FocusFrame.All.Exists(frame => IsWithin(element, frame.Object));

    /// <summary>
    /// Call this when a key has been handled: nothing else reacts to it in this frame, and an accidental second press does not act on what it has opened.
    /// </summary>
    public static void UseUpKey() => (changedAt, pressed, pressedAt) = (Clock.Frame, null, Clock.UnscaledTime);

    /// <summary>
    /// Call this when a screen opens by itself: for a moment, it ignores keys that are also used for driving, because the player still means the car.
    /// </summary>
    public static void Rest()
    {
        restedAt = Clock.UnscaledTime;
        actsFrom = Clock.UnscaledTime + StillDrives;
        if (Devices.IsTyping) actsFrom = entersFrom = Clock.UnscaledTime + StillWrites;
    }

    public static bool IsResting => Clock.UnscaledTime < actsFrom;

    /// <summary>Whether a screen has just opened while the player was typing, so that the next keys are not meant for it.</summary>
    public static bool IsStillWriting => Clock.UnscaledTime < entersFrom;

    /// <summary>
    /// Whether the space bar or the stick has another use at the moment, even while a screen is open. Enter still presses buttons, and the directional pad
    /// still moves the focus.
    /// </summary>
    public static (bool Space, bool Stick) Taken { get; set; }

    /// <summary>Whether arrows, directional pad or stick are held in a direction, even if that only steps through the options of a choice.</summary>
    public static bool IsLed => direction != Vector2.Zero;

    /// <summary>Whether keys or gamepad are changing a value right now. It is final only when they are released.</summary>
    public static bool IsPulling => Current is Grip { IsHeld: true } || direction != Vector2.Zero && changesValue == true;

    internal static bool IsWithin(SceneObject element, SceneObject top)
    {
        for (var at = element; at != null; at = at.Parent)
            if (at == top) return true;
        return false;
    }

    internal static FocusPanel? Panel => panels.Count > 0 ? panels[^1] : null;

    internal static void Open(FocusPanel panel)
    {
        changedAt = Clock.Frame;
        int at = panels.Count;
        while (!panel.StaysOnTop && at > 0 && panels[at - 1].StaysOnTop) at--;
        panels.Insert(at, panel);
        if (Panel != panel) return; // it has opened below a panel that stays on top
        panel.Returns = Current is Control before && !IsWithin(before.Object, panel.Object) ? before : null;
        panel.Left = (row, place);
        Choose(Arrows.FindFirst(panel));
        (isUntouched, row, openedAt) = (true, null, Clock.UnscaledTime);
        IsShown |= Devices.LastUsed == DeviceKind.Pad; // its first press acts at once, so the player must see where
        repeatsAt = double.MaxValue; // a direction that is still held was meant for the previous screen
    }

    internal static void Close(FocusPanel panel)
    {
        changedAt = Clock.Frame;
        bool wasLast = Panel == panel;
        panels.Remove(panel);
        if (!wasLast) return;
        openedAt = Clock.UnscaledTime; // this applies to the screen below
        Set(panel.Returns != null && panel.Returns.IsActiveAndEnabled ? panel.Returns : null);
        (row, place) = panel.Left; // the player's answer may have removed the control that had the focus
    }

    internal static void PointerPressed(SceneObject? over)
    {
        IsShown = false;
        for (var at = over; at != null; at = at.Parent)
        {
            if (at.Get<Control>() is not Control control || !control.IsUsable) continue;
            Set(control);
            return;
        }
        if (Current is InputField) Set(null);
    }

    /// <summary>Gives the keyboard back to the game in the next frame. In this one, the key that ended the typing would also close the screen.</summary>
    internal static void EndTyping() => typingEnded = Clock.Frame;

    internal static void BeginTyping()
    {
        typingEnded = long.MaxValue;
        Devices.IsTyping = true;
    }

    internal static void Update()
    {
        if (Clock.Frame > typingEnded)
        {
            typingEnded = long.MaxValue;
            Devices.IsTyping = false;
        }
        if (Devices.LastUsed is DeviceKind.Mouse or DeviceKind.Touch && (Devices.MouseMove != Vector2.Zero || Devices.Touches.Count > 0)) IsShown = false;
        if (Devices.IsTyping) LeaveField();
        else TypeIntoField();
        if (Devices.IsTyping) return;
        var wanted = Held();
        if (Panel is not FocusPanel panel)
        {
            (direction, changesValue) = (wanted, null); // a direction still held for braking must not move the focus when a screen opens
            return;
        }
        if (IsResting && (Devices.WasPressed(Key.Space) || Devices.WasPressed(PadButton.South)))
            actsFrom = Math.Max(actsFrom, Math.Min(Clock.UnscaledTime + StillTaps, restedAt + MostTaps)); // later taps are meant for the screen
        bool acts = Clock.UnscaledTime >= entersFrom && Devices.WasPressed(Key.Enter)
            || !IsResting && (!Taken.Space && Devices.WasPressed(Key.Space) || Devices.WasPressed(PadButton.South));
        if ((acts || wanted != Vector2.Zero) && Current is Control aside && !IsOnTop(aside.Object)) Choose(null); // clicked while this screen opened
        bool isGone = (object?)current != null && Current == null;
        if (isUntouched) Choose(Arrows.FindFirst(panel));
        isUntouched &= Clock.UnscaledTime < openedAt + FillsWithin || StandsOutside(panel);
        if (Current == null) Choose(Arrows.FindInPlace(panel, row, place));
        if (Current == null)
        {
            Choose(Arrows.FindFirst(panel));
            isUntouched = StandsOutside(panel);
        }
        if (isGone && Current != null) openedAt = Clock.UnscaledTime; // the next press may still be meant for what was there
        if (Current is Control now) (row, place) = (now.Object.Parent, Arrows.MiddleOf(now));

        if (Current is Grip { IsHeld: true } grip)
        {
            direction = wanted;
            repeatsAt = double.MaxValue;
            grip.Follow(acts && !IsSecondPress(grip));
            return;
        }
        if (wanted != direction) repeatsAt = wanted == Vector2.Zero ? double.MaxValue : 0;
        bool isNew = wanted != direction;
        direction = wanted;
        if (wanted != Vector2.Zero && (isNew || Clock.UnscaledTime >= repeatsAt))
        {
            repeatsAt = Clock.UnscaledTime + (isNew ? FirstRepeat : NextRepeats);
            if (isNew) changesValue = null;
            Move(panel, wanted);
        }
        if (!acts || Current is not Control control || IsSecondPress(control) || !IsOpenToTouches(control.Object)) return;
        bool isMeant = IsShown || !Arrows.IsScrolledAway(control);
        IsShown = true;
        (pressed, pressedAt) = (control, Clock.UnscaledTime);
        if (LeavesEnter(control) && FindConfirming(panel) is Button next)
        {
            next.Act();
            UseUpKey();
            pressed = control; // pressing the same control again is intended
        }
        else if (isMeant) control.Act();
        else Arrows.ShowInList(control);
    }

    /// <summary>Whether the focus is outside the screen, because the screen has no controls: perhaps it is still loading.</summary>
    static bool StandsOutside(FocusPanel panel) => Current is Control control && !IsWithin(control.Object, panel.Object);

    /// <summary>Whether the control does not need Enter itself, so that the button that confirms the screen gets it.</summary>
    static bool LeavesEnter(Control control) => control is Slider or Choice { IsChangedByArrows: true } or Button { IsHere: true };

    /// <summary>Whether Enter would press the button that confirms its screen, with the focus where it is now.</summary>
    public static bool WouldConfirm(Button button) => Current is not Control now || now == button || now is InputField || LeavesEnter(now);

    /// <summary>
    /// Whether this is an accidental second press: the first one changed the screen, so the second was not meant for the control that is there now.
    /// </summary>
    static bool IsSecondPress(Control control) => Clock.UnscaledTime < pressedAt + Button.SecondPress && (control != pressed || openedAt >= pressedAt);

    /// <summary>Whether an element reacts to input. Groups that block an accidental second click also block a second key press.</summary>
    public static bool IsOpenToTouches(SceneObject? element) => !IsInGroup(element, static group => !group.CatchesTouches || group.StopsTouches);

    /// <summary>Whether clicks and keys pass through the element to what lies behind.</summary>
    public static bool LetsTouchesThrough(SceneObject? element) => IsInGroup(element, static group => !group.CatchesTouches);

    static bool IsInGroup(SceneObject? element, Predicate<Group> isSo)
    {
        for (var at = element; at != null; at = at.Parent)
            if (at.Get<Group>() is Group group && isSo(group)) return true;
        return false;
    }

    internal static Button? FindConfirming(FocusPanel panel)
    {
        var buttons = new List<Button>();
        panel.Object.FindInChildren(buttons);
        return buttons.Find(static button => button.Confirms && button.IsActiveAndEnabled);
    }

    /// <summary>
    /// Gamepads have neither Enter nor Escape, so their main buttons and the directional pad's up and down end the typing, and do nothing else.
    /// </summary>
    static void LeaveField()
    {
        bool leaves = Devices.WasPressed(PadButton.South) || Devices.WasPressed(PadButton.East)
            || Devices.WasPressed(PadButton.Up) || Devices.WasPressed(PadButton.Down);
        if (!leaves || Current is not InputField { IsWriting: true } field) return;
        field.EndWriting();
        UseUpKey();
    }

    /// <summary>While the player sees that the focus is on a text field, typing a letter starts to write into it.</summary>
    static void TypeIntoField()
    {
        var field = IsShown && Current is InputField one && Panel != null && IsOnTop(one.Object) ? one : null;
        Devices.MayType = field != null;
        if (field != null && Devices.Typed.Any(static stroke => !stroke.WithCtrl && !string.IsNullOrWhiteSpace(stroke.Text))) field.BeginWriting();
    }

    /// <summary>Moves to the next text field of the screen, for the Tab key.</summary>
    internal static void LeaveFor(InputField from, int step)
    {
        if (Panel is not FocusPanel panel || !IsWithin(from.Object, panel.Object)) return;
        if (Arrows.NextField(panel, from, step) is not InputField next) return;
        Arrows.ShowInList(next);
        next.BeginWriting();
    }

    static Vector2 Held()
    {
        const float Tilted = 0.6f;
        var (x, y) = (Devices.Axis(PadAxis.LeftX), Devices.Axis(PadAxis.LeftY));
        isSteering = Taken.Stick || isSteering && MathF.Max(MathF.Abs(x), MathF.Abs(y)) > Tilted;
        if (isSteering) (x, y) = (0, 0);
        if (Devices.IsHeld(Key.Left) || Devices.IsHeld(PadButton.Left) || x < -Tilted) return -Vector2.UnitX;
        if (Devices.IsHeld(Key.Right) || Devices.IsHeld(PadButton.Right) || x > Tilted) return Vector2.UnitX;
        if (Devices.IsHeld(Key.Up) || Devices.IsHeld(PadButton.Up) || y > Tilted) return Vector2.UnitY;
        if (Devices.IsHeld(Key.Down) || Devices.IsHeld(PadButton.Down) || y < -Tilted) return -Vector2.UnitY;
        return Vector2.Zero;
    }

    static void Move(FocusPanel panel, Vector2 towards)
    {
        bool wasShown = IsShown;
        IsShown = true;
        if (Current is not Control control) return;
        if (!wasShown)
        {
            Arrows.ShowInList(control); // the first press only shows where the focus is
            return;
        }
        int along = control is Choice { IsUpright: true } ? -(int)towards.Y : (int)towards.X;
        if (changesValue != false) changesValue = along != 0 && control.Change(along) || changesValue == true;
        if (changesValue == true) return;
        if (Arrows.Lead(panel, control, towards) is not Control next) return;
        Set(next);
        pressedAt = double.NegativeInfinity; // the next press is meant for this control
        PressSeries.End();
        Arrows.ShowInList(next);
    }

    internal static void Reset()
    {
        panels.Clear();
        FocusFrame.All.Clear();
        current = pressed = null;
        isUntouched = false;
        row = null;
        IsShown = isSteering = false;
        direction = Vector2.Zero;
        typingEnded = long.MaxValue;
        changedAt = -1;
        actsFrom = entersFrom = openedAt = 0;
        pressedAt = double.NegativeInfinity;
        Taken = default;
    }
}
