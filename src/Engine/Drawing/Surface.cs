namespace Kestrava.Engine.Drawing;

/// <summary>
/// The material of a triangle. Every vertex stores one of these numbers, and the renderer's table holds its constants. Add new ones at the end.
/// </summary>
public enum Surface
{
    Paint, Glass, Chrome, Rubber, Plastic, Gap, Lens, HeadGlow, TailGlow, Indicator, Grille, RimMetal, Disc, Caliper, Seat, Dash, Screen,
    Plate,
    Asphalt, Line, Kerb, Pavement, Steel, Grass, Bark, Leaf, Wall, Window, Roof, LampGlow, Water, Cover,
    RaceKerb, Gravel, Concrete, Plaster, Sign, Board, Name, Poster, Shop, Brick, Sheet, Painted, Cloth, Field, Needle, Blade, Flower,
    Frond, Crowd,
    Stone, Manhole, TunnelGlow, Mirror, SignalGlow,
    Enamel, Timber, Neon, LightWall, LightFloor, Verge, Blossom, Tiling, Awning,
}
