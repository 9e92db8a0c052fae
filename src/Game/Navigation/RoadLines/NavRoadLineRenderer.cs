/*
 * Keeps a piece of the route around the car as a mesh and, at each call of OnRouteProgress, tells
 * the line renderer where the car is on it. Route metres are first mapped to ribbon metres, the
 * distance stored in the mesh, through the probes of the last successful build. Follow or
 * StandStill pushes that focus and calls Rebuild when the path key or the world origin has changed
 * or, while following, when the car has entered another window. SetRouteFollower has to come
 * first, since without a follower that has a route nothing is drawn.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.World;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>Draws the route to the destination as a line on the road ahead. It disappears during an event, which has a line of its own.</summary>
public sealed class NavRoadLineRenderer : Component, IWorldShiftListener
{
    public const float RebuildDistanceMeters = 12;
    public const int MaximumPointCount = NavRibbonWindowBuilder.MaxLatticeCount;

    const float FadeSeconds = 0.2f;
    /// <summary>
    /// RoadLineCourseAsset has the same two values. If they differ, the same bend gets other turn
    /// warnings on a route than on a course.
    /// </summary>
    const float BendLookAhead = 20, RedDegreesPerMetre = 10;

    [Needed] public RoadLineRenderer _lineRenderer = null!;

    RouteFollower? _follower;
    NavRibbonWindowBuilder.SampleRoute? _sampleRoute;
    readonly RoadLinePoint[] _points = new RoadLinePoint[MaximumPointCount];
    readonly NavRibbonProbe[] _lattice = new NavRibbonProbe[NavRibbonWindowBuilder.MaxLatticeCount];
    /// <summary>
    /// These probes belong to the mesh on view. A rebuild writes into _buildProbes and swaps the
    /// two only on success, so a failed build leaves the mapping of the old line intact.
    /// </summary>
    NavRibbonProbe[] _probes = new NavRibbonProbe[NavRibbonWindowBuilder.MaxProbeCount];
    NavRibbonProbe[] _buildProbes = new NavRibbonProbe[NavRibbonWindowBuilder.MaxProbeCount];
    int _probeCount;

    // what the mesh was built for, and where the car was last on it
    long _pathKey;
    float _builtAtRibbonMetres;
    /// <summary>
    /// The last known pair of route and ribbon metres, and the slope between them in ribbon metres
    /// per route metre, which is 1 until a mapping is known.
    /// </summary>
    float _lastFollowingFocusMetres, _lastRouteFocusMetres, _lastDpDr = 1;
    bool _hasFollowingFocus, _hasMesh, _isVisible, _originDirty = true, _eventSuppressed;

    (long PathKey, int Window)? _failedRebuild, _mapMissEpisode;

    protected override void Enabled() => WorldOriginManager.Subscribe(this);

    protected override void Disabled()
    {
        WorldOriginManager.Unsubscribe(this);
        Vanish();
    }

    public void OnWorldShifted(Vector3 delta) => _originDirty = true;

    public void SetRouteFollower(RouteFollower? follower)
    {
        _follower = follower;
        _sampleRoute = follower is null ? null : follower.TrySampleVisualRouteDistance;
        ResetRibbonState();
        if (follower is null) Vanish();
    }

    /// <summary>
    /// Leaves the mesh and its visibility alone, so an old line can stay on view until the next
    /// build replaces it. With no probes left, a failed build removes it instead.
    /// </summary>
    void ResetRibbonState()
    {
        (_pathKey, _probeCount, _builtAtRibbonMetres, _originDirty) = (0, 0, 0, true);
        (_lastFollowingFocusMetres, _lastRouteFocusMetres, _lastDpDr, _hasFollowingFocus) = (0, 0, 1, false);
        (_failedRebuild, _mapMissEpisode) = (null, null);
    }

    /// <summary>
    /// Clear turns the mesh off at once. The fade still runs on in the material's clock, so a later
    /// Show starts from the opacity reached by then.
    /// </summary>
    void Vanish()
    {
        SetVisible(false);
        _lineRenderer.Clear();
        _hasMesh = false;
    }

    void SetVisible(bool visible)
    {
        // Callers ask for visibility every frame, so only a change may start a fade.
        if (visible == _isVisible) return;
        _isVisible = visible;
        if (visible) _lineRenderer.Show(FadeSeconds);
        else _lineRenderer.Hide(FadeSeconds);
    }

    // ---- every frame

    /// <param name="metres">where the car is on the route</param>
    public void OnRouteProgress(float metres, float metresPerSecond, int revision)
    {
        RefreshEventSuppression();
        if (_eventSuppressed) return;
        if (_follower is not { HasRoute: true })
        {
            if (_hasMesh || _isVisible) Vanish();
            ResetRibbonState();
            return;
        }
        long key = _follower.RibbonPathKey;
        bool isMapped = NavRibbonWindowBuilder.TryMapRouteToRibbon(_probes, _probeCount, metres, out float focus, out float slope);
        // Goes on from the last known pair: at ribbon metre 100 with slope 1.02, 5 more route
        // metres give 105.1. Without a pair the result is 0 with slope 1.
        if (!isMapped) (focus, slope) = EstimateRibbonFocus(metres);
        if (_follower.Status.IsFollowing) Follow(key, metres, metresPerSecond, focus, slope, isMapped);
        else StandStill(key, metres, focus);
    }

    void RefreshEventSuppression()
    {
        var events = EventStateController.Instance;
        bool isActive = events != null && events.HasActiveSession;
        if (isActive == _eventSuppressed) return;
        _eventSuppressed = isActive;
        // Also marks the origin dirty, so the line is built anew after the event even if path and
        // window are the same.
        ResetRibbonState();
        if (isActive) Vanish();
    }

    (float Focus, float Slope) EstimateRibbonFocus(float metres) =>
        _hasFollowingFocus ? (_lastFollowingFocusMetres + _lastDpDr * (metres - _lastRouteFocusMetres), _lastDpDr) : (0, 1);

    void Follow(long key, float metres, float metresPerSecond, float focus, float slope, bool isMapped)
    {
        int window = WindowAt(focus);
        // With fewer than two probes there is no mapping yet, so a failed lookup does not count as
        // a miss.
        bool isMiss = !isMapped && _probeCount >= 2, isSuppressed = IsFailedRebuildSuppressed(key, window);
        NoteMapMiss(isMiss, key, window);
        if (_hasMesh)
        {
            SetVisible(true);
            // After a change of path or a jump in slope the new focus must reach the material,
            // even if it lies within the tolerance that would otherwise drop it.
            if (key != _pathKey || _hasFollowingFocus && MathF.Abs(slope - _lastDpDr) > NavRibbonWindowBuilder.DerivativePushThreshold)
                _lineRenderer.InvalidateFocus();
            // Here the probes do not cover the car and no rebuild will be tried, so the line is
            // held at its last known focus without speed instead of running on by estimate.
            if (isMiss && isSuppressed && _hasFollowingFocus) _lineRenderer.PushFocus(_lastFollowingFocusMetres, 0);
            else _lineRenderer.PushFocus(focus, slope * metresPerSecond);
            // Estimates are not stored here, so one estimate is not built on another.
            if (isMapped) RememberFocus(metres, focus, slope);
        }
        bool isOld = _originDirty || key != _pathKey || window != WindowAt(_builtAtRibbonMetres);
        if (isOld && !isSuppressed) Rebuild(metres, focus, metresPerSecond, key, window);
    }

    /// <summary>While a new route is being searched for, the old line stays where it is.</summary>
    void StandStill(long key, float metres, float focus)
    {
        if (!_hasMesh)
        {
            SetVisible(false);
            return;
        }
        SetVisible(true);
        // The remembered pair wins over the incoming metres, so a rebuild for a new origin or path
        // is also made around the place where the line stood.
        if (_hasFollowingFocus) (metres, focus) = (_lastRouteFocusMetres, _lastFollowingFocusMetres);
        _lineRenderer.PushFocus(focus, 0);
        int window = WindowAt(focus);
        if ((_originDirty || key != _pathKey) && !IsFailedRebuildSuppressed(key, window)) Rebuild(metres, focus, 0, key, window);
    }

    static int WindowAt(float ribbonMetres) => NavRibbonWindowBuilder.GetRebuildWindowIndex(ribbonMetres, RebuildDistanceMeters);

    /// <summary>
    /// A world shift lifts the block for one more attempt, because the mesh then has to be made
    /// again in any case.
    /// </summary>
    bool IsFailedRebuildSuppressed(long key, int window) => _failedRebuild == (key, window) && !_originDirty;

    void RememberFocus(float routeMetres, float ribbonMetres, float slope) =>
        (_lastRouteFocusMetres, _lastFollowingFocusMetres, _lastDpDr, _hasFollowingFocus) = (routeMetres, ribbonMetres, slope, true);

    /// <summary>
    /// Reports a miss once per path key and window, not once per frame. A frame without a miss ends
    /// the episode, so the next one is reported again.
    /// </summary>
    void NoteMapMiss(bool isMiss, long key, int window)
    {
        if (isMiss && _mapMissEpisode != (key, window)) _follower!.ReportRibbonMapMiss();
        _mapMissEpisode = isMiss ? (key, window) : null;
    }

    // ---- the mesh

    void Rebuild(float routeFocus, float estimatedRibbonFocus, float routeMetresPerSecond, long key, int window)
    {
        // Fills only the spare probes and the lattice. What is on view does not change until
        // enough points are known to exist.
        int knots = NavRibbonWindowBuilder.Build(_sampleRoute, routeFocus, estimatedRibbonFocus, _follower!.RibbonRouteStartDistance,
            _follower.VisualRouteEndDistance, _lineRenderer.TailMeters, _lineRenderer.VisibleEndMeters, RebuildDistanceMeters, _buildProbes, out int probeCount,
            _lattice, out bool isClamped, out var failure);
        if (isClamped) _follower.ReportRibbonLatticeClamp();
        int count = knots >= 2 && probeCount >= 2 ? WritePoints(knots) : 0;
        if (count < 2)
        {
            // Dropping close knots can leave fewer than two points although the builder named no
            // failure; that is reported as too few probes.
            MarkRebuildFailed(key, window, failure == NavRibbonBuildFailure.None ? NavRibbonBuildFailure.InsufficientProbes : failure);
            return;
        }
        // The mesh gets its distances from this build, so the focus must come from the new probes
        // as well, with the estimate only as a fallback.
        if (!NavRibbonWindowBuilder.TryMapRouteToRibbon(_buildProbes, probeCount, routeFocus, out float focus, out float slope))
            (focus, slope) = (estimatedRibbonFocus, _lastDpDr);
        (_probes, _buildProbes, _probeCount) = (_buildProbes, _probes, probeCount);
        // WritePoints leaves the warnings at 0, so they must be filled in before SetPoints turns
        // the points into vertices.
        RoadLineMeshBuilder.PrepareTurnWarnings(_points, count, BendLookAhead, RedDegreesPerMetre, isClosed: false);
        _lineRenderer.SetPoints(_points, count);
        _lineRenderer.InvalidateFocus();
        _lineRenderer.PushFocus(focus, slope * routeMetresPerSecond);
        RememberFocus(routeFocus, focus, slope);
        (_pathKey, _builtAtRibbonMetres, _originDirty, _failedRebuild, _hasMesh) = (key, focus, false, null, true);
        SetVisible(true);
    }

    /// <summary>
    /// Positions depend on the current world origin, which is why a shift makes the mesh out of
    /// date.
    /// </summary>
    int WritePoints(int knots)
    {
        const float least = 0.01f; // metres
        int count = 0;
        var place = _lineRenderer.Transform;
        for (int i = 0; i < knots; i++)
        {
            var position = place.InverseTransformPoint(WorldOriginManager.LocalFromWorld(_lattice[i].worldPosition));
            // Compares with the last point kept, not the last knot: knots at 0, 0.004 and 2 metres
            // give two points.
            if (count > 0 && Vector3.Distance(position, _points[count - 1].position) < least) continue;
            _points[count++] = new(position, place.InverseTransformDirection(_lattice[i].surfaceUp), _lattice[i].ribbonMetres, 0);
        }
        return count;
    }

    /// <summary>Keeps the old line, and does not try the same section again.</summary>
    void MarkRebuildFailed(long key, int window, NavRibbonBuildFailure failure)
    {
        // A retry after a world shift that fails for the same path and window is not reported
        // twice.
        if (_failedRebuild != (key, window))
        {
            _follower!.ReportRibbonBuildFailure((uint)failure);
            NavLog.RibbonBuildFailure(failure);
        }
        (_failedRebuild, _originDirty) = ((key, window), false);
        // An old mesh may stay only while its probes can still place the car on it.
        if (!_hasMesh || _probeCount < 2) Vanish();
    }
}
