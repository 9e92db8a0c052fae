using System.Numerics;

namespace Kestrava.Game.Roadside.Props;

/// <summary>All props that give way to cars, by squares of the world. Each is listed in the square of its middle.</summary>
public sealed class PropGrid
{
    const float Square = 16; // metres

    readonly Dictionary<(int X, int Z), List<ImpactProp>> squares = [];

    public void Add(ImpactProp prop)
    {
        var middle = new Vector2(prop.Middle.X, prop.Middle.Z);
        var square = SquareOf(middle);
        if (!squares.TryGetValue(square, out var there)) squares[square] = there = [];
        there.Add(prop);
    }

    /// <summary>Adds every prop that may touch a circle. No prop reaches further from its middle than a quarter of a square.</summary>
    public void FindNear(Vector2 middle, float reach, List<ImpactProp> into)
    {
        const float Widest = Square / 4;
        var (low, high) = (SquareOf(middle - new Vector2(reach + Widest)), SquareOf(middle + new Vector2(reach + Widest)));
        for (int x = low.X; x <= high.X; x++)
            for (int z = low.Z; z <= high.Z; z++)
                if (squares.TryGetValue((x, z), out var there)) into.AddRange(there);
    }

    static (int X, int Z) SquareOf(Vector2 place) => ((int)MathF.Floor(place.X / Square), (int)MathF.Floor(place.Y / Square));
}

/// <summary>A box seen from above.</summary>
/// <param name="Right">its own x axis, of length 1</param>
readonly record struct FlatBox(Vector2 Middle, Vector2 Half, Vector2 Right)
{
    public static FlatBox Of(ImpactProp prop) => new(new(prop.Middle.X, prop.Middle.Z), new(prop.Half.X, prop.Half.Z), prop.Right);

    Vector2 Forward => new(-Right.Y, Right.X);

    /// <summary>Two boxes touch unless one of their four axes separates them.</summary>
    public bool Touches(in FlatBox other)
    {
        var between = other.Middle - Middle;
        return !Parts(Right, between, other) && !Parts(Forward, between, other) && !Parts(other.Right, between, other) && !Parts(other.Forward, between, other);
    }

    bool Parts(Vector2 axis, Vector2 between, in FlatBox other) => MathF.Abs(Vector2.Dot(axis, between)) > ReachAlong(axis) + other.ReachAlong(axis);
    float ReachAlong(Vector2 axis) => Half.X * MathF.Abs(Vector2.Dot(Right, axis)) + Half.Y * MathF.Abs(Vector2.Dot(Forward, axis));
}
