/*
 * Animates experience gains on a level line and celebrates a new level. While enabled it listens
 * to ProgressionManager: OnLevelUp only stores the levels, and the OnXpGained that follows takes
 * them, opens the panel and starts AnimateXp. Each shown gain also restarts the timer in
 * HideLater, which hides the panel and then reports the collected levels through
 * OnLevelUpHudFinished. _displayXp and _displayLevel hold what is on screen, which lags behind the
 * saved progress during an animation.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>Shows gained experience on a line that continues into the next level.</summary>
public sealed class LevelHud : HudEntity
{
    const float LevelUpStays = 1.5f; // seconds after the shake

    public float shakeDuration = 0.5f, shakeMagnitude = 10; // seconds, units
    public int significantXpThreshold = 10;
    public float autoHideDelay = 3, xpAnimDuration = 1; // seconds

    [Needed] public Text originalLevelText = null!, nextLevelText = null!, xpText = null!, levelUpText = null!;
    [Needed] public LaneLine timeBarFill = null!;

    Routine? _shakeCoroutine, _autoHideCoroutine, _xpAnimCoroutine;
    (int Old, int New)? _pendingLevelUp, _unlockSignal;
    float _displayXp;
    int _displayLevel;
    /// <summary>
    /// Survives a restart of the animation, so a further gain in the middle of one does not lose
    /// the celebration.
    /// </summary>
    bool _crossesLevel; // and the level-up has not been shown yet

    public override bool IsSaidOnce => true;

    /// <summary>Raised with the lowest and the highest of the levels that were just shown.</summary>
    public static event Action<int, int>? OnLevelUpHudFinished;

    public static LevelHud New(Area screen) => New<LevelHud>(screen, HudZone.News, 2, static (hud, panel) =>
    {
        var row = panel.Panel("Level", padding: 14).Row(20);
        hud.originalLevelText = row.Text("", Letters.LabelBold, align: 0.5f);
        var middle = row.Column(9);
        middle.Grow = 1;
        hud.xpText = middle.Text("", Letters.Lead, align: 0.5f);
        var above = middle.Child("Level up"); // so that the words can shake in their place
        above.SizeDelta = new(0, 27);
        hud.levelUpText = above.Running("LEVEL UP!", Letters.Title, 0.5f, Ink.EmberLight, 0.5f);
        hud.levelUpText.Area.Fill();
        hud.timeBarFill = middle.Lane(0, Ink.Ember);
        (hud.timeBarFill.Thickness, hud.timeBarFill.Dash) = (6, 18);
        hud.nextLevelText = row.Text("", Letters.LabelBold, Ink.Soft, 0.5f);
        panel.Object.Add<PanelMotion>(motion => motion.Entrance = Entrance.PopUp);
    });

    protected override void OnCreated() => ShowLevelUpText(false);

    protected override void Enabled()
    {
        ProgressionManager.OnLevelUp += OnLevelUp;
        ProgressionManager.OnXpGained += OnXpGained;
        // Gains made while the panel was disabled were not heard, so the line starts from the
        // saved amount instead of animating them.
        SnapToSaved();
    }

    protected override void Disabled()
    {
        ProgressionManager.OnLevelUp -= OnLevelUp;
        ProgressionManager.OnXpGained -= OnXpGained;
    }

    void SnapToSaved()
    {
        if (UserDetails.Instance is not { } details) return;
        _displayXp = details.Progress.Xp;
        _displayLevel = RefreshDisplay(_displayXp);
    }

    // ---- gaining experience

    void OnLevelUp(int oldLevel, int newLevel) => _pendingLevelUp = (oldLevel, newLevel);

    void OnXpGained(int amount, int oldXp, int newXp)
    {
        // Taken and cleared even if the gain is not shown, so that a level-up belongs to one gain
        // only. This relies on OnLevelUp being raised before OnXpGained.
        var levelUp = _pendingLevelUp;
        _pendingLevelUp = null;
        // A gain below 10 is skipped unless it brought a new level.
        if (levelUp is null && amount < significantXpThreshold) return;
        if (levelUp is { } levels)
        {
            RegisterUnlockSignal(levels.Old, levels.New);
            (_displayLevel, _displayXp, _crossesLevel) = (levels.Old, oldXp, true);
        }
        else if (_xpAnimCoroutine is null) _displayXp = oldXp; // earlier small gains were not shown
        // If an animation is running and no new level came, _displayXp is left alone, so the line
        // goes on from where it stands instead of jumping.
        RefreshDisplay(_displayXp);
        ShowBriefly();
        StopRoutine(_xpAnimCoroutine);
        _xpAnimCoroutine = StartRoutine(AnimateXp(newXp));
    }

    /// <summary>Combines all level-ups that happen while the panel is shown.</summary>
    public void RegisterUnlockSignal(int oldLevel, int newLevel) =>
        _unlockSignal = _unlockSignal is { } known ? (Math.Min(known.Old, oldLevel), Math.Max(known.New, newLevel)) : (oldLevel, newLevel);

    void ShowBriefly()
    {
        // Restarting the timer keeps the panel open for the full time after the latest gain.
        StopRoutine(_autoHideCoroutine);
        RequestShow();
        _autoHideCoroutine = StartRoutine(HideLater());
    }

    IEnumerator<Wait> HideLater()
    {
        // With the defaults 1 + 3 = 4 seconds, so the delay counts from the end of the animation.
        yield return Seen(xpAnimDuration + autoHideDelay);
        _autoHideCoroutine = null;
        RequestHide();
        SendUnlockSignalIfNeeded();
    }

    /// <summary>During an event, newly unlocked items are held back until experience is gained after it.</summary>
    void SendUnlockSignalIfNeeded()
    {
        // A signal held back here is not sent when the event ends, but by the next HideLater after
        // it; until then RegisterUnlockSignal widens it, so 3 to 4 and 4 to 6 become 3 to 6.
        // Without a controller no event counts as running.
        if (_unlockSignal is not { } levels || EventStateController.Instance?.HasActiveSession == true) return;
        // Cleared before the call, so that levels registered by a subscriber are not wiped out.
        _unlockSignal = null;
        OnLevelUpHudFinished?.Invoke(levels.Old, levels.New);
    }

    // ---- animating the line

    IEnumerator<Wait> AnimateXp(int target)
    {
        while (!IsSeen) yield return Wait.NextFrame;
        float start = _displayXp;
        // Starting at one frame's time makes the line move at once. A duration of 0 skips the
        // loop, and with it the division, and goes straight to the target.
        for (float elapsed = Clock.FrameTime; elapsed < xpAnimDuration; elapsed += Clock.FrameTime)
        {
            float left = 1 - elapsed / xpAnimDuration;
            // Fast at first, then slowing: from 100 to 200, half the time gives 1 - 0.125 = 0.875,
            // so 187.5.
            _displayXp = start + (target - start) * (1 - left * left * left);
            int level = RefreshDisplay(_displayXp);
            // A gain over several levels is celebrated once, at the first one crossed, because
            // PlayLevelUp clears the flag.
            if (_crossesLevel && level > _displayLevel)
            {
                _displayLevel = level;
                PlayLevelUp();
            }
            yield return Wait.NextFrame;
        }
        // The loop ends just short of the target, so the exact amount is set here.
        _displayXp = target;
        _displayLevel = RefreshDisplay(target);
        // Catches a level reached only by this last step, for instance when the loop was skipped.
        if (_crossesLevel) PlayLevelUp();
        _xpAnimCoroutine = null;
    }

    /// <summary>Shows an amount of experience, and returns its level.</summary>
    int RefreshDisplay(float total)
    {
        // Fractions are cut off, so a level appears only when its last whole point is reached.
        int xp = Math.Max(0, (int)total), level = ProgressionManager.GetLevelForXp(xp);
        originalLevelText.Content = GetLevelText(level);
        // At the highest level both sides show the same number.
        nextLevelText.Content = GetLevelText(Math.Min(level + 1, ProgressionManager.MaxLevel));
        xpText.Content = level < ProgressionManager.MaxLevel
            ? $"<sprite=3> {ProgressionManager.GetXpProgressInLevel(xp)}/{ProgressionManager.GetLevelCost(level)}" : "MAX";
        timeBarFill.Part = Maths.Clamp01(ProgressionManager.GetLevelProgress(xp));
        return level;
    }

    static string GetLevelText(int level) => $"LVL\n<size=250%><line-height=82%>{level}";

    // ---- a new level

    void PlayLevelUp()
    {
        _crossesLevel = false;
        ButtonTapSound.Play(ButtonTapSound.Triumph);
        // Two shakes at once would move the same text, and the older one would hide it too early.
        StopRoutine(_shakeCoroutine);
        _shakeCoroutine = StartRoutine(ShakeLevelUp());
    }

    IEnumerator<Wait> ShakeLevelUp()
    {
        ShowLevelUpText(true);
        for (float time = 0; time < shakeDuration; time += Clock.FrameTime)
        {
            // Each axis gets a random offset between -10 and 10 units with the default magnitude,
            // new in each frame.
            levelUpText.Area.AnchoredPosition = new Vector2(Random.Shared.NextSingle() * 2 - 1, Random.Shared.NextSingle() * 2 - 1) * shakeMagnitude;
            yield return Wait.NextFrame;
        }
        // Without this the words would rest at the last random offset.
        levelUpText.Area.AnchoredPosition = default;
        yield return Wait.Seconds(LevelUpStays);
        ShowLevelUpText(false);
    }

    /// <summary>The text replaces the figures, so that nothing moves.</summary>
    void ShowLevelUpText(bool isShown)
    {
        levelUpText.Object.Parent!.SetActive(isShown);
        xpText.Object.SetActive(!isShown);
    }

    /// <summary>
    /// A static event keeps its subscribers after the panel is gone, so Statics is given a way to
    /// drop them.
    /// </summary>
    static LevelHud() => Statics.ResetWith(static () => OnLevelUpHudFinished = null);
}
