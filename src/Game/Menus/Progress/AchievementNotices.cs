using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// Says in a line what the player has just reached, wherever he is, as soon as he has read what stands there; one after the other when it is several
/// things at once.
/// </summary>
public sealed class AchievementNotices : Component
{
    const string PrizeGreen = "#1E7D3C"; // dark enough for white paper
    const float ReadingTime = 1; // s

    readonly Queue<AchievementDefinition> news = [];

    protected override void Enabled() => ProgressionManager.OnAchievementUnlocked += Note;
    protected override void Disabled() => ProgressionManager.OnAchievementUnlocked -= Note;

    static bool IsBusy => InfoToast.IsSeen || LoadingScreenSingleton.Instance is { isVisible: true };

    void Note(AchievementDefinition achievement)
    {
        news.Enqueue(achievement);
        if (news.Count == 1) StartRoutine(TellAll());
    }

    IEnumerator<Wait> TellAll()
    {
        while (news.TryPeek(out var achievement))
        {
            if (IsBusy) yield return Wait.Until(static () => !IsBusy);
            string line = LineFor(achievement);
            InfoToast.Show(line, sign: Icons.Trophy);
            yield return Wait.RealSeconds(ReadingTime);
            if (InfoToast.IsLatest(line)) news.Dequeue(); // otherwise the player has read something else, and it comes again
        }
    }

    /// <summary>The prize has a colour of its own, so the title is a text that has its translation.</summary>
    static string LineFor(AchievementDefinition achievement) =>
        $"{achievement.Title.ToUpperInvariant()}   <color={PrizeGreen}>+{achievement.Reward.ToInlineText()}";
}
