/*
 * Shows the rooms that PlayPanelManager has filtered, and sends the player's wish to join or
 * create one to NetworkConnectionManager. Enabled subscribes to the room list and the connection
 * state and shows both at once; Disabled removes the same handlers, so the two must stay in step.
 * A click on a row, a private code and the button for an empty list are the three ways into a
 * room.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>The list of open rooms, and a field for the code of a private one.</summary>
public sealed class JoinPanelManager : Component
{
    const string NoRoom = "No room in this language yet.\nCreate the first one, and others will find you.";

    [Needed] public Area roomListParent = null!;
    [Needed] public SceneObject roomList = null!, noRoomToJoinPanel = null!;
    [Needed] public Text noRoomText = null!;
    [Needed] public InputField passInput = null!;
    [Needed] public Button joinByPassButton = null!, noRoomCreateButton = null!;
    [Needed] public PlayPanelManager playPanelManager = null!;

    readonly KeptRows<RoomItemUI> rooms = new(RoomItemUI.New);

    protected override void Created()
    {
        joinByPassButton.Clicked += OnJoinByPassClicked;
        passInput.Submitted += _ => OnJoinByPassClicked();
        noRoomCreateButton.Clicked += OnNoRoomCreateClicked;
    }

    protected override void Enabled()
    {
        LobbyAccess.Follow(ShowAccess);
        playPanelManager.OnFilteredRoomsUpdated += DisplaySessions;
        // The event tells of later changes, so the rooms known by now have to be shown here.
        DisplaySessions(playPanelManager.FilteredRooms);
    }

    protected override void Disabled()
    {
        LobbyAccess.Leave(ShowAccess);
        playPanelManager.OnFilteredRoomsUpdated -= DisplaySessions;
    }

    /// <summary>The list is also empty when there is no connection.</summary>
    void ShowAccess(NetworkConnectionManager.ConnectionState state)
    {
        bool isConnected = state == NetworkConnectionManager.ConnectionState.Connected;
        joinByPassButton.IsInteractable = noRoomCreateButton.IsInteractable = isConnected;
        // The same text explains an empty list in both cases, so it must change with the
        // connection and not with the rooms.
        noRoomText.Content = isConnected ? NoRoom : NetworkCoordinationBus.WhySilent;
    }

    public void DisplaySessions(List<SessionInfo> sessions)
    {
        // Exactly one of the two panels is active, as their conditions are opposites.
        noRoomToJoinPanel.SetActive(sessions.Count == 0);
        roomList.SetActive(sessions.Count > 0);
        // The room's name serves as the row's key, as its label and, after a click, as the name to
        // join.
        rooms.Show(roomListParent, sessions, static room => room.Name,
            static (row, room) => row.Setup(new(room.Name, room.Name, room.PlayerCount, room.MaxPlayers), OnRoomClicked));
    }

    static void OnRoomClicked(RoomInfo room)
    {
        NetworkConnectionManager.Instance?.JoinSpecificRoom(room.roomName, null);
    }

    void OnJoinByPassClicked()
    {
        // Normalized before the test, so that input of which nothing remains is refused with a
        // message instead of being sent as a code.
        string code = NetworkConnectionManager.NormalizeInput(passInput.Text);
        if (NetworkConnectionManager.Instance is not { } sessions) return;
        if (code == "") sessions.Refuse("Private room code is required.");
        else sessions.JoinRoomByPass(code);
    }

    static void OnNoRoomCreateClicked()
    {
        NetworkConnectionManager.Instance?.CreateCustomRoom("", isPrivate: false, "");
    }
}
