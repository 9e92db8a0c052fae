using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Vehicles;

/// <summary>Cars take part in the lowest shader level, too. Their parts come and go, so a car is looked through anew whenever some have arrived.</summary>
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
        loader.OnExteriorLoaded -= HandleContentLoaded; // it may be known
        loader.OnInteriorLoaded -= HandleContentLoaded;
        loader.OnExteriorLoaded += HandleContentLoaded;
        loader.OnInteriorLoaded += HandleContentLoaded;
        if (loader.IsContentLoaded) HandleContentLoaded(loader);
    }

    static void HandleContentLoaded(CarContentLoader loader)
    {
        if (loader.Object.IsActive) loader.StartRoutine(LookThrough(loader));
    }

    /// <summary>A frame later everything has its material.</summary>
    static IEnumerator<Wait> LookThrough(CarContentLoader loader)
    {
        yield return Wait.NextFrame;
        var car = loader.carManager.vehicleManager.Object;
        ShaderDowngradeRuntime.Unregister(car);
        ShaderDowngradeRuntime.Register(car);
    }
}
