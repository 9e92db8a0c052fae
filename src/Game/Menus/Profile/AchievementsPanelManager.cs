/*
 * Lists the achievements with a count and a progress line above them. Build creates the widgets;
 * while the panel is enabled, ShowAll runs at once and again at each change of progression. It
 * sorts the achievements anew each time and writes them into the rows from the top, so a row
 * belongs to a position and not to an achievement.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Profile;

/// <summary>The achievements that can still be reached, the closest first, and below them those already reached.</summary>
public sealed class AchievementsPanelManager : Component
{
    [Needed] public Text Count = null!;
    [Needed] public LaneLine Way = null!;
    [Needed] public ScrollView List = null!;

    /// <summary>
    /// Rows are added when needed and reused afterwards; none is removed.
    /// </summary>
    readonly List<AchievementItemUI> items = []; // in the order in which they are shown

    public int ItemCount => items.Count;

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

    /// <summary>How many achievements are reached, and how many there are.</summary>
    public static (int Done, int All) CountDone() => ProgressionManager.Instance is { } progress
        ? (progress.Data?.UnlockedAchievements.Count ?? 0, progress.Database?.Achievements.Count ?? 0) : default;

    protected override void Enabled()
    {
        // The event tells only of later changes, so the list is also filled directly. Disabled
        // must detach the handler, because a static event would otherwise keep calling this panel.
        ProgressionManager.OnProgressionChanged += ShowAll;
        ShowAll();
    }

    protected override void Disabled() => ProgressionManager.OnProgressionChanged -= ShowAll;

    void ShowAll()
    {
        var (done, all) = CountDone();
        (Count.Content, Way.Part) = ($"{done} of {all}", all > 0 ? done / (float)all : 0);
        // Past this point the manager and its database exist, since CountDone gives a total above
        // 0 only with both.
        if (all == 0) return;
        var progress = ProgressionManager.Instance!;
        // False sorts before true, which puts the open ones first. Equal entries keep their order
        // from the database.
        var order = progress.Database!.Achievements.OrderBy(achievement => progress.IsAchievementUnlocked(achievement.Id))
            .ThenByDescending(progress.GetAchievementProgress);
        int index = 0;
        foreach (var achievement in order)
        {
            // The index never runs ahead of the count by more than this one row, so a single Add
            // is enough.
            if (index == items.Count) items.Add(AchievementItemUI.New(List.Content));
            items[index].rewardText.Content = achievement.Reward.ToInlineText();
            SetItem(index++, achievement.Icon!, achievement.Title, achievement.Description, progress.GetAchievementProgress(achievement),
                progress.IsAchievementUnlocked(achievement.Id));
        }
    }

    public void SetItem(int index, Icon icon, string title, string content, float progress01, bool completed)
    {
        if (index >= 0 && index < ItemCount) items[index].SetData(icon, title, content, progress01, completed);
        else Log.Warn($"AchievementsPanelManager: Item index {index} is not assigned.");
    }
}
