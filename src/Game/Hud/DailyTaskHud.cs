using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Hud;

/// <summary>
/// Shows the daily tasks over the road: introduces new ones, reports progress, and hands out rewards on the spot. One message at a time: completed tasks
/// come first, then new ones, then progress.
/// </summary>
public sealed class DailyTaskHud : HudEntity
{
    const int Slots = 3;
    const float BarSweepSeconds = 0.5f;

    static string? _lastIntroducedTaskSet;

    [Needed] public SceneObject contentRoot = null!, part0 = null!, part1 = null!; // the message, and the reward after it
    [Needed] public Signboard iconImage = null!, AwardIcon = null!;
    [Needed] public Text statusText = null!, targetText = null!, awardText = null!;
    [Needed] public LaneLine barFill = null!;
    [Needed] public Button claimButton = null!;
    public float introDelay = 1.5f, messageDuration = 2.5f, rewardDuration = 3; // seconds of real time

    readonly bool[] _slotWasCompleted = new bool[Slots], _progressSlotQueued = new bool[Slots];
    readonly float[] _lastShownFill = new float[Slots];
    readonly DailyTaskProgressUpdate[] _latestProgress = new DailyTaskProgressUpdate[Slots];
    readonly Queue<int> _completedSlotQueue = [], _introSlotQueue = [], _progressSlotQueue = [];
    Routine? _sequenceRoutine, _introDelayRoutine;
    int _introCount, _pendingSlotIndex = -1;
    int _stepSlotIndex = -1, _introducedSlot = -1; // the slot whose progress or introduction is shown, or −1
    (float From, float To) _fill;
    string? _pendingTaskId, _rememberedTaskSet;

    public override bool IsSaidOnce => true;

    static DailyTasksManager? Tasks => DailyTasksManager.Instance?.IsRuntimeReady == true ? DailyTasksManager.Instance : null;

    public static DailyTaskHud Build(Area screen)
    {
        var place = screen.In(HudZone.Notice, "Task");
        var content = place.Column(0, "Content");
        var message = content.Panel("Message", padding: 12).Row(14);
        var icon = message.Signboard(Icons.Tasks, Ink.Steel);
        var words = message.Column(5);
        words.Grow = 1;
        var status = words.Text("", Letters.Label, Ink.Soft);
        var target = words.Text("", Letters.BodyBold);
        target.Wraps = true;
        var bar = words.Lane(0, Ink.Ember);

        var reward = content.Panel("Reward", padding: 12).Row(14);
        var awardIcon = reward.Signboard(Icons.Tasks, Ink.Success);
        var award = reward.Text("", Letters.Lead);
        award.Area.Grow = 1;
        var claim = reward.Button("Claim", kind: ButtonKind.Paper, hint: RoadKeys.Yes);
        claim.Area.SizeDelta = new(0, 42);
        claim.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (claim, Key.Y, PadButton.Up));
        return place.Object.Add<DailyTaskHud>(hud =>
        {
            (hud.contentRoot, hud.part0, hud.part1) = (content.Object, message.Object.Parent!, reward.Object.Parent!);
            (hud.iconImage, hud.statusText, hud.targetText, hud.barFill) = (icon, status, target, bar);
            (hud.AwardIcon, hud.awardText, hud.claimButton) = (awardIcon, award, claim);
            (hud.zoneId, hud.priority) = ((int)HudZone.Notice, 1); // messages and invitations from players come first
            content.Object.SetActive(false);
        });
    }

    protected override void OnCreated() => claimButton.Clicked += ClaimPending;

    /// <summary>Also called again after a more important message has interrupted this one; it then gets its full time again.</summary>
    protected override void OnShow()
    {
        contentRoot.SetActive(true);
        if (_stepSlotIndex >= 0) TellStep(_stepSlotIndex);
        _sequenceRoutine = StartRoutine(Play());
    }

    protected override void OnHide()
    {
        StopRoutine(_sequenceRoutine);
        contentRoot.SetActive(false);
    }

    protected override void Enabled()
    {
        DailyTasksManager.OnReady += Follow;
        if (Tasks is DailyTasksManager tasks && tasks != null) Follow(tasks);
    }

    protected override void Disabled()
    {
        DailyTasksManager.OnReady -= Follow;
        if (DailyTasksManager.Instance != null) Unfollow(DailyTasksManager.Instance);
        StopRoutine(_introDelayRoutine);
        if (TopHudController.Instance?.HasHeard(this) == true && _pendingSlotIndex >= 0) _completedSlotQueue.Enqueue(_pendingSlotIndex);
        foreach (int slot in _completedSlotQueue) _slotWasCompleted[slot] = false; // not read yet, so it is shown again
        bool isIntroducing = _introducedSlot >= 0 && TopHudController.Instance?.HasHeard(this) == true;
        var (toIntroduce, all) = (isIntroducing ? [_introducedSlot, .. _introSlotQueue] : _introSlotQueue.ToArray(), _introCount);
        ClearFeedback();
        foreach (int slot in toIntroduce) _introSlotQueue.Enqueue(slot);
        _introCount = all;
    }

    /// <summary>An unfinished introduction starts again with the next drive.</summary>
    protected override void Destroyed()
    {
        if (_introSlotQueue.Count > 0) _lastIntroducedTaskSet = null;
    }

    void Follow(DailyTasksManager tasks)
    {
        Unfollow(tasks);
        tasks.OnChanged += HandleChanged;
        tasks.OnTasksRefreshed += HandleRefreshed;
        tasks.OnTaskProgressed += HandleProgressed;
        if (tasks.TaskSetId == _rememberedTaskSet) HandleChanged(); // the open chat hid this display; now show what was completed meanwhile
        else RememberCompleted(tasks);
        ScheduleIntro(tasks);
    }

    void Unfollow(DailyTasksManager tasks)
    {
        tasks.OnChanged -= HandleChanged;
        tasks.OnTasksRefreshed -= HandleRefreshed;
        tasks.OnTaskProgressed -= HandleProgressed;
    }

    // ---- what happens to the tasks

    void HandleChanged()
    {
        if (Tasks is not DailyTasksManager tasks || tasks == null) return;
        for (int i = 0; i < Slots; i++)
            if (tasks.GetSlot(i) is { IsCompleted: true, IsClaimed: false } && !_slotWasCompleted[i]) _completedSlotQueue.Enqueue(i);
        RememberCompleted(tasks);
        if (tasks.GetSlot(_pendingSlotIndex) is { IsClaimed: true }) GoOn();
        else TryShowNextFeedback();
    }

    void RememberCompleted(DailyTasksManager tasks)
    {
        _rememberedTaskSet = tasks.TaskSetId;
        for (int i = 0; i < Slots; i++) _slotWasCompleted[i] = tasks.GetSlot(i) is { IsCompleted: true };
    }

    void HandleRefreshed()
    {
        if (Tasks is not DailyTasksManager tasks || tasks == null) return;
        ClearFeedback();
        RememberCompleted(tasks);
        ScheduleIntro(tasks);
    }

    void ClearFeedback()
    {
        RequestHide();
        _completedSlotQueue.Clear();
        _introSlotQueue.Clear();
        _progressSlotQueue.Clear();
        _introCount = 0;
        Array.Clear(_progressSlotQueued);
        Array.Clear(_lastShownFill);
    }

    /// <summary>If a task progresses several times while something else is shown, only the latest progress is reported.</summary>
    void HandleProgressed(DailyTaskProgressUpdate update)
    {
        _latestProgress[update.SlotIndex] = update;
        QueueStep(update.SlotIndex);
        TryShowNextFeedback();
    }

    void QueueStep(int slotIndex)
    {
        if (!_progressSlotQueued[slotIndex]) _progressSlotQueue.Enqueue(slotIndex);
        _progressSlotQueued[slotIndex] = true;
    }

    /// <summary>Introduces each task set once per run of the game.</summary>
    void ScheduleIntro(DailyTasksManager tasks)
    {
        if (string.IsNullOrEmpty(tasks.TaskSetId) || tasks.TaskSetId == _lastIntroducedTaskSet) return;
        StopRoutine(_introDelayRoutine);
        _introDelayRoutine = StartRoutine(Introduce(tasks.TaskSetId));
    }

    IEnumerator<Wait> Introduce(string taskSet)
    {
        while (LoadingScreenSingleton.Instance?.isVisible == true) yield return Wait.NextFrame;
        if (introDelay > 0) yield return Wait.RealSeconds(introDelay);
        _introDelayRoutine = null;
        _lastIntroducedTaskSet = taskSet;
        if (Tasks != null) Tasks.TellLostRewards();
        _introSlotQueue.Clear();
        for (int i = 0; i < Slots; i++)
            if (Tasks is DailyTasksManager tasks && tasks != null && tasks.GetSlot(i) is { IsCompleted: false }) _introSlotQueue.Enqueue(i);
        _introCount = _introSlotQueue.Count;
        TryShowNextFeedback();
    }

    // ---- one message after the other

    void TryShowNextFeedback()
    {
        if (_stepSlotIndex >= 0 && !IsVisible) WithdrawStep();
        if (TopHudController.Instance?.HasHeard(this) == true || Tasks is not DailyTasksManager tasks || tasks == null) return;
        _introducedSlot = -1;
        while (_completedSlotQueue.TryDequeue(out int slot))
            if (TryShowCompleted(tasks, slot)) return;
        while (_introSlotQueue.TryDequeue(out int slot))
            if (TryShowIntro(tasks, slot)) return;
        while (_progressSlotQueue.TryDequeue(out int slot))
            if (TryShowProgress(tasks, slot)) return;
    }

    /// <summary>Takes back a progress message that is still waiting for its turn, because its figures may be out of date.</summary>
    void WithdrawStep()
    {
        if (TopHudController.Instance?.HasHeard(this) != true) return;
        RequestHide();
        QueueStep(_stepSlotIndex);
    }

    bool TryShowCompleted(DailyTasksManager tasks, int slotIndex)
    {
        var slot = tasks.GetSlot(slotIndex);
        if (slot is not { IsCompleted: true, IsClaimed: false } || !TryDescribe(tasks, slot, out var task, out string body, out var reward)) return false;
        (_pendingSlotIndex, _pendingTaskId) = (slotIndex, task.Id);
        awardText.Content = reward.ToInlineText();
        AwardIcon.Icon = task.Icon!;
        claimButton.IsInteractable = true;
        Show(slotIndex, "DAILY TASK COMPLETED!", task, body, 1, showReward: true);
        return true;
    }

    bool TryShowIntro(DailyTasksManager tasks, int slotIndex)
    {
        var slot = tasks.GetSlot(slotIndex);
        if (slot is not { IsCompleted: false } || !TryDescribe(tasks, slot, out var task, out string body, out _)) return false;
        _introducedSlot = slotIndex;
        Show(slotIndex, $"TODAY'S TASK {_introCount - _introSlotQueue.Count}/{_introCount}", task, body, tasks.GetTaskProgress(slot));
        return true;
    }

    bool TryShowProgress(DailyTasksManager tasks, int slotIndex)
    {
        _progressSlotQueued[slotIndex] = false;
        var task = _latestProgress[slotIndex].Definition;
        if (tasks.GetSlot(slotIndex) is not { IsCompleted: false } slot || slot.TaskId != task.Id) return false;
        Show(slotIndex, "DAILY TASK PROGRESS", task, "", tasks.GetTaskProgress(slot));
        _stepSlotIndex = slotIndex;
        if (IsVisible) TellStep(slotIndex);
        return true;
    }

    /// <summary>Shows the progress at the moment the message appears; it may have changed while the message was waiting.</summary>
    void TellStep(int slotIndex)
    {
        if (Tasks is not DailyTasksManager tasks || tasks == null || tasks.GetSlot(slotIndex) is not { } slot) return;
        var (_, task, _, target) = _latestProgress[slotIndex];
        _fill.To = _lastShownFill[slotIndex] = tasks.GetTaskProgress(slot);
        targetText.Content = TaskStatTextFormatter.DescribeProgress(task.Description, task.Stat, tasks.GetTaskCurrentValue(slot), target).ToUpperInvariant();
    }

    static bool TryDescribe(DailyTasksManager tasks, ActiveTaskState slot, out ProgressEntry task, out string body, out ProgressionReward reward)
    {
        bool isSkill = tasks.TryGetSkillTaskInfo(slot, out var skill, out reward, out float target);
        if (isSkill) (task, body) = (skill!, TaskStatTextFormatter.ApplyDescriptionPlaceholders(skill!.Description, skill.Stat, target));
        else if (tasks.TryGetQuickTaskInfo(slot, out var quick, out reward)) (task, body) = (quick!, quick!.Description);
        else (task, body) = (null!, "");
        return task is not null;
    }

    void Show(int slotIndex, string headline, ProgressEntry task, string body, float fillTo, bool showReward = false)
    {
        if (!showReward) (_pendingSlotIndex, _pendingTaskId, claimButton.IsInteractable) = (-1, null, false);
        _stepSlotIndex = -1;
        _fill = (_lastShownFill[slotIndex], fillTo);
        _lastShownFill[slotIndex] = fillTo;
        (statusText.Content, statusText.Color) = (headline, showReward ? Ink.Rising : Ink.Soft);
        (iconImage.Icon, iconImage.Color) = (task.Icon!, showReward ? Ink.Success : Ink.Steel);
        targetText.Content = body.ToUpperInvariant();
        RequestShow();
    }

    IEnumerator<Wait> Play()
    {
        part0.SetActive(true);
        part1.SetActive(false);
        for (float elapsed = 0; elapsed < messageDuration; elapsed += Clock.UnscaledFrameTime)
        {
            float part = Maths.Clamp01(elapsed / BarSweepSeconds);
            barFill.Part = Maths.Lerp(_fill.From, _fill.To, Maths.SmoothStep(part));
            yield return Wait.NextFrame;
        }
        barFill.Part = _fill.To;
        if (_pendingSlotIndex >= 0)
        {
            part0.SetActive(false);
            part1.SetActive(true);
            yield return Wait.RealSeconds(rewardDuration);
        }
        GoOn();
    }

    void GoOn()
    {
        RequestHide();
        TryShowNextFeedback();
    }

    /// <summary>Opens no screen, because the player is driving; they see the money arrive.</summary>
    void ClaimPending()
    {
        bool isThere = Tasks is DailyTasksManager tasks && tasks != null && tasks.GetSlot(_pendingSlotIndex)?.TaskId == _pendingTaskId;
        if (!isThere || !Tasks!.TryClaimTask(_pendingSlotIndex)) GoOn(); // after a claim, HandleChanged continues
    }

    static DailyTaskHud() => Statics.ResetWith(() => _lastIntroducedTaskSet = null);
}
