using System.Numerics;
using System.Runtime.InteropServices;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Input;

/// <summary>
/// Input from keyboard, mouse, touch and gamepads. It is the same for a whole frame, so all physics steps in it see the same. The window reports events as they
/// come; tests report them by hand.
/// </summary>
public static class Devices
{
    const int KeyCount = 256, ButtonCount = 32;

    const float RestOfPad = 0.12f; // dead zone of an axis: worn sticks and triggers never rest at zero

    static readonly bool[] held = new bool[KeyCount], pressed = new bool[KeyCount], released = new bool[KeyCount];
    static readonly bool[] heldMouse = new bool[ButtonCount], pressedMouse = new bool[ButtonCount], releasedMouse = new bool[ButtonCount];
    static readonly bool[] heldPad = new bool[ButtonCount], pressedPad = new bool[ButtonCount], releasedPad = new bool[ButtonCount];
    static readonly float[] padAxes = new float[8];
    static readonly List<Touch> touches = [];
    static readonly List<Keystroke> typed = [];
    static readonly List<Report> pending = [], applying = [];
    static readonly Lock gate = new();
    static bool hasClicked; // in this frame
    static readonly bool[] drives = new bool[held.Length]; // keys held since before the player began to type: they write nothing
    static bool isEcho; // such a key repeats, and the text that follows comes from it

    public static Vector2 MousePosition { get; private set; }
    public static Vector2 MouseMove { get; private set; }
    /// <summary>Notches of the wheel, positive away from the player.</summary>
    public static float Wheel { get; private set; }
    /// <summary>What was typed in this frame, in order. A slow frame can contain many keystrokes.</summary>
    public static IReadOnlyList<Keystroke> Typed => typed;
    public static IReadOnlyList<Touch> Touches => touches;
    public static DeviceKind LastUsed
    {
        get;
        private set => (field, LastUsedAt) = (value, Clock.UnscaledTime);
    }

    /// <summary>In <see cref="Clock.UnscaledTime"/>. Shows whether somebody is still playing.</summary>
    public static double LastUsedAt { get; private set; }

    /// <summary>The time of the last frame in which a key, a button or a finger was pressed or released.</summary>
    internal static double PressedAt { get; private set; }

    /// <summary>True while a text field or something else takes the keyboard: the driving keys are off.</summary>
    public static bool IsTyping
    {
        get;
        set
        {
            if (value && !field) held.CopyTo(drives, 0);
            field = value;
        }
    }

    /// <summary>True when typing a letter would start to write into a text field. Until then, all keys work as usual.</summary>
    public static bool MayType { get; set; }

    /// <summary>The upper left and lower right corner of the text field, in pixels, where the system opens its list of suggested words.</summary>
    public static (Vector2 From, Vector2 To) TypingAt { get; set; }

    /// <summary>Asks the window to hide the pointer and report endless movement.</summary>
    public static bool IsPointerLocked { get; set; }

    public static bool IsHeld(Key key) => !IsTyping && held[(int)key];
    public static bool WasPressed(Key key) => !IsTyping && pressed[(int)key];
    public static bool WasReleased(Key key) => released[(int)key];
    /// <summary>Works while the player is typing, for text fields.</summary>
    public static bool WasTyped(Key key) => pressed[(int)key];
    /// <summary>Whether either key of a pair, such as Shift, is held. Takes the left one.</summary>
    public static bool IsModifierHeld(Key left) => held[(int)left] || held[(int)left + 1];

    public static bool IsHeld(MouseButton button) => heldMouse[(int)button];
    public static bool WasPressed(MouseButton button) => pressedMouse[(int)button];
    public static bool WasReleased(MouseButton button) => releasedMouse[(int)button];

    public static bool IsHeld(PadButton button) => heldPad[(int)button];
    public static bool WasPressed(PadButton button) => pressedPad[(int)button];
    public static bool WasReleased(PadButton button) => releasedPad[(int)button];
    /// <summary>−1 to 1, triggers 0 to 1; up and right are positive. 0 at rest.</summary>
    public static float Axis(PadAxis axis) => padAxes[(int)axis];

    // when the series of presses began that the press in this frame belongs to; the present time if there is none
    internal static double SeriesOf(Key key) => PressSeries.BeganAt(held, (int)key);
    internal static double SeriesOf(PadButton button) => PressSeries.BeganAt(heldPad, (int)button);
    internal static double SeriesOfClick(Vector2 at) => PressSeries.BeganAt(heldMouse, (int)MouseButton.Left, at);
    internal static double SeriesOfTouch(Vector2 at) => PressSeries.BeganAt(touches, 0, at);

    /// <summary>Acceleration of the device in g; zero where there is no such sensor.</summary>
    public static Vector3 Acceleration { get; private set; }

    /// <summary>Asks the window to let the gamepads vibrate: how strongly, 0 to 1, and for how many seconds.</summary>
    public static event Action<float, float>? Shaken;

    /// <summary>Lets the gamepad vibrate, unless the player is using another device.</summary>
    public static void Shake(float strength, float seconds)
    {
        if (LastUsed == DeviceKind.Pad) Shaken?.Invoke(strength, seconds);
    }

    /// <summary>In this frame the player came back from another window.</summary>
    public static bool GotFocus { get; private set; }

    // ---- what the window reports, from any thread; it counts from the next frame on

    enum About { Key, KeyRepeat, Text, MousePosition, MouseButton, Wheel, PadButton, PadAxis, PadsGone, Acceleration, Touch, Focus }

    readonly record struct Report(About About, long Code = 0, bool Down = false, Vector3 Value = default, Vector2 Move = default,
        string? Text = null, bool IsLate = false);

    public static void ReportKey(Key key, bool down) => Queue(new(About.Key, (int)key, down));
    /// <summary>A key held long enough repeats for text, not for the game.</summary>
    public static void ReportKeyRepeat(Key key) => Queue(new(About.KeyRepeat, (int)key));
    public static void ReportText(string text) => Queue(new(About.Text, Text: text));
    public static void ReportMouse(Vector2 position, Vector2 move) => Queue(new(About.MousePosition, Value: new(position, 0), Move: move));
    public static void ReportMouse(MouseButton button, bool down) => Queue(new(About.MouseButton, (int)button, down));
    public static void ReportWheel(float notches) => Queue(new(About.Wheel, Value: new(notches)));
    public static void ReportPad(PadButton button, bool down) => Queue(new(About.PadButton, (int)button, down));
    public static void ReportPad(PadAxis axis, float value) => Queue(new(About.PadAxis, (int)axis, Value: new(value)));
    /// <summary>The last gamepad was unplugged or switched off, so hints show keys again.</summary>
    public static void ReportPadsGone() => Queue(new(About.PadsGone));
    public static void ReportAcceleration(Vector3 acceleration) => Queue(new(About.Acceleration, Value: acceleration));
    public static void ReportTouch(long finger, TouchPhase phase, Vector2 position) =>
        Queue(new(About.Touch, finger, phase is TouchPhase.Ended or TouchPhase.Cancelled, new(position, (int)phase)));
    /// <summary>When the window loses the focus, all keys and buttons count as released.</summary>
    public static void ReportFocus(bool has) => Queue(new(About.Focus, Down: has));

    static void Queue(Report report)
    {
        lock (gate) pending.Add(report);
    }

    static void Apply(in Report report)
    {
        switch (report.About)
        {
            case About.MousePosition or About.MouseButton when hasClicked: // wait for the next frame, so that a click acts where it was made
                Queue(report);
                break;
            case About.Key:
                drives[report.Code] = isEcho = false;
                if (report is { Down: true, IsLate: false }) Type((Key)report.Code);
                Switch(held, pressed, released, report);
                LastUsed = DeviceKind.Keyboard;
                break;
            case About.KeyRepeat when IsTyping:
                isEcho = drives[report.Code];
                if (isEcho || (Key)report.Code == Key.Enter) break; // the Enter that opened a text field must not submit it too
                pressed[report.Code] = true;
                Type((Key)report.Code);
                break;
            case About.Text:
                if (!isEcho) Type(Key.None, report.Text);
                isEcho = false;
                break;
            case About.MousePosition:
                MousePosition = new(report.Value.X, report.Value.Y);
                MouseMove += report.Move;
                if (report.Move != Vector2.Zero) LastUsed = DeviceKind.Mouse; // otherwise the window has moved the pointer, not the player
                break;
            case About.MouseButton:
                Switch(heldMouse, pressedMouse, releasedMouse, report);
                hasClicked = true;
                LastUsed = DeviceKind.Mouse;
                break;
            case About.Wheel:
                Wheel += report.Value.X;
                break;
            case About.PadButton:
                Switch(heldPad, pressedPad, releasedPad, report);
                LastUsed = DeviceKind.Pad;
                break;
            case About.PadAxis:
                float pulled = MathF.Abs(report.Value.X);
                padAxes[report.Code] = MathF.CopySign(MathF.Max(pulled - RestOfPad, 0) / (1 - RestOfPad), report.Value.X);
                if (pulled > 0.3f) LastUsed = DeviceKind.Pad; // not when it was merely touched
                break;
            case About.PadsGone:
                if (LastUsed == DeviceKind.Pad) (LastUsed, LastUsedAt) = (DeviceKind.Keyboard, LastUsedAt); // the time stays: nobody used the keyboard
                break;
            case About.Acceleration:
                Acceleration = report.Value;
                break;
            case About.Touch:
                ApplyTouch(report);
                LastUsed = DeviceKind.Touch;
                break;
            case About.Focus:
                GotFocus |= report.Down;
                if (report.Down) break;
                for (int i = 0; i < KeyCount; i++) released[i] |= held[i];
                for (int i = 0; i < ButtonCount; i++) releasedPad[i] |= heldPad[i];
                Array.Clear(held);
                Array.Clear(heldMouse); // without a release, which would be a click
                Array.Clear(heldPad);
                break;
        }
    }

    static void Type(Key key, string? text = null)
    {
        bool withCtrl = IsModifierHeld(Key.LeftCtrl) && !held[(int)Key.RightAlt]; // Windows reports AltGr, which types @, as Ctrl and Alt
        typed.Add(new(key, text, withCtrl, IsModifierHeld(Key.LeftShift)));
    }

    /// <summary>
    /// A key changes at most once per frame, so that a quick tap on a slow machine goes down in one frame and up in the next. While the player is typing,
    /// changes don't wait; otherwise the second o of a word could still act as a driving key after the typing has ended.
    /// </summary>
    static void Switch(bool[] down, bool[] wentDown, bool[] wentUp, in Report report)
    {
        if (!IsTyping && (wentDown[report.Code] || wentUp[report.Code]))
        {
            Queue(report with { IsLate = true });
            return;
        }
        if (down[report.Code] == report.Down) return;
        (report.Down ? wentDown : wentUp)[report.Code] = true;
        down[report.Code] = report.Down;
        PressedAt = Clock.UnscaledTime;
        if (report.Down) PressSeries.Add(down, report.Code, down == heldMouse ? MousePosition : default);
    }

    static void ApplyTouch(in Report report)
    {
        long finger = report.Code;
        var position = new Vector2(report.Value.X, report.Value.Y);
        int at = touches.FindIndex(touch => touch.Finger == finger);
        if ((TouchPhase)(int)report.Value.Z is TouchPhase.Began or TouchPhase.Ended) PressedAt = Clock.UnscaledTime;
        if ((TouchPhase)(int)report.Value.Z == TouchPhase.Began) PressSeries.Add(touches, 0, position);
        if (at < 0) touches.Add(new(finger, (TouchPhase)(int)report.Value.Z, position, Vector2.Zero));
        else if (touches[at].Phase == TouchPhase.Began && report.Down) Queue(report); // a tap within one frame begins now, and ends in the next
        else
        {
            var old = touches[at];
            var phase = old.Phase == TouchPhase.Began ? TouchPhase.Began : (TouchPhase)(int)report.Value.Z;
            touches[at] = new(finger, phase, position, old.Move + position - old.Position);
        }
    }

    internal static void BeginFrame()
    {
        Array.Clear(pressed);
        Array.Clear(released);
        Array.Clear(pressedMouse);
        Array.Clear(releasedMouse);
        Array.Clear(pressedPad);
        Array.Clear(releasedPad);
        MouseMove = Vector2.Zero;
        Wheel = 0;
        hasClicked = false;
        typed.Clear();
        GotFocus = false;
        touches.RemoveAll(static touch => touch.Phase is TouchPhase.Ended or TouchPhase.Cancelled);
        for (int i = 0; i < touches.Count; i++) touches[i] = touches[i] with { Phase = TouchPhase.Held, Move = Vector2.Zero };

        lock (gate)
        {
            applying.AddRange(pending);
            pending.Clear();
        }
        foreach (ref readonly var report in CollectionsMarshal.AsSpan(applying)) Apply(report);
        applying.Clear();
    }

    internal static void Reset()
    {
        lock (gate) pending.Clear();
        BeginFrame();
        Array.Clear(held);
        Array.Clear(heldMouse);
        Array.Clear(heldPad);
        Array.Clear(padAxes);
        touches.Clear();
        IsTyping = MayType = IsPointerLocked = isEcho = false;
        LastUsed = DeviceKind.Keyboard;
        PressedAt = 0;
        PressSeries.End();
        VirtualControls.Reset();
        Keycaps.Reset();
        Padcaps.Reset();
    }
}
