using System.Collections.Concurrent;

namespace Kestrava.Engine.Time;

/// <summary>
/// Continues awaited tasks on the main thread, once per frame. What is queued while they run waits for the next time, so completing a signal never resumes its
/// waiter inside the call.
/// </summary>
public sealed class MainThread : SynchronizationContext
{
    readonly ConcurrentQueue<(SendOrPostCallback Work, object? State)> waiting = new();

    internal static MainThread Queue { get; private set; } = new();

    public override void Post(SendOrPostCallback work, object? state) => waiting.Enqueue((work, state));
    public override SynchronizationContext CreateCopy() => this;

    /// <summary>Runs something on the main thread, in this frame or the next. It can be called from any thread.</summary>
    public static void Run(Action work) => Queue.Post(static work => ((Action)work!)(), work);

    /// <summary>Logs exceptions from tasks that nobody awaits, as soon as the garbage collector finds them. Call this once per program.</summary>
    public static void HearLostFaults() =>
        TaskScheduler.UnobservedTaskException += static (_, lost) => Run(() => Log.Fault(null, lost.Exception.GetBaseException()));

    /// <summary>Whatever is awaited from here on continues in this game's queue, whichever thread steps the game.</summary>
    internal static void Enter()
    {
        if (Current != Queue) SetSynchronizationContext(Queue);
    }

    internal void RunQueued()
    {
        for (int left = waiting.Count; left > 0 && waiting.TryDequeue(out var next); left--)
        {
            double since = FrameWatch.IsOn ? FrameWatch.Worked() : 0;
            try
            {
                next.Work(next.State);
            }
            catch (Exception fault)
            {
                Log.Fault(null, fault);
            }
            if (FrameWatch.IsOn && ((next.State as Delegate)?.Target ?? next.State)?.GetType() is { } waiter)
                FrameWatch.Add(waiter.GenericTypeArguments.LastOrDefault(waiter), since);
        }
    }

    internal static void Reset()
    {
        Queue = new();
        Enter();
    }
}

/// <summary>
/// Something that a task can wait for. Completing it never resumes the waiter inside the call, but when the main thread runs its queue again.
/// </summary>
public sealed class Signal() : TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);

/// <inheritdoc cref="Signal"/>
public sealed class Signal<T>() : TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
