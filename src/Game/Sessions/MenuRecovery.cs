using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// Back to a working menu, whatever happened on the road; and from the menu back online, ever more patiently. The way back is never interrupted: whoever
/// asks for it again comes along. The attempts to come back online are, by everybody who knows better.
/// </summary>
/// <param name="endSession">leaves room and lobby, and forgets who was there</param>
public sealed class MenuRecovery(OnlineLine line, Action endSession, Action<string> say)
{
    public const string Pauses = "Offline. Retrying again in a few minutes.";

    const string MenuScene = "MainMenu";
    const int SceneLoadPatience = 30; // s
    const int PassiveMenuRetryBurstAttempts = 5;
    const int PassiveMenuRetryInitialDelay = 2, PassiveMenuRetryMaxDelay = 30, PassiveMenuRetryCooldown = 300; // s

    Task returning = Task.CompletedTask;
    CancellationTokenSource? trying;
    bool isWoken;

    public bool IsReturning => !returning.IsCompleted;
    public bool IsTrying => trying is not null;
    static bool IsMenuLoaded => SceneLoader.Active.Name == MenuScene;

    // ---- back to the menu

    /// <summary>Behind the loading screen. It ends when the menu is there.</summary>
    /// <param name="source">for the statistics</param>
    /// <param name="farewell">what is still to be done in the room, when there is one</param>
    public Task ReturnToMenuAsync(string source, Func<Task>? farewell = null)
    {
        if (IsReturning) return returning;
        StopTrying();
        if (!IsMenuLoaded) LoadingScreenSingleton.Instance?.Show();
        return returning = ReturnAsync(source, farewell ?? line.CloseChannelAsync);
    }

    async Task ReturnAsync(string source, Func<Task> farewell)
    {
        await Task.Yield(); // from now on everybody can see that he is on his way
        try
        {
            await farewell();
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"The farewell failed: {fault}");
        }
        endSession();
        AnalyticsContext.QueueMenuEnterSource(source);
        if (!await ShowMenuAsync()) say("Timed out returning to the menu.");
        if (line.IsTakenOver) line.EnterOfflineMode();
        else GetBackOnline();
    }

    /// <summary>False when it does not come.</summary>
    static async Task<bool> ShowMenuAsync()
    {
        GameState.IsInMenu = true;
        if (IsMenuLoaded)
        {
            LoadingScreenSingleton.Instance?.Hide();
            return true;
        }
        MainMenuStartupGate.BeginWait();
        var load = SceneLoader.Load(MenuScene);
        bool isThere = await Until.So(() => load.IsDone, SceneLoadPatience) && !load.HasFailed;
        if (isThere && !await Until.So(static () => MainMenuStartupGate.IsReady, SceneLoadPatience))
            Warn("Timed out waiting for MainMenu presentation readiness.");
        if (!isThere) LoadingScreenSingleton.Instance?.Hide();
        else if (NetworkConnectionManager.Instance?.IsChangingRooms != true) // else it would go in the middle of the way into the next room
            LoadingScreenSingleton.Instance?.Complete();
        return isThere;
    }

    // ---- back online

    /// <summary>Tries until it succeeds or somebody stops it.</summary>
    /// <param name="isDown">it has just failed, so there is a pause first</param>
    public void GetBackOnline(bool isDown = false)
    {
        StopTrying();
        if (line.HasServer && !line.IsTakenOver && !line.IsReady) _ = TryOnAsync(isDown, trying = new());
    }

    public void StopTrying()
    {
        trying?.Cancel();
        trying = null;
    }

    /// <summary>The next attempt comes at once.</summary>
    public void Wake() => isWoken = true;

    async Task TryOnAsync(bool isDown, CancellationTokenSource own)
    {
        try
        {
            if (!isDown && await TryAsync(own.Token)) return;
            line.EnterOfflineMode();
            for (int attempt = isDown ? 0 : 1; ; attempt++)
            {
                if (attempt == PassiveMenuRetryBurstAttempts)
                {
                    say(Pauses);
                    await PauseAsync(PassiveMenuRetryCooldown, own.Token);
                    attempt = 0;
                }
                await PauseAsync(Math.Min(PassiveMenuRetryInitialDelay << attempt, PassiveMenuRetryMaxDelay), own.Token);
                if (await TryAsync(own.Token)) return;
            }
        }
        finally
        {
            if (trying == own) trying = null;
        }
    }

    /// <summary>An attempt that failed leaves the notification channel closed, or it would try beside us.</summary>
    async Task<bool> TryAsync(CancellationToken stop)
    {
        bool isBack = await line.RestoreAsync(stop);
        stop.ThrowIfCancellationRequested();
        Diagnose($"menu_retry_attempt_done | result={isBack}");
        if (isBack) return true;
        await line.CloseChannelAsync();
        stop.ThrowIfCancellationRequested();
        return false;
    }

    async Task PauseAsync(int seconds, CancellationToken stop)
    {
        isWoken = false;
        await Until.So(() => isWoken, seconds, stop);
    }
}
