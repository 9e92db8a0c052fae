using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Props;

/// <summary>Falls into pieces. Poles and signs that are hit fast enough fall over first, and break where they land.</summary>
public sealed class BreakableProp(PropKind kind, InstancedMesh field, int index, Vector3 position, float yaw, Vector3 scale)
    : ImpactProp(kind, field, index, position, yaw, scale)
{
    const float ToppleGravity = 12, FlatAngle = 90;                           // m/s², degrees
    const float MinToppleAngularSpeed = 0.6f, MaxToppleAngularSpeed = 9;      // radians per second
    const float ToppleBounceDamping = 0.22f, ToppleSettleSpeed = 0.7f;        // share that is left, radians per second

    const float LampReach = 3; // metres from the post to its light
    const float LandingForce = 0.3f; // share of the original hit, as it has only fallen over

    PropDebris? _activeDebris;
    Lamp? light;
    PropImpactHit fallHit;
    Vector3 axis, slide;
    float angle, angularSpeed;

    public override bool AwardsImpactReward => true;

    protected override void ApplyImpact(in PropImpactHit hit)
    {
        if (Kind.topple && hit.impactSpeed >= Kind.toppleMinSpeed) BeginToFall(hit);
        else SpawnDebris(whole.Place, hit, 1);
        PropDebrisPool.PlaySound(Kind, hit);
        if (Kind.IsLit) PutOut();
    }

    /// <summary>Switches off the light of a street lamp, which belongs to the landscape.</summary>
    void PutOut()
    {
        light = Lamp.Above(WorldOriginManager.LocalFromWorld(Middle), LampReach);
        if (light != null) light.IsEnabled = false;
    }

    void SpawnDebris(Matrix4x4 place, in PropImpactHit hit, float force)
    {
        Hide();
        _activeDebris = PropDebrisPool.Spawn(Kind, InScene(place), whole.Tint, this);
        _activeDebris.Break(hit, force);
    }

    public override void RestorePropState()
    {
        if (_activeDebris != null && ReferenceEquals(_activeDebris.Owner, this)) PropDebrisPool.Return(_activeDebris);
        _activeDebris = null;
        if (light != null) light.IsEnabled = true;
        light = null;
        base.RestorePropState();
    }

    // ---- falling over

    void BeginToFall(in PropImpactHit hit)
    {
        fallHit = hit;
        var direction = Maths.SafeNormalize(hit.hitDirection with { Y = 0 });
        if (direction == Vector3.Zero) direction = Vector3.UnitZ;
        axis = Vector3.Cross(Vector3.UnitY, direction);
        slide = direction * Kind.baseSlide * hit.impactScale;
        (angle, angularSpeed) = (0, MathF.Max(Kind.toppleKick * hit.impactScale, MinToppleAngularSpeed));
        PropImpactManager.Instance!.Falling.Add(this);
    }

    /// <summary>False once it has fallen.</summary>
    public bool FallFurther(float time)
    {
        if (!IsTriggered) return false; // it has been restored
        float length = MathF.Max(Half.Y * 2, 1);
        angularSpeed += time * 1.5f * ToppleGravity / length * MathF.Sin(angle * Maths.Radians);
        angularSpeed = Math.Clamp(angularSpeed, -MaxToppleAngularSpeed, MaxToppleAngularSpeed);
        angle += time * angularSpeed * Maths.Degrees;
        if (angle >= FlatAngle)
        {
            angle = FlatAngle;
            if (angularSpeed < ToppleSettleSpeed)
            {
                SpawnDebris(FallenPlace, fallHit with { impactSpeed = MathF.Min(fallHit.impactSpeed, Kind.breakStrength) }, LandingForce);
                return false;
            }
            angularSpeed *= -ToppleBounceDamping;
        }
        Show(FallenPlace);
        return true;
    }

    /// <summary>It turns about its foot, which slides out.</summary>
    Matrix4x4 FallenPlace => whole.Place with { Translation = Vector3.Zero } * Matrix4x4.CreateFromAxisAngle(axis, angle * Maths.Radians)
        * Matrix4x4.CreateTranslation(whole.Place.Translation + slide * (angle / FlatAngle));
}
