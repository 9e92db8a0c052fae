/*
 * Turns the events of one mode into a ladder of levels, works out which are unlocked and which
 * comes next, and starts the chosen one. OpenMenu picks a page and ShowPage rebuilds the entry
 * list and hands it to the view, whose events come back here to turn the page, start a level or
 * close. Signs ask TryGetRecommendedLevel, which rebuilds the same list, so it holds the mode that
 * was built last. CloseMenu sets the current mode to Unknown and takes that value to mean that
 * nothing is open.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Events.Offline;

/// <summary>
/// Shows all events of one kind as levels. A level is unlocked once every level before it has a star. Signs in the world use the same rules to show which
/// level comes next.
/// </summary>
[OnlyOne]
public sealed class OfflineLevelSelectController : Component
{
    /// <summary>The level that the player should continue with, and its remaining reward.</summary>
    public readonly record struct RecommendedLevel(int LevelNumber, Reward RemainingReward)
    {
        /// <summary>
        /// Level numbers start at 1, so a default value, with number 0, stands for no level.
        /// </summary>
        public bool HasValue => LevelNumber > 0;
    }

    /// <summary>
    /// Rebuilt in place for the menu and the signs alike. The view copies the entries, so a later
    /// rebuild does not change the cards on show.
    /// </summary>
    readonly List<OfflineLevelSelectView.EntryData> _entryData = [];
    readonly Dictionary<EventMode, RecommendedLevel> _recommendedCache = [];
    /// <summary>
    /// The stars revision that the cache belongs to; any other revision empties it for all modes at
    /// once.
    /// </summary>
    int _recommendedCacheRevision = -1;
    Routine? _pendingCloseRoutine;
    /// <summary>
    /// What opened the menu, or null. NotifyMenuExited compares it, so that leaving another sign
    /// does not close this menu.
    /// </summary>
    SceneObject? _activeMenuSource;
    EventMode _currentMenuMode;

    [Needed] public OfflineLevelSelectView view = null!;
    public EventMode defaultOpenPage = EventMode.TimeTrial;
    public float menuExitCloseDelay = 2; // s after its sign has disappeared
    public bool verboseLogging;

    public static OfflineLevelSelectController? Instance => Only<OfflineLevelSelectController>.Living;

    public event Action? MenuClosed;

    static EventSceneRegistry? Registry => EventSceneRegistry.Instance;
    public bool IsOpen => view.IsVisible;

    protected override void Created()
    {
        view.ExitClicked += CloseMenu;
        view.PreviousPageClicked += PreviousPage;
        view.NextPageClicked += NextPage;
        view.StartClicked += HandleStartClicked;
    }

    // ---- the levels

    void BuildLevelEntries(EventMode mode)
    {
        // Cleared before the registry is checked, so that without a registry the list is empty and
        // holds nothing of another mode.
        _entryData.Clear();
        if (Registry == null) return;
        // Stays true as long as every level so far has a star. Best stars of 2, 0, 0 give
        // unlocked, unlocked, locked; with 2, 0, 1 the third is open through its own star, but a
        // fourth without stars stays locked.
        bool isUnlocked = true;
        foreach (var binding in Registry.EnumerateByMode(mode))
        {
            // Skipped before it is added, so an event without a key takes no level number and does
            // not block the levels after it.
            if (string.IsNullOrWhiteSpace(binding.EventKey)) continue;
            int best = UserDetailsJsonHandler.GetOfflineEventBestStars(binding.EventKey);
            _entryData.Add(new(binding.EventKey, best, isUnlocked || best > 0, // may have been won from its entrance on the road
                ResolveTierReward(binding, 1), ResolveTierReward(binding, 2), ResolveTierReward(binding, 3)));
            // Changed only after the entry is added: a level's own missing star locks the later
            // ones, not itself.
            isUnlocked &= best > 0;
        }
    }

    /// <summary>
    /// Without a binding or a definition the reward is the default one, so a level can still be
    /// listed.
    /// </summary>
    public static Reward ResolveTierReward(EventSceneRegistry.Binding? binding, int tier) =>
        binding is { OfflineRewardDefinition: var definition } && definition != null ? definition.GetTierReward(tier) : default;

    /// <summary>The first level without a star, or else without all of them, or else the last.</summary>
    static int ChooseDefault(List<OfflineLevelSelectView.EntryData> levels)
    {
        // Stars of 3, 1, 0 choose index 2, and 3, 1, 2 choose index 1, the first that is not
        // complete.
        int index = levels.FindIndex(static level => level.BestStars == 0);
        if (index < 0) index = levels.FindIndex(static level => level.BestStars < OfflineRewardDefinition.MostStars);
        // For an empty list this gives -1, which callers must check before they use it as an
        // index.
        return index < 0 ? levels.Count - 1 : index;
    }

    public bool IsLevelUnlocked(string eventKey)
    {
        // Searches the list that was built last. A key that is not in it counts as unlocked; only
        // a level found there can be refused.
        int index = _entryData.FindIndex(level => level.EventKey == eventKey);
        return index < 0 || _entryData[index].IsUnlocked;
    }

    /// <summary>Signs ask often, so the answer is kept until a run brings new stars.</summary>
    public bool TryGetRecommendedLevel(EventMode mode, out int levelNumber, out Reward remainingReward)
    {
        if (_recommendedCacheRevision != UserDetailsJsonHandler.OfflineEventStarsRevision) _recommendedCache.Clear();
        _recommendedCacheRevision = UserDetailsJsonHandler.OfflineEventStarsRevision;
        if (!_recommendedCache.TryGetValue(mode, out var level))
        {
            BuildLevelEntries(mode);
            int index = ChooseDefault(_entryData);
            // The index becomes a level number by adding 1. With no levels nothing is cached, so
            // the result is false and the next call builds the list again.
            if (index >= 0) _recommendedCache[mode] = level = new(index + 1, _entryData[index].RemainingReward);
        }
        (levelNumber, remainingReward) = (level.LevelNumber, level.RemainingReward);
        return level.HasValue;
    }

    // ---- opening and closing

    public void OpenTimeTrialMenu(SceneObject? source = null) => OpenMenu(EventMode.TimeTrial, source);
    public void OpenDriftTrialMenu(SceneObject? source = null) => OpenMenu(EventMode.DriftChallenge, source);
    public void OpenDefaultMenu() => OpenMenu(EventMode.Unknown, null);
    public void OpenFromEventHologram(SceneObject source) => OpenMenu(EventMode.Unknown, source);

    public void OpenMenu(EventMode mode, SceneObject? source)
    {
        // A close still waiting from an earlier sign would otherwise shut the menu that is being
        // opened.
        StopPendingClose();
        _activeMenuSource = source;
        CanvasElementsManager.Instance?.HideGameplayUI();
        ShowPage(ResolveInitialPage(mode, source));
        if (verboseLogging) GameLog.Info($"[OfflineLevelSelectController] OpenMenu ({_currentMenuMode})");
    }

    /// <summary>
    /// An offline mode that was asked for wins, then the mode of the entrance on the source, then
    /// the default page. A default page other than DriftChallenge becomes TimeTrial, so the result
    /// is one of the two pages.
    /// </summary>
    EventMode ResolveInitialPage(EventMode requested, SceneObject? source)
    {
        if (requested.IsOffline()) return requested;
        var entrance = source != null ? source.Get<EventHologram>() : null;
        if (entrance != null && entrance.Mode.IsOffline()) return entrance.Mode;
        return defaultOpenPage == EventMode.DriftChallenge ? defaultOpenPage : EventMode.TimeTrial;
    }

    void ShowPage(EventMode mode)
    {
        _currentMenuMode = mode;
        BuildLevelEntries(mode);
        int index = ChooseDefault(_entryData);
        view.ShowMenu(mode, _activeMenuSource, _entryData, index < 0 ? "" : _entryData[index].EventKey);
    }

    /// <summary>
    /// With two pages, forward and back lead to the same one, which is why both buttons share
    /// SwitchPage.
    /// </summary>
    public static EventMode GetNextPage(EventMode current) => current == EventMode.TimeTrial ? EventMode.DriftChallenge : EventMode.TimeTrial;

    public void NextPage() => SwitchPage();
    public void PreviousPage() => SwitchPage();

    public void SwitchPage()
    {
        if (IsOpen) ShowPage(GetNextPage(_currentMenuMode));
    }

    public void CloseMenu()
    {
        StopPendingClose();
        // Judged by the mode and not by the view, so the gameplay UI comes back even if the view
        // is already hidden, and a second call stops before it raises MenuClosed again.
        bool wasOpen = _currentMenuMode != EventMode.Unknown;
        if (IsOpen) view.Hide();
        if (verboseLogging) GameLog.Info($"[OfflineLevelSelectController] CloseMenu (was {_currentMenuMode}).");
        (_activeMenuSource, _currentMenuMode) = (null, EventMode.Unknown);
        if (!wasOpen) return;
        CanvasElementsManager.Instance?.RestoreGameplayUI();
        // Raised after the state is reset, so a listener may open the menu again without its new
        // source and mode being wiped.
        MenuClosed?.Invoke();
    }

    /// <summary>Closes the menu some time after its sign has disappeared. A car that merely rolls out of the sign does not close it.</summary>
    public void NotifyMenuExited(SceneObject? source)
    {
        // Only two different, known sources are a mismatch; if either is null, the exit counts for
        // the open menu.
        if (!IsOpen || _activeMenuSource != null && source != null && _activeMenuSource != source) return;
        StopPendingClose();
        _pendingCloseRoutine = StartRoutine(CloseAfterDelay());
    }

    IEnumerator<Wait> CloseAfterDelay()
    {
        yield return Wait.Seconds(menuExitCloseDelay);
        // Forgotten before CloseMenu runs, or else StopPendingClose would stop the very routine
        // that is making the call.
        _pendingCloseRoutine = null;
        CloseMenu();
    }

    void StopPendingClose()
    {
        StopRoutine(_pendingCloseRoutine);
        _pendingCloseRoutine = null;
    }

    // ---- starting

    void HandleStartClicked(string eventKey)
    {
        // A refusal here leaves the menu open. Past this check it closes, whatever StartLevel
        // returns.
        if (string.IsNullOrWhiteSpace(eventKey) || OwnedCarSwitchCoordinator.RefusesRun()) return;
        StartLevel(eventKey);
        CloseMenu();
    }

    public bool StartLevel(string eventKey)
    {
        if (string.IsNullOrWhiteSpace(eventKey)) return false;
        if (!IsLevelUnlocked(eventKey))
        {
            if (verboseLogging) GameLog.Info($"[OfflineLevelSelectController] '{eventKey}' is locked.");
            return false;
        }
        var player = CharacterManager.LocalInstance;
        bool started = EventManagerBase.TryStartEventByKey(
            eventKey, new(player, player != null ? player.currentVehicle : null, Object, UseUnlimitedNos: false));
        if (verboseLogging) GameLog.Info($"[OfflineLevelSelectController] {(started ? "Started" : "Start rejected for")} '{eventKey}'.");
        return started;
    }
}
