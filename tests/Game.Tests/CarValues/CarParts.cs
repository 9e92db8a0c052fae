using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Liveries;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>A car without a body: hub, values and telemetry, joined as in the real one.</summary>
static class CarParts
{
    public static SceneObject Build()
    {
        var car = new SceneObject("car");
        car.Add<NetworkedObject>();
        var hub = car.Add<CarManager>();
        var vehicle = hub.vehicleManager = car.Add<VehicleManager>();
        var values = hub.carValuesManager = car.Add<CarValuesManager>();
        vehicle.carManager = hub;
        values.vehicleManager = vehicle;
        hub.carLightManager = car.Add<CarLightManager>();
        hub.carPaintManager = car.Add<CarPaintManager>();
        hub.carVinylManager = car.Add<CarVinylManager>();
        hub.carLicensePlateManager = car.Add<CarLicensePlateManager>();
        hub.nitroSystem = car.Add<NitroSystem>();
        hub.axles = [new(), new()];

        var telemetry = new SceneObject("telemetry", car);
        telemetry.Add<NetworkedObject>();
        hub.carInternalState = telemetry.Add<CarInternalState>();
        hub.carInternalState.carManager = hub;
        return car;
    }
}
