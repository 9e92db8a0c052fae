/*
 * Turns key and pad presses into commands, which on-screen controls can call as well. Frame calls
 * ReadKeys for a driver while keyboardOverride is on, ReadPassengersKeys for a passenger, and
 * LetGo in every frame in which the input is blocked. Commands for the car go through TellVehicle,
 * which looks up the used vehicle anew at each call. Nitro is different: it is a held state, which
 * ReadPedals and NitroSystem ask for through GetNitroHeld.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Driving.Input;

/// <summary>
/// The driver's buttons and switches. On-screen buttons, keys and gamepad call the same methods; without a car these do nothing.
/// </summary>
public sealed partial class InputManager
{
    void ReadKeys()
    {
        // Releases are read before the HasKeys check. Otherwise a panel opened while the key is
        // down would leave the handbrake on or the horn sounding.
        if (Devices.WasReleased(Key.Space) || Devices.WasReleased(PadButton.South)) OnHandbrakeUp();
        if (Devices.WasReleased(Key.H)) StopHorn();
        if (Devices.WasPressed(Key.Space) && !Focus.IsKeyUsedUp) OnHandbrakeDown(); // the press that closed the pause menu must not brake the car
        // From here on an open panel takes the keys. The handbrake on Space comes earlier because
        // it has to work with a panel open.
        if (!HasKeys) return;
        if (Devices.WasPressed(PadButton.South)) OnHandbrakeDown();
        // The shoulder buttons have two uses: in Manual they shift, in the other modes the right
        // one gets the player out. G does that in every mode.
        if (GetCurrentTransmissionMode() == Transmission.TransmissionMode.Manual)
        {
            // If both are pressed in the same frame, shifting up wins.
            if (Pressed(Key.LeftShift, PadButton.RightShoulder) || Devices.WasPressed(Key.RightShift)) ShiftUp();
            else if (Pressed(Key.LeftCtrl, PadButton.LeftShoulder) || Devices.WasPressed(Key.RightCtrl)) ShiftDown();
        }
        else if (Devices.WasPressed(PadButton.RightShoulder)) InOutVehicle();
        if (Pressed(Key.C, PadButton.North)) CycleCamera();
        if (Pressed(Key.F, PadButton.East)) ToggleDriftMode();
        if (Pressed(Key.L, PadButton.Up)) SetHeadlight();
        if (Pressed(Key.Z, PadButton.Left)) SetLeftSignal();
        if (Pressed(Key.X, PadButton.Right)) SetRightSignal();
        if (Pressed(Key.V, PadButton.Down)) SetHazardSignal();
        if (Pressed(Key.R, PadButton.Back)) SnapRecover();
        if (Devices.WasPressed(Key.I)) ToggleIgnition();
        if (Devices.WasPressed(Key.K)) ToggleCruiseControl();
        if (Devices.WasPressed(Key.O)) SetLock();
        if (Devices.WasPressed(Key.M)) ToggleManualGears();
        if (Devices.WasPressed(Key.H)) StartHorn();
        if (Devices.WasPressed(Key.G)) InOutVehicle();
    }

    void ReadPassengersKeys()
    {
        if (Pressed(Key.C, PadButton.North)) CycleCamera();
        if (Pressed(Key.G, PadButton.RightShoulder)) InOutVehicle();
        var player = CharacterManager.LocalInstance;
        // The trigger counts only in the frame in which it passes the threshold: from 0.2 to 0.4
        // it passes 0.3 and counts once, and holding it there does nothing more.
        bool pressesGas = Devices.WasPressed(Key.W) || Devices.WasPressed(Key.Up) || isTriggerPulled && !wasTriggerPulled;
        if (player != null && pressesGas) player.vehicleInOutController.TakeFreeWheel();
    }

    /// <summary>
    /// True only in the frame of the press, so a held key does not repeat its command.
    /// </summary>
    static bool Pressed(Key key, PadButton button) => Devices.WasPressed(key) || Devices.WasPressed(button);

    static void TellVehicle(Action<VehicleManager> what)
    {
        var vehicle = VehicleManager.UsedInstance;
        if (vehicle != null) what(vehicle);
    }

    /// <summary>
    /// The inner lambda captures the argument and so allocates at each call. That is fine for a
    /// press, but not for something asked in every frame.
    /// </summary>
    static void TellCar(Action<CarManager> what) => TellVehicle(vehicle => what(vehicle.carManager));

    static void TellPedals(Action<CarController> what) => TellCar(car => what(car.carController));

    // ---- pedals and levers

    public void OnNitroDown() => isNitroHeld = true;
    public void OnNitroUp() => isNitroHeld = false;

    /// <summary>
    /// The on-screen button counts by itself. Keys and pad need keyboardOverride, no lock and no
    /// open panel; they are polled, so there is no release to miss.
    /// </summary>
    public static bool GetNitroHeld() => isNitroHeld || Instance != null && Instance.keyboardOverride && !Instance.isInputLocked && !Focus.HasPanel
        && (Devices.IsHeld(Key.E) || Devices.IsHeld(PadButton.West));

    public void OnHandbrakeDown() => TellPedals(static pedals => pedals.ApplyHandbrake());
    public void OnHandbrakeUp() => TellPedals(static pedals => pedals.ReleaseHandbrake());

    /// <summary>Releases nitro, horn and handbrake when a panel takes the input, because it would swallow the release of the key.</summary>
    static void LetGo()
    {
        // Cleared before the vehicle is looked up, so that it also happens without a car.
        isNitroHeld = false;
        var vehicle = VehicleManager.UsedInstance;
        if (vehicle == null) return;
        vehicle.StopHorn();
        var pedals = vehicle.carManager.carController;
        // LetGo runs again in each blocked frame; the check keeps it from releasing the handbrake
        // every time.
        if (pedals.IsHandbrakeActive) pedals.ReleaseHandbrake();
        if (IsRoadHidden) pedals.DeactivateCruiseControl(); // the player cannot see where the car goes
    }

    public void ToggleCruiseControl() => TellPedals(static pedals =>
    {
        // Must be read before the toggle. Off before and still off afterwards means that the car
        // refused, and only then is it too slow; switching off shows no message.
        bool wasOn = pedals.IsCruiseControlActive;
        pedals.ToggleCruiseControl();
        if (wasOn) return;
        if (!pedals.IsCruiseControlActive) InfoToast.Show("Too slow for cruise control.");
        else if (pedals.IsPedalDown) InfoToast.Show("Let go of the pedals first."); // a pressed pedal ends cruise control at once
    });

    public Transmission.TransmissionMode GetCurrentTransmissionMode()
    {
        var vehicle = VehicleManager.UsedInstance; // called in every frame, so it must not allocate
        // Without a car the answer is Drive, so ReadKeys then takes the shoulder button as getting
        // in or out.
        return vehicle != null && vehicle.carManager != null ? vehicle.carManager.GetCurrentTransmissionMode() : Transmission.TransmissionMode.Drive;
    }

    public void SetTransmissionMode(Transmission.TransmissionMode mode) => TellCar(car => car.SetTransmissionMode(mode));
    public void ShiftUp() => TellCar(static car => car.ShiftUp());
    public void ShiftDown() => TellCar(static car => car.ShiftDown());

    void ToggleManualGears()
    {
        // Reverse and Neutral also lead to Manual, but Manual leads back only to Drive.
        bool isManual = GetCurrentTransmissionMode() == Transmission.TransmissionMode.Manual;
        SetTransmissionMode(isManual ? Transmission.TransmissionMode.Drive : Transmission.TransmissionMode.Manual);
    }

    /// <summary>Gets into the car next to the player, or out of the one they sit in.</summary>
    public static void InOutVehicle()
    {
        // Asks the player's character and not the used vehicle, because this must also work on
        // foot.
        var player = CharacterManager.LocalInstance;
        if (player != null) player.vehicleInOutController.TryGetInOutVehicle();
    }

    public void StartHorn() => TellVehicle(static vehicle => vehicle.StartHorn());
    public void StopHorn() => TellVehicle(static vehicle => vehicle.StopHorn());

    // ---- switches

    public void ToggleIgnition() => TellCar(static car =>
    {
        // When the toggle returns false, the brake light state is cleared along with it.
        if (!car.ToggleIgnitionState()) car.ChangeBrakeLightState(false);
    });

    /// <summary>Belongs to the driver, not to the car: it stays as it is when they change cars.</summary>
    public static bool IsDriftMode { get; private set; }

    public static void SetDriftMode(bool enabled)
    {
        // Stored first, because the lambda reads the property instead of capturing the parameter.
        // Without a car the choice is still kept.
        IsDriftMode = enabled;
        TellCar(static car => car.driftController.SetDriftMode(IsDriftMode));
    }

    public void ToggleDriftMode() => SetDriftMode(!IsDriftMode);
    public void SnapRecover() => TellCar(static car => car.PerformSnapRecovery());
    public void SetHeadlight() => SwitchLamp(static vehicle => vehicle.ChangeHeadlightState());
    public void SetLeftSignal() => SwitchLamp(static vehicle => vehicle.ChangeLeftSignalState());
    public void SetRightSignal() => SwitchLamp(static vehicle => vehicle.ChangeRightSignalState());
    public void SetHazardSignal() => SwitchLamp(static vehicle => vehicle.ChangeHazardLightState());

    static void SwitchLamp(Action<VehicleManager> what) => TellVehicle(vehicle =>
    {
        // Headlight, signals and hazard lights all pass through here, so with the ignition off
        // none of them changes and the driver gets the message instead.
        if (vehicle.carManager.IsIgnitionOn) what(vehicle);
        else InfoToast.Show("Switch on the ignition first.");
    });

    public void SetLock() => TellVehicle(static vehicle =>
    {
        // Ownership decides, not who is driving: someone at the wheel of another player's car only
        // gets the message. The ignition does not matter here.
        if (vehicle.IsOwnedByLocalPlayer) vehicle.ChangeLockState();
        else InfoToast.Show("Only its owner can lock this car.");
    });

    // ---- view

    public void CycleCamera() => CameraManager.Instance?.CycleCamera();
    /// <summary>
    /// The index is passed on unchecked; without a camera manager the call does nothing.
    /// </summary>
    public void SwitchToCamera(int index) => CameraManager.Instance?.SwitchToCamera(index);
}
