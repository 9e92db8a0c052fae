using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>
/// Announces in one line what the player has just achieved, wherever they are, as soon as the current message has been read. Several achievements follow one
/// after the other.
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

    /// <summary>The prize has a colour tag, which keeps the title a text of its own that can be translated.</summary>
    static string LineFor(AchievementDefinition achievement) =>
        $"{achievement.Title.ToUpperInvariant()}   <color={PrizeGreen}>+{achievement.Reward.ToInlineText()}";
}
