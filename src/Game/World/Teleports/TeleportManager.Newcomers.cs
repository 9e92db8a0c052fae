using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.World.Teleports;

// Who comes to a place in the same moment as somebody else sees him there too late to look for a spot beside him.
public sealed partial class TeleportManager
{
    const float NewcomerLooksFor = 2; // s; by then everybody is seen who came with him
    const float HasDrivenOff = 0.5f;  // m
    const float Still = 1;            // m/s

    /// <summary>
    /// For a moment after his arrival a newcomer makes way for whoever stands in the same spot and has the older right to it: who was there before, and of
    /// two newcomers the one who has been in the room for longer.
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
            if (!IsElsewhere(free)) yield break; // there is none
            (spot, until) = (free, Clock.Time + NewcomerLooksFor);
            TeleportVehicleWorld(car, free, rotation, MotionSync.TeleportMotionPolicy.Zero, TravelGhostSeconds, VehicleTeleportContext.MakesWay);
        }

        bool IsElsewhere(Vector3 place) => ((place - spot) with { Y = 0 }).Length() > HasDrivenOff;
    }

    /// <summary>A car that was brought for somebody on foot stands where he can get in, whatever he looks at.</summary>
    public static void SetDownBeside(VehicleManager car, CharacterManager person)
    {
        var (brought, rotation) = (WorldOriginManager.WorldFromLocal(car.Transform.Position), car.Transform.Rotation);
        var toWorld = WorldOriginManager.WorldFromLocal(person.Transform.Position);
        var free = ResolveClearGroundedWorldPosition(car, brought, rotation, SearchRadius, lockXZ: false, toWorld);
        if (((free - brought) with { Y = 0 }).Length() < HasDrivenOff) return;
        TeleportVehicleWorld(car, free, rotation, context: VehicleTeleportContext.MakesWay);
        MakeWayIfTaken(car);
    }

    /// <param name="isFirstLook">whoever is seen at once was there before, also as a ghost: before a workshop everybody is one</param>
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
