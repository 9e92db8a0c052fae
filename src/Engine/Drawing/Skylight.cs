using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Measures the light of the whole sky on white surfaces that face the six axis directions. Every other direction is a blend of three.</summary>
static class Skylight
{
    const int Samples = 400;
    const float Strength = 1.5f; // to include light that has bounced between things
    const float Greyed = 0.5f;   // mixes in grey, as shadows would be too blue, and streets at dusk purple
    const float Moonlit = 0.6f;  // less grey at night, when it would make woods look brown

    static readonly Vector3[] sides = [Vector3.UnitX, -Vector3.UnitX, Vector3.UnitY, -Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ];

    public static void Measure(Daylight light, Span<Vector3> result)
    {
        Span<float> weights = stackalloc float[6];
        weights.Clear();
        result.Clear();
        for (int i = 0; i < Samples; i++)
        {
            // evenly spread over the sphere
            float y = 1 - (i + 0.5f) * 2 / Samples, ring = MathF.Sqrt(1 - y * y);
            var (sin, cos) = MathF.SinCos(i * 2.399963f);
            var direction = new Vector3(ring * cos, y, ring * sin);
            var color = Color(light, direction);
            for (int side = 0; side < 6; side++)
            {
                float facing = MathF.Max(0, Vector3.Dot(direction, sides[side]));
                facing *= facing; // a little narrower than a half sphere, so that walls keep their contrast
                result[side] += color * facing;
                weights[side] += facing;
            }
        }
        float greyed = MathF.Min(1, Greyed * light.Shade * (1 - Moonlit * light.Night * light.Night));
        for (int side = 0; side < 6; side++)
        {
            var mean = result[side] / weights[side];
            var grey = new Vector3(mean.X * 0.25f + mean.Y * 0.6f + mean.Z * 0.15f);
            result[side] = Vector3.Lerp(mean, grey, greyed) * (Strength * light.Shade);
        }
    }

    /// <summary>The same sky as in sky.glsl, with its clouds as an even veil.</summary>
    static Vector3 Color(Daylight light, Vector3 direction)
    {
        if (direction.Y < 0) return Vector3.Lerp(light.Horizon, light.Ground, MathF.Min(1, -direction.Y * 10));
        float warmth = light.Warmth, toSun = MathF.Max(0, Vector3.Dot(direction, light.TowardsSun));
        Vector2 here = Vector2.Normalize(new(direction.X + 1e-4f, direction.Z)),
            sun = Vector2.Normalize(new(light.Direction.X + 1e-4f, light.Direction.Z));
        float near = 0.5f + 0.5f * Vector2.Dot(here, sun);
        var away = Vector3.Lerp(light.Horizon, light.Zenith * 1.8f + new Vector3(0.05f, 0.08f, 0.02f) * (1 - light.Night), 0.78f * warmth);
        var rim = Vector3.Lerp(away, light.Horizon, near * near);
        var clear = Vector3.Lerp(rim, light.Zenith, 1 - MathF.Exp(-direction.Y * 4.2f));
        clear += light.Glow * (MathF.Pow(toSun, 6) * 0.32f * MathF.Exp(-direction.Y * 2.2f) + MathF.Pow(toSun, 48) * 0.55f);
        var cloud = light.Sun * 0.22f + light.Horizon * 0.42f + light.Zenith * 0.3f;
        return Vector3.Lerp(clear, cloud, Math.Clamp(light.Clouds * 1.6f - 0.45f, 0, 0.9f) * MathF.Min(1, direction.Y * 5));
    }
}
