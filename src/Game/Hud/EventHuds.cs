/*
 * Lays out the widgets for an event's time and score and hands them back as tuples. Nothing is
 * kept here: the texts start empty, and whoever calls a method fills them later through the
 * returned references.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>The displays of a running event: its time and its score.</summary>
public static class EventHuds
{
    /// <summary>The run's time, and the reward that it would still earn.</summary>
    internal static (ValueLine Value, StarLane Stars, Text Reward) DrawTime(Area element)
    {
        var figure = element.Value("", 46);
        var stars = element.StarLane(1, 0, 0, 0);
        stars.Falls = true;
        var pays = element.Text("", Letters.BodyBold);
        pays.HasShadow = true;
        return (figure, stars, pays);
    }

    internal static (ValueLine Score, Text Bonus, LaneLine Fill, StarRow Stars, Text Next, Text Reward) DrawScore(Area element)
    {
        var line = element.Row(14);
        var figure = line.Value("");
        var extra = line.Running("", Letters.Lead, 0.5f, Ink.Rising);
        var fill = element.Lane(0, Ink.Ember);
        (fill.Thickness, fill.Dash, fill.Empty) = (5, 16, Ink.Night.WithAlpha(140));
        var below = element.Row(10);
        var stars = below.Stars(0, 15);
        var target = below.Text("", Letters.BodyBold);
        below.Spring();
        var pays = below.Text("", Letters.BodyBold);
        stars.HasShadow = target.HasShadow = pays.HasShadow = true;
        // Bonus, Next and Reward are all of type Text, so swapping them here would still compile
        // and show values in the wrong place.
        return (figure, extra, fill, stars, target, pays);
    }
}
