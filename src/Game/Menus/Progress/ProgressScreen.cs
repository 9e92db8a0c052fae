using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Menus.Progress;

public enum ProgressTab { Tasks, DailyReward, Watch }

public enum TaskState { Open, Claimable, Claimed }

/// <summary>One of the three tasks of the day as its card shows it.</summary>
public readonly record struct TaskCard(
    Icon Icon, string Description, string Progress, float Part, string Reward, TaskState State = TaskState.Open, bool CanDouble = false);

/// <summary>What waits behind each tab, in a word.</summary>
public readonly record struct Waiting(string Tasks, string DailyReward, string Adverts);

/// <summary>What can be won today: the car stands above, the prizes lie along the lower edge, and a lane line joins them.</summary>
public static class ProgressScreen
{
    const float CardHeight = 172, LaneAbove = CardHeight + 20, HeadAbove = LaneAbove + 20;

    static readonly TaskCard[] today =
    [
        new(Icons.Drift, "DRIFT FOR 2 KM", "<color=white>1.4</color>/2 KM", 0.7f, "<sprite=0> 12,000"),
        new(Icons.Events, "WIN AN ONLINE RACE", "1/1", 1, "<sprite=0> 18,000", TaskState.Claimable, CanDouble: true),
        new(Icons.Wash, "VISIT THE CAR WASH", "1/1", 1, "<sprite=1> 5", TaskState.Claimed),
    ];

    static readonly Prize bonus = new(PrizeKind.Gems, 2, "<sprite=2> 8");

    static readonly Prize[] adverts =
    [
        new(PrizeKind.Cash, 0, "<sprite=0> 2,500"), new(PrizeKind.Cash, 1, "<sprite=0> 5,000"), new(PrizeKind.Gold, 1, "<sprite=1> 3"),
        new(PrizeKind.Cash, 2, "<sprite=0> 15,000"), new(PrizeKind.Gems, 1, "<sprite=2> 2"),
    ];

    public static void BuildTasks(Area screen)
    {
        Begin(screen, ProgressTab.Tasks, new("1 ready", "Ready", "3 left"));
        AddTasks(screen, today, bonus, PrizeState.Locked, "07:41:08", (_, _) => { }, () => { });
    }

    public static void BuildTasksDone(Area screen)
    {
        Begin(screen, ProgressTab.Tasks, new("Bonus", "", "3 left"));
        var done = today.Select(task => task with { State = TaskState.Claimed, Part = 1 }).ToArray();
        AddTasks(screen, done, bonus, PrizeState.Next, "07:41:08", (_, _) => { }, () => { });
    }

    public static void BuildTasksOver(Area screen)
    {
        Begin(screen, ProgressTab.Tasks, new("", "", "3 left"));
        var done = today.Select(task => task with { State = TaskState.Claimed, Part = 1 }).ToArray();
        AddTasks(screen, done, bonus, PrizeState.Claimed, "07:41:08", (_, _) => { }, () => { });
    }

    public static void BuildWatch(Area screen)
    {
        Begin(screen, ProgressTab.Watch, new("1 ready", "Ready", "3 left"));
        AddWatch(screen, adverts, claimed: 2, "03:12:40", () => { });
    }

    public static void BuildWatchOver(Area screen)
    {
        Begin(screen, ProgressTab.Watch, new("1 ready", "", ""));
        AddWatch(screen, adverts, claimed: adverts.Length, "03:12:40", () => { });
    }

    // ---- the frame of the three tabs

    /// <summary>The way back, the wallet, and the three places with what waits there.</summary>
    public static void Begin(Area screen, ProgressTab open, Waiting waiting, bool isOverRoad = false, Action<ProgressTab>? go = null)
    {
        screen.Object.Add<FocusPanel>();
        if (isOverRoad) screen.Child<Surface>("Veil", veil => (veil.Ground, veil.Radius) = (Ground.Veil, 0)).Area.Fill();
        screen.Child<Shade>().Area.Band(1, 130);
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.8f);
        left.Area.Pillar(0, 400);
        var below = screen.Child<Shade>();
        (below.From, below.Strength) = (At.Bottom, 0.8f);
        below.Area.Band(0, 330);
        screen.Head("Progress", isOverRoad ? "BACK" : "Menu");
        screen.Wallet(1_284_500, 320, 85);
        AddPlaces(screen, open, waiting, go);
    }

    static void AddPlaces(Area screen, ProgressTab open, Waiting waiting, Action<ProgressTab>? go)
    {
        var places = screen.Column(2, "Places").Hang(At.TopLeft, 296, x: Surfaces.Margin, y: 96);
        Place("Tasks", Icons.Tasks, ProgressTab.Tasks, waiting.Tasks);
        Place("Daily reward", Icons.Gift, ProgressTab.DailyReward, waiting.DailyReward);
        Place("Watch", Icons.Watch, ProgressTab.Watch, waiting.Adverts);

        void Place(string name, Icon icon, ProgressTab tab, string figure)
        {
            var place = places.Place(name, icon, () => go?.Invoke(tab), isHere: tab == open);
            (place.Figure, place.Calls) = (figure, tab != ProgressTab.Watch);
        }
    }

    /// <summary>A title and a line below it, over the cards; what stands at the right end is added to the row.</summary>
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

    /// <summary>The row for cards along the lower edge.</summary>
    public static Area AddCards(Area screen) =>
        screen.Row(Surfaces.CardGap, name: "Cards").Band(0, CardHeight, Surfaces.Margin, Surfaces.Margin, Surfaces.Margin);

    /// <summary>The line above the cards.</summary>
    /// <param name="widths">of the cards, as shares; each has its mark</param>
    public static StepLane AddLane(Area screen, int done, params float[] widths)
    {
        var lane = screen.Child<StepLane>("Way", lane => (lane.Done, lane.Widths) = (done, widths));
        lane.Area.Band(0, 18, Surfaces.Margin, Surfaces.Margin, Surfaces.Margin + CardHeight + 8);
        return lane;
    }

    public static Text AddTimer(Area row, string left)
    {
        var timer = row.Row(7);
        timer.SizeDelta = new(0, 24);
        timer.Icon(Icons.Clock, 15, Ink.Soft);
        var text = timer.Text(left, Letters.BodyBold, Ink.Soft);
        text.HasShadow = true;
        return text;
    }

    // ---- tasks of the day

    /// <param name="bonusState">locked until all tasks are done, then the next, then claimed</param>
    public static void AddTasks(
        Area screen, IReadOnlyList<TaskCard> tasks, Prize bonus, PrizeState bonusState, string left, Action<int, bool> claim, Action claimBonus)
    {
        int done = tasks.Count(task => task.State != TaskState.Open);
        string accent = $"#{(uint)Ink.Accent & 0xFFFFFF:X6}";
        var (title, line) = bonusState switch
        {
            PrizeState.Claimed => ("FULL CLEAR!", "BONUS CLAIMED — NEW TASKS INCOMING"),
            PrizeState.Next => ("BONUS UNLOCKED!", "CLAIM IT NOW!"),
            _ => ($"COMPLETE ALL TASKS TO GET <color={accent}>BONUS REWARD!</color>",
                $"<color={accent}>{done}</color> / {tasks.Count} DONE" + (done > 0 ? " — ALMOST THERE!" : "")),
        };
        var (row, _, _) = AddHead(screen, title, line);
        AddTimer(row, left);
        if (bonusState == PrizeState.Next)
        {
            var button = row.MainButton("Claim", Icons.Gift, Hint.Confirm);
            button.Area.SizeDelta = new(196, 52);
            button.Clicked += claimBonus;
        }
        AddLane(screen, done, [.. tasks.Select(_ => 1f), 1]).EndsAtLast = true;
        var cards = AddCards(screen);
        for (int i = 0; i < tasks.Count; i++)
        {
            int index = i;
            AddTask(cards, tasks[i], isDoubled => claim(index, isDoubled));
        }
        cards.PrizeCard(bonus, "BONUS REWARD", bonusState, 1).SizeDelta = new(1, CardHeight);
    }

    static void AddTask(Area cards, TaskCard task, Action<bool> claim)
    {
        var card = cards.Panel("Task", task.State == TaskState.Claimable ? Ground.ChosenCard : Ground.Glass, 16, 10);
        (card.Grow, card.SizeDelta) = (1, new(1, CardHeight));
        card.Object.Get<Surface>()!.Radius = Surfaces.Card;
        bool isClaimed = task.State == TaskState.Claimed;
        var head = card.Row(12);
        var color = task.State switch { TaskState.Claimed => Ink.Success, TaskState.Claimable => Ink.Primary, _ => Ink.Steel };
        head.Signboard(isClaimed ? Icons.Check : task.Icon, color, 40);
        head.Text(task.Reward, Letters.Lead, isClaimed ? Ink.Soft : null, 1).Area.Grow = 1;
        var words = card.Text(task.Description, Letters.BodyBold, isClaimed ? Ink.Soft : null);
        (words.Wraps, words.AlignDown, words.Area.Grow) = (true, 0.5f, 1);
        if (task.State == TaskState.Claimable)
        {
            var buttons = card.Row(8);
            var take = buttons.Button("Claim", kind: ButtonKind.Paper);
            (take.Area.Grow, take.Area.SizeDelta) = (1, new(0, 40));
            take.Clicked += () => claim(false);
            if (!task.CanDouble) return;
            var twice = buttons.Button("x2", Icons.Watch);
            (twice.Area.Grow, twice.Area.SizeDelta) = (1, new(0, 40));
            twice.Clicked += () => claim(true);
            return;
        }
        var progress = card.Row();
        progress.Text(isClaimed ? "Claimed" : task.Progress, Letters.LabelBold, Ink.Soft);
        card.Lane(task.Part, isClaimed ? Ink.Success : Ink.Light);
    }

    // ---- rewards for adverts

    public static Button AddWatch(Area screen, IReadOnlyList<Prize> prizes, int claimed, string left, Action watch)
    {
        bool canWatch = claimed < prizes.Count;
        var (row, _, _) = AddHead(screen, "Watch and win", $"{claimed} <color=#B9B9B9>/ {prizes.Count}</color>");
        AddTimer(row, left);
        var button = canWatch ? row.MainButton("WATCH AD", Icons.Watch, Hint.Confirm) : row.MainButton("COME BACK LATER");
        (button.IsInteractable, button.Area.SizeDelta) = (canWatch, new(252, 52));
        button.Clicked += watch;
        AddLane(screen, claimed, [.. prizes.Select(_ => 1f)]);
        var cards = AddCards(screen);
        for (int i = 0; i < prizes.Count; i++)
        {
            var state = i < claimed ? PrizeState.Claimed : i == claimed ? PrizeState.Next : PrizeState.Locked;
            cards.PrizeCard(prizes[i], $"{i + 1}", state, 1).SizeDelta = new(1, CardHeight);
        }
        return button;
    }
}

/// <summary>A lane line over a row of cards. What lies behind you is yours.</summary>
public sealed class StepLane : Graphic
{
    /// <summary>How wide the cards are, as shares.</summary>
    public float[] Widths = [1];
    public int Done;

    /// <summary>The steps come in any order, so they don't belong to single cards: the line leads past all of them to the last card.</summary>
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
