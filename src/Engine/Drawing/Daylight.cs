using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Everything that sun and sky give to a picture at one moment. Colours are linear; a white surface that faces the sun has the sun's value.
/// </summary>
public sealed record Daylight
{
    public Vector3 Direction { get; init; } // towards the sun, at night towards the moon
    public Vector3 Sun { get; init; }
    public Vector3 Zenith { get; init; }
    public Vector3 Horizon { get; init; }
    public Vector3 Glow { get; init; }      // round the sun
    public Vector3 Ground { get; init; }    // sunlit ground, which lights everything from below
    public float Night { get; init; }       // 1: stars, lamps and windows
    public float Fog { get; init; }         // share of light that one metre of air takes
    public float Exposure { get; init; }
    public float Clouds { get; init; }      // 0 clear to 1 overcast
    public float Bloom { get; init; }

    /// <summary>Hand-picked moods by the height of the sun in degrees; everything between is a blend.</summary>
    static readonly (float Height, Daylight Mood)[] moods =
    [
        (-12, new()
        {
            Sun = new(0.050f, 0.070f, 0.120f), Zenith = new(0.0035f, 0.0065f, 0.017f), Horizon = new(0.014f, 0.021f, 0.040f),
            Glow = new(0.010f, 0.012f, 0.020f), Ground = new(0.006f, 0.007f, 0.009f),
            Night = 1, Fog = 0.0011f, Exposure = 1.9f, Clouds = 0.42f, Bloom = 0.12f,
        }),
        (-3, new()
        {
            Sun = new(0.10f, 0.09f, 0.12f), Zenith = new(0.030f, 0.055f, 0.135f), Horizon = new(0.42f, 0.22f, 0.17f),
            Glow = new(0.65f, 0.22f, 0.08f), Ground = new(0.030f, 0.030f, 0.035f),
            Night = 0.6f, Fog = 0.0010f, Exposure = 1.5f, Clouds = 0.50f, Bloom = 0.10f,
        }),
        (6, new()
        {
            Sun = new(4.3f, 2.25f, 0.95f), Zenith = new(0.10f, 0.20f, 0.42f), Horizon = new(0.95f, 0.56f, 0.32f),
            Glow = new(1.50f, 0.62f, 0.20f), Ground = new(0.20f, 0.145f, 0.11f),
            Fog = 0.0009f, Exposure = 1, Clouds = 0.50f, Bloom = 0.08f,
        }),
        (22, new()
        {
            Sun = new(4.1f, 3.35f, 2.55f), Zenith = new(0.105f, 0.26f, 0.60f), Horizon = new(0.58f, 0.68f, 0.80f),
            Glow = new(0.55f, 0.45f, 0.30f), Ground = new(0.30f, 0.28f, 0.22f),
            Fog = 0.0007f, Exposure = 0.87f, Clouds = 0.50f, Bloom = 0.045f,
        }),
        (50, new()
        {
            Sun = new(4.3f, 3.95f, 3.45f), Zenith = new(0.085f, 0.245f, 0.64f), Horizon = new(0.50f, 0.66f, 0.86f),
            Glow = new(0.30f, 0.30f, 0.27f), Ground = new(0.34f, 0.33f, 0.27f),
            Fog = 0.0006f, Exposure = 0.77f, Clouds = 0.48f, Bloom = 0.04f,
        }),
    ];

    const float MoonHeight = 42, LowestShadows = 3; // degrees
    const float Latitude = 40, SunTilt = 12; // degrees: a long summer's day
    const float Noon = 12.9f; // hours

    /// <summary>The light when the sun stands so high, in the direction of a compass angle (0 north, 90 east).</summary>
    public static Daylight At(float height, float compass)
    {
        int upper = 1;
        while (upper < moods.Length - 1 && moods[upper].Height < height) upper++;
        var (low, high) = (moods[upper - 1], moods[upper]);
        float shownHeight = height < -1 ? MoonHeight : MathF.Max(height, LowestShadows);
        var (sinHeight, cosHeight) = MathF.SinCos(shownHeight * Maths.Radians);
        var (sinCompass, cosCompass) = MathF.SinCos(compass * Maths.Radians);
        return Blend(low.Mood, high.Mood, Maths.InverseLerp(low.Height, high.Height, height)) with
        {
            Direction = new(sinCompass * cosHeight, sinHeight, cosCompass * cosHeight),
        };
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
        Clouds = Maths.Lerp(a.Clouds, b.Clouds, t), Bloom = Maths.Lerp(a.Bloom, b.Bloom, t),
    };
}
