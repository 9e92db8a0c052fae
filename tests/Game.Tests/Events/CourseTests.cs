using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Tests.Events;

public sealed class CourseTests
{
    /// <summary>A round course ends where it begins, and the back rows of the grid cross that line as they start.</summary>
    [Fact]
    public void Nobody_finishes_a_race_by_starting()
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
}
