/*
 * Adds single pieces of the driving screen from values passed in or written here, with no link to
 * a car or player. AddDriver combines the status line with a gauge; the other methods each add one
 * piece.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Hud;

/// <summary>Stands in for the driver's screen while a panel is looked at alone.</summary>
public static class DrivingHud
{
    public static void AddDriver(Area screen, float speed)
    {
        // The balances and the player count are fixed samples; only the speed comes from the
        // caller.
        AddStatus(screen, "<sprite=0> 1,284,500  <sprite=1> 320  <sprite=2> 85", players: 6);
        screen.Child<Gauge>(prepare: gauge => gauge.Speed = speed).Area.Hang(At.BottomRight, Gauge.Size, Gauge.Size, Surfaces.Margin, Surfaces.Margin);
    }

    /// <summary>
    /// The balances are shown as given, so the caller formats the numbers and sprite tags.
    /// </summary>
    public static void AddStatus(Area screen, string balances, int players)
    {
        var row = screen.Row(18, name: "Status").Hang(At.TopRight, x: Surfaces.Margin, y: 26);
        row.Text(balances, Letters.BodyBold).HasShadow = true;
        row.Text(players.ToString(), Letters.BodyBold).HasShadow = true;
    }

    /// <summary>
    /// Only the look is built: no click handler is attached here.
    /// </summary>
    public static void AddLeaveEvent(Area screen)
    {
        var button = screen.Pressable("Leave event", padding: 12).AsRow(8);
        button.Area.Hang(At.BottomLeft, 0, 40, Surfaces.Margin, 238);
        button.Area.Icon(Icons.Close, 14);
        button.Area.Text("Leave event", Letters.LabelBold);
    }
}
