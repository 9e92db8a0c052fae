using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>One kind of place that the map can show or hide.</summary>
public sealed record PinKind(string Name, Icon Icon, SKColor Color, Func<IEnumerable<MapPin>> Find)
{
    public bool IsShown = true;
}

/// <summary>Everything on the island that a driver may want to find.</summary>
public static class MapPlaces
{
    static readonly SKColor fuel = new(0xFFE9573C), care = new(0xFF3BA9FF), tuning = new(0xFF8F7BFF), view = new(0xFF2FA866);

    public static readonly PinKind[] Kinds =
    [
        new("Players", Icons.Players, Ink.Accent, FindPlayers),
        new("Events", Icons.Events, Ink.Gold, static () => BakedWorld.Placements.Courses.Select(course => new MapPin(Flat(course.Line[0]), IconOf(course), Ink.Gold))),
        new("Fuel", Icons.Fuel, fuel, static () => Services(Icons.Fuel, fuel, "Fuel")),
        new("Care and repair", Icons.Wrench, care, static () =>
            Services(Icons.Wash, care, "Wash").Concat(Services(Icons.Oil, care, "Oil")).Concat(Services(Icons.Wrench, care, "Repair"))),
        new("Tuning", Icons.Turbo, tuning, static () => Services(Icons.Paint, tuning, "Customise")
            .Concat(Services(Icons.Suspension, tuning, "Suspension")).Concat(Services(Icons.Turbo, tuning, "Upgrade", "Performance"))),
        new("Views", Icons.Eye, view, static () => BakedWorld.Placements.Destinations.Where(static place => place.Kind == "View")
            .Select(static place => new MapPin(Flat(place.Pose.Position), Icons.Eye, view, place.Name))) { IsShown = false },
    ];

    public static readonly MapName[] Names =
    [
        new(new(4430, 2770), "Port Corvessa"), new(new(3310, 2120), "Iron Quay"), new(new(4330, 4640), "Kittiwake Cove"),
        new(new(5085, 4535), "Northmill"), new(new(5190, 4150), "Barley Cross"), new(new(6230, 4415), "Eastmere"),
        new(new(6350, 2790), "Saltmarsh"), new(new(5230, 2960), "Orchard Heights"),
        new(new(3140, 4260), "The Anvil", false), new(new(2655, 2745), "Badger Hill", false), new(new(4430, 2250), "Corvessa Bay", false),
    ];

    /// <summary>The pins of all kinds that are shown; of two that would lie on top of each other the first one counts.</summary>
    public static MapPin[] Shown() => [.. Kinds.Where(static kind => kind.IsShown).SelectMany(static kind => kind.Find())];

    public static Vector2 Flat(Vector3 place) => new(place.X, place.Z);

    static IEnumerable<MapPin> Services(Icon icon, SKColor color, params string[] kinds) =>
        BakedWorld.Placements.Services.Where(service => kinds.Contains(service.Kind)).Select(service => new MapPin(Flat(service.Pose.Position), icon, color));

    static Icon IconOf(PlacedCourse course) => course.Mode switch
    {
        "Drift" => Icons.Drift,
        "Drag" => Icons.DragRace,
        "Speed" => Icons.Cruise,
        _ => Icons.SpeedCheck,
    };

    /// <summary>The others in the room.</summary>
    static IEnumerable<MapPin> FindPlayers()
    {
        if (!RoomRunner.IsRunning) yield break;
        foreach (var player in RoomRunner.Players)
            if (player != RoomRunner.LocalPlayer && RoomRunner.GetPlayerObject(player) is var body && body != null)
                yield return new(Flat(WorldOriginManager.WorldFromLocal(body.Transform.Position)), Icons.Profile, Ink.Accent);
    }
}
