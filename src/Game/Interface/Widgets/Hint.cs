using Kestrava.Engine.Input;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>The key or pad button that does the same as a click, in the signs of the device in use. Fingers need none.</summary>
public readonly record struct Hint(string Key, string Pad)
{
    public static readonly Hint Confirm = new("ENTER", "A"), Back = new("ESC", "B"), Tabs = new("Q E", "LB RB");
    public static readonly Hint Choose = new("↑ ↓", "↑ ↓"), Change = new("← →", "← →");

    /// <summary>As it is printed on the player's keyboard.</summary>
    public string Printed => Keycaps.Of(Key ?? "");

    /// <summary>As it is printed on his pad.</summary>
    public string OnPad => Padcaps.Of(Pad ?? "");

    public string Text => Devices.LastUsed switch { DeviceKind.Touch => "", DeviceKind.Pad => OnPad, _ => Printed };
}
