using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>One kind of place that the map can show or hide.</summary>
/// <param name="Add">puts its pins into the list</param>
public sealed record PinKind(string Name, Icon Icon, SKColor Color, Action<List<MapPin>> Add, bool IsShownAtFirst = true)
{
    readonly string turnedKey = $"map.{Name}"; // exists if the player has changed the default

    public bool IsShown => IsShownAtFirst != Preferences.Has(turnedKey);

    public void Turn()
    {
        if (Preferences.Has(turnedKey)) Preferences.Delete(turnedKey);
        else Preferences.SetInt(turnedKey, 1);
        Preferences.Flush();
    }

    /// <summary>Creates a kind whose places never move, so that they are looked up only once.</summary>
    public static PinKind Fixed(string name, Icon icon, SKColor color, Func<IEnumerable<MapPin>> find, bool isShown = true)
    {
        MapPin[]? found = null;
        return new(name, icon, color, pins => pins.AddRange(found ??= [.. find()]), isShown);
    }
}

/// <summary>Everything on the island that a driver may want to find.</summary>
public static class MapPlaces
{
    static readonly SKColor fuel = new(0xFFE9573C), care = new(0xFF3BA9FF), tuning = new(0xFF8F7BFF), trade = new(0xFFE05AA8), view = new(0xFF2FA866);

    public static readonly PinKind[] Kinds =
    [
        new("Players", Icons.Players, Ink.Accent, AddPlayers),
        new("Events", Icons.Events, Ink.Gold, AddEvents),
        PinKind.Fixed("Fuel", Icons.Fuel, fuel, static () => Services(Icons.Fuel, fuel, "Fuel")),
        PinKind.Fixed("Care and repair", Icons.Wrench, care, static () =>
            Services(Icons.Wash, care, "Wash").Concat(Services(Icons.Oil, care, "Oil")).Concat(Services(Icons.Wrench, care, "Repair"))),
        PinKind.Fixed("Tuning", Icons.Turbo, tuning, static () => Services(Icons.Paint, tuning, "Customise")
            .Concat(Services(Icons.Suspension, tuning, "Suspension")).Concat(Services(Icons.Turbo, tuning, "Upgrade", "Performance"))),
        PinKind.Fixed("For sale", Icons.Store, trade, static () => Services(Icons.Store, trade, "Showroom")),
        PinKind.Fixed("Traps and ramps", Icons.SpeedCheck, TrapLook.Jump, static () =>
            BakedWorld.Placements.SpeedTraps.Select(static trap => new MapPin(Flat(trap.Position), Icons.SpeedCheck, TrapLook.Jump, Height: trap.Position.Y))
                .Concat(BakedWorld.Placements.Jumps.Select(static ramp => new MapPin(Flat(ramp.Position), Icons.Jump, TrapLook.Jump)))),
        PinKind.Fixed("Views", Icons.Eye, view, static () => BakedWorld.Placements.Spawns
            .Where(static place => place.Kind is "View" or "Light" or "Beach" or "Harbour").DistinctBy(static place => place.Name)
            .Select(static place => new MapPin(Flat(place.Pose.Position), Icons.Eye, view, place.Name)), isShown: false),
        new("Cars", Icons.Garage, Ink.Steel, AddCars), // last, so that a parked car does not hide a fuel pump
    ];

    public static readonly MapName[] Names =
    [
        new(new(4430, 2770), "Port Corvessa"), new(new(3310, 2120), "Iron Quay"), new(new(4330, 4640), "Kittiwake Cove"),
        new(new(5085, 4535), "Northmill"), new(new(5190, 4150), "Barley Cross"), new(new(6230, 4415), "Eastmere"),
        new(new(6350, 2790), "Saltmarsh"), new(new(5230, 2960), "Orchard Heights"),
        new(new(3140, 4260), "The Anvil", false, Lookout: new(3564, 4026)),
        new(new(2655, 2745), "Badger Hill", false), new(new(4430, 2250), "Corvessa Bay", false),
    ];

    /// <summary>Lists the pins of all visible kinds. If two overlap on the map, the earlier one is drawn.</summary>
    public static void Show(List<MapPin> pins)
    {
        pins.Clear();
        foreach (var kind in Kinds)
            if (kind.IsShown) kind.Add(pins);
    }

    public static Vector2 Flat(Vector3 place) => new(place.X, place.Z);

    static IEnumerable<MapPin> Services(Icon icon, SKColor color, params string[] kinds) =>
        BakedWorld.Placements.Services.Where(service => kinds.Contains(service.Kind)).Select(service => new MapPin(Flat(service.Pose.Position), icon, color));

    static (MapLayoutData? Map, MapPin[] Pins) entrances;

    /// <summary>Adds the places where this map's events start.</summary>
    static void AddEvents(List<MapPin> pins)
    {
        var map = MapRegistry.ActiveLayout;
        if (map == null) return;
        if (entrances.Map != map)
            entrances = (map, [.. map.Holograms.OfType<EventHologram>().Select(static entrance =>
                new MapPin(Flat(entrance.Transform.LocalPosition), HologramLook.Of(CourseSite.KindOf(entrance.eventMode)).Icon, Ink.Gold, entrance.EventKey))]);
        pins.AddRange(entrances.Pins);
    }

    /// <summary>Adds the other players in the room, with their headings.</summary>
    static void AddPlayers(List<MapPin> pins)
    {
        if (!RoomRunner.IsRunning) return;
        for (int i = 0; i < RoomRunner.Players.Count; i++)
        {
            var player = RoomRunner.Players[i];
            var body = player == RoomRunner.LocalPlayer ? null : RoomRunner.GetPlayerObject(player);
            var person = body != null ? body.Get<CharacterManager>() : null;
            if (person == null || !person.HasSpawned) continue;
            var at = person.IsInVehicle && person.currentVehicle != null ? person.currentVehicle.Transform : person.Transform;
            pins.Add(new(PlaceOf(at), Icons.You, Ink.Accent, PlayerText.HarmlessName(person.Nickname), HeadingOf(at)));
        }
    }

    /// <summary>Adds all cars except the player's current one and those already marked by their drivers. The colour shows a car's tier.</summary>
    static void AddCars(List<MapPin> pins)
    {
        var own = References.CurrentVehicle.VehicleManager;
        for (int i = 0; i < CarMinimapItem.Shown.Count; i++)
        {
            var car = CarMinimapItem.Shown[i];
            var vehicle = car.Object.Get<VehicleManager>();
            bool isSeenAlready = vehicle != null && (vehicle == own || vehicle.HasDriver && Kinds[0].IsShown);
            if (isSeenAlready) continue;
            bool isOwn = vehicle != null && vehicle.IsOwnedByLocalPlayer; // comes first, because the player looks for it
            pins.Insert(isOwn ? 0 : pins.Count, new(PlaceOf(car.Transform), Icons.Garage, ColorSheet.Instance.GetTierColor(car.Tier)));
        }
    }

    /// <summary>Degrees; 0 is north.</summary>
    public static float HeadingOf(Transform thing) => MathF.Atan2(thing.Forward.X, thing.Forward.Z) * 180 / MathF.PI;

    static Vector2 PlaceOf(Transform thing) => Flat(WorldOriginManager.WorldFromLocal(thing.Position));
}
