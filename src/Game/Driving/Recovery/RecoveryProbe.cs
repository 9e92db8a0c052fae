using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.World;

namespace Kestrava.Game.Driving.Recovery;

/// <summary>Finds places where the car can stand upright: with ground under its centre and every wheel, not too steep, and with room around.</summary>
sealed class RecoveryProbe
{
    public const float MinRecoverySearchStep = 2.5f; // m
    const float LevelRecoverySearchRadius = 25, ClearRecoverySearchRadius = 50; // m
    const float SmoothOpenSpaceProbeDistance = 8; // m
    const float RecoveryGroundRayUp = 6, RecoveryGroundRayDown = 50, MaxRecoveryGroundDrop = 12; // m
    const float RecoveryGroundLift = 0.08f, Headroom = 1; // m
    const float LeastStorey = 1.5f, RoofThickness = 0.3f; // m
    const float MinLevelNormalY = 0.9781476f, MinRecoverySupportNormalY = 0.7880108f; // cosines of 12 and 38 degrees
    const float MinSupportPlaneDeviation = 0.35f, MaxSupportPlaneDeviation = 0.9f, SuspensionDeviationMultiplier = 0.6f; // m, m, of the springs' travel
    const float MinRecoveryBoundsSizeSqr = 0.25f;
    const float WheelFootprintClearanceMargin = 0.5f, WheelSupportReachMargin = 0.25f; // m
    const float MostFall = 0.6f; // m that a road may fall away below the car: it is set down level, and its lower wheels hang for a moment

    /// <summary>A point that needs ground below it: the car's centre or a wheel.</summary>
    struct Support
    {
        public Vector3 Offset; // from the car's origin, once it stands upright
        public float Clearance; // m from the wheel's anchor to the road with the spring at full length
        public Vector3 Point, Normal; // of the ground
    }

    readonly List<Support> supports = new(5);
    readonly List<Collider> selfColliders = new(16);
    readonly CastHit[] hits = new CastHit[32];
    float height, allowedPlaneDeviation;
    Vector3 slope; // the ground's normal

    public float Radius { get; private set; }

    public Box BoundsOf(CarManager car)
    {
        GroundedPlacementUtility.TryGetColliderBounds(car.Object, selfColliders, out var bounds);
        return bounds;
    }

    /// <summary>Measures the car: its supports, radius and height.</summary>
    public void TakeMeasures(CarManager car, Quaternion upright)
    {
        supports.Clear();
        supports.Add(default);
        float footprint = 0, travel = 0;
        foreach (var axle in car.axles)
            foreach (var wheel in axle.Wheels)
            {
                var place = car.Transform.InverseTransformPoint(wheel.Transform.Position);
                footprint = MathF.Max(footprint, (place with { Y = 0 }).Length());
                travel = MathF.Max(travel, wheel.SpringMaxLength);
                supports.Add(new() { Offset = Vector3.Transform(place, upright), Clearance = wheel.Radius + wheel.SpringMaxLength });
            }

        var bounds = BoundsOf(car);
        if (bounds.Size.LengthSquared() >= MinRecoveryBoundsSizeSqr)
        {
            GroundedPlacementUtility.GetProbeDimensions(bounds, out float radius, out height);
            Radius = radius;
        }
        else
        {
            Radius = footprint + WheelFootprintClearanceMargin;
            height = MathF.Max(2 * Radius + 0.5f, RecoveryGroundLift + travel);
        }
        allowedPlaneDeviation = Math.Clamp(travel * SuspensionDeviationMultiplier, MinSupportPlaneDeviation, MaxSupportPlaneDeviation);
    }

    /// <summary>Finds the height at which the car would stand there. False if ground, support or room is missing.</summary>
    public bool TryGetSupportedRecoveryPosition(Vector3 candidate, out Vector3 place, float leastNormalY = MinRecoverySupportNormalY)
    {
        place = candidate;
        if (!TryRaycastRecoveryGround(candidate) || !HasUsableSupportPlane(leastNormalY)) return false;
        place.Y = ComputeRecoveryRootY();
        return AreWheelSupportsWithinReach(place.Y) && GroundedPlacementUtility.IsAreaClear(place, Radius, height, selfColliders);
    }

    /// <summary>The nearest such place. Level ground further away is preferred, because on a slope the car might tip over again or slide.</summary>
    public bool TryFindClearRecoveryPosition(Vector3 centre, out Vector3 place) =>
        TryStandWithin(LevelRecoverySearchRadius, centre, MinLevelNormalY, out place)
        || TryStandWithin(ClearRecoverySearchRadius, centre, MinRecoverySupportNormalY, out place);

    /// <summary>Searches in rings around the centre.</summary>
    bool TryStandWithin(float radius, Vector3 centre, float leastNormalY, out Vector3 place)
    {
        if (TryGetSupportedRecoveryPosition(centre, out place, leastNormalY)) return true;
        float step = MathF.Max(Radius, MinRecoverySearchStep);
        int rings = Maths.CeilToInt(radius / step);
        for (int ring = 1; ring <= rings; ring++)
        {
            float spacing = MathF.Tau / (6 * ring), offset = ring % 2 == 1 ? spacing / 2 : 0;
            for (int i = 0; i < 6 * ring; i++)
            {
                var (sin, cos) = MathF.SinCos(offset + i * spacing);
                if (TryGetSupportedRecoveryPosition(centre + new Vector3(cos, 0, sin) * (step * ring), out place, leastNormalY)) return true;
            }
        }
        place = default;
        return false;
    }

    /// <summary>Metres to the next obstacle in a direction.</summary>
    public float MeasureOpenSpace(Vector3 from, Vector3 direction)
    {
        var start = from + Vector3.UnitY * Math.Clamp(height / 2, 1.25f, 3);
        int count = PhysicsWorld.SphereCastAll(start, MathF.Min(Radius / 4, 0.75f), direction, SmoothOpenSpaceProbeDistance, hits,
            GroundedPlacementUtility.ObstructionMask);
        float free = SmoothOpenSpaceProbeDistance;
        for (int i = 0; i < count; i++)
            if (!selfColliders.Contains(hits[i].Collider)) free = MathF.Min(free, hits[i].Distance);
        return free;
    }

    // ---- one candidate

    bool TryRaycastRecoveryGround(Vector3 candidate)
    {
        float up = RecoveryGroundRayUp + Radius;
        // a car under a bridge stays under it
        if (PhysicsWorld.Raycast(candidate + Vector3.UnitY * Headroom, Vector3.UnitY, up, out var deck, GroundedPlacementUtility.GroundMask)
            && deck.Normal.Y < 0)
            up = Headroom + deck.Distance * 0.9f;
        for (int i = 0; i < supports.Count; i++)
        {
            var support = supports[i];
            var sample = candidate + support.Offset;
            if (!PhysicsWorld.Raycast(sample + Vector3.UnitY * up, -Vector3.UnitY, up + RecoveryGroundRayDown, out var hit, GroundedPlacementUtility.GroundMask)
                || hit.Point.Y < sample.Y - MaxRecoveryGroundDrop || IsRoof(hit.Point, candidate.Y)) return false;
            (support.Point, support.Normal) = (hit.Point, hit.Normal);
            supports[i] = support;
        }
        return true;
    }

    /// <summary>True for ground that is well above the car and has more ground below it.</summary>
    static bool IsRoof(Vector3 ground, float from) => ground.Y > from + LeastStorey && PhysicsWorld.Raycast(
        ground - Vector3.UnitY * RoofThickness, -Vector3.UnitY, ground.Y - from + MaxRecoveryGroundDrop, out _, GroundedPlacementUtility.GroundMask);

    bool HasUsableSupportPlane(float leastNormalY)
    {
        var sum = Vector3.Zero;
        foreach (var support in supports) sum += support.Normal;
        slope = Maths.SafeNormalize(sum);
        if (slope.Y < leastNormalY) return false;
        foreach (var support in supports)
            if (MathF.Abs(Vector3.Dot(support.Point - supports[0].Point, slope)) > allowedPlaneDeviation) return false;
        return true;
    }

    float ComputeRecoveryRootY()
    {
        float highest = supports[0].Point.Y;
        foreach (var support in supports) highest = MathF.Max(highest, support.Point.Y + support.Clearance - support.Offset.Y);
        return highest + RecoveryGroundLift;
    }

    /// <summary>False if a wheel would hang over an edge or a hole. The height lost to an even slope is allowed for.</summary>
    bool AreWheelSupportsWithinReach(float root)
    {
        float top = 0;
        foreach (var support in supports) top = MathF.Max(top, Rise(support));
        for (int i = 1; i < supports.Count; i++)
        {
            float reach = supports[i].Clearance + WheelSupportReachMargin + MathF.Min(top - Rise(supports[i]), MostFall);
            if (supports[i].Point.Y < root + supports[i].Offset.Y - reach) return false;
        }
        return true;
    }

    /// <summary>How much higher an even slope is there than under the car's centre, in metres.</summary>
    float Rise(in Support support) => -(support.Offset.X * slope.X + support.Offset.Z * slope.Z) / slope.Y;
}
