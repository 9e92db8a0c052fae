using Kestrava.Engine.Time;
using Kestrava.Game.Vehicles;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>Runs before the player leaves a room: despawns their own cars and releases authority over everybody else's. Both waits have a timeout.</summary>
static class DepartingVehicles
{
    const double Patience = 1.5; // s, for each of the two steps

    public static async Task SettleAsync(string userId)
    {
        var own = VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles(userId);
        if (!await Until.So(() => !IsThere(own), Patience)) Warn("Timed out waiting for owned vehicle despawn before leaving.");
        var others = VehicleManager.PrepareForLocalLeave_ReleaseForeignVehicles(userId);
        if (!await Until.So(() => !IsThere(others, isHeld: true), Patience))
            Warn("Timed out waiting for released non-owned vehicle authority before leaving.");
    }

    static bool IsThere(List<uint> cars, bool isHeld = false) =>
        VehicleManager.All.Any(car => cars.Contains(car.NetworkedObject.NetworkId) && (!isHeld || car.HasRuntimeStateAuthority));
}
