/*
 * Lays out the panels of events driven alone: the entrance card, the sheets for success and
 * failure, and the ladder of levels. The Build methods call the Add methods with fixed values and
 * handlers that do nothing. The Add methods take their texts and callbacks from the caller and
 * report each button as an EventPress; only the choice of a level goes through a callback of its
 * own, with an index. They build widgets and keep no state, so what a press leads to is up to the
 * caller. Small extension methods such as Press, Goals and Tick are shared by the panels.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using SkiaSharp;

namespace Kestrava.Game.Events;

/// <summary>One step of an event's ladder.</summary>
public readonly record struct EventLevel(int Stars, string Reward, bool IsUnlocked = true);

/// <summary>What a panel of an event can be asked to do.</summary>
public enum EventPress { Start, Exit, Continue, DoubleReward, Retry, RetryWithNitro, PreviousPage, NextPage }

/// <summary>Events that one drives alone: at the start, at the end, and the ladder of all levels.</summary>
public static class EventScreens
{
    const float LevelWidth = 176, LevelHeight = 172;

    /// <summary>
    /// Covers each status AddLevel knows: levels 1 and 2 are completed, 3 and 4 partial, 5
    /// incomplete, 6 to 9 locked. BuildLevels marks index 4, which is level 5. Inside AddLevels the
    /// parameter of the same name hides this field.
    /// </summary>
    static readonly EventLevel[] levels =
    [
        new(3, ""), new(3, ""), new(2, "<sprite=0> 12,000"), new(1, "<sprite=0> 14,500"), new(0, "<sprite=0> 18,500"),
        new(0, "<sprite=0> 21,000", false),
        new(0, "<sprite=0> 24,000", false), new(0, "<sprite=0> 28,000", false), new(0, "<sprite=0> 32,000", false),
    ];

    /// <summary>
    /// Keep these in rising order of stars: AddCompletion takes the last entry as the goal that
    /// remains.
    /// </summary>
    static readonly (int Stars, string Asks, string Pays)[] steps =
    [
        (1, "Reach the finish", "<sprite=0> 6,000"), (2, "with 27 s left", "<sprite=0> 12,500"),
        (3, "with 47 s left", "<sprite=0> 24,000"),
    ];

    /// <summary>
    /// AddEntrance and AddCompletion have a parameter of this name, so they show what they are
    /// given and not this array.
    /// </summary>
    static readonly string[] rewards = ["<sprite=0> 18,500", "<sprite=2> 5", "<sprite=3> 740"];

    // ---- at the start: a card beside the road, for one can also drive on

    public static void BuildEntrance(Area screen)
    {
        DrivingHud.AddDriver(screen, 12);
        AddEntrance(screen, Icons.SpeedCheck, "Ridge Pass", "Up the Eagle Stairs", 1, rewards, _ => { });
    }

    /// <summary>
    /// The empty reward list is what makes AddEntrance show its tick instead of amounts.
    /// </summary>
    public static void BuildEntranceCollected(Area screen)
    {
        DrivingHud.AddDriver(screen, 12);
        AddEntrance(screen, Icons.Drift, "Lantern Slide", "Round the Lantern", 3, [], _ => { });
    }

    /// <param name="rewards">that can still be earned; none when everything is collected</param>
    public static Area AddEntrance(
        Area screen, Icon icon, string title, string description, int stars, string[] rewards, Action<EventPress> pressed)
    {
        var panel = AddCard(screen, icon, title, description);
        panel.Stars(stars, 30);
        if (rewards.Length == 0) panel.Tick("Reward Collected!");
        else panel.Amounts(rewards);
        AddAnswers(panel, "Start", Icons.Play, () => pressed(EventPress.Start), () => pressed(EventPress.Exit));
        return panel;
    }

    /// <summary>What an event's hologram opens: left of the road, where nothing else stands before a run.</summary>
    public static Area AddCard(Area screen, Icon icon, string title, string description)
    {
        var panel = screen.Panel("Entrance", gap: 14).Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: Surfaces.Margin, y: 134);
        panel.Object.Add<FocusPanel>();
        var head = panel.Row(14);
        head.Signboard(icon, Ink.Primary, 48);
        var words = head.Column(2);
        words.Grow = 1;
        words.Text(title, Letters.Title).SmallestSize = 17;
        words.Text(description, Letters.Label, Ink.Soft).Cuts = true;
        return panel;
    }

    /// <summary>
    /// Takes bare actions, so the caller decides what the two buttons mean; AddEntrance maps them
    /// to Start and Exit. The main button is returned for callers that want to adjust it further.
    /// </summary>
    public static Button AddAnswers(Area panel, string go, Icon icon, Action start, Action exit)
    {
        var row = panel.Row(8);
        var button = row.MainButton(go, icon, Hint.Confirm);
        (button.Area.SizeDelta, button.Area.Grow) = (new(0, 52), 1);
        button.Clicked += start;
        row.Press("", exit, 52, 52, Icons.Close);
        return button;
    }

    /// <summary>A button that does one thing. Width 0: what the row leaves.</summary>
    static Button Press(this Area row, string label, Action does, float width, float height,
        Icon? icon = null, ButtonKind kind = ButtonKind.Quiet, Hint hint = default)
    {
        // A positive width is kept because Grow is 0; with width 0, Grow is 1 and the button takes
        // what is left. In a row with widths 0 and 104, the first fills all but the second and the
        // gap.
        var button = row.Button(label, icon, kind, hint);
        (button.Area.SizeDelta, button.Area.Grow) = (new(width, height), width > 0 ? 0 : 1);
        button.Clicked += does;
        return button;
    }

    /// <summary>What the next stars ask for and pay.</summary>
    static void Goals(this Area panel, int won, (int Stars, string Asks, string Pays)[] steps)
    {
        var list = panel.Column(6, "Goals");
        foreach (var (stars, asks, pays) in steps)
        {
            var row = list.Row(14);
            row.SizeDelta = new(0, 30);
            row.Stars(stars, 16);
            row.Text(asks, Letters.Body, Ink.Soft).Area.Grow = 1;
            // Pay for stars already won is faint. With two won, the entry for three stars keeps
            // the default colour, since 3 <= 2 is false; with none won, no entry is faint.
            row.Text(pays, Letters.BodyBold, stars <= won ? Ink.Faint : null);
        }
    }

    static void Tick(this Area panel, string text)
    {
        var row = panel.Row(8);
        row.Icon(Icons.Check, 17, Ink.Rising);
        row.Text(text, Letters.BodyBold, Ink.Rising);
    }

    /// <summary>Rewards side by side, each with its icon.</summary>
    public static void Amounts(this Area panel, params string[] amounts)
    {
        var row = panel.Row(8);
        foreach (string amount in amounts)
        {
            var plate = row.Panel("Reward", Ground.Card, 12);
            // Each plate grows by the same share, so one reward fills the row and three divide it.
            plate.Grow = 1;
            plate.Text(amount, Letters.BodyBold, align: 0.5f).SmallestSize = 12;
        }
    }

    // ---- at the end: a sheet, and the camera goes round to the car's face

    public static void BuildCompletion(Area screen) => AddCompletion(
        screen, "Ridge Pass", "Up the Eagle Stairs\nStars: 2/3", 2, "Time: 42.3s", 0.52f, rewards,
        "X2 DOUBLE REWARD\n<sprite=0> 18,500", _ => { });

    /// <summary>
    /// With no rewards, no doubled text and three stars, AddCompletion shows "COMPLETED!", leaves
    /// out the goals and lets Exit fill its row.
    /// </summary>
    public static void BuildCompletionAgain(Area screen) => AddCompletion(
        screen, "Ridge Pass", "Up the Eagle Stairs\nStars: 3/3", 3, "Time: 51.8s", 0.66f, [], "", _ => { });

    public static void BuildFailure(Area screen) => AddFailure(screen, "Ridge Pass", "Up the Eagle Stairs", "Time: 0.0s", _ => { });

    public static void AddFailure(Area screen, string title, string subtitle, string value, Action<EventPress> pressed)
    {
        var sheet = Begin(screen, Icons.SpeedCheck, title, subtitle);
        // Won is left at 0, so all three stars are drawn pale.
        sheet.Child<BigStars>("Stars").Area.SizeDelta = new(0, 76);
        sheet.Value(value, 46, Ink.Falling);
        sheet.Goals(0, steps);
        sheet.Spring();
        sheet.Row().Press("Retry", () => pressed(EventPress.Retry), 0, 56, Icons.Undo, ButtonKind.Main, Hint.Confirm);
        var row = sheet.Row(10);
        var nitro = row.Press("Retry with endless nitro", () => pressed(EventPress.RetryWithNitro), 0, 56, Icons.Nitro, ButtonKind.Paper);
        // Restyles the label through the button's ButtonLook, which therefore has to exist on
        // every button that Press makes here.
        nitro.Get<ButtonLook>()!.Style = Letters.BodyBold;
        row.Press("Exit", () => pressed(EventPress.Exit), 104, 56, hint: Hint.Back);
    }

    /// <summary>
    /// Common top of both sheets. Only the first line of the subtitle is used here, so "Up the
    /// Eagle Stairs\nStars: 2/3" gives "Up the Eagle Stairs"; a subtitle without a line break is
    /// shown whole.
    /// </summary>
    static Area Begin(Area screen, Icon icon, string title, string subtitle)
    {
        screen.Object.Add<FocusPanel>();
        var sheet = screen.SideSheet(top: 64);
        var head = sheet.Column(8);
        var kind = head.Row(10);
        kind.Icon(icon, 18, Ink.Soft);
        kind.Text(subtitle.Split('\n')[0], Letters.BodyBold, Ink.Soft);
        head.Text(title, Letters.Headline with { Size = 44 }).SmallestSize = 28;
        return sheet;
    }

    /// <param name="doubled">what a film would double; empty when that changes nothing</param>
    public static void AddCompletion(
        Area screen, string title, string subtitle, int stars, string value, float part, string[] rewards, string doubled,
        Action<EventPress> pressed)
    {
        var sheet = Begin(screen, Icons.SpeedCheck, title, subtitle);
        sheet.Child<BigStars>("Stars", row => row.Won = stars).Area.SizeDelta = new(0, 76);
        // Shows what follows the first line break, such as "Stars: 2/3". Without a break IndexOf
        // gives -1, the start becomes 0 and the whole subtitle appears again, below the copy that
        // Begin placed.
        sheet.Text(subtitle[(subtitle.IndexOf('\n') + 1)..], Letters.Label, Ink.Soft);
        sheet.Value(value, 46);
        sheet.StarLane(part, 0.02f, 0.34f, 0.58f).Falls = true;
        if (rewards.Length > 0) sheet.Amounts(rewards);
        else sheet.Tick("COMPLETED!");
        // At two stars only the three-star goal is listed; at three nothing is left to ask for.
        if (stars < 3) sheet.Goals(stars, steps[^1..]);
        sheet.Spring();
        sheet.Row().Press("Continue", () => pressed(EventPress.Continue), 0, 56, kind: ButtonKind.Main, hint: Hint.Confirm);
        var row = sheet.Row(10);
        if (doubled.Length > 0)
        {
            // The label is empty because the button gets its own row instead, with an icon and the
            // doubled text, which may have two lines.
            var button = row.Press("", () => pressed(EventPress.DoubleReward), 0, 56, kind: ButtonKind.Paper);
            button.Object.Add<Row>(inside => (inside.Gap, inside.Align) = (14, 0.5f));
            button.Area.Icon(Icons.Watch, 24, Ink.Dark);
            button.Area.Text(doubled, Letters.LabelBold, Ink.Dark);
        }
        // Beside the double button Exit is 104 wide; alone it gets width 0 and fills the row.
        row.Press("Exit", () => pressed(EventPress.Exit), doubled.Length > 0 ? 104 : 0, 56, hint: Hint.Back);
    }

    // ---- the ladder

    public static void BuildLevels(Area screen) =>
        AddLevels(screen, "Time Trials", "Reach the destination before time runs out.", levels, 4, _ => { }, _ => { });

    /// <summary>
    /// Both chosen and the value given to choose count from 0, while the cards show numbers from 1.
    /// The mark is set while the cards are built; this method does not move it after a press, so
    /// the caller has to show the new choice.
    /// </summary>
    public static void AddLevels(Area screen, string title, string says, IReadOnlyList<EventLevel> levels, int chosen,
        Action<int> choose, Action<EventPress> pressed)
    {
        screen.Object.Add<FocusPanel>();
        var shade = screen.Child<Shade>();
        (shade.From, shade.Strength) = (At.Bottom, 0.9f);
        shade.Area.Band(0, 420);
        screen.Child<Shade>().Area.Band(1, 130);
        screen.Wallet(1_284_500, 320, 85);
        screen.Head("Events", "BACK").Clicked += () => pressed(EventPress.Exit);

        // 22 + 172 + 20 = 214: the ladder's offset, its height and a gap, which puts this row
        // above the cards. If the offset of the ladder below changes, change the 22 here too.
        var head = screen.Row(16, name: "Page").Band(0, 64, Surfaces.Margin, Surfaces.Margin, 22 + LevelHeight + 20);
        head.Press("", () => pressed(EventPress.PreviousPage), 48, 48, Icons.Back);
        var words = head.Column(3);
        words.Text(title, Letters.Headline).HasShadow = true;
        words.Text(says, Letters.Body, Ink.Soft).HasShadow = true;
        head.Press("", () => pressed(EventPress.NextPage), 48, 48, Icons.Next);
        head.Spring();
        head.Press("Start", () => pressed(EventPress.Start), 200, 56, Icons.Play, ButtonKind.Main, Hint.Confirm);

        var window = screen.Child("Ladder").Band(0, LevelHeight, y: 22);
        window.Object.Add<RaycastReceiver>();
        var row = window.Row(Surfaces.CardGap, name: "Levels").Hang(At.BottomLeft, height: LevelHeight);
        row.Object.Get<Row>()!.Padding = new(Surfaces.Margin, 0);
        window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (row, true, false));
        for (int i = 0; i < levels.Count; i++)
        {
            // A for loop has one variable for all its rounds. Without this copy, each card would
            // report levels.Count, the value of i after the loop.
            int index = i;
            AddLevel(row, i + 1, levels[i], i == chosen).Clicked += () => choose(index);
        }
    }

    static Button AddLevel(Area row, int number, EventLevel level, bool isChosen)
    {
        // The order matters: a locked level is LOCKED whatever its stars. Among the open ones 3
        // and 0 have their own status, and any other number, such as 1 or 2, is PARTIAL.
        var (status, color) = (level.IsUnlocked, level.Stars) switch
        {
            (false, _) => ("LOCKED", Ink.Falling),
            (_, 3) => ("COMPLETED", Ink.Rising),
            (_, 0) => ("INCOMPLETE", Ink.Soft),
            _ => ("PARTIAL", Ink.Warning),
        };
        var card = row.Pressable($"Level {number}", padding: 14, isChosen: isChosen);
        card.Area.SizeDelta = new(LevelWidth, LevelHeight);
        card.IsInteractable = level.IsUnlocked;
        var head = card.Area.Row();
        // A fixed height, so the status below starts at the same place under a title and under the
        // smaller lock.
        head.SizeDelta = new(0, 33);
        if (level.IsUnlocked) head.Text($"LEVEL {number}", Letters.Title);
        else head.Icon(Icons.Lock, 26, Ink.Soft);
        card.Area.Text(status, Letters.Micro, color);
        card.Area.Spring();
        card.Area.Stars(level.Stars, 30);
        card.Area.Spring();
        // The height is fixed here as well, so a level with an empty reward keeps the same layout
        // as its neighbours.
        card.Area.Text(level.Reward, Letters.BodyBold, level.IsUnlocked ? null : Ink.Faint).Area.SizeDelta = new(0, 20);
        return card;
    }
}

/// <summary>Three large stars that come one after the other.</summary>
public sealed class BigStars : Graphic
{
    /// <summary>
    /// The centres lie at 38, 132 and 226, which leaves 18 between stars and makes the whole row
    /// 264 wide.
    /// </summary>
    const float Size = 76, Step = 94;

    static readonly SKColor low = new(0xFFE07B00), light = new(0xFFFFCB4A);

    /// <summary>
    /// Stars with an index below this are lit: 2 lights the first two, 0 or less none, 3 or more
    /// all.
    /// </summary>
    public int Won;

    protected override void Draw(Pen pen)
    {
        for (int i = 0; i < 3; i++)
        {
            float x = Size / 2 + i * Step, y = pen.Height / 2;
            if (i >= Won)
            {
                pen.Icon(Icons.Star, x, y, Size, Ink.Light.WithAlpha(50));
                continue;
            }
            // Painted from back to front: the glow, a darker star shifted by 4 so that its edge
            // shows, the gold star, and last a lighter one cut to the left half.
            pen.Glow(x, y, Size * 0.9f, Ink.Gold.WithAlpha(50));
            pen.Icon(Icons.Star, x, y + 4, Size, low);
            pen.Icon(Icons.Star, x, y, Size, Ink.Gold);
            // Save and Restore enclose the cut; without them it would still hold for the next
            // star, which lies outside it and would vanish.
            pen.Canvas.Save();
            pen.Cut(SKRect.Create(x - Size / 2, y - Size / 2, Size / 2, Size));
            pen.Icon(Icons.Star, x, y, Size, light);
            pen.Canvas.Restore();
        }
    }
}
