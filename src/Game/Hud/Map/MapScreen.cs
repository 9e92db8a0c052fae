using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>One kind of place that the map can show or hide.</summary>
public readonly record struct PinKind(string Name, Icon Icon, SKColor Color, int Count, bool IsShown = true);

/// <summary>The whole island to look at and to pick a destination on, and the small round map of the driver.</summary>
public static class MapScreen
{
    const float PanelWidth = 264;

    static readonly SKColor fuel = new(0xFFE9573C), care = new(0xFF3BA9FF), tuning = new(0xFF8F7BFF);
    static readonly SKColor view = new(0xFF2FA866), routeColor = new(0xFF5B8CFF);
    static readonly Vector2 you = new(4836, 2225), eagleView = new(3560, 4220), lanternCape = new(6680, 2567);

    static readonly MapPin[] friends =
    [
        new(new(3885, 4390), Icons.Profile, Ink.Accent, "Jonas"), new(new(5710, 3210), Icons.Profile, Ink.Accent, "Ada Lind"),
        new(new(2190, 3640), Icons.Profile, Ink.Accent, "Bo"),
    ];

    static readonly MapName[] names =
    [
        new(new(4430, 2770), "Port Corvessa"), new(new(3310, 2120), "Iron Quay"), new(new(4330, 4640), "Kittiwake Cove"),
        new(new(5085, 4535), "Northmill"), new(new(5190, 4150), "Barley Cross"), new(new(6230, 4415), "Eastmere"),
        new(new(6350, 2790), "Saltmarsh"), new(new(5230, 2960), "Orchard Heights"),
        new(new(3140, 4260), "The Anvil", false), new(new(2655, 2745), "Badger Hill", false), new(new(4430, 2250), "Corvessa Bay", false),
    ];

    public static void Build(Area screen)
    {
        var map = AddMap(screen, 0.2f, new(4390, 3328));
        (map.Pins, map.PinSize) = ([.. friends, .. Events(), .. Services()], 21);
        AddFrame(screen);
        AddNavigation(screen, "Pick a destination", "Press Navigate, then the place you want to go to.", "Navigate", isRouting: false, () => { });
    }

    public static void BuildRoute(Area screen)
    {
        var map = AddMap(screen, 0.255f, new(4300, 3400));
        map.Route = IslandChart.Instance.FindRoute(you, eagleView);
        (map.Pins, map.PinSize) = ([new(eagleView, Icons.Pin, routeColor), .. friends, .. Events(), .. Services()], 23);
        AddFrame(screen);
        AddNavigation(screen, "Eagle View", $"{LengthOf(map.Route)} on the road", "Cancel", isRouting: true, () => { });
    }

    /// <summary>Bottom left while driving: what lies ahead is up.</summary>
    public static void BuildMinimap(Area screen)
    {
        var below = screen.Child<Shade>();
        below.From = At.Bottom;
        below.Area.Band(0, 230);
        AddExample(screen, part: 0.9f);
    }

    /// <summary>The small map for a car on the Grand Tour.</summary>
    public static void AddExample(Area screen, float part, bool toTheMountain = false)
    {
        var drive = BakedWorld.Placements.Courses.First(course => course.Name == "Grand Tour").Line;
        int at = (int)(drive.Length * part);
        Vector2 here = Flat(drive[at]), way = Flat(drive[at + 3]) - here;
        var (to, name) = toTheMountain ? (eagleView, "Eagle View") : (lanternCape, "Lantern Cape");
        var route = IslandChart.Instance.FindRoute(here, to);
        AddMinimap(screen, here, MathF.Atan2(way.X, way.Y) * Maths.Degrees, [.. Services(), .. Events()], route, name);
    }

    public static IslandMap AddMinimap(Area screen, Vector2 you, float heading, IReadOnlyList<MapPin> pins, Vector2[] route, string destination)
    {
        const float Size = 188;
        var round = screen.Pressable("Minimap", PressGround.None, 0);
        round.Area.Hang(At.BottomLeft, Size, Size, Surfaces.Margin, 34);
        var map = round.Area.Child<IslandMap>("Map");
        map.Area.IgnoresLayout = true;
        map.Area.Fill();
        (map.IsRound, map.Zoom, map.You, map.Heading, map.Up, map.PinSize) = (true, 0.34f, you, heading, heading, 22);
        var (sin, cos) = MathF.SinCos(heading * MathF.PI / 180);
        (map.Centre, map.Pins, map.Route) = (you + new Vector2(sin, cos) * 90, pins, route);
        round.Area.Child<MapRing>("Ring", ring => ring.Up = heading).Area.Fill();
        round.Area.Object.Children[^1].Get<Area>()!.IgnoresLayout = true;
        if (destination.Length == 0) return map;
        var words = screen.Column(3, "Destination").Hang(At.BottomLeft, x: Surfaces.Margin + Size + 14, y: 50);
        words.Text(LengthOf(route), Letters.Title).HasShadow = true;
        words.Text(destination, Letters.Label, Ink.Soft).HasShadow = true;
        return map;
    }

    static string LengthOf(Vector2[] route)
    {
        float length = 0;
        for (int i = 1; i < route.Length; i++) length += Vector2.Distance(route[i - 1], route[i]);
        return $"{length / 1000:0.0} km";
    }

    static IslandMap AddMap(Area screen, float zoom, Vector2 centre)
    {
        screen.Object.Add<FocusPanel>();
        var map = screen.Child<IslandMap>("Map");
        map.Area.Fill();
        centre.X -= PanelWidth / 2 / zoom; // into the middle of what the panels leave
        (map.Zoom, map.Centre, map.You, map.Heading, map.Names) = (zoom, centre, you, 283, names);
        return map;
    }

    static void AddFrame(Area screen)
    {
        screen.Head("Map", "BACK");
        AddKinds(screen,
        [
            new("Events", Icons.Events, Ink.Gold, 17), new("Fuel", Icons.Fuel, fuel, 6), new("Care and repair", Icons.Wrench, care, 6),
            new("Tuning", Icons.Turbo, tuning, 6), new("Views", Icons.Eye, view, 14, false), new("Friends", Icons.Players, Ink.Accent, 3),
        ], _ => { });
        var zoom = screen.Row(8, name: "Zoom").Hang(At.BottomRight, x: Surfaces.Margin, y: Surfaces.Margin);
        AddZoomButton(zoom, Icons.Plus, () => { });
        AddZoomButton(zoom, Icons.Minus, () => { });
        AddZoomButton(zoom, Icons.You, () => { });
    }

    static void AddZoomButton(Area row, Icon icon, Action act)
    {
        var button = row.Pressable("Zoom", PressGround.Veil, 14);
        button.Area.SizeDelta = new(48);
        button.Clicked += act;
        button.Area.Icon(icon, 20);
    }

    static void AddKinds(Area screen, PinKind[] kinds, Action<string> showOrHide)
    {
        var panel = screen.VeilPanel("Kinds", 8, 2).Hang(At.TopLeft, PanelWidth, x: Surfaces.Margin, y: 88);
        foreach (var kind in kinds)
        {
            var row = panel.Pressable(kind.Name, PressGround.None, 8).AsRow(12);
            row.Clicked += () => showOrHide(kind.Name);
            row.Area.SizeDelta = new(0, 40);
            row.Area.Signboard(kind.Icon, kind.IsShown ? kind.Color : Ink.Light.WithAlpha(40), 26);
            row.Area.Text(kind.Name, Letters.BodyBold, kind.IsShown ? null : Ink.Faint).Area.Grow = 1;
            row.Area.Text(kind.Count.ToString(), Letters.Label, kind.IsShown ? Ink.Soft : Ink.Faint);
            row.Area.Icon(kind.IsShown ? Icons.Check : Icons.Close, 13, kind.IsShown ? Ink.Success : Ink.Faint);
        }
    }

    static void AddNavigation(Area screen, string title, string says, string label, bool isRouting, Action act)
    {
        var panel = screen.VeilPanel("Navigation", 16).Hang(At.BottomLeft, PanelWidth, x: Surfaces.Margin, y: Surfaces.Margin);
        var words = panel.Column(5);
        words.Text(title, Letters.Lead);
        words.Text(says, Letters.Label, Ink.Soft).Wraps = true;
        var button = panel.Button(label, isRouting ? Icons.Close : Icons.Pin, isRouting ? ButtonKind.Quiet : ButtonKind.Main);
        button.Area.SizeDelta = new(0, 48);
        button.Clicked += act;
    }

    // ---- example data, from the baked island

    static IEnumerable<MapPin> Services()
    {
        foreach (var service in BakedWorld.Placements.Services)
        {
            if (service.Kind is "Garage" or "Showroom") continue;
            var (icon, color) = service.Kind switch
            {
                "Fuel" => (Icons.Fuel, fuel), "Wash" => (Icons.Wash, care), "Oil" => (Icons.Oil, care), "Repair" => (Icons.Wrench, care),
                "Customise" => (Icons.Paint, tuning), "Suspension" => (Icons.Suspension, tuning), _ => (Icons.Turbo, tuning),
            };
            yield return new(Flat(service.Pose.Position), icon, color);
        }
    }

    static IEnumerable<MapPin> Events() => BakedWorld.Placements.Courses.Select(course => new MapPin(Flat(course.Line[0]),
        course.Mode switch { "Drift" => Icons.Drift, "Drag" => Icons.DragRace, "Speed" => Icons.Cruise, _ => Icons.SpeedCheck }, Ink.Gold));

    static Vector2 Flat(Vector3 place) => new(place.X, place.Z);
}

/// <summary>Round the small map: a rim, and where north is.</summary>
public sealed class MapRing : Graphic
{
    /// <summary>Degrees; what lies in this direction is up.</summary>
    public float Up;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2, radius = middle - 1;
        pen.Arc(middle, middle, radius, 0, 360, Ink.Night.WithAlpha(170), 5);
        pen.Arc(middle, middle, radius, 0, 360, Ink.Light.WithAlpha(200), 2);
        var (sin, cos) = MathF.SinCos(-Up * MathF.PI / 180);
        float x = middle + sin * radius, y = middle - cos * radius;
        pen.Disc(x, y, 10, Ink.Light);
        pen.Text("N", x, y, Letters.Micro, Ink.Dark, 0.5f);
    }
}
