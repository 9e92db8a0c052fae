using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>The gearbox as seen from outside, and a driver who gets in and out.</summary>
public sealed partial class CarManager
{
    // ---- gearbox

    public Transmission.TransmissionMode GetCurrentTransmissionMode() =>
        transmission is Transmission automatic && automatic != null ? automatic.currentMode : Transmission.TransmissionMode.Drive;

    public void SetTransmissionMode(Transmission.TransmissionMode mode)
    {
        if (transmission == null) return;
        transmission.SetTransmissionMode(mode);
        switch (mode)
        {
            case Transmission.TransmissionMode.Reverse: transmission.ShiftToGear(-1); break;
            case Transmission.TransmissionMode.Neutral: transmission.ShiftToGear(0); break;
            case Transmission.TransmissionMode.Drive when transmission.currentGear < 1: transmission.ShiftToGear(1); break;
        }
        gear = transmission.currentGear;
    }

    public void ShiftUp()
    {
        if (transmission != null) transmission.ShiftUp();
    }

    public void ShiftDown()
    {
        if (transmission != null) transmission.ShiftDown();
    }

    /// <summary>The new driver's gearbox takes over the gear that everybody saw last.</summary>
    public void AlignTransmissionToNetworkedGear()
    {
        if (!HasRuntimeStateAuthority || transmission == null) return;
        transmission.SetTransmissionMode(NetworkedGear switch
        {
            < 0 => Transmission.TransmissionMode.Reverse,
            0 => Transmission.TransmissionMode.Neutral,
            _ => Transmission.TransmissionMode.Drive,
        });
        transmission.ShiftToGear(NetworkedGear);
    }

    // ---- getting in and out

    /// <summary>The local player drives from now on.</summary>
    public void OnVehicleEnter()
    {
        if (BuildLoggingRuntime.LogsEnabled)
            GameLog.Info($"[CarManager] OnVehicleEnter. car='{Name}' vehicle='{(vehicleManager == null ? "null" : vehicleManager.Name)}' "
                + $"hasStateAuth={HasRuntimeStateAuthority} ignitionOn={IsIgnitionOn} IsLocked={IsLocked}");
        CancelGradualStop();
        AlignTransmissionToNetworkedGear();
        if (!IsIgnitionOn) SetIgnitionState(true);
        if (carLightManager != null) carLightManager.isLocalPlayerDriving = true;
    }

    /// <summary>The driver's seat is empty. The last one out leaves a rolling car to roll out, unless it is locked.</summary>
    public void OnVehicleExit()
    {
        if (BuildLoggingRuntime.LogsEnabled)
            GameLog.Info($"[CarManager] Driver presentation exit. car='{Name}' hasSA={HasRuntimeStateAuthority} ignitionOn={IsIgnitionOn} "
                + $"speed={(carRigidbody == null ? 0 : carRigidbody.Velocity.Length()):F2}");
        if (carController != null) carController.LeaveVehicle();
        if (carLightManager != null) carLightManager.isLocalPlayerDriving = false;
        if (vehicleManager != null && vehicleManager.PassengerCount > 0 || IsLocked) return;
        if (gradualStopHandler != null && gradualStopHandler.ShouldUseGradualStop())
        {
            gradualStopHandler.StartGradualStop();
            return;
        }
        if (carRigidbody != null) carRigidbody.Velocity = carRigidbody.AngularVelocity = Vector3.Zero;
        NormalizeDrivetrainForStoppedRelease();
    }

    bool IsLocked => vehicleManager != null && vehicleManager.HasSpawned && vehicleManager.IsLocked;

    public void PerformSnapRecovery()
    {
        if (carRolloverRecovery != null) carRolloverRecovery.SnapRecoverNow();
        else GameLog.Warn("CarRolloverRecovery component not found on this vehicle.");
    }

    public void CancelGradualStop()
    {
        if (gradualStopHandler != null) gradualStopHandler.CancelGradualStop();
    }

    /// <summary>An empty car at rest is left in first gear, with a calm engine on the gauges.</summary>
    public void NormalizeDrivetrainForStoppedRelease()
    {
        if (!HasRuntimeStateAuthority) return;
        SetTransmissionMode(Transmission.TransmissionMode.Drive);
        if (transmission != null) transmission.ShiftToGear(1);
        gear = transmission != null ? transmission.currentGear : 1;
        gasInput = 0;
        if (carInternalState != null && carInternalState.CanWriteState)
            (carInternalState.Speed, carInternalState.RPM) = (0, Alive.IsAlive(engineCalculator) ? engineCalculator.idleRPM : 0);
    }
}
