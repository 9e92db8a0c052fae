using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Sounds.Road;

public enum Ground { Asphalt, Gravel, Grass }

/// <summary>Finds the type of ground under a tyre or a shoe, as far as it matters for sound.</summary>
static class Grounds
{
    /// <param name="except">the body that stands there, which the ray must not hit</param>
    public static Ground Below(Vector3 place, Rigidbody? except)
    {
        const float above = 0.5f, reach = 2; // m
        return PhysicsWorld.Raycast(place + new Vector3(0, above, 0), -Vector3.UnitY, reach, out var hit, except: except)
            ? Named(SurfaceTagResolver.ResolveTag(hit.Collider, (Surface)hit.Surface, hit.Point, GroundTags.Untagged)) : Ground.Asphalt;
    }

    public static Ground Below(Wheel wheel) => Named(SurfaceTagResolver.ResolveTag(wheel, GroundTags.Untagged));

    static Ground Named(string tag) => tag switch
    {
        GroundTags.Grass or GroundTags.Terrain => Ground.Grass,
        GroundTags.Ground or GroundTags.Rock or GroundTags.Sand => Ground.Gravel,
        _ => Ground.Asphalt,
    };
}
