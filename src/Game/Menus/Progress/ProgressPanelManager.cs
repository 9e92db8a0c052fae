/*
 * Builds the progress panel and switches between its three pages, of which ChooseTab leaves one
 * active. Build creates the pages switched off, along with the list of places that lead to them.
 * ShowTab chooses a page and then opens the panel, and the page draws itself when it is enabled.
 * In every frame the figures beside the places are read anew from the managers of the tasks, the
 * daily reward and the adverts. CountReady sums up what can be claimed, for callers that need only
 * the number.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Adverts;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>The tabs for tasks, the daily reward and rewards for adverts, both in the menu and over the road.</summary>
[OnlyOne]
public sealed class ProgressPanelManager : Component
{
    /// <summary>
    /// The values are indexes into TabPanels and Places, so the enum and both lists in Build must
    /// keep the same order. Frame also addresses the daily reward as Places[1].
    /// </summary>
    public enum Tab { Tasks, DailyReward, Watch }

    [Needed] public SceneObject progressPanelRoot = null!, categoryPanel = null!;
    [Needed] public SceneObject Veil = null!; // over the road; the menu is dark enough
    [Needed] public SceneObject[] TabPanels = null!;
    [Needed] public PlaceLook[] Places = null!;
    public Tab defaultTab = Tab.Tasks;

    public static ProgressPanelManager? Instance => Only<ProgressPanelManager>.Living;

    public static void Build(Area screen)
    {
        AddShades(screen);
        var veil = screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0));
        veil.Area.Fill();
        SceneObject[] tabs = [Page<DailyTasksPanelManager>("Tasks"), Page<DailyRewardPanelManager>("Daily reward"), Page<WatchRewardsPanelManager>("Watch")];
        var places = screen.Column(2, "Places").Hang(At.TopLeft, 296, x: Surfaces.Margin, y: 96);
        screen.Object.Add<ProgressPanelManager>(panel =>
        {
            (panel.progressPanelRoot, panel.Veil, panel.categoryPanel, panel.TabPanels) = (screen.Object, veil.Object, places.Object, tabs);
            // The places are made here and not beside the pages above, because their click
            // handlers are methods of the new panel.
            panel.Places =
            [
                places.Place("Tasks", Icons.Tasks, panel.ShowTasks), places.Place("Daily reward", Icons.Gift, panel.ShowDailyReward),
                places.Place("Watch", Icons.Watch, panel.ShowWatch),
            ];
        });

        SceneObject Page<T>(string name) where T : ProgressPage, new()
        {
            var page = screen.Child<T>(name).Object;
            Area.Of(page).Fill();
            // The page stays off until ChooseTab picks it.
            page.SetActive(false);
            return page;
        }
    }

    static void AddShades(Area screen)
    {
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.8f);
        left.Area.Pillar(0, 400);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.8f);
        below.Area.Band(0, 330);
    }

    /// <summary>
    /// Decided each time the panel is enabled, since the same panel serves the menu and the road.
    /// It does not follow a change while the panel stays open.
    /// </summary>
    protected override void Enabled() => Veil.SetActive(!GameState.IsInMenu);

    /// <summary>An advert that becomes ready after the panel was closed is not shown.</summary>
    protected override void Disabled()
    {
        // Adverts can be requested under either placement, so both waits are cancelled. Changing
        // tabs does not disable this component, so that alone does not come through here.
        AdsManager.CancelRewardedWaitIfAny(WatchRewardsPanelManager.Placement);
        AdsManager.CancelRewardedWaitIfAny(DailyTasksPanelManager.Placement);
    }

    // ---- the three tabs

    public void ShowTab(Tab tab, bool showCategory)
    {
        ChooseTab(tab, showCategory);
        progressPanelRoot.SetActive(true);
    }

    /// <summary>Call it before the panel opens. Otherwise the previous tab would be enabled first, and just showing the daily reward starts its day.</summary>
    public void ChooseTab(Tab tab, bool showCategory)
    {
        // Hides only the list of places; the page is switched either way.
        categoryPanel.SetActive(showCategory);
        for (int i = 0; i < TabPanels.Length; i++)
        {
            TabPanels[i].SetActive(i == (int)tab);
            Places[i].IsHere = i == (int)tab;
        }
    }

    public void ShowDefaultTab() => ShowTab(defaultTab, showCategory: true);
    public void ShowTasks() => ShowTab(Tab.Tasks, showCategory: true);
    public void ShowDailyReward() => ShowTab(Tab.DailyReward, showCategory: true);
    public void ShowWatch() => ShowTab(Tab.Watch, showCategory: true);

    /// <summary>Closes the panel, and returns to the road or to the main menu.</summary>
    public void CloseFromCurrentContext()
    {
        // Over the road the canvas manager must exist, whereas in the menu a missing transition
        // manager means that nothing happens.
        if (!GameState.IsInMenu) CanvasElementsManager.Instance!.CloseProgressPanel();
        else MenuTransitionManager.Instance?.GoToMainMenu();
    }

    // ---- the figures on the tabs

    protected override void Frame()
    {
        // If a manager does not exist, its place keeps the figure it had.
        if (DailyTasksManager.Instance is { } tasks) Tell(Tab.Tasks, CountClaims(tasks), "ready");
        // A day is either waiting or not, so there is no number to pass to Tell.
        if (DailyRewardsManager.Instance is { } days)
            (Places[1].Figure, Places[1].Calls) = days.IsRewardWaiting ? ("Ready", true) : ("", false);
        // With 5 rewards of which 2 are claimed, this shows "3 left"; with none left the figure is
        // empty.
        if (WatchRewardsManager.Instance is { } adverts)
            Tell(Tab.Watch, adverts.CurrentRewardCount - adverts.ClaimedCount, "left");
    }

    /// <summary>The number of rewards that can be claimed now.</summary>
    public static int CountReady()
    {
        // Two finished tasks, the bonus and a waiting day make 4. Adverts still to be watched are
        // not counted.
        int ready = DailyTasksManager.Instance != null ? CountClaims(DailyTasksManager.Instance) : 0;
        return DailyRewardsManager.Instance?.IsRewardWaiting == true ? ready + 1 : ready;
    }

    static int CountClaims(DailyTasksManager tasks)
    {
        // The bonus counts as one claim beside the tasks. A slot that is null does not match the
        // pattern below and is skipped.
        int ready = tasks.CanClaimBonus ? 1 : 0;
        for (int i = 0; i < tasks.TotalTaskSlots; i++)
            if (tasks.GetSlot(i) is { IsCompleted: true, IsClaimed: false }) ready++;
        return ready;
    }

    /// <summary>
    /// Only tasks make their place call for attention; adverts show their number quietly. A count
    /// of zero or less clears the figure.
    /// </summary>
    void Tell(Tab tab, int count, string word) =>
        (Places[(int)tab].Figure, Places[(int)tab].Calls) = (count > 0 ? $"{count} {word}" : "", tab == Tab.Tasks && count > 0);
}
