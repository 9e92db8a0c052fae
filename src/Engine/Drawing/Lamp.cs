using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>A light in the world, which shines all round or as a beam along its object's forward axis.</summary>
public sealed class Lamp : Component
{
    internal static readonly List<Lamp> Shining = [];

    public Vector3 Color = new(1, 0.66f, 0.34f); // linear
    public float Strength = 6.5f;
    public float Range = 19; // metres

    /// <summary>Degrees from one edge of the beam to the other; 360 shines all round.</summary>
    public float Angle = 360;

    /// <summary>How fast the light fades on its way: small for headlights, about 1 for a lantern.</summary>
    public float Falloff = 0.05f;

    /// <summary>A flat beam, which lights the road far ahead but not the treetops. It is visible in the haze at night.</summary>
    public bool IsHeadlight;

    /// <summary>If it stands for two headlights, the distance between them in metres.</summary>
    public float Apart;

    /// <summary>Makes no highlights on glossy surfaces, for light that comes from a large area such as the ground.</summary>
    public bool IsDiffuse;

    /// <summary>Switches itself on at dusk, as street lamps do.</summary>
    public bool OnlyAtNight;

    /// <summary>Multiplies the strength while the street lamps are off. Tunnels use it, because by day drivers enter them from bright sunlight.</summary>
    public float ByDay = 1;

    internal Vector4 Walls; // found by LampWalls
    internal long WallsFoundAt = long.MinValue / 2; // frame

    /// <summary>A lamp that shines above a place, or null.</summary>
    public static Lamp? Above(Vector3 place, float reach)
    {
        foreach (var lamp in Shining)
        {
            var from = lamp.Transform.Position;
            if (from.Y > place.Y && Vector2.Distance(new(from.X, from.Z), new(place.X, place.Z)) < reach) return lamp;
        }
        return null;
    }

    protected internal override void Enabled() => Shining.Add(this);
    protected internal override void Disabled() => Shining.Remove(this);
}
