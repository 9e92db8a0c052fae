using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Interface.Widgets.Tweens;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>
/// Counts drift combos. Drifting earns points and raises the multiplier, which makes the points grow faster; a combo ends when the car has driven
/// straight for a while. Code that pays for combos or scores them subscribes to the events here.
/// </summary>
public sealed class DriftHud : HudEntity
{
    const float Kick = 0.35f; // how far the multiplier's plate jumps when it rises

    public bool useTopHudController = true;
    public float pointsPerSecond = 50;
    public float timeToIncreaseMultiplier = 3, comboGracePeriod = 3; // seconds
    public float multiplierDecaySpeed = 0.6f;
    public int maxMultiplier = 10;
    public float multiplierFillSlowdown = 1;

    // speed factors, by how full the multiplier's line is
    public Curve fillSpeedCurve = new(new(0, 1.45f), new(0.65f, 1.1f), new(0.85f, 0.75f), new(0.95f, 0.5f), new(1, 0.25f));
    public Curve decayCurve = new(new(0, 0.4f), new(0.6f, 0.75f), new(0.8f, 1), new(1, 1.35f));

    [Needed] public Counter driftPointText = null!, driftAwardText = null!;
    [Needed] public Text driftMultiplierText = null!;
    [Needed] public LaneLine driftFillImage = null!;
    [Needed] public Streaks streaks = null!;

    DriftDetector? _rewardSource;
    float _currentDriftPoints, _multiplierProgress, _timeSinceDriftEnded, _totalDriftTime;
    int _currentMultiplier = 1, _lastReportedDriftPoints = -1;
    bool _isDrifting, _isComboActive;

    public int CurrentComboPoints => (int)_currentDriftPoints;

    /// <summary>Raised only while the combo is visible.</summary>
    public event Action<int>? OnDriftPointsChanged;

    /// <summary>Raised with the points and the seconds of drifting.</summary>
    public event Action<int, float>? OnDriftComboEnded;

    /// <summary>The points are aligned with the multiplier on their right, so that nothing moves while they grow.</summary>
    public static DriftHud New(Area screen) => New<DriftHud>(screen, HudZone.Drift, 1, static (hud, panel) =>
    {
        var line = panel.Row();
        line.SizeDelta = new(0, 56);
        line.Spring();
        hud.streaks = line.Streaks(0, 52, 40);
        hud.driftPointText = line.Child<Counter>("Points", points => (points.Unit, points.UnitStyle) = ("pt", Letters.Headline with { Size = 30 }));
        hud.driftPointText.HasShadow = true;
        var plate = line.Panel("Times", Ground.Paper, 0);
        plate.SetSize(56, 38);
        hud.driftMultiplierText = plate.Text("", Letters.Title, Ink.Dark, 0.5f);
        hud.driftMultiplierText.Area.Grow = 1;
        hud.driftFillImage = panel.Lane(0, Ink.Ember);
        (hud.driftFillImage.Thickness, hud.driftFillImage.Dash, hud.driftFillImage.Empty) = (5, 18, Ink.Night.WithAlpha(130));
        hud.driftAwardText = panel.Child<Counter>("Award",
            award => (award.Before, award.Icon, award.Style, award.Align, award.HasShadow) = ("+ ", Icons.Cash, Letters.Lead, 0.5f, true));
    });

    protected override void OnStarted() => RequestHide();

    public void SetRewardSource(DriftDetector? detector) => _rewardSource = detector;

    public void HandleDriftStateChanged(bool isDrifting)
    {
        _isDrifting = isDrifting;
        if (isDrifting && !_isComboActive) StartDriftCombo();
    }

    public override void RequestShow()
    {
        if (useTopHudController) base.RequestShow();
        else Show();
    }

    public override void RequestHide()
    {
        if (useTopHudController) base.RequestHide();
        else Hide();
    }

    // ---- the combo

    void StartDriftCombo()
    {
        _isComboActive = true;
        (_currentDriftPoints, _multiplierProgress, _timeSinceDriftEnded, _totalDriftTime) = (0, 0, 0, 0);
        _lastReportedDriftPoints = -1;
        ShowMultiplier(1);
        RequestShow();
    }

    protected override void Frame()
    {
        if (!_isComboActive) return;
        float time = Clock.FrameTime;
        if (_isDrifting) Slide(time);
        else if (!RunStraight(time))
        {
            EndDriftCombo();
            return;
        }
        if (IsVisible) ShowCombo();
    }

    void Slide(float time)
    {
        _timeSinceDriftEnded = 0;
        _totalDriftTime += time;
        _currentDriftPoints += time * pointsPerSecond * _currentMultiplier;
        if (_currentMultiplier < maxMultiplier)
        {
            _multiplierProgress += time * FillRate;
            if (_multiplierProgress < 1) return;
            ShowMultiplier(_currentMultiplier + 1);
            driftMultiplierText.Object.Parent!.Transform.PunchScale(Kick, Motion.PopUpIn);
            _multiplierProgress = 0;
        }
        if (_currentMultiplier >= maxMultiplier) _multiplierProgress = 1;
    }

    float FillRate => timeToIncreaseMultiplier <= 0 ? 0
        : fillSpeedCurve.Evaluate(_multiplierProgress) / timeToIncreaseMultiplier / (multiplierFillSlowdown * (_currentMultiplier - 1) + 1);

    /// <summary>Returns false once the car has driven straight for too long.</summary>
    bool RunStraight(float time)
    {
        _timeSinceDriftEnded += time;
        _multiplierProgress = MathF.Max(0, _multiplierProgress - time * multiplierDecaySpeed * decayCurve.Evaluate(_multiplierProgress));
        return _timeSinceDriftEnded < comboGracePeriod;
    }

    /// <summary>Ends the combo before its car disappears or the game quits; the points so far count.</summary>
    public void FinishCombo()
    {
        if (_isComboActive) EndDriftCombo();
    }

    void EndDriftCombo()
    {
        _isComboActive = false;
        RequestHide();
        StatisticsTracker.TryUpdateDriftRecord(CurrentComboPoints);
        OnDriftComboEnded?.Invoke(CurrentComboPoints, _totalDriftTime);
    }

    // ---- appearance

    /// <summary>The higher the multiplier, the more slanted the text.</summary>
    void ShowMultiplier(int multiplier)
    {
        _currentMultiplier = multiplier;
        float haste = multiplier / (float)maxMultiplier;
        driftMultiplierText.Content = $"{multiplier}X";
        driftMultiplierText.Style = Letters.Title.Hasty(haste);
        driftPointText.Style = Letters.Hero.Hasty(haste);
        streaks.Strength = 0.3f + haste;
    }

    void ShowCombo()
    {
        int points = CurrentComboPoints;
        driftPointText.Value = points;
        driftFillImage.Part = _multiplierProgress;
        int cash = _rewardSource != null ? _rewardSource.GetComboCashPreview(points) : 0;
        driftAwardText.Value = cash;
        driftAwardText.Color = cash > 0 ? Ink.Text : SkiaSharp.SKColors.Transparent;
        if (points == _lastReportedDriftPoints) return;
        _lastReportedDriftPoints = points;
        OnDriftPointsChanged?.Invoke(points);
    }
}
