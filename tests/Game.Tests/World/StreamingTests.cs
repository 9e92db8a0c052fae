/*
 * Checks chunk streaming, the shifting origin, arrivals and the search for a free spot against
 * chunk files in a temporary folder. The constructor writes the files, registers the manifest,
 * makes this object the local walker and then creates the scene; Dispose resets the static state,
 * which would otherwise reach later tests. Tests move the walker through world or Velocity, let
 * frames pass with Run and probe with HasGround. Three of the sixteen chunks are unreadable from
 * the start, all in column 4, where no test expects ground.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Tests.World;

/// <summary>A small flat world of four by four squares, and a player who walks in it.</summary>
public sealed class StreamingTests : IDisposable, IWorldWalker
{
    const float Size = 256;
    const uint Bake = 7;

    readonly string usualFolder = Storage.BakedFolder;
    readonly WorldChunkStreamingManager streaming;
    readonly WorldOriginManager origin;
    /// <summary>
    /// The true place, 896 m along x and z. Origin shifts leave it alone, while Position is worked
    /// out from it at each reading.
    /// </summary>
    Vector3 world = new(3.5f * Size, 1, 3.5f * Size);

    public Vector3 Position => WorldOriginManager.LocalFromWorld(world);
    public Vector3 Velocity { get; private set; }

    public StreamingTests()
    {
        GameLoop.Begin();
        Storage.BakedFolder = Directory.CreateTempSubdirectory("world").FullName;
        var manifest = new ChunkStreamingManifest { chunkSize = Size, bakeId = Bake };
        for (int x = 2; x < 6; x++)
            for (int z = 2; z < 6; z++)
            {
                string address = $"island/chunks/{x}-{z}";
                // The manifest lists all sixteen chunks, even 4-4, which gets no file; left out
                // here, it would count as outside the world instead of missing.
                manifest.chunks.Add(new((int)(Size * (x + 0.5f)), (int)(Size * (z + 0.5f)), address));
                // one is missing, one comes from another bake, one is damaged
                if ((x, z) != (4, 4)) WriteChunk(address, (x, z) == (4, 3) ? Bake + 1 : Bake);
                if ((x, z) == (4, 2)) Damage(address);
            }
        References.SetWorldBakeRuntimeReferences(new() { chunkStreamingManifest = manifest });
        BakedWorld.RegisterContent();
        WorldTrackedTargetResolver.LocalWalker = this;
        var scene = new SceneObject("world");
        origin = scene.Add<WorldOriginManager>();
        streaming = scene.Add<WorldChunkStreamingManager>();
        scene.Add<WorldStartupCoordinator>(coordinator => coordinator.streamingManager = streaming);
        origin.InitializeOrigin(world);
    }

    public void Dispose()
    {
        // This must come before the next line: once BakedFolder is set back, the same call would
        // delete the usual folder.
        Directory.Delete(Storage.BakedFolder, recursive: true);
        Storage.BakedFolder = usualFolder;
        WorldTrackedTargetResolver.LocalWalker = null;
        References.ClearWorldBakeRuntimeReferences();
        GameLoop.Begin();
    }

    /// <summary>
    /// The collision square lies at height 0, in coordinates of the chunk's own corner. Both
    /// triangles are wound so that their normals point up, towards the rays of HasGround.
    /// </summary>
    static void WriteChunk(string address, uint bake)
    {
        string path = Path.Combine(Storage.BakedFolder, address);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        var square = new CollisionMesh([new(0, 0, 0), new(0, 0, Size), new(Size, 0, Size), new(Size, 0, 0)], [0, 1, 2, 0, 2, 3],
            [1, 2]);
        using var file = new BinaryWriter(File.Create(path));
        PackedFile.Write(file, packed => ChunkData.Write(packed, bake, Solids.Box(new(1), Surface.Asphalt), [], [], square));
    }

    static void Damage(string address)
    {
        string path = Path.Combine(Storage.BakedFolder, address);
        byte[] bytes = File.ReadAllBytes(path);
        // The first 8 bytes stay, so the file is found and begins as before; the damage shows in
        // what follows.
        bytes.AsSpan(8).Fill(0xFF);
        File.WriteAllBytes(path, bytes);
    }

    /// <summary>
    /// Plays 30 frames per second of game time, moving the walker before each step so that the step
    /// sees the new place. Run(2) is 60 frames and takes at least 60 ms of real time.
    /// </summary>
    void Run(float seconds)
    {
        for (int frame = 0; frame < seconds * 30; frame++)
        {
            world += Velocity / 30;
            GameLoop.Step(1f / 30);
            Thread.Sleep(1); // files are read on other threads
        }
    }

    /// <summary>
    /// Takes x and z in chunk widths, so 2.5 is the middle of chunk 2. The ray falls from height 5
    /// to -5 through the ground at 0, and its start is converted at each call, which keeps it right
    /// after an origin shift.
    /// </summary>
    bool HasGround(float x, float z) =>
        PhysicsWorld.Raycast(WorldOriginManager.LocalFromWorld(new(x * Size, 5, z * Size)), -Vector3.UnitY, 10, out _);

    [Fact]
    public void Chunks_load_around_the_player_and_unload_once_the_player_has_left()
    {
        Run(2);
        Assert.True(streaming.IsChunkLoadedWorld(world));
        Assert.True(HasGround(2.5f, 3.5f) && HasGround(3.5f, 4.9f));
        Assert.False(HasGround(5.5f, 3.5f));

        world.X = 5.5f * Size;
        Run(3);
        Assert.True(HasGround(5.5f, 3.5f) && HasGround(3.5f, 3.5f));
        Run(8);
        Assert.False(HasGround(3.5f, 3.5f));
        Assert.True(HasGround(5.5f, 2.5f));
    }

    [Fact]
    public void The_ground_stays_in_place_when_the_world_origin_shifts()
    {
        Run(2);
        Assert.Equal((3, 3), WorldOriginManager.CurrentCell);
        Velocity = new(0, 0, -120);
        // 45 frames of 4 m lead from z 896 to 716, which is 2.8 chunk widths. That is still some
        // 1147 m from the world's zero point, so the limit of 512 m below holds only for a shifted
        // origin.
        Run(1.5f);
        Assert.Equal((3, 2), WorldOriginManager.CurrentCell);
        Assert.True(HasGround(3.5f, 2.5f));
        Assert.True(Position.Length() < 2 * Size);
    }

    [Fact]
    public void An_unreadable_chunk_is_logged_once_and_the_others_load()
    {
        var lines = new List<string>();
        void Hear(LogLevel level, string line) => lines.Add(line);
        Log.Written += Hear;
        Run(3);
        Log.Written -= Hear;

        Assert.False(streaming.IsChunkLoadedWorld(new(4.5f * Size, 0, 4.5f * Size)));
        Assert.Single(lines, line => line.Contains("\"island/chunks/4-4\""));
        Assert.Single(lines, line => line.Contains("\"island/chunks/4-3\"") && line.Contains("another bake"));
        Assert.Single(lines, line => line.Contains("\"island/chunks/4-2\""));
        Assert.True(HasGround(2.5f, 2.5f));
    }

    [Fact]
    public void Several_unreadable_chunks_do_not_block_the_others()
    {
        Damage("island/chunks/3-4");
        // Chunks 4-3, 3-4 and 4-4 begin 25.6 m or a little more from here. If failed loads kept
        // their turn, the readable chunks behind them would not come.
        world = new(3.9f * Size, 1, 3.9f * Size); // now the damaged chunks are the nearest
        Run(3);
        Assert.True(HasGround(3.5f, 3.5f) && HasGround(2.5f, 2.5f) && HasGround(3.5f, 2.5f));
    }

    [Fact]
    public async Task An_arrival_completes_only_once_the_ground_has_loaded()
    {
        var coordinator = streaming.Get<WorldStartupCoordinator>()!;
        var arrival = coordinator.WarmupAtPositionAsync(new(2.5f * Size, 0, 2.5f * Size), -1);
        Assert.False(arrival.IsCompleted);
        Run(2);
        // Checked before the await, because no frame runs during it and an unfinished arrival
        // would hang the test.
        Assert.True(arrival.IsCompleted);
        Assert.True(await arrival && HasGround(2.5f, 2.5f));

        var nowhere = coordinator.WarmupAtPositionAsync(new(20 * Size, 0, 0), 0.1f);
        // These are 120 frames, so at least 0.12 s of real time, just beyond the limit of 0.1 s.
        Run(4); // each frame takes a thousandth of a second at least
        Assert.True(nowhere.IsCompleted);
        Assert.False(await nowhere);

        var unreadable = coordinator.WarmupAtPositionAsync(new(4.5f * Size, 0, 3.5f * Size), 60);
        Run(1);
        Assert.True(unreadable.IsCompleted); // there is no waiting for something that cannot come
        Assert.False(await unreadable);
    }

    [Fact]
    public void Arriving_near_a_chunk_border_also_loads_the_neighbouring_chunk()
    {
        float border = 3 * Size;
        streaming.maxConcurrentLoads = 1; // the walker's own chunk comes first
        // The goal lies 1 m inside chunk 2-5, beside 3-5. Going on frame by frame stops right when
        // the arrival completes; a longer run could load the neighbour afterwards and prove
        // nothing.
        var arrival = streaming.Get<WorldStartupCoordinator>()!.WarmupAtPositionAsync(new(border - 1, 0, 5.5f * Size), -1);
        while (!arrival.IsCompleted) Run(1f / 30);
        Assert.True(streaming.IsChunkLoadedWorld(new(border + 1, 0, 5.5f * Size)));
    }

    [Fact]
    public void A_clear_spot_is_found_beside_an_obstacle()
    {
        Run(2);
        var here = Position;
        var box = new SceneObject("box") { Layer = Layers.Prop };
        box.Transform.Position = here;
        box.Add<BoxCollider>(wall => wall.Size = new(2, 4, 2));
        Assert.False(GroundedPlacementUtility.IsAreaClear(here with { Y = 0.05f }, 1, 2));
        Assert.True(GroundedPlacementUtility.TryFindClearPositionNear(here, 1, 2, null, 10, out var clear, includeCenter: true));
        Assert.Equal(0.05f, clear.Y, 2);
        Assert.InRange(Vector2.Distance(new(clear.X, clear.Z), new(here.X, here.Z)), 1.9f, 3.1f);
        Assert.False(GroundedPlacementUtility.TryProjectToGround(here + new Vector3(0, 13, 0), 1, out _));
    }
}
