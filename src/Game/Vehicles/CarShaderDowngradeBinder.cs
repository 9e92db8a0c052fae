using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Applies the lowest shader level to cars as well. Their parts are loaded at any time, so a car is registered again whenever new ones have arrived.
/// </summary>
public static class CarShaderDowngradeBinder
{
    public static void Init()
    {
        VehicleManager.OnVehicleRegistered += static (_, vehicle) => Track(vehicle);
        References.OnCurrentVehicleChanged += Track;
    }

    static void Track(VehicleManager? vehicle)
    {
        if (vehicle == null || vehicle.carManager.carContentLoader is var loader && loader == null) return;
        loader.OnExteriorLoaded -= HandleContentLoaded; // may already be subscribed
        loader.OnInteriorLoaded -= HandleContentLoaded;
        loader.OnExteriorLoaded += HandleContentLoaded;
        loader.OnInteriorLoaded += HandleContentLoaded;
        if (loader.IsContentLoaded) HandleContentLoaded(loader);
    }

    static void HandleContentLoaded(CarContentLoader loader)
    {
        if (loader.Object.IsActive) loader.StartRoutine(LookThrough(loader));
    }

    /// <summary>Waits for a frame, until every part has its material.</summary>
    static IEnumerator<Wait> LookThrough(CarContentLoader loader)
    {
        yield return Wait.NextFrame;
        var car = loader.carManager.vehicleManager.Object;
        ShaderDowngradeRuntime.Unregister(car);
        ShaderDowngradeRuntime.Register(car);
    }
}
