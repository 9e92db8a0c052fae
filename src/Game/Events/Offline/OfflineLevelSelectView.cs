/*
 * Draws one page of levels as cards, keeps the selected key and passes button presses on as
 * events. ShowMenu copies the levels, draws a card for each and then selects one; presses on cards
 * go to SelectEntry, the others to Press. Cards and entries are matched by index, so both must
 * come from the same ShowMenu call.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Interface.Widgets.Looks;

namespace Kestrava.Game.Events.Offline;

/// <summary>The ladder of levels, one card for each; the chosen one can be started.</summary>
public sealed class OfflineLevelSelectView : EventUIPanel
{
    /// <summary>One level: the stars won so far, and its rewards.</summary>
    public readonly record struct EntryData(string EventKey, int BestStars, bool IsUnlocked, Reward OneStarReward, Reward TwoStarReward, Reward ThreeStarReward)
    {
        /// <summary>
        /// Adds up the rewards of the stars still missing: with 1 star the second and third, with 0
        /// all three, with 3 the default reward.
        /// </summary>
        public Reward RemainingReward
        {
            get
            {
                var sum = BestStars < 3 ? ThreeStarReward : default;
                if (BestStars < 2) sum = TwoStarReward.WithAdditional(sum);
                return BestStars < 1 ? OneStarReward.WithAdditional(sum) : sum;
            }
        }
    }

    readonly List<EntryData> entries = [];
    Button[] cards = [];

    public bool showPageButtons = true, showPageButtonsHologram;

    public event Action<string>? StartClicked;
    public event Action? PreviousPageClicked, NextPageClicked;

    /// <summary>
    /// Empty while no unlocked level is selected, and then Start does nothing.
    /// </summary>
    public string SelectedEventKey { get; private set; } = "";

    public void ShowMenu(EventMode mode, SceneObject? source, IReadOnlyList<EntryData> levels, string keyToSelect)
    {
        entries.Clear();
        entries.AddRange(levels);
        SelectedEventKey = "";
        var (title, says) = mode switch
        {
            EventMode.TimeTrial => ("Time Trials", "Reach the destination before time runs out."),
            EventMode.DriftChallenge => ("Drift Challenges", "Earn enough points before reaching the finish line."),
            _ => ("Offline Events", "Pick an event to start."),
        };
        bool isAtHologram = source != null && source.Get<EventMenuHologram>() != null;
        // At a menu hologram both settings must be on for the page buttons to appear; elsewhere
        // the first is enough.
        bool hasPages = showPageButtons && (!isAtHologram || showPageButtonsHologram);
        var cardsToShow = entries.Select(static level => new EventLevel(level.BestStars, level.RemainingReward.ToInlineText(), level.IsUnlocked)).ToArray();
        Draw(screen => cards = EventScreens.AddLevels(screen, title, says, cardsToShow, hasPages, index => SelectEntry(entries[index].EventKey), Press),
            goesOn: IsVisible && Focus.IsShown); // the focus stays on the arrow that turned the page: a second press turns back and does not start a level
        // Follows Draw, because it marks the cards that Draw has just made.
        SelectEntry(keyToSelect);
        // Searched by the selected key and not by the requested one, since SelectEntry may have
        // turned that down.
        int chosen = entries.FindIndex(level => level.EventKey == SelectedEventKey);
        if (chosen >= 0) ToggleRoot.FindInChildren<ScrollView>()!.Show(cards[chosen].Area, isCentred: true);
    }

    public void SelectEntry(string eventKey)
    {
        // A locked or unknown key finds nothing, which clears the earlier selection and unmarks
        // every card.
        int index = entries.FindIndex(level => level.EventKey == eventKey && level.IsUnlocked);
        SelectedEventKey = index < 0 ? "" : eventKey;
        for (int i = 0; i < cards.Length; i++) cards[i].IsChosen = cards[i].IsHere = i == index; // Enter on it starts the level
    }

    void Press(EventPress press)
    {
        switch (press)
        {
            case EventPress.PreviousPage: PreviousPageClicked?.Invoke(); break;
            case EventPress.NextPage: NextPageClicked?.Invoke(); break;
            case EventPress.Start when SelectedEventKey.Length > 0: StartClicked?.Invoke(SelectedEventKey); break;
            case EventPress.Exit: PressExit(); break;
        }
    }

    public override void Hide()
    {
        entries.Clear();
        base.Hide();
    }
}
