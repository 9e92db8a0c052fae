/*
 * Shows a window of the course around the car, fed by OnCourseProgress with metres that may run
 * past one lap. While the car is near, each call moves the line's focus, and the points are
 * rebuilt only after enough metres. When it strays, the line fades first and is cleared by a later
 * call, once the fade is over. Created must allocate the window buffer before any rebuild, and
 * Started applies the style before the line is first shown.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>Draws the course of an event around the car, and fades when the car strays from it. Its points are relative to its own object.</summary>
public sealed class CourseRoadLineRenderer : Component
{
    public const float RebuildDistanceMeters = 12, FadeSeconds = 0.2f;

    [Needed] public RoadLineCourseAsset _courseAsset = null!;
    [Needed] public RoadLineRenderer _lineRenderer = null!;
    public float _maximumCourseDistance = 120; // metres

    RoadLinePoint[] _windowPoints = [];
    float _builtAtMetres, _reachedMetres;
    bool _started, _isNearCourse;
    double? _clearAtTime;

    public RoadLineCourseAsset CourseAsset => _courseAsset;
    public float MaximumCourseDistance => _maximumCourseDistance;

    /// <summary>The course of the event that the player currently drives.</summary>
    public static CourseRoadLineRenderer? Driven { get; private set; }

    static CourseRoadLineRenderer() => Statics.ResetWith(static () => Driven = null);

    /// <summary>The last place on the course that the driver has reached, and the direction from there, in scene space.</summary>
    public (Vector3 Place, Vector3 Way) GetReached()
    {
        var points = _courseAsset.Points;
        // Starts at 1 so that a point always precedes the one found. With points at 0, 50 and 120
        // and 85 metres reached, the last point is found and the share is 0.5. From the last
        // point's distance on, nothing is found, and the last segment with a share of 1 is used.
        int next = Array.FindIndex(points, 1, point => point.distance > _reachedMetres);
        if (next < 0) next = points.Length - 1;
        Vector3 from = points[next - 1].position, to = points[next].position;
        float share = Maths.Clamp01((_reachedMetres - points[next - 1].distance) / (points[next].distance - points[next - 1].distance));
        return (Transform.TransformPoint(Vector3.Lerp(from, to, share)), Transform.TransformDirection(Maths.SafeNormalize(to - from)));
    }

    protected override void Created() => _windowPoints = new RoadLinePoint[_courseAsset.MaximumWindowPointCount];

    protected override void Started()
    {
        _lineRenderer.ApplyStyle(_courseAsset.Window, _courseAsset.TilesPerMetre);
        _started = true;
        _lineRenderer.Show(FadeSeconds);
    }

    protected override void Enabled()
    {
        (Driven, _reachedMetres) = (this, 0);
        // Before Started the line has no style yet, so its first Show is left to Started; this
        // method shows it only when enabled again.
        if (!_started) return;
        _clearAtTime = null;
        _lineRenderer.Show(FadeSeconds);
    }

    protected override void Disabled()
    {
        // Another course may have been enabled in the meantime and must stay the driven one.
        if (Driven == this) Driven = null;
        if (!_started) return;
        (_isNearCourse, _clearAtTime) = (false, null);
        _lineRenderer.Hide(FadeSeconds);
        _lineRenderer.Clear();
    }

    public void OnCourseProgress(float metres, float metresPerSecond, bool isNearCourse)
    {
        bool wasNear = _isNearCourse;
        _isNearCourse = isNearCourse;
        if (isNearCourse)
        {
            // The reached place is kept within one lap because GetReached compares it with the
            // points' distances, while the focus and the rebuild check need metres without a jump
            // at the start line.
            _reachedMetres = _courseAsset.IsClosed ? Maths.Repeat(metres, _courseAsset.Length) : metres;
            if (!wasNear)
            {
                _clearAtTime = null;
                _lineRenderer.Show(FadeSeconds);
            }
            _lineRenderer.PushFocus(metres, metresPerSecond);
            if (!wasNear || MathF.Abs(metres - _builtAtMetres) >= RebuildDistanceMeters) Rebuild(metres);
        }
        else if (wasNear)
        {
            _lineRenderer.Hide(FadeSeconds);
            // The points must last until the fade ends. A null time compares as false, so the line
            // is cleared once, and not at all if the car returns first.
            _clearAtTime = Clock.Time + FadeSeconds;
        }
        else if (Clock.Time >= _clearAtTime)
        {
            _clearAtTime = null;
            _lineRenderer.Clear();
        }
    }

    void Rebuild(float focus)
    {
        // The extra metres ahead last until the next rebuild: built at 100, the window reaches 112
        // plus Window.Z, which still suffices at 111.
        int count = RoadLineWindowBuilder.Build(_courseAsset.Points, _courseAsset.IsClosed, _courseAsset.Length, focus - _lineRenderer.TailMeters,
            focus + _courseAsset.Window.Z + RebuildDistanceMeters, _windowPoints);
        _lineRenderer.SetPoints(_windowPoints, count);
        _builtAtMetres = focus;
    }
}
