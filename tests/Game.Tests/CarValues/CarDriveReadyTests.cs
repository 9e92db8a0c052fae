/*
 * Checks which reason CarDriveReady.Evaluate gives for refusing a car, and how the wheel radius
 * follows from a tyre size. Each case starts from a car that is ready to drive, changes it, and
 * names the expected answer. When several things are wrong, the order of the checks decides which
 * one is reported.
 */
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Tests.CarValues;

public class CarDriveReadyTests
{
    /// <summary>
    /// Gears come before weight: the car with a zero ratio and no weight reports IceGears. The
    /// weight limits themselves are refused, so 100 fails and 100.001 passes. An infinite ride
    /// height is a Suspension fault, while the finite but absurd 1e38 is left to Numbers. An engine
    /// system that the vehicle type does not use may be null.
    /// </summary>
    public static TheoryData<CarDriveReadyFail, Action<CarValuesData>> Cars => new()
    {
        { CarDriveReadyFail.None, _ => { } },
        { CarDriveReadyFail.None, car => car.evSystem = null },
        { CarDriveReadyFail.None, car => car.weight = 100.001f },
        { CarDriveReadyFail.None, car => car.suspensionSettings.front.damping.bumpRate = 0 },
        { CarDriveReadyFail.None, car => (car.vehicleType, car.iceSystem) = (VehicleType.EV, null) },
        { CarDriveReadyFail.None, car => car.visual!.frontWheel = new(-1, 335, 80, 24) },
        { CarDriveReadyFail.IceGears, car => (car.iceSystem!.gearRatios, car.weight) = ([0, 2], 0) },
        { CarDriveReadyFail.IceGears, car => car.iceSystem!.gearRatios = [float.PositiveInfinity] },
        { CarDriveReadyFail.IceGears, car => car.iceSystem = null },
        { CarDriveReadyFail.EvDriveRatio, car => (car.vehicleType, car.evSystem!.driveRatio) = (VehicleType.EV, float.NaN) },
        { CarDriveReadyFail.Tires, car => car.visual = null },
        { CarDriveReadyFail.Tires, car => car.visual!.rearWheel = car.visual.rearWheel with { tireWidth = 0 } },
        { CarDriveReadyFail.Tires, car => car.visual!.rearWheel = new(0, 500, 140, 30) },
        { CarDriveReadyFail.Weight, car => car.weight = 100 },
        { CarDriveReadyFail.Weight, car => car.weight = 10000 },
        { CarDriveReadyFail.WheelRadius, car => car.wheelRadius = 1 },
        { CarDriveReadyFail.Suspension, car => car.suspensionSettings.rear.damping.stiffness = 0 },
        { CarDriveReadyFail.Suspension, car => car.suspensionSettings.front.damping.rideHeight = float.PositiveInfinity },
        { CarDriveReadyFail.Numbers, car => car.suspensionSettings.front.damping.rideHeight = 1e38f },
        { CarDriveReadyFail.Numbers, car => car.suspensionSettings.rear.alignment.toe = float.NaN },
        { CarDriveReadyFail.Numbers, car => car.iceSystem!.peakPowerHp = 1e9f },
        { CarDriveReadyFail.Numbers, car => car.iceSystem!.gearRatios = new float[1000].Select(_ => 1f).ToArray() },
        { CarDriveReadyFail.Numbers, car => car.driveTrain = 7 },
        { CarDriveReadyFail.Numbers, car => car.visual!.vinyls = [new() { position = new(0, 1e30f, 0) }] },
        { CarDriveReadyFail.Numbers, car => car.visual!.licensePlateVinyls = [new() { color = new(1, float.PositiveInfinity, 0, 1) }] },
    };

    [Theory]
    [MemberData(nameof(Cars), DisableDiscoveryEnumeration = true)]
    public void The_first_reason_why_a_car_cannot_drive_is_reported(CarDriveReadyFail expected, Action<CarValuesData> change)
    {
        // Built anew for each case, because the change alters the car and the objects inside it.
        var car = new CarValuesData { iceSystem = new() { gearRatios = [3, 2, 1] } };
        change(car);
        Assert.Equal(expected, CarDriveReady.Evaluate(car));
    }

    [Fact]
    public void The_wheel_radius_is_calculated_from_the_tyre_size()
    {
        // The sidewall is 235 mm * 25% = 58.75 mm and half the rim is 19 * 25.4 / 2 = 241.3 mm,
        // together 300.05 mm.
        Assert.True(CarDriveReady.TryGetDriveReadyRadius(new(0, 235, 25, 19), out float radius));
        Assert.Equal(0.30005f, radius, 1e-6f);
        // A tyre without width has no usable size, so the given default comes back.
        Assert.Equal(0.4f, CarDriveReady.GetDriveReadyRadiusOrDefault(new(0, 0, 25, 19), 0.4f));
    }
}
