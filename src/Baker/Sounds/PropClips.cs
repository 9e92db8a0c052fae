namespace Kestrava.Baker.Sounds;

/// <summary>Things that break or fall when a car runs into them.</summary>
static class PropClips
{
    /// <summary>Planks that crack, then fall.</summary>
    public static float[] Wood() => new Foley(0.9, 31)
        .Burst(0, 240, 1, 0.05f, 1.3f).Ring(0, 175, 0.04f, 0.6f, -0.3f).Burst(0.004, 1700, 0.9f, 0.012f, 0.9f)
        .Shower(0.01, 0.12f, 22, 380, 2400, 0.02f, 0.6f).Shower(0.25, 0.45f, 10, 300, 1500, 0.03f, 0.3f).Finish(0.6f, 1.2f);

    /// <summary>A post or rail that bends and rings on.</summary>
    public static float[] Metal() => new Foley(1.3, 32)
        .Burst(0, 330, 1, 0.04f, 1.1f).Ring(0, 128, 0.05f, 0.6f, -0.2f).Ring(0, 523, 0.22f, 0.3f)
        .Ring(0, 1237, 0.3f, 0.2f).Ring(0, 2071, 0.2f, 0.14f).Ring(0.001, 3490, 0.12f, 0.1f)
        .Shower(0.02, 0.3f, 16, 900, 5200, 0.06f, 0.2f).Finish(0.6f, 1.2f);

    /// <summary>A hollow cone or barrel: a thud that hops away.</summary>
    public static float[] Plastic() => new Foley(0.8, 33)
        .Ring(0, 210, 0.035f, 1, -0.4f).Burst(0, 620, 0.8f, 0.02f, 1).Burst(0.002, 2300, 1, 0.006f, 0.4f)
        .Ring(0.22, 240, 0.03f, 0.35f).Burst(0.22, 700, 0.8f, 0.014f, 0.3f).Ring(0.41, 262, 0.025f, 0.18f).Finish(0.5f);
}
