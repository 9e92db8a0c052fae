/*
 * Shows an event's score, the target for the next star, the stars earned and their reward.
 * Configure and SetScore store the numbers, and UpdateDisplay derives the whole display from them.
 * isWanted remembers whether the panel was asked for: Frame requests it again while it is wanted
 * but not visible, until RequestHide or Clear withdraws the wish. Bonus points are a separate text
 * with its own timer and do not change the score.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>The score of the running event, and the points needed for the next star.</summary>
public sealed class EventScoreHud : HudEntity
{
    const float BonusStaysFor = 1.2f; // s

    [Needed] public ValueLine scoreText = null!;
    [Needed] public Text targetScoreText = null!, bonusScoreText = null!;
    [Needed] public LaneLine fill = null!;
    [Needed] public StarRow stars = null!;
    [Needed] public EventRewardText rewardText = null!;

    int currentScore, oneStarTarget, twoStarTarget, threeStarTarget;
    bool hasTargets, isWanted;
    Routine? bonus;

    public static EventScoreHud New(Area screen) => New<EventScoreHud>(screen, HudZone.EventScore, 1, static (hud, panel) =>
    {
        (hud.scoreText, hud.bonusScoreText, hud.fill, hud.stars, hud.targetScoreText, var reward) = EventHuds.DrawScore(panel);
        hud.rewardText = hud.Object.Add<EventRewardText>(line => line.text = reward);
    });

    protected override void OnShow()
    {
        base.OnShow();
        UpdateDisplay();
    }

    public override void RequestShow()
    {
        isWanted = true;
        base.RequestShow();
    }

    public override void RequestHide()
    {
        isWanted = false;
        base.RequestHide();
    }

    /// <summary>
    /// Calls the base method, so isWanted survives and Frame can bring the panel back later.
    /// </summary>
    protected override void Disabled() => base.RequestHide();

    /// <summary>Shows the score again after the map was open, because the next points may take a while.</summary>
    protected override void Frame()
    {
        if (isWanted && !IsVisible) base.RequestShow();
    }

    // ---- points

    public void Configure(int oneStar, int twoStar, int threeStar)
    {
        oneStar = Math.Max(oneStar, 0);
        // Each target is raised to at least the one before, so 100, 50, 80 becomes 100, 100, 100
        // and the comparisons can run in order.
        twoStar = Math.Max(oneStar, twoStar);
        threeStar = Math.Max(twoStar, threeStar);
        // hasTargets is part of the test because targets of 0, 0, 0 are valid and equal the
        // fields' starting values; the first such call must still switch the score on.
        if (hasTargets && (oneStar, twoStar, threeStar) == (oneStarTarget, twoStarTarget, threeStarTarget)) return;
        (oneStarTarget, twoStarTarget, threeStarTarget, hasTargets) = (oneStar, twoStar, threeStar, true);
        UpdateDisplay();
    }

    public void ConfigureRewards(Reward oneStar, Reward twoStar, Reward threeStar, int bankedStars)
    {
        rewardText.Configure(oneStar, twoStar, threeStar, bankedStars);
        // The new rewards become visible only through the SetStars call made in here.
        UpdateDisplay();
    }

    public void SetScore(int score)
    {
        score = Math.Max(score, 0);
        if (score == currentScore) return;
        currentScore = score;
        UpdateDisplay();
    }

    public void Clear()
    {
        (currentScore, oneStarTarget, twoStarTarget, threeStarTarget, hasTargets) = (0, 0, 0, 0, false);
        UpdateDisplay();
        RequestHide();
    }

    /// <summary>
    /// Targets are inclusive, but a score of 0 earns nothing even when the targets are 0.
    /// </summary>
    public int GetEarnedStars() =>
        currentScore < 1 || currentScore < oneStarTarget ? 0 : currentScore >= threeStarTarget ? 3 : currentScore >= twoStarTarget ? 2 : 1;

    void UpdateDisplay()
    {
        int earned = hasTargets ? GetEarnedStars() : 0;
        rewardText.SetStars(earned);
        // With targets 100, 200 and 300, a score of 150 has one star and aims at 200 for star 2.
        // From 200 on, the aim stays at 300, so a score at or above next means that all stars are
        // won.
        var (next, star) = currentScore < oneStarTarget ? (oneStarTarget, 1) : currentScore < twoStarTarget ? (twoStarTarget, 2) : (threeStarTarget, 3);
        bool hasStars = threeStarTarget > 0; // races against others have no stars
        fill.Object.SetActive(hasStars);
        stars.Object.SetActive(hasStars);
        scoreText.Content = hasTargets ? $"Score: {currentScore}" : "";
        targetScoreText.Content = hasStars ? $"Next: {next}" : "";
        targetScoreText.Color = currentScore >= next ? Ink.Rising : Ink.Text;
        (stars.Won, stars.Shown) = (earned, hasTargets ? star : 0); // the next star is shown dark
        // Measured from 0, not from the last star: 150 of 200 fills 0.75. The minimum of 1 avoids
        // dividing by 0.
        fill.Part = hasTargets ? Maths.Clamp01(currentScore / MathF.Max(next, 1)) : 0;
    }

    // ---- bonus points

    public void ShowBonus(int bonusScore)
    {
        // Otherwise the timer of an earlier bonus would blank the new one too soon.
        StopRoutine(bonus);
        bonus = StartRoutine(Pop($"+{bonusScore}"));
    }

    IEnumerator<Wait> Pop(string content)
    {
        bonusScoreText.Content = content;
        yield return Wait.Seconds(BonusStaysFor);
        bonusScoreText.Content = "";
    }
}
