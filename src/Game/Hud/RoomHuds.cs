/*
 * Builds the panels for a room challenge and for the timing of a standing start. The Build methods
 * put a driver display and sample values on a screen, while AddChallenge and AddTiming take their
 * contents as arguments and return the parts that change, so that the caller can update them
 * without building the panel again.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud;

/// <summary>What goes on in the room, and the stopwatch, on the right.</summary>
public static class RoomHuds
{
    /// <summary>
    /// AddResult compares with this text to pick the faint style, so a missing time must be passed
    /// exactly like this.
    /// </summary>
    const string NoTime = "--";

    public static readonly RankedPlayer[] Ranks = [new(1, "Jonas", "412"), new(2, "You", "388", true), new(3, "Ada Lind", "251")];

    public static void BuildChallenge(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        AddChallenge(screen, "Hold the longest non-stop drift!", "2:06", 0.42f, Ranks);
    }

    /// <summary>The winners hear of it at once, wherever they are. Over the road, toasts stand lower: where news do.</summary>
    public static void BuildChallengeOver(Area screen)
    {
        DrivingHud.AddDriver(screen, 86);
        SkillHuds.AddDrift(screen, SkillHuds.Combo);
        var toasts = screen.Child("Toasts").Fill(top: 70);
        Dialogs.AddResult(toasts, "CHALLENGE IS OVER", "You took 2nd place", "3 <sprite=2>");
    }

    /// <summary>The last seconds are red and lean.</summary>
    public static (Text Objective, Text Time, LaneLine Fill, Area Ranks) AddChallenge(
        Area screen, string objective, string time, float left, IEnumerable<RankedPlayer> players)
    {
        // The lane shows the same share: 0.42 gives an upright clock in the normal colour, 0.05 a
        // leaning one in the falling colour. This is decided once, while building; a caller that
        // updates the clock later has to change its look too.
        bool isLate = left < 0.1f;
        var panel = screen.In(HudZone.Room, "Challenge").Panel("Challenge", padding: 12, gap: 9);
        var head = panel.Row(12);
        var words = head.Text(objective, Letters.BodyBold);
        (words.Wraps, words.SmallestSize, words.Area.Grow, words.Area.SizeDelta) = (true, 11, 1, new(0, 42)); // two lines
        var clock = head.Running(time, Letters.Title, isLate ? 0.7f : 0, isLate ? Ink.Falling : null);
        clock.HasShadow = false;
        var fill = panel.Lane(left);
        (fill.Thickness, fill.Dash) = (3, 16);
        // The ranks get a column of their own, which is returned, so they can be replaced without
        // touching the clock or the lane.
        var ranks = panel.Column(4);
        ranks.Ranks(players);
        return (words, clock, fill, ranks);
    }

    // ---- timing of a standing start

    public static void BuildTiming(Area screen)
    {
        DrivingHud.AddDriver(screen, 163);
        AddTiming(screen, "163 KPH", [("0-100 KPH", "4.82s"), ("0-200 KPH", NoTime), ("400 M", NoTime)], "Reset");
    }

    public static (Text Speed, Text[] Times, Button Again, Button Exit) AddTiming(
        Area screen, string speed, (string Name, string Time)[] results, string button)
    {
        var panel = screen.In(HudZone.Timing, "Timing").Panel("Timing", padding: 12, gap: 6);
        var head = panel.Row(8);
        head.Icon(Icons.SpeedCheck, 20);
        var now = head.Running(speed, Letters.Lead);
        now.HasShadow = false;
        head.Spring();
        var again = head.Button(button);
        // Measured from the label given here, plus 22 for the margins; a longer label set later
        // would need a new width.
        again.Area.SizeDelta = new(Pen.WidthOf(button, Letters.LabelBold) + 22, 30);
        var exit = head.IconButton(Icons.Close, 30);
        // Each call of AddResult also adds a row to the panel, so the rows stand below the head in
        // the order of the results, and Times[i] belongs to results[i].
        return (now, [.. results.Select(AddResult)], again, exit);

        Text AddResult((string Name, string Time) result)
        {
            var row = panel.Row(8);
            row.Text(result.Name, Letters.Label, Ink.Soft).Area.Grow = 1;
            return result.Time == NoTime ? row.Text(NoTime, Letters.Lead, Ink.Faint) : row.Text(result.Time, Letters.Lead.Running());
        }
    }
}
