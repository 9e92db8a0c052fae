/*
 * Lays out the settings screen with one room open, one Build method per room. Each calls Begin
 * first, which makes the head, the column of rooms and the key hints and returns the free area
 * beside them; the method then fills that area through the helpers below. The selected options,
 * slider positions and travel places are constants in this class, and no settings are read or
 * saved here. The isDriving argument chooses between the head for the road and the one for the
 * menu, and decides whether the pause room is listed.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Menus;

/// <summary>A place that the player can go to at once.</summary>
public readonly record struct Travel(string Name, Icon Icon, string Distance, Vector2 At);

/// <summary>Settings, and on the road the pause as well: then the first room holds the drive so far and the places to travel to.</summary>
public static class SettingsScreen
{
    /// <summary>
    /// Used only to mark the open room in the column, so its numbers index nothing.
    /// </summary>
    enum Room { Paused, General, Graphics, Audio, Controls }

    /// <summary>
    /// The shared width makes choices, sliders and the other wide controls line up from row to row.
    /// </summary>
    const float ControlWidth = 380, PlacesWidth = 216;

    static readonly string[] languages =
        ["English", "Deutsch", "Español", "Français", "Português", "Türkçe", "العربية", "हिन्दी", "中文", "日本語", "한국어"];

    /// <summary>
    /// In the same coordinates as the places below. Their distances are written text and not
    /// computed, so they must be updated when a position moves: Crown Square lies 356 and 576 units
    /// away, about 677 in a straight line, and reads 0.7 km.
    /// </summary>
    static readonly Vector2 here = new(4830, 2240);
    static readonly Travel[] travels =
    [
        new("Crown Square", Icons.Home, "0.7 km", new(4474, 2816)), new("Harbour Steps", Icons.Pin, "0.5 km", new(4362, 2494)),
        new("Eagle View", Icons.Eye, "2.3 km", new(3560, 4220)), new("Fishmarket", Icons.Store, "2.3 km", new(4237, 4506)),
        new("Silver Strand", Icons.Wash, "0.7 km", new(5478, 1972)), new("Lantern Cape", Icons.Headlight, "1.9 km", new(6680, 2567)),
        new("Westwind Field", Icons.DragRace, "1.4 km", new(5575, 3445)), new("Kite Ring Paddock", Icons.Events, "1.7 km", new(5475, 3796)),
    ];

    /// <summary>
    /// Passes isDriving as true because only then does Begin list the pause room, which is to be
    /// marked as open.
    /// </summary>
    public static void BuildPause(Area screen)
    {
        var room = Begin(screen, Room.Paused, isDriving: true);
        AddDrive(room, "12.3 KM", "57 KPH", "WATCH AD", "EARN + 2,500 <sprite=0>");
        AddTravels(room, travels, here, _ => { });
    }

    public static void BuildGeneral(Area screen)
    {
        var room = Begin(screen, Room.General, isDriving: false);
        var list = List(room);
        Segments(list, "Units", 0, "km/h", "mph");
        var language = list.Setting("Language").DropDown(0, languages);
        language.Area.SizeDelta = new(ControlWidth, 40);
        list.Setting("Names over other drivers").Toggle(true);
        var purchases = list.Setting("Purchases").Button("Restore purchases", Icons.Recover);
        purchases.Area.SizeDelta = new(ControlWidth, 40);
    }

    /// <summary>
    /// The number after each name is the index of the chosen option, so its meaning depends on the
    /// list: 2 is High for the shadows but Medium for the reflections, where Off comes first.
    /// </summary>
    public static void BuildGraphics(Area screen)
    {
        var list = List(Begin(screen, Room.Graphics, isDriving: true));
        Segments(list, "Quality preset", 2, "Low", "Medium", "High", "Ultra");
        Segments(list, "Frame rate", 1, "30", "60", "120");
        Slider(list, "Resolution", 1);
        Slider(list, "Render distance", 0.72f);
        Segments(list, "Shaders", 2, "Low", "Medium", "High");
        Segments(list, "Shadows", 2, "Low", "Medium", "High", "Ultra");
        Segments(list, "Reflections", 2, "Off", "Low", "Medium", "High", "Ultra");
        Segments(list, "Sky", 2, "Simple", "Clouds", "Full");
        list.Setting("Smooth edges").Toggle(true);
    }

    /// <summary>
    /// The volumes are fractions of 1, which the slider shows as a percentage: 0.35 reads %35.
    /// </summary>
    public static void BuildAudio(Area screen)
    {
        var list = List(Begin(screen, Room.Audio, isDriving: false));
        Slider(list, "Everything", 0.9f);
        Slider(list, "Engine", 0.8f);
        Slider(list, "Tyres", 0.75f);
        Slider(list, "Car noises", 0.7f);
        Slider(list, "Surroundings", 0.6f);
        Slider(list, "Music", 0.35f);
        Slider(list, "Menus", 0.5f);
    }

    public static void BuildControls(Area screen)
    {
        var list = List(Begin(screen, Room.Controls, isDriving: true));
        Segments(list, "Steering", 0, "Buttons", "Wheel", "Joystick", "Tilt");
        Slider(list, "Steering sensitivity", 0.8f);
        list.Setting("Throttle by how far it is pressed").Toggle(true);
        list.Setting("Vibration").Toggle(true);
        list.Setting("Show frames per second").Toggle(false);
    }

    // ---- the frame

    /// <summary>Returns the space beside the rooms.</summary>
    static Area Begin(Area screen, Room open, bool isDriving)
    {
        screen.Object.Add<FocusPanel>();
        var page = screen.FullPage(1088, 50);
        var head = page.Row().Band(1, 44);
        // On the road the spring pushes the buttons away from the title. In the menu the back
        // button comes first and the title follows it.
        if (isDriving)
        {
            head.Text("Settings", Letters.Headline);
            head.Spring();
            head.Button("Main menu", Icons.Home);
            head.MainButton("Resume", Icons.Play, Hint.Back);
        }
        else
        {
            head.Button("Menu", Icons.Back);
            // Without growth the spring takes no share of the free width, so the title stays next
            // to the button.
            head.Spring().Grow = 0;
            head.Text("Settings", Letters.Headline);
        }

        var rooms = page.Column(6, "Rooms").Hang(At.TopLeft, PlacesWidth, x: -16, y: 90);
        // Place is the local function at the end of this method. It adds to rooms, so the column
        // has to exist first, and the order of the calls is the order on screen.
        if (isDriving) Place("Paused", Icons.Pause, Room.Paused);
        Place("General", Icons.General, Room.General);
        Place("Graphics", Icons.Graphics, Room.Graphics);
        Place("Audio", Icons.Audio, Room.Audio);
        Place("Controls", Icons.Controls, Room.Controls);

        var hints = page.Row(20, name: "Hints").Hang(At.BottomLeft, x: 240);
        hints.KeyHint(Hint.Choose, "Choose");
        hints.KeyHint(Hint.Change, "Change");
        hints.KeyHint(Hint.Tabs, "Tabs");
        // Starts at the same 240 as the hints above, to the right of the column of rooms. The
        // callers put their content in here.
        return page.Child("Room").Fill(240, 88, 0, 44);

        // Marks the place whose room equals the one passed to Begin, so exactly one is marked as
        // long as that room is listed.
        void Place(string name, Icon icon, Room room) => rooms.Place(name, icon, () => { }, isHere: room == open);
    }

    // ---- settings

    static Area List(Area room)
    {
        // The side margins of -16 widen the list beyond the room, and the padding of 16 moves the
        // rows back in by the same amount.
        var list = room.List(3);
        Area.Of(list).Fill(-16, 0, -16);
        list.Content.Object.Get<Column>()!.Padding = new(16, 0);
        return list.Content;
    }

    /// <summary>
    /// The chosen index counts from 0 and has to lie within the options given.
    /// </summary>
    static Choice Segments(Area list, string name, int chosen, params string[] options)
    {
        var choice = list.Setting(name).Segments(chosen, options);
        choice.Area.SizeDelta = new(ControlWidth, 34);
        return choice;
    }

    /// <summary>
    /// Shares its name with the widget call inside, which works on the row and not on the list.
    /// MathF.Round takes halves to the even number, so 0.125 would read %12.
    /// </summary>
    static Slider Slider(Area list, string name, float value)
    {
        var slider = list.Setting(name).Slider(0, 1, value, part => $"%{MathF.Round(part * 100)}");
        slider.Area.SizeDelta = new(ControlWidth, 34);
        return slider;
    }

    // ---- the pause

    static void AddDrive(Area room, string driven, string average, string advert, string reward)
    {
        // The two figures have a fixed width of 132, while the two actions grow and share what is
        // left of the row.
        var row = room.Row().Band(1, 84);
        AddFigure(row, driven, "This drive");
        AddFigure(row, average, "Average speed");
        AddAction(row, Icons.Photo, "Photo mode", "Look around freely", () => { });
        AddAction(row, Icons.Watch, advert, reward, () => { });
    }

    static void AddFigure(Area row, string figure, string name)
    {
        var column = row.Column(5, name);
        column.SizeDelta = new(132, 0);
        column.Text(figure, Letters.Title);
        column.Text(name, Letters.Label, Ink.Soft);
    }

    static void AddAction(Area row, Icon icon, string name, string says, Action act)
    {
        var action = row.Pressable(name, PressGround.Card, 16).AsRow(14);
        (action.Area.Grow, action.Area.SizeDelta) = (1, new(1, 76));
        action.Clicked += act;
        action.Area.Icon(icon, 24);
        var words = action.Area.Column(4);
        // Lets the words take the width that the icon leaves.
        words.Grow = 1;
        words.Text(name, Letters.BodyBold);
        words.Text(says, Letters.Label, Ink.Soft);
    }

    /// <summary>
    /// The parameters hide the static fields of the same names, so the method works with whatever
    /// places and position it is given. The action receives the index of the pressed place in that
    /// array.
    /// </summary>
    static void AddTravels(Area room, Travel[] travels, Vector2 here, Action<int> go)
    {
        // The heading starts at 108, below the row of 84 that AddDrive makes, and the map starts
        // at the same height. The list is 300 wide and the map begins at 316, which leaves a gap
        // of 16.
        room.Text("Travel to", Letters.BodyBold).Area.Hang(At.TopLeft, y: 108);
        var list = room.List(6);
        Area.Of(list).Pillar(0, 300, 138);
        for (int i = 0; i < travels.Length; i++)
        {
            // The copy is needed because a for loop has a single variable that all its lambdas
            // would share. Without it, every click after the loop would pass travels.Length, which
            // is 8 for the places above, instead of the row's own index.
            int index = i;
            var travel = list.Content.Pressable(travels[i].Name, PressGround.Card, 14).AsRow(12);
            travel.Clicked += () => go(index);
            travel.Area.SizeDelta = new(0, 44);
            travel.Area.Icon(travels[i].Icon, 18, Ink.Soft);
            // The name takes the free width, which puts the distance at the end of the row, and is
            // cut when it is too long.
            var name = travel.Area.Text(travels[i].Name, Letters.BodyBold);
            (name.Cuts, name.Area.Grow) = (true, 1);
            travel.Area.Text(travels[i].Distance, Letters.Label, Ink.Soft);
        }
        var map = room.Child<IslandMap>("Map");
        map.Area.Fill(316, 108);
        (map.Radius, map.Zoom, map.You, map.Heading, map.Centre, map.PinSize) = (Surfaces.Panel, 0.105f, here, 80, new(4350, 3330), 20);
        // The pins are made from the same array as the list, so both show the same places with the
        // same icons. Their positions share the coordinates of You and Centre.
        map.Pins = [.. travels.Select(travel => new MapPin(travel.At, travel.Icon, Ink.Light))];
    }
}
