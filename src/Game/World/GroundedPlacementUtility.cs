using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.World;

/// <summary>Finds the ground below a position, and free space for an upright capsule on it.</summary>
public static class GroundedPlacementUtility
{
    const float ProbeRadiusMargin = 0.5f;    // metres beyond a body's width
    const float GroundProbeUpStart = 2.5f;
    const float GroundProbeDownReach = 12;
    const float GroundLandingLift = 0.05f;   // over the ground
    const float CapsuleMinHeight = 0.5f;     // beyond its two caps

    static readonly Collider[] s_overlapBuffer = new Collider[128];
    static readonly int trafficMask = Layers.Mask("Car", "Character");

    /// <summary>What the last search ran into, to explain a failure.</summary>
    public struct ClearPositionSearchDiagnostics
    {
        public int sampleCount, noGroundCount, blockedCount;
        public Vector3 firstNoGroundSample, firstBlockedSample, firstBlockedGroundedPosition;
        public Collider? firstBlockingCollider;
    }

    public static int ObstructionMask { get; } = Layers.Mask("Default", "Prop", "Car", "Character", "WheelController", "Paint",
        "LicensePlate", "Window");
    public static int GroundMask { get; } = Layers.Mask("Default");

    public static void GetProbeDimensions(Box worldBounds, out float radius, out float height)
    {
        var extents = worldBounds.Size / 2;
        radius = MathF.Max(extents.X, extents.Z) + ProbeRadiusMargin;
        height = MathF.Max(2 * extents.Y, 2 * radius + CapsuleMinHeight);
    }

    /// <summary>The bounding box of a body's solid colliders in its own axes; false if it has none.</summary>
    public static bool TryGetOwnBox(Rigidbody body, out Vector3 middle, out Vector3 half)
    {
        Vector3 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (var collider in body.Colliders)
        {
            if (collider.IsTrigger) continue;
            var (place, side) = (collider.Transform, collider.LocalSize / 2);
            for (int corner = 0; corner < 8; corner++)
            {
                var way = new Vector3((corner & 1) * 2 - 1, (corner >> 1 & 1) * 2 - 1, (corner >> 2 & 1) * 2 - 1);
                var point = body.Transform.InverseTransformPoint(place.TransformPoint(collider.LocalMiddle + way * side));
                (low, high) = (Vector3.Min(low, point), Vector3.Max(high, point));
            }
        }
        (middle, half) = ((low + high) / 2, (high - low) / 2);
        return low.X <= high.X;
    }

    /// <summary>
    /// Whether the body's own box fits there. This also finds narrow gaps, between rails for example, where an upright capsule has no room. Anything low
    /// enough to count as ground is ignored.
    /// </summary>
    public static bool FitsAt(Rigidbody body, Vector3 position, Quaternion rotation, IReadOnlyList<Collider> ignoredColliders)
    {
        if (!TryGetOwnBox(body, out _, out _)) return false;
        foreach (var touched in TouchedAt(body, position, rotation))
            if (!ignoredColliders.Contains(touched)) return false;
        return true;
    }

    /// <summary>
    /// What the body would touch there, itself included; valid until the next call. Cars and people are checked from the ground up, because a low bonnet
    /// can be stuck under another car's tail.
    /// </summary>
    public static ReadOnlySpan<Collider> TouchedAt(Rigidbody body, Vector3 position, Quaternion rotation)
    {
        const float lowest = 0.5f; // metres over the ground
        if (!TryGetOwnBox(body, out var middle, out var half)) return [];
        int found = Overlap(trafficMask, s_overlapBuffer);
        float top = middle.Y + half.Y, bottom = MathF.Max(middle.Y - half.Y, lowest);
        (middle.Y, half.Y) = ((top + bottom) / 2, (top - bottom) / 2);
        found += Overlap(ObstructionMask & ~trafficMask, s_overlapBuffer.AsSpan(found));
        return s_overlapBuffer.AsSpan(0, found);

        int Overlap(int layers, Span<Collider> into) =>
            PhysicsWorld.OverlapBox(position + Vector3.Transform(middle, rotation), half, rotation, into, layers);
    }

    /// <summary>Whether an upright capsule there touches nothing but the ignored colliders.</summary>
    public static bool IsAreaClear(Vector3 position, float radius, float height, IReadOnlyList<Collider>? ignoredColliders = null)
    {
        height = MathF.Max(height, 2 * radius + CapsuleMinHeight);
        int count = PhysicsWorld.OverlapCapsule(position + Vector3.UnitY * radius, position + Vector3.UnitY * (height - radius), radius,
            s_overlapBuffer, ObstructionMask);
        for (int i = 0; i < count; i++)
            if (ignoredColliders is null || !ignoredColliders.Contains(s_overlapBuffer[i])) return false;
        return true;
    }

    /// <summary>Returns a point just above the ground below a position, or the position itself if there is no ground.</summary>
    public static bool TryProjectToGround(Vector3 position, float probeRadius, out Vector3 grounded)
    {
        float up = probeRadius + GroundProbeUpStart;
        bool found = PhysicsWorld.Raycast(position + Vector3.UnitY * up, -Vector3.UnitY, up + GroundProbeDownReach, out var hit,
            GroundMask);
        grounded = found ? position with { Y = hit.Point.Y + GroundLandingLift } : position;
        return found;
    }

    // ---- the nearest clear spot

    public static bool TryFindClearPositionNear(Vector3 idealCenter, Box probeWorldBounds, IReadOnlyList<Collider>? ignoredColliders,
        float searchRadius,
        out Vector3 clearPos, bool includeCenter) =>
        TryFindClearPositionNear(idealCenter, probeWorldBounds, ignoredColliders, searchRadius, out clearPos, out _, includeCenter);

    public static bool TryFindClearPositionNear(Vector3 idealCenter, Box probeWorldBounds, IReadOnlyList<Collider>? ignoredColliders,
        float searchRadius,
        out Vector3 clearPos, out ClearPositionSearchDiagnostics diagnostics, bool includeCenter)
    {
        GetProbeDimensions(probeWorldBounds, out float radius, out float height);
        return TryFindClearPositionNear(idealCenter, radius, height, ignoredColliders, searchRadius, out clearPos, out diagnostics,
            includeCenter);
    }

    public static bool TryFindClearPositionNear(Vector3 idealCenter, float probeRadius, float probeHeight,
        IReadOnlyList<Collider>? ignoredColliders,
        float searchRadius, out Vector3 clearPos, bool includeCenter, Predicate<Vector3>? isWanted = null) =>
        TryFindClearPositionNear(idealCenter, probeRadius, probeHeight, ignoredColliders, searchRadius, out clearPos, out _, includeCenter, isWanted);

    /// <summary>Searches in rings around the centre, from the inside outwards.</summary>
    /// <param name="isWanted">an optional filter; without it any clear spot is accepted</param>
    public static bool TryFindClearPositionNear(Vector3 idealCenter, float probeRadius, float probeHeight,
        IReadOnlyList<Collider>? ignoredColliders,
        float searchRadius, out Vector3 clearPos, out ClearPositionSearchDiagnostics diagnostics, bool includeCenter,
        Predicate<Vector3>? isWanted = null)
    {
        diagnostics = default;
        if (includeCenter && TryEvaluateCandidate(idealCenter, probeRadius, probeHeight, ignoredColliders, ref diagnostics, out clearPos)
            && isWanted?.Invoke(clearPos) != false) return true;
        int rings = Maths.CeilToInt(searchRadius / probeRadius); // if the division gives infinity, there are no rings
        for (int ring = 1; ring <= rings; ring++)
        {
            int samples = 6 * ring;
            float step = MathF.Tau / samples, offset = ring % 2 == 1 ? step / 2 : 0;
            for (int i = 0; i < samples; i++)
            {
                var (sin, cos) = MathF.SinCos(offset + i * step);
                var candidate = idealCenter + new Vector3(cos, 0, sin) * (ring * probeRadius);
                if (TryEvaluateCandidate(candidate, probeRadius, probeHeight, ignoredColliders, ref diagnostics, out clearPos)
                    && isWanted?.Invoke(clearPos) != false) return true;
            }
        }
        clearPos = default;
        return false;
    }

    static bool TryEvaluateCandidate(Vector3 candidate, float radius, float height, IReadOnlyList<Collider>? ignoredColliders,
        ref ClearPositionSearchDiagnostics diagnostics, out Vector3 clearPos)
    {
        clearPos = default;
        diagnostics.sampleCount++;
        if (!TryProjectToGround(candidate, radius, out var grounded))
        {
            if (diagnostics.noGroundCount++ == 0) diagnostics.firstNoGroundSample = candidate;
            return false;
        }
        if (!IsAreaClear(grounded, radius, height, ignoredColliders))
        {
            if (diagnostics.blockedCount++ == 0)
                (diagnostics.firstBlockedSample, diagnostics.firstBlockedGroundedPosition) = (candidate, grounded);
            return false;
        }
        clearPos = grounded;
        return true;
    }

    // ---- the size of a body

    /// <summary>Finds all colliders of an object, and the bounding box of the solid ones.</summary>
    public static bool TryGetColliderBounds(SceneObject root, out Box bounds, out Collider[] colliders)
    {
        var found = new List<Collider>();
        root.FindInChildren(found);
        colliders = [.. found.Where(collider => collider.Object.IsActive)];
        return Merge(colliders.Where(IsUsable), root.Transform.Position, out bounds);
    }

    /// <summary>As above, but lists only the solid colliders.</summary>
    public static bool TryGetColliderBounds(SceneObject? root, List<Collider> colliders, out Box bounds)
    {
        colliders.Clear();
        bounds = default;
        if (root == null) return false;
        root.FindInChildren(colliders);
        colliders.RemoveAll(static collider => !IsUsable(collider));
        return Merge(colliders, root.Transform.Position, out bounds);
    }

    static bool IsUsable(Collider collider) => collider != null && collider.IsActiveAndEnabled && !collider.IsTrigger;

    static bool Merge(IEnumerable<Collider> colliders, Vector3 start, out Box bounds)
    {
        bounds = new(start, start);
        bool any = false;
        foreach (var collider in colliders)
        {
            var (min, max) = collider.Bounds;
            bounds = any ? bounds.Around(new(min, max)) : new(min, max);
            any = true;
        }
        return any;
    }
}
