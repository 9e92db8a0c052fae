using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.World;

/// <summary>A square of the world, counted from the world's zero.</summary>
public readonly record struct ChunkCoord(int x, int z)
{
    public static ChunkCoord At(Vector3 world, float size) => new(Maths.FloorToInt(world.X / size), Maths.FloorToInt(world.Z / size));

    /// <summary>How many squares one has to cross, diagonal steps allowed.</summary>
    public int RingAround(ChunkCoord center) => Math.Max(Math.Abs(x - center.x), Math.Abs(z - center.z));

    public override int GetHashCode() => x * 397 ^ z;
}
