/*
 * Judges one car's table after loading and returns the first mistake as a sentence, or null if the
 * car passes. The checks run from the id through the driving values and the engine to the parts
 * and the computed acceleration. The later ones are joined by ??, so one runs only if those before
 * it found nothing. The catalogues of rims, brakes, fittings and spoilers must be loaded before.
 */
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Catalogues;

/// <summary>Finds mistakes in the table of a car, including fields that were left at their default: the car could be driven, but badly.</summary>
static class CarChecks
{
    const int LongestCarId = 19; // with "~" and twelve digits it fills the 32 characters that rooms give an owned car's key

    public static string? FindMistake(CarScriptableData car, GameContent content)
    {
        if (car.carId.Length > LongestCarId || !car.carId.All(static c => char.IsAsciiLetterLower(c) || char.IsAsciiDigit(c) || c == '-'))
            return $"the file's name may have {LongestCarId} small letters, digits and dashes";
        var values = car.ToCarValuesData();
        if (CarDriveReady.Evaluate(values) is var fail and not CarDriveReadyFail.None) return $"the car cannot be driven: {fail}";

        // The lower limits catch forgotten fields: brakes and clutch default to 1, below the 2 and
        // 2.5 asked for here.
        return Within("brakes", car.brakes, 2, 5)
            ?? Within("tires", car.tires, 1, 10)
            ?? Within("clutch", car.clutch, 2.5f, 5)
            ?? Within("differential", car.differential, 0, 6)
            ?? Within("driveTrain", car.driveTrain, 0, 2)
            ?? (car.vehicleType == VehicleType.ICE ? FindMistake(car.iceSystem) : null)
            ?? FindMissingPart(car, content)
            ?? (CarCalculationUtility.CalculateAllStats(values, returnTorqueCurve: false).acceleration < 0 ? "the car never reaches 100 km/h" : null);
    }

    static string? FindMistake(ICESystemData engine)
    {
        if (engine.peakTorqueNm <= 0 || engine.peakTorqueRpm <= 0 || engine.peakPowerHp <= 0 || engine.peakPowerRpm <= 0)
            return "an engine needs peakTorqueNm, peakTorqueRpm, peakPowerHp and peakPowerRpm";
        if (engine.peakTorqueRpm >= engine.peakPowerRpm || engine.peakPowerRpm >= engine.maxRPM)
            return "peakTorqueRpm, peakPowerRpm and maxRPM must rise in this order";
        // Equal neighbours fail too: 3.2, 2.1, 1.4 passes, but 3.2, 3.2 does not.
        for (int i = 1; i < engine.gearRatios!.Length; i++)
            if (engine.gearRatios[i] >= engine.gearRatios[i - 1] || engine.gearRatios[i] <= 0) return "gearRatios must fall from the first gear on";
        return Within("fuelConsumptionFactor", engine.fuelConsumptionFactor, 0.5f, 2);
    }

    static string? FindMissingPart(CarScriptableData car, GameContent content)
    {
        if (content.Rims.GetRimByNetId(car.rimId) is null) return $"there is no rim {car.rimId}";
        if (content.Brakes.GetDiscByNetId(car.brakeDiscId) is null) return $"there is no brake disc {car.brakeDiscId}";
        if (content.Brakes.GetCaliperByNetId(car.brakeCaliperId) is null) return $"there is no brake caliper {car.brakeCaliperId}";
        if (content.CarParts.GetPartByNetIdAndType(car.exhaustId, CarPartType.Exhaust) is null) return $"there is no exhaust {car.exhaustId}";
        // Spoiler ids are positions in the list, so with three spoilers 2 passes and 3 fails.
        // Negative ids pass, as −1 and −2 name no entry of the list.
        if (car.spoilerId >= content.Spoilers.customSpoilers.Count) return $"there is no spoiler {car.spoilerId}";
        return null;
    }

    /// <summary>
    /// Both limits are allowed. NaN fails the comparisons and is therefore reported as a mistake.
    /// </summary>
    static string? Within(string field, float value, float least, float most) =>
        value >= least && value <= most ? null : $"{field} is {value}, but must be between {least} and {most}";
}
