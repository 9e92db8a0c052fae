using System.Numerics;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Places;

/// <summary>Colours for the copies of meshes that are used many times.</summary>
static class Colours
{
    /// <summary>The dark blue of signs, gates and everything else that belongs to the game.</summary>
    public static readonly uint Night = Tint.Of(0.035f, 0.042f, 0.085f);

    public static readonly Vector3[] Plaster =
    [
        new(0.98f, 0.86f, 0.62f), new(0.94f, 0.66f, 0.40f), new(0.84f, 0.46f, 0.30f), new(0.96f, 0.93f, 0.86f), new(0.66f, 0.78f, 0.68f),
        new(1, 0.77f, 0.52f), new(0.58f, 0.68f, 0.80f), new(0.90f, 0.58f, 0.54f),
    ];

    /// <summary>Of containers.</summary>
    public static readonly Vector3[] Boxes =
    [
        new(0.52f, 0.07f, 0.035f), new(0.03f, 0.12f, 0.34f), new(0.62f, 0.24f, 0.025f), new(0.05f, 0.19f, 0.11f), new(0.46f, 0.44f, 0.40f),
        new(0.22f, 0.03f, 0.04f), new(0.02f, 0.20f, 0.25f),
    ];

    /// <summary>The models that are parked at kerbs.</summary>
    public static readonly string[] Cars = ["car hatch", "car saloon", "car estate", "car dot", "car suv"];

    static readonly Vector3[] lacquers =
    [
        new(0.80f), new(0.74f, 0.73f, 0.68f), new(0.46f), new(0.42f, 0.44f, 0.47f),
        new(0.15f), new(0.13f, 0.14f, 0.17f), new(0.018f), new(0.022f, 0.024f, 0.030f),
        new(0.014f, 0.036f, 0.15f), new(0.03f, 0.15f, 0.44f), new(0.42f, 0.018f, 0.016f), new(0.17f, 0.010f, 0.016f), new(0.018f, 0.085f, 0.048f),
        new(0.44f, 0.37f, 0.26f), new(0.58f, 0.15f, 0.015f), new(0.02f, 0.27f, 0.29f),
    ];

    /// <summary>The colour of a car parked at this place: mostly white, grey and black, as people buy them.</summary>
    public static Vector3 LacquerAt(Vector2 p) => lacquers[((uint)((int)(p.X * 10) * 73856093 ^ (int)(p.Y * 10) * 19349663) >> 9) % lacquers.Length];

    public static readonly Vector3[] Bins = [new(0.05f, 0.20f, 0.09f), new(0.04f, 0.05f, 0.06f), new(0.03f, 0.12f, 0.34f),
        new(0.55f, 0.38f, 0.02f)];

    public static readonly Vector3[] Parasols = [new(1.5f, 0.3f, 0.2f), new(0.25f, 0.75f, 1.2f), new(1.6f, 1.1f, 0.2f),
        new(1.5f, 1.5f, 1.4f)];
}
