using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>A car as an object of the room: whose it is, who sits in it, and which peer simulates it.</summary>
public sealed partial class VehicleManager : NetworkedComponent
{
    public const int SeatCount = 4;

    public CarManager? carManager;
    public Rigidbody? vehicleRigidbody;

    [Replicated, Characters(8)] public partial string OwnerUserId { get; set; }
    [Replicated] public partial bool IsLocked { get; set; }
    [Replicated] internal partial uint CarInternalStateId { get; set; }

    /// <summary>Who sits on each seat; the driver on the first.</summary>
    [Replicated, Capacity(SeatCount)] public partial ReplicatedArray<NetworkedObject?> NetworkPassengers { get; }

    /// <summary>The local player's character sits in the driver's seat.</summary>
    public bool isUsedByLocalPlayer;

    /// <summary>The car is being taken out of the world.</summary>
    public bool IsKilling { get; private set; }

    public bool HasRuntimeStateAuthority => HasStateAuthority;

    public bool IsOwnedByLocalPlayer => HasSpawned && !GameState.IsInMenu
        && RoomRunner.UserIdOf(RoomRunner.LocalPlayer) is { Length: > 0 } localUser && OwnerUserId == localUser;

    protected override void Spawned() => KeepTelemetry();
    protected override void AuthorityChanged() => KeepTelemetry();
    protected override void Despawned() => IsKilling = true;

    // ---- the telemetry has a holder of its own, who must be the car's

    public void RegisterCarInternalStateId(uint networkId)
    {
        if (!HasRuntimeStateAuthority) return;
        if (CarInternalStateId == 0) CarInternalStateId = networkId;
        KeepTelemetry();
    }

    public void OnCarInternalStateAuthorityChanged() => KeepTelemetry();

    void KeepTelemetry()
    {
        if (HasRuntimeStateAuthority && CarInternalStateId != 0) RoomRunner.RequestAuthority(CarInternalStateId);
    }
}
