using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

/// <summary>Loads the ground at the player's destination before they arrive, so that they do not fall through.</summary>
public sealed class WorldStartupCoordinator : Component
{
    public WorldChunkStreamingManager? streamingManager;
    public float defaultWarmupTimeoutSeconds = 10;

    int latestWarmup;

    /// <summary>Returns true once the ground can be stood on, or if there is nothing to wait for.</summary>
    /// <param name="timeout">seconds; 0 or less uses the default</param>
    public async Task<bool> WarmupAtPositionAsync(Vector3 worldPosition, float timeout)
    {
        var manager = streamingManager;
        if (manager == null) return true;
        if (!manager.IsReady && References.ChunkStreamingManifest is { } manifest) manager.SetManifest(manifest);
        if (!manager.IsReady)
        {
            GameLog.Warn("[WorldStartupCoordinator] No chunk manifest available - skipping warmup.");
            return true;
        }
        int own = ++latestWarmup;
        manager.BeginStartupWarmupWorld(worldPosition);
        try
        {
            manager.ForceRefresh();
            bool isKnown = await Until.So(() => manager.IsGroundWholeWorld(worldPosition) || manager.IsChunkUnreadableWorld(worldPosition),
                MathF.Max(timeout > 0 ? timeout : defaultWarmupTimeoutSeconds, 0.1f), Lifetime);
            if (!isKnown) GameLog.Warn("[WorldStartupCoordinator] Chunk warmup timed out.");
            if (!manager.IsChunkLoadedWorld(worldPosition)) return false;
            await Task.Yield(); // the new ground is solid from the next frame on
            Lifetime.ThrowIfCancellationRequested();
            return true;
        }
        finally
        {
            if (own == latestWarmup && manager != null) manager.ClearStartupWarmup(); // a newer warmup keeps its own target
        }
    }
}
