using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World;

/// <summary>
/// Keeps the chunks of the baked world around the player in the scene. Files are read on worker threads; their content is added to the scene
/// in small steps, so that no frame takes long. All chunks are children of one root object at minus the origin.
/// </summary>
public sealed class WorldChunkStreamingManager : Component, IWorldShiftListener
{
    enum ChunkState { Unloaded, Loading, Loaded }

    sealed class RuntimeChunk(ChunkStreamingManifest.ChunkEntry entry)
    {
        public ChunkStreamingManifest.ChunkEntry Entry = entry;
        public ChunkState State;
        public double lastWantedTime;   // unscaled seconds
        public AssetHandle<ChunkData>? Handle;
        public SceneObject? Instance;
        public ChunkRuntimeBindings? Bindings;
        public bool isUnreadable;       // the last attempt failed
        public double triesAgainAt;     // unscaled seconds
    }

    readonly Dictionary<ChunkCoord, RuntimeChunk> _runtimeChunks = new(256);
    readonly Dictionary<ChunkCoord, ChunkStreamingManifest.ChunkEntry> _manifestChunks = new(256);
    readonly HashSet<string> namedFailures = [];
    readonly Predicate<ChunkCoord> isLoading;
    SceneObject? _streamRoot;
    ChunkStreamingManifest? _manifest;
    VehicleManager? followedVehicle;
    Vector3 _smoothedVelocity;
    Vector3? _startupWarmupTargetWorld;
    double _nextUpdateTime;              // unscaled seconds
    int _inFlightLoads, _inFlightInstantiates;

    /// <summary>The prototypes of everything that stands in the world in many copies.</summary>
    public InstancedPropLibrary? propLibrary;

    public float updateInterval = 0.05f;     // seconds
    public float unloadGraceSeconds = 10;
    public int maxConcurrentLoads = 4, maxConcurrentInstantiates = 1;
    public float velocitySmoothing = 0.12f;  // share of the new velocity in each tick
    public float instantiateIntegrationMs = 2; // per frame
    public bool verbose;

    /// <summary>A camera that has left the player, such as the drone's. The chunks around it are loaded too.</summary>
    public Transform? farCamera;
    public readonly WantedChunks wanted = new();

    public WorldChunkStreamingManager() => isLoading = chunk => _runtimeChunks.TryGetValue(chunk, out var known)
        && known.State != ChunkState.Unloaded;

    public bool IsReady => _manifest is { chunkSize: > 0 };
    float ChunkSize => MathF.Max(_manifest?.chunkSize ?? 1, 1);

    const float TriesAgainAfter = 5; // seconds; so that unreadable chunks do not hold up the others
    const float TidyEvery = 40; // seconds; at 120 km/h about 35 MB of unloaded chunks build up in that time

    // ---- queries

    /// <summary>Also true if no world is streamed.</summary>
    public bool IsChunkLoadedWorld(Vector3 worldPosition) =>
        !IsReady || _runtimeChunks.TryGetValue(WorldToChunk(worldPosition), out var chunk) && chunk.State == ChunkState.Loaded;

    /// <summary>Whether all ground near a position is loaded. Roads and bridges reach slightly into the next chunk, so near a border both are needed.</summary>
    public bool IsGroundWholeWorld(Vector3 worldPosition)
    {
        const float Reach = 8; // metres
        return IsChunkLoadedWorld(worldPosition)
            && IsThere(new(-Reach, 0, -Reach)) && IsThere(new(-Reach, 0, Reach)) && IsThere(new(Reach, 0, -Reach)) && IsThere(new(Reach, 0, Reach));

        bool IsThere(Vector3 beside) => worldPosition + beside is var place
            && (IsChunkLoadedWorld(place) || IsChunkUnreadableWorld(place) || !_manifestChunks.ContainsKey(WorldToChunk(place)));
    }

    /// <summary>True if the chunk's file cannot be read, so that waiting for its ground is pointless.</summary>
    public bool IsChunkUnreadableWorld(Vector3 worldPosition) =>
        _runtimeChunks.TryGetValue(WorldToChunk(worldPosition), out var chunk) && chunk.isUnreadable;

    public bool HasUnreadableChunks => _runtimeChunks.Values.Any(static chunk => chunk.isUnreadable);

    /// <summary>True when all chunks wanted for the player's position are in the scene.</summary>
    public bool IsSettled =>
        _inFlightLoads == 0 && wanted.Scores.Keys.All(chunk => !_manifestChunks.ContainsKey(chunk) || FindLoaded(chunk) != null);

    /// <summary>The drawable parts of a fully loaded chunk, otherwise null.</summary>
    public ChunkRuntimeBindings? FindLoaded(ChunkCoord coord) =>
        _runtimeChunks.TryGetValue(coord, out var chunk) && chunk.State == ChunkState.Loaded ? chunk.Bindings : null;

    public ChunkCoord WorldToChunk(Vector3 worldPosition) => ChunkCoord.At(worldPosition, ChunkSize);

    public Vector3 GetChunkCenterWorld(ChunkCoord chunk, float worldY) =>
        new(ChunkSize * (chunk.x + 0.5f), worldY, ChunkSize * (chunk.z + 0.5f));

    public void SetManifest(ChunkStreamingManifest? newManifest)
    {
        if (ReferenceEquals(newManifest, _manifest)) return;
        _manifest = newManifest;
        ReadManifest();
        _nextUpdateTime = 0;
    }

    public void ForceRefresh() => Tick();

    /// <summary>Loads the chunks around the player's destination instead of their current position, until <see cref="ClearStartupWarmup"/>.</summary>
    public void BeginStartupWarmupWorld(Vector3 worldPosition)
    {
        _startupWarmupTargetWorld = worldPosition;
        if (_runtimeChunks.TryGetValue(WorldToChunk(worldPosition), out var chunk))
            (chunk.isUnreadable, chunk.triesAgainAt) = (false, 0); // its file may have been repaired
        _smoothedVelocity = Vector3.Zero;
        _nextUpdateTime = 0;
    }

    public void ClearStartupWarmup()
    {
        if (_startupWarmupTargetWorld is null) return;
        _startupWarmupTargetWorld = null;
        _nextUpdateTime = 0;
    }

    public void OnWorldShifted(Vector3 delta)
    {
        if (_streamRoot != null) _streamRoot.Transform.Position -= delta;
    }

    // ---- lifecycle

    protected override void Enabled()
    {
        References.SetWorldChunkStreamingManager(this);
        _manifest ??= References.ChunkStreamingManifest;
        ReadManifest();
        WorldOriginManager.Subscribe(this);
        StartRoutine(TidyMemory());
    }

    protected override void Disabled()
    {
        if (References.WorldChunkStreamingManager == this) References.SetWorldChunkStreamingManager(null);
        WorldOriginManager.Unsubscribe(this);
        StopRoutines();
        foreach (var chunk in _runtimeChunks.Values)
        {
            LeaveShaderLevels(chunk.Instance);
            Assets.Release(chunk.Handle);
        }
        _runtimeChunks.Clear();
        if (_streamRoot != null) _streamRoot.Destroy();
        _inFlightLoads = _inFlightInstantiates = 0;
    }

    void ReadManifest()
    {
        WorldOriginManager.SetRuntimeCellSize(_manifest?.chunkSize ?? WorldOriginManager.DefaultCellSize);
        _manifestChunks.Clear();
        if (_manifest is null) return;
        foreach (var entry in _manifest.chunks) _manifestChunks[WorldToChunk(new(entry.chunkX, 0, entry.chunkZ))] = entry;
    }

    protected override void Frame()
    {
        if (!IsReady) return;
        if (References.CurrentVehicle.VehicleManager != followedVehicle)
        {
            followedVehicle = References.CurrentVehicle.VehicleManager;
            _smoothedVelocity = Vector3.Zero;
            _nextUpdateTime = 0;
        }
        if (Clock.UnscaledTime < _nextUpdateTime) return;
        _nextUpdateTime = Clock.UnscaledTime + MathF.Max(updateInterval, 0.02f);
        Tick();
    }

    /// <summary>
    /// Collects the memory of unloaded chunks in the background. If it were left until memory runs short, a full collection would stop all threads for long.
    /// Even a background collection pauses them when it starts, so it starts at the end of a frame, during the wait for the screen.
    /// </summary>
    static IEnumerator<Wait> TidyMemory()
    {
        while (true)
        {
            yield return Wait.RealSeconds(TidyEvery);
            yield return Wait.EndOfFrame;
            _ = Worker.Run(static () => GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: false));
        }
    }

    // ---- choosing what to load and unload

    void Tick()
    {
        if (!IsReady || !TryFindTarget(out var target, out var velocity)) return;
        _smoothedVelocity += (velocity - _smoothedVelocity) * Math.Clamp(velocitySmoothing, 0, 1);
        wanted.Find(target, _smoothedVelocity, ChunkSize, farCamera is { IsThere: true } ? WorldOriginManager.WorldFromLocal(farCamera.Position) : null);
        wanted.Trim(isLoading);
        foreach (var chunk in wanted.Scores.Keys)
        {
            if (!_manifestChunks.TryGetValue(chunk, out var entry)) continue;
            if (!_runtimeChunks.TryGetValue(chunk, out var known)) _runtimeChunks[chunk] = known = new(entry);
            known.lastWantedTime = Clock.UnscaledTime;
        }
        StartLoads(target);
        ReleaseStale();
    }

    bool TryFindTarget(out Vector3 position, out Vector3 velocity)
    {
        velocity = default;
        position = _startupWarmupTargetWorld ?? default;
        if (_startupWarmupTargetWorld is not null) return true;
        if (!WorldTrackedTargetResolver.TryGetLocalGameplayTarget(out var tracked)) return false;
        (position, velocity) = (tracked.WorldPosition, tracked.Velocity);
        return true;
    }

    void StartLoads(Vector3 target)
    {
        foreach (var chunk in wanted.InLoadingOrder(target, _smoothedVelocity, ChunkSize))
        {
            if (_inFlightLoads >= Math.Max(maxConcurrentLoads, 1)) return;
            if (_runtimeChunks.TryGetValue(chunk, out var known) && known.State == ChunkState.Unloaded && Clock.UnscaledTime >= known.triesAgainAt)
                StartRoutine(Load(chunk, known));
        }
    }

    void ReleaseStale()
    {
        foreach (var (coord, chunk) in _runtimeChunks)
        {
            if (chunk.State != ChunkState.Loaded || wanted.IsSafe(coord) || wanted.Scores.ContainsKey(coord)) continue;
            if (Clock.UnscaledTime - chunk.lastWantedTime < unloadGraceSeconds) continue;
            Unload(chunk);
            if (verbose) GameLog.Info($"[WorldChunkStreaming] Unloaded chunk {chunk.Entry.address}");
        }
    }

    // ---- one chunk

    /// <summary>Milliseconds per frame for adding chunks to the scene: more when frames take long anyway.</summary>
    float IntegrationMs => MathF.Max(instantiateIntegrationMs, Clock.UnscaledFrameTime * 100);

    IEnumerator<Wait> Load(ChunkCoord coord, RuntimeChunk chunk)
    {
        chunk.State = ChunkState.Loading;
        _inFlightLoads++;
        chunk.Handle = Assets.Load<ChunkData>(chunk.Entry.address);
        while (!chunk.Handle.IsDone) yield return Wait.NextFrame;
        if (chunk.Handle.Result is not { Fault: null } data)
        {
            _inFlightLoads--;
            NameOnce(chunk);
            GiveUp(chunk);
            yield break;
        }
        while (_inFlightInstantiates >= Math.Max(maxConcurrentInstantiates, 1)) yield return Wait.NextFrame;

        _inFlightInstantiates++;
        var instance = chunk.Instance = new SceneObject($"chunk {coord.x} {coord.z}", StreamRoot);
        instance.Transform.LocalPosition = new(coord.x * ChunkSize, 0, coord.z * ChunkSize);
        var bindings = chunk.Bindings = instance.Add<ChunkRuntimeBindings>();
        double begin = Clock.SinceStart;
        bool isWhole = false;
        try
        {
            foreach (var add in ChunkAssembly.Pieces(data, propLibrary))
            {
                add(bindings);
                if ((Clock.SinceStart - begin) * 1000 < IntegrationMs) continue;
                yield return Wait.NextFrame;
                begin = Clock.SinceStart;
            }
            isWhole = true;
        }
        finally
        {
            _inFlightInstantiates--;
            _inFlightLoads--;
            if (!isWhole && IsActiveAndEnabled) GiveUp(chunk); // assembling it failed: unload it, and go on with the others
        }
        var ground = instance.Get<MeshRenderer>();
        TerrainShaderQuality.RegisterChunk(instance, ground != null ? [ground] : null);
        ShaderDowngradeRuntime.Register(instance, ground != null ? [ground] : null);
        (chunk.State, chunk.isUnreadable) = (ChunkState.Loaded, false);
        if (verbose) GameLog.Info($"[WorldChunkStreaming] Loaded chunk {chunk.Entry.address}");
    }

    void GiveUp(RuntimeChunk chunk)
    {
        (chunk.isUnreadable, chunk.triesAgainAt) = (true, Clock.UnscaledTime + TriesAgainAfter);
        Unload(chunk);
    }

    /// <summary>Loading is retried while the chunk is wanted, but the failure is logged only once.</summary>
    void NameOnce(RuntimeChunk chunk)
    {
        string address = chunk.Entry.address;
        if (!namedFailures.Add(address)) return;
        GameLog.Warn($"[WorldChunkStreaming] Failed to load chunk asset {address}");
        if (chunk.Handle?.Result?.Fault is { } fault) Log.Error($"\"{address}\" cannot be read, so its place stays empty: {fault}");
    }

    static void LeaveShaderLevels(SceneObject? chunk)
    {
        ShaderDowngradeRuntime.Unregister(chunk);
        TerrainShaderQuality.UnregisterChunk(chunk);
    }

    void Unload(RuntimeChunk chunk)
    {
        if (chunk.Instance != null)
        {
            LeaveShaderLevels(chunk.Instance);
            chunk.Instance.Destroy();
        }
        (chunk.Instance, chunk.Bindings) = (null, null);
        Assets.Release(chunk.Handle);
        chunk.Handle = null;
        chunk.State = ChunkState.Unloaded;
    }

    SceneObject StreamRoot
    {
        get
        {
            if (_streamRoot != null) return _streamRoot;
            _streamRoot = new("__StreamedWorldChunks__", Object);
            _streamRoot.Transform.Position = -WorldOriginManager.OriginWorld;
            return _streamRoot;
        }
    }
}
