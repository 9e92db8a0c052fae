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
/// Decides which peer has authority over the car and simulates it: the driver's, else the first passenger's. An empty car rolls to a stop and is then
/// released. Each peer acts only for itself, whenever someone gets in or out, joins the room or leaves it.
/// </summary>
public sealed partial class VehicleManager
{
    bool suppressEmptyParkRelease; // the peer that spawned the car keeps the authority until someone has sat in it
    bool isAbandoned; // the peer with authority left the room without releasing the car

    public event Action<VehicleManager>? OnStateAuthorityChangedEvent;

    /// <summary>No peer has authority over the car, or one that has left the room.</summary>
    bool IsSaClaimable => !RoomRunner.IsHere(NetworkedObject.StateAuthority);

    /// <summary>The player who should simulate the car, or none.</summary>
    PlayerRef GetDesignatedStateAuthorityPlayer()
    {
        for (int seat = 0; seat < SeatCapacity; seat++)
            if (IsSeatTaken(seat)) return NetworkPassengers[seat]!.InputAuthority;
        return PlayerRef.None;
    }

    /// <summary>
    /// Reasons for this peer to hold an empty car: the player is about to get in, is trading it, owns it and has locked it, or is about to hit it; or its
    /// last driver has vanished.
    /// </summary>
    bool IsWantedEmpty => pendingDriver != null || Insists(Sign) || Insists(Ownership) || (IsForSale || IsLocked) && IsOwnedByLocalPlayer
        || isInTheWay || NeedsCare;

    /// <summary>The peer of its last driver has vanished, so another one must park the car and end its intangibility.</summary>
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

    /// <summary>It stands still, and nothing is running that only this peer can finish.</summary>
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
    /// Checks again every second. Players come, go and change seats while the authority changes, and a lost message must not leave them in a car that
    /// nobody simulates. Nor is there an event when the last reason for an empty car to be intangible ends.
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

    /// <summary>Hands the car to another peer, where it continues at the same speed.</summary>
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

    // ---- a car that no peer simulates would be as solid as a wall

    const float LooksAhead = 1, PassesBy = 6; // s, m between the middles of two cars

    bool isInTheWay; // of the car that the local player drives

    /// <summary>A driver who only stands beside another car leaves it to its owner, or to anyone who wants to get in.</summary>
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

    /// <summary>Takes authority over an empty car that the local player is about to hit, and keeps it until the car has rolled to a stop.</summary>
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

    const float PressesFor = 1, TimeToEnter = 2; // s of accelerating against it; s in which the other driver can enter its space
    const float Nowhere = 0.3f; // m

    /// <summary>The local player's car pushes against this empty one, which another peer simulates.</summary>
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

    /// <summary>Asks for a way through when the player is stuck behind this car: a locked one could block a narrow road.</summary>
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

    /// <summary>Another driver can neither push this empty car aside nor get past it, and may now drive through it.</summary>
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
            isAbandoned &= IsSaClaimable; // otherwise the new authority takes care of it
            activeTrade = null; // the buyer sends the request again, to the new authority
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
        gradualStop.CancelGradualStop(); // the peer that let it roll out no longer simulates it
        EnsureCarInternalStateAuthority();
        if (IsIntangible) IntangibilityUtility.RequestPhaseFor(this, GhostAtWheel, GhostGrace);
        if (!HasDriver) carManager.carController.LeaveVehicle(); // it comes to a stop with its passengers
        if (HasDriver) pendingDriver = null;
        else if (pendingDriver != null && Values.IsReadyForConsumers) AssignPassengerToSeat(pendingDriver, DriverSeatIndex);
    }

    /// <summary>Gives the local player control exactly while their character is at the wheel and this peer simulates the car.</summary>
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
