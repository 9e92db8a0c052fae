namespace Kestrava.Engine.Interface;

/// <summary>All interface trees.</summary>
public static class Canvases
{
    internal static void RaisePointerEvents() { }
    internal static void Layout() { }
    internal static void Reset() { }
}
