using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Foundation;
using static Kestrava.Game.Driving.Drivetrain.Transmission.TransmissionMode;

namespace Kestrava.Game.Driving;

/// <summary>
/// Pedals. Each drives in one direction and brakes in the other; a car at rest changes its direction by itself after a moment. Both pedals
/// together at rest hold a launch.
/// </summary>
public sealed partial class CarController
{
    const float PressedPedal = 0.01f;
    const float LaunchGas = 0.2f, LaunchBrake = 0.6f, LaunchSpeed = 1.2f; // pedals, m/s
    const float AUTO_DIR_STOP_THRESHOLD = 0.5f; // m/s; slower, the direction may change
    const float AUTO_DIR_SETTLED_FORWARD_SPEED = 0.08f; // m/s; rolling the wrong way more slowly than this is ignored

    public bool autoDirectionEnabled = true;
    public float autoDirectionSwitchDelay = 0.35f; // seconds at rest before the direction changes

    float throttle;
    bool isBraking, isStopHoldAllowed;
    float autoDirectionTimer;

    void ChooseDirection()
    {
        (throttle, isBraking, isStopHoldAllowed) = (gas, brake > PressedPedal, true);
        if (!isIgnitionOn || !autoDirectionEnabled || mode is not (Reverse or Drive)) return;

        bool isStanding = MathF.Abs(forwardSpeed) < AUTO_DIR_STOP_THRESHOLD;
        if (mode == Reverse && isStanding && (raceStagingHold || gas > LaunchGas && brake > LaunchBrake)) ChangeDirection(Drive);

        bool isForward = mode == Drive, isGas = gas > PressedPedal, isBrake = brake > PressedPedal;
        isStopHoldAllowed = !(isForward ? isBrake : isGas);
        if (isGas && isBrake) return;
        if (!isGas && !isBrake)
        {
            (throttle, autoDirectionTimer) = (0, 0);
            return;
        }

        bool mayGo = IsDriftModeActive || (isGas ? forwardSpeed >= -AUTO_DIR_SETTLED_FORWARD_SPEED : forwardSpeed <= AUTO_DIR_SETTLED_FORWARD_SPEED);
        if (isGas == isForward)
        {
            autoDirectionTimer = 0;
            throttle = mayGo ? MathF.Max(gas, brake) : 0;
            isBraking = !mayGo;
            return;
        }
        (throttle, isBraking) = (0, true);
        autoDirectionTimer = mayGo && isStanding && !raceStagingHold ? autoDirectionTimer + Clock.FixedStep : 0;
        if (autoDirectionTimer >= autoDirectionSwitchDelay)
            ChangeDirection(isGas ? Drive : Reverse);
    }

    void ChangeDirection(Transmission.TransmissionMode wanted)
    {
        mode = wanted;
        carManager.SetTransmissionMode(wanted);
        autoDirectionTimer = 0;
    }

    void StartEngineOnGas()
    {
        if (gas > 0 && !isIgnitionOn) carManager.SetIgnitionState(true);
    }

    // ---- launch: the engine is held at its best speed, then the clutch closes

    bool isLaunching, isCoupling;
    float launchCoupleTimer = CarValues.CarCalculationUtility.LAUNCH_COUPLE_TIME;

    float ClutchBlend => isCoupling ? Maths.Clamp01(launchCoupleTimer / CarValues.CarCalculationUtility.LAUNCH_COUPLE_TIME) : 1;

    void HoldLaunch()
    {
        bool wasLaunching = isLaunching;
        isLaunching = isIgnitionOn && carManager.wheelsGrounded && MathF.Abs(forwardSpeed) < LaunchSpeed && gas > LaunchGas && brake > LaunchBrake
            && mode is Drive or Manual && transmission.currentGear == 1;
        if (wasLaunching && !isLaunching) launchCoupleTimer = 0;
        isCoupling = launchCoupleTimer < CarValues.CarCalculationUtility.LAUNCH_COUPLE_TIME;
        if (isCoupling) launchCoupleTimer += Clock.FixedStep;
        carManager.isLaunchCoupling = isLaunching || isCoupling;
        if (isLaunching) (autoDirectionTimer, isBraking) = (0, true);
    }

    // ---- brakes

    public float brakeTorque = 1500; // N·m; follows the car's values
    public float stopBrakeTorque = 100; // near standstill
    public float handbrakeTorque = 5000; // on each rear wheel
    public float brakeBias = 0.7f; // share of the brake torque for every axle except the last

    bool raceStagingHold;

    public bool IsHandbrakeActive { get; private set; }

    /// <summary>Before a race starts, holds the car with all brakes on, ready to go forwards.</summary>
    public void SetRaceStagingHold(bool enabled) => raceStagingHold = enabled;
    public bool IsHeldForRace => raceStagingHold;

    public void ApplyHandbrake()
    {
        IsHandbrakeActive = true;
        if (rearAxle is { isBrakeable: true }) rearAxle.SetBrakeTorque(handbrakeTorque);
    }

    public void ReleaseHandbrake()
    {
        IsHandbrakeActive = false;
        rearAxle?.SetBrakeTorque(0);
    }

    /// <summary>The total brake torque in N·m, before it is split between the axles.</summary>
    float BrakeBasis()
    {
        float standing = MathF.Abs(forwardSpeed);
        if (isLaunching) return standing < 0.2f ? stopBrakeTorque : brakeTorque;
        if (raceStagingHold) return brakeTorque;
        if (!isBraking) return 0;
        return isStopHoldAllowed && standing < 1 ? stopBrakeTorque : brakeTorque;
    }

    // ---- cruise control

    public float pGain = 0.8f, iGain = 0.2f, dGain = 0.1f, integralMax = 5;

    PIDController cruiseController = null!;
    float cruiseTargetSpeed;

    public bool IsCruiseControlActive { get; private set; }

    public bool IsPedalDown => gas > 0.05f || brake > 0.05f;

    public void ToggleCruiseControl()
    {
        if (IsCruiseControlActive) DeactivateCruiseControl();
        else ActivateCruiseControl();
    }

    public void ActivateCruiseControl()
    {
        float current = body.Velocity.Length();
        if (current <= 5) return;
        (IsCruiseControlActive, cruiseTargetSpeed) = (true, current);
        cruiseController.Reset();
    }

    public void DeactivateCruiseControl()
    {
        if (!IsCruiseControlActive) return;
        (IsCruiseControlActive, cruiseTargetSpeed) = (false, 0);
        cruiseController.Reset();
    }

    void EndCruiseOnModeChange(Transmission.TransmissionMode newMode)
    {
        if (!IsCruiseControlActive) return;
        DeactivateCruiseControl();
        GameLog.Info($"[CruiseControl] Deactivated due to transmission mode change to: {newMode}");
    }

    /// <summary>True while cruise control sets the throttle. Any pedal ends it, and so does a stop, for example at a wall or in a workshop.</summary>
    bool KeepCruising()
    {
        if (!IsCruiseControlActive) return false;
        if (IsPedalDown || speed < AUTO_DIR_STOP_THRESHOLD) DeactivateCruiseControl();
        if (!IsCruiseControlActive || !isIgnitionOn) return false;
        throttle = Maths.Clamp01(cruiseController.Update(cruiseTargetSpeed, speed, Clock.FixedStep));
        return true;
    }
}
