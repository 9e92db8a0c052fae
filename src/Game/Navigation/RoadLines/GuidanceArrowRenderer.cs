/*
 * Places an arrow late in each frame, or hides it if TryAim finds no target. While the follower
 * approaches the route, the arrow stands at the approach place and points away from the car;
 * otherwise it lies along the route at the lookahead distance, tilted with the surface.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.World;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>An arrow on the route ahead of the car, or at the place where the route begins.</summary>
public sealed class GuidanceArrowRenderer : Component
{
    const float NearestApproach = 6; // metres; any nearer, it would be inside the car

    [Needed] public Transform _arrow = null!;
    public float _lookaheadMeters = 20;

    RouteFollower? _follower;

    public void SetRouteFollower(RouteFollower? follower) => _follower = follower;

    protected override void LateFrame()
    {
        bool isShown = TryAim(out var target, out var direction, out var up);
        _arrow.Object.SetActive(isShown);
        if (!isShown) return;
        // The target is in world coordinates, but the transform needs them relative to the
        // shifting origin.
        _arrow.Position = WorldOriginManager.LocalFromWorld(target);
        // Too short a direction cannot be normalized reliably, so the arrow keeps its last
        // rotation.
        if (direction.LengthSquared() > 1e-4f) _arrow.Rotation = Maths.LookRotation(Maths.SafeNormalize(direction), up);
    }

    bool TryAim(out Vector3 target, out Vector3 direction, out Vector3 up)
    {
        (target, direction, up) = (default, default, Vector3.UnitY);
        if (_follower is not { ShowRouteContext: true }) return false;
        if (_follower.Approach is { isApproaching: true } approach)
        {
            (target, direction) = (approach.worldPosition, approach.worldPosition - _follower.WorldPosition);
            // At 5 metres, 25 is less than 36 and the arrow is hidden; the route ahead is not
            // tried instead.
            return direction.LengthSquared() > NearestApproach * NearestApproach;
        }
        if (!_follower.GuidanceSample(_lookaheadMeters, out var ahead)) return false;
        (target, direction, up) = (ahead.worldPosition, ahead.tangent, ahead.surfaceUp);
        return true;
    }
}
