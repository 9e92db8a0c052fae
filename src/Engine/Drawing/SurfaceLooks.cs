/*
 * Holds the look of every surface as numbers and chooses the shader that draws it. Of is the
 * table, one entry for a surface or a group of them, and Pack flattens it into an array in which a
 * surface's own number gives its position. ShaderOf is a separate switch over the same enum, so a
 * new surface has to be considered in both, and each has a default that accepts it without an
 * error. Nothing is cached: each call of Pack builds a new array from the table.
 */
using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>The layers of the texture that gives all surfaces their grain. Add at the end.</summary>
public enum Grain
{
    /// <summary>
    /// The position in this list is the number that Pack writes for the shaders, so a name inserted
    /// in the middle would shift those after it to other layers. Twig, for example, is 15, and
    /// Leaf, Blossom and the like refer to it only by that number once they are packed.
    /// </summary>
    Asphalt, Slabs, Plaster, Mesh, Plate, Screen, Tiles, Bark, Weave, Wear, Meadow, Rock, Waves, Brick, Ribs, Twig, Bough, Frond, People,
    Signs, Boards, Names, Posters, Shop,
    Turf, Soil, Pebbles, Sand, Litter, Scree, Shingle, Furrows,
}

/// <summary>The constants behind each <see cref="Surface"/>.</summary>
static class SurfaceLooks
{
    /// <summary>For surfaces without a texture.</summary>
    const Grain None = (Grain)(-1);

    /// <summary>
    /// Real opacities in the table lie between 0 and 1, so a negative number can't be mistaken for
    /// one. It travels in the same slot as they do, and an entry that uses it also needs a grain,
    /// because the shape comes from that texture.
    /// </summary>
    const float Holes = -1; // in place of an opacity: the texture's alpha cuts out the shape

    /// <summary>
    /// One row of the table. Only colour and roughness are required; what an entry leaves out means
    /// no metal, no coat, no glow, no texture and full opacity. Mind the order of unnamed numbers:
    /// in Lens, 0.12 is the roughness, 0.6 the metal and 1 the coat. Glow is not limited to 1, as
    /// Window has 34.
    /// </summary>
    readonly record struct Look(Vector3 Color, float Rough, float Metal = 0, float Coat = 0, float Glow = 0, Grain Grain = None,
        float Scale = 1, float Strength = 1, float Opacity = 1);

    static Vector3 Grey(float value) => new(value);

    /// <summary>
    /// Looks up one surface by its number. LightWall and LightFloor have no entry and get the plain
    /// grey of the last arm, and so would a newly added surface until it has a line of its own.
    /// Several surfaces may share one line, as Grass, Field and Verge do; they then pack to equal
    /// numbers but keep their separate places.
    /// </summary>
    static Look Of(Surface surface) => surface switch
    {
        // cars
        Surface.Paint => new(Grey(0.5f), 0.45f, Coat: 1),
        Surface.Glass => new(new(0.020f, 0.025f, 0.028f), 0.05f, Opacity: 0.62f),
        Surface.SignalGlow => new(new(1, 0.36f, 0.02f), 0.3f, Glow: 6),
        Surface.Chrome => new(new(0.62f, 0.63f, 0.65f), 0.16f, 1),
        Surface.Rubber => new(Grey(0.018f), 0.82f),
        Surface.Plastic => new(Grey(0.022f), 0.55f),
        Surface.Gap => new(Grey(0.008f), 0.55f),
        Surface.Lens => new(new(0.050f, 0.055f, 0.060f), 0.12f, 0.6f, 1),
        Surface.HeadGlow => new(new(0.92f, 0.96f, 1), 0.2f, Glow: 9),
        Surface.TailGlow => new(new(1, 0.025f, 0.015f), 0.25f, Coat: 1, Glow: 4.5f),
        Surface.Indicator => new(new(1, 0.4f, 0.03f), 0.3f, Coat: 1),
        Surface.Grille => new(Grey(0.035f), 0.35f, 0.3f, Grain: Grain.Mesh, Scale: 9),
        Surface.RimMetal => new(new(0.50f, 0.51f, 0.53f), 0.24f, 0.95f),
        Surface.Disc => new(Grey(0.48f), 0.36f, 0.6f), // ground steel, only partly reflecting, so that it stays visible in a dark garage
        Surface.Caliper => new(new(0.62f, 0.03f, 0.02f), 0.35f, Coat: 0.6f),
        Surface.Seat => new(new(0.20f, 0.105f, 0.055f), 0.55f, Grain: Grain.Weave, Scale: 2, Strength: 0.5f),
        Surface.Dash => new(new(0.045f, 0.046f, 0.049f), 0.62f, Grain: Grain.Weave, Scale: 3, Strength: 0.4f),
        Surface.Screen => new(Grey(1), 0.15f, Glow: 0.9f, Grain: Grain.Screen),
        Surface.Plate => new(Grey(0.75f), 0.4f, Glow: 0.03f, Grain: Grain.Plate),
        Surface.Cover => new(Grey(0.02f), 0.05f, Opacity: 0.07f),
        Surface.Mirror => new(Grey(0.80f), 0.03f, 1),

        // roads and what stands beside them
        Surface.Asphalt => new(Grey(1), 0.80f),
        Surface.Line => new(new(0.62f, 0.62f, 0.59f), 0.6f),
        Surface.RaceKerb => new(Grey(1), 0.6f),
        Surface.Gravel => new(Grey(1), 0.95f),
        Surface.Concrete => new(Grey(1), 0.8f),
        Surface.Kerb => new(new(0.27f, 0.266f, 0.255f), 0.8f, Grain: Grain.Plaster, Scale: 0.5f, Strength: 0.6f),
        Surface.Pavement => new(new(0.168f, 0.163f, 0.153f), 0.82f, Grain: Grain.Slabs, Scale: 0.375f),
        Surface.Manhole => new(Grey(0.12f), 0.55f, 0.4f, Grain: Grain.Mesh, Scale: 1.6f, Strength: 0.5f),
        Surface.Steel => new(new(0.40f, 0.41f, 0.42f), 0.58f, 0.22f),
        Surface.LampGlow => new(new(1, 0.72f, 0.42f), 0.4f, Glow: 12),
        Surface.TunnelGlow => new(new(1, 0.90f, 0.74f), 0.4f, Glow: 7),
        Surface.Sign => new(Grey(1), 0.45f, Glow: 0.10f, Grain: Grain.Signs),
        Surface.Board => new(Grey(0.85f), 0.85f, Glow: 0.10f, Grain: Grain.Boards), // dull, because reflections of a low sun would hide the text
        Surface.Painted => new(Grey(0.6f), 0.58f, Grain: Grain.Plaster, Scale: 0.1f, Strength: 0.5f),
        Surface.Cloth => new(Grey(0.7f), 0.95f, Grain: Grain.Weave, Scale: 2, Strength: 0.5f),
        Surface.Timber => new(new(0.40f, 0.26f, 0.15f), 0.82f, Grain: Grain.Bark, Scale: 0.9f, Strength: 0.75f),
        Surface.Enamel => new(Grey(0.72f), 0.34f, Coat: 0.45f),
        Surface.Neon => new(Grey(1), 0.3f, Glow: 1.4f),

        // houses
        Surface.Wall => new(new(0.62f, 0.57f, 0.50f), 0.88f, Grain: Grain.Plaster, Scale: 0.18f, Strength: 0.55f),
        Surface.Tiling => new(new(0.62f, 0.60f, 0.56f), 0.42f, Grain: Grain.Slabs, Scale: 0.9f, Strength: 0.7f),
        Surface.Plaster => new(new(0.62f, 0.57f, 0.50f), 0.88f, Grain: Grain.Plaster, Scale: 0.18f, Strength: 0.6f),
        Surface.Window => new(new(0.030f, 0.038f, 0.045f), 0.06f, Coat: 1, Glow: 34),
        Surface.Roof => new(new(0.30f, 0.12f, 0.07f), 0.8f, Grain: Grain.Tiles, Scale: 0.45f),
        Surface.Brick => new(new(0.36f, 0.17f, 0.11f), 0.9f, Grain: Grain.Brick, Scale: 0.5f),
        Surface.Stone => new(new(0.36f, 0.32f, 0.27f), 0.92f, Grain: Grain.Rock, Scale: 0.6f),
        Surface.Sheet => new(Grey(0.5f), 0.45f, 0.1f, Grain: Grain.Ribs, Scale: 0.5f),
        Surface.Name => new(Grey(1), 0.5f, Glow: 0.9f, Grain: Grain.Names),
        Surface.Poster => new(Grey(0.9f), 0.7f, Glow: 0.35f, Grain: Grain.Posters),
        Surface.Shop => new(Grey(1), 0.06f, Coat: 1, Glow: 0.4f),

        // land, plants, water
        Surface.Grass or Surface.Field or Surface.Verge => new(Grey(1), 0.95f),
        Surface.Water => new(new(0.010f, 0.035f, 0.045f), 0.10f),
        Surface.Bark => new(new(0.088f, 0.068f, 0.050f), 0.95f, Grain: Grain.Bark),
        Surface.Leaf => new(new(0.072f, 0.112f, 0.030f), 0.8f, Grain: Grain.Twig, Opacity: Holes),
        Surface.Blossom => new(Grey(1), 0.8f, Grain: Grain.Twig, Opacity: Holes),
        Surface.Needle => new(new(0.050f, 0.082f, 0.040f), 0.85f, Grain: Grain.Bough, Opacity: Holes),
        Surface.Frond => new(new(0.105f, 0.150f, 0.040f), 0.6f, Grain: Grain.Frond, Opacity: Holes),
        Surface.Crowd => new(Grey(0.20f), 0.9f, Grain: Grain.People, Opacity: Holes),
        Surface.Blade => new(Grey(1), 0.9f),
        Surface.Flower => new(Grey(1), 0.8f),
        Surface.Awning => new(Grey(0.62f), 0.9f),
        _ => new(Grey(0.5f), 0.8f),
    };

    /// <summary>The shader that draws a surface. Surfaces with the same shader are drawn together.</summary>
    public static Shader ShaderOf(Surface surface) => surface switch
    {
        >= (Surface)PersonSurface.First => Shader.Person,
        Surface.Paint => Shader.CarPaint,
        Surface.Glass or Surface.Cover => Shader.Glass,
        Surface.Asphalt or Surface.Line or Surface.RaceKerb or Surface.Gravel or Surface.Concrete => Shader.Road,
        Surface.Grass or Surface.Field or Surface.Verge => Shader.Land,
        Surface.Water => Shader.Water,
        Surface.Crowd or Surface.Leaf or Surface.Needle or Surface.Frond or Surface.Blade or Surface.Flower or Surface.Blossom or Surface.Bark
            or Surface.Awning => Shader.Leaves,
        Surface.Wall or Surface.Tiling or Surface.Plaster or Surface.Window or Surface.Roof or Surface.Brick or Surface.Stone => Shader.Walls,
        Surface.Name or Surface.Poster or Surface.Shop => Shader.Walls,
        Surface.LightWall or Surface.LightFloor => Shader.Hologram,
        _ => Shader.Lit,
    };

    /// <summary>Three vectors for each surface, as the shaders read them.</summary>
    public static Vector4[] Pack()
    {
        // The length is fixed and not derived from the enum. At three vectors each there is room
        // for the surfaces 0 to 84; number 85 would start at 255 and its second vector would be
        // out of range, which throws. The last one now, Awning, is 64 and ends at 194, and the
        // places behind it stay zero.
        var packed = new Vector4[256];
        foreach (var surface in Enum.GetValues<Surface>())
        {
            var look = Of(surface);
            // The place follows from the surface's number alone, not from the order of the loop.
            // Glass is 1 and fills places 3 to 5, Leaf is 25 and fills 75 to 77. Renumbering a
            // surface moves its constants, while vertices already stored keep the old number.
            int first = (int)surface * 3;
            packed[first] = new(look.Color, look.Rough);
            // The third component is always 0 and carries nothing from the table.
            packed[first + 1] = new(look.Metal, look.Coat, 0, look.Glow);
            // The grain becomes a float here, -1 if there is none. Leaf gives (15, 1, 1, -1):
            // layer 15, scale and strength at their defaults, and Holes in place of an opacity.
            // Glass gives (-1, 1, 1, 0.62).
            packed[first + 2] = new((int)look.Grain, look.Scale, look.Strength, look.Opacity);
        }
        return packed;
    }
}
