using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.World.Scenery;

/// <summary>
/// The island up to the horizon, in three levels of detail: the full chunk nearby, a plain mesh for each chunk further away, and one mesh for
/// several chunks on the horizon. Each level dissolves into the next.
/// </summary>
public sealed class DistantWorld : Component, IWorldShiftListener
{
    const float NearReach = 1.45f;      // in chunk sizes, from the chunk's middle; the chunks around the player are always loaded within this distance
    const float MiddleReach = 1000;     // metres from a block's middle
    const float Ahead = 150;            // metres: a block's chunk meshes are loaded this long before they become visible
    const float Margin = 25;            // metres; hysteresis, so that a level does not flicker at its limit
    const float DissolveTime = 0.7f;    // seconds

    sealed class Block(DistantBlock data, Vector3 middle, MeshRenderer far, Chunk[] chunks)
    {
        public readonly DistantBlock Data = data;
        public readonly Vector3 Middle = middle;
        public readonly MeshRenderer Far = far;
        public readonly Chunk[] Chunks = chunks;
        public float Farness = 1;       // 0 shows the chunks, 1 the whole block
        public AssetHandle<Mesh[]>? Loading;
        public SceneObject? Near;       // holds the chunks' plain meshes
    }

    sealed class Chunk(ChunkCoord coord, Vector3 middle)
    {
        public readonly ChunkCoord Coord = coord;
        public readonly Vector3 Middle = middle;
        public MeshRenderer? Plain;
        public float Nearness;          // 0 shows the plain mesh, 1 the chunk itself
    }

    [Needed] public WorldChunkStreamingManager Streaming = null!;

    Block[] blocks = [];
    float chunkSize;

    /// <summary>Puts all blocks under this object; call it inside a template.</summary>
    public void Show(IReadOnlyCollection<DistantBlock> island, InstancedPropLibrary library, Mesh openSea, float size)
    {
        Add(Object, Vector3.Zero, openSea);
        foreach (var block in island)
        {
            var things = new SceneObject("things", Object);
            things.Transform.LocalPosition = block.Corner;
            ThingPlace.Show(block.Things, library, things);
        }
        chunkSize = size;
        blocks = [.. island.Select(block => new Block(block, MiddleOf(block.Corner, 2), Add(Object, block.Corner, block.Mesh),
            [.. block.Chunks.Select(corner => new Chunk(ChunkCoord.At(corner + new Vector3(1), size), MiddleOf(corner, 1)))]))];
    }

    Vector3 MiddleOf(Vector3 corner, int across) => corner + new Vector3(across * chunkSize / 2, 0, across * chunkSize / 2);

    static MeshRenderer Add(SceneObject to, Vector3 corner, Mesh mesh)
    {
        var part = new SceneObject("distance", to);
        part.Transform.LocalPosition = corner;
        return part.Add<MeshRenderer>(renderer => (renderer.Mesh, renderer.CastsShadows) = (mesh, false));
    }

    protected override void Enabled()
    {
        Transform.Position = -WorldOriginManager.OriginWorld;
        WorldOriginManager.Subscribe(this);
    }

    protected override void Disabled()
    {
        WorldOriginManager.Unsubscribe(this);
        foreach (var block in blocks) Forget(block);
    }

    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;

    protected override void LateFrame()
    {
        var camera = Camera.Main;
        if (camera == null) return;
        var eye = WorldOriginManager.WorldFromLocal(camera.Transform.Position) with { Y = 0 };
        float step = Clock.UnscaledFrameTime / DissolveTime, reach = DrawingSettings.DrawDistance;
        foreach (var block in blocks)
        {
            float beyond = Vector3.Distance(eye, block.Middle) - MiddleReach * reach;
            if (beyond < Ahead) Fetch(block);
            else if (beyond > Ahead + Margin && block.Farness == 1) Forget(block);
            block.Farness = Move(block.Farness, block.Near == null || beyond > (block.Farness > 0.5f ? -Margin : Margin), step);
            block.Far.Share = -block.Farness;
            foreach (var chunk in block.Chunks) Choose(chunk, eye, 1 - block.Farness, step);
        }
    }

    void Fetch(Block block)
    {
        block.Loading ??= BakedWorld.LoadMiddle(block.Data);
        if (block.Near == null && block.Loading.Result is { } meshes) block.Near = Show(block, meshes);
    }

    SceneObject Show(Block block, Mesh[] chunks) => Templates.Build(() =>
    {
        var near = new SceneObject("chunks", Object);
        near.Add<ShaderDowngradeTarget>();
        for (int i = 0; i < chunks.Length; i++) (block.Chunks[i].Plain = Add(near, block.Data.Chunks[i], chunks[i])).Share = 0;
        return near;
    });

    static void Forget(Block block)
    {
        Assets.Release(block.Loading);
        if (block.Near != null) block.Near.Destroy();
        foreach (var chunk in block.Chunks) chunk.Plain = null;
        (block.Loading, block.Near) = (null, null);
    }

    void Choose(Chunk chunk, Vector3 eye, float share, float step)
    {
        var own = Streaming.FindLoaded(chunk.Coord);
        bool near = own != null && Vector3.Distance(eye, chunk.Middle) < NearReach * chunkSize + (chunk.Nearness > 0.5f ? Margin : -Margin);
        chunk.Nearness = own == null ? 0 : Move(chunk.Nearness, near, step);
        if (chunk.Plain != null) chunk.Plain.Share = share < 1 ? share : chunk.Nearness - 1;
        if (own != null) own.Show(chunk.Nearness);
    }

    static float Move(float share, bool up, float step) => Math.Clamp(share + (up ? step : -step), 0, 1);
}
