/*
 * Fills the words above an event's entrance with the course length, the best stars and the sum of
 * rewards still to be won. Refresh rebuilds them all when the sign is enabled, when offline stars
 * change and when the speed unit changes.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Events.Entrances;

/// <summary>Shows above an event's entrance how well the player has done there, and which reward is left.</summary>
public sealed class EntranceSign : Component
{
    [Needed] public HologramMergedText Words = null!;
    [Needed] public EventPlan Plan = null!;
    public float Length; // m

    protected override void Enabled()
    {
        UserDetailsJsonHandler.OfflineEventStarsChanged += Refresh;
        GeneralSettingsRuntime.SettingsChanged += ShowNewUnits;
        Refresh();
    }

    /// <summary>
    /// Both events are static, so a handler left behind would keep the sign referenced and
    /// refreshing.
    /// </summary>
    protected override void Disabled()
    {
        UserDetailsJsonHandler.OfflineEventStarsChanged -= Refresh;
        GeneralSettingsRuntime.SettingsChanged -= ShowNewUnits;
    }

    void ShowNewUnits(GeneralSettingsRuntime.SettingsChange change)
    {
        if (change.SpeedUnitChanged) Refresh();
    }

    void Refresh()
    {
        int best = Plan.Mode.IsOffline() ? UserDetailsJsonHandler.GetOfflineEventBestStars(Plan.Name) : 0;
        string length = UnitSettingsUtility.FormatDistance(Length * Plan.Laps);
        Words.SetValue("a", best > 0 ? $"{length}, {best} of 3 stars" : length);
        int last = Plan.Mode.IsOffline() ? OfflineRewardDefinition.MostStars : 1; // for races, the reward of the first place
        var reward = default(Reward);
        // Tiers already reached are skipped: with a best of 1, the sum starts at tier 2. With
        // every star won, the loop adds nothing and the reward stays at its default.
        for (int tier = best + 1; tier <= last; tier++) reward += Plan.RewardOf(tier);
        Words.SetValue("c", reward.ToInlineText());
        Words.Populate();
    }
}
