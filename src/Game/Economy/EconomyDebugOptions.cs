namespace Kestrava.Game.Economy;

/// <summary>Switches for trying things out. They are off in every build.</summary>
public static class EconomyDebugOptions
{
    public static readonly bool DisableLevelLocks = false;
    public static readonly bool InfiniteMoney = false;
    public static readonly bool LogCrateRolls = false;
}
