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
    float _builtAtMetres;
    bool _started, _isNearCourse;
    double? _clearAtTime;

    public RoadLineCourseAsset CourseAsset => _courseAsset;
    public float MaximumCourseDistance => _maximumCourseDistance;

    protected override void Created() => _windowPoints = new RoadLinePoint[_courseAsset.MaximumWindowPointCount];

    protected override void Started()
    {
        _lineRenderer.ApplyStyle(_courseAsset.Window, _courseAsset.TilesPerMetre);
        _started = true;
        _lineRenderer.Show(FadeSeconds);
    }

    protected override void Enabled()
    {
        if (!_started) return;
        _clearAtTime = null;
        _lineRenderer.Show(FadeSeconds);
    }

    protected override void Disabled()
    {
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
        int count = RoadLineWindowBuilder.Build(_courseAsset.Points, _courseAsset.IsClosed, _courseAsset.Length, focus - _lineRenderer.TailMeters,
            focus + _courseAsset.Window.Z + RebuildDistanceMeters, _windowPoints);
        _lineRenderer.SetPoints(_windowPoints, count);
        _builtAtMetres = focus;
    }
}
