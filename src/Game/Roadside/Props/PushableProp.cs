/*
 * On impact, hides the instanced prop and puts one pooled piece of debris with its pose and tint
 * in its place; restoring the prop gives that piece back.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Roadside.Props;

/// <summary>Something loose that flies in one piece and stays where it lands.</summary>
public sealed class PushableProp(PropKind kind, InstancedMesh field, int index, Vector3 position, float yaw, Vector3 scale)
    : ImpactProp(kind, field, index, position, yaw, scale)
{
    PropDebris? loose;

    protected override void ApplyImpact(in PropImpactHit hit)
    {
        Hide();
        loose = PropDebrisPool.Spawn(Kind, InScene(whole.Place), whole.Tint, this);
        loose.Push(hit);
        PropDebrisPool.PlaySound(Kind, hit);
    }

    public override void RestorePropState()
    {
        // A piece that meanwhile has another owner stays out, since returning it would take it
        // from that prop.
        if (loose != null && ReferenceEquals(loose.Owner, this)) PropDebrisPool.Return(loose);
        loose = null;
        base.RestorePropState();
    }
}
