using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>A press with any device that takes the player on from something they are reading or watching.</summary>
public static class Tap
{
    /// <summary>A press on a button does not count, for example on a notification above.</summary>
    public static bool WasMade => IsPointed ? !IsOnControl
        : Devices.WasPressed(Key.Enter) || Devices.WasPressed(Key.Space) || Devices.WasPressed(Key.Escape)
        || Devices.WasPressed(PadButton.South) || Devices.WasPressed(PadButton.East);

    static bool IsPointed => Devices.WasPressed(MouseButton.Left) || Devices.Touches.Any(static touch => touch.Phase == TouchPhase.Began);
    static bool IsOnControl => Pointers.Find(Pointers.Position) is SceneObject found && found.FindInParents<Control>() != null;
}
