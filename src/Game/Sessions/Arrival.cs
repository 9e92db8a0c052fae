using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>From the seat in a room to the player in his car, behind the loading screen.</summary>
static class Arrival
{
    const float LoadingProgressLayoutReady = 0.75f, LoadingProgressSpawnerReady = 0.9f;
    const double Patience = 15; // s, for what the scenes bring
    const string DamagedIsland = "The island's files are damaged or out of date.";

    /// <summary>Null when he stands on the road; else what he reads in the menu.</summary>
    public static async Task<string?> ArriveAsync(SessionRunner session, string[] scenes, CancellationToken stop)
    {
        References.ClearWorldBakeRuntimeReferences(); // the next world brings its own
        if (!await session.LoadAsync(scenes)) return DamagedIsland;

        if (!await Until.So(static () => MapRegistry.ActiveLayout != null, Patience, stop)) return "Timed out waiting for map layout data.";
        LoadingScreenSingleton.Instance?.SetProgress(LoadingProgressLayoutReady);
        if (!await Until.So(static () => GameSpawner.Instance != null, Patience, stop)) return "Timed out waiting for gameplay spawner setup.";
        LoadingScreenSingleton.Instance?.SetProgress(LoadingProgressSpawnerReady);

        bool isSentBack = false;
        void GoBack(string reason) => isSentBack = true;
        GameSpawner.AbortedToMenu += GoBack;
        try
        {
            await GameSpawner.Instance!.SpawnLocalPlayerIfNeeded();
        }
        finally
        {
            GameSpawner.AbortedToMenu -= GoBack;
        }
        Diagnose($"local_spawn_done | sent_back={isSentBack}");
        var ground = References.WorldChunkStreamingManager;
        return !isSentBack ? null : ground != null && ground.HasUnreadableChunks ? DamagedIsland : "The drive could not begin. Please try again.";
    }
}
