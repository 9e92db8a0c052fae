using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Main;

/// <summary>Over the main button: whether one drives with others, and how many are on the road.</summary>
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
        Show(APIManager.OnlinePlayerCount);
    }

    protected override void Disabled() => APIManager.OnOnlinePlayerCountChanged -= Show;

    void Show(int online)
    {
        Where.Content = APIManager.IsLoggedIn ? "Online" : "Offline";
        Players.Content = online > 0 ? $"{online:N0} driving" : "";
    }
}
