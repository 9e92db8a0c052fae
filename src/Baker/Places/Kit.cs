using System.Numerics;
using Kestrava.Baker.Places.Houses;
using Kestrava.Baker.Places.Landmarks;
using Kestrava.Baker.Places.Street;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World;

namespace Kestrava.Baker.Places;

/// <summary>One level of detail: its mesh, and the distance in metres up to which it is drawn.</summary>
public readonly record struct Level(float Reach, MeshBuilder Mesh);

/// <summary>A light that a thing gives at night, relative to it. The edge is the cosine at which its beam ends.</summary>
public sealed record Light(Vector3 At, float Range, Vector3 Direction, float Edge, Vector3 Colour, float Falloff);

/// <summary>
/// The catalogue. A name such as "bench", "board 3" or "boulevard 2" gives the levels of a thing, from near to far; beyond the last reach
/// it is not drawn. Everything stands on the origin and looks along z.
/// </summary>
public static class Kit
{
    static readonly Dictionary<string, Func<int, Level[]>> things = new()
    {
        // plants: number of cards, their size, detail
        ["oak"] = n => [new(36, Flora.Broadleaf(n, 300, 0.60f, 0)), new(110, Flora.Broadleaf(n, 96, 0.98f, 1)),
            new(700, Flora.Broadleaf(n, 22, 1.6f, 2))],
        ["poplar"] = n => [new(36, Flora.Poplar(n, 300, 0.55f, 0)), new(110, Flora.Poplar(n, 130, 0.78f, 1)),
            new(800, Flora.Poplar(n, 42, 1.15f, 2))],
        ["fir"] = n => [new(36, Flora.Conifer(n, 160, 1, 0)), new(110, Flora.Conifer(n, 60, 1.3f, 1)),
            new(800, Flora.Conifer(n, 18, 2, 2))],
        ["palm"] = n => [new(60, Flora.Palm(n, 26, 6, 0)), new(180, Flora.Palm(n, 18, 3, 1)), new(700, Flora.Palm(n, 11, 2, 2))],
        ["bush"] = n => [new(30, Flora.Bush(n, 90, 0.36f)), new(90, Flora.Bush(n, 30, 0.56f)), new(260, Flora.Bush(n, 9, 0.85f))],
        ["flowering bush"] = n => [new(40, Flora.Bush(n, 90, 0.36f, BlossomOf(n))), new(180, Flora.Bush(n, 28, 0.58f, BlossomOf(n)))],
        ["hedge"] = _ => [new(30, Flora.Hedge(90, 0.34f)), new(90, Flora.Hedge(28, 0.52f)), new(400, Flora.Hedge(7, 0.8f))],
        ["vine"] = _ => [new(40, Flora.Vine(64, 0.30f, 0)), new(110, Flora.Vine(24, 0.48f, 1)), new(320, Flora.Vine(7, 0.8f, 2))],
        ["grass"] = n => n == 1 ? [new(12, Flora.Grass(n, 0)), new(110, Flora.Grass(n, 1))]
            : [new(9, Flora.Grass(n, 0)), new(20, Flora.Grass(n, 1)), new(40, Flora.Grass(n, 2))],
        ["reeds"] = _ => [new(60, Flora.Reeds(46)), new(140, Flora.Reeds(14))],

        // fields and shores
        ["wall"] = _ => [new(18, Fields.DryWall(0)), new(60, Fields.DryWall(1)), new(400, Fields.DryWall(2))],
        ["rock"] = n => [new(60, Fields.Rock(n, 4)), new(300, Fields.Rock(n, 2))],
        ["salt"] = _ => [new(900, Fields.Heap(Surface.Wall))],
        ["gravel"] = _ => [new(900, Fields.Heap(Surface.Gravel))],
        ["hide"] = _ => [new(400, Pastimes.Hide())],
        ["bale"] = _ => [new(300, Fields.Bale())],
        ["boat"] = _ => [new(500, ParkedThings.Boat())],
        ["cradle"] = _ => [new(200, ParkedThings.Cradle())],

        // streets
        ["bench"] = _ => [new(90, StreetFurniture.Bench())],
        ["planter"] = _ => [new(90, StreetFurniture.Planter())],
        ["pole"] = _ => [new(60, StreetFurniture.Pole(8)), new(260, StreetFurniture.Pole(3))],
        ["wires"] = _ => [new(75, StreetFurniture.Wires())],
        ["manhole"] = _ => [new(60, StreetFurniture.Manhole())],
        ["kiosk"] = _ => [new(220, Shelters.Kiosk())],
        ["bus stop"] = _ => [new(200, Shelters.BusStop())],
        ["column"] = _ => [new(160, StreetFurniture.Column())],
        ["traffic light"] = _ => [new(220, StreetSigns.TrafficLight())],
        ["flag"] = n => [new(350, StreetSigns.Flag(n))],
        ["lights"] = n => [new(150, StreetFurniture.Lights(n))],
        ["truck"] = n => [new(120, Lorry.Build(n, fine: true)), new(500, Lorry.Build(n, fine: false))],
        ["sea wall"] = _ => [new(500, StreetFurniture.SeaWall())],

        // landmarks
        ["lighthouse"] = _ => [new(300, Lighthouse.Build(true)), new(3500, Lighthouse.Build(false))],
        ["crane"] = _ => [new(350, Harbour.Crane(true)), new(3000, Harbour.Crane(false))],
        ["container"] = _ => [new(700, Harbour.Container())],
        ["ship"] = _ => [new(400, ContainerShip.Build(true)), new(3500, ContainerShip.Build(false))],
        ["wheel"] = _ => [new(350, BigWheel.Build(true)), new(3000, BigWheel.Build(false))],
        ["stand"] = _ => [new(140, RaceTrack.Stand(true)), new(1500, RaceTrack.Stand(false))],
        ["arena"] = _ => [new(140, Stadium.Build(true)), new(1500, Stadium.Build(false))],
        ["observatory"] = _ => [new(200, Pastimes.Observatory(24)), new(2500, Pastimes.Observatory(10))],
        ["cinema screen"] = _ => [new(1200, Pastimes.Screen())],
        ["pits"] = _ => [new(140, RaceTrack.Pits(true)), new(1500, RaceTrack.Pits(false))],
        ["gantry"] = _ => [new(600, RaceTrack.Gantry())],
        ["tyres"] = _ => [new(160, RaceTrack.Tyres())],
        ["fuel station"] = _ => [new(110, FuelStation.Build(true)), new(1500, FuelStation.Build(false))],
        ["workshop"] = _ => [new(110, Halls.Workshop()), new(1500, Halls.Plain(new(0.36f, 0.17f, 0.11f)))],
        ["wash"] = _ => [new(110, Halls.Wash()), new(1500, Halls.Plain(new(0.75f, 0.85f, 0.90f)))],
        ["paint booth"] = _ => [new(110, Halls.PaintBooth()), new(1500, Halls.PlainBooth())],
        ["showroom"] = _ => [new(130, Showroom.Build(true)), new(1500, Showroom.Build(false))],
        ["tower"] = _ => [new(2000, Airfield.Tower())],
        ["hangar"] = _ => [new(1500, Airfield.Hangar())],
        ["turbine"] = _ => [new(500, WindTurbine.Tower(20)), new(3500, WindTurbine.Tower(6))],
        ["rotor"] = _ => [new(3500, WindTurbine.Rotor())],
        ["church"] = _ => [new(300, Church.Build(true)), new(2500, Church.Build(false))],
        ["castle"] = _ => [new(300, Castle.Build(true)), new(2500, Castle.Build(false))],
        ["stall"] = _ => [new(70, Gatherings.Stall(true)), new(400, Gatherings.Stall(false))],
        ["tent"] = _ => [new(70, Gatherings.Tent(true)), new(400, Gatherings.Tent(false))],
        ["crown"] = _ => [new(140, Gatherings.Crown(true)), new(900, Gatherings.Crown(false))],
        ["organ"] = _ => [new(140, Gatherings.Organ(true)), new(900, Gatherings.Organ(false))],
        ["start ramp"] = _ => [new(140, Gatherings.StartRamp(true)), new(700, Gatherings.StartRamp(false))],
        ["obelisk"] = _ => [new(900, Fields.Obelisk())],

        // houses: family, number, floors; "corner" ones have windows all round
        ["old town"] = n => HouseOf(Family.OldTown, n, 3 + n % 2),
        ["old town corner"] = n => HouseOf(Family.OldTown, n, 3 + n % 2, isDetached: true),
        ["boulevard"] = n => HouseOf(Family.Boulevard, n, 4 + n % 3),
        ["boulevard corner"] = n => HouseOf(Family.Boulevard, n, 4 + n % 3, isDetached: true),
        ["high"] = n => HouseOf(Family.Boulevard, n, 7 + n % 3, isDetached: true),
        ["suburb"] = n => HouseOf(Family.Suburb, n, 1 + n % 2),
        ["fishing"] = n => HouseOf(Family.Fishing, n, 2),
        ["farm"] = n => HouseOf(Family.Farm, n, 2),
        ["industrial"] = n => HouseOf(Family.Industrial, n, 1 + n % 2),
        ["plinth"] = _ => [new(600, StreetFurniture.Plinth())],
    };

    static Vector3 BlossomOf(int number) => number switch { 1 => Flora.Pink, 2 => Flora.White, _ => Flora.Coral };

    static Level[] HouseOf(Family family, int number, int floors, bool isDetached = false) =>
    [
        new(95, House.Build(family, number, Width(family, number), floors, true, isDetached)),
        new(1050, House.Build(family, number, Width(family, number), floors, false, isDetached)),
    ];

    /// <summary>How wide a house is along the street.</summary>
    public static float Width(Family family, int number) => family switch
    {
        Family.OldTown => 8 + number % 3 * 1.6f,
        Family.Boulevard => 13.8f + number % 3 * 2.3f,
        Family.Suburb => 11 + number % 3,
        Family.Fishing => 6.3f + number % 2 * 2.1f,
        Family.Farm => 15 + number % 3 * 3,
        _ => 25 + number % 2 * 8.4f,
    };

    /// <summary>
    /// The levels of a thing. Its builders have x pointing left as seen from the thing, the world has it pointing right, so meshes are mirrored here.
    /// </summary>
    public static Level[] Make(string name)
    {
        int cut = name.LastIndexOf(' ');
        bool numbered = int.TryParse(name.AsSpan(cut + 1), out int number);
        return [.. things[numbered ? name[..cut] : name](number).Select(level => level with { Mesh = Mirrored(level.Mesh) })];
    }

    /// <summary>The levels of a thing as the game's library keeps them.</summary>
    public static InstancedPropLibrary.Prototype Prototype(string name, Level[] levels)
    {
        var meshes = levels.Select(level => level.Mesh.ToMesh(name).SplitBySurface()).ToArray();
        var bounds = meshes.Length > 0 ? meshes[0].Bounds : default;
        float size = bounds.Radius * 2;
        return new()
        {
            name = name, lodSize = size, cullRadius = size / 2, cullCenter = bounds.Center,
            lods = [.. levels.Select((level, i) => new InstancedPropLibrary.Lod
            {
                screenRelativeTransitionHeight = InstancedPropLibrary.HeightAt(size, level.Reach), parts = [new() { mesh = meshes[i] }],
            })],
        };
    }

    public static MeshBuilder Mirrored(MeshBuilder mesh)
    {
        var mirrored = new MeshBuilder();
        mirrored.Append(mesh, Matrix4x4.CreateScale(-1, 1, 1));
        return mirrored;
    }

    /// <summary>Things that give light at night.</summary>
    public static readonly Dictionary<string, Light> Lights = new()
    {
        ["lamp"] = new(new(0, 6.3f, 1.55f), 19, -Vector3.UnitY, 0.12f, new Vector3(1, 0.66f, 0.34f) * 6.5f, 0.11f),
        ["kiosk"] = new(new(0, 2.3f, 0.6f), 7, new(0, -0.7f, 0.7f), -0.2f, new Vector3(1, 0.74f, 0.44f) * 2.2f, 0.4f),
        ["bus stop"] = new(new(0, 2.3f, 0), 6, -Vector3.UnitY, 0, new Vector3(0.8f, 0.9f, 1) * 2.2f, 0.4f),
        ["fuel station"] = new(new(0, 4.8f, 1), 26, -Vector3.UnitY, 0.1f, new Vector3(0.9f, 0.95f, 1) * 9, 0.05f),
        ["workshop"] = Floodlight, ["wash"] = Floodlight, ["paint booth"] = Floodlight, ["showroom"] = Floodlight with { Range = 30 },
    };

    /// <summary>A light above the gate of a hall, for the yard in front of it.</summary>
    static Light Floodlight => new(new(0, 5.4f, 7), 24, new(0, -0.85f, 0.53f), 0.05f, new Vector3(0.95f, 0.93f, 0.86f) * 14, 0.04f);
}
