using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>
/// Tells what was just earned. Money of one currency from one source adds up while more comes; everything else waits until that has left.
/// </summary>
public sealed class RewardHud : HudEntity
{
    readonly record struct PendingReward(CurrencyType type, int amount, RewardHudEventType eventType);

    public float mergeWindow = 0.6f, displayDuration = 2; // seconds of real time

    [Needed] public Counter rewardText = null!;
    [Needed] public IconSign rewardIcon = null!;
    [Needed] public Streaks streaks = null!;
    [Needed] public PanelMotion motion = null!;

    readonly List<PendingReward> _queuedRewards = [];
    CurrencyType _currentType;
    RewardHudEventType _currentEventType;
    double _lastAddTime;
    Routine? _hideCoroutine;

    public static RewardHud? Instance { get; private set; }

    public int CurrentTotal { get; private set; }

    bool MergeWindowExpired => Clock.UnscaledTime - _lastAddTime >= mergeWindow;

    public static RewardHud New(Area screen) => New<RewardHud>(screen, HudZone.Won, 1, static (hud, panel) =>
    {
        var row = panel.Row(12, 1);
        row.SizeDelta = new(0, 52);
        row.Dim(0.2f);
        hud.streaks = row.Streaks(0, 60, 30);
        hud.rewardIcon = row.Icon(Icons.Drift, 28);
        hud.rewardIcon.HasShadow = true;
        hud.rewardText = row.Child<Counter>("Amount", amount => (amount.Before, amount.Style, amount.HasShadow) = ("+ ", Letters.Headline.Running(), true));
        hud.motion = panel.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.PopUp);
    });

    protected override void OnCreated()
    {
        if (Instance == null) Instance = this;
        else Object.Destroy();
    }

    protected override void Enabled() => CurrencyManager.OnCurrencyAdded += HandleCurrencyAdded;
    protected override void Disabled() => CurrencyManager.OnCurrencyAdded -= HandleCurrencyAdded;

    // ---- more money

    void HandleCurrencyAdded(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        if (amount < 1) return;
        if (CanMergeIntoCurrentReward(type, eventType)) AddToCurrentReward(type, amount, eventType);
        else
        {
            QueueReward(type, amount, eventType);
            if (IsVisible && MergeWindowExpired) BeginToLeave();
        }
    }

    /// <summary>What waits behind something stronger must not mix either: gold is not cash.</summary>
    bool CanMergeIntoCurrentReward(CurrencyType type, RewardHudEventType eventType)
    {
        if (CurrentTotal == 0) return true;
        if (_hideCoroutine is not null || type != _currentType || eventType != _currentEventType) return false;
        return !IsVisible || !MergeWindowExpired;
    }

    void QueueReward(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        if (_queuedRewards.Count > 0 && _queuedRewards[^1] is var last && last.type == type && last.eventType == eventType)
            _queuedRewards[^1] = last with { amount = last.amount + amount };
        else _queuedRewards.Add(new(type, amount, eventType));
    }

    void AddToCurrentReward(CurrencyType type, int amount, RewardHudEventType eventType)
    {
        (_currentType, _currentEventType, _lastAddTime) = (type, eventType, Clock.UnscaledTime);
        CurrentTotal += amount;
        (rewardText.Value, rewardText.Icon) = (CurrentTotal, ItemIcons.Of(type));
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
        RewardHudEventType.PropImpact => Icons.Charge,
        _ => null,
    };

    // ---- leaving

    protected override void Frame()
    {
        if (IsVisible && MergeWindowExpired) BeginToLeave();
    }

    void BeginToLeave() => _hideCoroutine ??= StartRoutine(PlayAndHideRoutine());

    IEnumerator<Wait> PlayAndHideRoutine()
    {
        yield return Wait.RealSeconds(displayDuration);
        motion.Leave();
        yield return Wait.RealSeconds(Motion.PanelOut);
        _hideCoroutine = null;
        RequestHide();
        if (_queuedRewards.Count == 0) yield break;
        var next = _queuedRewards[0];
        _queuedRewards.RemoveAt(0);
        AddToCurrentReward(next.type, next.amount, next.eventType);
    }

    protected override void OnHide()
    {
        base.OnHide();
        StopRoutine(_hideCoroutine);
        (_hideCoroutine, CurrentTotal) = (null, 0);
    }

    public void ClearAndHide()
    {
        _queuedRewards.Clear();
        RequestHide();
        CurrentTotal = 0;
    }
}
