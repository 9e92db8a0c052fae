namespace Kestrava.Engine.Sound;

/// <summary>Everything that is heard.</summary>
public static class Audio
{
    internal static void Update() { }
    internal static void Reset() { }
}
