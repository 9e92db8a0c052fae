using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Drawing;

/// <summary>A light in the world: all round, or a beam along its object's forward axis.</summary>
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

    /// <summary>The beam is flat: it lights the road far ahead and spares the treetops. The haze shows it at night.</summary>
    public bool IsHeadlight;

    /// <summary>Metres between the two headlights for which it stands.</summary>
    public float Apart;

    /// <summary>Its light comes from all over the ground, say: gloss shows no bright spot of it.</summary>
    public bool IsDiffuse;

    /// <summary>Street lamps go on at dusk by themselves.</summary>
    public bool OnlyAtNight;

    /// <summary>Multiplies the strength while the street lamps are off: whoever drives into a tunnel then comes from the sun.</summary>
    public float ByDay = 1;

    internal Vector4 Walls; // as LampWalls found them
    internal long WallsFoundAt = long.MinValue / 2; // frame

    /// <summary>The first one that shines above a place.</summary>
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
