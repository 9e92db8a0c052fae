using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>Used by the peer that spawns a player's own car.</summary>
public sealed partial class VehicleManager
{
    public const int LongestOwnerId = 8; // characters

    /// <summary>On every peer, when a car comes into the room.</summary>
    public static event Action<NetworkedObject, VehicleManager>? OnVehicleRegistered;

    /// <summary>Sets the owner, and which of their cars this is.</summary>
    public void InitializeOwnedCarForSpawn(string ownerUserId, string ownedCarKey)
    {
        if (ownerUserId.Length > LongestOwnerId)
        {
            GameLog.Error($"[VehicleManager] The owner's id is {ownerUserId.Length} characters long; '{Name}' holds {LongestOwnerId}.");
            killReason = KillReason.OwnerCommand; // removed as soon as it has spawned, since no player could own it
            return;
        }
        VehicleOwnerUserId = ownerUserId;
        Values.ownedCarKey = ownedCarKey;
    }

    public void InitializeVehicle()
    {
        Values.InitializeCar();
        if (PassengerCount > 0) HearSeats();
    }

    /// <summary>Reserves the wheel for a player who is about to get in.</summary>
    public void ArmPendingDriverForOwnedSpawn(CharacterManager driver)
    {
        pendingDriver = driver;
        GameLog.Info($"[VehicleManager] Reserved driver seat for spawn. car='{Name}' driver='{driver.Name}'");
    }
}
