using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Roadside.Props;

/// <summary>How a car has hit a prop.</summary>
/// <param name="hitDirection">the direction in which the car moves there</param>
/// <param name="impactSpeed">m/s</param>
/// <param name="impactScale">0 to 1</param>
public readonly record struct PropImpactHit(Vector3 hitPoint, Vector3 hitDirection, Vector3 relativeVelocity, float impactSpeed, float impactScale)
{
    public Vector3 hitNormal => -hitDirection;
}

/// <summary>
/// One thing by the road that gives way to cars. While it stands it is only a copy in a list and a box in a grid, so thousands cost nothing; what was
/// hit becomes pieces that fly, until the player is far away.
/// </summary>
public abstract class ImpactProp
{
    readonly InstancedMesh field;
    readonly int index;
    protected readonly InstancedMesh.Copy whole;

    public readonly PropKind Kind;

    // its box, where it stands in the world; it turns about the vertical alone
    public readonly Vector3 Middle, Half;
    public readonly Vector2 Right; // its own x axis, seen from above

    protected ImpactProp(PropKind kind, InstancedMesh field, int index, Vector3 position, float yaw, Vector3 scale)
    {
        (Kind, this.field, this.index, whole) = (kind, field, index, field.Copies[index]);
        var (low, high) = kind.Box;
        Half = (high - low) / 2 * scale;
        Middle = position + Vector3.Transform((low + high) / 2 * scale, Quaternion.CreateFromAxisAngle(Vector3.UnitY, yaw));
        Right = new(MathF.Cos(yaw), -MathF.Sin(yaw));
    }

    public bool IsTriggered { get; private set; }

    /// <summary>Whether breaking it pays a reward.</summary>
    public virtual bool AwardsImpactReward => false;

    protected Matrix4x4 InScene(Matrix4x4 place) => place * field.Transform.LocalToWorld;

    /// <summary>False if it has been hit before, or is hit too softly.</summary>
    public bool TryImpact(in PropImpactHit hit)
    {
        if (IsTriggered || hit.impactSpeed < Kind.minImpactSpeed) return false;
        IsTriggered = true;
        ApplyImpact(hit);
        return true;
    }

    protected abstract void ApplyImpact(in PropImpactHit hit);

    /// <summary>Puts the prop back as it was.</summary>
    public virtual void RestorePropState()
    {
        IsTriggered = false;
        Show(whole.Place);
    }

    protected void Show(Matrix4x4 place) => field.Replace(index, whole with { Place = place });

    protected void Hide() => Show(Matrix4x4.CreateScale(0) with { Translation = whole.Place.Translation });
}
