using Kestrava.Engine.Objects;

namespace Kestrava.Game.Foundation;

/// <summary>The driver's axes: what the driving, the cameras and the sounds read.</summary>
public sealed class InputManager : Component
{
    public static float HorizontalInput { get; internal set; } // −1 left to 1 right
    public static float GasInput { get; internal set; }        // 0 to 1
    public static float BrakeInput { get; internal set; }
}
