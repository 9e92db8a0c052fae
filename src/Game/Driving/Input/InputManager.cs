using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Driving.Input;

/// <summary>
/// The driver's input. Once a frame it turns touch, keys, gamepad and tilt into three axes, which the physics steps read until the next frame.
/// Buttons go to the car that the player drives.
/// </summary>
[OnlyOne(warning: "Another InputManager instance found, destroying this one.")]
public sealed partial class InputManager : Component
{
    /// <summary>What the player steers with. Pedals and buttons are the same for all methods.</summary>
    public enum ControlMethod { Buttons, SteeringWheel, Joystick, Tilt }

    const string GasAxis = "Gas", BrakeAxis = "Brake", SteeringAxis = "Horizontal"; // fed by on-screen controls
    const string LeftButton = "Left", RightButton = "Right", JumpButton = "Jump";
    const float Faint = 0.01f; // below this an axis is at rest
    const float LeastSensitivity = 0.1f;
    const float Crawl = 1; // m/s
    const float PulledFrom = 0.3f; // of a trigger

    public static InputManager? Instance => Only<InputManager>.Living;
    public static bool IsThrottlePulled => Devices.Axis(PadAxis.RightTrigger) > PulledFrom; // of the gamepad, used as a button
    public static float HorizontalInput { get; internal set; } // −1 left to 1 right
    public static float GasInput { get; internal set; }        // 0 to 1
    public static float BrakeInput { get; internal set; }

    static bool isNitroHeld, isJumpPending;

    public PlayerVehicleStateManager? playerStateManager; // without one the player counts as driver
    public ControlMethod CurrentControlMethod;
    public bool keyboardOverride = true; // keys and gamepad work with every control method

    public float fullFlipTimeSeconds = 0.5f; // from full left to full right with the buttons; 0 is at once
    public float wheelDeadzone, joystickDeadzone;
    public float tiltDeadzone = 0.05f;
    public Vector3 tiltNeutralPosition; // how the player holds the device, in g
    public bool calibrateOnSelect = true;

    public SceneObject?[] controlMethodUIs = new SceneObject?[4]; // on-screen controls by method
    public float horizontalSensitivity = 1.5f;
    public bool isProgressiveGas = true;

    readonly HashSet<Component> holders = []; // several may lock the input at once, for example workshop, race result and drone
    float buttonSteering;
    bool hasOldPedals;
    bool hasAppliedMethod;
    bool isTriggerPulled, wasTriggerPulled;

    protected override void Created()
    {
        ApplySettings(ControlSettingsRuntime.GetCurrentSettings());
    }

    protected override void Enabled()
    {
        ControlSettingsRuntime.SettingsChanged += ApplySettings;
        ApplySettings(ControlSettingsRuntime.GetCurrentSettings());
    }

    protected override void Disabled()
    {
        ControlSettingsRuntime.SettingsChanged -= ApplySettings;
        SteerWalker(0, 0); // otherwise the axes would keep their last values
        Focus.Taken = default;
    }

    void ApplySettings(ControlSettingsRuntime.SettingsChange settings)
    {
        isProgressiveGas = settings.IsProgressiveGas;
        horizontalSensitivity = MathF.Max(LeastSensitivity, settings.Sensitivity);
        var method = (ControlMethod)settings.ControlMethod;
        if (hasAppliedMethod && !settings.ControlMethodChanged && method == CurrentControlMethod) return;
        hasAppliedMethod = true;
        SetControlMethod(method);
    }

    public static void SetControlMethod(ControlMethod newMethod)
    {
        if (Instance == null) return;
        Instance.CurrentControlMethod = newMethod;
        Instance.buttonSteering = 0;
        Release();
        Instance.ShowControls(newMethod);
        if (newMethod == ControlMethod.Tilt && Instance.calibrateOnSelect) Instance.CalibrateTiltNeutral();
        GameLog.Info($"Control method changed to: {newMethod}");
    }

    void ShowControls(ControlMethod method)
    {
        for (int i = 0; i < controlMethodUIs.Length; i++)
            if (controlMethodUIs[i] is var controls && controls != null) controls.SetActive(i == (int)method);
    }

    /// <summary>Takes the device's current tilt as straight ahead.</summary>
    public void CalibrateTiltNeutral()
    {
        tiltNeutralPosition = Devices.Acceleration;
        GameLog.Info($"Tilt neutral position calibrated to: {tiltNeutralPosition}");
    }

    static void Release()
    {
        HorizontalInput = GasInput = BrakeInput = 0;
        isJumpPending = false;
    }

    /// <summary>Something else has control over the car, such as a workshop or a race result.</summary>
    public bool isInputLocked => holders.Count > 0;

    public void LockInput(Component holder, bool isLocked)
    {
        if (isLocked) holders.Add(holder);
        else holders.Remove(holder);
    }

    /// <summary>Called when the car was moved into a building: pedals that are still pressed are ignored until they are released.</summary>
    public void ForgetPedals() => hasOldPedals = true;

    // ---- every frame

    protected override void Frame()
    {
        (wasTriggerPulled, isTriggerPulled) = (isTriggerPulled, IsThrottlePulled);
        if (GameState.IsInMenu) holders.Clear(); // whatever locked the input disappeared with the game world
        if (isInputLocked || GameState.IsInMenu || IsRoadHidden) // otherwise the car would drive off the menu's stage
        {
            LetGo();
            Release();
            SteerWalker(0, 0);
            Focus.Taken = default;
            return;
        }
        var state = playerStateManager != null ? playerStateManager.CurrentState : PlayerState.Driver;
        bool drives = state == PlayerState.Driver; // Space is the handbrake then, and must not press a button of an open panel, such as the car wash
        Focus.Taken = keyboardOverride ? (drives, drives ? IsRolling : state == PlayerState.Walk) : default;
        switch (state)
        {
            case PlayerState.Walk:
                HorizontalInput = GasInput = BrakeInput = 0;
                SteerWalker(KeysOrStick(Devices.IsHeld(Key.A), Devices.IsHeld(Key.D)), WalkAhead()); // the arrow keys turn the view
                isJumpPending |= VirtualControls.WasPressed(JumpButton) || HasKeys && Pressed(Key.Space, PadButton.South);
                if (HasKeys && Pressed(Key.G, PadButton.RightShoulder)) InOutVehicle();
                break;
            case PlayerState.Driver:
                isJumpPending = false;
                SteerWalker(0, 0);
                ReadPedals();
                HorizontalInput = Math.Clamp(ReadSteering(), -1, 1);
                if (keyboardOverride) ReadKeys();
                break;
            case PlayerState.Passenger:
                Release();
                SteerWalker(0, 0);
                if (HasKeys) ReadPassengersKeys();
                break;
        }
    }

    static bool IsRoadHidden => CanvasElementsManager.CoversRoad || AdsManager.IsRewardedAdShowing;

    /// <summary>While the car moves, the stick steers and must not move the selection on the phone. At rest it may.</summary>
    static bool IsRolling => VehicleManager.UsedInstance is var car && car != null && car.vehicleRigidbody.Velocity.Length() > Crawl;

    /// <summary>False while a panel is open: it takes all keys except the letters for steering and pedals, and the handbrake.</summary>
    bool HasKeys => keyboardOverride && Focus.Reaches(Object);

    static bool IsHeld(Key letter, Key arrow) => Devices.IsHeld(letter) || !Focus.HasPanel && Devices.IsHeld(arrow);

    void ReadPedals()
    {
        float gas = VirtualControls.Axis(GasAxis), brake = VirtualControls.Axis(BrakeAxis);
        if (keyboardOverride)
        {
            gas = IsHeld(Key.W, Key.Up) ? 1 : MathF.Max(gas, Devices.Axis(PadAxis.RightTrigger));
            brake = IsHeld(Key.S, Key.Down) ? 1 : MathF.Max(brake, Devices.Axis(PadAxis.LeftTrigger));
        }
        if (GetNitroHeld()) gas = 1;
        if (!isProgressiveGas) gas = gas > Faint ? 1 : 0;
        hasOldPedals &= gas > Faint || brake > Faint;
        (GasInput, BrakeInput) = hasOldPedals ? (0, 0) : (Maths.Clamp01(gas), Maths.Clamp01(brake));
    }

    float ReadSteering()
    {
        float keys = keyboardOverride ? KeysOrStick(IsHeld(Key.A, Key.Left), IsHeld(Key.D, Key.Right)) : 0;
        return CurrentControlMethod switch
        {
            ControlMethod.Buttons => SteerWithButtons(keys) * horizontalSensitivity,
            ControlMethod.SteeringWheel => SteerWithAxis(keys, wheelDeadzone) * horizontalSensitivity,
            ControlMethod.Joystick => SteerWithAxis(keys, joystickDeadzone) * horizontalSensitivity,
            _ => SteerWithTilt(keys),
        };
    }

    static float KeysOrStick(bool left, bool right)
    {
        if (left && right) return 0;
        return left ? -1 : right ? 1 : SteerWithStick(Devices.Axis(PadAxis.LeftX));
    }

    /// <summary>Buttons are either pressed or not, so the wheels turn gradually.</summary>
    float SteerWithButtons(float keys)
    {
        float target = VirtualControls.IsHeld(LeftButton) ? -1 : VirtualControls.IsHeld(RightButton) ? 1 : 0;
        if (MathF.Abs(keys) > Faint) target = Math.Clamp(keys, -1, 1);
        float step = fullFlipTimeSeconds > 0 ? 2 / fullFlipTimeSeconds * Clock.FrameTime : 2;
        return buttonSteering = Maths.MoveTowards(buttonSteering, target, step);
    }

    static float SteerWithAxis(float keys, float deadzone)
    {
        float axis = VirtualControls.Axis(SteeringAxis);
        if (MathF.Abs(axis) < deadzone) axis = 0;
        return Math.Clamp(MathF.Abs(keys) > MathF.Abs(axis) ? keys : axis, -1, 1);
    }

    float SteerWithTilt(float keys)
    {
        if (MathF.Abs(keys) > Faint) return keys * horizontalSensitivity;
        float tilt = Devices.Acceleration.X - tiltNeutralPosition.X;
        return MathF.Abs(tilt) < tiltDeadzone ? 0 : (tilt - MathF.Sign(tilt) * tiltDeadzone) / (1 - tiltDeadzone) * horizontalSensitivity;
    }

    /// <summary>Less sensitive near the centre, because a small stick is less precise than a wheel.</summary>
    static float SteerWithStick(float stick) => MathF.CopySign(MathF.Pow(MathF.Abs(stick), 1.5f), stick);

    // ---- walking

    const string AheadAxis = "Vertical";
    const float Stroll = 0.28f; // of the stick, while Shift is held

    /// <summary>Keys and pad feed the same axes as a stick on the screen.</summary>
    void SteerWalker(float right, float ahead)
    {
        if (!keyboardOverride) return;
        float share = Devices.IsModifierHeld(Key.LeftShift) ? Stroll : 1;
        VirtualControls.SetAxis(SteeringAxis, this, right * share);
        VirtualControls.SetAxis(AheadAxis, this, ahead * share);
    }

    static float WalkAhead()
    {
        bool ahead = IsHeld(Key.W, Key.Up), back = IsHeld(Key.S, Key.Down);
        return ahead == back ? Devices.Axis(PadAxis.LeftY) : ahead ? 1 : -1;
    }

    public static bool ConsumeJump()
    {
        bool jumps = isJumpPending;
        isJumpPending = false;
        return jumps;
    }

    public static void DiscardJump() => isJumpPending = false;

    static InputManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        Release();
        isNitroHeld = IsDriftMode = false;
    }
}
