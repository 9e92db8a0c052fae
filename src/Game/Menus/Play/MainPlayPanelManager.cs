/*
 * Runs the first view of the play menu: the buttons for playing, joining, creating and
 * reconnecting, and the texts with the numbers of players and rooms. Connection changes arrive
 * through LobbyAccess, room lists from PlayPanelManager and player counts from APIManager, and all
 * three are followed just while the view is enabled. ShowAccess is the centre: it sets the buttons
 * and then refreshes both texts, which depend on them.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>The first view of the play menu. Playing is always possible; rooms can be chosen only while the lobby is available.</summary>
public sealed class MainPlayPanelManager : Component
{
    const string OnlinePlayerCountFormat = "{0} <color=#FFFFFF>PLAYERS ONLINE";

    [Needed] public Button playNowButton = null!, joinRoomButton = null!, createRoomButton = null!, retryButton = null!;
    [Needed] public Text onlinePlayerCountText = null!, RoomsText = null!;
    [Needed] public PlayPanelManager playPanelManager = null!;

    LivingCountDisplay _onlinePlayerCountDisplay = null!;

    /// <summary>The account is in use on another device. Only "Play now" takes it back.</summary>
    static bool IsElsewhere => NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect;

    protected override void Created()
    {
        _onlinePlayerCountDisplay = new(text => onlinePlayerCountText.Content = text);
        playNowButton.Clicked += OnPlayNowClicked;
        joinRoomButton.Clicked += OnJoinRoomClicked;
        createRoomButton.Clicked += OnCreateRoomClicked;
        retryButton.Clicked += OnRetryClicked;
    }

    protected override void Enabled()
    {
        APIManager.OnOnlinePlayerCountChanged += ShowCount;
        playPanelManager.OnFilteredRoomsUpdated += ShowRooms;
        ShowRooms(playPanelManager.FilteredRooms);
        // Calls ShowAccess before it returns, so the buttons, the rooms and the count are right
        // from the start.
        LobbyAccess.Follow(ShowAccess);
    }

    protected override void Disabled()
    {
        APIManager.OnOnlinePlayerCountChanged -= ShowCount;
        playPanelManager.OnFilteredRoomsUpdated -= ShowRooms;
        LobbyAccess.Leave(ShowAccess);
        // The drift starts again when the view is enabled, because ShowAccess sets the count anew.
        _onlinePlayerCountDisplay.Stop();
    }

    protected override void Frame() => _onlinePlayerCountDisplay.Tick();

    void ShowAccess(NetworkConnectionManager.ConnectionState state)
    {
        // Must come first: ShowRooms and ShowCount read joinRoomButton.IsInteractable to learn
        // whether the lobby is connected.
        joinRoomButton.IsInteractable = createRoomButton.IsInteractable = state == NetworkConnectionManager.ConnectionState.Connected;
        // Reconnecting is offered in the Offline state alone, not in Disconnected, and needs a
        // known server address. It stays hidden if another device has the account.
        retryButton.Object.SetActive(state == NetworkConnectionManager.ConnectionState.Offline && APIManager.ServerAddress is not null && !IsElsewhere);
        ShowRooms(playPanelManager.FilteredRooms);
        ShowCount(APIManager.OnlinePlayerCount);
    }

    void ShowCount(int count)
    {
        onlinePlayerCountText.Object.SetActive(count > 0 && joinRoomButton.IsInteractable); // the count may be from before the connection was lost
        _onlinePlayerCountDisplay.SetBaseCount(count, OnlinePlayerCountFormat);
    }

    /// <summary>
    /// Without a connection the list says nothing about the rooms that exist, so the text gives the
    /// reason instead of a number.
    /// </summary>
    void ShowRooms(List<SessionInfo> rooms) => RoomsText.Content = joinRoomButton.IsInteractable
        ? rooms.Count switch { 0 => "No room in this language yet", 1 => "1 room in this language", _ => $"{rooms.Count} rooms in this language" }
        : IsElsewhere ? "On another device" : "Without a connection you drive alone";

    public void OnPlayNowClicked()
    {
        NetworkConnectionManager.Instance?.StartPlayNow();
    }

    public void OnJoinRoomClicked() => playPanelManager.ShowJoinRoomView();
    public void OnCreateRoomClicked() => playPanelManager.ShowCreateRoomView();

    static void OnRetryClicked()
    {
        NetworkConnectionManager.Instance?.RetryMenuConnection();
    }
}

/// <summary>Tells views whether the lobby can be used, at once and after every change.</summary>
static class LobbyAccess
{
    /// <summary>
    /// Without a manager, show hears Disconnected once and no handler is added. Otherwise it is
    /// called at once with the present state, so callers need no first refresh of their own.
    /// </summary>
    public static void Follow(Action<NetworkConnectionManager.ConnectionState> show)
    {
        if (NetworkConnectionManager.Instance is not { } sessions)
        {
            show(NetworkConnectionManager.ConnectionState.Disconnected);
            return;
        }
        sessions.OnConnectionStateChanged += show;
        show(sessions.State);
    }

    /// <summary>
    /// Pass the same method of the same object as to Follow. Such delegates are equal even if
    /// created separately, whereas a second lambda would not match and the first would stay
    /// subscribed.
    /// </summary>
    public static void Leave(Action<NetworkConnectionManager.ConnectionState> show)
    {
        NetworkConnectionManager.Instance?.OnConnectionStateChanged -= show;
    }
}
