/*
 * Collects marks between Begin and End, each as the milliseconds since Begin, and lets End write
 * them with the total in one line. A context that is not null means that a measurement runs;
 * without one, Mark and End do nothing.
 */
using System.Globalization;
using System.Text;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Backend;

/// <summary>Measures the steps of getting online, and logs them in one line. Only active with network diagnostics enabled.</summary>
sealed class StartupTimes
{
    readonly List<(string Mark, int Milliseconds)> marks = [];
    string? context;
    double start;

    public void Begin(string name)
    {
        if (!NetworkDiagnostics.Enabled) return;
        // Beginning again without End drops the unfinished measurement.
        marks.Clear();
        (context, start) = (name, Clock.SinceStart);
    }

    /// <summary>Only the first call with each name counts.</summary>
    public void Mark(string mark)
    {
        if (context is not null && marks.TrueForAll(known => known.Mark != mark)) marks.Add((mark, Elapsed));
    }

    public void End(string status, string? detail = null)
    {
        if (context is null) return;
        var line = new StringBuilder().Append(CultureInfo.InvariantCulture, $"startup_timing_done | context={context} status={status} total={Elapsed}ms");
        foreach (var (mark, milliseconds) in marks) line.Append(CultureInfo.InvariantCulture, $" {mark}={milliseconds}ms");
        if (detail is not null) line.Append(" detail=").Append(NetworkDiagnostics.SanitizeValue(detail));
        // Ends the measurement, so a second End logs nothing.
        context = null;
        if (status == "ready") NetworkDiagnostics.LogInfo(APIManager.HttpNetworkArea, nameof(APIManager), line.ToString());
        else NetworkDiagnostics.LogWarning(APIManager.HttpNetworkArea, nameof(APIManager), line.ToString());
    }

    /// <summary>
    /// Cut to whole milliseconds: a start at 2.0 s read at 2.5 s gives 500.
    /// </summary>
    int Elapsed => (int)((Clock.SinceStart - start) * 1000);
}
