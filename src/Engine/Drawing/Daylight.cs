using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>The light of sun and sky at one moment. Colours are linear; a white surface that faces the sun has the value of <see cref="Sun"/>.</summary>
public sealed record Daylight
{
    public Vector3 Direction { get; init; } // towards the sun, at night towards the moon
    public Vector3 TowardsSun { get; init; } // also after sunset, where the sky still glows
    public Vector3 Sun { get; init; }
    public Vector3 Zenith { get; init; }
    public Vector3 Horizon { get; init; }
    public Vector3 Glow { get; init; }      // around the sun
    public Vector3 Ground { get; init; }    // sunlit ground, which lights everything from below
    public float Night { get; init; }       // 0 by day to 1 at night, for stars, lamps and windows
    public float Fog { get; init; }         // fraction of light that is lost per metre of air
    public float Exposure { get; init; }
    public float Clouds { get; init; }      // 0 clear to 1 overcast
    public float Bloom { get; init; }
    public float Shade { get; init; } = 1;  // light in the shade, times what the sky gives: at a low sun whole streets lie in it

    /// <summary>At 1 the horizon is warm only near the sun. This continues after sunset, when the moon already gives the light.</summary>
    public float Warmth => MathF.Max(Maths.Clamp01(1 - Direction.Y * 3), 4 * Night * (1 - Night));

    /// <summary>Hand-picked lighting by the height of the sun in degrees, interpolated in between.</summary>
    static readonly (float Height, Daylight Mood)[] moods =
    [
        (-12, new()
        {
            Sun = new(0.215f, 0.290f, 0.440f), Zenith = new(0.0070f, 0.0145f, 0.041f), Horizon = new(0.029f, 0.046f, 0.088f),
            Glow = new(0.010f, 0.012f, 0.020f), Ground = new(0.010f, 0.012f, 0.016f),
            Night = 1, Fog = 0.0010f, Exposure = 2.2f, Clouds = 0.42f, Bloom = 0.12f, Shade = 2.0f,
        }),
        (-6, new()
        {
            Sun = new(0.130f, 0.155f, 0.245f), Zenith = new(0.030f, 0.068f, 0.190f), Horizon = new(0.30f, 0.20f, 0.22f),
            Glow = new(0.42f, 0.16f, 0.08f), Ground = new(0.035f, 0.037f, 0.047f),
            Night = 0.7f, Fog = 0.0010f, Exposure = 2.2f, Clouds = 0.46f, Bloom = 0.11f, Shade = 1.6f,
        }),
        (-1, new()
        {
            // dim, because here the light changes from the sun's direction to the moon's
            Sun = new(0.10f, 0.09f, 0.10f), Zenith = new(0.090f, 0.165f, 0.360f), Horizon = new(0.86f, 0.45f, 0.30f),
            Glow = new(1.30f, 0.46f, 0.15f), Ground = new(0.13f, 0.105f, 0.095f),
            Night = 0.35f, Fog = 0.0009f, Exposure = 1.95f, Clouds = 0.50f, Bloom = 0.10f, Shade = 1.5f,
        }),
        (4, new()
        {
            Sun = new(4.4f, 2.10f, 0.82f), Zenith = new(0.085f, 0.175f, 0.40f), Horizon = new(0.96f, 0.52f, 0.27f),
            Glow = new(1.70f, 0.70f, 0.22f), Ground = new(0.25f, 0.18f, 0.13f),
            Fog = 0.0009f, Exposure = 1.30f, Clouds = 0.50f, Bloom = 0.08f, Shade = 1.55f,
        }),
        (13, new()
        {
            Sun = new(4.8f, 3.20f, 1.85f), Zenith = new(0.050f, 0.250f, 0.70f), Horizon = new(0.74f, 0.76f, 0.64f),
            Glow = new(1.00f, 0.76f, 0.38f), Ground = new(0.30f, 0.25f, 0.18f),
            Fog = 0.0008f, Exposure = 1.06f, Clouds = 0.50f, Bloom = 0.06f, Shade = 1.35f,
        }),
        (25, new()
        {
            Sun = new(4.5f, 3.65f, 2.75f), Zenith = new(0.085f, 0.25f, 0.64f), Horizon = new(0.50f, 0.65f, 0.84f),
            Glow = new(0.55f, 0.45f, 0.30f), Ground = new(0.32f, 0.295f, 0.23f),
            Fog = 0.0007f, Exposure = 1.00f, Clouds = 0.50f, Bloom = 0.045f,
        }),
        (43, new()
        {
            Sun = new(4.7f, 4.05f, 3.25f), Zenith = new(0.050f, 0.195f, 0.58f), Horizon = new(0.44f, 0.62f, 0.84f),
            Glow = new(0.42f, 0.38f, 0.28f), Ground = new(0.32f, 0.30f, 0.235f),
            Fog = 0.0006f, Exposure = 0.94f, Clouds = 0.50f, Bloom = 0.045f,
        }),
    ];

    const float MoonHeight = 42, LowestShadows = 3; // degrees
    const float Sinks = 1.5f; // times the sun's speed at which the glow sinks after sunset, as it was shown too high until then
    const float Latitude = 54, SunTilt = 7.5f; // degrees; a long day on which the sun stays low enough for visible shadows
    const float Noon = 12.9f; // hours

    /// <summary>The light for a height of the sun and its compass angle, in degrees (0 north, 90 east).</summary>
    public static Daylight At(float height, float compass)
    {
        int upper = 1;
        while (upper < moods.Length - 1 && moods[upper].Height < height) upper++;
        var (low, high) = (moods[upper - 1], moods[upper]);
        float shownHeight = MathF.Max(height, LowestShadows), sunk = LowestShadows + (height + 1) * Sinks;
        return Blend(low.Mood, high.Mood, Maths.InverseLerp(low.Height, high.Height, height)) with
        {
            Direction = Towards(height < -1 ? MoonHeight : shownHeight, compass), TowardsSun = Towards(MathF.Min(shownHeight, sunk), compass),
        };
    }

    static Vector3 Towards(float height, float compass)
    {
        var (sinHeight, cosHeight) = MathF.SinCos(height * Maths.Radians);
        var (sinCompass, cosCompass) = MathF.SinCos(compass * Maths.Radians);
        return new(sinCompass * cosHeight, sinHeight, cosCompass * cosHeight);
    }

    /// <summary>The light at an hour of the day, 0 to 24. The sun rises at six and sets shortly before eight.</summary>
    public static Daylight At(float hour)
    {
        var (height, compass) = SunAt(hour);
        return At(height, compass);
    }

    /// <summary>Height and compass angle of the sun in degrees.</summary>
    public static (float Height, float Compass) SunAt(float hour)
    {
        float turn = (hour - Noon) * 15 * Maths.Radians;
        var (sinLatitude, cosLatitude) = MathF.SinCos(Latitude * Maths.Radians);
        var (sinTilt, cosTilt) = MathF.SinCos(SunTilt * Maths.Radians);
        float up = sinLatitude * sinTilt + cosLatitude * cosTilt * MathF.Cos(turn);
        float east = -cosTilt * MathF.Sin(turn), north = cosLatitude * sinTilt - sinLatitude * cosTilt * MathF.Cos(turn);
        return (MathF.Asin(up) * Maths.Degrees, Maths.Repeat(MathF.Atan2(east, north) * Maths.Degrees, 360));
    }

    static Daylight Blend(Daylight a, Daylight b, float t) => new()
    {
        Sun = Vector3.Lerp(a.Sun, b.Sun, t), Zenith = Vector3.Lerp(a.Zenith, b.Zenith, t), Horizon = Vector3.Lerp(a.Horizon, b.Horizon, t),
        Glow = Vector3.Lerp(a.Glow, b.Glow, t), Ground = Vector3.Lerp(a.Ground, b.Ground, t),
        Night = Maths.Lerp(a.Night, b.Night, t), Fog = Maths.Lerp(a.Fog, b.Fog, t), Exposure = Maths.Lerp(a.Exposure, b.Exposure, t),
        Clouds = Maths.Lerp(a.Clouds, b.Clouds, t), Bloom = Maths.Lerp(a.Bloom, b.Bloom, t), Shade = Maths.Lerp(a.Shade, b.Shade, t),
    };
}
