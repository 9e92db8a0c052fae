/*
 * Registers three scenes with the loader: the widgets, a sheet of screens and the loading screen.
 * The first two go through Show, which adds a sky and a camera and then hands the area of a new
 * canvas to the page's builder. AddWidgets splits that area into three columns and lets one helper
 * fill each panel. The loading screen is built without Show, and so without this sky and camera.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Loading;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Every widget on one screen, to look at and to try out.</summary>
public static class GalleryScene
{
    /// <summary>
    /// Serves as the first scene's name, as the beginning of the other two names and as the canvas
    /// name, so a change here renames all of them.
    /// </summary>
    public const string Name = "Gallery";

    public static void Register()
    {
        SceneLoader.Register(Name, () => Show(AddWidgets));
        SceneLoader.Register(Name + " screens", () => Show(WidgetSheet.Build));
        // Get must find the component on the built object, since its result is used without a null
        // check.
        SceneLoader.Register(Name + " loading", () => LoadingScreen.Build().Get<LoadingScreenSingleton>()!.isVisible = true);
    }

    static void Show(Action<Area> page)
    {
        AddWorld();
        page(Canvas.New(Name).Area);
    }

    static void AddWidgets(Area page)
    {
        // The confetti controller is built before the widgets because the Celebrate button reads
        // its Instance without a null check.
        ConfettiOverlayController.Build();
        page.Object.Add<FocusPanel>();
        // The three columns share a width of 388. The outer two keep 32 from their sides, and the
        // middle one hangs from the top.
        var left = page.Column().Hang(At.TopLeft, 388, x: 32, y: 24);
        AddButtons(left.Panel("Buttons"));
        AddControls(left.Panel("Controls"));
        var middle = page.Column().Hang(At.Top, 388, y: 24);
        AddSigns(middle.Panel("Signs"));
        AddLetters(middle.Panel("Letters"));
        var right = page.Column().Hang(At.TopRight, 388, x: 32, y: 24);
        AddList(right.Panel("Rows"));
        AddIcons(right.Panel("Icons", padding: 14));
    }

    static void AddWorld()
    {
        new SceneObject("sky").Add<Sky>();
        var camera = new SceneObject("camera").Add<Camera>();
        camera.Transform.LocalPosition = new(0, 3, 0);
        camera.Transform.LocalRotation = Maths.Euler(2, 30, 0);
    }

    static void AddButtons(Area panel)
    {
        panel.Text("Buttons", Letters.BodyBold);
        // Goes through the enum itself, so a new button kind gets its own row without a change
        // here.
        foreach (var kind in Enum.GetValues<ButtonKind>())
        {
            var row = panel.Row();
            foreach (bool isOn in (bool[])[true, false])
            {
                // Each kind appears twice, first enabled with an icon, then disabled without one.
                // Only the enabled Main button carries the Confirm hint; the other combinations
                // pass the default.
                var button = row.Button(kind.ToString(), isOn ? Icons.Play : null, kind, isOn && kind == ButtonKind.Main ? Hint.Confirm : default);
                button.IsInteractable = isOn;
                // Both text buttons grow by the same share, while the icon button after them is
                // given none.
                button.Area.Grow = 1;
            }
            row.IconButton(Icons.Settings, kind: kind);
        }
    }

    static void AddControls(Area panel)
    {
        var head = panel.Row();
        head.Text("Controls", Letters.BodyBold);
        head.Spring();
        var celebrate = head.Button("Celebrate");
        celebrate.Area.SizeDelta = new(0, 26);
        // Instance is looked up at the click, not when the button is made, so the handler uses
        // whichever controller is current then.
        celebrate.Clicked += () => ConfettiOverlayController.Instance!.PlayConfetti();
        panel.Segments(1, "Low", "Medium", "High", "Ultra");
        var row = panel.Row();
        row.Tabs(0, "Owned", "New", "For sale");
        row.Spring();
        row.Toggle(true);
        row.Toggle(false);
        panel.Slider(0, 100, 72, value => $"{value:F0}%");
        panel.Field("Your name", longest: 20);
        panel.DropDown(2, "English", "Deutsch", "Français", "Español", "Italiano", "Polski", "Türkçe", "日本語");
    }

    static void AddSigns(Area panel)
    {
        panel.Text("Signs", Letters.BodyBold);
        var plates = panel.Row(6);
        foreach (int score in (int[])[618, 547, 466, 352, 264, 164]) plates.Plate(score, 18);
        var tags = panel.Row();
        tags.Tag("NEW");
        tags.Tag("HOST", Ink.Gold);
        tags.Text("<sprite=0> 12,000  <sprite=1> 320  <sprite=2> 85  <sprite=3> 740", Letters.BodyBold);
        panel.Lane(0.62f, Ink.Ember);
        panel.Lane(0.8f);
        var figures = panel.Row(28);
        figures.Figure("312KPH");
        figures.Figure("640HP");
        figures.Figure("1395KG", Letters.BodyBold);
        var players = panel.Row();
        foreach (string name in (string[])["Mirela", "Jonas", "tvora_k", "Ada Lind", "Bo"]) players.Avatar(name, name == "Mirela");
        var hints = panel.Row(20);
        hints.KeyHint(Hint.Choose, "Choose");
        hints.KeyHint(Hint.Change, "Change");
        hints.KeyHint(Hint.Back, "Back");
        var cards = panel.Row();
        foreach (var ground in (Ground[])[Ground.Card, Ground.ChosenCard, Ground.Paper])
        {
            var card = cards.Panel("Card", ground, 12);
            card.Grow = 1;
            // The plain card gets a blank because the lock cover is laid over it. ChosenCard is
            // the one that reads "Card".
            string name = ground switch { Ground.Paper => "Paper", Ground.ChosenCard => "Card", _ => " " };
            // Paper needs dark ink; the other grounds pass null and leave the colour to the text
            // widget.
            card.Text(name, Letters.LabelBold, ground == Ground.Paper ? Ink.Dark : null, 0.5f);
            if (ground == Ground.Card) AddLock(card);
        }
        AddMirror(cards);
    }

    static void AddLock(Area card)
    {
        var cover = card.Child<LockCover>();
        cover.Reason = "LVL 32";
        // Without this the row or column would give the cover a place of its own; ignoring the
        // layout lets it fill the card and lie over the text.
        cover.Area.IgnoresLayout = true;
        cover.Area.Fill();
    }

    /// <summary>What another camera sees, as a picture on the page.</summary>
    static void AddMirror(Area cards)
    {
        var camera = new SceneObject("mirror").Add<Camera>();
        // The picture is 160 by 84 and is shown at 80 by 42 below, so both have the same
        // proportions and there are two pixels to each unit. Change the two sizes together.
        camera.Target = Texture.ForCamera(160, 84);
        camera.Transform.LocalPosition = new(0, 3, 0);
        // The main camera is turned by 30 degrees and this one by 210, half a turn apart, from the
        // same point: it shows what lies behind the main view.
        camera.Transform.LocalRotation = Maths.Euler(0, 210, 0);
        var mirror = cards.Child<Image>("Mirror");
        (mirror.Texture, mirror.Radius) = (camera.Target, Surfaces.Card);
        mirror.Area.SizeDelta = new(80, 42);
    }

    static void AddLetters(Area panel)
    {
        // Lets the line shrink to fit its panel, but not below 20.
        panel.Text("Hero 52 <size=34>Headline", Letters.Hero).SmallestSize = 20;
        panel.Text("Title 24  <size=18>Lead 18  <size=15>Body 15  <size=13>Label 13", Letters.Title);
        panel.Text("MANY OF THE GAME'S TEXTS ARE CAPITALS");
        panel.Text("A long sentence goes on in the next line, with <color=#FF7438>colours</color>, and it never leaves its panel.").Wraps = true;
        // Mixes scripts that run right to left with ones that run left to right, to show both
        // direction and glyph coverage in one line.
        panel.Text("مرحبا بالعالم · שלום · Привет · 你好", Letters.Body);
    }

    static void AddList(Area panel)
    {
        // The panel has a fixed height and the list grows into what its heading leaves, so the 500
        // rows do not stretch the column.
        panel.SizeDelta = new(0, 400);
        panel.Text("A list of 500", Letters.BodyBold);
        var list = panel.List(4);
        Area.Of(list).Grow = 1;
        for (int i = 1; i <= 500; i++)
        {
            var row = list.Content.Row();
            row.Avatar($"Driver {i}", size: 32);
            row.Text($"Driver {i}", Letters.BodyBold).Area.Grow = 1;
            // Multiplication and remainder come before the addition, so scores run from 40 to 639:
            // row 1 gets 77, and row 17 gets 40 + 629 % 600 = 69. As 37 and 600 share no factor,
            // no score repeats within 500 rows.
            row.Plate(40 + i * 37 % 600, 18);
            row.Button("Invite").Area.SizeDelta = new(72, 30);
        }
    }

    static void AddIcons(Area panel)
    {
        var table = panel.Child("Table");
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (17, 22, 4));
        // Reads the full icon collection, so an icon added there appears here too.
        foreach (var icon in Icons.All) table.Icon(icon, 18);
    }
}
