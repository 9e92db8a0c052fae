using System.Diagnostics.CodeAnalysis;

namespace Kestrava.Game.Foundation;

/// <summary>All car models.</summary>
public static class CarRegistryHolder
{
    static readonly List<CarScriptableData> cars = [];

    public static IReadOnlyList<CarScriptableData> GetCarList() => cars;

    /// <summary>Replaces the list. The first model with an id is the one that is found.</summary>
    public static void SetCars(IEnumerable<CarScriptableData> models)
    {
        cars.Clear();
        cars.AddRange(models);
    }

    public static bool TryGetCarById(string? carId, [NotNullWhen(true)] out CarScriptableData? carData)
    {
        carData = cars.Find(car => car.carId == carId);
        return carData is not null;
    }
}
