/*
 * Reads the follower of PlayerRouteNavigation on each frame and formats it as lines of text,
 * without any navigation state of its own. New builds the hidden panel and attaches the component;
 * Frame then handles the keys and fills the label from Report. Report clears one shared
 * StringBuilder, and the Write methods append to it through Line, so they only make sense while a
 * report is being built. Sections without data are left out, which makes the number of lines vary.
 */
using System.Globalization;
using System.Text;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Game.Navigation.Tracking;
using SkiaSharp;

namespace Kestrava.Game.Navigation.Guidance;

/// <summary>
/// The state of the navigation as text over the road, for developers. F3 shows it and turns on the navigation's log, F4 writes it into that log.
/// </summary>
public sealed class NavDebugHud : Component
{
    const float PanelWidth = 520, Pad = 10;

    public Key _toggleKey = Key.F3, _dumpKey = Key.F4;

    [Needed] public Area _panel = null!;
    [Needed] public Text _label = null!;

    /// <summary>
    /// Reused for every report, so a report must be finished before the next one begins.
    /// </summary>
    readonly StringBuilder _text = new(1024);

    public static void New(Area screen)
    {
        // Without logging in the build neither panel nor component exists, so the keys do nothing
        // there.
        if (!BuildLoggingRuntime.LogsEnabled) return;
        var panel = screen.Panel("Navigation", Ground.FullGlass, Pad).Hang(At.TopLeft, PanelWidth, x: 12, y: 12);
        var label = panel.Text("", Letters.Label);
        label.Wraps = true;
        panel.Object.SetActive(false);
        // The component sits on the screen's object and not on the panel's, so hiding the panel
        // does not switch off the object that listens for the keys.
        screen.Object.Add<NavDebugHud>(hud => (hud._panel, hud._label) = (panel, label));
    }

    protected override void Frame()
    {
        // One assignment sets both the log and the panel, so they agree after each press even if
        // something else had changed the log.
        if (Devices.WasPressed(_toggleKey)) _panel.Object.SetActive(NavLog.EnableLogs = !_panel.Object.IsActiveSelf);
        // Depends on the log and not on the panel, and builds a report of its own because the
        // label may hold older text.
        if (Devices.WasPressed(_dumpKey) && NavLog.LogsEnabled) NavLog.HudDump(Report());
        // Skips the formatting of the whole report while nobody can see it.
        if (!_panel.Object.IsActive) return;
        _label.Content = Report();
        _label.Color = StatusColor(PlayerRouteNavigation.Instance?.Follower);
    }

    /// <summary>
    /// The first match wins, so a follower that needs a new route is amber even if it could still
    /// guide, and one that is approaching the road is blue rather than white. Grey means no
    /// follower, or one that cannot guide.
    /// </summary>
    static SKColor StatusColor(RouteFollower? follower) =>
        follower is null ? new(217, 217, 217)
        : follower.Status.NeedsRepath ? new(255, 199, 89)
        : follower.Status.IsComplete ? new(140, 230, 140)
        : follower.ShowApproachGuidance ? new(166, 217, 255)
        : follower.CanGuide ? SKColors.White : new(217, 217, 217);

    // ---- the report

    void Line(params FormattableString[] parts)
    {
        // Formatting happens here and not at the caller, so that 12.5 has a point in every system
        // language. Long lines come in several parts because interpolated strings joined with +
        // would already be plain strings, formatted in the system's language.
        foreach (var part in parts) _text.Append(part.ToString(CultureInfo.InvariantCulture));
        _text.AppendLine();
    }
    static char Yes(bool value) => value ? 'y' : 'n';

    /// <summary>Short enough for one line, even if an edge has many flags.</summary>
    static string Names(NavEdgeFlags flags) =>
        string.Join('|', flagNames.Where(flag => flags.HasFlag(flag.Flag)).Select(static flag => flag.Name).DefaultIfEmpty("None"));

    /// <summary>
    /// The order here is the order in the text. A flag that is missing from this table is not
    /// shown, and an edge with only such flags reads as "None"; a new flag therefore needs an
    /// entry.
    /// </summary>
    static readonly (NavEdgeFlags Flag, string Name)[] flagNames =
    [
        (NavEdgeFlags.Road, "Road"), (NavEdgeFlags.Internal, "Internal"), (NavEdgeFlags.Entry, "Entry"), (NavEdgeFlags.Exit, "Exit"),
        (NavEdgeFlags.Intersection, "Xsec"), (NavEdgeFlags.Stitch, "Stitch"), (NavEdgeFlags.FlowContinuation, "Flow"), (NavEdgeFlags.UTurn, "UTurn"),
        (NavEdgeFlags.RoundaboutLoop, "Roundabout"), (NavEdgeFlags.NonRoutable, "NonRoutable"), (NavEdgeFlags.AuthoredMovement, "Authored"),
        (NavEdgeFlags.AuthoredTurnaround, "Turnaround"), (NavEdgeFlags.DeadEndTurn, "DeadEnd"),
    ];

    string Report()
    {
        _text.Clear();
        Line($"NAV DEBUG  [{_toggleKey} toggle]  [{_dumpKey} dump]");
        var host = PlayerRouteNavigation.Instance;
        if (host == null)
        {
            Line($"no PlayerRouteNavigation in loaded scenes");
            return _text.ToString();
        }
        // Taken from References and not from the follower, so the network can be reported even
        // when there is no follower.
        var network = References.NavNetwork;
        if (network is { IsUsable: true }) Line($"network usable  edges {network.edges.Length}  data v{network.dataVersion}");
        else Line($"network inactive");
        // The host's follower is also null during an event; its status is still available then.
        if (host.Follower is { } follower) WriteFollower(follower);
        else Line($"{Status(host.Status)}\nwaiting for network / vehicle");
        return _text.ToString();
    }

    /// <summary>
    /// The reason is added only if there is one, so a plain state stays a single word.
    /// </summary>
    static string Status(NavStatus status) => status.Reason == RepathReason.None ? $"{status.Value}" : $"{status.Value} / {status.Reason}";

    void WriteFollower(RouteFollower follower)
    {
        var m = follower.DriveMetrics;
        var pose = follower.WorldPosition;
        Line($"{Status(follower.Status)}  rev {follower.Version}");
        Line($"pose ({pose.X:0.0}, {pose.Z:0.0})  y {pose.Y:0.0}");
        Line($"route {Yes(follower.HasRoute)}  dest {Yes(follower.HasDestination)}  moving {Yes(follower.IsMovingDestination)}  ",
            $"approach {Yes(follower.ShowApproachGuidance)}  guide {Yes(follower.CanGuide)}");
        Line($"assoc {follower.AssociationState}  suspect {follower.SuspectTravelDistance:0.0}m");
        Line($"drive repaths {m.repathCount}  equal {m.semanticEqualCount}");
        Line($"recovery reject {m.recoveryRejectedCount}  suppress {m.recoverySuppressedCount}  stale {m.maximumRouteLocationStalenessMeters:0.0}m");
        // Printed only when there is something to report. The 2 is fixed text and is not read from
        // the follower.
        if (follower.Status.NeedsRepath || follower.PmeEpisodeState != PmeEpisodeState.Unlatched)
            Line($"pme {follower.PmeEpisodeState}  searches {follower.PmeEpisodeSearchCount}/2");
        Line($"needs {m.needsRepathEpisodeCount}  {m.needsRepathTotalMeters:0.0}m / {m.needsRepathTotalSeconds:0.0}s  short {follower.ShortNeedsRepathCount}");
        Line($"suspect entries {m.suspectEntryCount}  resolved {m.suspectResolvedCount}  on {m.suspectReassociatedCount}  ",
            $"off {m.suspectEscalatedCount} avg {m.AverageSuspectResolvedMeters:0.0} max {m.suspectResolvedMaxMeters:0.0}m");
        Line($"focus max {m.maximumFocusSeparation:0.0}m  approach {m.maximumApproachFocusSeparation:0.0}m");
        Line($"ribbon fail {m.ribbonBuildFailures}  miss {m.ribbonMapMisses}  clamp {m.ribbonLatticeClamped}");
        // The assist comes from the current car and not from the follower, so its lines appear
        // without a route too.
        var car = References.CurrentVehicle.CarManager;
        if (car != null && car.roadFlowSteeringAssist != null) WriteAssist(car.roadFlowSteeringAssist);
        if (follower.HasRoute) WriteRoute(follower);
        // Everything below describes the destination; add other sections above this line.
        if (!follower.HasDestination) return;
        var destination = follower.DestinationWorldPosition;
        // Measured without height, because the destination's height falls back to 0 when neither
        // the road nor the query supplies one.
        Line($"dest ({destination.X:0.0}, {destination.Z:0.0})  horiz {RouteTracker.HorizontalDistance(pose, destination):0.0}m");
        // RememberUnreachable leads here: the destination is kept although no route was found.
        if (!follower.HasRoute) Line($"destination held, no route");
    }

    void WriteAssist(RoadFlowSteeringAssist assist)
    {
        var command = assist.CurrentCommand;
        var metrics = assist.Metrics;
        Line($"follow e {assist.Occupied.edgeId}  heldT {assist.HeldT:0.00}  sign {assist.TravelSign}  ",
            $"chosen {assist.Chosen}  gather {assist.DebugGatherCount}  pick {assist.DebugAcquireEdgeId}");
        Line($"follow s following|zero {metrics.secondsFollowing:0.0}|{metrics.secondsZero:0.0}  auth {assist.Authority:0.00}");
        Line($"steer ψ {command.headingErrorDegrees:0.0}  e {command.lateralError:0.00}  L {command.lookAheadL:0.0}  delta {command.stanleyDelta:0.0}");
        Line($"steer raw {command.rawTarget:0.000}  cap {command.assistCappedTarget:0.000}  applied {command.applied:0.000}");
        Line($"steer spdFac {command.speedFactor:0.00}  consumer {RoadFlowSteeringAssist.ConsumerLabel(command.consumer)}  ",
            $"path {command.path}  assistCap {Yes(command.assistCapped)}");
        Line($"keepT {assist.Occupied.t:0.00}  desT {assist.LastDesiredT:0.00}  w {assist.LastTickWeight:0.00}  ",
            $"past {Yes(assist.LastPastEnd)}  stepped {Yes(assist.LastStepped)}  ",
            $"keepHoriz {assist.LastSnapHorizontalDistance:0.0}  keepClamp {Yes(assist.LastWasClamped)}");
        WriteStep(assist.LastStepDecision);
        WriteHoldQuality(assist.LastHoldQuality);
    }

    void WriteStep(in FollowStepDecision step)
    {
        // If no step was evaluated, the fields would only show defaults, so both lines are left
        // out.
        if (!step.evaluated) return;
        // The mask has one bit per branch tried: bits 0 and 2 give 0x05.
        Line($"step {step.branch}  gate {step.gate}  tried 0x{step.attemptedBranchMask:X2}  allow {Yes(step.allowChosenStep)}");
        // This text is formatted before it reaches Line, so it has to ask for the invariant
        // culture itself. Without a projection it stays empty, rather than showing zeros that look
        // like measurements.
        string seen = step.hasCandidateProjection
            ? FormattableString.Invariant($"  candT {step.candidate.location.t:0.00}  candHoriz {step.candidate.horizontalDistance:0.0}")
                + $"  candClamp {Yes(step.candidate.wasClamped)}"
            : "";
        Line($"step cur {step.currentEdgeId}/{step.currentFlags}  candEdge {step.candidateEdgeId}  candFlags {step.candidateFlags}{seen}");
    }

    void WriteHoldQuality(in FollowHoldQualitySnapshot hold)
    {
        if (!hold.valid) return;
        Line($"holdQual {hold.reason}  prev {hold.previousEdgeId}  ",
            $"edge {hold.location.edgeId}@{hold.location.s:0.0}/t{hold.location.t:0.00}  ",
            $"heldT {hold.heldT:0.00}  desT {hold.desiredT:0.00}  e {hold.rawError:0.00}");
        // An "n" marks a value that is not available, which 0.0 would hide.
        string heading = hold.headingAvailable ? FormattableString.Invariant($"{hold.headingErrorDegrees:0.0}") : "n";
        string snap = hold.snapAvailable
            ? FormattableString.Invariant($"rem {hold.remainingAlongTravel:0.0}  access {hold.accessDistance:0.0}  clamp {Yes(hold.wasClamped)}")
            : "rem n  access n  clamp n";
        Line($"holdQual snap {Yes(hold.snapAvailable)}  heading {heading}  {snap}  ",
            $"eDot {hold.lateralRate:0.00}  speed {hold.speed:0.0}  sign {hold.travelSign}");
    }

    /// <summary>
    /// Called only when the follower has a route.
    /// </summary>
    void WriteRoute(RouteFollower follower)
    {
        var progress = follower.Progress;
        var frame = follower.TrackerFrame;
        // The edge is added only where the tracker's latest answer differs from the progress:
        // "tRaw 0.40@12" means that it found edge 12 while the progress is on another one.
        string found = !frame.HasAnswer ? "" : FormattableString.Invariant($"  tRaw {frame.tRaw:0.00}")
            + (frame.location.edgeId != progress.location.edgeId ? $"@{frame.location.edgeId}" : "");
        Line($"edge {progress.location.edgeId}  s {progress.location.s:0.0}  t {progress.location.t:0.00}{found}  step {progress.stepIndex}");
        // An invalid location has no edge to look up, so this check must stay before the array
        // access.
        if (progress.location.IsValid)
        {
            ref readonly var edge = ref follower.Network.edges[progress.location.edgeId];
            Line($"band {edge.directedRoadBandId}  xsec {edge.intersectionId}  flags {Names(edge.flags)}");
        }
        Line($"remain {progress.remainingDistance:0}m{(progress.location.IsValid ? "" : "  (retained)")}  eta {progress.remainingTime:0.0}s");
        // An endpoint clamp is tested first, so a frame with both flags shows only that one.
        if (frame.kind != LocalizationKind.None)
            Line($"loc {frame.kind}  lat {Yes(frame.laterallyInsideCorridor)}",
                $"{(frame.isEndpointClamp ? " EndpointClamp" : frame.wasClamped ? " KnotClamp" : "")}");
        // Reading VisualRouteDistance also renews the follower's retained value, unless the
        // presentation is frozen.
        Line($"visual {follower.VisualRouteDistance:0.0}m  spd {follower.VisualRouteSpeed:0.0}  ",
            $"spd! {follower.VisualSpeedViolationCount}  {follower.VisualRouteStartDistance:0}..{follower.VisualRouteEndDistance:0}");
        if (follower.Approach is { isApproaching: true, worldPosition: var access })
            Line($"approach ({access.X:0.0}, {access.Z:0.0})  access {RouteTracker.HorizontalDistance(follower.WorldPosition, access):0.0}m");
        var crossing = follower.Intersection;
        var (episode, key) = (follower.PmeEpisodeState, follower.PmeEpisodeKey);
        // The key is shown only in these two states. In the others the name is enough, and it is
        // left out when there is neither an episode nor an intersection.
        if (episode is PmeEpisodeState.PmeActive or PmeEpisodeState.ReleasedBlocked)
            Line($"pme {episode}  key {key.IntersectionId}/{key.IngressIndex}/{key.PlannedManeuverIndex}  searches {follower.PmeEpisodeSearchCount}");
        else if (episode != PmeEpisodeState.Unlatched || crossing.intersectionId >= 0) Line($"pme {episode}");
        // A negative id means that there is no intersection, and so no survivors to list.
        if (crossing.intersectionId < 0) return;
        Line($"latch {crossing.intersectionId}  in {crossing.ingressPort}  planned {crossing.plannedIndex}  leftoverMan {follower.OccupiedManeuverIndex}");
        // The count is the number of set bits: a mask of 0x0000000D has 3 survivors, with the
        // indices 0, 2 and 3.
        Line($"survivors {crossing.SurvivorCount}  mask 0x{crossing.survivorMask:X8}  occ {follower.OccupiedConnectorIndex}");
    }
}
