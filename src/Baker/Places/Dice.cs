using System.Numerics;
using Kestrava.Baker.World;

namespace Kestrava.Baker.Places;

/// <summary>Random numbers for each place, which do not depend on what was built elsewhere before.</summary>
static class Dice
{
    static readonly Noise noise = new(29);

    public static Random At(Vector2 place) => new((int)(noise.Cell((int)(place.X * 10), (int)(place.Y * 10)) * 1e9f)); // one for each decimetre
}
