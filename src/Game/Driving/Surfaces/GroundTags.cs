namespace Kestrava.Game.Driving.Surfaces;

/// <summary>Tags of the ground types, which decide about skid marks, smoke and dirt.</summary>
public static class GroundTags
{
    public const string Asphalt = "Ground_Asphalt", Ground = "Ground_Ground", Terrain = "Ground_Terrain";
    public const string Rock = "Ground_Rock", Sand = "Ground_Sand", Grass = "Ground_Grass";

    /// <summary>No particular ground.</summary>
    public const string Untagged = "Untagged";
}
