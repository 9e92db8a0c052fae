using System.Numerics;

namespace Kestrava.Baker.Shapes;

/// <summary>The packed colour of a vertex: it multiplies the surface's own colour; its alpha tells how much sky the place sees.</summary>
public static class Tint
{
    public const uint White = 0xffffffff;

    public static uint Of(Vector3 colour, float open = 1) => Byte(colour.X) | Byte(colour.Y) << 8 | Byte(colour.Z) << 16 | Byte(open) << 24;
    public static uint Of(float red, float green, float blue, float open = 1) => Of(new Vector3(red, green, blue), open);
    public static uint Grey(float tone, float open = 1) => Of(new Vector3(tone), open);

    /// <summary>Paint deep in a gap, where neither lacquer nor metal shines. The paint's shader recognises it by its halved blue.</summary>
    public static uint Seam(float tone, float open) => Of(tone, tone, tone / 2, open);

    /// <summary>The folded edge beside a gap: from afar both are one line.</summary>
    public static uint Fold(float tone, float open) => Of(tone, tone, tone * 0.75f, open);

    public static Vector3 Colour(uint tint) => new Vector3(tint & 255, tint >> 8 & 255, tint >> 16 & 255) / 255;
    public static float Open(uint tint) => (tint >> 24) / 255f;

    static uint Byte(float share) => (uint)(Math.Clamp(share, 0, 1) * 255 + 0.5f);
}
