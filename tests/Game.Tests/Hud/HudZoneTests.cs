/*
 * Tests which HUD elements are visible when several ask for the same zone, and how EventScoreHud
 * shows its score and stars. xUnit creates the class anew for each test case, so the constructor
 * gives each one its own TopHudController. The tests then send requests to elements and read back
 * IsVisible.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;

namespace Kestrava.Game.Tests.Hud;

public class HudZoneTests
{
    sealed class Sign : HudEntity { }

    readonly TopHudController controller;

    public HudZoneTests()
    {
        GameLoop.Begin();
        controller = new SceneObject("zones").Add<TopHudController>();
    }

    static Sign New(int priority, int zone = 0) => new SceneObject($"{priority}").Add<Sign>(sign => (sign.zoneId, sign.priority) = (zone, priority));

    [Fact]
    public void The_element_with_the_highest_priority_shows_and_equal_ones_wait()
    {
        Sign weak = New(3), strong = New(5), equal = New(3), elsewhere = New(1, zone: 1);
        // The zone first shows weak (3), then strong (5) displaces it, while equal (3) has to
        // wait; elsewhere needs only priority 1 because nothing competes in zone 1.
        foreach (var sign in (Sign[])[weak, elsewhere, strong, equal]) sign.RequestShow();
        Assert.Equal([false, true, true, false], new[] { weak, elsewhere, strong, equal }.Select(sign => sign.IsVisible));
        strong.RequestHide();
        Assert.True(weak.IsVisible && !equal.IsVisible);
        weak.RequestHide();
        Assert.True(equal.IsVisible);
        strong.RequestShow(); // reuses a slot in front of the shown element
        Assert.True(strong.IsVisible && !equal.IsVisible);
    }

    [Fact]
    public void After_an_element_is_destroyed_its_zone_stays_empty_until_a_new_one_asks()
    {
        Sign gone = New(5), waiting = New(3), other = New(1);
        gone.RequestShow();
        waiting.RequestShow();
        gone.Object.Destroy();
        waiting.RequestShow(); // is waiting already
        Assert.False(waiting.IsVisible);
        // Priority 1 cannot win, but this new request makes the zone choose again, and it picks
        // waiting with 3.
        other.RequestShow();
        Assert.True(waiting.IsVisible && !other.IsVisible);
        controller.IsEnabled = false;
        Assert.False(waiting.IsVisible);
        other.RequestShow();
        Assert.False(other.IsVisible);
    }

    [Fact]
    public void The_event_score_is_visible_again_after_the_map_closes()
    {
        var road = Canvas.New("road").Area;
        var points = EventScoreHud.New(road);
        points.RequestShow();
        foreach (bool isBack in (bool[])[false, true])
        {
            // No second RequestShow follows, so the first request must outlast the time both
            // objects are inactive.
            road.Object.SetActive(isBack);
            controller.Object.SetActive(isBack);
            GameLoop.Step(1 / 60f);
            Assert.Equal(isBack, points.IsVisible);
        }
        points.Clear();
        GameLoop.Step(1 / 60f);
        Assert.False(points.IsVisible);
    }

    [Theory]
    [InlineData(0, 0, 1)]
    [InlineData(554, 1, 2)]
    [InlineData(1204, 2, 3)]
    [InlineData(1600, 3, 3)]
    public void An_event_star_lights_up_only_when_its_score_is_reached(int score, int won, int shown)
    {
        var points = EventScoreHud.New(Canvas.New("road").Area);
        // A score of 554 passes only 150, so one star is won and two are shown; 1600 equals the
        // last limit and wins it, and shown stops at 3.
        points.Configure(150, 1150, 1600);
        points.SetScore(score);
        Assert.Equal((won, shown), (points.stars.Won, points.stars.Shown));
    }
}
