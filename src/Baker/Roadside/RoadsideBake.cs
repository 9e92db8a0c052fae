/*
 * Bakes the roadside things and props into files for the game. Two tables feed it: things with
 * their levels written out here, and props that also come apart into pieces. Make puts both into
 * one library of prototypes, then writes the pieces of the props separately and leaves the posters
 * to their own writer. Makes answers from the names of both tables whether a thing comes from
 * here.
 */
using Kestrava.Baker.Places;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.World;

namespace Kestrava.Baker.Roadside;

/// <summary>Makes the things that the game itself places on and beside roads.</summary>
public static class RoadsideBake
{
    /// <summary>
    /// The folders of cars and parts are filled by other steps, so this one waits for them. A
    /// source that shapes these meshes has to be listed, or a change to it does not start the step
    /// again.
    /// </summary>
    public static readonly BakeStep Step = new("roadside", Make, "src/Baker/Roadside", "src/Baker/Shapes",
        "src/Baker/Places/MeshExtensions.cs",
        "src/Engine/Drawing/Surface.cs", "src/Engine/Drawing/Mesh.cs", "src/Game/World/InstancedPropLibrary.cs",
        "src/Game/Roadside/Props/PropModel.cs", "artifacts/content/cars", "artifacts/content/parts", "src/Baker/Places/Showroom.cs",
            "src/Baker/Places/Street", "src/Baker/Places/Flora.cs");

    /// <summary>
    /// Levels run from near to far, each with its reach: a gate post is detailed up to 70 and plain
    /// up to 700. The meshes are built when the class is initialised, not in Make.
    /// </summary>
    static readonly (string Name, Level[] Levels)[] things =
    [
        ("entrance", [new(3000, EventThings.Entrance())]),
        ("entrance beam", [new(3000, EventThings.EntranceBeam())]),
        ("service light", [new(260, EventThings.Service())]),
        ("gate post", [new(70, EventThings.GatePost(true)), new(700, EventThings.GatePost(false))]),
        ("gate film", [new(700, EventThings.GateFilm())]),
        ("drift post", [new(60, EventThings.DriftPost(true)), new(500, EventThings.DriftPost(false))]),
        ("arrow", [new(400, EventThings.Arrow())]),
        ("arch leg", [new(80, EventThings.ArchLeg(true)), new(900, EventThings.ArchLeg(false))]),
        ("arch beam", [new(900, EventThings.ArchBeam())]),
        ("start lamp", [new(250, EventThings.StartLamp())]),
        ("trap sign", [new(60, Traps.Sign(true)), new(450, Traps.Sign(false))]),
        ("trap line", [new(160, Traps.Line())]),
        ("ramp", [new(80, Traps.Ramp(true)), new(900, Traps.Ramp(false))]),
        ("distance board", [new(300, Traps.DistanceBoard())]),
        ("gift", [new(250, Finds.Gift())]),
        ("spark plug", [new(200, Finds.SparkPlug())]),
        ("piston", [new(200, Finds.Piston())]),
        ("cup", [new(200, Finds.Cup())]),
        ("record", [new(200, Finds.Record())]),
        ("find light", [new(250, Finds.Glow())]),
        ("billboard", [new(90, Billboard.Frame(true)), new(1400, Billboard.Frame(false))]),
        ("poster", [new(1400, Billboard.Poster())]),
        ("podium", [new(300, Showroom.Podium())]),
        ("grid box", [new(200, EventThings.GridBox())]),
    ];

    static readonly Prop[] props = Props.All();
    /// <summary>
    /// Has to stay below both tables, because static fields are filled in the order they are
    /// written.
    /// </summary>
    static readonly HashSet<string> names = [.. things.Select(thing => thing.Name), .. props.Select(prop => prop.Name)];

    public static bool Makes(string name) => names.Contains(name);

    static void Make(BakeOutput output)
    {
        var library = new InstancedPropLibrary();
        foreach (var (name, levels) in things) Add(name, levels);
        foreach (var prop in props) Add(prop.Name, [new(prop.Reach, prop.Whole), new(prop.PlainReach, prop.Plain)]);
        output.Write("things", file => PackedFile.Write(file, library.Write));
        output.Write("pieces", file => PackedFile.Write(file, packed => PropModel.WriteAll(packed, [.. props.Select(ToModel)])));

        Posters.Write(output);

        // Mirrors a copy of each level, so the table keeps its meshes as they were built.
        void Add(string name, Level[] levels) =>
            library.prototypes.Add(Kit.Prototype(name, [.. levels.Select(level => level with { Mesh = Kit.Mirrored(level.Mesh) })]));
    }

    static PropModel ToModel(Prop prop) => new(prop.Name, [.. prop.Pieces.Select(piece =>
    {
        // Mirrored like the whole prop in Add, so the pieces match it, and before centring, so
        // that rest and half belong to the mirrored mesh.
        var (mesh, rest, half) = Prop.Centred(Kit.Mirrored(piece));
        // Eight times the product of the half sizes is the volume of the box around the piece. At
        // density 100, half sizes of 0.1 give 0.8, while 0.05 gives 0.1 and is raised to 0.3.
        return new PropPiece(mesh.ToMesh(prop.Name).SplitBySurface(), rest, half,
            MathF.Max(0.3f, prop.Density * 8 * half.X * half.Y * half.Z));
    })]);
}
