using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>Says in a line what the player has just reached, wherever he is.</summary>
public sealed class AchievementNotices : Component
{
    protected override void Enabled() => ProgressionManager.OnAchievementUnlocked += Tell;
    protected override void Disabled() => ProgressionManager.OnAchievementUnlocked -= Tell;

    static void Tell(AchievementDefinition achievement) => InfoToast.Show($"{achievement.Title.ToUpperInvariant()}   +{achievement.Reward.ToInlineText()}");
}
