using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Sync;

public sealed partial class MotionSync
{
    /// <summary>What becomes of a body's motion when it is put elsewhere.</summary>
    public enum TeleportMotionPolicy { Keep, Zero }

    /// <summary>Puts the body elsewhere at once, and tells everybody not to let it fly there.</summary>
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

    /// <summary>The origin goes with the local player's car, or with him on foot.</summary>
    bool IsFollowed => References.CurrentVehicle.VehicleManager is var vehicle && vehicle != null ? vehicle.vehicleRigidbody == body
        : WorldTrackedTargetResolver.LocalWalker is Component walker && walker.Object == Object;
}
