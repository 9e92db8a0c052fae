using System.Numerics;
using System.Text;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation;

/// <summary>The navigation's log for developers. While it is off it costs nothing, because no text is composed.</summary>
public static partial class NavLog
{
    const string Head = "[Road Navigation] ";

    public static bool EnableLogs { get; set; }

    /// <summary>Also logs every road to which a destination may refer.</summary>
    public static bool VerboseEndpointDiagnostics { get; set; }

    /// <summary>Also logs all paths through an intersection when the car reaches it.</summary>
    public static bool VerboseGeometryDiagnostics { get; set; }

    public static bool LogsEnabled => EnableLogs && BuildLoggingRuntime.LogsEnabled;

    public static void Info(string message)
    {
        if (LogsEnabled) GameLog.Info(message);
    }

    public static void Warn(string message)
    {
        if (LogsEnabled) GameLog.Warn(message);
    }

    static void Info(NavLogText line)
    {
        if (LogsEnabled) GameLog.Info(Head + line.Finish());
    }

    static void Warn(NavLogText line)
    {
        if (LogsEnabled) GameLog.Warn(Head + line.Finish());
    }

    /// <summary>A part that only some lines have.</summary>
    static string Piece(NavLogText piece) => LogsEnabled ? piece.Finish() : "";

    // ---- how values look

    public static string FormatOccId(int id) => id < 0 ? "-" : id.ToString();

    static string OrNone(float value, string format) => float.IsNaN(value) ? "n/a" : value.ToString(format, System.Globalization.CultureInfo.InvariantCulture);

    static string Point(Vector3 point) => FormattableString.Invariant($"({point.X:F1},{point.Y:F1},{point.Z:F1})");

    public static string FormatBestSnap(NavNetwork network, in NavSnapResult snap)
    {
        if (!snap.isReliable || !snap.location.IsValid) return "best=-";
        char inside = RouteTracker.IsInsideCorridor(snap, network.corridorExitMargin) ? 'y' : 'n';
        string place = FormattableString.Invariant($"{snap.location.edgeId}@{snap.location.s:F1}/t{snap.location.t:F1}");
        return FormattableString.Invariant($"best={place} corridor=({snap.corridor.X:F1},{snap.corridor.Y:F1}) inside={inside}");
    }

    /// <summary>The lane path edge by edge, with the gap and the kink between two of them.</summary>
    public static void AppendConnectorEdges(NavNetwork network, in NavIntersectionConnector connector, StringBuilder message)
    {
        var edges = RouteTracker.EdgesOf(network, connector);
        for (int i = 0; i < edges.Length; i++)
        {
            ref readonly var edge = ref network.edges[edges[i]];
            if (i > 0)
            {
                int previous = edges[i - 1];
                var end = NavQuery.SampleFrame(network, new(previous, network.edges[previous].length, 0, 0));
                var start = NavQuery.SampleFrame(network, new(edges[i], 0, 0, 0));
                message.Append(Piece($" seam={Vector3.Distance(end.worldPosition, start.worldPosition):F2}, "
                    + $"tangentDot={Vector3.Dot(end.tangent, start.tangent):F2}, upDot={Vector3.Dot(end.surfaceUp, start.surfaceUp):F2} "));
            }
            message.Append(Piece($"{edges[i]}:{edge.flags}/{edge.length:F1}"));
            if (i < edges.Length - 1) message.Append(',');
        }
    }

    /// <summary>Degrees between two directions; −1 if one of them is zero.</summary>
    static float HeadingDelta(Vector3 heading, Vector3 tangent) =>
        heading.LengthSquared() <= 1e-4f || tangent.LengthSquared() <= 1e-4f ? -1 : Maths.Angle(heading, tangent);

    static string OrNothing(float headingDelta, string before) => headingDelta < 0 ? "" : Piece($"{before}{headingDelta:F0}");
}
