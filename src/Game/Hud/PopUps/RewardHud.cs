/*
 * Puts earnings on the display one entry at a time. Currency and collectible events go straight to
 * the display if it is free or the amount can be merged, and into a queue otherwise. Once a shown
 * entry has had no addition for the merge window, Frame starts a routine that counts down the
 * display time, plays the leaving motion, frees the display and puts up the oldest queued entry.
 * CurrentTotal at 0 together with a false _showingCollectibleProgress marks the display as free,
 * and a set _hideCoroutine means that the shown entry is already leaving.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Roadside.Finds;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>
/// Shows what the player has just earned. Money of one currency from one source is added up while more comes; everything else waits for its turn. Finds of a
/// set are shown the same way, before the money that they bring.
/// </summary>
[OnlyOne]
public sealed class RewardHud : HudEntity
{
    /// <summary>An amount of money or, if there is a prize, the number of items found in its set.</summary>
    readonly record struct PendingReward(CurrencyType type, int amount, RewardHudEventType eventType, RewardGrant? prize = null, int total = 0);

    const float PhotoWidth = 90;
    const float ShortestLook = 0.8f; // seconds

    /// <summary>
    /// Each addition restarts both times. The display time only begins to run once the merge window
    /// has passed without another addition.
    /// </summary>
    public float mergeWindow = 0.6f, displayDuration = 2; // seconds of real time

    [Needed] public Counter rewardText = null!;
    [Needed] public IconSign rewardIcon = null!;
    [Needed] public Area photo = null!; // the car for completing a set
    [Needed] public Streaks streaks = null!;
    [Needed] public PanelMotion motion = null!;

    readonly List<PendingReward> _queuedRewards = [];
    CurrencyType _currentType;
    RewardHudEventType _currentEventType;
    bool _showingCollectibleProgress;
    double _lastAddTime;
    /// <summary>
    /// Set to displayDuration by each addition and lowered only in PlayAndHideRoutine, so a smaller
    /// value shows that the countdown has begun.
    /// </summary>
    float left; // seconds of display time left
    Routine? _hideCoroutine;

    public static RewardHud? Instance => Only<RewardHud>.Living;

    /// <summary>
    /// The sum on the display. It stays 0 while progress of a set is shown, which is why that case
    /// has its own flag.
    /// </summary>
    public int CurrentTotal { get; private set; }
    public override bool IsSaidOnce => true;

    bool MergeWindowExpired => Clock.UnscaledTime - _lastAddTime >= mergeWindow;

    public static RewardHud New(Area screen) => New<RewardHud>(screen, HudZone.Won, 3, static (hud, panel) =>
    {
        var row = panel.Row(12, 1);
        row.SizeDelta = new(0, 52);
        hud.streaks = row.Streaks(0, 60, 30);
        hud.rewardIcon = row.Icon(Icons.Drift, 28);
        hud.rewardIcon.HasShadow = true;
        hud.photo = row.Child("Photo");
        hud.photo.SizeDelta = new(PhotoWidth, CarPhoto.HeightOf(PhotoWidth));
        hud.rewardText = row.Child<Counter>("Amount", static amount => (amount.Style, amount.HasShadow) = (Letters.Headline.Running(), true));
        // Kept in a field because the hide routine starts the leaving motion itself, before it
        // asks to be hidden.
        hud.motion = panel.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.PopUp);
    });

    protected override void Enabled()
    {
        CurrencyManager.OnCurrencyAdded += HandleCurrencyAdded;
        CollectibleManager.OnProgress += ShowCollectibleProgress;
    }

    /// <summary>
    /// The events are static, so a handler left behind would still be called while the display is
    /// disabled, and would be added a second time by the next Enabled.
    /// </summary>
    protected override void Disabled()
    {
        CurrencyManager.OnCurrencyAdded -= HandleCurrencyAdded;
        CollectibleManager.OnProgress -= ShowCollectibleProgress;
    }

    // ---- more money

    void HandleCurrencyAdded(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        // Only Default rewards can be left out here; drifts, jumps and prop impacts are shown even
        // when a screen covers the road.
        bool isTold = eventType == RewardHudEventType.Default && CanvasElementsManager.CoversRoad
            && !CanvasElementsManager.Instance!.IsMinimapVisible; // the open screen, for example the store, shows it itself
        if (amount < 1 || isTold) return;
        if (CanMergeIntoCurrentReward(type, eventType)) AddToCurrentReward(type, amount, eventType);
        else
        {
            // The queue only advances when the shown entry leaves, so an entry whose merge window
            // is over is sent off right away.
            QueueReward(type, amount, eventType);
            if (IsVisible && MergeWindowExpired) BeginToLeave();
        }
    }

    /// <summary>This also applies while the display waits for its zone, because different currencies must not be added up.</summary>
    bool CanMergeIntoCurrentReward(CurrencyType type, RewardHudEventType eventType)
    {
        if (_showingCollectibleProgress) return false;
        // Progress was ruled out above, so a total of 0 means that nothing is shown and any
        // currency may start a new sum.
        if (CurrentTotal == 0) return true;
        bool isRead = _hideCoroutine is not null || left < displayDuration; // otherwise the player would read a part of it twice
        if (isRead || type != _currentType || eventType != _currentEventType) return false;
        // A sum that is not visible yet keeps growing without a time limit. A visible one takes 30
        // more that come 0.4 s after the last addition, but not 0.8 s after it, as the window is
        // 0.6 s.
        return !IsVisible || !MergeWindowExpired;
    }

    void QueueReward(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        // Only the last entry is compared, which keeps the order of arrival: 100 and then 50 of
        // the same type and event become one entry of 150, but two if something else came between
        // them. Entries with a prize are left alone because their amount is a number of items.
        if (_queuedRewards.Count > 0 && _queuedRewards[^1] is { prize: null } last && last.type == type && last.eventType == eventType)
            _queuedRewards[^1] = last with { amount = last.amount + amount };
        else _queuedRewards.Add(new(type, amount, eventType));
    }

    void AddToCurrentReward(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        (_currentType, _currentEventType, _lastAddTime, left) = (type, eventType, Clock.UnscaledTime, displayDuration);
        // Must come before the sum grows, so that the sound plays for the first part only.
        if (CurrentTotal == 0) ButtonTapSound.Play(ButtonTapSound.Earned);
        CurrentTotal += amount;
        (rewardText.Before, rewardText.Value, rewardText.Unit, rewardText.Icon) = ("+ ", CurrentTotal, "", ItemIcons.Of(type));
        // A photo from an earlier set may still be active.
        photo.Object.SetActive(false);
        var icon = GetIconSprite(eventType);
        rewardIcon.Object.SetActive(icon is not null);
        if (icon is not null) rewardIcon.Icon = icon;
        streaks.Hit();
        RequestShow();
    }

    static Icon? GetIconSprite(RewardHudEventType eventType) => eventType switch
    {
        RewardHudEventType.Drift => Icons.Drift,
        RewardHudEventType.Jump => Icons.Jump,
        RewardHudEventType.PropImpact => Icons.Cone,
        _ => null,
    };

    // ---- collectibles

    public void ShowCollectibleProgress(CollectibleSet set, int collected, int total)
    {
        var prize = set.completionReward.Due; // read before it is paid: afterwards the car counts as owned
        // The two default values are fillers: the prize marks the entry as progress, and the type
        // and event are then not read.
        if (IsVisible || _showingCollectibleProgress || CurrentTotal > 0) _queuedRewards.Add(new(default, collected, default, prize, total));
        else ShowProgressNow(prize, collected, total);
    }

    void ShowProgressNow(RewardGrant prize, int collected, int total)
    {
        (_showingCollectibleProgress, _lastAddTime, left) = (true, Clock.UnscaledTime, displayDuration);
        (rewardText.Before, rewardText.Value, rewardText.Unit, rewardText.Icon) = ("", collected, $"/{total}", null);
        // Removes the car of the previous set before another one may be added.
        photo.Clear();
        var car = prize.kind == RewardKind.Car ? prize.car : null;
        photo.Object.SetActive(car is not null);
        if (car is not null) photo.Car(car.carId, PhotoWidth).Area.Fill();
        rewardIcon.Object.SetActive(car is null);
        rewardIcon.Icon = Icons.Search;
        streaks.Hit();
        RequestShow();
    }

    // ---- hiding

    protected override void Frame()
    {
        if (IsSeen && MergeWindowExpired) BeginToLeave();
    }

    /// <summary>
    /// Frame calls this again and again while the entry leaves; the ??= keeps it to one routine.
    /// </summary>
    void BeginToLeave() => _hideCoroutine ??= StartRoutine(PlayAndHideRoutine());

    IEnumerator<Wait> PlayAndHideRoutine()
    {
        // A countdown cut short by OnHide leaves its remainder here. The next one goes on from it,
        // but 0.3 s, for example, is raised to 0.8 s so that the entry can still be read.
        left = MathF.Max(left, ShortestLook);
        yield return Wait.Until(() => (left -= Clock.UnscaledFrameTime) <= 0);
        motion.Leave();
        // The total and the flag are cleared only after the motion. Until then the display counts
        // as occupied, and new rewards go into the queue.
        yield return Wait.RealSeconds(Motion.PanelOut);
        (CurrentTotal, _showingCollectibleProgress) = (0, false);
        // Nothing below waits, so the next entry asks for the display in the same step.
        RequestHide();
        if (_queuedRewards.Count == 0) yield break;
        var next = _queuedRewards[0];
        _queuedRewards.RemoveAt(0);
        if (next.prize is { } prize) ShowProgressNow(prize, next.amount, next.total);
        else AddToCurrentReward(next.type, next.amount, next.eventType);
    }

    protected override void OnHide()
    {
        base.OnHide();
        StopRoutine(_hideCoroutine);
        // Without this, BeginToLeave would not start another routine, and
        // CanMergeIntoCurrentReward would go on refusing additions to a shown sum.
        _hideCoroutine = null;
    }

    public void ClearAndHide()
    {
        _queuedRewards.Clear();
        RequestHide();
        (CurrentTotal, _showingCollectibleProgress) = (0, false);
    }
}
