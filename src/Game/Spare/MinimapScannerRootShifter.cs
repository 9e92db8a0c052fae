using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Spare;

/// <summary>Keeps its object at its place in the world, even if it was disabled while the origin moved.</summary>
public sealed class MinimapScannerRootShifter : Component, IWorldShiftListener
{
    Vector3 lastAppliedOriginWorld;

    protected override void Enabled()
    {
        WorldOriginManager.Subscribe(this);
        OnWorldShifted(default);
    }

    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta)
    {
        var missing = WorldOriginManager.OriginWorld - lastAppliedOriginWorld;
        if (missing.LengthSquared() < 1e-10f) return;
        Transform.Position -= missing;
        lastAppliedOriginWorld += missing;
    }
}
