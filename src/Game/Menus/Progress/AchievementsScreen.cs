/*
 * Shows a list of achievements under a line that counts the completed ones. Build prepares the
 * screen with the fixed entries and passes its sheet to AddList, which is public and takes
 * whatever list the caller has. AddList draws the count and the lane, then calls AddRow for each
 * entry in the order given. Nothing is sorted, so the caller decides what stands first.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Progress;

/// <summary>Something to reach once.</summary>
/// <param name="Part">0 to 1</param>
public readonly record struct Achievement(Icon Icon, string Title, string Content, float Part, string Reward, bool IsCompleted = false);

/// <summary>What has been reached, and how far the rest is.</summary>
public static class AchievementsScreen
{
    /// <summary>
    /// IsCompleted is set apart from Part: a Part of 1 alone does not make an entry count as
    /// completed.
    /// </summary>
    static readonly Achievement[] all =
    [
        new(Icons.Cruise, "Past three hundred", "Drive 300 km/h", 1, "<sprite=1> 10", true),
        new(Icons.Drift, "Sideways home", "Drift 50 km in all", 1, "<sprite=0> 40,000", true),
        new(Icons.Garage, "Full house", "Own ten cars", 0.6f, "<sprite=2> 15"),
        new(Icons.Map, "Every road", "See all roads of the island", 0.83f, "<sprite=1> 25"),
        new(Icons.Jump, "No wheels on the ground", "Fly for 100 m in one jump", 0.71f, "<sprite=0> 60,000"),
        new(Icons.Players, "Never alone", "Win 50 online races", 0.76f, "<sprite=2> 20"),
        new(Icons.Night, "Night owl", "Drive 500 km between midnight and dawn", 0.18f, "<sprite=1> 12"),
        new(Icons.Wash, "Spotless", "Wash a car 25 times", 0.04f, "<sprite=0> 15,000"),
    ];

    public static void Build(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 92);
        screen.Head("Achievements", "Profile");
        screen.Wallet(1_284_500, 320, 85);
        AddList(sheet, all);
    }

    public static ScrollView AddList(Area sheet, IReadOnlyList<Achievement> achievements)
    {
        int done = achievements.Count(achievement => achievement.IsCompleted);
        var head = sheet.Row(14);
        head.Text($"{done} of {achievements.Count}", Letters.BodyBold);
        // The cast forces a division with fractions: 2 of 8 gives 0.25, where whole numbers would
        // give 0 until the last one is done.
        head.Lane(done / (float)achievements.Count, Ink.Ember).Area.Grow = 1;
        var list = sheet.List(8);
        Area.Of(list).Grow = 1;
        foreach (var achievement in achievements) AddRow(list.Content, achievement);
        return list;
    }

    /// <summary>
    /// A completed entry gets a gold sign and a check; an open one gets a steel sign, its reward
    /// and a lane.
    /// </summary>
    static void AddRow(Area list, Achievement achievement)
    {
        bool isDone = achievement.IsCompleted;
        var row = list.Panel(achievement.Title, Ground.Card, 0).Row(14);
        (row.Grow, row.Object.Get<Row>()!.Padding) = (1, new(12, 11));
        row.Signboard(achievement.Icon, isDone ? Ink.Gold : Ink.Steel, 44);
        var words = row.Column(3);
        words.Grow = 1;
        var line = words.Row(8);
        var title = line.Text(achievement.Title, Letters.BodyBold);
        (title.Cuts, title.Area.Grow) = (true, 1);
        if (isDone) line.Icon(Icons.Check, 16, Ink.Rising);
        else line.Text(achievement.Reward, Letters.LabelBold);
        words.Text(achievement.Content, Letters.Label, Ink.Soft).Wraps = true;
        // Completed entries stop here, because a full lane would add nothing to the check.
        if (isDone) return;
        // Part comes from the caller and is limited here, so 1.2 is drawn as a full lane and -0.1
        // as an empty one.
        var lane = words.Lane(Math.Clamp(achievement.Part, 0, 1));
        (lane.Thickness, lane.Area.SizeDelta) = (3, new(0, 9));
    }
}
