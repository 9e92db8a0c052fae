/*
 * Lays out the main menu in several states, with figures written in the code and callbacks that do
 * nothing. Build, BuildWithRewards and BuildLoading share Frame and differ in what they add to it,
 * while BuildTabs takes only the shades and the car. The public Add methods get their data and
 * callbacks as parameters, keep nothing afterwards and report a pressed row by its index.
 * RevButton draws itself and tells its listeners when it is pressed and released.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Menus;

/// <summary>A task of the day. <paramref name="Progress"/> is empty once it is done.</summary>
public readonly record struct DayTask(string Title, string Progress, float Part, bool CanClaim = false);

/// <summary>The car on its stage, where one can go, and the way out onto the island.</summary>
public static class MainMenuScreen
{
    /// <summary>
    /// One task under way, one ready to claim and one not begun. Part is given separately from the
    /// text and has to agree with it: 1.4 of 2 km is 0.7.
    /// </summary>
    static readonly DayTask[] today =
    [
        new("DRIFT FOR 2 KM", "1.4 / 2 km", 0.7f), new("WIN AN ONLINE RACE", "", 1, CanClaim: true), new("VISIT THE CAR WASH", "0 / 1", 0),
    ];

    public static void Build(Area screen)
    {
        Frame(screen);
        AddDayTasks(screen, "7:41:08", today, _ => { });
    }

    /// <summary>A player who has not followed the game yet.</summary>
    public static void BuildWithRewards(Area screen)
    {
        Frame(screen);
        AddDayTasks(screen, "7:41:08", today, _ => { });
        // The sprite numbers follow the order cash 0, gold 1, gem 2, as in
        // SocialFollowRewardButtons.
        AddFollowRewards(screen,
            [(Icons.Photo, "Follow  <sprite=0> 5,000"), (Icons.Play, "Follow  <sprite=2> 10"), (Icons.Watch, "Follow  <sprite=1> 50")], _ => { });
    }

    /// <summary>The car is still on its way to the stage; everything else works already.</summary>
    public static void BuildLoading(Area screen)
    {
        Frame(screen);
        // A default DayTask has null texts, a Part of 0 and nothing to claim, so the panel keeps
        // its three rows but shows only empty lanes.
        AddDayTasks(screen, "--:--:--", [default, default, default], _ => { });
        var loading = screen.Column(16, "Loading").Hang(At.Middle, 230, x: 10, y: -20);
        loading.Icon(Icons.Garage, 44, Ink.Faint);
        loading.Running();
    }

    /// <summary>What the menu's other screens begin with.</summary>
    public static void BuildTabs(Area screen)
    {
        // Frame is not used here, because it would also add the player, the places and the drive
        // buttons.
        screen.Object.Add<FocusPanel>();
        AddShades(screen);
        screen.HeadTabs(MenuTab.Garage);
        screen.Wallet(1_284_500, 320, 85);
        AddCar(screen, "Sarrano Lira GT", 618, "82%", "Clean");
    }

    static void Frame(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        AddShades(screen);
        AddPlayer(screen, "Mirela", 27, "3120 / 4500 <color=white>XP", 0.69f, () => { });
        // The two buttons hung in the same corner below take 2 × 36 + 8 = 80 units; the 120 on the
        // right keeps the balances clear of them.
        screen.Wallet(1_284_500, 320, 85, right: 120);
        var buttons = screen.Row(8).Hang(At.TopRight, x: Surfaces.Margin, y: 30);
        buttons.IconButton(Icons.Bell, 36).Get<ButtonLook>()!.Badge = 3;
        buttons.IconButton(Icons.Settings, 36);
        AddPlaces(screen);
        AddCar(screen, "Sarrano Lira GT", 618, "82%", "Clean");
        screen.Hints((Hint.Confirm, "Drive"), (new("TAB", "Y"), "Next car"), (new("R", "RT"), "Rev"));
        AddDrive(screen, "Europe", "42 ms", "1,128 driving", () => { }, () => { });
    }

    /// <summary>
    /// Darkens three edges behind the text: a band of 130 at the top, a pillar of 430 on the left
    /// and a band of 200 at the bottom. From has to match the edge, and the top one relies on the
    /// default.
    /// </summary>
    static void AddShades(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var left = screen.Child<Shade>();
        (left.From, left.Strength) = (At.Left, 0.55f);
        left.Area.Pillar(0, 430);
        var below = screen.Child<Shade>();
        below.From = At.Bottom;
        below.Area.Band(0, 200);
    }

    /// <summary>Who plays, with the way to the next level. Leads to the profile.</summary>
    public static void AddPlayer(Area screen, string name, int level, string experience, float part, Action open)
    {
        var player = screen.Pressable("Player", PressGround.None, 8).AsRow(14);
        player.Clicked += open;
        // The 8 taken off the margin makes up for the padding of 8, so the picture and not the
        // pressable area lines up with the margin.
        player.Area.Hang(At.TopLeft, 280, 60, Surfaces.Margin - 8, 18);
        player.Area.Avatar(name, isYou: true);
        var words = player.Area.Column(3);
        words.Grow = 1;
        // A name is free text and must not be read as markup, whereas the experience text below
        // carries a color tag on purpose.
        words.Text(name, Letters.BodyBold).IsLiteral = true;
        var progress = words.Row();
        progress.Text($"Level {level}", Letters.Label, Ink.Soft).Area.Grow = 1;
        progress.Text(experience, Letters.Label, Ink.Soft);
        // The caller works out the part from 0 to 1; 3120 of 4500 is about 0.69.
        var lane = words.Lane(part, Ink.Ember);
        (lane.Dash, lane.Gap) = (12, 3);
    }

    /// <summary>A distance board: where to, and how much is there.</summary>
    static void AddPlaces(Area screen)
    {
        const float Inset = 17; // the icons stand on the margin, and the light of a row reaches beyond it
        // Moving the board left by Inset and widening it by the same amount keeps its right edge
        // in place.
        var board = screen.Column(2, "Places").Hang(At.Left, 264 + Inset + 14, x: Surfaces.Margin - Inset, y: 48);
        Place("Garage", Icons.Garage, "6");
        Place("Tuning", Icons.Wrench);
        Place("Store", Icons.Store, "Free crate", calls: true);
        Place("Progress", Icons.Tasks, "2 ready", calls: true);
        Place("Inventory", Icons.Crate, "41");
        Place("Friends", Icons.Players, "5 online");

        // The figure and the call for attention are independent, so a place can show a number
        // without calling, as Garage does.
        void Place(string name, Icon icon, string figure = "", bool calls = false)
        {
            var place = board.Place(name, icon, () => { });
            (place.Figure, place.Calls) = (figure, calls);
        }
    }

    /// <summary>
    /// Energy and dirt arrive as finished texts; only the score is passed as a number, for the
    /// plate to show.
    /// </summary>
    static void AddCar(Area screen, string name, int score, string energy, string dirt)
    {
        var corner = screen.Row(24, name: "Car").Hang(At.BottomLeft, x: Surfaces.Margin, y: 56);
        var car = corner.Column(9);
        car.Text(name, Letters.Title).HasShadow = true;
        var state = car.Row(8);
        state.Plate(score);
        state.Icon(Icons.Fuel, 14, Ink.Soft);
        state.Text(energy, Letters.Label, Ink.Soft);
        state.Icon(Icons.Wash, 14, Ink.Soft);
        state.Text(dirt, Letters.Label, Ink.Soft);
        corner.Child<RevButton>("Rev").Revolutions = 0.06f;
    }

    /// <summary>The three tasks of the day, and when there are new ones.</summary>
    public static void AddDayTasks(Area screen, string left, IReadOnlyList<DayTask> tasks, Action<int> claim)
    {
        var panel = screen.Panel("Tasks", padding: 18, gap: 14).Hang(At.TopRight, 276, x: Surfaces.Margin, y: 96);
        var head = panel.Row(6);
        head.Text("Today", Letters.BodyBold).Area.Grow = 1;
        head.Icon(Icons.Clock, 13, Ink.Soft);
        head.Text(left, Letters.Label, Ink.Soft);
        for (int i = 0; i < tasks.Count; i++)
        {
            // A copy for the handler below. The loop variable is shared, so without it each Claim
            // button would report tasks.Count.
            int index = i;
            var task = tasks[i];
            var row = panel.Row();
            // The fixed height of 28 holds the button of 26, so rows with and without a button are
            // equally tall.
            row.SizeDelta = new(0, 28);
            var words = row.Column(8);
            words.Grow = 1;
            var line = words.Row();
            var title = line.Text(task.Title, Letters.Label, task.CanClaim ? Ink.Text : Ink.Light.WithAlpha(215));
            (title.Cuts, title.Area.Grow) = (true, 1);
            line.Text(task.Progress, Letters.Label, Ink.Soft);
            // The color follows Part and the button follows CanClaim. A task with a Part of 1 that
            // can't be claimed therefore shows a full lane in the success color and no button.
            var lane = words.Lane(task.Part, task.Part >= 1 ? Ink.Success : Ink.Light);
            (lane.Thickness, lane.Dash, lane.Gap) = (3, 12, 3);
            if (!task.CanClaim) continue;
            var button = row.Button("Claim", kind: ButtonKind.Paper);
            button.Area.SizeDelta = new(62, 26);
            button.Clicked += () => claim(index);
        }
    }

    /// <summary>One for each page of the game that the player does not follow yet; they close ranks as they are claimed.</summary>
    public static void AddFollowRewards(Area screen, IReadOnlyList<(Icon Icon, string Label)> pages, Action<int> follow)
    {
        // The task panel starts at 96, which leaves it 200 units. Its paddings of 18 and three
        // rows of 28 with gaps of 14 take 162, and the head has the rest. A fourth task would add
        // 42 and run into this column.
        var column = screen.Column(8, "Follow").Hang(At.TopRight, 276, x: Surfaces.Margin, y: 296);
        for (int i = 0; i < pages.Count; i++)
        {
            // Copied for the same reason as in AddDayTasks: the handler must report its own page.
            int index = i;
            var page = column.Pressable("Follow", padding: 10).AsRow(12);
            page.Clicked += () => follow(index);
            page.Area.SizeDelta = new(0, 42);
            page.Area.Icon(pages[i].Icon, 18);
            page.Area.Text(pages[i].Label, Letters.LabelBold).Area.Grow = 1;
            page.Area.Icon(Icons.Next, 13, Ink.Faint);
        }
    }

    /// <summary>Straight onto the road, or first to the rooms.</summary>
    static void AddDrive(Area screen, string region, string ping, string players, Action drive, Action openRooms)
    {
        var corner = screen.Column(12, "Drive").Hang(At.BottomRight, 276, x: Surfaces.Margin, y: Surfaces.Margin);
        // The ping grows to fill the space between, which pushes the number of players to the
        // right edge.
        var where = corner.Row(8);
        where.Text(region, Letters.LabelBold).HasShadow = true;
        where.Text(ping, Letters.Label, Ink.Soft).Area.Grow = 1;
        where.Text(players, Letters.Label, Ink.Soft);
        // Of the 276 units, Rooms takes 68 and the gap 8, so the growing Drive button gets 200.
        var buttons = corner.Row(8);
        var go = buttons.MainButton("Drive", Icons.Play);
        go.Get<ButtonLook>()!.Style = Letters.Title;
        (go.Area.SizeDelta, go.Area.Grow) = (new(0, 68), 1);
        go.Clicked += drive;
        var rooms = buttons.Pressable("Rooms", padding: 10);
        rooms.Area.SizeDelta = new(68);
        rooms.Area.Icon(Icons.Players, 26);
        rooms.Area.Text("Rooms", Letters.LabelBold, align: 0.5f).SmallestSize = 11;
        rooms.Clicked += openRooms;
    }
}

/// <summary>The engine revs while it is held; the ring fills with the revolutions.</summary>
public sealed class RevButton : Graphic, IContent, IPointerDown, IPointerUp
{
    /// <summary>
    /// The ring covers 270 degrees and leaves a gap of 90.
    /// </summary>
    const float Size = 50, From = -135, To = 135; // degrees

    /// <summary>From idle (0) to the most (1).</summary>
    public float Revolutions;
    /// <summary>
    /// The target, which changes at once; held glides towards it and gives the drawing its value
    /// between 0 and 1.
    /// </summary>
    bool isHeld;
    Glide held;

    /// <summary>
    /// Passes true on pressing and false on releasing. The button doesn't change Revolutions
    /// itself, so the ring moves only if other code sets it.
    /// </summary>
    public event Action<bool>? Held;

    public RevButton() => CatchesTouches = true;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;

    public void PointerDown(PointerEvent e) => Hold(true);
    public void PointerUp(PointerEvent e) => Hold(false);

    void Hold(bool isHeld)
    {
        // Set before the event, so the new state already holds when the listeners run. The
        // parameter hides the field, hence the "this".
        this.isHeld = isHeld;
        Held?.Invoke(isHeld);
    }

    protected override void Draw(Pen pen)
    {
        // Revolutions of 0.5 end the arc at 0 degrees, and 0.06 at -135 + 270 × 0.06 = -118.8. The
        // clamp keeps values outside 0 to 1 from drawing past the ends.
        float middle = Size / 2, on = held.Towards(isHeld, Motion.Press), to = From + (To - From) * Math.Clamp(Revolutions, 0, 1);
        pen.Disc(middle, middle, middle, Ink.Mix(Ink.Night.WithAlpha(150), Ink.Light, on));
        // The faint track over the full range comes first, and the bright arc is drawn on top of
        // it.
        pen.Arc(middle, middle, middle - 4, From, To, Ink.Light.WithAlpha(50), 3, round: true);
        // The disc turns light while the button is held, so the arc changes to dark halfway
        // through the glide to stay readable; the icon fades the same way.
        pen.Arc(middle, middle, middle - 4, From, to, on > 0.5f ? Ink.Dark : Ink.Light, 3, round: true);
        pen.Icon(Icons.Throttle, middle, middle, 20, Ink.Mix(Ink.Light, Ink.Dark, on));
    }
}
