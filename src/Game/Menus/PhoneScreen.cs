/*
 * Builds the phone's screens from the fixed app and car tables below. The public Build methods
 * call Begin, which lays out the surroundings and the phone's body and returns the display area
 * inside its rim. The private Add methods then fill that area with a status row, apps, a card, a
 * question or cars, and report clicks through callbacks, which are empty in the Build methods.
 * PhoneBody paints the case and the evening behind that content, and BatterySign draws the charge
 * in the status row.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using SkiaSharp;

namespace Kestrava.Game.Menus;

public readonly record struct PhoneApp(string Name, Icon Icon, SKColor Color, int Badge = 0);

/// <summary>A car of the player as the phone lists it.</summary>
public readonly record struct PhoneCar(string Id, string Name, int Score, string TopSpeed, string Power, string Drive);

/// <summary>The phone that the driver pulls out: apps like road signs, a card that tells something, a question, and the garage.</summary>
public static class PhoneScreen
{
    /// <summary>
    /// Rim must stay equal to the Rim in PhoneBody: this one insets the display's content, the
    /// other the painted display. With 9 on both sides, the display measures 300 by 622.
    /// </summary>
    const float Width = 318, Height = 640, Rim = 9;

    /// <summary>
    /// Position matters: AddApps passes an app's index to its callback, and BuildCard takes apps[0]
    /// for the icon of a card whose words say taxi. Nine apps in three columns make three rows.
    /// </summary>
    static readonly PhoneApp[] apps =
    [
        new("Taxi", Icons.Taxi, Ink.Gold), new("Events", Icons.Events, Ink.Light), new("Garage", Icons.Garage, Ink.Primary),
        new("Drone", Icons.Drone, new(0xFF0E8FA8)), new("Speed check", Icons.SpeedCheck, Ink.Error), new("Tasks", Icons.Tasks, new(0xFF0E8A4E), 2),
        new("Players", Icons.Players, Ink.Primary, 5), new("Store", Icons.Store, Ink.Light), new("Suspension", Icons.Suspension, new(0xFF3A4266)),
    ];

    /// <summary>
    /// BuildGarage marks index 0 as the driven car, so the first entry is the one shown as chosen.
    /// The Id selects the picture, while Name is just text.
    /// </summary>
    static readonly PhoneCar[] cars =
    [
        new("trackcoupe", "Sarrano Lira GT", 618, "318 KPH", "560 HP", "RWD"), new("electric", "Ilvane One", 372, "242 KPH", "410 HP", "AWD"),
        new("muscle", "Corvane Bruto", 341, "254 KPH", "420 HP", "RWD"), new("hatch", "Tavik Pip", 84, "172 KPH", "95 HP", "FWD"),
        new("pickup", "Corvane Dray", 147, "178 KPH", "210 HP", "RWD"), new("suv", "Ostrel Tor", 262, "214 KPH", "290 HP", "AWD"),
    ];

    public static void Build(Area screen) => AddApps(Begin(screen), apps, _ => { });

    public static void BuildCard(Area screen)
    {
        var phone = Begin(screen);
        AddApps(phone, apps, _ => { });
        AddCard(phone, apps[0], "TAXI", "COMING SOON");
    }

    public static void BuildQuestion(Area screen)
    {
        var phone = Begin(screen);
        AddApps(phone, apps, _ => { });
        AddQuestion(phone, "Turn speed check on?", _ => { });
    }

    public static void BuildGarage(Area screen)
    {
        var phone = Begin(screen);
        AddStatus(phone, "18:42", 0.74f);
        AddCars(phone, cars, 0, _ => { });
    }

    /// <summary>Returns the phone's display.</summary>
    static Area Begin(Area screen)
    {
        screen.Object.Add<FocusPanel>();
        screen.Child<Shade>().Area.Band(1, 130);
        var right = screen.Child<Shade>();
        right.From = At.Right;
        right.Area.Pillar(1, 620);
        screen.Row(name: "Hint").Hang(At.TopLeft, x: Surfaces.Margin, y: 34).KeyHint(new("P", "UP"), "Put away");
        MapScreen.AddExample(screen, 0.25f, toTheMountain: true);
        var body = screen.Child<PhoneBody>("Phone");
        body.Area.Hang(At.Right, Width, Height, x: Surfaces.Margin);
        return body.Area.Child("Display").Fill(Rim, Rim, Rim, Rim);
    }

    /// <summary>
    /// The left text grows and takes the spare width, which keeps the battery at the right end. The
    /// battery value is a share from 0 to 1, not a percentage.
    /// </summary>
    static void AddStatus(Area display, string left, float battery)
    {
        var status = display.Row().Band(1, 20, 24, 22, 14);
        status.Text(left, Letters.LabelBold).Area.Grow = 1;
        status.Child<BatterySign>("Battery", sign => sign.Level = battery);
    }

    static void AddApps(Area display, PhoneApp[] apps, Action<int> open)
    {
        AddStatus(display, "Kestrava", 0.74f);
        var clock = display.Column(2, "Clock").Band(1, 0, y: 48);
        clock.Text("18:42", new(66, Weight.SemiBold, Track: -0.02f), align: 0.5f);
        clock.Text("WEDNESDAY, 23 DECEMBER", Letters.LabelBold, Ink.Light.WithAlpha(215), 0.5f);
        var table = display.Child("Apps").Band(1, 0, 10, 10, 168);
        // Three rows of 98 with two gaps of 2 between them take a height of 298. More apps add
        // rows and need room below.
        table.Object.Add<Grid>(grid => (grid.Columns, grid.CellHeight, grid.Gap) = (3, 98, 2));
        for (int i = 0; i < apps.Length; i++)
        {
            // A for loop has one variable for all its passes. Without this copy, a click on any
            // app would report apps.Length, the value of i after the loop.
            int index = i;
            var app = table.Pressable(apps[i].Name, PressGround.None, 5);
            app.Clicked += () => open(index);
            app.Area.Signboard(apps[i].Icon, apps[i].Color, 62).Badge = apps[i].Badge;
            var name = app.Area.Text(apps[i].Name, Letters.Label, align: 0.5f);
            (name.SmallestSize, name.Cuts) = (11, true);
        }
    }

    /// <summary>Tells something about an app and leaves by itself.</summary>
    static void AddCard(Area display, PhoneApp app, string name, string says)
    {
        var card = display.VeilPanel("Card").Band(0, 76, 12, 12, 14);
        var row = card.Row(14);
        row.Grow = 1;
        // The app supplies just the sign; the heading and the message are separate arguments, so
        // the caller has to keep them about the same app.
        row.Signboard(app.Icon, app.Color, 46);
        var words = row.Column(3);
        words.Grow = 1;
        words.Text(name, Letters.BodyBold);
        words.Text(says, Letters.Label, Ink.Soft);
        card.Object.Add<PanelMotion>().Entrance = Entrance.Toast;
    }

    static void AddQuestion(Area display, string question, Action<bool> answer)
    {
        var card = display.VeilPanel("Question", 16, 16).Band(0, 0, 12, 12, 14);
        var text = card.Text(question, Letters.BodyBold, align: 0.5f);
        text.Wraps = true;
        var answers = card.Row(10);
        // The order of the array is the order of the buttons: No first and quiet, then Yes as the
        // main one.
        foreach (bool isYes in (bool[])[false, true])
        {
            var button = answers.Button(isYes ? "Yes" : "No", kind: isYes ? ButtonKind.Main : ButtonKind.Quiet);
            (button.Area.SizeDelta, button.Area.Grow) = (new(1, 44), 1);
            // A foreach variable is new in each pass, so both handlers keep their own answer
            // without the copy that the for loops need.
            button.Clicked += () => answer(isYes);
        }
    }

    /// <summary>
    /// Both driven and the argument of choose are indexes into cars. A driven value outside the
    /// array, such as -1, marks no car.
    /// </summary>
    static void AddCars(Area display, PhoneCar[] cars, int driven, Action<int> choose)
    {
        var head = display.Row(10, name: "Head").Band(1, 40, 14, 14, 48);
        head.IconButton(Icons.Back, 40);
        head.Text("Garage", Letters.Title);
        var list = display.List();
        // The head ends at 48 + 40 = 88, so a top of 100 leaves a gap of 12. Change these numbers
        // together.
        Area.Of(list).Fill(12, 100, 12, 14);
        for (int i = 0; i < cars.Length; i++)
        {
            // Copied for the click handler, which would otherwise see the final value of i.
            int index = i;
            var car = cars[i];
            var card = list.Content.Pressable(car.Name, PressGround.Veil, 12, isChosen: i == driven);
            card.Clicked += () => choose(index);
            var top = card.Area.Row(8);
            top.Text(car.Name, Letters.BodyBold).Area.Grow = 1;
            top.Plate(car.Score, 19);
            var row = card.Area.Row(10);
            row.Car(car.Id, 132);
            var figures = row.Column(5);
            figures.Grow = 1;
            figures.Text(car.TopSpeed, Letters.LabelBold, align: 1);
            figures.Text($"{car.Power}  {car.Drive}", Letters.Label, Ink.Soft, 1);
        }
    }
}

/// <summary>The phone itself, with an evening on its display.</summary>
public sealed class PhoneBody : Graphic
{
    /// <summary>
    /// The display's corners get the radius 46 - 9 = 37, so that the rim is equally wide along the
    /// sides and round the corners.
    /// </summary>
    const float Radius = 46, Rim = 9;

    static readonly SKColor night = new(0xFF141D49), violet = new(0xFF3B376F), dusk = new(0xFFB8614F);
    /// <summary>
    /// The first byte is the opacity. The sun has 0x5A, about 35 percent, so its glow tints the sky
    /// instead of covering it.
    /// </summary>
    static readonly SKColor far = new(0xFF352B55), sun = new(0x5AFFB070), near = new(0xFF171A3A);

    public PhoneBody() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        pen.FloatingShadow(pen.Bounds, Radius, 60, 20, 0.67f);
        pen.Box(pen.Bounds, new(0xFF05060D), Radius);
        pen.Edge(pen.Bounds, Radius, 2.2f);
        var display = SKRect.Inflate(pen.Bounds, -Rim, -Rim);
        // Save and Restore enclose the cut, so that the rounded clip applies to the evening
        // picture and not to what is drawn on this canvas later.
        pen.Canvas.Save();
        pen.Cut(display, Radius - Rim);
        // For a display from 9 to 631, turn is 351 and horizon about 550. Both gradients have
        // violet at turn, which hides the join, and rounding keeps their common edge on a whole
        // number.
        float turn = MathF.Round(display.Top + display.Height * 0.55f), horizon = display.Bottom - display.Height * 0.13f;
        pen.Box(new(display.Left, display.Top, display.Right, turn), night, violet);
        pen.Box(new(display.Left, turn, display.Right, display.Bottom), violet, dusk);
        // Painted before the hills, so that they cover the lower part of the glow and the sun
        // seems to set behind them.
        pen.Glow(display.Right - 60, horizon, 190, sun);
        // The far range comes first and the near one is painted over it, 34 lower. The two waves
        // move a ridge by at most 24 + 9 = 33 up or down.
        for (int range = 0; range < 2; range++)
        {
            using var hills = new SKPathBuilder();
            hills.MoveTo(display.Left, display.Bottom);
            // Going 6 past the right edge makes sure that the ridge reaches it even if the width
            // is no multiple of 6. The clip removes the excess.
            for (float x = display.Left; x <= display.Right + 6; x += 6)
                hills.LineTo(x, horizon + range * 34 - 24 * MathF.Sin(x * 0.017f + 1 + range * 2) - 9 * MathF.Sin(x * 0.043f + range));
            hills.LineTo(display.Right, display.Bottom);
            using var shape = hills.Detach();
            pen.Path(shape, range == 0 ? far : near);
        }
        pen.Canvas.Restore();
    }
}

/// <summary>How much is left; red when it is little.</summary>
public sealed class BatterySign : Graphic, IContent
{
    /// <summary>
    /// Inclusive: a level of exactly 0.2 is already drawn red.
    /// </summary>
    const float Low = 0.2f;

    public float Level = 1;

    /// <summary>
    /// The parts drawn below add up to this: a case of 24, a gap of 1 and a tip of 2.
    /// </summary>
    public float NaturalWidth => 27;
    public float HeightAt(float width) => 12;

    protected override void Draw(Pen pen)
    {
        // Centres the sign, 12 high, in whatever height it is given: with a height of 20, top is
        // 4.
        float top = pen.Height / 2 - 6;
        pen.Outline(SKRect.Create(0, top, 24, 12), Ink.Soft, 3.5f, 1);
        // The bar has 20 units inside the case: 0.74 fills 14.8 of them. Clamping keeps it inside
        // the case for levels below 0 or above 1.
        pen.Box(SKRect.Create(2, top + 2, 20 * Math.Clamp(Level, 0, 1), 8), Level <= Low ? Ink.Error : Ink.Light, 2);
        pen.Box(SKRect.Create(25, top + 4, 2, 4), Ink.Soft, 1);
    }
}
