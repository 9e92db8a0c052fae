using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>What whoever brings somebody's own car into the room says to it.</summary>
public sealed partial class VehicleManager
{
    public const int LongestOwnerId = 8; // characters

    /// <summary>On every peer, when a car comes into the room.</summary>
    public static event Action<NetworkedObject, VehicleManager>? OnVehicleRegistered;

    /// <summary>Whose it is, and which of his.</summary>
    public void InitializeOwnedCarForSpawn(string ownerUserId, string ownedCarKey)
    {
        if (ownerUserId.Length > LongestOwnerId)
        {
            GameLog.Error($"[VehicleManager] The owner's id is {ownerUserId.Length} characters long; '{Name}' holds {LongestOwnerId}.");
            killReason = KillReason.OwnerCommand; // it goes as soon as it is there: nobody could ever call it his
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

    /// <summary>Keeps the wheel for somebody who is about to sit down.</summary>
    public void ArmPendingDriverForOwnedSpawn(CharacterManager driver)
    {
        pendingDriver = driver;
        GameLog.Info($"[VehicleManager] Reserved driver seat for spawn. car='{Name}' driver='{driver.Name}'");
    }
}
