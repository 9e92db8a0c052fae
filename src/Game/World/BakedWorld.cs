using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World.Scenery;
using Kestrava.Game.World.Viewing;

namespace Kestrava.Game.World;

/// <summary>Loads the island's baked files. Files from different bakes cannot be mixed.</summary>
public static class BakedWorld
{
    const string Folder = "island", ChunkPrefix = Folder + "/chunks/", MiddlePrefix = Folder + "/" + DistantBlock.MiddleFolder;

    static BakedWorld() => ShaderDowngradeRuntime.OnLevelChanged += static _ => Things.FitMaterials(); // the materials outlive every loaded world

    /// <summary>Makes chunks and their medium-distance meshes loadable by address.</summary>
    public static void RegisterContent() => Assets.RegisterFinder(static address =>
        address.StartsWith(ChunkPrefix, StringComparison.Ordinal) ? () => Worker.Run(() => ReadChunk(address) as object)
        : address.StartsWith(MiddlePrefix, StringComparison.Ordinal) ? () => Worker.Run(() => ReadMiddle(address) as object) : null);

    public static AssetHandle<Mesh[]> LoadMiddle(DistantBlock block) => Assets.Load<Mesh[]>($"{Folder}/{block.Middle}");

    /// <summary>Reads the data that every scene of this world shares, on worker threads and only once, and publishes it to the game.</summary>
    public static async Task Load()
    {
        if (RuntimeReferences is null || loadedFrom != Storage.BakedFolder) await Worker.Run(ReadAll);
        References.SetWorldBakeRuntimeReferences(RuntimeReferences);
    }

    static void ReadAll()
    {
        var manifest = Read("manifest", ChunkStreamingManifest.Read);
        (Things, Fields) = (Read("things", InstancedPropLibrary.ReadToDraw), Read("fields", FieldMap.Read));
        (Views, OpenSea) = (Read("views", WorldView.ReadAll), Read("sea", Mesh.ReadToDraw));
        Distance = [.. Directory.GetFiles(Path.Combine(Storage.BakedFolder, Folder, "distance")).AsParallel()
            .SelectMany(row => PackedFile.Read(row, file => DistantBlock.ReadRow(file, manifest.bakeId)))];
        RuntimeReferences = new()
        {
            bakeSetName = manifest.bakeSetName, chunkStreamingManifest = manifest, navNetwork = Read("network", NavNetwork.Read),
            shaderDowngradeConfig = Read("shaders", ShaderDowngradeConfig.Read), hasWaterLevel = true,
        };
        loadedFrom = Storage.BakedFolder;
    }

    static string? loadedFrom;

    public static WorldBakeRuntimeReferences? RuntimeReferences { get; private set; }
    public static InstancedPropLibrary Things { get; private set; } = new();

    public static FieldMap Fields { get; private set; } = FieldMap.None;

    /// <summary>Loaded on first use, possibly on a worker thread.</summary>
    public static WorldPlacements Placements => placements ??= Read("placements", WorldPlacements.Read);
    static WorldPlacements? placements;

    /// <summary>Scenic viewpoints, and moments along the courses.</summary>
    public static WorldView[] Views { get; private set; } = [];

    /// <summary>The water around the island, in world coordinates.</summary>
    public static Mesh OpenSea { get; private set; } = new();

    /// <summary>Low-detail meshes of the whole island.</summary>
    public static DistantBlock[] Distance { get; private set; } = [];

    static T Read<T>(string file, Func<BinaryReader, T> read) => PackedFile.Read(Path.Combine(Storage.BakedFolder, Folder, file), read);

    static uint BakeId => References.ChunkStreamingManifest?.bakeId ?? 0;

    static Mesh[] ReadMiddle(string address) =>
        PackedFile.Read(Path.Combine(Storage.BakedFolder, address), static file => DistantBlock.ReadMiddle(file, BakeId));

    static ChunkData ReadChunk(string address)
    {
        try
        {
            var chunk = PackedFile.Read(Path.Combine(Storage.BakedFolder, address), static file => ChunkData.Read(file, BakeId));
            chunk.Things.AsSpan().Sort(static (one, other) => one.Kind.CompareTo(other.Kind)); // grouped by kind, because each kind is drawn as one batch
            return chunk;
        }
        catch (Exception fault) // a damaged file can cause any exception
        {
            return ChunkData.Unreadable(fault.Message);
        }
    }
}
