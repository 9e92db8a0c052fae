using Kestrava.Engine.Input;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A key and a pad button that do the same as a click. It shows the one for the device in use; touch needs none.</summary>
public readonly record struct Hint(string Key, string Pad)
{
    public static readonly Hint Confirm = new("ENTER", "A"), Back = new("ESC", "B"), Tabs = new("Q E", "LB RB");
    public static readonly Hint Choose = new("↑ ↓", "↑ ↓"), Change = new("← →", "← →");

    /// <summary>The name printed on the player's keyboard.</summary>
    public string Printed => Keycaps.Of(Key ?? "");

    /// <summary>The name printed on the player's pad.</summary>
    public string OnPad => Padcaps.Of(Pad ?? "");

    public string Text => Devices.LastUsed switch { DeviceKind.Touch => "", DeviceKind.Pad => OnPad, _ => Printed };

    /// <summary>The key is a letter, and the player is typing, so it would only write that letter.</summary>
    public bool IsWritten => Devices.IsTyping && Text is { Length: > 0 } sign && char.IsLetter(sign[0]) && (sign.Length == 1 || sign[1] == ' ');
}
