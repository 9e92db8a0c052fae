namespace Kestrava.Game.CarValues;

public enum FuelType : byte { Octane92, Octane95, Octane98, E85 }

/// <summary>The four kinds of fuel. Better fuel costs more and lets the engine pull harder.</summary>
public static class FuelCatalog
{
    public const int FuelTypeCount = 4;
    public const int DefaultFuelIndex = (int)FuelType.Octane95;

    public static readonly FuelType[] AllFuelTypes = BuildAllFuelTypes();
    public static readonly string[] DisplayNames = ["RON 92", "RON 95", "RON 98", "E85"];
    public static readonly float[] Scales = [0.9f, 1, 1.1f, 1.2f]; // of the engine's performance
    public static readonly int[] PricesPerLiter = [5, 6, 8, 10];

    public static FuelType GetDefaultFuelType() => FuelType.Octane95;
    public static bool IsValid(FuelType type) => (int)type < FuelTypeCount;

    /// <summary>Replaces an unknown fuel by the default.</summary>
    public static FuelType Sanitize(FuelType type) => IsValid(type) ? type : GetDefaultFuelType();

    public static int GetFuelIndex(FuelType type) => (int)Sanitize(type);
    public static string GetDisplayName(FuelType type) => DisplayNames[GetFuelIndex(type)];
    public static float GetScale(FuelType type) => Scales[GetFuelIndex(type)];
    public static int GetPricePerLiter(FuelType type) => PricesPerLiter[GetFuelIndex(type)];
    public static FuelType[] BuildAllFuelTypes() => Enum.GetValues<FuelType>();
}
