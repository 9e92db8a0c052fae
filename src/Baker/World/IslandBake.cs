/*
 * Generates the world, turns it into meshes and placed things, and writes these as the outputs of
 * one bake step. Build lets one builder after another fill the shared chunks and stock, and the
 * writers then draw on both, so it has to finish before they start. Near meshes go out per chunk;
 * far and middle ones go out by blocks of chunks, in rows. The manifest, the chunks and the
 * distant data carry the same bake id.
 */
using System.Numerics;
using Kestrava.Baker.Places;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World;
using Kestrava.Game.World.Scenery;
using Kestrava.Game.World.Viewing;
using SkiaSharp;

namespace Kestrava.Baker.World;

/// <summary>Makes the island and writes all data that the game needs about it.</summary>
public static class IslandBake
{
    public static readonly BakeStep Step = new("island", Make,
        "src/Baker/World", "src/Baker/Places", "src/Baker/Shapes", "src/Baker/Roadside/RoadsideBake.cs", "src/Baker/Roadside/Props.cs",
        "src/Game/CarValues/FuelCatalog.cs", "src/Game/Roadside/RoadsidePlaces.cs", "src/Game/World/ChunkData.cs",
        "src/Game/Settings/Quality/ShaderDowngradeRuntime.cs", "src/Game/Settings/Quality/ShaderDowngradeTwin.cs",
        "src/Game/World/ThingPlace.cs", "src/Game/World/Scenery/DistantBlock.cs", "src/Game/World/Scenery/MeadowColour.cs",
        "src/Game/World/Scenery/FieldMap.cs", "src/Game/World/Scenery/Sitters.cs", "src/Game/World/Viewing/WorldView.cs",
        "src/Game/World/InstancedPropLibrary.cs", "src/Game/World/WorldPlacements.cs", "src/Game/World/ChunkStreamingManifest.cs",
        "src/Engine/Drawing/Mesh.cs", "src/Engine/Physics/CollisionMesh.cs",
        "src/Game/Navigation/NavNetwork.cs", "src/Game/Navigation/NavRecords.cs", "src/Game/Navigation/NavNormalEncoding.cs",
        "src/Game/Navigation/NavQuery.cs", "src/Game/Navigation/NavQuery.Routes.cs");

    /// <summary>
    /// Must divide Plan.ChunksNorth and Plan.ChunksEast, since blocks are counted by whole
    /// division: 7 chunks would give 3 blocks and leave the last chunk out.
    /// </summary>
    const int Across = 2; // chunks on each side of a block that is one mesh at the horizon

    static void Make(BakeOutput output)
    {
        var world = GeneratedWorld.Make();
        var chunks = new Chunks();
        var stock = new Stock(chunks);
        var cover = Build(world, chunks, stock);
        // The property hashes the whole world on each read, so it is read once and handed on.
        uint bakeId = world.Fingerprint;
        output.Write("network", file => PackedFile.Write(file, world.Network.Write));
        WriteManifest(output, chunks, bakeId);
        output.Write("shaders", file => PackedFile.Write(file, ListForLowestShaders().Write));
        // The open sea belongs to no chunk. Its corner is the plan position that ToWorld maps to
        // the world's zero point.
        output.Write("sea", file => PackedFile.Write(file, ChunkWriter.ToMesh(SeaMesher.OpenSea(), -Plan.Origin).Write));
        output.Write("map.png", file => file.Write(DrawMap(world.Island)));
        output.Write("placements", file => PackedFile.Write(file, world.Placements.ToWorld().Write));
        output.Write("views", file => PackedFile.Write(file, packed => WorldView.WriteAll(packed, new Views(world).Find())));
        output.Write("things", file => PackedFile.Write(file, LibraryOf(stock).Write));
        // Fields copies the garden paths known at this moment; a path that Clear adds later would
        // be missing.
        output.Write("fields", file => PackedFile.Write(file, cover.Fields.Write));
        output.Write("roadside", file => PackedFile.Write(file, stock.Loose.Write));
        // Chunks are written side by side, so the output and the stock are used from several
        // threads at once. Each chunk needs a name of its own.
        Parallel.ForEach(chunks.All,
            chunk => output.Write(NameOf(chunk), file => PackedFile.Write(file, packed => Write(packed, chunk, stock, bakeId))));
        Parallel.For(0, Plan.ChunksNorth / Across,
            row => output.Write($"distance/{row}",
                file => PackedFile.Write(file, packed => WriteDistance(packed, output, chunks, stock, row, bakeId))));
    }

    /// <summary>
    /// The order matters: a builder gets the earlier ones it relies on through its constructor.
    /// Junctions take the road mesher after Lay and before the guards, tunnels take the land
    /// mesher, and StreetLife needs the gates, which are read after the houses are built. The cover
    /// is returned because its fields are written later.
    /// </summary>
    static GroundCover Build(GeneratedWorld world, Chunks chunks, Stock stock)
    {
        var island = world.Island;
        var streets = new Streets(island);
        var cover = new GroundCover(island, streets, world.Placements.Ramps);
        var land = new LandMesher(island, cover);
        land.Shape(chunks);
        new SeaMesher(island.Land).Fill(chunks);
        new StreamMesher(island, chunks).Fill();
        var roads = new RoadMesher(island, streets, cover, chunks);
        roads.Lay();
        new JunctionMesher(island, roads, streets, cover, chunks).Lay();
        roads.LayGuards();
        roads.CloseBarriers();
        new TunnelMesher(island, land, chunks, stock).Bore();
        new HarbourBridge(island, chunks, stock).Build();

        var houses = new HouseBuilder(island, streets, cover, chunks, stock);
        houses.Build();
        new StreetLife(world, streets, stock, houses.Gates).Furnish();
        new CarParks(island, streets, cover, chunks, stock).Lay();
        new Yards(island, stock).Build();
        new Sights(island, streets, chunks, stock).Build();
        new Roadsides(island, streets, stock).Plant();
        new Nature(island, streets, cover, chunks, stock).Plant();
        for (int kind = 0; kind < 3; kind++) stock.Know($"grass {kind}");
        return cover;
    }

    /// <summary>Lists the materials of the world and its cars that the cheapest shaders can draw.</summary>
    static ShaderDowngradeConfig ListForLowestShaders()
    {
        // Only materials in this list are considered, and those that fail IsDowngradable are
        // dropped without a message.
        Material[] all = [MeshParts.Plain(Shader.Lit), MeshParts.Plain(Shader.Walls), CarPaintManager.Unpainted(CarMaterial.Fixed)];
        return new()
        {
            bakeSetName = "Island",
            signatures = [.. all.Where(ShaderDowngradeTwin.IsDowngradable).Select(ShaderDowngradeRuntime.ComputeSignature)],
        };
    }

    /// <summary>The whole map rectangle, north up.</summary>
    static byte[] DrawMap(Island island)
    {
        const int width = 3072; // pixels
        using var map = new Chart(island, Vector2.Zero, new(Plan.Width, Plan.Depth), width).Paint().Bitmap;
        // The encoded image lives in Skia's own memory, so its bytes are copied out before it is
        // disposed.
        using var data = map.Encode(SKEncodedImageFormat.Png, 100);
        return data.ToArray();
    }

    static InstancedPropLibrary LibraryOf(Stock stock)
    {
        var library = new InstancedPropLibrary();
        foreach (var (name, levels) in stock.Kinds) library.prototypes.Add(Kit.Prototype(name, levels));
        return library;
    }

    /// <summary>Chunks are named by the square of the world in which they lie.</summary>
    static string NameOf(Chunk chunk)
    {
        // Counts in whole chunks from the world's zero point: with chunks of 256 m, a corner at
        // (512, 768) gives chunks/2-3. Chunk corners must lie on multiples of the chunk size in
        // the world, or the names would contain fractions.
        var corner = (Plan.Origin + chunk.Corner) / Plan.ChunkSize;
        return $"chunks/{corner.X}-{corner.Y}";
    }

    static void WriteManifest(BakeOutput output, Chunks chunks, uint bakeId)
    {
        var manifest = new ChunkStreamingManifest { bakeSetName = "Island", chunkSize = Plan.ChunkSize, bakeId = bakeId };
        foreach (var chunk in chunks.All)
        {
            var middle = Plan.Origin + chunk.Corner + new Vector2(Plan.ChunkSize / 2);
            // The manifest puts the step's name in front, which output.Write is not given:
            // chunks/2-3 is listed as island/chunks/2-3. Both names come from NameOf, so they
            // change together. The casts cut the middle to whole metres.
            manifest.chunks.Add(new((int)middle.X, (int)middle.Y, $"island/{NameOf(chunk)}"));
        }
        output.Write("manifest", file => PackedFile.Write(file, manifest.Write));
    }

    static void Write(BinaryWriter file, Chunk chunk, Stock stock, uint bakeId)
    {
        // The mesh, the things and the lamps are all given relative to the same chunk corner; if
        // one used another corner, it would be shifted against the rest.
        var ground = ChunkWriter.ToMesh(chunk[Detail.Near], chunk.Corner);
        ChunkData.Write(file, bakeId, ground, [.. stock.Near(chunk).Select(place => place.From(chunk.Corner))],
            [.. stock.Lamps(chunk).Select(lamp => lamp.From(chunk.Corner))], ChunkWriter.ToSolid(ChunkWriter.Solids(chunk)));
    }

    /// <summary>One row of the blocks that are seen from afar.</summary>
    static void WriteDistance(BinaryWriter file, BakeOutput output, Chunks chunks, Stock stock, int row, uint bakeId)
    {
        file.Write(bakeId);
        // The count tells how many blocks follow, so the loop below writes a block even when no
        // chunk lies in it.
        file.Write(Plan.ChunksEast / Across);
        for (int block = 0; block < Plan.ChunksEast / Across; block++)
        {
            var corner = new Vector2(block, row) * Across * Plan.ChunkSize;
            // Whole division groups the chunks: with 2 across, those with East 4 and 5 fall into
            // block 2.
            var inside = chunks.All.Where(chunk => chunk.East / Across == block && chunk.North / Across == row).ToArray();
            var far = new MeshBuilder();
            foreach (var chunk in inside) far.Append(chunk[Detail.Far]);
            var things = inside.SelectMany(stock.Far).Select(place => place.From(corner)).ToArray();
            var distant = new DistantBlock(ToWorld(corner), ChunkWriter.ToMesh(far, corner), things, [.. inside.Select(chunk => ToWorld(chunk.Corner))]);
            distant.Write(file);
            // The middle meshes go to an output of their own, written while the row's file is
            // still open. They follow the order of the chunk corners in the distant block, since
            // both come from the same array, but each is relative to its own chunk's corner and
            // not to the block's.
            output.Write(distant.Middle, middle => PackedFile.Write(middle, packed =>
                DistantBlock.WriteMiddle(packed, bakeId, [.. inside.Select(chunk => ChunkWriter.ToMesh(chunk[Detail.Middle], chunk.Corner))])));
        }
    }

    /// <summary>
    /// The plan's second axis becomes the world's Z, and the height is 0.
    /// </summary>
    static Vector3 ToWorld(Vector2 plan) => new(plan.X + Plan.Origin.X, 0, plan.Y + Plan.Origin.Y);
}
