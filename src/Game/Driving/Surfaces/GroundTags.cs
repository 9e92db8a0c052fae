using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>The names of grounds. Marks, smoke and dirt go by them.</summary>
public static class GroundTags
{
    public const string Asphalt = "Ground_Asphalt", Ground = "Ground_Ground", Terrain = "Ground_Terrain";
    public const string Rock = "Ground_Rock", Sand = "Ground_Sand", Grass = "Ground_Grass";

    /// <summary>No particular ground.</summary>
    public const string Untagged = "Untagged";

    /// <summary>The ground that a triangle of the baked world is made of, or null when its material is none.</summary>
    public static string? Of(Surface material) => material switch
    {
        Surface.Asphalt or Surface.Line or Surface.Kerb or Surface.RaceKerb or Surface.Pavement or Surface.Concrete or Surface.Manhole => Asphalt,
        Surface.Grass or Surface.Field => Grass,
        Surface.Gravel => Ground,
        Surface.Stone => Rock,
        _ => null,
    };
}
