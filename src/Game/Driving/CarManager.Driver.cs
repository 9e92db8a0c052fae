using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>The gearbox as seen from outside, and a driver who gets in and out.</summary>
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

    /// <summary>The new driver's gearbox takes over the gear that everybody saw last.</summary>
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
    /// Put elsewhere, it stands ready to go forwards: whoever had backed up before would arrive looking at his own bonnet, and whoever shifts by hand
    /// would start a race in the gear in which the last one ended.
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
            SetTransmissionMode(Transmission.TransmissionMode.Drive); // the last driver chose it, and the next one wonders why nothing moves
        if (!IsIgnitionOn) SetIgnitionState(true);
        hasChosenHeadlight = false;
        carLightManager.OnVehicleEnter();
    }

    /// <summary>The driver's seat is empty. The last one out leaves a rolling car to roll out, unless it is locked.</summary>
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

    /// <summary>An empty car at rest is left in first gear, with a calm engine on the gauges.</summary>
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

    /// <summary>From now on nobody simulates the car: wheels that still spun would turn, smoke and squeal for ever.</summary>
    public void ComeToRest()
    {
        (FrontSpin, RearSpin, SkidAmount, ScrapeAmount) = (0, 0, 0, 0);
        carValuesManager.NitroActive = false;
    }
}
