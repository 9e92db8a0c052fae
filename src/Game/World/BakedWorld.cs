using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation;

namespace Kestrava.Game.World;

/// <summary>Finds the island's files. What they hold fits together only when one bake made all of them.</summary>
public static class BakedWorld
{
    const string Folder = "island", ChunkPrefix = Folder + "/chunks/";

    /// <summary>Chunks then load by their address.</summary>
    public static void RegisterContent() => Assets.RegisterFinder(address =>
        address.StartsWith(ChunkPrefix, StringComparison.Ordinal) ? () => Task.Run(() => ReadChunk(address) as object) : null);

    /// <summary>Reads on a worker thread what every scene in this world needs, and tells the game of it.</summary>
    public static async Task Load()
    {
        var references = await Task.Run(() =>
        {
            var manifest = ChunkStreamingManifest.Read(Open("manifest"));
            return new WorldBakeRuntimeReferences
            {
                bakeSetName = manifest.bakeSetName, chunkStreamingManifest = manifest, navNetwork = NavNetwork.Read(Open("network")), hasWaterLevel = true,
            };
        });
        References.SetWorldBakeRuntimeReferences(references);
    }

    static BinaryReader Open(string file) => PackedFile.Open(Path.Combine(Storage.BakedFolder, Folder, file));

    static ChunkData ReadChunk(string address)
    {
        try
        {
            using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, address));
            return ChunkData.Read(file, References.ChunkStreamingManifest?.bakeId ?? 0);
        }
        catch (Exception fault) when (fault is IOException or InvalidDataException)
        {
            return ChunkData.Unreadable(fault.Message);
        }
    }
}
