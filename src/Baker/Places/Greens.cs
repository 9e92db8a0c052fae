using System.Numerics;

namespace Kestrava.Baker.Places;

/// <summary>The tint of plants at a place: whole stands are fresher or drier, and within a stand it varies a little from tree to tree.</summary>
static class Greens
{
    static readonly Vector3 cool = new(0.72f, 0.90f, 1.05f), dry = new(1.36f, 1.14f, 0.66f);

    public static Vector3 At(Vector2 p)
    {
        float stand = Ripple.At(p.X / 70, p.Y / 70, 57), own = Ripple.At(p.X * 0.61f, p.Y * 0.61f, 58);
        float t = Math.Clamp((0.45f * stand + 0.55f * own - 0.5f) * 1.7f + 0.5f, 0, 1);
        return Vector3.Lerp(cool, dry, t * t) * (0.84f + 0.36f * own);
    }
}
