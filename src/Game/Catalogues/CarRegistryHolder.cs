/*
 * Passes questions about car models on to the registry of the living holder, so that callers need
 * no reference to it. Without a holder the answers are an empty list, 0, null, −1 or false instead
 * of an exception.
 */
using System.Diagnostics.CodeAnalysis;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Catalogues;

/// <summary>Gives access to the list of all car models, as long as this component is in a scene.</summary>
[OnlyOne]
public sealed class CarRegistryHolder : Component
{
    [Needed] public CarRegistry carRegistry = null!;

    public static CarRegistryHolder? Instance => Only<CarRegistryHolder>.Living;
    public static CarRegistry? Registry => Instance?.carRegistry;

    public static IReadOnlyList<CarScriptableData?> GetCarList() => Registry?.Cars ?? [];
    public static int GetCarCount() => Registry?.Count ?? 0;
    public static CarScriptableData? GetCarData(int index) => Registry?.GetCarData(index);
    /// <summary>
    /// An unknown name gives −1 as well, so callers cannot tell it from a missing registry.
    /// </summary>
    public static int FindCarIndexByName(string? carName) => Registry?.FindCarIndexByName(carName) ?? -1;
    public static int FindCarIndexById(string? carId) => Registry?.FindCarIndexById(carId) ?? -1;

    public static bool TryGetCarByName(string? carName, [NotNullWhen(true)] out CarScriptableData? carData)
    {
        // Set first, because ?. skips the call, and with it the out value, if there is no
        // registry.
        carData = null;
        return Registry?.TryGetCarByName(carName, out carData) == true;
    }

    public static bool TryGetCarById(string? carId, [NotNullWhen(true)] out CarScriptableData? carData)
    {
        carData = null;
        return Registry?.TryGetCarById(carId, out carData) == true;
    }

}
