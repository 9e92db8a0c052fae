using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Planning;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.World.Meshes;

public enum Detail { Near, Middle, Far }

/// <summary>
/// What is seen and touched in one square of the map. Its meshes count from the middle of the map, metres to the east and north.
/// </summary>
public sealed class Chunk(int east, int north)
{
    public static readonly Detail[] Details = [Detail.Near, Detail.Middle, Detail.Far];

    readonly MeshBuilder[] meshes = [new(), new(), new()];

    public readonly int East = east, North = north;
    public readonly Vector2 Corner = new Vector2(east, north) * Plan.ChunkSize;

    /// <summary>What cars touch besides roads: land, walls, rails, houses.</summary>
    public readonly MeshBuilder Solid = new();

    /// <summary>Where the roads begin in the near mesh; before them comes the land, which is solid in a simpler form.</summary>
    public int FirstRoadIndex;

    readonly HashSet<int> trims = []; // first indices of triangles in the near mesh

    public MeshBuilder this[Detail detail] => meshes[(int)detail];

    /// <summary>Adds what is only looked at. Copings and caps jut out over the smooth wall that stops cars, and would hold whoever slides along it.</summary>
    public void Trim(Action build)
    {
        var near = this[Detail.Near].Indices;
        int from = near.Count;
        build();
        for (int i = from; i < near.Count; i += 3) trims.Add(i);
    }

    public bool IsTrim(int index) => trims.Contains(index);

    /// <summary>What of the near mesh one drives and walks on.</summary>
    public static bool IsGround(Surface surface) =>
        surface is Surface.Grass or Surface.Field or Surface.Verge or Surface.Asphalt or Surface.Gravel or Surface.Concrete
        or Surface.Pavement or Surface.Kerb or Surface.RaceKerb;
}

/// <summary>All squares of the map. Whoever builds something long asks for the chunk at each step, so nothing needs cutting.</summary>
public sealed class Chunks
{
    public readonly Chunk[] All =
        [.. Enumerable.Range(0, Plan.ChunksEast * Plan.ChunksNorth).Select(i => new Chunk(i % Plan.ChunksEast, i / Plan.ChunksEast))];

    public Chunk At(Vector2 p) => All[Math.Clamp((int)(p.Y / Plan.ChunkSize), 0, Plan.ChunksNorth - 1) * Plan.ChunksEast
        + Math.Clamp((int)(p.X / Plan.ChunkSize), 0, Plan.ChunksEast - 1)];
}
