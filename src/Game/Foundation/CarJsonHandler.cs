using System.Text.Json;
using Kestrava.Engine.Content;
using Kestrava.Game.CarValues;
using Kestrava.Game.Liveries;

namespace Kestrava.Game.Foundation;

/// <summary>The save file of one owned car.</summary>
public sealed class CarSaveFileData
{
    public string ownedCarKey = "";
    public CarValuesData carValues = new();
    public UpgradesData upgrades = new();
    public List<VinylHashEntry> vinylHashes = [];
}

/// <summary>The hash of the baked picture of one layer of decals.</summary>
public sealed class VinylHashEntry
{
    public string vinylType = "";
    public string hash = "";
}

/// <summary>Reads and writes the save files of cars.</summary>
public static class CarJsonHandler
{
    static readonly JsonSerializerOptions json = new() { IncludeFields = true };

    public static string GetSaveFolder() => Path.Combine(Storage.DataFolder, "CarConfigs");
    public static string GetFilePath(string ownedCarKey) => Path.Combine(GetSaveFolder(), ownedCarKey + ".json");

    public static CarSaveFileData? LoadAll(string filePath) =>
        File.Exists(filePath) ? JsonSerializer.Deserialize<CarSaveFileData>(File.ReadAllBytes(filePath), json) : null;

    public static UpgradesData? LoadUpgrades(string filePath) => LoadAll(filePath)?.upgrades;

    /// <summary>Reads, changes and writes a file. It stays as it was when the car could not be driven afterwards.</summary>
    public static bool TryPatchDocument(string ownedCarKey, Action<CarSaveFileData> mutate, bool createIfMissing)
    {
        string path = GetFilePath(ownedCarKey);
        var file = LoadAll(path) ?? (createIfMissing ? new() : null);
        if (file is null) return false;
        file.ownedCarKey = ownedCarKey;
        mutate(file);
        if (!file.carValues.IsDriveReady()) return false;
        Storage.WriteAtomically(path, JsonSerializer.SerializeToUtf8Bytes(file, json));
        return true;
    }

    /// <summary>Replaces the hash of a layer; an empty one removes it.</summary>
    public static void ApplyVinylHash(CarSaveFileData file, VinylType vinylType, string hash)
    {
        string layer = vinylType.ToString();
        file.vinylHashes.RemoveAll(entry => entry.vinylType == layer);
        if (hash.Length > 0) file.vinylHashes.Add(new() { vinylType = layer, hash = hash });
    }
}
