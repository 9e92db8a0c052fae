using System.Collections.Concurrent;

namespace Kestrava.Engine.Time;

/// <summary>
/// Brings awaited tasks back to the main thread, once a frame. Only what was queued before the pump began runs, so completing a signal never
/// resumes its waiter inside the call.
/// </summary>
public sealed class MainThread : SynchronizationContext
{
    readonly ConcurrentQueue<(SendOrPostCallback Work, object? State)> waiting = new();

    internal static MainThread Queue { get; private set; } = new();

    public override void Post(SendOrPostCallback work, object? state) => waiting.Enqueue((work, state));
    public override SynchronizationContext CreateCopy() => this;

    /// <summary>Runs something in the pump of this frame or the next, from any thread.</summary>
    public static void Run(Action work) => Queue.Post(static work => ((Action)work!)(), work);

    /// <summary>
    /// Work that nobody awaits must not fail in silence: its fault is told as any other, once the garbage collector finds it. For the program, once.
    /// </summary>
    public static void HearLostFaults() =>
        TaskScheduler.UnobservedTaskException += static (_, lost) => Run(() => Log.Fault(null, lost.Exception.GetBaseException()));

    /// <summary>What is awaited from here on comes back to this game, whoever has called it.</summary>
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

/// <summary>What a task waits for. Completing it never resumes the waiter inside the call: that happens in the next pump.</summary>
public sealed class Signal() : TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);

/// <inheritdoc cref="Signal"/>
public sealed class Signal<T>() : TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
