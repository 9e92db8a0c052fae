using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World;

/// <summary>
/// Keeps the squares of the baked world around the player in the scene. Files are read on worker threads; what they hold joins the scene
/// piece by piece, so that no frame has much to do. All chunks stand under one root that lies at minus the origin.
/// </summary>
public sealed class WorldChunkStreamingManager : Component, IWorldShiftListener
{
    const int MostTriangles = 135_000; // that are solid round the player at one time

    enum ChunkState { Unloaded, Loading, Loaded }

    sealed class RuntimeChunk(ChunkStreamingManifest.ChunkEntry entry)
    {
        public ChunkStreamingManifest.ChunkEntry Entry = entry;
        public ChunkState State;
        public double LastWantedTime;   // unscaled seconds
        public AssetHandle<ChunkData>? Handle;
        public SceneObject? Instance;
        public ChunkRuntimeBindings? Bindings;
    }

    readonly Dictionary<ChunkCoord, RuntimeChunk> runtimeChunks = new(256);
    readonly Dictionary<ChunkCoord, ChunkStreamingManifest.ChunkEntry> manifestChunks = new(256);
    readonly HashSet<string> namedFailures = [];
    readonly Predicate<ChunkCoord> isLoading;
    SceneObject? streamRoot;
    ChunkStreamingManifest? manifest;
    VehicleManager? followedVehicle;
    Vector3 smoothedVelocity;
    Vector3? warmupTarget;
    double nextUpdateTime;              // unscaled seconds
    int inFlightLoads, inFlightInstantiates;

    /// <summary>The things that stand in many copies.</summary>
    public InstancedPropLibrary? propLibrary;

    public float updateInterval = 0.05f;     // seconds
    public float unloadGraceSeconds = 10;
    public int maxConcurrentLoads = 4, maxConcurrentInstantiates = 1;
    public float velocitySmoothing = 0.12f;  // share of the new velocity in each tick
    public float instantiateIntegrationMs = 2; // in any one frame
    public bool verbose;
    public readonly WantedChunks wanted = new();

    public WorldChunkStreamingManager() => isLoading = chunk => runtimeChunks.TryGetValue(chunk, out var known)
        && known.State != ChunkState.Unloaded;

    public bool IsReady => manifest is { chunkSize: > 0 };
    float ChunkSize => MathF.Max(manifest?.chunkSize ?? 1, 1);

    // ---- what others ask

    /// <summary>Also true where nothing is streamed.</summary>
    public bool IsChunkLoadedWorld(Vector3 worldPosition) =>
        !IsReady || runtimeChunks.TryGetValue(WorldToChunk(worldPosition), out var chunk) && chunk.State == ChunkState.Loaded;

    /// <summary>Everything that the player's place asks for stands in the scene.</summary>
    public bool IsSettled =>
        inFlightLoads == 0 && wanted.Scores.Keys.All(chunk => !manifestChunks.ContainsKey(chunk) || FindLoaded(chunk) != null);

    /// <summary>What is drawn of a chunk that stands whole in the scene; otherwise null.</summary>
    public ChunkRuntimeBindings? FindLoaded(ChunkCoord coord) =>
        runtimeChunks.TryGetValue(coord, out var chunk) && chunk.State == ChunkState.Loaded ? chunk.Bindings : null;

    public ChunkCoord WorldToChunk(Vector3 worldPosition) => ChunkCoord.At(worldPosition, ChunkSize);

    public Vector3 GetChunkCenterWorld(ChunkCoord chunk, float worldY) =>
        new(ChunkSize * (chunk.x + 0.5f), worldY, ChunkSize * (chunk.z + 0.5f));

    public void SetManifest(ChunkStreamingManifest? newManifest)
    {
        if (ReferenceEquals(newManifest, manifest)) return;
        manifest = newManifest;
        ReadManifest();
        nextUpdateTime = 0;
    }

    public void ForceRefresh() => Tick();

    /// <summary>Loads the surroundings of a place where the player will arrive, until <see cref="ClearStartupWarmup"/>.</summary>
    public void BeginStartupWarmupWorld(Vector3 worldPosition)
    {
        warmupTarget = worldPosition;
        smoothedVelocity = Vector3.Zero;
        nextUpdateTime = 0;
    }

    public void ClearStartupWarmup()
    {
        if (warmupTarget is null) return;
        warmupTarget = null;
        nextUpdateTime = 0;
    }

    public void OnWorldShifted(Vector3 delta)
    {
        if (streamRoot != null) streamRoot.Transform.Position -= delta;
    }

    // ---- life

    protected override void Created() => PhysicsWorld.Reserve(MostTriangles);

    protected override void Enabled()
    {
        References.SetWorldChunkStreamingManager(this);
        manifest ??= References.ChunkStreamingManifest;
        ReadManifest();
        WorldOriginManager.Subscribe(this);
    }

    protected override void Disabled()
    {
        if (References.WorldChunkStreamingManager == this) References.SetWorldChunkStreamingManager(null);
        WorldOriginManager.Unsubscribe(this);
        StopRoutines();
        foreach (var chunk in runtimeChunks.Values) Assets.Release(chunk.Handle);
        runtimeChunks.Clear();
        if (streamRoot != null) streamRoot.Destroy();
        inFlightLoads = inFlightInstantiates = 0;
    }

    void ReadManifest()
    {
        WorldOriginManager.SetRuntimeCellSize(manifest?.chunkSize ?? WorldOriginManager.DefaultCellSize);
        manifestChunks.Clear();
        if (manifest is null) return;
        foreach (var entry in manifest.chunks) manifestChunks[WorldToChunk(new(entry.chunkX, 0, entry.chunkZ))] = entry;
    }

    protected override void Frame()
    {
        if (!IsReady) return;
        if (References.CurrentVehicle.VehicleManager != followedVehicle)
        {
            followedVehicle = References.CurrentVehicle.VehicleManager;
            smoothedVelocity = Vector3.Zero;
            nextUpdateTime = 0;
        }
        if (Clock.UnscaledTime < nextUpdateTime) return;
        nextUpdateTime = Clock.UnscaledTime + MathF.Max(updateInterval, 0.02f);
        Tick();
    }

    // ---- what is wanted, and what goes

    void Tick()
    {
        if (!IsReady || !TryFindTarget(out var target, out var velocity)) return;
        smoothedVelocity += (velocity - smoothedVelocity) * Math.Clamp(velocitySmoothing, 0, 1);
        wanted.Find(target, smoothedVelocity, ChunkSize);
        wanted.Trim(isLoading);
        foreach (var chunk in wanted.Scores.Keys)
        {
            if (!manifestChunks.TryGetValue(chunk, out var entry)) continue;
            if (!runtimeChunks.TryGetValue(chunk, out var known)) runtimeChunks[chunk] = known = new(entry);
            known.LastWantedTime = Clock.UnscaledTime;
        }
        StartLoads(target);
        ReleaseStale();
    }

    bool TryFindTarget(out Vector3 position, out Vector3 velocity)
    {
        velocity = default;
        position = warmupTarget ?? default;
        if (warmupTarget is not null) return true;
        if (!WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var tracked)) return false;
        (position, velocity) = (tracked.WorldPosition, tracked.Velocity);
        return true;
    }

    void StartLoads(Vector3 target)
    {
        foreach (var chunk in wanted.InLoadingOrder(target, smoothedVelocity, ChunkSize))
        {
            if (inFlightLoads >= Math.Max(maxConcurrentLoads, 1)) return;
            if (runtimeChunks.TryGetValue(chunk, out var known) && known.State == ChunkState.Unloaded) StartRoutine(Load(chunk, known));
        }
    }

    void ReleaseStale()
    {
        foreach (var (coord, chunk) in runtimeChunks)
        {
            if (chunk.State != ChunkState.Loaded || wanted.IsSafe(coord) || wanted.Scores.ContainsKey(coord)) continue;
            if (Clock.UnscaledTime - chunk.LastWantedTime < unloadGraceSeconds) continue;
            Unload(chunk);
            if (verbose) GameLog.Info($"[WorldChunkStreaming] Unloaded chunk {chunk.Entry.address}");
        }
    }

    // ---- one chunk

    /// <summary>On a machine that takes long for its frames anyway, more may be done in each.</summary>
    float IntegrationMs => MathF.Max(instantiateIntegrationMs, Clock.UnscaledFrameTime * 100);

    IEnumerator<Wait> Load(ChunkCoord coord, RuntimeChunk chunk)
    {
        chunk.State = ChunkState.Loading;
        inFlightLoads++;
        chunk.Handle = Assets.Load<ChunkData>(chunk.Entry.address);
        while (!chunk.Handle.IsDone) yield return Wait.NextFrame;
        if (chunk.Handle.Result is not { Fault: null } data)
        {
            inFlightLoads--;
            NameOnce(chunk);
            Unload(chunk);
            yield break;
        }
        while (inFlightInstantiates >= Math.Max(maxConcurrentInstantiates, 1)) yield return Wait.NextFrame;

        inFlightInstantiates++;
        var instance = chunk.Instance = new SceneObject($"chunk {coord.x} {coord.z}", StreamRoot);
        instance.Transform.LocalPosition = new(coord.x * ChunkSize, 0, coord.z * ChunkSize);
        var bindings = chunk.Bindings = instance.Add<ChunkRuntimeBindings>();
        double begin = Clock.SinceStart;
        foreach (var add in ChunkAssembly.Pieces(data, propLibrary))
        {
            add(bindings);
            if ((Clock.SinceStart - begin) * 1000 < IntegrationMs) continue;
            yield return Wait.NextFrame;
            begin = Clock.SinceStart;
        }
        inFlightInstantiates--;
        inFlightLoads--;
        chunk.State = ChunkState.Loaded;
        if (verbose) GameLog.Info($"[WorldChunkStreaming] Loaded chunk {chunk.Entry.address}");
    }

    /// <summary>It is tried again and again while it is wanted, but one line is enough.</summary>
    void NameOnce(RuntimeChunk chunk)
    {
        string address = chunk.Entry.address;
        if (!namedFailures.Add(address)) return;
        GameLog.Warn($"[WorldChunkStreaming] Failed to load chunk asset {address}");
        if (chunk.Handle?.Result?.Fault is { } fault) Log.Error($"\"{address}\" cannot be read, so its place stays empty: {fault}");
    }

    void Unload(RuntimeChunk chunk)
    {
        if (chunk.Instance != null) StartRoutine(Clear(chunk.Instance));
        chunk.Instance = null;
        Assets.Release(chunk.Handle);
        chunk.Handle = null;
        chunk.State = ChunkState.Unloaded;
    }

    /// <summary>Takes the ground away part by part; all at once it would cost a hitch.</summary>
    IEnumerator<Wait> Clear(SceneObject instance)
    {
        foreach (var component in instance.AllComponents.ToArray())
        {
            component.Destroy();
            if (component is MeshCollider) yield return Wait.NextFrame;
        }
        instance.Destroy();
    }

    SceneObject StreamRoot
    {
        get
        {
            if (streamRoot != null) return streamRoot;
            streamRoot = new("__StreamedWorldChunks__", Object);
            streamRoot.Transform.Position = -WorldOriginManager.OriginWorld;
            return streamRoot;
        }
    }
}
