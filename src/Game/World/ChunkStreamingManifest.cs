namespace Kestrava.Game.World;

/// <summary>Lists the chunks of the baked world and their addresses.</summary>
public sealed class ChunkStreamingManifest
{
    /// <summary>The coordinates are those of any point inside the chunk, in whole metres.</summary>
    public record struct ChunkEntry(int chunkX, int chunkZ, string address);

    public string bakeSetName = "Default";
    public float chunkSize = 250; // metres; also the cell of the floating origin
    public List<ChunkEntry> chunks = [];

    /// <summary>Identifies the bake; files from different bakes cannot be mixed.</summary>
    public uint bakeId;

    public void Write(BinaryWriter file)
    {
        file.Write(bakeId);
        file.Write(bakeSetName);
        file.Write(chunkSize);
        file.Write(chunks.Count);
        foreach (var chunk in chunks)
        {
            file.Write(chunk.chunkX);
            file.Write(chunk.chunkZ);
            file.Write(chunk.address);
        }
    }

    public static ChunkStreamingManifest Read(BinaryReader file)
    {
        var manifest = new ChunkStreamingManifest { bakeId = file.ReadUInt32(), bakeSetName = file.ReadString(),
            chunkSize = file.ReadSingle() };
        for (int left = file.ReadInt32(); left > 0; left--) manifest.chunks.Add(new(file.ReadInt32(), file.ReadInt32(), file.ReadString()));
        return manifest;
    }
}
