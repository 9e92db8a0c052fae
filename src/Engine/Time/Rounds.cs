namespace Kestrava.Engine.Time;

/// <summary>
/// Work that runs one round at a time. A request made during a round leads to another one, because the current round may have missed what the request is about.
/// </summary>
public sealed class Rounds
{
    Task running = Task.CompletedTask;

    public bool IsRunning => !running.IsCompleted;

    /// <summary>Another round follows, so the current one may end early.</summary>
    public bool IsAskedAgain { get; private set; }

    /// <summary>The first round begins when the main thread next continues its tasks, so requests made until then share it.</summary>
    /// <returns>a task that completes after the last round</returns>
    public Task Ask(Func<Task> round)
    {
        IsAskedAgain = true;
        return IsRunning ? running : running = RunAsync(round);
    }

    async Task RunAsync(Func<Task> round)
    {
        await Task.Yield();
        while (IsAskedAgain)
        {
            IsAskedAgain = false;
            try
            {
                await round();
            }
            catch (Exception fault)
            {
                Log.Fault(null, fault);
            }
        }
    }
}
