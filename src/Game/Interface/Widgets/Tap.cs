using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A press by which the player goes on, from wherever he reads or watches: with the mouse, a finger, keys or the pad.</summary>
public static class Tap
{
    /// <summary>News that lie above have buttons of their own: a press on one means that alone.</summary>
    public static bool WasMade => IsPointed ? !IsOnControl
        : Devices.WasPressed(Key.Enter) || Devices.WasPressed(Key.Space) || Devices.WasPressed(Key.Escape)
        || Devices.WasPressed(PadButton.South) || Devices.WasPressed(PadButton.East);

    static bool IsPointed => Devices.WasPressed(MouseButton.Left) || Devices.Touches.Any(static touch => touch.Phase == TouchPhase.Began);
    static bool IsOnControl => Pointers.Find(Pointers.Position) is SceneObject found && found.FindInParents<Control>() != null;
}
