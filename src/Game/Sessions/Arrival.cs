using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>Loads the world behind the loading screen and puts the player on the road in their car.</summary>
static class Arrival
{
    const float LoadingProgressLayoutReady = 0.75f, LoadingProgressSpawnerReady = 0.9f;
    const double Patience = 15; // s, for the objects that the scenes create
    const string DamagedIsland = "The island's files are damaged or out of date.";

    /// <summary>Null when the player has arrived on the road, else the message to show in the menu.</summary>
    public static async Task<string?> ArriveAsync(SessionRunner session, string[] scenes, CancellationToken stop)
    {
        References.ClearWorldBakeRuntimeReferences(); // the next world registers its own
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
        return !isSentBack ? null : ground != null && ground.HasUnreadableChunks ? DamagedIsland : "The drive could not start. Please try again.";
    }
}
