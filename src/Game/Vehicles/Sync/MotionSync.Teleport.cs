using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Sync;

public sealed partial class MotionSync
{
    /// <summary>What happens to the velocity of a body when it is teleported.</summary>
    public enum TeleportMotionPolicy { Keep, Zero }

    /// <summary>Moves the body at once, and tells the other peers not to show it flying there.</summary>
    public void Teleport(Vector3 worldPosition, Quaternion rotation, TeleportMotionPolicy motionPolicy)
    {
        if (!HasStateAuthority) return;
        var origin = WorldOriginManager.Instance;
        if (origin != null && IsFollowed) origin.SnapOriginToWorldPosition(worldPosition);
        var (velocity, turn) = motionPolicy == TeleportMotionPolicy.Zero ? default : (body.Velocity, body.AngularVelocity);
        body.Teleport(WorldOriginManager.LocalFromWorld(worldPosition), rotation);
        if (!body.IsKinematic) (body.Velocity, body.AngularVelocity) = (velocity, turn);
        body.Wake();
        Jump();
    }

    /// <summary>The world's origin follows the local player's car, or the player on foot.</summary>
    bool IsFollowed => References.CurrentVehicle.VehicleManager is var vehicle && vehicle != null ? vehicle.vehicleRigidbody == body
        : WorldTrackedTargetResolver.LocalWalker is Component walker && walker.Object == Object;
}
