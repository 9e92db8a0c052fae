using System.Numerics;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.World;

/// <summary>Computes the spawn height at which a car's wheels touch the ground with its springs nearly at rest.</summary>
public static class VehicleSpawnHeightUtility
{
    const float SpawnMargin = 0.05f, FallbackOffset = 5; // metres over the ground
    const float GroundRayUp = 2.5f, GroundRayDown = 4;   // metres; enough for the upper wheels on a steep hillside
    const float DefaultWheelRadius = 0.35f;

    /// <summary>For the model's standard wheels and springs.</summary>
    public static Vector3 ComputeSpawnPosition(CarScriptableData? modelData, Vector3 desiredXZ, Quaternion rotation)
    {
        if (modelData is null) return Fallback(desiredXZ);
        var stock = modelData.ToCarValuesData();
        float front = stock.wheelRadius, rear = stock.wheelRadius;
        if (stock.visual is { } visual)
            (front, rear) = (CarDriveReady.GetDriveReadyRadiusOrDefault(visual.frontWheel, front),
                CarDriveReady.GetDriveReadyRadiusOrDefault(visual.rearWheel, rear));
        return ComputeSpawnPosition(modelData, stock.suspensionSettings, front, rear, desiredXZ, rotation);
    }

    public static Vector3 ComputeSpawnPosition(CarScriptableData? modelData, SuspensionSettings runtimeSuspension, float frontWheelRadius,
        float rearWheelRadius,
        Vector3 desiredXZ, Quaternion rotation)
    {
        if (modelData is not { spawnInfoBaked: true, bakedWheelAnchors: { Count: > 0 } anchors }) return Fallback(desiredXZ);
        float usual = modelData.wheelRadius > 0 ? modelData.wheelRadius : DefaultWheelRadius,
            upright = Vector3.Transform(Vector3.UnitY, rotation).Y;
        float highestRest = float.MinValue, lowestExtended = float.MaxValue, lowest = float.MinValue;
        foreach (var anchor in anchors)
        {
            float radius = anchor.isFront ? frontWheelRadius : rearWheelRadius;
            var spring = anchor.isFront ? runtimeSuspension.front.damping : runtimeSuspension.rear.damping;
            var offset = Vector3.Transform(anchor.localPosition, rotation);
            float wheelCentre = (radius > 0 ? radius : usual) + GroundAt(desiredXZ + offset with { Y = 0 });
            float travel = upright * MathF.Max(spring.rideHeight, 0.0001f);
            // share of the travel
            float compressed = modelData.bakedRigidbodyMass * PhysicsWorld.Gravity * MathF.Max(anchor.weightShare, 0.01f) / MathF.Max(spring.stiffness,
                1);
            lowestExtended = MathF.Min(lowestExtended, wheelCentre + travel - offset.Y);
            highestRest = MathF.Max(highestRest, wheelCentre + travel * (1 - Math.Clamp(compressed, 0, 1)) - offset.Y);
            lowest = MathF.Max(lowest, wheelCentre - offset.Y);
        }
        // On a slope the lower wheels hang in the air for a moment: if the upper ones started inside the ground, the car would fall through.
        return desiredXZ with { Y = MathF.Max(MathF.Min(highestRest + SpawnMargin, lowestExtended), lowest) };
    }

    static Vector3 Fallback(Vector3 desired) => desired with { Y = GroundAt(desired) + FallbackOffset };

    /// <summary>The ground's height near the given point, or the point's own height if there is no ground.</summary>
    static float GroundAt(Vector3 point) =>
        PhysicsWorld.Raycast(point + Vector3.UnitY * GroundRayUp, -Vector3.UnitY, GroundRayUp + GroundRayDown, out var hit,
            GroundedPlacementUtility.GroundMask)
            ? hit.Point.Y : point.Y;
}
