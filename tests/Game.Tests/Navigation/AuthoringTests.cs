/*
 * Checks the helpers for authoring roads: lane offsets and widths of a road profile, the faults
 * reported for it, exclusion from navigation, and the sampling of a course line from a spline. The
 * profile tests work on plain values, while the last two build scene objects and therefore begin a
 * game loop first.
 */
using Kestrava.Game.Spare.Authoring;
using static Kestrava.Game.Spare.Authoring.RoadNavProfileMetrics;

namespace Kestrava.Game.Tests.Navigation;

public class AuthoringTests
{
    [Fact]
    public void Lanes_are_counted_from_the_drivers_right_in_both_directions()
    {
        var profile = new RoadNavProfile { splineForward = new(1, 7, 0, 2, 20), splineReverse = new(-4, 0, 0, 1, 20) };
        // The span from 1 to 7 holds two lanes 3 m wide. Lane 0 is centred at 7 - 1.5 = 5.5
        // forwards, and at 1 + 1.5 = 2.5 against the spline.
        Assert.Equal((5.5f, 2.5f), (GetLaneCenterSplineOffset(profile.splineForward, true, 0), GetLaneCenterSplineOffset(profile.splineForward, false, 0)));
        Assert.Equal((new(-3, 3), new(-2, 2)), (GetTravelCorridor(profile.splineForward, true), GetTravelCorridor(profile.splineReverse, false)));
        // Two-way, the width reaches from -4 to 7; one-way, only the forward span from 1 to 7
        // counts.
        Assert.Equal(11, GetNominalNavWidth(profile));
        profile.directionMode = RoadDirectionMode.OneWay;
        Assert.Equal(6, GetNominalNavWidth(profile));
    }

    /// <summary>
    /// One profile can have several faults, reported in this order. In the last case 1 m is shared
    /// by 11 lanes, about 0.09 m each.
    /// </summary>
    [Theory]
    [InlineData(0, 4, 1, 10)]
    [InlineData(0, 4, 0, 0, ": lane count must be at least 1.", ": speed must be positive.")]
    [InlineData(4, 4, 1, 10, ": spline-space drivable limits are inverted or empty.")]
    [InlineData(0, 1, 11, 10, ": derived lane width must be at least 0.1 m.")]
    public void Faults_of_a_road_profile_are_reported(float min, float max, int lanes, float speed, params string[] faults)
    {
        var messages = new List<string>();
        ValidateDirectionLayout("Lane", "forward", new(min, max, 0, lanes, speed), messages);
        Assert.Equal(faults.Select(fault => "Lane forward" + fault), messages);
    }

    [Fact]
    public void A_navigation_exclusion_covers_child_objects_only_if_told_to()
    {
        GameLoop.Begin();
        var district = new SceneObject("District");
        var road = new SceneObject("Road", district);
        var exclude = district.Add<NavExclude>();
        Assert.True(NavExclude.Covers(road));
        exclude.includeChildren = false;
        // The object that carries the exclusion stays covered; only its child is released.
        Assert.Equal((false, true), (NavExclude.Covers(road), NavExclude.Covers(district)));
    }

    [Fact]
    public void A_course_line_is_sampled_from_its_spline_at_regular_distances()
    {
        GameLoop.Begin();
        var line = new SceneObject("Course").Add<SplineRoadLineSource>(course => course.Source = new SceneObject("Spline").Add<SplineContainer>());
        line.Source!.Transform.Position = new(0, 5, 100);
        line.BuildPoints();
        Assert.Empty(line.Points);
        line.Source.Knots.AddRange([Vector3.Zero, new(0, 0, 50), new(0, 0, 100)]);
        line.BuildPoints();
        // Points lie 14 m apart, and the end at 100 is added although it is just 2 m after the
        // last.
        Assert.Equal([0, 14, 28, 42, 56, 70, 84, 98, 100], line.Points.Select(point => (int)MathF.Round(point.distance)));
        // Points are in world space: the last knot at z = 100 is moved by the spline's position to
        // (0, 5, 200).
        Assert.Equal((100, new(0, 5, 200), Vector3.UnitY), (MathF.Round(line.Length), line.Points[^1].position, line.Points[^1].surfaceUp));
    }
}
