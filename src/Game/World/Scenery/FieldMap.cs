using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.World.Scenery;

/// <summary>A field's crop: its colour, the height of the plants, metres between rows, and the share of the soil that it hides.</summary>
public readonly record struct Crop(Vector3 Colour, float Height, float Rows, float Cover);

/// <summary>A garden path from a house's door to the street, in world coordinates.</summary>
public readonly record struct GardenPath(Vector2 Door, Vector2 Street)
{
    public const float Half = 0.7f; // metres; half its width, kerb included

    /// <summary>Distance from the path's centre line, in metres.</summary>
    public float DistanceTo(Vector2 place)
    {
        var way = Street - Door;
        return Vector2.Distance(place, Door + way * Maths.Clamp01(Vector2.Dot(place - Door, way) / way.LengthSquared()));
    }
}

/// <summary>A grid that tells which crop grows where, and the garden paths that stay bare. The meadow draws crops with the same blades as its grass.</summary>
/// <param name="corner">of the first square, in world coordinates</param>
/// <param name="cell">side length of a square in metres</param>
/// <param name="squares">0 for no field, otherwise the crop's number, counted from 1</param>
public sealed class FieldMap(Vector2 corner, float cell, int columns, Crop[] crops, byte[] squares, GardenPath[] paths)
{
    /// <summary>The direction across the rows of plants, the same on every field of the island.</summary>
    public static readonly Vector2 AcrossRows = new(0.3420201f, -0.9396926f);

    public static readonly FieldMap None = new(default, 1, 1, [], [], []);

    /// <summary>The point from which rows are counted.</summary>
    public Vector2 Corner => corner;

    public bool IsField(Vector2 world, out Crop crop)
    {
        int column = Maths.FloorToInt((world.X - corner.X) / cell), row = Maths.FloorToInt((world.Y - corner.Y) / cell), at = row * columns + column;
        bool isField = (uint)column < columns && (uint)at < squares.Length && squares[at] > 0;
        crop = isField ? crops[squares[at] - 1] : default;
        return isField;
    }

    /// <summary>Lists the paths within a distance of a position.</summary>
    public void FindPaths(Vector2 world, float within, List<GardenPath> into)
    {
        into.Clear();
        foreach (var path in paths)
            if (path.DistanceTo(world) < within) into.Add(path);
    }

    public void Write(BinaryWriter file)
    {
        file.WriteArray<float>([corner.X, corner.Y, cell, columns]);
        file.WriteArray<Crop>(crops);
        file.WriteArray<byte>(squares);
        file.WriteArray<GardenPath>(paths);
    }

    public static FieldMap Read(BinaryReader file) => file.ReadArray<float>() is [var x, var z, var cell, var columns]
        ? new(new(x, z), cell, (int)columns, file.ReadArray<Crop>(), file.ReadArray<byte>(), file.ReadArray<GardenPath>()) : None;
}
