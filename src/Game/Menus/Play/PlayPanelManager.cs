/*
 * Holds the state of the play menu: which of the three views is open, and which rooms the player
 * may see. Room lists from NetworkConnectionManager and changes of region or language both end in
 * FilterRooms, which renews FilteredRooms and tells the views through OnFilteredRoomsUpdated. The
 * menu around it opens, hides and steps back through the public methods, which change the view by
 * way of Open.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>The play menu: its three views, and the rooms in the player's language.</summary>
public sealed class PlayPanelManager : Component, IMenuInternalBackHandler, IMenuStatePresenter
{
    public enum PlayView { Main, JoinRoom, CreateRoom }

    [Needed] public SceneObject mainPlayPanel = null!, joinPanel = null!, createPanel = null!;
    [Needed] public ProfilePanel profile = null!;

    /// <summary>
    /// Kept unfiltered, so that a change of language can filter again without waiting for a new
    /// list.
    /// </summary>
    IReadOnlyList<SessionInfo> _rawRoomList = [];

    /// <summary>
    /// Starts as Main, the first value of the enum, so ComeBack works even if the menu was never
    /// hidden.
    /// </summary>
    PlayView leftView;

    public PlayView currentView { get; private set; }
    public List<SessionInfo> FilteredRooms { get; private set; } = [];
    public event Action<List<SessionInfo>>? OnFilteredRoomsUpdated;

    protected override void Enabled()
    {
        ApplyCurrentView();
        profile.Initialize(UserDetails.Instance?.Account.Username is { Length: > 0 } name ? name : "Player");
        if (LanguageRegionManager.Instance is { } choice)
        {
            choice.OnInitialized += RefreshChoices;
            choice.OnRegionChanged += RefreshChoices;
            choice.OnLanguageChanged += RefreshChoices;
        }
        if (NetworkConnectionManager.Instance is { } sessions)
        {
            sessions.SessionListUpdated += TakeRooms;
            // The event brings later lists; the cached one fills the views now. RefreshChoices
            // below filters it.
            _rawRoomList = sessions.GetCachedSessions();
        }
        RefreshChoices();
    }

    protected override void Disabled()
    {
        if (LanguageRegionManager.Instance is { } choice)
        {
            choice.OnInitialized -= RefreshChoices;
            choice.OnRegionChanged -= RefreshChoices;
            choice.OnLanguageChanged -= RefreshChoices;
        }
        NetworkConnectionManager.Instance?.SessionListUpdated -= TakeRooms;
    }

    // ---- views

    public void ShowMainView() => Open(PlayView.Main);
    public void ShowJoinRoomView() => Open(PlayView.JoinRoom);
    public void ShowCreateRoomView() => Open(PlayView.CreateRoom);

    void Open(PlayView view)
    {
        currentView = view;
        ApplyCurrentView();
    }

    void ApplyCurrentView()
    {
        mainPlayPanel.SetActive(currentView == PlayView.Main);
        joinPanel.SetActive(currentView == PlayView.JoinRoom);
        createPanel.SetActive(currentView == PlayView.CreateRoom);
        // Has to follow the change of currentView, because HasInternalBack is derived from it.
        MenuTransitionManager.Instance?.RefreshBackButtonState();
    }

    public bool HasInternalBack => currentView != PlayView.Main;
    public string InternalBackLabel => "Play";
    public string PageTitle => currentView == PlayView.JoinRoom ? "Join a room" : "Create a room";

    /// <summary>
    /// True means that the step back was used up here. In the main view it returns false and
    /// changes nothing, which leaves the step to the caller.
    /// </summary>
    public bool HandleBackButton()
    {
        if (!HasInternalBack) return false;
        ShowMainView();
        return true;
    }

    /// <summary>
    /// Opening the menu starts at the main view, whichever was open before. To restore that one,
    /// call ComeBack afterwards.
    /// </summary>
    public void ShowMenuState(SceneObject? panelRoot)
    {
        if (panelRoot != null) panelRoot.SetActive(true);
        GameAnalytics.LogPlayPanelOpen();
        ShowMainView();
    }

    public void HideMenuState(SceneObject? panelRoot)
    {
        // Remembered here because ShowMenuState resets currentView to Main.
        leftView = currentView;
        if (panelRoot != null) panelRoot.SetActive(false);
    }

    /// <summary>Returns to the view that was open before the player went to the store, for example to a half-written room name.</summary>
    public void ComeBack() => Open(leftView);

    // ---- rooms

    internal void TakeRooms(IReadOnlyList<SessionInfo>? rooms)
    {
        _rawRoomList = rooms ?? [];
        FilterRooms();
    }

    /// <summary>Lists open rooms in the chosen language. Full ones are included, and marked as full.</summary>
    void FilterRooms()
    {
        string? language = LanguageRegionManager.Instance?.CurrentMatchmakingLanguage?.Code;
        // A room counts as open if Private is missing or 0, and is left out if it names no
        // language. Case does not matter: "EN" matches "en". Without a chosen language the result
        // is empty. The list is built anew, so one handed out earlier does not change.
        FilteredRooms = language is null ? [] : [.. _rawRoomList.Where(room => room.Properties is { Private: null or 0, Language: { } spoken }
            && string.Equals(spoken, language, StringComparison.OrdinalIgnoreCase))];
        // Raised after the property is set, so a handler finds the same list in FilteredRooms as
        // in its argument.
        OnFilteredRoomsUpdated?.Invoke(FilteredRooms);
    }

    /// <summary>
    /// The three events pass different arguments, so these overloads give each a matching handler.
    /// The values are dropped, since the current ones are read from the manager.
    /// </summary>
    void RefreshChoices(RegionDefinition region, LanguageDefinition? language) => RefreshChoices();
    void RefreshChoices(RegionDefinition region) => RefreshChoices();
    void RefreshChoices(LanguageDefinition language) => RefreshChoices();

    void RefreshChoices()
    {
        if (LanguageRegionManager.Instance is not { } choice) return;
        profile.UpdateRegionDropdown(choice.regionData, choice.CurrentRegion);
        var languages = choice.EffectiveRegion.SupportedLanguages;
        // The dropdown shows the region's first language while none is chosen, and is left as it
        // is if the region has none.
        if (languages.Count > 0) profile.UpdateLanguageDropdown(languages, choice.CurrentMatchmakingLanguage ?? languages[0]);
        FilterRooms();
    }
}
