using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

public enum TaskState { Open, Claimable, Claimed }

/// <summary>A daily task as its card shows it.</summary>
public readonly record struct TaskCard(
    Icon Icon, string Description, string Progress, float Part, ProgressionReward Reward, TaskState State);

/// <summary>The layout of the progress panel: the car above, the prizes along the lower edge, and a line that connects them.</summary>
public static class ProgressScreen
{
    public const float CardHeight = 172;
    const float LaneAbove = CardHeight + 20, HeadAbove = LaneAbove + 20;
    const float LeastWidth = 140; // of a card, so that "Day 10" and the tag beside it fit

    // ---- shared by the three tabs

    /// <summary>A title and a line of text above the cards. Whatever is added to the row appears at its right end.</summary>
    public static (Area Row, Text Title, Text Line) AddHead(Area screen, string title, string line)
    {
        var row = screen.Row(20, name: "Title").Band(0, 52, Surfaces.Margin, Surfaces.Margin, Surfaces.Margin + HeadAbove);
        row.Object.Get<Row>()!.Across = Across.End;
        var words = row.Column(5);
        words.Grow = 1;
        var heading = words.Text(title, Letters.Title);
        (heading.HasShadow, heading.SmallestSize) = (true, 15);
        var small = words.Text(line, Letters.BodyBold, Ink.Soft);
        small.HasShadow = true;
        return (row, heading, small);
    }

    /// <summary>The area for the cards and their line. It scrolls sideways if they do not fit on the screen.</summary>
    /// <param name="widths">relative widths of the cards</param>
    public static ScrollView AddWay(Area screen, float[] widths)
    {
        var window = screen.Child("Way").Band(0, Surfaces.Margin + HeadAbove);
        var content = window.Child("Content").Fill();
        content.Pivot = At.Left; // content that does not fit extends to the right
        content.LeastWidth = widths.Sum() * LeastWidth + (widths.Length - 1) * Surfaces.CardGap + 2 * Surfaces.Margin;
        return window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (content, true, false));
    }

    /// <summary>The row for cards along the lower edge.</summary>
    public static Area AddCards(Area screen) =>
        screen.Row(Surfaces.CardGap, name: "Cards").Band(0, CardHeight, Surfaces.Margin, Surfaces.Margin, Surfaces.Margin);

    /// <summary>The line above the cards.</summary>
    /// <param name="widths">relative widths of the cards; each card has a mark on the line</param>
    public static StepLane AddLane(Area screen, int done, params float[] widths)
    {
        var lane = screen.Child<StepLane>("Way", lane => (lane.Done, lane.Widths) = (done, widths));
        lane.Area.Band(0, 18, Surfaces.Margin, Surfaces.Margin, Surfaces.Margin + CardHeight + 8);
        return lane;
    }

    // ---- a task of the day

    public static void AddTask(Area cards, TaskCard task, Action claim, Action? claimDouble)
    {
        var card = cards.Panel("Task", task.State == TaskState.Claimable ? Ground.ChosenCard : Ground.Glass, 16, 10);
        (card.Grow, card.SizeDelta) = (1, new(1, CardHeight));
        card.Object.Get<Surface>()!.Radius = Surfaces.Card;
        bool isClaimed = task.State == TaskState.Claimed;
        var head = card.Row(12);
        var color = task.State switch { TaskState.Claimed => Ink.Success, TaskState.Claimable => Ink.Primary, _ => Ink.Steel };
        head.Signboard(isClaimed ? Icons.Check : task.Icon, color, 40);
        head.Text(task.Reward.ToInlineText(), Letters.Lead, isClaimed ? Ink.Soft : null, 1).Area.Grow = 1;
        var words = card.Text(task.Description, Letters.BodyBold, isClaimed ? Ink.Soft : null);
        (words.Wraps, words.AlignDown, words.Area.Grow) = (true, 0.5f, 1);
        if (task.State == TaskState.Claimable)
        {
            var buttons = card.Row(8);
            var take = buttons.Button("Claim", kind: ButtonKind.Paper);
            (take.Area.Grow, take.Area.SizeDelta, take.IsFirst) = (1, new(0, 40), true); // or the focus could go to the advert
            take.Clicked += claim;
            if (claimDouble is null || !task.Reward.SupportsMultiplier) return;
            var twice = buttons.Button("x2", Icons.Watch);
            (twice.Area.Grow, twice.Area.SizeDelta) = (1, new(0, 40));
            twice.Clicked += claimDouble;
            return;
        }
        var progress = card.Row();
        progress.Text(isClaimed ? "Claimed" : task.Progress, Letters.LabelBold, Ink.Soft);
        card.Lane(task.Part, isClaimed ? Ink.Success : Ink.Light);
    }
}

/// <summary>A progress line above a row of cards, filled as far as the player has come.</summary>
public sealed class StepLane : Graphic
{
    /// <summary>Relative widths of the cards.</summary>
    public float[] Widths = [1];
    public int Done;

    /// <summary>For steps that can be done in any order, and so belong to no single card: the line leads past all cards to the last one.</summary>
    public bool EndsAtLast;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2, unit = (pen.Width - Surfaces.CardGap * (Widths.Length - 1)) / Widths.Sum(), left = 0;
        var marks = new float[Widths.Length - (EndsAtLast ? 1 : 0)];
        for (int i = 0; i < marks.Length; i++)
        {
            float width = Widths[i] * unit;
            marks[i] = left + (EndsAtLast ? width + Surfaces.CardGap / 2 : width / 2);
            left += width + Surfaces.CardGap;
        }
        float length = EndsAtLast ? marks[^1] : pen.Width, reached = Done == 0 ? 0 : marks[Math.Min(Done, marks.Length) - 1];
        pen.Lane(0, middle, length, reached / length, Ink.Ember, 4, 16, 5, Ink.Light.WithAlpha(70));
        for (int i = 0; i < marks.Length; i++)
        {
            bool isDone = i < Done;
            pen.Disc(marks[i], middle, 9, isDone ? Ink.Ember : Ink.Mix(Ink.Dark, Ink.Light, i == Done ? 1 : 0.35f));
            if (isDone) pen.Icon(Icons.Check, marks[i], middle, 12, Ink.Dark);
            else if (i == Done) pen.Disc(marks[i], middle, 4, Ink.Dark);
        }
    }
}
