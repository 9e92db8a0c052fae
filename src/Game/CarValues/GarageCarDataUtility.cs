/*
 * Rates cars for the garage and builds its lists of cars. CalculateScore brings engine, chassis
 * and drivetrain to a scale from 0 to 1 and weighs them into one number. The tier methods compare
 * that number with the score of the same model in stock condition, which is computed once and
 * cached. The list methods turn catalogue models or the player's save files into GarageCarUIData,
 * whose constructor calls back into the score and tier methods here.
 */
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.CarValues;

/// <summary>The garage's single number for a car, 0 to 1000, and the tier that rises with it.</summary>
public static class GarageCarDataUtility
{
    const float ScoreImprovementPerDisplayTier = 0.1f; // of the stock score
    const int HighestTier = 6; // S

    /// <summary>
    /// Entries are not refreshed here, so a model's values must not change once it has been scored.
    /// </summary>
    static readonly Dictionary<CarScriptableData, int> StockScoreCache = [];

    public static int CalculateScore(CarValuesData? data)
    {
        if (data is null) return 0;
        float engine, drivetrain;
        // These are part numbers, where 0 is the lowest: part 3 of 5 gives 0.6, while an upgrade
        // factor of 3 would give (3 - 1) / 4 = 0.5.
        float differential = NormalizeUpgrade(data.differential, 5), driveTrain = NormalizeUpgrade(data.driveTrain, 5);
        if (data.vehicleType == VehicleType.EV)
        {
            // A missing record is scored with the defaults of EVSystemData: 0.167 for power, 0.286
            // for torque, 0.769 for efficiency and 0.25 for the battery, on average 0.368.
            var motor = data.evSystem ?? new();
            engine = Average(NormalizeEVValue(motor.motorPower, 200, 800), NormalizeEVValue(motor.motorTorque, 300, 1000),
                NormalizeEVValue(motor.motorEfficiency, 0.85f, 0.98f), NormalizeEVValue(motor.batteryCapacity, 50, 150));
            // Regenerative braking takes the place of the clutch. It is used as it is, so it has
            // to be a share from 0 to 1 already.
            drivetrain = Average(differential, driveTrain, motor.regenBrakingStrength);
        }
        else
        {
            var parts = data.iceSystem ?? new();
            // Stock factors of 1 count as 0, so an engine without upgrades adds nothing, whatever
            // its torque.
            engine = Average(NormalizeUpgrade(parts.intake, 5f), NormalizeUpgrade(parts.turbo, 5f), NormalizeUpgrade(parts.ecu, 5f),
                NormalizeUpgrade(parts.fuelSystem, 5f), NormalizeUpgrade(parts.exhaust, 5f), NormalizeUpgrade(parts.coolingSystem, 5f));
            drivetrain = Average(NormalizeUpgrade(data.clutch, 5f), differential, driveTrain);
        }
        // Turned round so that less weight scores more: 800 or below gives 1, 1400 gives 0.5, and
        // 2000 or above gives 0.
        float lightness = 1 - NormalizeEVValue(data.weight, 800, 2000);
        float chassis = Average(NormalizeUpgrade(data.brakes, 5f), NormalizeUpgrade(data.tires, 5f), lightness);
        // The shares add up to 1, which makes 1000 the top. Engine 0.5, chassis 0.4 and drivetrain
        // 0.2 give 0.175 + 0.14 + 0.06 = 0.375, a score of 375.
        return Maths.RoundToInt(1000 * (0.35f * engine + 0.35f * chassis + 0.3f * drivetrain));
    }

    // ---- tiers, from 0 (F) to 6 (S)

    public static int GetInitialTier(CarScriptableData? model) => (int)(model?.store?.tier ?? 0);

    public static int CalculateUpgradedTier(CarScriptableData? model, CarValuesData? currentValues) =>
        currentValues is null ? GetInitialTier(model) : CalculateUpgradedTier(model, CalculateScore(currentValues));

    /// <summary>
    /// For callers that already have the score, such as GarageCarUIData, so it is not worked out
    /// twice.
    /// </summary>
    public static int CalculateUpgradedTier(CarScriptableData? model, int currentScore) =>
        CalculateUpgradedTier(GetInitialTier(model), GetStockScore(model), currentScore);

    /// <summary>One tier higher for each 10 % by which the score exceeds that of the stock car.</summary>
    public static int CalculateUpgradedTier(int initialTier, int stockScore, int currentScore)
    {
        // A stock score of 0 would be a divisor below. It occurs for a missing model, or for a
        // heavy combustion car with only stock parts. A car below its stock score keeps its
        // initial tier.
        if (stockScore < 1 || currentScore <= stockScore) return initialTier;
        float gain = (currentScore - stockScore) / (float)stockScore;
        // The small addition keeps a gain of exactly 10 % from being rounded down to no tier by
        // float error. From 400 to 500 the gain is 0.25, which gives two tiers.
        return Math.Clamp(initialTier + Maths.FloorToInt((gain + 0.0001f) / ScoreImprovementPerDisplayTier), 0, HighestTier);
    }

    public static int GetStockScore(CarScriptableData? model)
    {
        if (model is null) return 0;
        if (!StockScoreCache.TryGetValue(model, out int score)) StockScoreCache[model] = score = CalculateScore(model.ToCarValuesData());
        return score;
    }

    // ---- lists of cars

    public static List<GarageCarUIData> ConvertToUIData(IEnumerable<CarScriptableData?> models) =>
        [.. models.OfType<CarScriptableData>().Select(static model => new GarageCarUIData(model.ToCarValuesData(), model.carId, model.carName, ""))];

    /// <summary>
    /// Tests that the save file exists but does not load it, so a file that cannot be read is
    /// counted here yet left out by GetOwnedCarsData. Without a user the count is 0.
    /// </summary>
    public static int GetOwnedCarCount() => UserDetails.Instance?.OwnedCarKeys.Count(static key =>
        CarJsonHandler.TryParseOwnedCarKey(key, out string carId, out _)
        && CarRegistryHolder.TryGetCarById(carId, out _) && CarJsonHandler.CarSaveFileExists(key)) ?? 0;

    public static bool HasAtLeastTwoOwnedCars() => GetOwnedCarCount() > 1;

    /// <summary>The player's cars in the order in which they got them, grouped by model.</summary>
    public static List<GarageCarUIData> GetOwnedCarsData() =>
    [
        .. (UserDetails.Instance?.OwnedCarKeys ?? []).Select(ReadOwnedCar).OfType<OwnedCarFileEntry>()
            .GroupBy(static car => car.modelCarId).SelectMany(static model => model)
            .Select(static car => new GarageCarUIData(car.carValues, car.modelCarId, car.carData.carName, car.ownedCarKey)),
    ];

    sealed record OwnedCarFileEntry(string modelCarId, string ownedCarKey, CarScriptableData carData, CarValuesData carValues);

    /// <summary>
    /// Null means that the car is skipped; GetOwnedCarsData drops the nulls with OfType, so one bad
    /// key or file does not spoil the list.
    /// </summary>
    static OwnedCarFileEntry? ReadOwnedCar(string key)
    {
        if (!CarJsonHandler.TryParseOwnedCarKey(key, out string carId, out _))
        {
            Log.Warn($"[Garage] Skipping car file with invalid key: {key}");
            return null;
        }
        if (!CarRegistryHolder.TryGetCarById(carId, out var model))
        {
            Log.Warn($"[Garage] No CarScriptableData found for modelCarId: {carId} (file: {key})");
            return null;
        }
        // A missing file is skipped without a warning, unlike the other failures.
        if (!CarJsonHandler.CarSaveFileExists(key)) return null;
        string path = CarJsonHandler.GetFilePath(key);
        if (CarJsonHandler.LoadCarValues(path) is { } values) return new(carId, key, model, values);
        Log.Warn($"[Garage] Failed to load car values for: {key}");
        return null;
    }

    // ---- normalised to 0 to 1

    /// <summary>An upgrade multiplier; 1 is stock.</summary>
    public static float NormalizeUpgrade(float value, float maxUpgrade) => Maths.Clamp01((value - 1) / (maxUpgrade - 1));

    /// <summary>A part number; 0 is the simplest.</summary>
    public static float NormalizeUpgrade(int value, int maxUpgrade) => Maths.Clamp01(value / (float)maxUpgrade);

    /// <summary>
    /// Maps a range to 0 to 1 and cuts off what lies outside: 500 between 200 and 800 gives 0.5.
    /// The two limits must differ.
    /// </summary>
    public static float NormalizeEVValue(float value, float minValue, float maxValue) => Maths.Clamp01((value - minValue) / (maxValue - minValue));

    public static float Average(params ReadOnlySpan<float> values)
    {
        float sum = 0;
        foreach (float value in values) sum += value;
        // Without the test, an empty list would give 0 / 0, which is NaN for floats.
        return values.Length == 0 ? 0 : sum / values.Length;
    }
}
