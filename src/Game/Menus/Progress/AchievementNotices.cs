using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// Says in a line what the player has just reached, wherever he is, as soon as he has read what stands there; one after the other when it is several
/// things at once.
/// </summary>
public sealed class AchievementNotices : Component
{
    const string PrizeGreen = "#1E7D3C"; // dark enough for white paper

    readonly Queue<AchievementDefinition> news = [];

    protected override void Enabled() => ProgressionManager.OnAchievementUnlocked += Note;
    protected override void Disabled() => ProgressionManager.OnAchievementUnlocked -= Note;

    void Note(AchievementDefinition achievement)
    {
        news.Enqueue(achievement);
        if (news.Count == 1) StartRoutine(InfoToast.ShowAll(news, LineFor, sign: Icons.Trophy));
    }

    /// <summary>The prize has a colour of its own, so the title is a text that has its translation.</summary>
    static string LineFor(AchievementDefinition achievement) =>
        $"{achievement.Title.ToUpperInvariant()}   <color={PrizeGreen}>+{achievement.Reward.ToInlineText()}";
}
