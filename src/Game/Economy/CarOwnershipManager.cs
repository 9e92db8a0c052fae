using Kestrava.Engine;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Realtime;

namespace Kestrava.Game.Economy;

/// <summary>
/// Turns a car model into a car that the player owns: a save of its own, and a place in the player's list. An empty key means that no car was created.
/// </summary>
public static class CarOwnershipManager
{
    public static bool IsCarModelOwned(string? modelCarId) => FindOwnedKey(modelCarId).Length > 0;

    /// <summary>If the player owns several cars of this model, the selected one is preferred.</summary>
    public static string FindOwnedKey(string? modelCarId)
    {
        if (string.IsNullOrEmpty(modelCarId) || UserDetails.Instance is not { OwnedCarKeys: { } keys } user) return "";
        string start = modelCarId + CarJsonHandler.OwnedCarKeySeparator;
        return keys.Where(key => key.StartsWith(start, StringComparison.Ordinal)).MaxBy(key => key == user.SelectedOwnedCarKey) ?? "";
    }

    // ---- in one go

    /// <summary>Of the previewed looks, only the number plate is kept.</summary>
    public static string AcquireCar(CarScriptableData? car, VisualData? preview = null) => AcquireCarInternal(car, preview, false);

    public static string AcquireCarWithAppearance(CarScriptableData? car, VisualData visual) => AcquireCarInternal(car, visual, true);

    public static string AcquireCarInternal(CarScriptableData? car, VisualData? preview, bool acquirePreviewAppearance)
    {
        if (!Exists(car)) return "";
        var values = car.ToCarValuesData();
        if (preview is not null && acquirePreviewAppearance) PutOn(values, preview);
        else if (preview?.licensePlateVinyls is { Length: > 0 } written)
            (values.visual!.licensePlateTemplateId, values.visual.licensePlateVinyls) = (preview.licensePlateTemplateId, VinylDecalData.CloneArray(written));
        else PutOnDefaultPlate(values.visual!);
        string key = WriteMintedDocument(car, values, null);
        if (key.Length > 0) CompleteOwnedCarAcquisition(key, car);
        return key;
    }

    // ---- in two steps, for callers that have something to do in between

    /// <summary>The player owns the car from here on, but it is neither selected nor counted in the inventory yet.</summary>
    public static string TryMintOwnedCarDocument(
        CarScriptableData? car, VisualData? visual, bool applyVisual, UpgradesData? upgrades, bool applySuspension, SuspensionSettings suspension)
    {
        if (!Exists(car)) return "";
        var values = car.ToCarValuesData();
        if (applyVisual) PutOn(values, CloneVisual(visual));
        else PutOnDefaultPlate(values.visual!);
        if (applySuspension) values.suspensionSettings = suspension;
        if (upgrades?.HasEquippedUpgrade() != true) return WriteMintedDocument(car, values, null);
        upgrades = upgrades.Clone();
        return WriteMintedDocument(car, References.UpgradeDatabase?.ApplyUpgradesToCar(values, upgrades, car) ?? values, upgrades);
    }

    public static void CompleteOwnedCarAcquisition(string ownedCarKey, CarScriptableData car)
    {
        InventoryService.Add(car.store, 1);
        StatisticsTracker.OnCarAcquired(save: false);
        CarJsonHandler.RegisterOwnedCarKey(ownedCarKey, setSelected: true);
        Log.Info($"Successfully acquired car {ownedCarKey}.");
    }

    public static void AbandonMintedOwnedCarDocument(string ownedCarKey)
    {
        CarJsonHandler.DeleteCarFile(ownedCarKey);
        CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(ownedCarKey);
    }

    // ---- pieces

    public static string WriteMintedDocument(CarScriptableData car, CarValuesData values, UpgradesData? upgrades)
    {
        if (CarDriveReady.Evaluate(values) is var fail and not CarDriveReadyFail.None)
        {
            GameLog.Error($"Cannot acquire '{car.carId}': acquisition data is not drive-ready ({fail}).");
            return "";
        }
        string key = CarJsonHandler.BuildOwnedCarKey(car.carId, CarJsonHandler.CreateInstanceId());
        if (values.visual is { licensePlateVinyls: { } plate } visual) visual.licensePlateVinyls = Array.ConvertAll(plate, letters => Registered(letters, key));
        bool isWritten = CarJsonHandler.TryPatchDocument(key, document =>
        {
            document.carValues = values;
            if (upgrades is not null) document.upgrades = upgrades;
        }, createIfMissing: true);
        if (!isWritten) return "";
        CarJsonHandler.RegisterOwnedCarKey(key, setSelected: false);
        return key;
    }

    public static VisualData CloneVisual(VisualData? source) =>
        source is null ? new() : LocalSaveJsonSerializer.Deserialize<VisualData>(LocalSaveJsonSerializer.Serialize(source)) ?? new();

    /// <summary>All showroom cars have the same plate number; a bought car gets one of its own.</summary>
    static VinylDecalData? Registered(VinylDecalData? letters, string key)
    {
        if (letters?.text != CarValuesManager.DefaultLicensePlateText) return letters;
        var own = letters.Clone();
        own.text = PlateNumberOf(key);
        return own;
    }

    /// <summary>Like "KV-57X4".</summary>
    static string PlateNumberOf(string key)
    {
        const string signs = "ABCDEHKLMNPRSTUVWXYZ"; // none that looks like a digit
        uint left = StableHash.Of(key);
        return $"{Take(signs)}{Take(signs)}-{Take("0123456789")}{Take("0123456789")}{Take(signs)}{Take("0123456789")}";

        char Take(string from)
        {
            char sign = from[(int)(left % from.Length)];
            left /= (uint)from.Length;
            return sign;
        }
    }

    static bool Exists([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] CarScriptableData? car)
    {
        if (car is null) Log.Error("Cannot acquire a null car.");
        return car is not null;
    }

    static void PutOn(CarValuesData values, VisualData visual)
    {
        if (visual.licensePlateVinyls is not { Length: > 0 }) PutOnDefaultPlate(visual); // every car needs a number plate
        values.visual = visual;
        values.wheelRadius = CarDriveReady.GetDriveReadyRadiusOrDefault(visual.rearWheel, values.wheelRadius);
    }

    static void PutOnDefaultPlate(VisualData visual)
    {
        visual.licensePlateTemplateId = CarValuesManager.ResolvePreviewLicensePlateTemplateId();
        visual.licensePlateVinyls = CarValuesManager.NewPlateText(visual.licensePlateTemplateId);
    }
}
