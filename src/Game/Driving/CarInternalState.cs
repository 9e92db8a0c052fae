using System.Globalization;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Driving;

/// <summary>
/// The telemetry that a car's gauges show. The peer that simulates the car writes it, all others read it. It is a networked object of its own, so that
/// only the people inside the car receive every change.
/// </summary>
[Detail, GivesWay]
public sealed partial class CarInternalState : NetworkedComponent
{
    [Needed] public CarManager carManager = null!;

    [Replicated(Bits = 14, Step = 4)] public partial float RPM { get; set; }
    [Replicated(Bits = 14, Step = 0.05f)] public partial float Speed { get; set; } // m/s
    [Replicated] public partial float CurrentFuel { get; set; } // litres
    [Replicated] public partial float Temperature { get; set; } // °C
    [Replicated] public partial byte OilCondition { get; set; } // 255 is fresh
    [Replicated] public partial byte NitroAmount { get; set; } // 255 is a full tank

    VehicleManager? vehicleManager;
    int cachedGear = int.MinValue;
    string cachedGearText = "N";

    /// <summary>This peer now writes the telemetry: each system that feeds it publishes its state again or takes over the current values.</summary>
    public event Action<CarInternalState>? OnAuthorityChanged;

    public bool HasRuntimeStateAuthority => HasStateAuthority;

    /// <summary>True with authority over both the car and its telemetry. Every writer must check this first.</summary>
    public bool CanWriteState => HasRuntimeStateAuthority && vehicleManager != null && vehicleManager.HasRuntimeStateAuthority;

    /// <summary>"R", "N" or the number of the gear.</summary>
    public string CurrentGear
    {
        get
        {
            int gear = carManager.gear;
            if (gear == cachedGear) return cachedGearText;
            cachedGear = gear;
            return cachedGearText = gear switch { -1 => "R", 0 => "N", _ => gear.ToString(CultureInfo.InvariantCulture) };
        }
    }

    // ---- who receives every change

    public void SetOccupantInterest(PlayerRef player, bool interested)
    {
        if (CanWriteState && !player.IsNone) NetworkedObject.SetAlwaysInterested(player, interested);
    }

    public void RebuildInterestFromSeats()
    {
        if (!CanWriteState || !RoomRunner.IsRunning) return;
        foreach (var player in RoomRunner.Players) SetOccupantInterest(player, false);
        foreach (var occupant in vehicleManager!.NetworkPassengers)
            if (occupant != null) SetOccupantInterest(occupant.InputAuthority, true);
    }

    // ---- authority to write

    protected override void Spawned()
    {
        vehicleManager = carManager.vehicleManager;
        if (vehicleManager == null) return;
        vehicleManager.RegisterCarInternalStateId(NetworkedObject.NetworkId);
        if (vehicleManager.IsKilling) vehicleManager.OnCarInternalStateAuthorityChanged();
        else TakeUpWriting();
    }

    protected override void AuthorityChanged()
    {
        if (vehicleManager == null) return;
        vehicleManager.OnCarInternalStateAuthorityChanged();
        if (!vehicleManager.IsKilling && HasRuntimeStateAuthority) TakeUpWriting();
    }

    void TakeUpWriting()
    {
        if (CanWriteState)
        {
            RebuildInterestFromSeats();
            OnAuthorityChanged?.Invoke(this);
        }
        else if (HasRuntimeStateAuthority) NetworkedObject.ReleaseAuthority(); // another peer simulates the car
    }
}
