using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.World;

/// <summary>Coordinates of a square chunk, counted from the world's zero point.</summary>
public readonly record struct ChunkCoord(int x, int z)
{
    public static ChunkCoord At(Vector3 world, float size) => new(Maths.FloorToInt(world.X / size), Maths.FloorToInt(world.Z / size));

    /// <summary>Distance in chunks, counting a diagonal step as one.</summary>
    public int RingAround(ChunkCoord center) => Math.Max(Math.Abs(x - center.x), Math.Abs(z - center.z));

    public override int GetHashCode() => x * 397 ^ z;
}
