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

    /// <summary>A letter that stands in a line just now, as the player writes it.</summary>
    public bool IsWritten => Devices.IsTyping && Text is { Length: > 0 } sign && char.IsLetter(sign[0]) && (sign.Length == 1 || sign[1] == ' ');
}
