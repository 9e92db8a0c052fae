using System.Diagnostics.CodeAnalysis;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Saves;

/// <summary>
/// One save for each car that the player owns, named by its owned-car key: the model, "~" and twelve hexadecimal digits. A car that could
/// not be driven is never written.
/// </summary>
public static partial class CarJsonHandler
{
    public const char OwnedCarKeySeparator = '~';
    public const int InstanceIdLength = 12;

    // ---- keys

    public static string CreateInstanceId() => Guid.NewGuid().ToString("N")[..InstanceIdLength];
    public static string BuildOwnedCarKey(string modelCarId, string instanceId) => $"{modelCarId}{OwnedCarKeySeparator}{instanceId}";
    public static bool IsHexString(string? text) => !string.IsNullOrEmpty(text) && text.All(char.IsAsciiHexDigit);

    public static bool TryParseOwnedCarKey(string? ownedCarKey, out string modelCarId, out string instanceId)
    {
        modelCarId = instanceId = "";
        int separator = ownedCarKey?.LastIndexOf(OwnedCarKeySeparator) ?? -1;
        if (separator < 1 || ownedCarKey![(separator + 1)..] is not { Length: InstanceIdLength } instance || !IsHexString(instance)) return false;
        (modelCarId, instanceId) = (ownedCarKey[..separator], instance);
        return true;
    }

    /// <summary>Keys also come from other players and the server. Those that could name a file in another folder, on any system, are rejected.</summary>
    static bool IsUsable(string? ownedCarKey) =>
        !string.IsNullOrEmpty(ownedCarKey) && !ownedCarKey.Any(static character => char.IsControl(character) || "/\\:*?\"<>|".Contains(character));

    /// <summary>Authenticated together with the save, so that it can only be opened under its own key.</summary>
    public static string GetAad(string ownedCarKey) => $"car:{ownedCarKey}";

    // ---- files

    public static string GetSaveFolder() => PersistentDataPathHelper.GetSaveFilePath("CarConfigs");
    public static string GetFilePath(string ownedCarKey) => Path.Combine(GetSaveFolder(), $"{ownedCarKey}.json");
    public static bool CarSaveFileExists(string? ownedCarKey) => IsUsable(ownedCarKey) && SealedFile.Exists(GetFilePath(ownedCarKey!));
    public static bool HasSelectedCar() => CarSaveFileExists(UserDetails.Instance?.SelectedOwnedCarKey);

    public static IEnumerable<string> GetAllCarFiles() => Directory.Exists(GetSaveFolder()) ? Directory.GetFiles(GetSaveFolder(), "*.json") : [];

    public static void DeleteCarFile(string ownedCarKey)
    {
        if (!IsUsable(ownedCarKey)) return;
        string path = GetFilePath(ownedCarKey);
        try
        {
            if (SealedFile.Exists(path)) SealedFile.Delete(path);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Error($"Failed to delete car file {path}: {fault.Message}");
        }
    }

    // ---- documents as text

    const int Edition = 1;

    /// <summary>Leaves out the values of the engine type that the car does not have.</summary>
    public static string SerializeWrapper(CarSaveFileData document)
    {
        document.edition = Edition;
        var json = JsonSerializer.SerializeToNode(document, LocalSaveJsonSerializer.Options)!;
        if (json["carValues"] is JsonObject values)
        {
            if (document.carValues.vehicleType == VehicleType.ICE) values.Remove("evSystem");
            if (document.carValues.vehicleType == VehicleType.EV) values.Remove("iceSystem");
        }
        return json.ToJsonString(LocalSaveJsonSerializer.Options);
    }

    public static CarSaveFileData? DeserializeWrapper(string json)
    {
        var document = LocalSaveJsonSerializer.Deserialize<CarSaveFileData>(json);
        if (document is null) return null;
        document.carValues ??= new();
        document.carValues.upgrades = null; // the save keeps them beside the values
        document.upgrades = document.upgrades?.Clone() ?? new();
        PutPartsRight(document);
        return document;
    }

    static void PutPartsRight(CarSaveFileData document)
    {
        if (References.UpgradeDatabase is not { } parts || FindModel(document.ownedCarKey ?? "") is not { } model) return;
        if (document.edition < Edition) parts.TakeOutMisfittedParts(document.upgrades, document.carValues, model);
        parts.ReadFittedParts(document.upgrades, document.carValues, model);
    }

    // ---- loading

    public static CarValuesData? LoadCarValues(string filePath) => LoadAll(filePath)?.carValues;
    public static UpgradesData? LoadUpgrades(string filePath) => LoadAll(filePath)?.upgrades;

    /// <summary>Null if there is no usable save. A file that cannot be opened, or belongs to no car of the player, is moved aside.</summary>
    public static CarSaveFileData? LoadAll(string filePath)
    {
        string key = Path.GetFileNameWithoutExtension(filePath);
        try
        {
            if (key.Length == 0 || !SealedFile.Exists(filePath)) return null;
            if (!IsOwnedByCurrentUser(key))
            {
                LocalSaveMaintenance.TryDeleteFile(filePath);
                return null;
            }
            if (!SealedFile.TryRead(filePath, GetAad(key), out string? json) || DeserializeWrapper(json!) is not { } document) return null;
            if (document.ownedCarKey == key) return document;
            LocalSaveMaintenance.TryDeleteFile(filePath);
        }
        catch (Exception fault) when (fault is JsonException or IOException or UnauthorizedAccessException)
        {
            GameLog.Fault(fault, $"Failed to load car save file: {fault}");
            if (fault is JsonException) LocalSaveMaintenance.TryDeleteFile(filePath); // otherwise it would stay broken, and the car could never be driven again
        }
        return null;
    }

    // ---- writing

    /// <summary>Reads a save, changes it and writes it. Returns false and leaves the file as it was if the car could not be driven afterwards.</summary>
    public static bool TryPatchDocument(string ownedCarKey, Action<CarSaveFileData> mutate, bool createIfMissing)
    {
        if (!IsUsable(ownedCarKey)) return false;
        string path = GetFilePath(ownedCarKey);
        var document = LoadAll(path);
        if (document is null && (!createIfMissing || File.Exists(path))) return false;
        document ??= new();
        document.ownedCarKey = ownedCarKey;
        mutate(document);
        if (document.carValues is null) return false;
        if (CarDriveReady.Evaluate(document.carValues) is var fail and not CarDriveReadyFail.None)
        {
            GameLog.Error($"[CarJsonHandler] TryPatchDocument refused {fail} for {ownedCarKey}");
            return false;
        }
        if (WriteWrapper(ownedCarKey, path, document)) return true;
        GameLog.Warn($"[CarJsonHandler] TryPatchDocument write failed for {ownedCarKey}");
        return false;
    }

    /// <summary>Raised for each car that was saved, with its key.</summary>
    public static event Action<string>? CarWritten;

    public static bool WriteWrapper(string ownedCarKey, string filePath, CarSaveFileData document)
    {
        string json = SerializeWrapper(document);
        if (!SealedFile.Write(filePath, LocalSaveCrypto.EncryptUtf8Json(json, GetAad(ownedCarKey))))
        {
            InfoToast.Because(LocalSaveFileUtil.NoRoom);
            return false;
        }
        LocalSaveJsonCache.SetJson(filePath, json);
        CarWritten?.Invoke(ownedCarKey);
        return true;
    }

    public static bool TryReplaceCarValuesFromServer(string ownedCarKey, CarValuesData carValues)
    {
        return HasModel(ownedCarKey) && TryPatchDocument(ownedCarKey, document =>
        {
            document.upgrades.AddPurchasesOf(carValues.upgrades);
            document.carValues = carValues;
            carValues.upgrades = null;
        }, createIfMissing: true);
    }

    /// <summary>Merges what another device of this player has changed on the car into its save. Returns what kind of change it was.</summary>
    public static CarNews Follow(string ownedCarKey, CarValuesData other)
    {
        var news = LoadAll(GetFilePath(ownedCarKey))?.Follow(other) ?? CarNews.None;
        return news != CarNews.None && TryPatchDocument(ownedCarKey, document => document.Follow(other), createIfMissing: false) ? news : CarNews.None;
    }

    /// <summary>A car cannot be driven if this version of the game does not know its model.</summary>
    static bool HasModel(string ownedCarKey) => CarRegistryHolder.Registry is null || FindModel(ownedCarKey) is not null;

    public static CarScriptableData? FindModel(string ownedCarKey) =>
        TryParseOwnedCarKey(ownedCarKey, out string modelId, out _) && CarRegistryHolder.TryGetCarById(modelId, out var model) ? model : null;

    // ---- a car on its way to another player

    public static bool TryReadRawCarSaveJson(string ownedCarKey, out string? json)
    {
        json = null;
        if (!CarSaveFileExists(ownedCarKey)) return false;
        try
        {
            return SealedFile.TryRead(GetFilePath(ownedCarKey), GetAad(ownedCarKey), out json);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Error($"Failed to read car save file {GetFilePath(ownedCarKey)}: {fault.Message}");
            return false;
        }
    }

    /// <summary>Reads the save of a car that another player has sent.</summary>
    public static bool TryReadValues(string json, [NotNullWhen(true)] out CarValuesData? values)
    {
        values = null;
        try
        {
            values = DeserializeWrapper(json)?.carValues;
        }
        catch (JsonException fault)
        {
            GameLog.Warn($"A car's document cannot be read: {fault.Message}");
        }
        return values is not null && CarDriveReady.IsReady(values);
    }

    /// <summary>Key and text come from the seller. Before the car is registered, the caller must make sure that the key is not taken yet.</summary>
    public static bool TryWriteRawCarSaveJson(string ownedCarKey, string json)
    {
        if (!IsUsable(ownedCarKey) || !HasModel(ownedCarKey) || string.IsNullOrEmpty(json)) return false;
        try
        {
            if (DeserializeWrapper(json) is not { } document || document.ownedCarKey != ownedCarKey) return false;
            if (CarDriveReady.Evaluate(document.carValues) is var fail and not CarDriveReadyFail.None)
            {
                GameLog.Error($"TryWriteRawCarSaveJson refused {fail} for {ownedCarKey}");
                return false;
            }
            var values = document.carValues; // a time of the seller's that lies years ahead would override every choice of the buyer
            values.looksChosen = values.buildChosen = values.conditionChanged = APIManager.NetworkUtcNow.Ticks;
            return WriteWrapper(ownedCarKey, GetFilePath(ownedCarKey), document);
        }
        catch (JsonException fault)
        {
            GameLog.Error($"Failed to write car save file for '{ownedCarKey}': {fault.Message}");
            return false;
        }
    }
}
