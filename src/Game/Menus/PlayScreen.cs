/*
 * Lays out the screens for playing with others: the choice of ways, the list of rooms, the empty
 * list, the new room and the wait for a connection. Each public Build method first calls Begin,
 * which adds the parts they share to the screen and returns the side sheet, and then adds its own
 * content to that sheet from top to bottom. Rooms, regions and languages come from the fixed
 * arrays held here, and the class keeps no state between calls.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Menus;

/// <summary>A room that can be seen. It may be full.</summary>
public readonly record struct ListedRoom(string Name, int Players, int Most);

/// <summary>Onto the road with others: at once, into a room of the list, or into one's own. The car waits beside the sheet.</summary>
public static class PlayScreen
{
    const string BadCode = "Private room code is invalid. Use format code or region:code.";

    /// <summary>
    /// The order matters, because Begin picks the entry to show by its index.
    /// </summary>
    static readonly string[] regions = ["Auto", "Europe", "North America", "South America", "Asia", "Australia"];
    static readonly string[] languages = ["English", "Deutsch", "Français", "Español", "Türkçe"];
    /// <summary>
    /// The entries cover the three looks of a row: with 8 places, 8 players are full, 7 are nearly
    /// full and 6 or fewer leave room.
    /// </summary>
    static readonly ListedRoom[] rooms =
    [
        new("TurboArena417", 6, 8), new("Night drivers Port Corvessa", 7, 8), new("SpeedCircuit202", 3, 8), new("Drift only, Eagle Stairs", 8, 8),
        new("FastRoom880", 1, 8), new("RoadTrack639", 5, 8), new("Sunday cruise", 4, 8),
    ];

    public static void Build(Area screen)
    {
        var sheet = Begin(screen, "Play", "Menu");
        // The colour tag splits the line in two: the number keeps the Success colour and the words
        // after it turn white.
        sheet.Text("1,128 <color=#FFFFFF>PLAYERS ONLINE", Letters.BodyBold, Ink.Success);
        var now = sheet.MainButton("Play now", Icons.Play);
        now.Get<ButtonLook>()!.Style = Letters.Title;
        now.Area.SizeDelta = new(0, 72);
        now.Clicked += () => { };
        AddWay(sheet, Icons.Players, "Join a room", "7 rooms speak English", () => { });
        AddWay(sheet, Icons.Host, "Create a room", "Open to all, or with a code for friends", () => { });
    }

    public static void BuildJoin(Area screen)
    {
        var sheet = Begin(screen, "Join a room", "Play");
        AddRooms(sheet, rooms, _ => { });
        AddCode(sheet, _ => { });
    }

    public static void BuildNoRoom(Area screen)
    {
        var sheet = Begin(screen, "Join a room", "Play");
        // This column stands where BuildJoin has its list and grows as that list does, so the code
        // row added after it keeps its place at the bottom.
        var empty = sheet.Column(22);
        (empty.Grow, empty.Object.Get<Column>()!.Align) = (1, 0.5f);
        empty.Nothing(Icons.Players, "Nobody has a room here yet.\nOpen the first one, and others will find you.");
        empty.MainButton("Create a room", Icons.Plus).Area.SizeDelta = new(0, 52);
        AddCode(sheet, _ => { });
    }

    /// <param name="code">of a private room; none for one that is open to all</param>
    public static void BuildCreate(Area screen) => AddNewRoom(Begin(screen, "Create a room", "Play"), "TurboArena417", null);

    public static void BuildCreatePrivate(Area screen)
    {
        // Passing a code is what makes the room private here: AddNewRoom then switches the toggle
        // on and adds the code field.
        AddNewRoom(Begin(screen, "Create a room", "Play"), "Friday friends", "eu Q7");
        // The toast goes on the screen and not into the sheet, so it takes no place in the column
        // of fields.
        Dialogs.AddToast(screen, BadCode, Icons.Warning);
    }

    public static void BuildConnecting(Area screen)
    {
        // The flag makes Begin leave out the player and the two dropdowns, so region and language
        // cannot be changed during the wait.
        var sheet = Begin(screen, "Play", "Menu", isConnecting: true);
        var middle = sheet.Column(24);
        (middle.Grow, middle.Object.Get<Column>()!.Align) = (1, 0.4f);
        middle.Text("Connecting to Europe", Letters.Lead, align: 0.5f);
        middle.Running();
        middle.Text("This takes a few seconds.", Letters.Label, Ink.Soft, 0.5f);
    }

    /// <summary>The sheet with the player, the region and the language of the rooms.</summary>
    static Area Begin(Area screen, string title, string back, bool isConnecting = false)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 96);
        screen.Head(title, back);
        screen.Wallet(1_284_500, 320, 85);
        // The heading and the wallet are already in place by now; only the player, the choices and
        // the line are skipped.
        if (isConnecting) return sheet;
        var player = sheet.Row(14);
        player.Avatar("Mirela", isYou: true, 40);
        // A player's name is shown as literal text, so that a tag typed into it is not read as
        // markup like the one in Build.
        player.Text("Mirela", Letters.Lead).IsLiteral = true;
        var choices = sheet.Row();
        // Index 1 selects "Europe", since 0 is "Auto"; for the language, 0 selects "English".
        AddChoice(choices, "Region", 1, regions);
        AddChoice(choices, "Language", 0, languages);
        sheet.Line();
        return sheet;
    }

    static void AddChoice(Area row, string name, int chosen, string[] options)
    {
        var column = row.Column(6);
        column.Grow = 1;
        column.SizeDelta = new(1, 0); // both are as wide, whatever they say
        column.Text(name, Letters.Label, Ink.Soft);
        column.DropDown(chosen, options);
    }

    static void AddWay(Area sheet, Icon icon, string name, string says, Action open)
    {
        // The pressable is itself the row, so a press anywhere on the card opens the way, not only
        // one on the arrow.
        var way = sheet.Pressable(name, PressGround.Card, 16).AsRow(16);
        way.Clicked += open;
        way.Area.Icon(icon, 24);
        var words = way.Area.Column(3);
        // The words take the free width, which pushes the arrow to the right edge whatever their
        // length.
        words.Grow = 1;
        words.Text(name, Letters.Lead);
        words.Text(says, Letters.Label, Ink.Soft).Cuts = true;
        way.Area.Icon(Icons.Next, 16, Ink.Faint);
    }

    static void AddRooms(Area sheet, IReadOnlyList<ListedRoom> rooms, Action<ListedRoom> join)
    {
        var list = sheet.List(6);
        Area.Of(list).Grow = 1;
        foreach (var room in rooms)
        {
            bool isFull = room.Players >= room.Most;
            // Full must be tested before nearly full, as 8 of 8 also reaches the limit of 0.8 × 8
            // = 6.4. The same limits are used by RoomItemUI and have to be changed in both places.
            var color = isFull ? Ink.Error : room.Players >= 0.8f * room.Most ? Ink.Warning : Ink.Success;
            var row = list.Content.Panel("Room", Ground.Card, 0);
            row.SizeDelta = new(0, 52);
            var inside = row.Row(12);
            inside.Grow = 1;
            inside.Object.Get<Row>()!.Padding = new(14, 0, 6, 0);
            var dot = inside.Child<Image>("Room left");
            (dot.Color, dot.Radius, dot.Area.SizeDelta) = (color, 4, new(8));
            var name = inside.Text(room.Name, Letters.BodyBold, isFull ? Ink.Faint : null);
            (name.IsLiteral, name.Cuts, name.Area.Grow) = (true, true, 1);
            inside.Text($"{room.Players}/{room.Most}", Letters.LabelBold, Ink.Soft);
            // A full room stays in the list with its button switched off, so the player sees why
            // it cannot be joined.
            var button = inside.Button(isFull ? "Full" : "Join");
            (button.Area.SizeDelta, button.IsInteractable) = (new(72, 40), !isFull);
            // The loop variable is new for each pass, so every button keeps the room of its own
            // row.
            button.Clicked += () => join(room);
        }
    }

    /// <summary>Friends pass on a code.</summary>
    static void AddCode(Area sheet, Action<string> join)
    {
        sheet.Line();
        var row = sheet.Row(8);
        var code = row.Field("Code of a private room", longest: 24);
        code.Area.Grow = 1;
        var button = row.Button("Join", Icons.Unlock);
        button.Area.SizeDelta = new(104, 44);
        // The text is read at the click, not while building, and is handed on just as typed.
        button.Clicked += () => join(code.Text);
    }

    static void AddNewRoom(Area sheet, string name, string? code)
    {
        AddField("Name of the room", "TurboArena417", name);
        sheet.Setting("Private room").Toggle(code is not null);
        // Null stands for a room open to all, which gets neither the code field nor the note below
        // it.
        if (code is not null)
        {
            AddField("Code", "code or region:code", code);
            sheet.Text("Only who knows the code gets in.", Letters.Label, Ink.Soft).Wraps = true;
        }
        sheet.Spring();
        sheet.MainButton("Create", Icons.Plus).Area.SizeDelta = new(0, 60);

        // Adds to the sheet of the enclosing method, so fields appear in the order of the calls.
        void AddField(string label, string placeholder, string text)
        {
            var column = sheet.Column(6);
            column.Text(label, Letters.Label, Ink.Soft);
            column.Field(placeholder, text, 24);
        }
    }
}
