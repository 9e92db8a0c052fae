/*
 * Turns a finish and a colour into shader parameters, and lists and labels the finishes that each
 * type of surface offers. Apply calls ApplyMaterialTypeProperties for bodywork, glass and wheels,
 * and ApplySoftSurfaceFinish for panels and leather. Pearl and anodized paint go through ToHsv and
 * FromHsv, because their second and third colours are turned along the colour circle. The methods
 * here keep no state: their results are written to the material or returned.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.CarLooks;

// The shader parameters of each paint finish.
public sealed partial class CarPaintManager
{
    static readonly Vector4 lowMid = new(0.35f, 1.55f, 1.35f, 1), lowEdge = new(1.55f, 0.35f, 1.55f, 1); // pearl on grey paint shifts between these

    /// <summary>
    /// Body paint offers every value of the enum, so a new value appears there at once and looks
    /// like the default case of ApplyMaterialTypeProperties until it gets its own.
    /// </summary>
    static readonly MaterialType[] PaintFinishes = Enum.GetValues<MaterialType>();
    static readonly MaterialType[] HardLitFinishes = [MaterialType.Gloss, MaterialType.Satin, MaterialType.Matte, MaterialType.Chrome];
    static readonly MaterialType[] SoftLitFinishes = [MaterialType.Gloss, MaterialType.Satin, MaterialType.Matte];
    static readonly MaterialType[] WindowFinishes = [MaterialType.Gloss, MaterialType.Matte, MaterialType.Chrome];

    /// <summary>
    /// Hues must rise strictly from 0 to 1, because PearlHueOffset divides by the gap between
    /// neighbours. Both ends hold 0.12, so the circle closes without a jump at red.
    /// </summary>
    static readonly (float Hue, float Offset)[] pearlHues = [(0, 0.12f), (0.15f, -0.10f), (0.45f, 0.16f), (0.75f, 0.33f), (1, 0.12f)];

    /// <summary>
    /// Returns the shared arrays themselves, so a caller that writes to one changes the choice for
    /// all cars.
    /// </summary>
    public static MaterialType[] GetFinishesForType(RendererGroupType type) => type switch
    {
        RendererGroupType.Paint => PaintFinishes,
        RendererGroupType.Rim or RendererGroupType.Caliper or RendererGroupType.Exterior => HardLitFinishes,
        RendererGroupType.Interior or RendererGroupType.Leather => SoftLitFinishes,
        RendererGroupType.Window => WindowFinishes,
        _ => [],
    };

    public static string GetFinishLabel(RendererGroupType type, MaterialType material) => (type, material) switch
    {
        (RendererGroupType.Window, MaterialType.Gloss) => "Tinted",
        (RendererGroupType.Window, MaterialType.Matte) => "Frosted",
        (RendererGroupType.Window, MaterialType.Chrome) => "Mirror",
        (RendererGroupType.Interior, MaterialType.Gloss) => "Glossy",
        (RendererGroupType.Interior, MaterialType.Satin) => "Brushed",
        (RendererGroupType.Leather, MaterialType.Gloss) => "Nappa",
        (RendererGroupType.Leather, MaterialType.Satin) => "Semi-Aniline",
        (RendererGroupType.Leather, MaterialType.Matte) => "Nubuck",
        _ => GetDefaultFinishLabel(material),
    };

    public static string GetDefaultFinishLabel(MaterialType material) => material switch
    {
        MaterialType.VelvetSoftTouch => "Velvet",
        MaterialType.AnodizedLike => "Anodized",
        _ => material.ToString(),
    };

    /// <summary>
    /// Writes all its parameters on each call, because the material is reused and would otherwise
    /// keep traces of the previous finish.
    /// </summary>
    public static void ApplyMaterialTypeProperties(Material material, MaterialType finish, Vector4 color)
    {
        // These starting values are also the look of matte paint, which only adds flakes; velvet
        // keeps the first four as well.
        float metallic = 0, smoothness = 0.2f, coat = 0.15f, flakes = 0, shift = 0, power = 4, sheen = 0;
        Vector4 mid = color, edge = color;
        switch (finish)
        {
            case MaterialType.Gloss: (metallic, smoothness, coat, flakes) = (0.08f, 0.99f, 1, 0.14f); break;
            case MaterialType.Satin: (metallic, smoothness, coat, flakes) = (0.04f, 0.65f, 0.7f, 0.06f); break;
            case MaterialType.Matte: flakes = 0.15f; break;
            case MaterialType.Pearl:
                (metallic, smoothness, coat, flakes, power) = (0.15f, 0.98f, 1, 0.15f, 1.6f);
                (mid, edge, shift, sheen) = Pearl(color);
                break;
            case MaterialType.VelvetSoftTouch: (shift, power, mid, edge) = (0.35f, 1.2f, Lighten(color, 0.3f), Lighten(color, 0.6f)); break;
            case MaterialType.Frozen:
                (metallic, smoothness, coat, flakes) = (0.6f, 0.5f, 0.6f, 0.08f);
                (shift, power, mid, edge) = (0.7f, 2.5f, Lighten(color, 0.6f), Lighten(color, 0.9f));
                break;
            case MaterialType.AnodizedLike:
                (metallic, smoothness, coat, shift) = (0.8f, 0.9f, 0.9f, 0.3f);
                // The turned hue may pass 1, which FromHsv wraps: 0.97 + 0.1 ends at 0.07. Grey
                // has no saturation, so it stays grey.
                var (hue, saturation, value) = ToHsv(color);
                (mid, edge) = (FromHsv(hue + 0.05f, saturation, value), FromHsv(hue + 0.1f, saturation, value));
                break;
            case MaterialType.Chrome: (metallic, smoothness, coat) = (1, 1, 0); break;
            default: (smoothness, coat, flakes) = (0.95f, 0.9f, 0.12f); break;
        }
        material.SetFloat("_Metallic", metallic);
        material.SetFloat("_Smoothness", smoothness);
        material.SetFloat("_ClearCoatStrength", coat);
        material.SetFloat("_ClearCoatSmoothness", smoothness);
        material.SetFloat("_MicroflakeStrength", flakes);
        material.SetFloat("_AngleShiftStrength", shift);
        material.SetFloat("_AngleShiftPower", power);
        material.SetFloat("_AngleShiftSheenStrength", sheen);
        material.SetColor("_AngleShiftColorMid", mid);
        material.SetColor("_AngleShiftColorEdge", edge);
    }

    /// <summary>Panels and leather have neither lacquer nor flakes: only their gloss changes.</summary>
    public static void ApplySoftSurfaceFinish(Material material, RendererGroupType group, MaterialType finish)
    {
        // For leather, any finish but satin and matte counts as gloss. The pair is metallic first,
        // but the shader's vector takes smoothness first.
        var (metallic, smoothness) = (group, finish) switch
        {
            (RendererGroupType.Interior, MaterialType.Satin) => (0.6f, 0.45f),
            (RendererGroupType.Interior, MaterialType.Matte) => (0, 0.25f),
            (RendererGroupType.Interior, _) => (0, 0.82f),
            (_, MaterialType.Satin) => (0, 0.35f),
            (_, MaterialType.Matte) => (0, 0.05f),
            _ => (0, 0.65f),
        };
        material.SetVector(group == RendererGroupType.Leather ? "_LeatherFinish" : "_InteriorFinish", new(smoothness, metallic, 0, 0));
    }

    /// <summary>
    /// Moves each channel towards 1 by a share of what is missing: 0.2 with a share of 0.6 becomes
    /// 0.68.
    /// </summary>
    static Vector4 Lighten(Vector4 color, float share) => color + (Vector4.One - color) * share;

    static (Vector4 Mid, Vector4 Edge, float Shift, float Sheen) Pearl(Vector4 color)
    {
        var (hue, saturation, value) = ToHsv(color);
        // The ramp for colour runs from saturation 0.05 to 0.25, the one for brightness from black
        // to 0.2. Greyish paint thus leans on the fixed pair lowMid and lowEdge, whose hue would
        // otherwise be arbitrary.
        float colored = Smooth01((saturation - 0.05f) / 0.2f), bright = Smooth01(value / 0.2f), offset = PearlHueOffset(hue);
        float strong = Math.Clamp(0.6f + 0.4f * colored, 0, 1), lit = Math.Clamp(1.1f * value, 0, 1);
        // The middle turns by 0.6 of the offset, the edge by all of it: pure red, with 0.12, goes
        // to hue 0.072 and then 0.12.
        var mid = Vector4.Lerp(lowMid, FromHsv(hue + 0.6f * offset, strong, lit), colored);
        var edge = Vector4.Lerp(lowEdge, FromHsv(hue + offset, strong, lit), colored);
        return (mid, edge, 0.85f * colored * bright, 1 - 0.65f * colored);
    }

    public static float Smooth01(float t) => Maths.SmoothStep(t);

    /// <summary>How far pearl shifts a hue, as a share of the colour circle.</summary>
    public static float PearlHueOffset(float hue)
    {
        // Exactly 1 is kept, as the table's last entry; other hues wrap, so 1.3 becomes 0.3 and
        // -0.2 becomes 0.8.
        hue = hue == 1 ? 1 : hue - MathF.Floor(hue);
        // Finds the pair of entries around the hue, stopping at the last one. Hue 0.6 lies halfway
        // between 0.45 and 0.75, which gives about 0.245.
        int next = 1;
        while (next < pearlHues.Length - 1 && hue >= pearlHues[next].Hue) next++;
        var (from, to) = (pearlHues[next - 1], pearlHues[next]);
        return float.Lerp(from.Offset, to.Offset, Smooth01((hue - from.Hue) / (to.Hue - from.Hue)));
    }

    static (float Hue, float Saturation, float Value) ToHsv(Vector4 color)
    {
        float most = MathF.Max(color.X, MathF.Max(color.Y, color.Z)), range = most - MathF.Min(color.X, MathF.Min(color.Y, color.Z));
        // Greys and black have no hue; returning here also avoids dividing by zero below.
        if (range <= 0) return (0, 0, most);
        // Counted in sixths of the circle from the strongest channel: red 0, green 2, blue 4. For
        // (1, 0, 0.5) this is -0.5, which the next line turns into about 0.917.
        float hue = most == color.X ? (color.Y - color.Z) / range : most == color.Y ? 2 + (color.Z - color.X) / range : 4 + (color.X - color.Y) / range;
        return (hue < 0 ? hue / 6 + 1 : hue / 6, range / most, most);
    }

    static Vector4 FromHsv(float hue, float saturation, float value)
    {
        hue -= MathF.Floor(hue);
        return new(Channel(5), Channel(3), Channel(1), 1);

        // Each channel is the same curve, shifted by n. At hue 0, red has k = 5 and keeps the full
        // value, while green (3) and blue (1) drop to value * (1 - saturation).
        float Channel(float n)
        {
            float k = (n + hue * 6) % 6;
            return value - value * saturation * Math.Clamp(MathF.Min(k, 4 - k), 0, 1);
        }
    }
}
