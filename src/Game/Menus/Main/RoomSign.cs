/*
 * Builds a row of two labels and keeps them up to date while the component is enabled. Updates
 * come from the event for the player count and through LobbyAccess, and Disabled leaves both
 * again. One overload of Show writes both labels; the other only looks up the current connection
 * state and passes it on.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Main;

/// <summary>Above the main button: the state of the connection, and the number of players online.</summary>
public sealed class RoomSign : Component
{
    [Needed] public Text Where = null!, Players = null!;

    public static void Build(Area corner)
    {
        var row = corner.Row(8);
        var where = row.Text("", Letters.LabelBold);
        (where.HasShadow, where.Area.Grow) = (true, 1);
        var players = row.Text("", Letters.Label, Ink.Soft);
        row.Object.Add<RoomSign>(sign => (sign.Where, sign.Players) = (where, players));
    }

    protected override void Enabled()
    {
        APIManager.OnOnlinePlayerCountChanged += Show;
        LobbyAccess.Follow(Show);
    }

    protected override void Disabled()
    {
        APIManager.OnOnlinePlayerCountChanged -= Show;
        LobbyAccess.Leave(Show);
    }

    void Show(int online)
    {
        // The number passed in is not used, as the other overload reads APIManager itself. Without
        // a connection manager the labels keep their text.
        if (NetworkConnectionManager.Instance is { } sessions) Show(sessions.State);
    }

    void Show(NetworkConnectionManager.ConnectionState state)
    {
        bool isOnline = state == NetworkConnectionManager.ConnectionState.Connected;
        Where.Content = isOnline ? "Online" : state == NetworkConnectionManager.ConnectionState.Connecting ? "Connecting"
            : NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect ? "On another device" : "Offline";
        // Empty unless connected with a count above 0; 1 gives "1 player", and 1128 gives "1,128
        // players".
        Players.Content = isOnline && APIManager.OnlinePlayerCount is > 0 and var online ? online == 1 ? "1 player" : $"{online:N0} players" : "";
    }
}
