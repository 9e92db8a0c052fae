using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Game.World;

namespace Kestrava.Baker.World;

/// <summary>Makes the island and writes everything that the game wants to know of it.</summary>
public static class IslandBake
{
    public static readonly BakeStep Step = new("island", Make, "src/Baker/World", "src/Baker/Shapes",
        "src/Game/World/ChunkData.cs", "src/Game/World/ChunkStreamingManifest.cs", "src/Game/Navigation/NavNetwork.cs", "src/Game/Navigation/NavRecords.cs");

    static void Make(BakeOutput output)
    {
        var world = GeneratedWorld.Make();
        var chunks = BuildMeshes(world.Island);
        uint bakeId = world.Fingerprint;
        output.Write("network", file => PackedFile.Write(file, world.Network.Write));
        WriteManifest(output, chunks, bakeId);
        Parallel.ForEach(chunks.All, chunk => output.Write(NameOf(chunk), file => PackedFile.Write(file, packed => Write(packed, chunk, bakeId))));
    }

    static Chunks BuildMeshes(Island island)
    {
        var chunks = new Chunks();
        var streets = new Streets(island);
        var cover = new GroundCover(island, streets);
        var land = new LandMesher(island, cover);
        land.Shape(chunks);
        new SeaMesher(island.Land).Fill(chunks);
        new RoadMesher(island, streets, cover, chunks).Lay();
        new JunctionMesher(island, streets, cover, chunks).Lay();
        new TunnelMesher(island, land, chunks).Bore();
        new HarbourBridge(island, chunks).Build();
        return chunks;
    }

    /// <summary>Named by the square of the world in which it lies.</summary>
    static string NameOf(Chunk chunk)
    {
        var corner = (Plan.Origin + chunk.Corner) / Plan.ChunkSize;
        return $"chunks/{corner.X}-{corner.Y}";
    }

    static void WriteManifest(BakeOutput output, Chunks chunks, uint bakeId)
    {
        var manifest = new ChunkStreamingManifest { bakeSetName = "Island", chunkSize = Plan.ChunkSize, bakeId = bakeId };
        foreach (var chunk in chunks.All)
        {
            var middle = Plan.Origin + chunk.Corner + new Vector2(Plan.ChunkSize / 2);
            manifest.chunks.Add(new((int)middle.X, (int)middle.Y, $"island/{NameOf(chunk)}"));
        }
        output.Write("manifest", file => PackedFile.Write(file, manifest.Write));
    }

    static void Write(BinaryWriter file, Chunk chunk, uint bakeId)
    {
        var ground = ChunkWriter.ToMesh(chunk[Detail.Near], chunk.Corner);
        var barriers = ChunkWriter.ToMesh(chunk.Barriers, chunk.Corner);
        ChunkData.Write(file, bakeId, ground, [], [], ChunkWriter.Solids(ground, barriers));
    }
}
