using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>What a run is about while it lasts: the start, its time, its score.</summary>
public static class EventHuds
{
    /// <summary>The value of the run, and what it still pays. Low values are red.</summary>
    /// <param name="limits">where each star goes out, as parts of the whole time</param>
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
