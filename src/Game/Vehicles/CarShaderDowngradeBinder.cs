using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Vehicles;

/// <summary>Cars take part in the lowest shader level, too. Their parts come and go, so a car is looked through anew whenever some have arrived.</summary>
public static class CarShaderDowngradeBinder
{
    static readonly Dictionary<VehicleManager, CarContentLoader> ByVehicle = [];
    static readonly Dictionary<CarContentLoader, SceneObject> Roots = [];

    public static void Init()
    {
        ByVehicle.Clear();
        Roots.Clear();
        VehicleManager.OnVehicleRegistered += static (_, vehicle) => Track(vehicle);
        VehicleManager.OnVehicleDespawned += HandleVehicleDespawned;
        References.OnCurrentVehicleChanged += Track;
    }

    static void Track(VehicleManager? vehicle)
    {
        if (vehicle == null || ByVehicle.ContainsKey(vehicle)) return;
        var loader = vehicle.carManager.carContentLoader;
        if (loader == null) return;
        ByVehicle[vehicle] = loader;
        Roots[loader] = vehicle.Object;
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
        if (!Roots.TryGetValue(loader, out var car) || car == null) yield break;
        ShaderDowngradeRuntime.Unregister(car);
        ShaderDowngradeRuntime.Register(car);
    }

    static void HandleVehicleDespawned(VehicleManager vehicle)
    {
        if (!ByVehicle.Remove(vehicle, out var loader)) return;
        if (Roots.Remove(loader, out var car)) ShaderDowngradeRuntime.Unregister(car);
        if (loader == null) return;
        loader.OnExteriorLoaded -= HandleContentLoaded;
        loader.OnInteriorLoaded -= HandleContentLoaded;
    }
}
