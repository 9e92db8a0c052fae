/*
 * Turns keyboard and gamepad into static steering, gas and brake values, refreshed once per frame,
 * so readers need no reference to the component. Held keys take precedence over the triggers,
 * while a deflected stick takes precedence over the steering keys. The handbrake is not stored but
 * passed directly to the car in use.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Foundation;

/// <summary>The driver's axes: what the driving, the cameras and the sounds read.</summary>
public sealed class InputManager : Component
{
    const float SteeringRate = 4, Sensitivity = 1.5f; // of a key, per second

    public static float HorizontalInput { get; internal set; } // −1 left to 1 right
    public static float GasInput { get; internal set; }        // 0 to 1
    public static float BrakeInput { get; internal set; }

    float steering;

    protected override void Frame()
    {
        float keys = (IsHeld(Key.D, Key.Right) ? 1 : 0) - (IsHeld(Key.A, Key.Left) ? 1 : 0), stick = Devices.Axis(PadAxis.LeftX);
        // Keys move the steering gradually, and the result is scaled by 1.5: full lock comes at
        // 2/3, after about 0.17 seconds. The stick is divided by that factor first, so 0.6 comes
        // out as 0.6.
        steering = MathF.Abs(stick) > 0.1f ? stick / Sensitivity : Maths.MoveTowards(steering, keys, SteeringRate * Clock.UnscaledFrameTime);
        HorizontalInput = Math.Clamp(steering * Sensitivity, -1, 1);
        GasInput = IsHeld(Key.W, Key.Up) ? 1 : Devices.Axis(PadAxis.RightTrigger);
        BrakeInput = IsHeld(Key.S, Key.Down) ? 1 : Devices.Axis(PadAxis.LeftTrigger);
        PullHandbrake();
    }

    static bool IsHeld(Key one, Key other) => Devices.IsHeld(one) || Devices.IsHeld(other);

    static void PullHandbrake()
    {
        var vehicle = VehicleManager.UsedInstance;
        if (vehicle == null || vehicle.carManager == null || vehicle.carManager.carController == null) return;
        var controller = vehicle.carManager.carController;
        bool isPulled = Devices.IsHeld(Key.Space) || Devices.IsHeld(PadButton.South);
        // Calls the controller only when key and handbrake disagree, so holding the key does not
        // apply it again each frame.
        if (isPulled && !controller.IsHandbrakeActive) controller.ApplyHandbrake();
        else if (!isPulled && controller.IsHandbrakeActive) controller.ReleaseHandbrake();
    }
}
