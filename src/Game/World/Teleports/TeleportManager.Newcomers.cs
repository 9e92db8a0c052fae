using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

// Players who arrive at the same spot at the same moment see each other too late to choose a free spot beforehand.
public sealed partial class TeleportManager
{
    const float NewcomerLooksFor = 2; // seconds; by then everyone who arrived at the same moment is visible
    const float HasDrivenOff = 0.5f;  // m
    const float Still = 1;            // m/s

    /// <summary>
    /// Checks for a moment after a car's arrival whether another car stands in the same spot, and moves this one if the other has priority: a car that was
    /// there before or, of two new arrivals, the one whose player joined the room first.
    /// </summary>
    public static void MakeWayIfTaken(VehicleManager car) => car.StartRoutine(MakeWay(car));

    static IEnumerator<Wait> MakeWay(VehicleManager car)
    {
        var spot = WorldOriginManager.WorldFromLocal(car.Transform.Position);
        bool isFirstLook = true;
        for (double until = Clock.Time + NewcomerLooksFor; Clock.Time < until; isFirstLook = false)
        {
            if (!isFirstLook) yield return Wait.NextFrame;
            if (!HasVehicleStateAuthority(car) || IsElsewhere(WorldOriginManager.WorldFromLocal(car.Transform.Position))) yield break;
            if (!IsTaken(car, isFirstLook)) continue;
            var rotation = car.Transform.Rotation;
            var free = ResolveClearGroundedWorldPosition(car, spot, rotation, SearchRadius, lockXZ: false);
            if (!IsElsewhere(free)) yield break; // there is no free spot
            (spot, until) = (free, Clock.Time + NewcomerLooksFor);
            TeleportVehicleWorld(car, free, rotation, MotionSync.TeleportMotionPolicy.Zero, TravelGhostSeconds, VehicleTeleportContext.MakesWay);
        }

        bool IsElsewhere(Vector3 place) => ((place - spot) with { Y = 0 }).Length() > HasDrivenOff;
    }

    /// <summary>Places a car that was brought to a player on foot where they can get in, whichever way they are looking.</summary>
    public static void SetDownBeside(VehicleManager car, CharacterManager person)
    {
        var (brought, rotation) = (WorldOriginManager.WorldFromLocal(car.Transform.Position), car.Transform.Rotation);
        var toWorld = WorldOriginManager.WorldFromLocal(person.Transform.Position);
        var free = ResolveClearGroundedWorldPosition(car, brought, rotation, SearchRadius, lockXZ: false, toWorld);
        if (((free - brought) with { Y = 0 }).Length() < HasDrivenOff) return;
        TeleportVehicleWorld(car, free, rotation, context: VehicleTeleportContext.MakesWay);
        MakeWayIfTaken(car);
    }

    /// <param name="isFirstLook">a car seen on the first check was there before, even if it is intangible: in front of a workshop every car is</param>
    static bool IsTaken(VehicleManager car, bool isFirstLook)
    {
        foreach (var touched in GroundedPlacementUtility.TouchedAt(car.vehicleRigidbody, car.Transform.Position, car.Transform.Rotation))
            foreach (var other in VehicleManager.All)
                if (other != car && other.vehicleRigidbody == touched.Body && IsStill(other) && (isFirstLook || HasOlderRight(other))) return true;
        return false;
    }

    static bool IsStill(VehicleManager other) => !other.IsKilling && other.vehicleRigidbody.Velocity.Length() < Still;

    static bool HasOlderRight(VehicleManager other) =>
        !other.IsIntangible || other.NetworkedObject.StateAuthority.Number < RoomRunner.LocalPlayer.Number;
}
