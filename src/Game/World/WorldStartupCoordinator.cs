using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.World;

/// <summary>Loads the ground under a place before the player arrives there, or he would fall through.</summary>
public sealed class WorldStartupCoordinator : Component
{
    public WorldChunkStreamingManager? streamingManager;
    public float defaultWarmupTimeoutSeconds = 10;

    int latestWarmup;

    /// <summary>True once one can stand there, or when there is nothing to wait for.</summary>
    /// <param name="timeout">seconds; 0 or less takes the usual time</param>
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
            double deadline = Clock.UnscaledTime + MathF.Max(timeout > 0 ? timeout : defaultWarmupTimeoutSeconds, 0.1f);
            while (!manager.IsChunkLoadedWorld(worldPosition))
            {
                if (manager.IsChunkUnreadableWorld(worldPosition)) return false;
                if (Clock.UnscaledTime >= deadline)
                {
                    GameLog.Warn("[WorldStartupCoordinator] Chunk warmup timed out.");
                    return false;
                }
                await NextFrame();
            }
            await NextFrame();
            return true;
        }
        finally
        {
            if (own == latestWarmup && manager != null) manager.ClearStartupWarmup(); // a newer journey keeps its own target
        }
    }

    async Task NextFrame()
    {
        await Task.Yield(); // the main thread takes up in the next frame what is queued now
        Lifetime.ThrowIfCancellationRequested();
    }
}
