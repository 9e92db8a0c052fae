using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Which peer simulates the car: the driver's, else that of the first who rides along. A car that everybody left rolls out and belongs to nobody.
/// Each peer acts only for itself, whenever somebody sits down, gets up, comes or goes.
/// </summary>
public sealed partial class VehicleManager
{
    bool suppressEmptyParkRelease; // whoever brought the car keeps it until somebody sat in it
    bool isAbandoned; // whoever simulated it left the room without letting go

    public event Action<VehicleManager>? OnStateAuthorityChangedEvent;

    /// <summary>Nobody simulates the car, or somebody who has left the room.</summary>
    bool IsSaClaimable => !RoomRunner.IsHere(NetworkedObject.StateAuthority);

    /// <summary>The player who should simulate the car, or none.</summary>
    PlayerRef GetDesignatedStateAuthorityPlayer()
    {
        for (int seat = 0; seat < SeatCapacity; seat++)
            if (IsSeatTaken(seat)) return NetworkPassengers[seat]!.InputAuthority;
        return PlayerRef.None;
    }

    /// <summary>Somebody is about to sit down, or the car is being sold, or its owner has locked it and answers for it.</summary>
    bool IsWantedEmpty => pendingDriver != null || Insists(Sign) || Insists(Ownership) || (IsForSale || IsLocked) && IsOwnedByLocalPlayer
        || isInTheWay || NeedsCare;

    /// <summary>Its last driver has vanished, and can neither park it nor end its being a ghost.</summary>
    bool NeedsCare => isAbandoned && HasRuntimeStateAuthority
        || RoomRunner.IsMaster && IsSaClaimable && (isAbandoned || IsIntangible && !IntangibilityUtility.HasReason(this));

    public void SuppressEmptyParkRelease() => suppressEmptyParkRelease = true;

    public void AllowEmptyParkRelease()
    {
        suppressEmptyParkRelease = false;
        TickVehicle();
    }

    public void TickVehicle()
    {
        if (!HasSpawned || !RoomRunner.IsRunning) return;
        if (IsKilling) ProgressKill();
        else TickOccupancy();
    }

    void TickOccupancy()
    {
        if (HasRuntimeStateAuthority) StripStaleSeatOccupants();
        if (isAbandoned && carManager.carInternalState.CanWriteState) ParkAbandoned();
        var next = GetDesignatedStateAuthorityPlayer();
        bool isWanted = next == RoomRunner.LocalPlayer || next.IsNone && IsWantedEmpty;
        if (!HasRuntimeStateAuthority)
        {
            if (isWanted) RequestOccupancyAuthorityIfClaimable(next);
        }
        else if (!next.IsNone && !isWanted) TryReleaseHeldStateAuthorityForHandoff(next);
        else if (!isWanted && MayBeLetGo) ReleaseVehicle();
    }

    /// <summary>It stands, and nothing is underway that only this peer can end.</summary>
    bool MayBeLetGo => !isUsedByLocalPlayer && !suppressEmptyParkRelease && !gradualStop.IsGradualStopping && !IntangibilityUtility.IsInPhase(this);

    void ParkAbandoned()
    {
        isAbandoned = false;
        if (PassengerCount == 0 && pendingDriver == null) carManager.OnVehicleExit();
    }

    void RequestOccupancyAuthorityIfClaimable(PlayerRef designated)
    {
        if (!IsSaClaimable) return;
        GameLog.Info($"[VehicleManager] Requesting occupancy state authority. car='{Name}' current={NetworkedObject.StateAuthority} designated={designated}");
        NetworkedObject.RequestAuthority();
    }

    const float LooksAgain = 1; // s

    /// <summary>
    /// People come, go and change seats while the car changes hands. Should an answer be lost in between, nobody may sit in a dead car. Nor does anybody
    /// tell when the last reason ends for which an empty one is a ghost.
    /// </summary>
    IEnumerator<Wait> KeepDriven()
    {
        while (true)
        {
            yield return Wait.Seconds(LooksAgain);
            if (PassengerCount == 0 && !HasRuntimeStateAuthority && !NeedsCare) continue;
            TickVehicle();
            if (PassengerCount == 0) continue;
            EvaluateLocalDriverControl();
            if (HasRuntimeStateAuthority && !HasDriver && !gradualStop.ShouldUseGradualStop()) carManager.NormalizeDrivetrainForStoppedRelease();
        }
    }

    VehicleGradualStopHandler gradualStop => carManager.gradualStopHandler;

    /// <summary>The car goes on at somebody else's, as fast as it is.</summary>
    void TryReleaseHeldStateAuthorityForHandoff(PlayerRef next)
    {
        GameLog.Info($"[VehicleManager] Releasing state authority: handing off to {next}. car='{Name}'");
        gradualStop.CancelGradualStop();
        var telemetry = carManager.carInternalState.NetworkedObject;
        telemetry.HandAuthorityTo(next);
        NetworkedObject.HandAuthorityTo(next);
    }

    void ReleaseVehicle()
    {
        GameLog.Info($"[VehicleManager] Releasing state authority: car is empty. car='{Name}'");
        carManager.ComeToRest();
        carManager.carInternalState.NetworkedObject.ReleaseAuthority();
        NetworkedObject.ReleaseAuthority();
    }

    // ---- a car that belongs to nobody would stand like a wall

    const float LooksAhead = 1, PassesBy = 6; // s, m between the middles of two cars

    bool isInTheWay; // of the car that the local player drives

    /// <summary>Who stands beside somebody's car leaves it to its owner, and to whoever comes next.</summary>
    bool IsUnderway => carManager.gasInput > 0 || gradualStop.ShouldUseGradualStop();

    bool IsDrivenAt
    {
        get
        {
            if (UsedInstance == null || UsedInstance == this || !UsedInstance.IsUnderway || PassengerCount > 0 || IsIntangible || isOutOfReach)
                return false;
            var (way, velocity) = (Transform.Position - UsedInstance.Transform.Position, UsedInstance.vehicleRigidbody.Velocity);
            float meetsAfter = Vector3.Dot(way, velocity) / MathF.Max(velocity.LengthSquared(), 1);
            return Vector3.DistanceSquared(way, velocity * Math.Clamp(meetsAfter, 0, LooksAhead)) < PassesBy * PassesBy;
        }
    }

    /// <summary>Whoever drives at it simulates it by the time he hits it, and until it has rolled out.</summary>
    IEnumerator<Wait> GiveWay()
    {
        while (true)
        {
            yield return Wait.Until(() => IsDrivenAt);
            isInTheWay = true;
            if (HasRuntimeStateAuthority) StandLoose();
            else TickVehicle();
            yield return Wait.Until(() => !IsDrivenAt);
            isInTheWay = false;
            if (HasRuntimeStateAuthority && PassengerCount == 0 && !IsLocked && gradualStop.ShouldUseGradualStop()) gradualStop.StartGradualStop();
            TickVehicle();
        }
    }

    const float PressesFor = 1, TimeToEnter = 2; // s of gas against it; s until he who asked for way is inside
    const float Nowhere = 0.3f; // m

    /// <summary>The local player's car drives towards this one, which somebody else keeps.</summary>
    bool IsPressed
    {
        get
        {
            if (HasRuntimeStateAuthority || UsedInstance == null || PassengerCount > 0 || IsIntangible || isOutOfReach) return false;
            bool isInReverse = UsedInstance.carManager.gear < 0;
            var way = Transform.Position - UsedInstance.Transform.Position;
            return (isInReverse ? MathF.Max(InputManager.GasInput, InputManager.BrakeInput) : InputManager.GasInput) > 0
                && way.Length() < PassesBy && Vector3.Dot(way, UsedInstance.Transform.Forward) > 0 != isInReverse;
        }
    }

    /// <summary>A car that its owner has locked would bar a narrow road.</summary>
    IEnumerator<Wait> AskForWay()
    {
        while (true)
        {
            yield return Wait.Until(() => IsPressed);
            var (from, since) = (UsedInstance!.Transform.Position, Clock.Time);
            yield return Wait.Until(() => !IsPressed || Clock.Time > since + PressesFor);
            if (IsPressed && Vector3.Distance(from, UsedInstance.Transform.Position) < Nowhere) RPC_RequestWay();
        }
    }

    /// <summary>Somebody can neither push this empty car aside nor get past it: he drives through it.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestWay()
    {
        if (HasRuntimeStateAuthority && PassengerCount == 0) IntangibilityUtility.RequestPhaseFor(this, TimeToEnter, GhostGrace);
    }

    void StandLoose()
    {
        gradualStop.CancelGradualStop();
        if (vehicleRigidbody.IsKinematic) SyncDrivingPhysics();
    }

    protected override void AuthorityChanged()
    {
        GameLog.Info($"[VehicleManager] State authority changed. car='{Name}' hasSA={HasRuntimeStateAuthority} sa={NetworkedObject.StateAuthority} "
            + $"despawning={IsKilling} seats={PassengerCount} pending={NameOf(pendingDriver)}");
        OnStateAuthorityChangedEvent?.Invoke(this);
        if (HasRuntimeStateAuthority) TakeOver();
        else
        {
            isAbandoned &= IsSaClaimable; // else somebody sees to it
            activeTrade = null; // the next referee is asked again
            DisableLocalDriverMode();
            SetLocalScriptsState(false, true);
        }
        TickVehicle();
        EvaluateLocalDriverControl();
    }

    static string NameOf(CharacterManager? character) => character != null ? character.Name : "null";

    void TakeOver()
    {
        TryInitializeOwnedCarIfNeeded();
        SyncDrivingPhysics();
        carManager.motionSync.GoOn();
        gradualStop.CancelGradualStop(); // whoever let it roll out is gone
        EnsureCarInternalStateAuthority();
        if (IsIntangible) IntangibilityUtility.RequestPhaseFor(this, GhostAtWheel, GhostGrace);
        if (!HasDriver) carManager.carController.LeaveVehicle(); // it comes to a stop with its passengers
        if (HasDriver) pendingDriver = null;
        else if (pendingDriver != null && Values.IsReadyForConsumers) AssignPassengerToSeat(pendingDriver, DriverSeatIndex);
    }

    /// <summary>Sees that the local player has the wheel exactly while his person sits at it and this peer simulates the car.</summary>
    void EvaluateLocalDriverControl()
    {
        var player = CharacterManager.LocalInstance;
        if (player == null) return;
        if (IsKilling || GetSeatIndex(player) != DriverSeatIndex || player.currentVehicle != this || !player.isDriver)
        {
            DisableLocalDriverMode();
            return;
        }
        if (!HasRuntimeStateAuthority) return;
        if (!Values.IsLiveDriveReady) TryInitializeOwnedCarIfNeeded();
        if (Values.IsLiveDriveReady) EnableLocalDriverMode();
        else player.ExitVehicle();
    }
}
