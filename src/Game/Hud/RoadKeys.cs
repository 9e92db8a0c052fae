using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>The keys and pad buttons used on the road, for the hints on the screen and the list in the settings.</summary>
public static class RoadKeys
{
    public static readonly Hint Throttle = new("W", "RT"), Brake = new("S", "LT"), Steer = new("A D", "LS"), Drive = new("W A S D", "LS RT");
    public static readonly Hint Handbrake = new("SPACE", "A"), Nitro = new("E", "X");
    public static readonly Hint Camera = new("C", "Y"), Drift = new("F", "B"), Recover = new("R", "SEL"), InAndOut = new("G", "RB");
    public static readonly Hint ManualGears = new("M", ""), ShiftUp = new("SHIFT", "RB"), ShiftDown = new("CTRL", "LB");
    public static readonly Hint Headlights = new("L", "↑"), SignalLeft = new("Z", "←"), SignalRight = new("X", "→"), Hazard = new("V", "↓");
    public static readonly Hint Horn = new("H", ""), Ignition = new("I", ""), Lock = new("O", ""), Cruise = new("K", "");
    public static readonly Hint Map = new("Q", "L3"), Phone = new("P", "R3"), Events = new("U", ""), Pause = new("ESC", "≡");
    public static readonly Hint Enter = new("ENTER", "→"); // starts an event; not the pad's A, which is the handbrake there
    public static readonly Hint OtherPrize = new("J", "↑"); // the prize of a race that the player opens
    public static readonly Hint Yes = new("Y", "↑"), No = new("N", "↓"), LeaveEvent = new("DEL", "↓");
    public static readonly Hint Chat = new("ENTER", ""), Emoji = new("T", "R3 ←"), Gestures = new("B", "↑"), Jump = new("SPACE", "A");
    public static readonly Hint Players = new("TAB", "R3 ←←"); // further left than the emoji, which are beside the phone
    public static readonly Hint Keys = new("ALT", ""), Cursor = new("ALT", ""); // in the car; on foot
    public static readonly Hint FullScreen = new("ALT ENTER", "");

    /// <summary>With manual gears the pad's button for the door shifts up, so the player gets out with the key.</summary>
    public static bool IsDoorLent(Hint hint) =>
        hint == InAndOut && InputManager.Instance is { } hands && hands.GetCurrentTransmissionMode() == Transmission.TransmissionMode.Manual;

    /// <summary>All controls, in the order in which a driver learns them.</summary>
    public static readonly (string Does, Hint Hint)[] All =
    [
        ("Throttle", Throttle), ("Brake and reverse", Brake), ("Steer", Steer), ("Handbrake", Handbrake), ("Nitro", Nitro), ("Camera", Camera),
        ("Back on its wheels", Recover), ("Get in or out", InAndOut), ("Drift mode", Drift), ("Manual gears", ManualGears), ("Shift up", ShiftUp),
        ("Shift down", ShiftDown), ("Pause", Pause), ("Map", Map), ("Phone", Phone), ("Events", Events), ("Yes", Yes), ("No", No), ("Start", Enter),
        ("Leave event", LeaveEvent),
        ("Headlights", Headlights), ("Left signal", SignalLeft), ("Right signal", SignalRight), ("Hazard lights", Hazard), ("Horn", Horn),
        ("Cruise control", Cruise), ("Ignition", Ignition), ("Lock the doors", Lock), ("Chat", Chat), ("Emoji", Emoji), ("Gestures", Gestures),
        ("Jump on foot", Jump), ("Players", Players), ("Show keys", Keys), ("Show cursor", Cursor),
        ("Full screen", FullScreen),
    ];
}
