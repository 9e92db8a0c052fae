using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Garage;

/// <summary>Turns a car model into a car that the player owns.</summary>
public static class CarOwnershipManager
{
    public static bool IsCarModelOwned(string? modelCarId)
    {
        if (string.IsNullOrEmpty(modelCarId) || UserDetails.Instance is not { } details) return false;
        string start = modelCarId + CarJsonHandler.OwnedCarKeySeparator;
        return details.OwnedCarKeys.Any(key => key.StartsWith(start, StringComparison.Ordinal));
    }

    /// <summary>
    /// Writes the save of a new car and lists it as the player's. Returns its key, or an empty text when nothing was written.
    /// </summary>
    public static string WriteMintedDocument(CarScriptableData car, CarValuesData values, UpgradesData? upgrades)
    {
        if (CarDriveReady.Evaluate(values) is var fail and not CarDriveReadyFail.None)
        {
            GameLog.Error($"Cannot acquire '{car.carId}': acquisition data is not drive-ready ({fail}).");
            return "";
        }
        string key = CarJsonHandler.BuildOwnedCarKey(car.carId, CarJsonHandler.CreateInstanceId());
        bool isWritten = CarJsonHandler.TryPatchDocument(key, document =>
        {
            document.carValues = values;
            if (upgrades is not null) document.upgrades = upgrades;
        }, createIfMissing: true);
        if (!isWritten) return "";
        CarJsonHandler.RegisterOwnedCarKey(key, setSelected: false);
        return key;
    }
}
