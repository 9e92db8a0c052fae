namespace Kestrava.Game.Foundation;

/// <summary>Where every part of the game finds what there is only one of.</summary>
public static class References
{
    public static UpgradeDatabase? UpgradeDatabase { get; set; }
}
