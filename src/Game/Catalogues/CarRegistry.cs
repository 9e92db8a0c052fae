/*
 * Holds the list of car models and finds them by position, name or id. The two dictionaries are
 * built from the list at the first TryGet call and then kept, so code that changes cars later must
 * call RebuildLookups. The index searches read the list as it is.
 */
using System.Diagnostics.CodeAnalysis;

namespace Kestrava.Game.Catalogues;

/// <summary>Every car model of the game. If two have the same id or name, the first one is found.</summary>
public sealed class CarRegistry
{
    public List<CarScriptableData?> cars = [];
    Dictionary<string, CarScriptableData>? byName, byId;

    public int Count => cars.Count;
    public IReadOnlyList<CarScriptableData?> Cars => cars;

    /// <summary>
    /// The cast turns a negative index into a huge number, so one comparison covers both ends.
    /// </summary>
    public CarScriptableData? GetCarData(int index) => (uint)index < (uint)cars.Count ? cars[index] : null;

    public bool TryGetCarByName(string? carName, [NotNullWhen(true)] out CarScriptableData? carData)
    {
        if (byName is null) RebuildLookups();
        return byName!.TryGetValue(carName ?? "", out carData);
    }

    public bool TryGetCarById(string? carId, [NotNullWhen(true)] out CarScriptableData? carData)
    {
        if (byId is null) RebuildLookups();
        return byId!.TryGetValue(carId ?? "", out carData);
    }

    public int FindCarIndexByName(string? carName) => cars.FindIndex(car => car is not null && car.carName == carName);
    public int FindCarIndexById(string? carId) => cars.FindIndex(car => car is not null && car.carId == carId);

    public void RebuildLookups()
    {
        byName = new(StringComparer.Ordinal);
        byId = new(StringComparer.Ordinal);
        foreach (var car in cars)
        {
            // TryAdd keeps the first of two equal names, which agrees with what FindIndex finds.
            if (car is { carName.Length: > 0 }) byName.TryAdd(car.carName, car);
            if (car is { carId.Length: > 0 }) byId.TryAdd(car.carId, car);
        }
    }
}
