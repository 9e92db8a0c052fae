using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Roadside.Props;

/// <summary>The pieces of one broken thing, free to fly. They meet the ground, but neither cars nor one another.</summary>
public sealed class PropDebris : Component
{
    const float MaxAngularVelocity = 7;                        // radians per second
    const float OutwardShare = 0.35f;                          // how far pieces leave the line of the blow
    const float OutOfViewSeconds = 10, MaxLifetimeSeconds = 30;

    public PropKind Kind = null!;
    Rigidbody[] pieces = [];
    MeshRenderer[] looks = [];
    double _spawnTime, _lastVisibleTime;

    /// <summary>The prop that has broken into these pieces; null while they are unused.</summary>
    public ImpactProp? Owner { get; private set; }

    public static PropDebris Make(PropKind kind, SceneObject container)
    {
        var top = new SceneObject(kind.Name, container);
        var pieces = kind.Model.Pieces.Select(piece => MakePiece(piece, top)).ToArray();
        var made = top.Add<PropDebris>(debris =>
        {
            debris.Kind = kind;
            debris.pieces = [.. pieces.Select(static piece => piece.Get<Rigidbody>()!)];
            debris.looks = [.. pieces.Select(static piece => piece.Get<MeshRenderer>()!)];
        });
        made.Rest();
        return made;
    }

    static SceneObject MakePiece(PropPiece piece, SceneObject top)
    {
        var made = new SceneObject("piece", top) { Layer = Layers.Prop };
        made.Add<MeshRenderer>(look => (look.Mesh, look.Materials) = (piece.Mesh, MeshParts.MaterialsFor(piece.Mesh)));
        made.Add<Rigidbody>(body => (body.Mass, body.AngularDamping) = (piece.Mass, 0.6f));
        made.Add<BoxCollider>(box => (box.Size, box.Friction, box.Bounciness, box.ExcludedLayers) =
            (Vector3.Max(piece.Half * 2, new(0.04f)), 0.6f, 0.25f, 1 << Layers.Prop));
        return made;
    }

    /// <summary>Puts the pieces together where the whole prop stood.</summary>
    public void Assemble(ImpactProp owner, Matrix4x4 place, Vector4 tint)
    {
        (Owner, _spawnTime, _lastVisibleTime) = (owner, Clock.Time, Clock.Time);
        Matrix4x4.Decompose(place, out var scale, out var turn, out var position);
        Transform.SetPose(position, turn);
        Transform.LocalScale = scale;
        for (int i = 0; i < pieces.Length; i++)
        {
            pieces[i].Transform.SetLocalPose(Kind.Model.Pieces[i].Rest, Quaternion.Identity);
            pieces[i].IsAside = false;
            (looks[i].Tint, looks[i].IsEnabled) = (tint, true);
        }
    }

    /// <param name="force">1 for a direct hit by a car</param>
    public void Break(in PropImpactHit hit, float force)
    {
        float strength = MathF.Max(hit.impactSpeed / Kind.breakStrength, 1) * force;
        foreach (var piece in pieces)
        {
            var outward = piece.WorldCentreOfMass - hit.hitPoint;
            var push = Maths.SafeNormalize(hit.hitDirection + OutwardShare * Maths.SafeNormalize(outward));
            float falloff = 1 - 0.4f * MathF.Min(0.5f * outward.Length(), 1);
            piece.Velocity = push * (falloff * Kind.chunkImpulse * strength) + Vector3.UnitY * (Kind.chunkUpwardImpulse * strength);
            Spin(piece, push, Kind.chunkTorque * strength);
        }
    }

    public void Push(in PropImpactHit hit)
    {
        var body = pieces[0];
        body.Velocity = hit.hitDirection * (Kind.pushImpulse * MathF.Max(hit.impactScale, 0.1f)) + Vector3.UnitY * (Kind.pushUpwardImpulse * hit.impactScale);
        Spin(body, hit.hitDirection, Kind.pushImpulse * hit.impactScale * 0.6f);
    }

    /// <summary>Makes a piece tumble in the direction of its flight.</summary>
    static void Spin(Rigidbody piece, Vector3 way, float speed) =>
        piece.AngularVelocity = Maths.SafeNormalize(Vector3.Cross(Vector3.UnitY, way)) * MathF.Min(speed, MaxAngularVelocity);

    /// <summary>Checked twice a second. Pieces disappear when they have been out of view for a while; a prop that was only pushed stays.</summary>
    public bool IsOver(PropImpactManager manager)
    {
        if (Kind.IsPushed) return false;
        if (IsSeen(manager)) _lastVisibleTime = Clock.Time;
        return Clock.Time - _spawnTime >= MaxLifetimeSeconds || Clock.Time - _lastVisibleTime >= OutOfViewSeconds;
    }

    public bool IsSeen(PropImpactManager manager)
    {
        foreach (var piece in pieces)
            if (manager.IsVisibleToImpactCamera(piece.Transform.Position)) return true;
        return false;
    }

    public void Rest()
    {
        Owner = null;
        for (int i = 0; i < pieces.Length; i++) (pieces[i].IsAside, looks[i].IsEnabled) = (true, false);
    }
}
