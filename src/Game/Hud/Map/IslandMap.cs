using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>A symbol on the map. Positions on the map are x (east) and z (north) in the world, in metres.</summary>
/// <param name="Heading">of a moving player, in degrees; 0 is north</param>
/// <param name="Height">of the road that it is on, because another road may cross above it</param>
public readonly record struct MapPin(Vector2 At, Icon Icon, SKColor Color, string Name = "", float? Heading = null, float? Height = null);

/// <param name="Lookout">destination to navigate to instead, if the nearest road runs through the rock below</param>
public readonly record struct MapName(Vector2 At, string Name, bool IsTown = true, Vector2? Lookout = null)
{
    public Vector2 Goal => Lookout ?? At;
}

/// <summary>The island from above, at night: the baked map, bright roads, the route in blue, and the player.</summary>
public sealed class IslandMap : Graphic
{
    const float Width = IslandChart.Width, Depth = IslandChart.Depth, Shore = 90; // metres
    const float Stretch = 1.4f;         // how far a picture may be enlarged
    const float NamesFrom = 0.42f; // units a metre
    const float ThinFrom = 1 / 6f; // units a metre; at smaller zooms roads are drawn wider than they are

    static readonly SKColor sea = new(0xFF182D65); // matches the colour at the edge of the baked picture
    static readonly SKColor routeColor = new(0xFF5B8CFF);

    /// <summary>The position in the world at the middle of the map.</summary>
    public Vector2 Centre = new(IslandChart.West + Width / 2, IslandChart.South + Depth / 2);

    /// <summary>Units on the screen for a metre.</summary>
    public float Zoom = 0.25f;

    /// <summary>The direction that is at the top of the map, in degrees.</summary>
    public float Up;
    public bool IsRound;
    public float Radius;

    public List<MapPin> Pins = [];
    public MapName[] Names = [];

    /// <summary>The points of the route, from the player to the destination.</summary>
    public Vector2[] Route
    {
        get => route;
        set
        {
            route = value;
            line?.Dispose();
            line = null;
        }
    }

    /// <summary>The end of the route.</summary>
    public Vector2? Destination;

    Vector2[] route = [];
    SKPath? line; // the route, drawn when it is first needed

    /// <summary>The player's position, and their heading in degrees; 0 is north.</summary>
    public Vector2? You;
    public float Heading;

    public float PinSize = 26;
    readonly List<SKPoint> taken = [];
    readonly List<SKRect> covered = []; // areas taken by symbols and names
    readonly List<MapPin> named = [];
    readonly List<(SKRect Plate, MapPin Pin)> marks = []; // symbols and names that can be tapped

    /// <summary>Where a position in the world appears on the map, in units from the upper left corner.</summary>
    public SKPoint Shown(Vector2 place)
    {
        var (sin, cos) = MathF.SinCos(Up * MathF.PI / 180);
        var way = (place - Centre) * Zoom;
        return new(Area.Width / 2 + way.X * cos - way.Y * sin, Area.Height / 2 - way.X * sin - way.Y * cos);
    }

    /// <summary>The place of the world under a point of the map: 0, 0 is its lower left corner, 1, 1 the upper right one.</summary>
    public Vector2 PlaceAt(Vector2 part)
    {
        var (sin, cos) = MathF.SinCos(Up * MathF.PI / 180);
        var way = (part - new Vector2(0.5f)) * Area.Size / Zoom;
        return Centre + new Vector2(way.X * cos + way.Y * sin, way.Y * cos - way.X * sin);
    }

    /// <summary>The pin whose symbol or name covers a position. It takes precedence over the land below.</summary>
    public MapPin? FindPinAt(Vector2 place)
    {
        var at = Shown(place);
        var (plate, pin) = marks.FindLast(mark => mark.Plate.Contains(at));
        return plate.IsEmpty ? null : pin;
    }

    protected override void Draw(Pen pen)
    {
        var chart = IslandChart.Instance;
        pen.Canvas.Save();
        pen.Cut(pen.Bounds, IsRound ? pen.Width / 2 : Radius);
        pen.Box(pen.Bounds, sea);
        pen.Canvas.Save();
        pen.Canvas.Translate(pen.Width / 2, pen.Height / 2);
        pen.Canvas.RotateDegrees(-Up);
        pen.Canvas.Scale(Zoom, -Zoom); // from here on in metres, north up
        pen.Canvas.Translate(-Centre.X, -Centre.Y);
        if (Zoom < ThinFrom) DrawLand(pen, chart.WholeView, SKColors.White);
        else if (Zoom * pen.Scale < IslandChart.FarScale * Stretch) DrawLand(pen, chart.FarView, SKColors.White);
        else
        {
            DrawLand(pen, chart.Picture, IslandChart.Moonlight);
            DrawRoads(pen, chart);
        }
        DrawRoute(pen, MathF.Max(1 / Zoom, 1 / ThinFrom));
        pen.Canvas.Restore();
        taken.Clear();
        covered.Clear();
        named.Clear();
        marks.Clear();
        if (Destination is { } destination) DrawPin(pen, new(destination, Icons.Pin, routeColor));
        foreach (var pin in Pins) DrawPin(pen, pin);
        foreach (var name in Names) DrawName(pen, name);
        if (You is { } here) Cover(Shown(here));
        foreach (var pin in named) DrawNameOf(pen, pin);
        foreach (var pin in Pins)
            if (pin.Heading is { } heading) DrawTraveller(pen, pin, heading);
        if (You is { } you) DrawYou(pen, Shown(you));
        pen.Canvas.Restore();
    }

    /// <summary>Draws only the visible part: a picture much larger than the view ends up in the wrong place when rotated by a hundredth of a degree.</summary>
    void DrawLand(Pen pen, SKImage picture, SKColor tint)
    {
        pen.Canvas.Save();
        pen.Canvas.Translate(IslandChart.West, IslandChart.South + Depth);
        pen.Canvas.Scale(1, -1);
        float x = Centre.X - IslandChart.West, y = IslandChart.South + Depth - Centre.Y, reach = Reach(pen), part = picture.Width / Width;
        var seen = SKRect.Intersect(new(0, 0, Width, Depth), new(x - reach, y - reach, x + reach, y + reach));
        pen.Picture(picture, new(seen.Left * part, seen.Top * part, seen.Right * part, seen.Bottom * part), seen, tint);
        var clear = sea.WithAlpha(0); // fades out the edge of the picture in the open sea
        pen.Box(new(0, 0, Shore, Depth), sea, clear, new(0, 0), new(Shore, 0));
        pen.Box(new(Width - Shore, 0, Width, Depth), clear, sea, new(Width - Shore, 0), new(Width, 0));
        pen.Box(new(0, 0, Width, Shore), sea, clear, new(0, 0), new(0, Shore));
        pen.Box(new(0, Depth - Shore, Width, Depth), clear, sea, new(0, Depth - Shore), new(0, Depth));
        pen.Canvas.Restore();
    }

    /// <summary>Distance from the middle of the view to a corner, in metres.</summary>
    float Reach(Pen pen) => MathF.Sqrt(pen.Width * pen.Width + pen.Height * pen.Height) / 2 / Zoom;

    /// <summary>Draws pictures of the roads, which are faster than thousands of lines, except in close views.</summary>
    void DrawRoads(Pen pen, IslandChart chart)
    {
        float scale = Zoom * pen.Scale, reach = Reach(pen);
        if (scale < IslandChart.NearScale * Stretch && HasPictures(chart, reach))
        {
            foreach (var square in chart.Squares)
                if (square.Reaches(Centre, reach)) DrawUpright(pen, square.PictureFrom(chart)!, square.Place);
            return;
        }
        foreach (var square in chart.Squares)
            if (square.Reaches(Centre, reach)) pen.Stroke(square.Minor, IslandChart.Minor, IslandChart.MinorWidth);
        foreach (var square in chart.Squares)
            if (square.Reaches(Centre, reach)) pen.Stroke(square.Major, IslandChart.Major, IslandChart.MajorWidth);
    }

    bool HasPictures(IslandChart chart, float reach)
    {
        bool hasAll = true;
        foreach (var square in chart.Squares)
            if (square.Reaches(Centre, reach)) hasAll &= square.PictureFrom(chart) is not null;
        return hasAll;
    }

    /// <summary>Flips a picture, because its rows start at the top but the map's coordinates start in the south.</summary>
    static void DrawUpright(Pen pen, SKImage picture, SKRect place)
    {
        pen.Canvas.Save();
        pen.Canvas.Translate(place.Left, place.Bottom);
        pen.Canvas.Scale(1, -1);
        pen.Picture(picture, SKRect.Create(picture.Width, picture.Height), SKRect.Create(place.Width, place.Height), SKColors.White);
        pen.Canvas.Restore();
    }

    /// <param name="unit">width of a thin line in metres</param>
    void DrawRoute(Pen pen, float unit)
    {
        if (route.Length < 2) return;
        line ??= LineOf(route);
        pen.Stroke(line, Ink.Night.WithAlpha(150), unit * 5.4f);
        pen.Stroke(line, routeColor, unit * 3.6f);
    }

    static SKPath LineOf(Vector2[] route)
    {
        using var line = new SKPathBuilder();
        line.MoveTo(route[0].X, route[0].Y);
        foreach (var point in route.AsSpan(1)) line.LineTo(point.X, point.Y);
        return line.Detach();
    }

    /// <summary>Writes a place's name on its position or, if there are symbols, above or below them.</summary>
    void DrawName(Pen pen, MapName name)
    {
        var (at, line, color) = (Shown(name.At), new SKPoint(0, PinSize * 1.4f), name.IsTown ? Ink.Light : Ink.Soft);
        var style = !name.IsTown ? Letters.LabelBold with { Track = 0.06f } : Zoom >= NamesFrom ? Letters.Title : Letters.Lead;
        bool hasRoom = TryWrite(pen, name.Name, style, color, at, at - line, at + line);
        var plate = hasRoom ? covered[^1] : PlateAt(at, name.Name, style);
        if (!hasRoom) Write(pen, name.Name, style, color, plate);
        marks.Insert(0, (plate, new(name.Goal, Icons.Pin, color, name.Name))); // pins beneath the name take precedence
    }

    /// <summary>Writes a pin's name beside it, wherever there is room. Without room the name only appears at a closer zoom.</summary>
    void DrawNameOf(Pen pen, MapPin pin)
    {
        var (at, style) = (Shown(pin.At), Letters.LabelBold);
        var plate = PlateAt(at, pin.Name, style);
        SKPoint aside = new(PinSize / 2 + 4 + plate.Width / 2, 0), line = new(0, PinSize / 2 + 4 + plate.Height / 2);
        if (TryWrite(pen, pin.Name, style, Ink.Light, at + aside, at - aside, at + line, at - line)) marks.Add((covered[^1], pin));
    }

    /// <summary>Writes a text centred on the first position where it covers nothing.</summary>
    bool TryWrite(Pen pen, string text, TextStyle style, SKColor color, params ReadOnlySpan<SKPoint> places)
    {
        foreach (var at in places)
        {
            var plate = PlateAt(at, text, style);
            if (covered.Exists(plate.IntersectsWith)) continue;
            covered.Add(plate);
            Write(pen, text, style, color, plate);
            return true;
        }
        return false;
    }

    static SKRect PlateAt(SKPoint middle, string text, TextStyle style)
    {
        float width = Pen.WidthOf(text, style) + 12, height = style.Size + 6;
        return SKRect.Create(middle.X - width / 2, middle.Y - height / 2, width, height);
    }

    /// <summary>Uses a dark background, because the roads are as light as the letters.</summary>
    static void Write(Pen pen, string text, TextStyle style, SKColor color, SKRect plate)
    {
        pen.Box(plate, Ink.Night.WithAlpha(150), plate.Height / 2);
        pen.Text(text, plate.MidX, plate.MidY, style, color, 0.5f);
    }

    /// <summary>If two pins overlap, only the first one is drawn until the player zooms in.</summary>
    void DrawPin(Pen pen, MapPin pin)
    {
        if (pin.Heading is not null) return; // players are drawn last, so that nothing covers their names
        var at = Shown(pin.At);
        foreach (var other in taken)
            if (SKPoint.Distance(at, other) < PinSize * 0.8f) return;
        taken.Add(at);
        float half = PinSize / 2;
        pen.Disc(at.X, at.Y, half + 1.5f, Ink.Night.WithAlpha(200));
        pen.Disc(at.X, at.Y, half, pin.Color);
        pen.Icon(pin.Icon, at.X, at.Y, PinSize * 0.62f, Ink.On(pin.Color));
        Cover(at);
        marks.Add((covered[^1], pin));
        if (pin.Name.Length > 0 && Names.Length > 0 && Zoom >= NamesFrom) named.Add(pin);
    }

    void Cover(SKPoint at)
    {
        float room = PinSize / 2 + 3;
        covered.Add(new(at.X - room, at.Y - room, at.X + room, at.Y + room));
    }

    void DrawTraveller(Pen pen, MapPin pin, float heading)
    {
        var at = Shown(pin.At);
        DrawArrow(pen, at, heading, 19, pin.Color);
        if (Names.Length == 0 || pin.Name.Length == 0) return;
        float half = PlateAt(at, pin.Name, Letters.LabelBold).Width / 2;
        var plate = PlateAt(at + new SKPoint(14 + half, 0), pin.Name, Letters.LabelBold);
        while (marks.Exists(mark => mark.Pin.Heading is not null && mark.Plate.IntersectsWith(plate))) plate.Offset(0, plate.Height); // friends in the same car
        Write(pen, pin.Name, Letters.LabelBold, Ink.Light, plate);
        marks.Add((plate, pin));
    }

    void DrawYou(Pen pen, SKPoint at)
    {
        pen.Glow(at.X, at.Y, 26, Ink.Ember.WithAlpha(90));
        DrawArrow(pen, at, Heading, 22, Ink.Ember);
    }

    void DrawArrow(Pen pen, SKPoint at, float heading, float size, SKColor color)
    {
        pen.Canvas.Save();
        pen.Canvas.Translate(at.X, at.Y);
        pen.Canvas.RotateDegrees(heading - Up);
        pen.Icon(Icons.You, 0, -1, size + 5, Ink.Dark);
        pen.Icon(Icons.You, 0, 0, size, color);
        pen.Canvas.Restore();
    }
}
