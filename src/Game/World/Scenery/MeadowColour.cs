using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// The grass colour over large areas, linear: lush in hollows, dry on knolls. Used for both the ground and the blades, so that they match.
/// </summary>
public static class MeadowColour
{
    static readonly Vector3 lush = new(0.046f, 0.084f, 0.022f), dry = new(0.128f, 0.124f, 0.048f);

    /// <param name="world">x and z</param>
    public static Vector3 At(Vector2 world)
    {
        float dryness = 0.6f * Maths.Noise(world.X / 85, world.Y / 85) + 0.4f * Maths.Noise(world.X / 19 + 300, world.Y / 19);
        return Vector3.Lerp(lush, dry, Maths.SmoothStep((dryness - 0.28f) / 0.64f));
    }
}
