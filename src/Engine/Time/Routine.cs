using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Time;

/// <summary>
/// Something that happens over several frames, written as an iterator and owned by a component. It runs up to its first wait inside the start call, then at
/// most one step per frame. Disabling only the component does not stop it; deactivating or destroying the object does, and its <c>finally</c> blocks run.
/// </summary>
public sealed class Routine
{
    static readonly List<Routine> running = [];

    readonly Component owner;
    readonly IEnumerator<Wait> steps;
    Wait wait;
    long earliestFrame;
    double dueTime;
    bool isMoving;

    public bool IsDone { get; private set; }

    Routine(Component owner, IEnumerator<Wait> steps) => (this.owner, this.steps) = (owner, steps);

    internal static Routine? Start(Component owner, IEnumerator<Wait> steps)
    {
        if (owner.IsGone || !owner.Object.IsActive)
        {
            Log.Warn($"{owner.GetType().Name} on \"{owner.Object.Path}\" cannot start a routine while its object is inactive");
            steps.Dispose();
            return null;
        }
        var routine = new Routine(owner, steps);
        (owner.Routines ??= []).Add(routine);
        routine.Advance();
        if (!routine.IsDone) running.Add(routine);
        return routine;
    }

    /// <summary>Ends the routine now. A routine that stops itself still runs up to its next wait.</summary>
    public void Stop()
    {
        if (IsDone) return;
        IsDone = true;
        if (!isMoving) Close();
    }

    internal static void StopAll(List<Routine>? routines)
    {
        if (routines is null) return;
        foreach (var routine in routines.ToArray()) routine.Stop();
    }

    /// <summary>Called once per frame, after the Frame hooks.</summary>
    internal static void AdvanceAll() => Advance(endOfFrame: false);
    internal static void AdvanceEndOfFrame() => Advance(endOfFrame: true);

    static void Advance(bool endOfFrame)
    {
        int count = running.Count, kept = 0;
        for (int i = 0; i < count; i++)
        {
            var routine = running[i];
            if (!routine.IsDone && routine.wait.For == Wait.Kind.EndOfFrame == endOfFrame && routine.IsDue()) routine.Advance();
            if (!routine.IsDone) running[kept++] = routine;
        }
        running.RemoveRange(kept, count - kept);
    }

    bool IsDue() => Clock.Frame >= earliestFrame && wait.For switch
    {
        Wait.Kind.Seconds => Clock.Time >= dueTime,
        Wait.Kind.RealSeconds => Clock.UnscaledTime >= dueTime,
        Wait.Kind.Until => IsSo((Func<bool>)wait.Subject!),
        Wait.Kind.Routine => wait.Subject is not Routine { IsDone: false },
        _ => true,
    };

    /// <summary>An exception in the condition ends the routine, like one in a step.</summary>
    bool IsSo(Func<bool> condition)
    {
        try
        {
            return condition();
        }
        catch (Exception fault)
        {
            Log.Fault(owner, fault);
            Stop();
            return false;
        }
    }

    void Advance()
    {
        bool goesOn = false;
        double since = FrameWatch.IsOn ? FrameWatch.Worked() : 0;
        isMoving = true;
        try
        {
            goesOn = steps.MoveNext();
        }
        catch (Exception fault)
        {
            Log.Fault(owner, fault);
        }
        isMoving = false;
        if (FrameWatch.IsOn) FrameWatch.Add(steps.GetType(), since);
        if (!goesOn || IsDone)
        {
            IsDone = true;
            Close();
            return;
        }
        wait = steps.Current;
        earliestFrame = wait.For == Wait.Kind.EndOfFrame ? Clock.Frame + (GameLoop.IsEndOfFrame ? 1 : 0) : Clock.Frame + 1;
        dueTime = wait.Length + (wait.For == Wait.Kind.RealSeconds ? Clock.UnscaledTime : Clock.Time);
    }

    void Close()
    {
        owner.Routines?.Remove(this);
        try
        {
            steps.Dispose();
        }
        catch (Exception fault)
        {
            Log.Fault(owner, fault);
        }
    }

    internal static void Reset() => running.Clear();
}
