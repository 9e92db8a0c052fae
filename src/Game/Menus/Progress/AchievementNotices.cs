using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>Says in a line what the player has just reached, wherever he is.</summary>
public sealed class AchievementNotices : Component
{
    const string PrizeGreen = "#1E7D3C"; // dark enough for white paper

    protected override void Enabled() => ProgressionManager.OnAchievementUnlocked += Tell;
    protected override void Disabled() => ProgressionManager.OnAchievementUnlocked -= Tell;

    /// <summary>The prize has a colour of its own, so the title is a text that has its translation.</summary>
    static void Tell(AchievementDefinition achievement) =>
        InfoToast.Show($"{achievement.Title.ToUpperInvariant()}   <color={PrizeGreen}>+{achievement.Reward.ToInlineText()}", sign: Icons.Trophy);
}
