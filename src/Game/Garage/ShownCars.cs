/*
 * Turns car data into ShownCar in two ways. ToCard copies figures already present in a garage row,
 * while Measure calculates them from the car's values.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Garage;

/// <summary>Puts the real figures of cars into the form that screens show.</summary>
public static class ShownCars
{
    /// <summary>Front, rear and all wheels by number.</summary>
    public static string DriveName(int driveType) => driveType switch { 0 => "FWD", 1 => "RWD", 2 => "AWD", _ => "" };

    /// <summary>Only what a card in a list shows. The other figures take longer to calculate, see <c>Measure</c>.</summary>
    public static ShownCar ToCard(GarageCarUIData row, CarScriptableData? model) => new(row.CarId, row.CarName, (StoreTier)row.UpgradedTier, row.Score,
        DriveName(row.DriveType), row.TopSpeed, 0, row.HP, 0, 0, 0, model?.store?.price ?? 0, model?.store?.requiredLevel ?? 0)
    {
        Owned = row.OwnedCarKey, Dress = DressOf(row),
    };

    /// <summary>
    /// Null unless the row has an owned key and its values contain looks.
    /// </summary>
    public static CarDress? DressOf(GarageCarUIData row) =>
        row.OwnedCarKey.Length > 0 && row.CarValues.visual is { } looks ? CarDress.Of(looks, row.CarId) : null;

    /// <summary>
    /// Calculates the stats itself. Callers that already have them should use the other overload
    /// and save that work.
    /// </summary>
    public static ShownCar Measure(CarValuesData values, CarScriptableData? model) =>
        Measure(values, model, CarCalculationUtility.CalculateAllStats(values, returnTorqueCurve: false));

    /// <summary>
    /// Without a model the id and name are empty and the price and level are 0, but the figures are
    /// still measured. Owned and Dress are not set here, unlike in ToCard.
    /// </summary>
    public static ShownCar Measure(CarValuesData values, CarScriptableData? model, in CarCalculationUtility.CarCalculatedStats stats)
    {
        // Needed first, because the upgraded tier is worked out from it.
        int score = GarageCarDataUtility.CalculateScore(values);
        return new(model?.carId ?? "", model?.carName ?? "", (StoreTier)GarageCarDataUtility.CalculateUpgradedTier(model, score), score,
            DriveName(values.driveTrain), Maths.RoundToInt(stats.topSpeed), stats.acceleration, Maths.RoundToInt(stats.hp),
            Maths.RoundToInt(stats.handling), Maths.RoundToInt(stats.braking), Maths.RoundToInt(stats.weight), model?.store?.price ?? 0,
            model?.store?.requiredLevel ?? 0)
        {
            Logo = model?.carLogo,
        };
    }
}
