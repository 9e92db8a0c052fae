using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Profile;

/// <summary>What the player can still reach, the nearest first, and below it what he has reached.</summary>
public sealed class AchievementsPanelManager : Component
{
    [Needed] public Text Count = null!;
    [Needed] public LaneLine Way = null!;
    [Needed] public ScrollView List = null!;

    public static AchievementsPanelManager Build(Area sheet)
    {
        var head = sheet.Row(14);
        var count = head.Text("", Letters.BodyBold);
        var way = head.Lane(0, Ink.Ember);
        way.Area.Grow = 1;
        var list = sheet.List(8);
        Area.Of(list).Grow = 1;
        return sheet.Object.Add<AchievementsPanelManager>(panel => (panel.Count, panel.Way, panel.List) = (count, way, list));
    }

    /// <summary>How many of all are reached.</summary>
    public static (int Done, int All) CountDone() => ProgressionManager.Instance is ProgressionManager progress && progress != null
        ? (progress.Data?.UnlockedAchievements.Count ?? 0, progress.Database?.Achievements.Count ?? 0) : default;

    protected override void Enabled()
    {
        List.Content.Clear();
        var (done, all) = CountDone();
        (Count.Content, Way.Part) = ($"{done} of {all}", all > 0 ? done / (float)all : 0);
        if (all == 0) return;
        var progress = ProgressionManager.Instance!;
        var open = progress.Database!.Achievements.Where(achievement => !progress.IsAchievementUnlocked(achievement.Id));
        foreach (var achievement in open.OrderByDescending(progress.GetAchievementProgress)) AddRow(achievement, progress.GetAchievementProgress(achievement));
        foreach (var achievement in progress.Database.Achievements)
            if (progress.IsAchievementUnlocked(achievement.Id)) AddRow(achievement, null);
    }

    /// <param name="part">none once it is reached</param>
    void AddRow(AchievementDefinition achievement, float? part)
    {
        var row = List.Content.Panel(achievement.Title, Ground.Card, 0).Row(14);
        row.Object.Get<Row>()!.Padding = new(12, 11);
        row.Signboard(achievement.Icon!, part is null ? Ink.Gold : Ink.Steel, 44);
        var words = row.Column(3);
        words.Grow = 1;
        var line = words.Row(8);
        var title = line.Text(achievement.Title, Letters.BodyBold);
        (title.Cuts, title.Area.Grow) = (true, 1);
        if (part is null) line.Icon(Icons.Check, 16, Ink.Rising);
        else line.Text(achievement.Reward.ToInlineText(), Letters.LabelBold);
        words.Text(achievement.Description, Letters.Label, Ink.Soft).Wraps = true;
        if (part is not { } reached) return;
        var lane = words.Lane(reached);
        (lane.Thickness, lane.Area.SizeDelta) = (3, new(0, 9));
    }
}
