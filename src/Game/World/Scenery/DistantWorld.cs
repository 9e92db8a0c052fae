using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// The island as far as one can see. A chunk close by shows itself; further away it is a plain mesh, and at the horizon several chunks
/// are one. Each level dissolves into the next.
/// </summary>
public sealed class DistantWorld : Component, IWorldShiftListener
{
    const float NearReach = 1.45f;      // chunks from their middle: within it the player's surroundings are always loaded
    const float MiddleReach = 1000;     // metres from a block's middle
    const float Margin = 25;            // metres by which one must come back before a level changes back
    const float DissolveTime = 0.7f;    // seconds

    sealed class Block(Vector3 middle, MeshRenderer far, Chunk[] chunks)
    {
        public readonly Vector3 Middle = middle;
        public readonly MeshRenderer Far = far;
        public readonly Chunk[] Chunks = chunks;
        public float Farness = 1;       // 0 shows the chunks, 1 the whole block
    }

    sealed class Chunk(ChunkCoord coord, Vector3 middle, MeshRenderer plain)
    {
        public readonly ChunkCoord Coord = coord;
        public readonly Vector3 Middle = middle;
        public readonly MeshRenderer Plain = plain;
        public float Nearness;          // 0 shows the plain mesh, 1 the chunk itself
    }

    [Needed] public WorldChunkStreamingManager Streaming = null!;

    Block[] blocks = [];
    float chunkSize;

    /// <summary>Puts all blocks under this object; call it inside a template.</summary>
    public void Show(IReadOnlyCollection<DistantBlock> island, InstancedPropLibrary library, Mesh openSea, float size)
    {
        Add(Vector3.Zero, openSea);
        foreach (var block in island)
        {
            var things = new SceneObject("things", Object);
            things.Transform.LocalPosition = block.Corner;
            ThingPlace.Show(block.Things, library, things);
        }
        chunkSize = size;
        blocks = [.. island.Select(block => new Block(MiddleOf(block.Corner, 2), Add(block.Corner, block.Mesh),
            [.. block.Chunks.Select(chunk => new Chunk(ChunkCoord.At(chunk.Corner + new Vector3(1), size), MiddleOf(chunk.Corner, 1),
                Add(chunk.Corner, chunk.Mesh)))]))];
    }

    Vector3 MiddleOf(Vector3 corner, int across) => corner + new Vector3(across * chunkSize / 2, 0, across * chunkSize / 2);

    MeshRenderer Add(Vector3 corner, Mesh mesh)
    {
        var part = new SceneObject("distance", Object);
        part.Transform.LocalPosition = corner;
        return part.Add<MeshRenderer>(renderer => (renderer.Mesh, renderer.CastsShadows) = (mesh, false));
    }

    protected override void Enabled()
    {
        Transform.Position = -WorldOriginManager.OriginWorld;
        WorldOriginManager.Subscribe(this);
    }

    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;

    protected override void LateFrame()
    {
        var camera = Camera.Main;
        if (camera == null) return;
        var eye = WorldOriginManager.WorldFromLocal(camera.Transform.Position) with { Y = 0 };
        float step = Clock.UnscaledFrameTime / DissolveTime, reach = DrawingSettings.DrawDistance;
        foreach (var block in blocks)
        {
            block.Farness = Move(block.Farness, Vector3.Distance(eye, block.Middle) > MiddleReach * reach
                + (block.Farness > 0.5f ? -Margin : Margin), step);
            block.Far.Share = -block.Farness;
            foreach (var chunk in block.Chunks) Choose(chunk, eye, 1 - block.Farness, step);
        }
    }

    void Choose(Chunk chunk, Vector3 eye, float share, float step)
    {
        var own = Streaming.FindLoaded(chunk.Coord);
        bool near = own != null && Vector3.Distance(eye, chunk.Middle) < NearReach * chunkSize + (chunk.Nearness > 0.5f ? Margin : -Margin);
        chunk.Nearness = own == null ? 0 : Move(chunk.Nearness, near, step);
        chunk.Plain.Share = share < 1 ? share : chunk.Nearness - 1;
        if (own != null) own.Show(chunk.Nearness);
    }

    static float Move(float share, bool up, float step) => Math.Clamp(share + (up ? step : -step), 0, 1);
}
