using Kestrava.Engine.Interface;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>What a run is about while it lasts: the start, its time, its score.</summary>
public static class EventHuds
{
    public static void BuildCountdown(Area screen)
    {
        DrivingHud.AddDriver(screen, 0);
        DrivingHud.AddLeaveEvent(screen);
        AddCountdown(screen, "2", 0.3f);
    }

    public static void BuildTime(Area screen)
    {
        DrivingHud.AddDriver(screen, 168);
        DrivingHud.AddLeaveEvent(screen);
        AddTime(screen, "Time: 42.3s", 0.58f, [0, 0.25f, 0.45f], "+ 7,500 <sprite=0>");
    }

    public static void BuildScore(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        DrivingHud.AddLeaveEvent(screen);
        AddTime(screen, "Time: 9.4s", 0.11f, [], "", isLow: true);
        AddScore(screen, "Score: 12480", "Next: 15000", 2, 0.83f, "+ 2,500 <sprite=0>", "+640");
    }

    /// <param name="kick">1 when the number has just come, 0 when it rests</param>
    public static void AddCountdown(Area screen, string content, float kick)
    {
        var hud = CountdownHud.New(screen);
        hud.Show();
        hud.Pose(content, kick);
    }

    /// <summary>The value of the run, and what it still pays. Low values are red.</summary>
    /// <param name="limits">where each star goes out, as parts of the whole time</param>
    public static (ValueLine Value, StarLane? Stars, Text Reward) AddTime(
        Area screen, string value, float part, float[] limits, string reward, bool isLow = false) =>
        DrawTime(screen.In(HudZone.EventValue, "Event value"), value, part, limits, reward, isLow);

    internal static (ValueLine Value, StarLane? Stars, Text Reward) DrawTime(
        Area element, string value, float part, float[] limits, string reward, bool isLow = false)
    {
        element.Dim();
        var figure = element.Value(value, 46, isLow ? Ink.Falling : null);
        var stars = limits.Length > 0 ? element.StarLane(part, limits) : null;
        if (stars != null) stars.Falls = true;
        var pays = element.Text(reward, Letters.BodyBold);
        pays.HasShadow = true;
        return (figure, stars, pays);
    }

    public static (ValueLine Score, Text Bonus, LaneLine Fill, StarRow Stars, Text Next, Text Reward) AddScore(
        Area screen, string score, string next, int star, float part, string reward, string bonus = "") =>
        DrawScore(screen.In(HudZone.EventScore, "Event score"), score, next, star, part, reward, bonus);

    internal static (ValueLine Score, Text Bonus, LaneLine Fill, StarRow Stars, Text Next, Text Reward) DrawScore(
        Area element, string score, string next, int star, float part, string reward, string bonus = "")
    {
        element.Dim();
        var line = element.Row(14);
        var figure = line.Value(score);
        var extra = line.Running(bonus, Letters.Lead, 0.5f, Ink.Rising);
        var fill = element.Lane(part, Ink.Ember);
        (fill.Thickness, fill.Dash, fill.Empty) = (5, 16, Ink.Night.WithAlpha(140));
        var below = element.Row(10);
        var stars = below.Stars(star, 15);
        var target = below.Text(next, Letters.BodyBold);
        below.Spring();
        var pays = below.Text(reward, Letters.BodyBold);
        target.HasShadow = pays.HasShadow = true;
        return (figure, extra, fill, stars, target, pays);
    }
}
