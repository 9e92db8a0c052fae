using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Scenes.Workbench.Screens;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>The screen over the road: for the driver with keys or fingers, and for a passenger.</summary>
public static class DrivingHud
{
    const string Balances = "<sprite=0> 1,284,500  <sprite=1> 320  <sprite=2> 85";

    static readonly Vector2 portCorvessa = new(4430, 2770);

    static readonly CarSwitch[] lamps =
    [
        new(Icons.SignalLeft, "Z"), new(Icons.Headlight, "L", LampState.On), new(Icons.Hazard, "V"), new(Icons.Ignition, "I", LampState.On),
        new(Icons.Lock, "O", LampState.Locked), new(Icons.Cruise, "K"), new(Icons.Drift, "F", LampState.On),
        new(Icons.SignalRight, "X", LampState.On),
    ];

    static readonly CarSwitch[] others =
        [new(Icons.Horn, "H"), new(Icons.Recover, "R"), new(Icons.Camera, "C"), new(Icons.Events, "U"), new(Icons.Door, "G")];

    public static void Build(Area screen) => AddDriver(screen, 142);

    /// <summary>The first drives: every switch names its key.</summary>
    public static void BuildWithKeys(Area screen) => AddDriver(screen, 142, hasKeys: true);

    /// <summary>Everything that is there while nothing happens.</summary>
    public static void AddDriver(Area screen, float speed, bool hasKeys = false)
    {
        AddFrame(screen);
        ShowExample(AddInstruments(screen), speed);
        var row = screen.Row(10, name: "Switches").Hang(At.Bottom, x: -12, y: Surfaces.Margin);
        row.Switches(lamps, hasKeys);
        row.Switches(others, hasKeys);
    }

    /// <summary>Balances, phone and map: the same for everybody in the world.</summary>
    public static void AddFrame(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var below = screen.Child<Shade>();
        below.From = At.Bottom;
        below.Area.Band(0, 230);
        AddStatus(screen, Balances, players: 6);
        AddMap(screen);
    }

    /// <summary>Top right. Alone there are no players to count.</summary>
    public static (Text[] Balances, Text? Players, Button Phone) AddStatus(Area screen, string balances, int players)
    {
        var row = screen.Row(18, name: "Status").Hang(At.TopRight, x: Surfaces.Margin, y: 26);
        row.Dim(0.42f);
        Text[] amounts = [.. balances.Split("  ").Select(balance => OnWorld(row, balance))];
        Text? count = null;
        if (players > 0)
        {
            var room = row.Row(7, name: "Players");
            room.Icon(Icons.Players, 18).HasShadow = true;
            count = OnWorld(room, players.ToString());
        }
        return (amounts, count, row.RoundButton(DrivingWidgets.Phone, "P", 40));

        static Text OnWorld(Area row, string content)
        {
            var text = row.Text(content, Letters.BodyBold);
            text.HasShadow = true;
            return text;
        }
    }

    /// <summary>The round map turns with the car. Pressing it opens the large one.</summary>
    static void AddMap(Area screen)
    {
        var (place, heading) = Ride.Here;
        bool touch = DrivingWidgets.ForFingers;
        var route = IslandChart.Instance.FindRoute(place, portCorvessa);
        var map = MapScreen.AddMinimap(screen, place, heading, Pins(), route, touch ? "" : "Port Corvessa");
        if (touch) Area.Of(map.Object.Parent!).Hang(At.TopLeft, 150, 150, Surfaces.Margin, 24);
    }

    static MapPin[] Pins()
    {
        var fuel = BakedWorld.Placements.Services.Where(service => service.Kind == "Fuel");
        var events = BakedWorld.Placements.Courses;
        return
        [
            .. fuel.Select(station => Pin(station.Pose.Position, Icons.Fuel, new(0xFFE9573C))),
            .. events.Select(course => Pin(course.Line[0], course.Mode == "Drift" ? Icons.Drift : Icons.Events, Ink.Gold)),
        ];

        static MapPin Pin(Vector3 place, Icon icon, SKColor color) => new(new(place.X, place.Z), icon, color);
    }

    static DrivingReadout AddInstruments(Area screen)
    {
        var readout = DrivingReadout.New(screen);
        readout.Lamps.Object.SetActive(false); // the switches below the car are lamps too
        return readout;
    }

    static void ShowExample(DrivingReadout readout, float speed)
    {
        const float SpeedOfGear = 38;
        var gauge = readout.Gauge;
        (gauge.Speed, gauge.Revolutions) = (speed, 3900 + 3300 * (speed % SpeedOfGear / SpeedOfGear));
        gauge.Gear = Math.Clamp((int)(speed / SpeedOfGear) + 1, 1, 6).ToString();
        (gauge.Fuel, gauge.Heat, readout.Nitro.Part) = (0.58f, 0.42f, 0.72f);
    }

    /// <summary>There as long as an event runs that one may leave.</summary>
    public static Button AddLeaveEvent(Area screen)
    {
        if (DrivingWidgets.ForFingers)
        {
            var round = screen.RoundButton(Icons.Close);
            round.Area.Hang(At.TopRight, 48, 48, Surfaces.Margin + (others.Length + 1) * 58, 78);
            return round;
        }
        var button = screen.Pressable("Leave event", padding: 12).AsRow(8);
        button.Area.Hang(At.BottomLeft, 0, 40, Surfaces.Margin, 238);
        button.Area.Icon(Icons.Close, 14);
        button.Area.Text("Leave event", Letters.LabelBold);
        return button;
    }

    // ---- fingers: the map moves up, its place belongs to the hands

    public static void BuildTouch(Area screen) => AddTouch(screen, isLeverHeld: false);
    public static void BuildTouchLever(Area screen) => AddTouch(screen, isLeverHeld: true);

    /// <summary>The lamp among the round buttons opens all switches.</summary>
    public static void BuildTouchLights(Area screen)
    {
        AddTouch(screen, isLeverHeld: false);
        Area.Of(screen.Switches(lamps).Object.Parent!).Hang(At.TopRight, x: Surfaces.Margin, y: 136);
    }

    static void AddTouch(Area screen, bool isLeverHeld)
    {
        AddFrame(screen);
        var around = screen.Row(10, name: "Around the car").Hang(At.TopRight, x: Surfaces.Margin, y: 78);
        around.RoundButton(Icons.Headlight);
        foreach (var (icon, _, _) in others) around.RoundButton(icon);

        var hands = screen.Child("Hands").Fill(Surfaces.Margin, 0, Surfaces.Margin, Surfaces.Margin);
        Pad(At.BottomLeft, Icons.Back, 122, 122, 0, 0);
        Pad(At.BottomLeft, Icons.Next, 122, 122, 140, 0).IsHeld = true;
        Pad(At.BottomRight, Icons.Throttle, 96, 158, 0, 0).IsHeld = !isLeverHeld;
        Pad(At.BottomRight, Icons.Brake, 98, 110, 110, 0);
        Pad(At.BottomRight, Icons.Handbrake, 62, 62, 128, 124);
        Pad(At.BottomRight, Icons.Nitro, 70, 70, 13, 172).Left = 0.72f;
        if (isLeverHeld)
        {
            var gate = hands.Child<GearGate>("Gate", gate => (gate.From, gate.To, gate.Way) = ("D", "M", 0.35f));
            gate.Area.Hang(At.BottomRight, GearGate.Width, GearGate.Height, 222);
        }
        else hands.Child<GearPlate>("Lever").Area.Hang(At.BottomRight, 48, GearPlate.WithOthers, 222);
        hands.Child<SpeedReadout>("Speed", speed =>
            (speed.Speed, speed.Gear, speed.Revolutions, speed.Fuel, speed.Heat, speed.Pull) = (54, "2", 0.62f, 0.58f, 0.42f, 0.6f))
            .Area.Hang(At.Bottom, SpeedReadout.Width, SpeedReadout.Height, y: -8);

        TouchPad Pad(Vector2 corner, Icon icon, float width, float height, float x, float y)
        {
            var pad = hands.Child<TouchPad>("Pad", pad => pad.Icon = icon);
            pad.Radius = width == height ? width / 2 : 20;
            pad.Area.Hang(corner, width, height, x, y);
            return pad;
        }
    }

    // ---- beside the driver: the same instruments, no controls but one's own

    public static void BuildPassenger(Area screen)
    {
        AddFrame(screen);
        var readout = AddInstruments(screen);
        ShowExample(readout, 142);
        readout.Lever.Object.SetActive(false);
        readout.Nitro.Object.SetActive(false);
        var row = screen.Row(12, name: "Passenger").Hang(At.Bottom, y: Surfaces.Margin);
        row.RoundButton(DrivingWidgets.Smile, "T");
        row.RoundButton(Icons.Camera, "C");
        row.RoundButton(Icons.Door, "G");
        var driver = screen.Panel("Driver", padding: 8).Hang(At.TopLeft, x: Surfaces.Margin, y: 28).Row(12);
        driver.Object.Get<Row>()!.Padding = new(0, 0, 6, 0);
        driver.Avatar("Jonas", size: 40);
        var words = driver.Column(1);
        words.Text("Jonas", Letters.BodyBold).IsLiteral = true;
        words.Text("drives you", Letters.Label, Ink.Soft);
    }
}
