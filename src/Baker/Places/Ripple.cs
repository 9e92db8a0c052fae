using Kestrava.Baker.World;

namespace Kestrava.Baker.Places;

/// <summary>Smooth noise from 0 to 1, with a bump in each unit.</summary>
static class Ripple
{
    static readonly Noise noise = new(61);

    public static float At(float x, float y, int seed) => 0.5f + 0.5f * noise.At(new(x + seed * 37, y), 1);
}
