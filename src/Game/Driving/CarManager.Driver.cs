using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>The gearbox's public methods, and what happens when a driver gets in or out.</summary>
public sealed partial class CarManager
{
    // ---- gearbox

    public Transmission.TransmissionMode GetCurrentTransmissionMode() =>
        transmission is Transmission automatic ? automatic.currentMode : Transmission.TransmissionMode.Drive;

    public void SetTransmissionMode(Transmission.TransmissionMode mode)
    {
        transmission.SetTransmissionMode(mode);
        switch (mode)
        {
            case Transmission.TransmissionMode.Reverse: transmission.ShiftToGear(-1); break;
            case Transmission.TransmissionMode.Neutral: transmission.ShiftToGear(0); break;
            case Transmission.TransmissionMode.Drive when transmission.currentGear < 1: transmission.ShiftToGear(1); break;
        }
        gear = transmission.currentGear;
    }

    public void ShiftUp() => transmission.ShiftUp();
    public void ShiftDown() => transmission.ShiftDown();

    /// <summary>Sets the new driver's gearbox to the gear that was replicated last.</summary>
    public void AlignTransmissionToNetworkedGear()
    {
        if (!HasRuntimeStateAuthority) return;
        transmission.SetTransmissionMode(NetworkedGear switch
        {
            < 0 => Transmission.TransmissionMode.Reverse,
            0 => Transmission.TransmissionMode.Neutral,
            _ => Transmission.TransmissionMode.Drive,
        });
        transmission.ShiftToGear(NetworkedGear);
    }

    /// <summary>
    /// Called after a teleport: the car stands ready to go forwards. Otherwise a driver who had been reversing would arrive with the camera on the bonnet, and
    /// one with manual gears would start a race in the gear in which the last one ended.
    /// </summary>
    public void StandReady()
    {
        wheels.Stop();
        if (GetCurrentTransmissionMode() == Transmission.TransmissionMode.Reverse) SetTransmissionMode(Transmission.TransmissionMode.Drive);
        else if (GetCurrentTransmissionMode() == Transmission.TransmissionMode.Manual) transmission.ShiftToGear(1);
    }

    // ---- getting in and out

    /// <summary>The local player drives from now on.</summary>
    public void OnVehicleEnter()
    {
        if (BuildLoggingRuntime.LogsEnabled)
            GameLog.Info($"[CarManager] OnVehicleEnter. car='{Name}' vehicle='{vehicleManager.Name}' "
                + $"hasStateAuth={HasRuntimeStateAuthority} ignitionOn={IsIgnitionOn} IsLocked={IsLocked}");
        CancelGradualStop();
        driftController.SetDriftMode(InputManager.IsDriftMode);
        AlignTransmissionToNetworkedGear();
        if (GetCurrentTransmissionMode() == Transmission.TransmissionMode.Neutral)
            SetTransmissionMode(Transmission.TransmissionMode.Drive); // left in neutral by the last driver; the next one would wonder why the car does not move
        if (!IsIgnitionOn) SetIgnitionState(true);
        hasChosenHeadlight = false;
        carLightManager.OnVehicleEnter();
    }

    /// <summary>The driver got out. If nobody else is in the car, it rolls to a stop, unless it is locked.</summary>
    public void OnVehicleExit()
    {
        if (BuildLoggingRuntime.LogsEnabled)
            GameLog.Info($"[CarManager] Driver presentation exit. car='{Name}' hasSA={HasRuntimeStateAuthority} ignitionOn={IsIgnitionOn} "
                + $"speed={carRigidbody.Velocity.Length():F2}");
        carController.LeaveVehicle();
        carLightManager.OnVehicleExit();
        if (vehicleManager.PassengerCount > 0 || IsLocked) return;
        if (gradualStopHandler.ShouldUseGradualStop())
        {
            gradualStopHandler.StartGradualStop();
            return;
        }
        NormalizeDrivetrainForStoppedRelease();
    }

    bool IsLocked => vehicleManager.HasSpawned && vehicleManager.IsLocked;

    public void PerformSnapRecovery() => carRolloverRecovery.SnapRecoverNow();
    public void CancelGradualStop() => gradualStopHandler.CancelGradualStop();

    /// <summary>Leaves an empty car at rest in first gear, with its gauges at idle.</summary>
    public void NormalizeDrivetrainForStoppedRelease()
    {
        if (!HasRuntimeStateAuthority) return;
        SetTransmissionMode(Transmission.TransmissionMode.Drive);
        transmission.ShiftToGear(1);
        gear = transmission.currentGear;
        gasInput = 0;
        if (carInternalState.CanWriteState)
            (carInternalState.Speed, carInternalState.RPM) = (0, engineCalculator.idleRPM);
        motionSync.PublishRestStateNow();
    }

    /// <summary>Called when no peer simulates the car any longer: wheels that still spin would otherwise turn, smoke and squeal for ever.</summary>
    public void ComeToRest()
    {
        (FrontSpin, RearSpin, SkidAmount, ScrapeAmount) = (0, 0, 0, 0);
        carValuesManager.NitroActive = false;
    }
}
