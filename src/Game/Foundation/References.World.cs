/*
 * Holds what belongs to the loaded world and passes parts of it on to the systems that depend on
 * it. A world's baked references arrive together through SetWorldBakeRuntimeReferences, which also
 * sets the cell size of the floating origin, resets the shader downgrade cache and announces a new
 * navigation network. Passing null puts back the values of a world without a bake.
 */
using Kestrava.Game.Navigation;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World;

namespace Kestrava.Game.Foundation;

// the world that is loaded
public static partial class References
{
    public static ChunkStreamingManifest? ChunkStreamingManifest { get; private set; }
    public static NavNetwork? NavNetwork { get; private set; }
    public static ShaderDowngradeConfig? ShaderDowngradeConfig { get; private set; }
    public static WorldChunkStreamingManager? WorldChunkStreamingManager { get; private set; }
    public static WorldStartupCoordinator? WorldStartupCoordinator { get; set; }

    public static bool HasWaterLevel { get; private set; }
    /// <summary>
    /// Reads 0 when there is no water level, which is also a possible height, so check
    /// HasWaterLevel first.
    /// </summary>
    public static float WaterLevelY { get; private set; }

    /// <summary>Without a baked world, the floating origin does not move.</summary>
    public static bool HasBakedWorld => ChunkStreamingManifest is { chunkSize: > 0 };

    /// <summary>Raised with the new network, or with null when a world without one is loaded.</summary>
    public static event Action<NavNetwork?>? OnNavNetworkChanged;

    public static void SetWorldBakeRuntimeReferences(WorldBakeRuntimeReferences? references)
    {
        SetChunkStreamingManifest(references?.chunkStreamingManifest);
        SetShaderDowngradeConfig(references?.shaderDowngradeConfig);
        HasWaterLevel = references?.hasWaterLevel ?? false;
        WaterLevelY = references?.waterLevelY ?? 0;
        // The network comes last, so that handlers of the event find the manifest, shader config
        // and water level of the new world in place. If the network is the same object, the event
        // is skipped, but the other values have been updated.
        if (ReferenceEquals(NavNetwork, references?.navNetwork)) return;
        NavNetwork = references?.navNetwork;
        OnNavNetworkChanged?.Invoke(NavNetwork);
    }

    public static void ClearWorldBakeRuntimeReferences()
    {
        SetWorldBakeRuntimeReferences(null);
        // The coordinator and the streaming manager are not part of the baked references, so the
        // call above leaves them as they are.
        WorldStartupCoordinator = null;
        SetWorldChunkStreamingManager(null);
    }

    public static void SetChunkStreamingManifest(ChunkStreamingManifest? manifest)
    {
        ChunkStreamingManifest = manifest;
        // Keeps the origin's cells as large as the world's chunks; without a manifest, the default
        // size returns.
        WorldOriginManager.SetRuntimeCellSize(manifest?.chunkSize ?? WorldOriginManager.DefaultCellSize);
    }

    public static void SetShaderDowngradeConfig(ShaderDowngradeConfig? config)
    {
        // Setting the same config again keeps the cache.
        if (ReferenceEquals(ShaderDowngradeConfig, config)) return;
        ShaderDowngradeConfig = config;
        ShaderDowngradeRuntime.ResetCache(config);
    }

    public static void SetWorldChunkStreamingManager(WorldChunkStreamingManager? manager) => WorldChunkStreamingManager = manager;
}
