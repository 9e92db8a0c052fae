using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

public enum WorldTrackedTargetSource { None, Vehicle, Character }

/// <summary>The target that the world follows: its position in the scene and in the world, and its velocity.</summary>
public readonly record struct WorldTrackedTarget(WorldTrackedTargetSource Source, Vector3 LocalPosition, Vector3 WorldPosition,
    Vector3 Velocity);

/// <summary>Something that moves through the world without a car: the local player's character, or a free-flying camera.</summary>
public interface IWorldWalker
{
    Vector3 Position { get; }
    Vector3 Velocity { get; }
}

/// <summary>Finds the target that the origin and the streaming follow: the local player's car, otherwise their character.</summary>
public static class WorldTrackedTargetResolver
{
    /// <summary>Set by the local player's character while it exists.</summary>
    public static IWorldWalker? LocalWalker { get; set; }

    public static bool TryGetLocalGameplayTarget(out WorldTrackedTarget target)
    {
        var vehicle = References.CurrentVehicle.VehicleManager;
        if (vehicle != null)
        {
            var body = vehicle.vehicleRigidbody;
            target = Describe(WorldTrackedTargetSource.Vehicle, vehicle.Transform.Position, body != null ? body.Velocity : Vector3.Zero);
            return true;
        }
        if (Alive.IsAlive(LocalWalker))
        {
            target = Describe(WorldTrackedTargetSource.Character, LocalWalker!.Position, LocalWalker.Velocity);
            return true;
        }
        target = default;
        return false;
    }

    static WorldTrackedTarget Describe(WorldTrackedTargetSource source, Vector3 position, Vector3 velocity) =>
        new(source, position, WorldOriginManager.WorldFromLocal(position), velocity);
}
