namespace Kestrava.Baker.Cars.Designs;

/// <summary>
/// One blade of a rim: its place in the pattern, half its width at hub and rim, and how far it turns on its way (in radians).
/// </summary>
readonly record struct Blade(float At, float Root, float Tip, float Turn = 0, float Bend = 1, float Deeper = 0, bool Dark = false);

/// <summary>A rim: how often its pattern repeats, how deep the hub lies behind the edge, how thick the blades are.</summary>
sealed record RimDesign(string Name, int Count, float Dish, float Thick, params Blade[] Blades)
{
    public float Cap = 0.026f;  // radius of the hub's cap
    public float Face = 0.80f;  // where the blades meet the barrel, from its middle (0) to its edge (1)
    public bool CentreLock, BrightLip;

    public static readonly RimDesign[] All =
    [
        new("cover", 9, 0.004f, 0.012f, new Blade(0, 0.014f, 0.052f)),
        new("double five", 5, 0.030f, 0.034f, new(-0.10f, 0.014f, 0.014f, -0.10f), new(0.10f, 0.014f, 0.014f, 0.10f)),
        new("ten", 10, 0.050f, 0.034f, new Blade(0, 0.014f, 0.010f)),
        new("star", 5, 0.030f, 0.040f, new Blade(0, 0.026f, 0.040f)),
        new("trail", 6, 0.012f, 0.045f, new Blade(0, 0.030f, 0.032f)),
        new("aero", 7, 0.006f, 0.014f, new(0, 0.016f, 0.056f, 0.15f), new(0.45f, 0.014f, 0.044f, 0.15f, 1, 0.008f, true)),
        new("turbine", 9, 0.035f, 0.034f, new Blade(0, 0.011f, 0.024f, 0.42f, 2)),
        new("lace", 10, 0.028f, 0.026f, new(0, 0.0085f, 0.0085f, 0.314f), new(0, 0.0085f, 0.0085f, -0.314f)),
        new("fork", 5, 0.065f, 0.040f, new(0, 0.017f, 0.011f, 0.20f, 2), new(0, 0.017f, 0.011f, -0.20f, 2)) { Cap = 0.040f,
            CentreLock = true },
        new("twenty", 20, 0.045f, 0.026f, new Blade(0, 0.0065f, 0.0075f)),
        new("trio", 3, 0.012f, 0.026f, new(0, 0.040f, 0.085f), new(1.05f, 0.020f, 0.030f, 0, 1, 0.012f, true)),
        new("dish", 5, 0.012f, 0.040f, new Blade(0, 0.030f, 0.036f)) { Face = 0.42f, BrightLip = true },
    ];
}
