using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using SkiaSharp;

namespace Kestrava.Game.Events.Screens;

/// <summary>One step of an event's ladder.</summary>
public readonly record struct EventLevel(int Stars, string Reward, bool IsUnlocked = true);

/// <summary>How a panel names an event.</summary>
public readonly record struct EventHead(Icon Icon, string Title, string Description);

/// <summary>What a star requires and pays; the reward is empty if it has been paid already.</summary>
public readonly record struct EventGoal(string Asks, Reward Reward);

/// <summary>How a run went.</summary>
/// <param name="Value">the time that was left, or the points</param>
/// <param name="Part">the value's position on the bar, 0 to 1; Limits are the positions of the stars</param>
/// <param name="Falls">true for time, which runs out; false for points, which add up</param>
public sealed record EventResult(int Stars, string Value, float Part, float[] Limits, bool Falls, EventGoal[] Goals, Reward Reward)
{
    /// <summary>Why the run does not count.</summary>
    public string Why { get; init; } = "";

    /// <summary>The event that starts when the player continues.</summary>
    public string Next { get; init; } = "";
}

/// <summary>The buttons on the panels of an event.</summary>
public enum EventPress { Start, Exit, Continue, DoubleReward, Retry, RetryWithNitro, PreviousPage, NextPage }

/// <summary>Screens of offline events: entrance, result, and the ladder of all levels.</summary>
public static class EventScreens
{
    const float LevelWidth = 176, LevelHeight = 172;

    // ---- the entrance: a card beside the road, since the player may also drive on

    /// <param name="reward">that can still be earned; empty when everything is collected</param>
    public static void AddEntrance(Area screen, EventHead head, int stars, Reward reward, Action<EventPress> pressed)
    {
        var panel = AddCard(screen, head);
        panel.Stars(stars, 30);
        if (reward.IsEmpty) panel.Tick("Reward Collected!");
        else panel.Row(8).Amounts(reward);
        AddAnswers(panel, "Start", Icons.Play, () => pressed(EventPress.Start), () => pressed(EventPress.Exit));
    }

    /// <summary>The card that an event's hologram opens, on the left, where nothing else is shown before a run.</summary>
    public static Area AddCard(Area screen, EventHead head)
    {
        var panel = screen.Panel("Entrance", padding: 16, gap: 10);
        if (DrivingWidgets.ForFingers) panel.Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: GameplayMinimapBinder.RightEdgeForFingers + 14, y: 24);
        else panel.Hang(At.TopLeft, DrivingWidgets.NoticeWidth, x: Surfaces.Margin, y: 112);
        var row = panel.Row(14);
        row.Signboard(head.Icon, Ink.Primary, 44);
        var words = row.Column(2);
        words.Grow = 1;
        words.Text(head.Title, Letters.Title).SmallestSize = 17;
        words.Text(head.Description, Letters.Label, Ink.Soft).Cuts = true;
        return panel;
    }

    const float Patience = 0.3f; // s; the gamepad button must be held, as a short press signals a turn

    /// <summary>The arrow keys keep steering the car while the card is shown. Only the card's own key starts the event.</summary>
    public static Button AddAnswers(Area panel, string go, Icon icon, Action start, Action exit)
    {
        var row = panel.Row(8);
        var button = row.MainButton(go, icon, RoadKeys.Enter);
        button.Object.Add<KeyPress>(keys => (keys.Button, keys.Key) = (button, Key.Enter));
        row.Object.Add<KeyPress>(keys => (keys.Button, keys.Pad, keys.Patience) = (button, PadButton.Right, Patience))
            .LetGo += () =>
        {
            if (button.IsInteractable) InfoToast.Show("Hold to start.");
        };
        (button.Area.SizeDelta, button.Area.Grow) = (new(0, 48), 1);
        button.Clicked += start;
        var close = row.Press("", exit, 48, 48, Icons.Close);
        close.Object.Add<KeyPress>(keys => (keys.Button, keys.Key) = (close, Key.Escape)); // none on a gamepad, where B is used for driving
        return button;
    }

    /// <summary>A button with its action. Width 0 fills the rest of the row.</summary>
    static Button Press(this Area row, string label, Action does, float width, float height,
        Icon? icon = null, ButtonKind kind = ButtonKind.Quiet, Hint hint = default)
    {
        var button = row.Button(label, icon, kind, hint);
        (button.Area.SizeDelta, button.Area.Grow) = (new(width, height), width > 0 ? 0 : 1);
        button.Clicked += does;
        return button;
    }

    /// <summary>What the stars that are still to be won require and pay.</summary>
    static void Goals(this Area panel, int won, EventGoal[] goals)
    {
        var list = panel.Column(6, "Goals");
        for (int star = won + 1; star <= goals.Length; star++)
        {
            var row = list.Row(14);
            row.SizeDelta = new(0, 30);
            row.Stars(star, 16);
            row.Text(goals[star - 1].Asks, Letters.Body, Ink.Soft).Area.Grow = 1;
            if (goals[star - 1].Reward.IsEmpty) row.Icon(Icons.Check, 17, Ink.Rising);
            else row.Text(goals[star - 1].Reward.ToInlineText(), Letters.BodyBold);
        }
    }

    static void Tick(this Area panel, string text)
    {
        var row = panel.Row(8);
        row.Icon(Icons.Check, 17, Ink.Rising);
        row.Text(text, Letters.BodyBold, Ink.Rising);
    }

    /// <summary>Everything that a reward holds, side by side.</summary>
    public static void Amounts(this Area row, Reward reward)
    {
        row.Clear();
        foreach (string amount in AmountsOf(reward))
        {
            var plate = row.Panel("Reward", Ground.Card, 12);
            plate.Grow = 1;
            plate.Text(amount, Letters.BodyBold, align: 0.5f).SmallestSize = 12;
        }
    }

    static IEnumerable<string> AmountsOf(Reward reward)
    {
        if (reward.Cash > 0) yield return $"<sprite=0> {reward.Cash:N0}";
        if (reward.Gold > 0) yield return $"<sprite=1> {reward.Gold:N0}";
        if (reward.Gem > 0) yield return $"<sprite=2> {reward.Gem:N0}";
        if (reward.Xp > 0) yield return $"<sprite=3> {reward.Xp:N0}";
    }

    // ---- the result: a sheet on the left, with the car beside it

    public static void AddFailure(Area screen, EventHead head, EventResult result, bool hasNitro, Action<EventPress> pressed)
    {
        var sheet = Begin(screen, head);
        sheet.Child<BigStars>("Stars").Area.SizeDelta = new(0, 76);
        sheet.Text(result.Why, Letters.Title, Ink.Falling).Wraps = true;
        sheet.Value(result.Value, 34);
        sheet.Goals(0, result.Goals);
        sheet.Spring();
        sheet.Row().Press("Retry", () => pressed(EventPress.Retry), 0, 56, Icons.Undo, ButtonKind.Main, Hint.Confirm);
        var row = sheet.Row(10);
        if (hasNitro)
        {
            var nitro = row.Press("Retry with endless nitro", () => pressed(EventPress.RetryWithNitro), 0, 56, Icons.Nitro, ButtonKind.Paper);
            nitro.Get<ButtonLook>()!.Style = Letters.BodyBold;
        }
        row.Leave(hasNitro ? 104 : 0, () => pressed(EventPress.Exit));
    }

    static Area Begin(Area screen, EventHead of)
    {
        var sheet = screen.SideSheet(top: 64);
        var head = sheet.Column(8);
        var kind = head.Row(10);
        kind.Icon(of.Icon, 18, Ink.Soft);
        kind.Text(of.Description, Letters.BodyBold, Ink.Soft);
        head.Text(of.Title, Letters.Headline with { Size = 44 }).SmallestSize = 28;
        return sheet;
    }

    static void Leave(this Area row, float width, Action exit)
    {
        var button = row.Press("Exit", exit, width, 56, hint: Hint.Back);
        if (width > 0) button.Area.SizeDelta = new(0, 56); // as wide as the word is in this language
        button.AddEscape();
    }

    /// <returns>the row of amounts, the main button, and the one that doubles the reward for an advert, if it is offered</returns>
    public static (Area Amounts, Button Next, Area? Doubles) AddCompletion(Area screen, EventHead head, EventResult result, bool canDouble,
        Action<EventPress> pressed)
    {
        var sheet = Begin(screen, head);
        sheet.Child<BigStars>("Stars", row => row.Won = result.Stars).Area.SizeDelta = new(0, 76);
        sheet.Text($"Stars: {result.Stars}/3", Letters.Label, Ink.Soft);
        sheet.Value(result.Value, 46);
        sheet.StarLane(result.Part, result.Limits).Falls = result.Falls;
        var amounts = sheet.Row(8);
        if (result.Reward.IsEmpty) amounts.Tick("COMPLETED!");
        else amounts.Amounts(result.Reward);
        sheet.Goals(result.Stars, result.Goals);
        sheet.Spring();
        var next = sheet.Row().Press(result.Next.Length > 0 ? $"Next: {result.Next}" : "Continue",
            () => pressed(EventPress.Continue), 0, 56, kind: ButtonKind.Main, hint: Hint.Confirm);
        var row = sheet.Row(10);
        Area? doubles = null;
        if (canDouble)
        {
            var button = row.Press("", () => pressed(EventPress.DoubleReward), 0, 56, kind: ButtonKind.Paper);
            button.Object.Add<Row>(inside => (inside.Gap, inside.Align) = (14, 0.5f));
            button.Area.Icon(Icons.Watch, 24, Ink.Dark);
            button.Area.Text($"X2 DOUBLE REWARD\n{result.Reward.ToInlineText()}", Letters.LabelBold, Ink.Dark);
            doubles = button.Area;
        }
        row.Leave(canDouble ? 104 : 0, () => pressed(EventPress.Exit));
        return (amounts, next, doubles);
    }

    // ---- the ladder

    /// <returns>a card for each level</returns>
    public static Button[] AddLevels(Area screen, string title, string says, IReadOnlyList<EventLevel> levels, bool hasPages,
        Action<int> choose, Action<EventPress> pressed)
    {
        var shade = screen.Child<Shade>();
        (shade.From, shade.Strength) = (At.Bottom, 0.9f);
        shade.Area.Band(0, 420);
        screen.Child<Shade>(prepare: static above => above.Strength = 0.9f).Area.Band(1, 150);
        BalanceText.AddAll(screen.Row(18, name: "Balances").Hang(At.TopRight, x: Surfaces.Margin, y: 36));
        var back = screen.Head("Events", "BACK");
        back.Clicked += () => pressed(EventPress.Exit);
        back.AddEscape();

        var head = screen.Row(16, name: "Page").Band(0, 64, Surfaces.Margin, Surfaces.Margin, 22 + LevelHeight + 20);
        if (hasPages) // side by side, so that the second does not move with the length of the title
        {
            head.Press("", () => pressed(EventPress.PreviousPage), 48, 48, Icons.Back);
            head.Press("", () => pressed(EventPress.NextPage), 48, 48, Icons.Next);
        }
        var words = head.Column(3);
        words.Text(title, Letters.Headline).HasShadow = true;
        words.Text(says, Letters.Body, Ink.Soft).HasShadow = true;
        head.Spring();
        head.Press("Start", () => pressed(EventPress.Start), 200, 56, Icons.Play, ButtonKind.Main, Hint.Confirm);

        var window = screen.Child("Ladder").Band(0, LevelHeight, y: 22);
        window.Object.Add<RaycastReceiver>();
        var row = window.Row(Surfaces.CardGap, name: "Levels").Hang(At.BottomLeft, height: LevelHeight);
        row.Object.Get<Row>()!.Padding = new(Surfaces.Margin, 0);
        window.Object.Add<ScrollView>(view => (view.Content, view.ScrollsAcross, view.ScrollsDown) = (row, true, false));
        return [.. levels.Select((level, index) =>
        {
            var card = AddLevel(row, index + 1, level);
            card.Clicked += () => choose(index);
            return card;
        })];
    }

    static Button AddLevel(Area row, int number, EventLevel level)
    {
        var (status, color) = (level.IsUnlocked, level.Stars) switch
        {
            (false, _) => ("LOCKED", Ink.Falling),
            (_, 3) => ("COMPLETED", Ink.Rising),
            (_, 0) => ("INCOMPLETE", Ink.Soft),
            _ => ("PARTIAL", Ink.Warning),
        };
        var card = row.Pressable($"Level {number}", padding: 14);
        card.Area.SizeDelta = new(LevelWidth, LevelHeight);
        card.IsInteractable = level.IsUnlocked;
        var head = card.Area.Row();
        head.SizeDelta = new(0, 33);
        if (level.IsUnlocked) head.Text($"LEVEL {number}", Letters.Title);
        else head.Icon(Icons.Lock, 26, Ink.Soft);
        card.Area.Text(status, Letters.Micro, color);
        card.Area.Spring();
        card.Area.Stars(level.Stars, 30);
        card.Area.Spring();
        card.Area.Text(level.Reward, Letters.BodyBold, level.IsUnlocked ? null : Ink.Faint).Area.SizeDelta = new(0, 20);
        return card;
    }
}

/// <summary>Three large stars that come one after the other.</summary>
public sealed class BigStars : Graphic
{
    const float Size = 76, Step = 94;

    static readonly SKColor low = new(0xFFE07B00), light = new(0xFFFFCB4A);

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
            pen.Glow(x, y, Size * 0.9f, Ink.Gold.WithAlpha(50));
            pen.Icon(Icons.Star, x, y + 4, Size, low);
            pen.Icon(Icons.Star, x, y, Size, Ink.Gold);
            pen.Canvas.Save();
            pen.Cut(SKRect.Create(x - Size / 2, y - Size / 2, Size / 2, Size));
            pen.Icon(Icons.Star, x, y, Size, light);
            pen.Canvas.Restore();
        }
    }
}
