/*
 * Lists the players of the current room with their number and, if there is one, the code for
 * friends. Build creates the panel hidden and hands it to PlayerDetailPanel, whose key and close
 * handlers switch it on and off. Enabled subscribes to the session events and fills the list;
 * Disabled undoes both. In between, join, leave and registration events change single rows, and a
 * click on a row leads to ShowPlayerDetail.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Social.Room;

/// <summary>The players in this room. The list is rebuilt each time it opens, and follows players who join and leave.</summary>
public sealed class PlayerListController : Component
{
    const float Width = 364, Top = 84, Height = 408; // from the balances to the gauge
    /// <summary>
    /// The list ends at 136 + 310 = 446 here, and at 84 + 408 = 492 otherwise.
    /// </summary>
    const float TopForFingers = 136, HeightForFingers = 310; // from the car's buttons to the pedals

    [Needed] public Area content = null!;
    [Needed] public Text playerCountText = null!, codeText = null!;
    [Needed] public PlayerDetailPanel playerDetailPanel = null!;

    /// <summary>
    /// One entry for each row in content. The two must change together, since AddPlayerItem relies
    /// on the keys to avoid duplicates.
    /// </summary>
    readonly Dictionary<PlayerRef, PlayerListItem> _playerListItems = [];

    public static PlayerListController Build(Area screen, PlayerDetailPanel details)
    {
        var panel = screen.Panel("Players", padding: 14, gap: 10);
        panel.Object.Add<FocusPanel>();
        var head = panel.Row();
        head.Text("In this room", Letters.Lead).Area.Grow = 1;
        var count = head.Text("", Letters.Lead, Ink.Soft);
        var away = head.IconButton(Icons.Close, 32);
        // The details own the close logic for both panels, so this button uses their handler.
        away.Clicked += details.OnCloseButtonClicked;
        var code = panel.Row(8);
        code.Text("Code", Letters.Label, Ink.Soft);
        var letters = code.Text("", Letters.BodyBold);
        letters.IsLiteral = true;
        var list = panel.List(4);
        Area.Of(list).Grow = 1;
        details.playerListRoot = panel.Object;
        // Hidden before the component is added, so Enabled first runs when the list is opened and
        // finds the fields filled.
        panel.Object.SetActive(false);
        return panel.Object.Add<PlayerListController>(players =>
            (players.content, players.playerCountText, players.codeText, players.playerDetailPanel) = (list.Content, count, letters, details));
    }

    /// <summary>Places the list, or the details of a player chosen in it, in the same spot.</summary>
    internal static void Place(Area panel, float height = 0) =>
        panel.Hang(At.TopRight, Width, height, Surfaces.Margin, DrivingWidgets.ForFingers ? TopForFingers : Top);

    protected override void Enabled()
    {
        Place(Area.Of(this), DrivingWidgets.ForFingers ? HeightForFingers : Height);
        var sessions = NetworkConnectionManager.Instance;
        if (sessions == null)
        {
            GameLog.Warn("PlayerListController: NetworkConnectionManager not found. UI will not be updated.");
            // Nothing has been subscribed yet. Disabled may still run, because removing a handler
            // that was never added does nothing.
            return;
        }
        sessions.OnPlayerJoinedRoom += AddPlayerItem;
        sessions.OnPlayerLeftRoom += RemovePlayerItem;
        CharacterManager.UserIdRegistered += UpdatePlayerItem;
        codeText.Content = sessions.CodeForFriends is { } code // with the region, since friends may be in another one
            ? NetworkConnectionManager.BuildPrivateRoomShareCode(sessions.ConnectedRegionCode, code) : "";
        // The parent is the row that also holds the "Code" caption, so both vanish when there is
        // no code.
        codeText.Object.Parent!.SetActive(codeText.Content.Length > 0);
        RefreshPlayerList();
    }

    protected override void Disabled()
    {
        // The manager may be gone before the list closes. The static event below does not depend
        // on it and is released in either case.
        if (NetworkConnectionManager.Instance is { } sessions)
        {
            sessions.OnPlayerJoinedRoom -= AddPlayerItem;
            sessions.OnPlayerLeftRoom -= RemovePlayerItem;
        }
        CharacterManager.UserIdRegistered -= UpdatePlayerItem;
        ClearPlayerList();
    }

    void RefreshPlayerList()
    {
        ClearPlayerList();
        foreach (var player in RoomRunner.Players) AddPlayerItem(player);
    }

    void ClearPlayerList()
    {
        content.Clear();
        // Keys left behind would make AddPlayerItem skip these players at the next refresh.
        _playerListItems.Clear();
    }

    void AddPlayerItem(PlayerRef player)
    {
        // A player can come from both the refresh and a join event; the second call changes
        // nothing.
        if (!RoomRunner.IsRunning || _playerListItems.ContainsKey(player)) return;
        var item = PlayerListItem.New(content);
        item.OnShowProfileRequested += ShowPlayerDetail;
        _playerListItems[player] = item;
        item.Setup(player);
        UpdatePlayerCount();
    }

    void RemovePlayerItem(PlayerRef player, string userId)
    {
        // A player without a row is ignored, and the count stays untouched.
        if (!_playerListItems.Remove(player, out var item)) return;
        item.Object.Destroy();
        UpdatePlayerCount();
    }

    /// <summary>The player's character has spawned, so the name is known now.</summary>
    void UpdatePlayerItem(PlayerRef player, string userId)
    {
        // Registration can come before the player has a row; AddPlayerItem then sets the row up
        // later.
        if (_playerListItems.TryGetValue(player, out var item)) item.UpdateInfo();
    }

    void UpdatePlayerCount()
    {
        var sessions = NetworkConnectionManager.Instance;
        // Counts the runner's players, not the rows. Three players in a session for eight give
        // "3/8".
        playerCountText.Content = sessions == null || sessions.IsSingleplayer ? "offline" : $"{RoomRunner.Players.Count}/{sessions.maxPlayersPerSession}";
    }

    void ShowPlayerDetail(PlayerRef player)
    {
        // A row appears when the player joins, which can be before their character exists, so the
        // lookup may find nothing.
        var character = CharacterManager.FindByPlayerRef(player);
        if (character != null) playerDetailPanel.Show(character, returnToPlayerListOnClose: true);
        else GameLog.Warn($"Could not show profile for Player {player.Number} because their CharacterManager could not be found.");
    }
}
