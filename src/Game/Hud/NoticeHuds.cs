using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>A message for the driver.</summary>
/// <param name="Left">of its time, 0 to 1; below 0 it stays</param>
public readonly record struct Notice(
    Icon Icon, SKColor Color, string Main, string Small = "", bool CanAccept = false, bool CanDecline = false, float Left = -1);

/// <summary>What the game or somebody else tells the driver, top left.</summary>
public static class NoticeHuds
{
    static readonly SKColor done = new(0xFF0E8A4E);

    /// <summary>What it is, what it says, and the answers. Y and N do the same.</summary>
    public static (Area Panel, LaneLine? TimeLeft) AddNotice(Area place, Notice notice, Action<bool> answer)
    {
        var panel = place.Panel("Notice", padding: 12);
        var row = panel.Row();
        row.Signboard(notice.Icon, notice.Color);
        var words = row.Column(1);
        words.Grow = 1;
        var main = words.Text(notice.Main, Letters.BodyBold);
        (main.Wraps, main.IsLiteral) = (true, true);
        if (notice.Small.Length > 0) words.Text(notice.Small, Letters.Label, Ink.Soft).Wraps = true;
        if (notice.CanAccept) Answer(Icons.Check, "Y", ButtonKind.Main, true);
        if (notice.CanDecline) Answer(Icons.Close, "N", ButtonKind.Quiet, false);
        return (panel, notice.Left < 0 ? null : panel.TimeLeft(notice.Left));

        void Answer(Icon icon, string key, ButtonKind kind, bool yes)
        {
            var button = row.IconButton(icon, 42, kind);
            button.Area.Cap(key);
            button.Clicked += () => answer(yes);
        }
    }

    // ---- tasks of the day

    public static LaneLine AddTask(Area place, string headline, Icon icon, string body, float part)
    {
        bool isDone = part >= 1;
        var row = place.Panel("Task", padding: 12).Row(14);
        row.Signboard(icon, isDone ? done : Ink.Steel);
        var words = row.Column(5);
        words.Grow = 1;
        words.Text(headline, Letters.Label, isDone ? Ink.Rising : Ink.Soft);
        words.Text(body, Letters.BodyBold).Wraps = true;
        return words.Lane(part, Ink.Ember);
    }

    /// <summary>The second half of a completed task.</summary>
    public static Button AddTaskReward(Area place, Icon icon, string award)
    {
        var row = place.Panel("Task reward", padding: 12).Row(14);
        row.Signboard(icon, done);
        row.Text(award, Letters.Lead).Area.Grow = 1;
        var claim = row.Button("Claim", kind: ButtonKind.Paper, hint: new("Y", ""));
        claim.Area.SizeDelta = new(0, 42);
        return claim;
    }
}
