using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks;

/// <summary>Names of the sub-meshes of a car's parts. Surfaces with the same name are painted together.</summary>
public static class CarMaterial
{
    public const string Paint = "Paint";       // lacquered skin; its uv is the livery texture
    public const string Window = "Window";     // panes that can be tinted; their uv is the texture of the window stickers
    public const string Interior = "Interior"; // panels and leather, in two colours
    public const string Rim = "Rim";
    public const string Caliper = "Caliper";
    public const string Fixed = "Fixed";       // rubber, chrome, lamps: cannot be painted
    public const string Cover = "Cover";       // clear glass over lamps
    public const string Glow = "Glow";         // lamps in a colour that the owner chooses

    public static string Of(Surface surface) => surface switch
    {
        Surface.Paint => Paint,
        Surface.Glass => Window,
        Surface.Seat or Surface.Dash => Interior,
        Surface.RimMetal => Rim,
        Surface.Caliper => Caliper,
        Surface.Cover => Cover,
        Surface.Neon => Glow,
        _ => Fixed,
    };

    /// <summary>The shader that draws a sub-mesh.</summary>
    public static Shader ShaderOf(string material) => material switch
    {
        Paint or Rim or Caliper => Shader.CarPaint,
        Window => Shader.CarGlass,
        Interior => Shader.CarInterior,
        Cover => Shader.Glass,
        _ => Shader.Lit,
    };
}
