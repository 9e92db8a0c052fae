/*
 * Subtracts each shift of the origin from the points of a trail, while the component is enabled
 * and thus subscribed to WorldOriginManager.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Spare;

/// <summary>Keeps a trail where it was drawn when the origin moves.</summary>
public sealed class TrailRendererShifter : Component, IWorldShiftListener
{
    TrailRenderer? trail;
    Vector3[] points = [];

    protected override void Created() => trail = Get<TrailRenderer>();
    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta)
    {
        if (trail == null || trail.PointCount == 0) return;
        // The buffer is reused between shifts and must be exactly as long as the trail.
        if (points.Length != trail.PointCount) points = new Vector3[trail.PointCount];
        trail.GetPoints(points);
        // The loop variable is a reference, so the array itself changes.
        foreach (ref var point in points.AsSpan()) point -= delta;
        trail.SetPoints(points);
    }
}
