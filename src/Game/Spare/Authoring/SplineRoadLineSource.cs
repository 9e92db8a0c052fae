/*
 * Samples a spline at even steps and turns the samples into road line points. BuildPoints reads
 * the fitted spline or else the source, and fills Points and Length. Bake runs it and then gives
 * the renderer a course asset made from the result.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.World.Splines;

namespace Kestrava.Game.Spare.Authoring;

/// <summary>Makes the line of an event's course from a spline. The points are relative to this object.</summary>
public sealed class SplineRoadLineSource : Component
{
    public SplineContainer? Source, FittedSpline; // the fitted one is drawn, if there is one
    public CourseRoadLineRenderer? CourseRenderer;
    public float SampleSpacing = 2; // metres
    public bool AdaptiveSampling = true;
    public float MaxAngleError = 2; // degrees
    public bool IsClosed;
    public Vector4 Window = RoadLineCourseAsset.DefaultWindow;
    public float DesiredTilesPerMetre = 1;

    public SplineContainer? RenderSpline => FittedSpline != null ? FittedSpline : Source;
    public bool IsSplineClosed => RenderSpline != null && RenderSpline.IsClosed;
    public RoadLinePoint[] Points { get; private set; } = [];
    public float Length { get; private set; } // metres

    /// <summary>
    /// A missing spline, fewer than two knots or no length leaves the points empty and the length
    /// 0, not the result of an earlier build.
    /// </summary>
    public void BuildPoints()
    {
        (Points, Length) = ([], 0);
        var spline = RenderSpline;
        if (spline == null || spline.Knots.Count < 2) return;
        var path = new SplinePath(spline);
        if (path.Length <= 0) return;
        // Rounding up keeps the steps no longer than SampleSpacing: 101 m at 2 m gives 51
        // segments.
        int segments = Math.Max(1, (int)MathF.Ceiling(path.Length / SampleSpacing));
        // An open line needs one point more than it has segments. A closed one leaves out the
        // point at share 1, where a closed spline is back at its start.
        var road = new (Vector3 Position, Vector3 Up)[IsClosed ? segments : segments + 1];
        for (int i = 0; i < road.Length; i++)
        {
            float share = i / (float)segments;
            var along = path.TangentAt(share);
            // Takes from the vertical its part along the tangent, so that up stands square to the
            // road on slopes.
            var up = spline.Transform.TransformDirection(Maths.SafeNormalize(Vector3.UnitY - along * along.Y));
            road[i] = (Transform.InverseTransformPoint(spline.Transform.TransformPoint(path.PositionAt(share))), Transform.InverseTransformDirection(up));
        }
        (Points, Length) = RoadLineCourseAsset.PointsAlong(road, IsClosed, AdaptiveSampling ? MaxAngleError : null);
    }

    /// <summary>Builds the points and hands them to the course's renderer.</summary>
    public void Bake()
    {
        BuildPoints();
        if (CourseRenderer != null) CourseRenderer._courseAsset = RoadLineCourseAsset.FromPoints(Points, Length, IsClosed, Window, DesiredTilesPerMetre);
    }
}
