using System.Diagnostics;
using System.Runtime;

namespace Kestrava.Engine.Time;

/// <summary>Reports each frame that took noticeably long, and what it spent its time on.</summary>
public static class FrameWatch
{
    const int Named = 4; // most entries in a line
    const double WorthNaming = 0.5; // ms

    static readonly List<(string Phase, double Time)> phases = [];
    static readonly Dictionary<Type, double> workers = []; // components, routines and tasks
    static double began, last;
    static TimeSpan compiledBefore, collectedBefore;

    /// <summary>Frames that take at least so many milliseconds are reported; 0 for none.</summary>
    public static double Limit { get; set; }

    /// <summary>Milliseconds that this thread has worked. Measurements on a busy machine set one that leaves out waiting.</summary>
    public static Func<double> Worked { get; set; } = static () => Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;

    public static event Action<double, string>? Felt;

    internal static bool IsOn => Limit > 0;

    internal static void Begin()
    {
        if (!IsOn) return;
        phases.Clear();
        workers.Clear();
        compiledBefore = JitInfo.GetCompilationTime(currentThread: true);
        collectedBefore = GC.GetTotalPauseDuration();
        began = last = Worked();
    }

    /// <summary>Ends a phase of the frame.</summary>
    internal static void Mark(string phase)
    {
        if (!IsOn) return;
        double now = Worked();
        phases.Add((phase, now - last));
        last = now;
    }

    internal static void Add(Type worker, double since) => workers[worker] = workers.GetValueOrDefault(worker) + Worked() - since;

    /// <summary>Routines and tasks are types that the compiler named "&lt;Method&gt;d__1".</summary>
    static string NameOf(Type worker) => worker.Name[0] == '<' && worker.DeclaringType is { } owner
        ? $"{owner.Name}.{worker.Name[1..worker.Name.IndexOf('>')]}"
        : worker.Name;

    internal static void End()
    {
        if (!IsOn || last - began < Limit) return;
        phases.Add(("(compiling)", (JitInfo.GetCompilationTime(currentThread: true) - compiledBefore).TotalMilliseconds));
        phases.Add(("(cleaning memory)", (GC.GetTotalPauseDuration() - collectedBefore).TotalMilliseconds));
        var parts = phases.Concat(workers.Select(static one => (NameOf(one.Key), one.Value)));
        string story = string.Join(", ", parts.Where(static part => part.Item2 > WorthNaming)
            .OrderByDescending(static part => part.Item2).Take(Named + 2).Select(static part => $"{part.Item1} {part.Item2:0.0}"));
        if (Felt is { } listeners) listeners(last - began, story);
        else Log.Info($"[Frame] {last - began:0.0} ms: {story}");
    }
}
