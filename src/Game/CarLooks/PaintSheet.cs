using System.Numerics;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// The five flat sheets of the livery texture, which together cover the painted surface of a car. Each is upright as seen from that side.
/// </summary>
public enum PaintSheet { Left, Right, Front, Rear, Roof }

/// <summary>
/// How a drawing continues from one sheet to another: its points on the texture are turned by 180 degrees (or not) and moved. On flanks, nose
/// and tail it continues up to a height, above which is the bonnet or the boot. Metres.
/// </summary>
public readonly record struct PaintWay(PaintSheet From, PaintSheet To, bool Turned, Vector2 Step, float Top)
{
    public PaintWay Back => new(To, From, Turned, Turned ? Step : -Step, Top);
}

/// <summary>
/// Where the sheets lie on the livery texture, in metres from its lower left corner: the same for every car and every part, so that a
/// drawing runs on from one part to the next. A uv is this place divided by <see cref="Side"/>.
/// </summary>
public static class PaintSheets
{
    public const float Side = 5.5f; // the texture covers 5.5 m by 5.5 m of skin: with 2048 pixels, 2.7 mm each

    const float LeftRow = Side - 1.47f, RightRow = LeftRow - 1.47f; // the flanks fill two rows, the other sheets stand below

    /// <summary>
    /// The centre of a sheet's lower edge. It stands for the middle of the wheelbase, or of the car's width, at the height of the sill.
    /// </summary>
    public static Vector2 Foot(PaintSheet sheet) => sheet switch
    {
        PaintSheet.Left => new(2.75f, LeftRow),
        PaintSheet.Right => new(2.75f, RightRow),
        PaintSheet.Front => new(0.95f, 0),
        PaintSheet.Rear => new(2.875f, 0),
        _ => new(4.675f, 0),
    };

    public static (Vector2 Low, Vector2 High) Frame(PaintSheet sheet) => sheet switch
    {
        PaintSheet.Left => (new(0, LeftRow), new(Side, Side)),
        PaintSheet.Right => (new(0, RightRow), new(Side, LeftRow)),
        PaintSheet.Front => (new(0, 0), new(1.9f, RightRow)),
        PaintSheet.Rear => (new(1.9f, 0), new(3.85f, RightRow)),
        _ => (new(3.85f, 0), new(Side, RightRow)),
    };

    /// <summary>The sheet that contains a point of the texture.</summary>
    public static PaintSheet At(Vector2 place) =>
        place.Y >= LeftRow ? PaintSheet.Left : place.Y >= RightRow ? PaintSheet.Right
        : place.X < 1.9f ? PaintSheet.Front : place.X < 3.85f ? PaintSheet.Rear : PaintSheet.Roof;
}
