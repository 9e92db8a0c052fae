using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Physics;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Navigation.RoadLines;

namespace Kestrava.Game.Tests.Events;

public sealed class CourseTests
{
    /// <summary>A round course ends where it begins, and the back rows of the grid cross that line as they start.</summary>
    [Fact]
    public void Crossing_the_start_line_does_not_finish_a_race()
    {
        GameLoop.Begin();
        var (plans, courses) = EventPlaces.Load();
        foreach (var plan in plans.Where(static plan => plan.Mode.IsOnline()))
        {
            var site = new SceneObject(plan.Name).Add<CourseSite>(site => (site.Course, site.Plan) = (courses[plan.Course], plan));
            var gates = new List<EventRaceCheckpoint>();
            site.Object.FindInChildren(gates);
            Assert.True(gates.Single(static gate => gate.IsFinishLine).Order > 1, plan.Name);
        }
    }

    [Fact]
    public void Drag_racers_start_side_by_side()
    {
        var (plans, courses) = EventPlaces.Load();
        foreach (var plan in plans.Where(static plan => plan.Mode == EventMode.OnlineDragRace))
        {
            var grid = courses[plan.Course].Grid;
            var apart = Vector3.Transform(grid[1].Position - grid[0].Position, Quaternion.Conjugate(grid[0].Rotation));
            Assert.InRange(apart.Z, -0.05f, 0.05f);
            Assert.True(apart.X > 3, $"{plan.Name}: {apart.X} m between their middles");
        }
    }

    /// <summary>Photos show the posts and arches on the road, but not the arrows, lights and rewards that only guide drivers.</summary>
    [Theory, InlineData(EventMode.TimeTrial), InlineData(EventMode.DriftChallenge), InlineData(EventMode.OnlineSpeedRace)]
    public void Guidance_signs_and_lines_are_hidden_in_photos(EventMode mode)
    {
        GameLoop.Begin();
        var (plans, courses) = EventPlaces.Load();
        var plan = plans.First(plan => plan.Mode == mode);
        var site = new SceneObject(plan.Name).Add<CourseSite>(site => (site.Course, site.Plan) = (courses[plan.Course], plan));
        var lines = new List<RoadLineRenderer>();
        var signs = new List<WorldCanvas>();
        site.Object.FindInChildren(lines);
        site.Object.FindInChildren(signs);
        Assert.Equal(Layers.Marker, Assert.Single(lines).Object.Layer);
        Assert.Contains(signs, static sign => sign.FacesCamera);
        Assert.All(signs.Where(static sign => sign.FacesCamera), static sign => Assert.Equal(Layers.Marker, sign.Object.Layer));
    }

    /// <summary>The navigation may turn a driver round at a crossing, but a course that does so would lead against the drivers behind.</summary>
    [Fact]
    public void No_course_makes_a_U_turn_on_the_road()
    {
        const int Soon = 25; // points, of 4 m each
        const float OneRoad = 12; // m; hairpins are wider
        foreach (var (name, course) in EventPlaces.Load().Courses)
        {
            var line = course.Line;
            for (int i = 1; i < line.Length; i++)
                for (int j = i + 1; j < Math.Min(i + Soon, line.Length); j++)
                    Assert.False(Vector3.Distance(line[i], line[j]) < OneRoad && Vector3.Dot(Way(i), Way(j)) < -0.9f, $"{name} at {line[i]}");
            Vector3 Way(int at) => Vector3.Normalize(line[at] - line[at - 1]);
        }
    }

    /// <summary>It is drawn 5 cm above its points, which are fewer than those of the road.</summary>
    [Fact]
    public void The_line_of_a_course_does_not_cut_through_crests()
    {
        foreach (var (name, course) in EventPlaces.Load().Courses)
        {
            var line = RoadLineCourseAsset.FromRoad([.. course.Line.Select(static point => (point, Vector3.UnitY))], course.IsRound);
            float metres = 0;
            for (int i = 1; i < course.Line.Length; i++)
            {
                metres += Vector3.Distance(course.Line[i - 1], course.Line[i]);
                float below = course.Line[i].Y - RoadLineWindowBuilder.Sample(line.Points, course.IsRound, line.Length, metres).position.Y;
                Assert.True(below < 0.05f, $"{name} at {course.Line[i]}: {below:F2} m");
            }
        }
    }
}
