/*
 * Brings an empty, moving car to rest on the peer with authority, then has VehicleManager decide
 * whether to release it. StartGradualStop runs one routine that polls speed and spin until the car
 * has held still, time is up or someone is aboard. The replicated IsGradualStopping flag spans
 * that time, and VehicleManager will not let the car go while it is set.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>Lets a car roll to a stop if everyone has left it while it was moving.</summary>
public sealed partial class VehicleGradualStopHandler : NetworkedComponent
{
    [Needed] public VehicleManager vehicleManager = null!;
    public float stopThresholdSpeed = 0.5f; // m/s that count as stopped
    public float maxGradualStopTime = 10, speedCheckInterval = 0.1f, minHoldBeforeRelease = 0.3f; // s

    const float TurnsOver = 0.2f; // rad/s

    [Replicated] public partial bool IsGradualStopping { get; private set; }

    Routine? gradualStopCoroutine;

    bool IsStill => GetCurrentSpeed() <= stopThresholdSpeed && !IsTipping;

    /// <summary>If released now, the car would hang in the air for ever.</summary>
    bool IsTipping => vehicleManager.carManager.carRolloverRecovery.IsRighting || vehicleManager.vehicleRigidbody.AngularVelocity.Length() > TurnsOver;

    bool IsOccupied => vehicleManager.PassengerCount > 0;

    public float GetCurrentSpeed() => vehicleManager.vehicleRigidbody.Velocity.Length();
    public bool ShouldUseGradualStop() => !IsStill;

    public void StartGradualStop()
    {
        if (!HasStateAuthority) return;
        StopRoutine(gradualStopCoroutine);
        IsGradualStopping = true;
        gradualStopCoroutine = StartRoutine(RollOut());
    }

    /// <summary>
    /// TakeOver calls this to clear a flag that the previous authority left set, since no routine
    /// here would ever reset it.
    /// </summary>
    public void CancelGradualStop()
    {
        StopRoutine(gradualStopCoroutine);
        gradualStopCoroutine = null;
        if (HasStateAuthority) IsGradualStopping = false;
    }

    IEnumerator<Wait> RollOut()
    {
        double start = Clock.Time, stillSince = -1;
        // A hold that has begun may outlast the limit: stillness first seen at 9.9 s keeps the
        // loop going until about 10.2 s, unless the car moves again.
        while (Clock.Time - start < maxGradualStopTime || stillSince >= 0)
        {
            yield return Wait.Seconds(speedCheckInterval);
            if (IsOccupied)
            {
                GameLog.Info($"[VehicleGradualStopHandler] Cancelled gradual stop: someone is in the car. occupants={vehicleManager.PassengerCount}");
                IsGradualStopping = false;
                yield break;
            }
            // Any movement restarts the hold, so a car that pauses briefly, as at the top of a
            // slope, is not parked.
            if (!IsStill) stillSince = -1;
            else if (stillSince < 0) stillSince = Clock.Time;
            else if (Clock.Time - stillSince >= minHoldBeforeRelease) break;
        }
        if (Clock.Time - start >= maxGradualStopTime) GameLog.Warn($"[VehicleGradualStopHandler] Gradual stop timed out. car='{vehicleManager.Name}'");
        // Must come before Park, whose TickVehicle releases the car only if this flag is already
        // false.
        IsGradualStopping = false;
        Park();
    }

    void Park()
    {
        GameLog.Info($"[VehicleGradualStopHandler] Applying stop and occupancy tick. car='{vehicleManager.Name}'");
        vehicleManager.carManager.NormalizeDrivetrainForStoppedRelease();
        vehicleManager.carManager.SetLocalPhysicsState(false);
        vehicleManager.TickVehicle();
    }
}
