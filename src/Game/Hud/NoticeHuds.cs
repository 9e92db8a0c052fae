using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>A message for the driver.</summary>
/// <param name="Left">share of its time left, 0 to 1; below 0 it has no time limit</param>
public readonly record struct Notice(
    Icon Icon, SKColor Color, string Main, string Small = "", bool CanAccept = false, bool CanDecline = false, float Left = -1);

/// <summary>Messages from the game or from other players, at the top left.</summary>
public static class NoticeHuds
{
    /// <summary>Adds a message with its answer buttons; the Y and N keys do the same.</summary>
    public static (Area Panel, LaneLine? TimeLeft, Button? Yes) AddNotice(Area place, Notice notice, Action<bool> answer)
    {
        var panel = place.Panel("Notice", padding: 12);
        var row = panel.Row();
        row.Signboard(notice.Icon, notice.Color);
        var words = row.Column(1);
        words.Grow = 1;
        words.Text(notice.Main, Letters.BodyBold).Wraps = true;
        if (notice.Small.Length > 0) words.Text(notice.Small, Letters.Label, Ink.Soft).Wraps = true;
        var accept = notice.CanAccept ? Answer(Icons.Check, RoadKeys.Yes, ButtonKind.Main, true) : null;
        if (notice.CanDecline) Answer(Icons.Close, RoadKeys.No, ButtonKind.Quiet, false);
        return (panel, notice.Left < 0 ? null : panel.TimeLeft(notice.Left), accept);

        Button Answer(Icon icon, Hint key, ButtonKind kind, bool yes)
        {
            var button = row.IconButton(icon, 42, kind);
            button.IsFirst = false; // it appears unasked, so it must not take the focus
            button.IsFinal = yes; // it may buy or sell a car
            button.Area.Cap(key);
            button.Clicked += () => answer(yes);
            return button;
        }
    }
}
