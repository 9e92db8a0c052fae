namespace Kestrava.Engine.Drawing;

/// <summary>Draws what the cameras see.</summary>
public static class Renderer
{
    internal static void Draw() { }
    internal static void Reset() { }
}
