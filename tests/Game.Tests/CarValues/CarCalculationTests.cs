/*
 * Compares the results of CarCalculationUtility with known figures for three cars, and checks the
 * curves and small formulas behind them. CalculateAllStats is tested as a whole, while the torque
 * curve, monotone curve, engine speed and shift delay are also called on their own. Empty and
 * absurd cars show that the calculation ends and gives a usable number. The three cars are static
 * and shared between tests, so a test must not change them.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Calculation = Kestrava.Game.CarValues.CarCalculationUtility;

namespace Kestrava.Game.Tests.CarValues;

public class CarCalculationTests
{
    /// <summary>
    /// Frontal area, tires, idle speed and downforce are left out here, so the expected figures of
    /// this car also depend on the defaults of CarValuesData.
    /// </summary>
    static readonly CarValuesData hatchback = new()
    {
        weight = 1050, driveTrain = 0, dragCoefficient = 0.34f, wheelRadius = 0.3f, clutch = 2.5f, brakes = 2,
        iceSystem = new()
        {
            gearRatios = [3.45f, 1.95f, 1.36f, 1.03f, 0.82f], finalDriveRatio = 4.1f, maxRPM = 6500,
            baseTorque = 140, peakTorqueNm = 140, peakTorqueRpm = 4000, peakPowerHp = 100, peakPowerRpm = 6000,
        },
    };

    static readonly CarValuesData coupe = new()
    {
        weight = 1480, driveTrain = 1, dragCoefficient = 0.31f, frontalArea = 2.1f, wheelRadius = 0.34f, weightTransferRatio = 0.18f,
        clutch = 4, tires = 4, brakes = 3, downforceFactor = 5.5f,
        iceSystem = new()
        {
            gearRatios = [3.1f, 2.1f, 1.6f, 1.25f, 1, 0.82f], finalDriveRatio = 3.6f, idleRPM = 850, maxRPM = 8000,
            baseTorque = 480, peakTorqueNm = 480, peakTorqueRpm = 5200, peakPowerHp = 510, peakPowerRpm = 7600,
        },
    };

    static readonly CarValuesData electric = new()
    {
        vehicleType = VehicleType.EV, weight = 2050, driveTrain = 2, dragCoefficient = 0.24f, frontalArea = 2.3f, tires = 3,
        evSystem = new() { motorPower = 400, motorTorque = 700, driveRatio = 9, maxMotorRPM = 16000 },
    };

    /// <summary>Three cars whose results were calculated independently of this code.</summary>
    public static TheoryData<string, CarValuesData, double, double, double, int, double, double> Cars => new()
    {
        { "hatchback", hatchback, 183.34, 12.203, 101.84, 5, 200, 395 },
        { "coupe", coupe, 339.76, 4.276, 512.69, 6, 700, 552 },
        { "electric", electric, 234.57, 3.45, 536.4, 1, 300, 100 },
    };

    /// <summary>
    /// The cars are read when the test runs and not at discovery, so they need not be serialisable.
    /// </summary>
    [Theory]
    [MemberData(nameof(Cars), DisableDiscoveryEnumeration = true)]
    public void Car_figures_are_correct(string name, CarValuesData car, double topSpeed, double to100, double hp, int gear, double handling, double braking)
    {
        var stats = Calculation.CalculateAllStats(car, returnTorqueCurve: false);
        Assert.True(gear == stats.topSpeedGear, name);
        Assert.Equal(topSpeed, stats.topSpeed, 0.1);
        Assert.Equal(to100, stats.acceleration, 0.01);
        Assert.Equal(hp, stats.hp, 0.1);
        Assert.Equal(handling, stats.handling, 0.01);
        Assert.Equal(braking, stats.braking, 0.01);

        // the speed curve agrees with both figures
        Assert.InRange(stats.speedOverTimeCurve.Evaluate((float)to100), 85, 115);
        // The hatchback, with a top speed of 183.34, must be between 119.2 and 184.34 after 20
        // seconds. The upper limit catches a curve that climbs past the top speed.
        Assert.InRange(stats.speedOverTimeCurve.Evaluate(20), topSpeed * 0.65, topSpeed + 1);
    }

    [Fact]
    public void The_torque_curve_passes_through_its_peaks()
    {
        // 77 and 119 are 55% and 85% of the 140 Nm peak. 100 hp at 6000 rpm is 74,570 W / 628.3
        // rad/s = 118.68 Nm, and 85% of that is left at 6425 rpm. From 6500 rpm on there is no
        // torque.
        var torque = Calculation.GenerateTorqueCurve(800, 6500,
            new() { baseTorque = 140, peakTorqueNm = 140, peakTorqueRpm = 4000, peakPowerHp = 100, peakPowerRpm = 6000 });
        (float Rpm, float Torque)[] expected = [(800, 77), (2200, 119), (4000, 140), (5100, 137.2f), (6000, 118.683f), (6425, 100.881f), (6500, 0), (9000, 0)];
        foreach (var (rpm, value) in expected) Assert.Equal(value, torque.Evaluate(rpm), 0.01f);
        for (float rpm = 800; rpm < 4000; rpm += 50) Assert.True(torque.Evaluate(rpm) <= torque.Evaluate(rpm + 50));
    }

    [Fact]
    public void Monotone_curves_never_overshoot_their_keys()
    {
        // The keys come unsorted, and two of them are almost at the same time. They merge into one
        // key at 1000 with the value 3, and both tangents become (5 - 3) / (2000 - 1000) = 0.002.
        var merged = Calculation.CreateMonotoneCubicCurve([new(2000, 5), new(1000, 1), new(1000.00005f, 3)]);
        Assert.Equal([new(1000, 3, 0.002f, 0.002f), new(2000, 5, 0.002f, 0.002f)], merged.Keys.ToArray());

        // With ordinary averaged tangents of 5 and -4 at the two equal keys, the curve would reach
        // 10 + 9 / 8 = 11.125 between them. The monotone curve must stay at 10, apart from
        // rounding.
        var peak = Calculation.CreateMonotoneCubicCurve([new(0, 0), new(1, 10), new(2, 10), new(3, 2)]);
        for (float time = 0; time <= 3; time += 0.01f) Assert.InRange(peak.Evaluate(time), 0, 10.0001f);
        Assert.Equal(0, Calculation.CreateMonotoneCubicCurve([]).Length);
    }

    [Fact]
    public void Cars_that_cannot_drive_have_no_performance_figures()
    {
        // 6500 / (9 * 4.1) gives 176 wheel turns a minute, which at a radius of 0.3 m is 5.5 m/s
        // or 19.9 km/h. 100 km/h is out of reach, and -1 says so.
        var gearbox = new Calculation.GearboxPartData(-1, [9]);
        Assert.Equal(-1, Calculation.Calculate0to100kphTime(hatchback, 0.3f, new Curve(new CurveKey(800, 500)), gearbox)); // its only gear ends at 20 km/h
        var empty = Calculation.CalculateAllStats(new(), returnTorqueCurve: true);
        Assert.Equal((0, -1, 0), (empty.topSpeed, empty.acceleration, empty.speedOverTimeCurve.Evaluate(5)));

        // Infinite engine speed, no drag and a ratio near zero leave no natural end to a search
        // for the top speed. NaN would fail this assertion and the one below as well.
        var damaged = new CarValuesData { dragCoefficient = 0, iceSystem = new() { maxRPM = float.PositiveInfinity, gearRatios = [1e-30f] } };
        Assert.True(Calculation.CalculateAllStats(damaged, false).topSpeed >= 0); // and the calculation ends
        damaged = new()
        {
            vehicleType = VehicleType.EV, dragCoefficient = 0,
            evSystem = new() { maxMotorRPM = 1e30f, driveRatio = 1e-30f, motorTorque = 1e30f },
        };
        Assert.InRange(Calculation.CalculateAllStats(damaged, false).topSpeed, 0, 3600);
    }

    [Theory]
    [InlineData(0, 0, 800)] // idles
    [InlineData(0, 0.25, 980)] // an eighth of the way to the stall floor
    [InlineData(100, 1, 2240)] // held at the stall floor
    [InlineData(400, 1, 4218.2)] // ahead of the wheels
    [InlineData(-500, 0, 5000)]
    public void Engine_speed_follows_wheel_speed_and_throttle(float wheelRpm, float throttle, float expected)
    {
        // The total ratio is 2.5 * 4 = 10, so 400 wheel rpm means 4000 engine rpm, and full
        // throttle adds 218.2. At 100 wheel rpm the engine would turn at 1000, but full throttle
        // holds it at 2240. A quarter throttle at rest gives 800 + 1440 / 8 = 980. Rolling
        // backwards counts by its size, so -500 gives 5000.
        Assert.Equal(expected, Calculation.CalculateICEEngagedGearRpmTarget(wheelRpm, 2.5f, 4, 800, 7000, throttle), 0.5f);
    }

    /// <summary>
    /// The delay is 1.504 divided by the clutch level, as 1.504 / 4 = 0.376 shows. Level 0 gives
    /// 7.52, as if the level were 0.2, so the delay stays finite.
    /// </summary>
    [Theory]
    [InlineData(1, 1.504)]
    [InlineData(0, 7.52)]
    [InlineData(4, 0.376)]
    public void A_better_clutch_shifts_faster(float clutch, float seconds) => Assert.Equal(seconds, Calculation.CalculateShiftDelay(clutch), 0.001f);
}
