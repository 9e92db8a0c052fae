using Kestrava.Engine;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>How flows wait. A wait that takes too long is a result, never an error.</summary>
public sealed partial class NetworkConnectionManager
{
    const string AnyError = "An error occurred. Please try again.";

    static bool IsApplicationRunning => !GameLoop.IsQuitting;

    /// <summary>Looks at once, then in every frame, as long as anybody still wants to wait.</summary>
    public static async Task<bool> WaitUntilAsync(Func<bool> isDone, Func<bool> keepWaiting, int timeoutMs)
    {
        double deadline = Clock.SinceStart + timeoutMs / 1000.0; // the device's own clock may be set meanwhile
        while (keepWaiting() && !isDone())
        {
            if (Clock.SinceStart >= deadline) return false;
            await Task.Yield();
        }
        return isDone();
    }

    public static Task DelayAsync(int ms, CancellationToken cancellation = default) =>
        WaitUntilAsync(static () => false, () => !cancellation.IsCancellationRequested, ms);

    /// <summary>False when the task needs longer; it runs on.</summary>
    public static async Task<bool> WaitForTaskWithTimeoutAsync(Task task, int timeoutMs, string? timeoutMessage)
    {
        if (await WaitUntilAsync(() => task.IsCompleted, static () => true, timeoutMs))
        {
            await task; // its failure is the caller's
            return true;
        }
        if (!string.IsNullOrEmpty(timeoutMessage)) Warn(timeoutMessage);
        return false;
    }

    public static async Task<bool> WaitForAsyncOperationAsync(SceneLoad? load, Func<bool> keepWaiting, int timeoutMs, string? timeoutMessage)
    {
        if (load is null) return false;
        if (await WaitUntilAsync(() => load.IsDone, keepWaiting, timeoutMs)) return true;
        if (!string.IsNullOrEmpty(timeoutMessage)) Warn(timeoutMessage);
        return false;
    }

    /// <summary>Looks after a flow that nobody waits for: the player reads of its failure, and nothing escapes.</summary>
    void RunBackgroundTask(Task task, string context)
    {
        if (IsApplicationRunning) _ = Observe(task, context);
    }

    async Task Observe(Task task, string context)
    {
        try
        {
            await task;
        }
        catch (OperationCanceledException)
        {
            Warn($"{context} cancelled.");
            DiagnoseWarning($"background_task_cancelled | context={context}");
        }
        catch (Exception fault)
        {
            Fail($"{context} failed: {fault}");
            Say(AnyError);
        }
    }
}
