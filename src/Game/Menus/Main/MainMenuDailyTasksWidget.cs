/*
 * Shows the daily tasks on the main menu and lets the player claim their rewards. The widget
 * listens to DailyTasksManager while it is enabled: each change runs Refresh, which hands every
 * row a description and a claim action, or empties it. Frame updates the remaining time once a
 * second. A click travels from the row's button through its stored action to HandleClaimClicked,
 * which opens the tasks page and claims there.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Main;

/// <summary>The three daily tasks with their progress, and the time left for them. Rewards can be claimed here.</summary>
public sealed class MainMenuDailyTasksWidget : Component
{
    const double TimerUpdateInterval = 1; // s
    const string PlaceholderTimeText = "--:--:--";
    /// <summary>
    /// Build makes this many rows and Refresh fills as many, so rows must never be shorter.
    /// </summary>
    const int Slots = 3;

    [Needed] public Text timeLeftText = null!;
    [Needed] public MainMenuDailyTaskRowUI[] rows = null!;

    double nextUpdate;

    /// <summary>
    /// Null until the manager exists and is ready. It is read afresh at each use, so callers must
    /// allow for null each time.
    /// </summary>
    static DailyTasksManager? Tasks => DailyTasksManager.Instance is { } tasks && tasks.IsRuntimeReady ? tasks : null;

    public static void Build(Area screen)
    {
        var panel = screen.Panel("Tasks of the day", padding: 14, gap: 6).Hang(At.TopRight, 276, x: Surfaces.Margin, y: 84);
        var head = panel.Row(8);
        head.SizeDelta = new(0, 24);
        head.Text("Today", Letters.BodyBold).Area.Grow = 1;
        head.Icon(Icons.Clock, 13, Ink.Soft);
        var time = head.Text("", Letters.Label, Ink.Soft);
        MainMenuDailyTaskRowUI[] rows = [.. Enumerable.Range(0, Slots).Select(_ => MainMenuDailyTaskRowUI.New(panel))];
        screen.Object.Add<MainMenuDailyTasksWidget>(widget => (widget.timeLeftText, widget.rows) = (time, rows));
    }

    protected override void Enabled()
    {
        DailyTasksManager.OnReady += HandleDailyTasksReady;
        // The manager may have been there before this widget, with OnReady already past. If it is
        // present but not ready, the rows stay empty until OnReady comes.
        if (DailyTasksManager.Instance is { } tasks) HandleDailyTasksReady(tasks);
        // Makes the next Frame write the time at once, without waiting for a second to pass.
        nextUpdate = 0;
        Refresh();
    }

    protected override void Disabled()
    {
        // OnReady is static and would otherwise keep calling this widget, and keep it in memory.
        DailyTasksManager.OnReady -= HandleDailyTasksReady;
        if (DailyTasksManager.Instance is { } tasks) StopListening(tasks);
    }

    void HandleDailyTasksReady(DailyTasksManager tasks)
    {
        // Enabled and OnReady can both lead here for the same manager. Removing first, which does
        // nothing if there is no subscription, keeps Refresh from being attached twice.
        StopListening(tasks);
        tasks.OnChanged += Refresh;
        tasks.OnTasksRefreshed += Refresh;
        Refresh();
    }

    void StopListening(DailyTasksManager tasks)
    {
        tasks.OnChanged -= Refresh;
        tasks.OnTasksRefreshed -= Refresh;
    }

    protected override void Frame()
    {
        // Unscaled time goes on even if the game's time is slowed or stopped.
        if (Clock.UnscaledTime < nextUpdate) return;
        nextUpdate = Clock.UnscaledTime + TimerUpdateInterval;
        var left = Tasks is DailyTasksManager tasks ? tasks.TimeUntilRefresh : TimeSpan.Zero;
        // Takes the total hours, since the Hours part starts again at 0 after each day: 1 day, 2
        // hours, 3 minutes and 4 seconds read 26:03:04. With no time left or no manager, the
        // placeholder stands.
        timeLeftText.Content = left > TimeSpan.Zero ? $"{(int)left.TotalHours}:{left.Minutes:D2}:{left.Seconds:D2}" : PlaceholderTimeText;
        // Waits until the loading screen is gone, so that the message does not appear behind it.
        if (Tasks != null && (LoadingScreenSingleton.Instance == null || !LoadingScreenSingleton.Instance.isVisible)) Tasks.TellLostRewards();
    }

    void Refresh()
    {
        for (int i = 0; i < Slots; i++)
        {
            // Each claim action needs its own copy; the shared i would be 3 by the time of a
            // click.
            int slot = i;
            if (Tasks is DailyTasksManager tasks && DailyTasksPanelManager.Describe(tasks, tasks.GetSlot(i)) is { } task)
                rows[i].SetData(task, () => HandleClaimClicked(slot));
            else rows[i].SetEmpty();
        }
    }

    static void HandleClaimClicked(int slotIndex)
    {
        // The page opens even if the claim then fails; ShowWon runs only after a successful one.
        MenuTransitionManager.Instance!.GoToTasks();
        if (Tasks is DailyTasksManager tasks && tasks.TryClaimTask(slotIndex, out var won)) ProgressPage.ShowWon(won);
    }
}

/// <summary>One task: its description, its progress and, when it is completed, the button for the reward.</summary>
public sealed class MainMenuDailyTaskRowUI : Component
{
    [Needed] public Text taskNameText = null!, progressText = null!;
    [Needed] public Button claimButton = null!;
    [Needed] public LaneLine progressFillImage = null!;

    Action? _onClaimClicked;

    public static MainMenuDailyTaskRowUI New(Area panel)
    {
        var place = panel.Column(4, "Task");
        var line = place.Row(8);
        line.SizeDelta = new(0, 30); // two lines
        var name = line.Text("", Letters.Micro);
        (name.Wraps, name.SmallestSize, name.Area.Grow) = (true, 10, 1);
        var progress = line.Text("", Letters.Label);
        var claim = line.Button("Claim", kind: ButtonKind.Paper);
        claim.Area.SizeDelta = new(0, 26);
        var lane = place.Lane(0, Ink.Ember);
        (lane.Dash, lane.Gap) = (12, 3);
        // Sets the fields in the callback, because Created already uses claimButton.
        return place.Object.Add<MainMenuDailyTaskRowUI>(row =>
            (row.taskNameText, row.progressText, row.claimButton, row.progressFillImage) = (name, progress, claim, lane));
    }

    /// <summary>
    /// Subscribes once and looks up the action at each click. SetData can thus replace the action
    /// on every refresh without handlers piling up on the button.
    /// </summary>
    protected override void Created() => claimButton.Clicked += () => _onClaimClicked?.Invoke();

    public void SetData(TaskCard task, Action onClaimClicked)
    {
        _onClaimClicked = onClaimClicked;
        taskNameText.Content = task.Description;
        taskNameText.Color = task.State == TaskState.Claimed ? Ink.Soft : Ink.Text;
        progressText.Content = task.Progress;
        // The state decides what is seen: an open task shows its progress, a claimable one the
        // button, and a claimed one neither, only its name in the softer colour.
        progressText.Object.SetActive(task.State == TaskState.Open);
        progressFillImage.Part = Math.Clamp(task.Part, 0, 1);
        claimButton.Object.SetActive(task.State == TaskState.Claimable);
    }

    public void SetEmpty()
    {
        // Drops the old action, so that an empty row cannot claim the task it showed before.
        _onClaimClicked = null;
        taskNameText.Content = progressText.Content = "";
        progressFillImage.Part = 0;
        claimButton.Object.SetActive(false);
    }
}
