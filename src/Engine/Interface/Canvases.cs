namespace Kestrava.Engine.Interface;

/// <summary>All interface trees.</summary>
public static class Canvases
{
    /// <summary>Whether a place on the screen, in pixels, belongs to a button, a panel or anything else that catches the pointer.</summary>
    public static bool IsOver(System.Numerics.Vector2 position) => false;

    internal static void RaisePointerEvents() { }
    internal static void Layout() { }
    internal static void Reset() { }
}
