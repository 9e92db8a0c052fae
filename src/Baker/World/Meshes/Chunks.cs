using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Planning;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.World.Meshes;

public enum Detail { Near, Middle, Far }

/// <summary>The visible and the solid meshes of one square of the map, in metres to the east and north of the map's south-west corner.</summary>
public sealed class Chunk(int east, int north)
{
    public static readonly Detail[] Details = [Detail.Near, Detail.Middle, Detail.Far];

    readonly MeshBuilder[] meshes = [new(), new(), new()];

    public readonly int East = east, North = north;
    public readonly Vector2 Corner = new Vector2(east, north) * Plan.ChunkSize;

    /// <summary>What cars touch besides roads: land, walls, rails, houses.</summary>
    public readonly MeshBuilder Solid = new();

    /// <summary>Where the roads begin in the near mesh. The land before them has a simpler collision mesh of its own.</summary>
    public int FirstRoadIndex;

    readonly HashSet<int> trims = []; // first indices of triangles in the near mesh

    public MeshBuilder this[Detail detail] => meshes[(int)detail];

    /// <summary>Adds parts that are visible but not solid: copings and caps jut out over smooth walls and would catch cars that slide along them.</summary>
    public void Trim(Action build)
    {
        var near = this[Detail.Near].Indices;
        int from = near.Count;
        build();
        for (int i = from; i < near.Count; i += 3) trims.Add(i);
    }

    public bool IsTrim(int index) => trims.Contains(index);

    /// <summary>Whether a surface of the near mesh is one to drive and walk on.</summary>
    public static bool IsGround(Surface surface) =>
        surface is Surface.Grass or Surface.Field or Surface.Verge or Surface.Asphalt or Surface.Gravel or Surface.Concrete
        or Surface.Pavement or Surface.Kerb or Surface.RaceKerb;
}

/// <summary>All chunks of the map. Code that builds something long asks for the chunk at each step, so nothing needs cutting.</summary>
public sealed class Chunks
{
    public readonly Chunk[] All =
        [.. Enumerable.Range(0, Plan.ChunksEast * Plan.ChunksNorth).Select(i => new Chunk(i % Plan.ChunksEast, i / Plan.ChunksEast))];

    public Chunk At(Vector2 p) => All[Math.Clamp((int)(p.Y / Plan.ChunkSize), 0, Plan.ChunksNorth - 1) * Plan.ChunksEast
        + Math.Clamp((int)(p.X / Plan.ChunkSize), 0, Plan.ChunksEast - 1)];
}
