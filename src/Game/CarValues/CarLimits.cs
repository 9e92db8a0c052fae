/*
 * Tests whether each number of a car lies in a fixed range, and changes or clamps nothing. There
 * are two ways in, one for stored CarValuesData and one for a live CarValuesManager; both pass
 * through the same helpers for wheels, body, nitro, engine, motor and suspension, so a bound
 * changed there holds for both. Weight and wheel radius are not looked at here:
 * CarDriveReady.Evaluate tests them before it asks Allows, and reports a refusal from here as
 * Numbers.
 */
using System.Numerics;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Bounds for all values that the game's models, upgrades and tuning can produce, with some margin. A document from another player or the server that exceeds
/// them is rejected, because extreme numbers would break physics and rendering on every peer that loads it.
/// </summary>
public static class CarLimits
{
    /// <summary>
    /// Compared with string.Length, which counts UTF-16 units, so an emoji outside the basic plane
    /// takes two.
    /// </summary>
    public const int LongestText = 200; // letters of a decal

    const int MostGears = 12, MostPaints = 64;
    const int MostDecals = 4000;
    const int WidestTire = 1000, LargestDisc = 1000; // mm
    const float Far = 10_000; // units, degrees or times the size; no decal lies so far out

    /// <summary>
    /// Only the system that fits the vehicle type is measured, and it must be present: an electric
    /// car without evSystem fails. A missing visual passes.
    /// </summary>
    public static bool Allows(CarValuesData car) =>
        AllowsBody(car.dragCoefficient, car.frontalArea, car.downforceFactor, car.brakes, car.tires, car.clutch) && IsWithin(car.weightTransferRatio, 0, 2)
        && car.differential is >= 0 and <= 6 && car.driveTrain is >= 0 and <= 2
        && IsWithin(car.currentFuelLiters, 0, 1000)
        && AllowsNitro(car.nitroCapacity, car.nitroRechargeRate, car.nitroPowerScale)
        && Allows(car.suspensionSettings)
        && (car.vehicleType == VehicleType.EV ? car.evSystem is { } motor && Allows(motor) : car.iceSystem is { } engine && Allows(engine))
        && Allows(car.visual);

    /// <summary>Also checks a car that is already in the room: any player may take over its simulation, and all peers compute with its engine.</summary>
    public static bool Allows(CarValuesManager live)
    {
        // Zero passes, as it does for the ratios of a stored car.
        foreach (float ratio in live.NetworkedCustomGearRatios)
            if (!IsWithin(ratio, 0, 50)) return false;
        // Engine and motor are both measured here whatever the vehicle type, so the values of the
        // system not in use must be in range too. Zeros pass.
        return AllowsWheels(live.FrontWheel, live.RearWheel, live.BrakeDiscDiameter)
            && AllowsBody(live.DragCoefficient, live.FrontalArea, live.DownforceFactor, live.Brakes, live.Tires, live.Clutch)
            && AllowsNitro(live.NitroCapacity, live.NitroRechargeRate, live.NitroPowerScale) && Allows(live.SuspensionSettings)
            && AllowsEngine(live.FinalDriveRatio, live.BaseTorque, live.IdleRPM, live.MaxRPM, live.Intake, live.Turbo, live.ECU, live.FuelSystem,
                live.Exhaust, live.CoolingSystem, live.FuelTankCapacity, live.FuelConsumptionFactor)
            && AllowsMotor(live.BatteryCapacity, live.MotorPower, live.MotorTorque, live.EvDriveRatio, live.EvMaxMotorRPM,
                live.RegenBrakingStrength, live.MotorEfficiency);
    }

    /// <summary>
    /// Caps the width only. The least tyre sizes and the resulting radius are tested by
    /// CarDriveReady.HasDriveReadyTires.
    /// </summary>
    static bool AllowsWheels(WheelConfig front, WheelConfig rear, float disc) =>
        front.tireWidth <= WidestTire && rear.tireWidth <= WidestTire && IsWithin(disc, 0, LargestDisc);

    static bool AllowsBody(float drag, float frontalArea, float downforce, float brakes, float tires, float clutch) =>
        IsWithin(drag, 0, 5) && IsWithin(frontalArea, 0, 20) && IsWithin(downforce, 0, 100)
        && IsWithin(brakes, 0, 100) && IsWithin(tires, 0, 100) && IsWithin(clutch, 0, 100);

    static bool AllowsNitro(float capacity, float rechargeRate, float powerScale) =>
        IsWithin(capacity, 0, 10_000) && IsWithin(rechargeRate, 0, 1000) && IsWithin(powerScale, 0, 10);

    /// <summary>
    /// Twelve floats in a row: a swapped pair still compiles, so keep both callers in this order.
    /// The highest maxRpm equals FastestEngine in CarCalculationUtility; raised here alone,
    /// GetMaxRpm would still cut it to 30000.
    /// </summary>
    static bool AllowsEngine(float finalDriveRatio, float torque, float idleRpm, float maxRpm, float intake, float turbo, float ecu, float fuelSystem,
        float exhaust, float cooling, float tank, float consumption) =>
        IsWithin(finalDriveRatio, 0, 50) && IsWithin(torque, 0, 20_000) && IsWithin(idleRpm, 0, 10_000) && IsWithin(maxRpm, 0, 30_000)
        && IsWithin(intake, 0, 100) && IsWithin(turbo, 0, 100) && IsWithin(ecu, 0, 100)
        && IsWithin(fuelSystem, 0, 100) && IsWithin(exhaust, 0, 100) && IsWithin(cooling, 0, 100)
        && IsWithin(tank, 0, 1000) && IsWithin(consumption, 0, 1000);

    /// <summary>
    /// A drive ratio of 0 passes here, but CarDriveReady refuses it for an electric car. The
    /// highest maxRpm equals FastestMotor, to which MaxRpmOf clamps.
    /// </summary>
    static bool AllowsMotor(float battery, float power, float torque, float driveRatio, float maxRpm, float regenBraking, float efficiency) =>
        IsWithin(battery, 0, 1000) && IsWithin(power, 0, 10_000) && IsWithin(torque, 0, 20_000)
        && IsWithin(driveRatio, 0, 50) && IsWithin(maxRpm, 0, 100_000)
        && IsWithin(regenBraking, 0, 10) && IsWithin(efficiency, 0, 10);

    /// <summary>
    /// Steering angle and ackermann are read from the front axle only; the other settings are
    /// tested on both.
    /// </summary>
    public static bool Allows(in SuspensionSettings setup) =>
        Allows(setup.front.damping) && Allows(setup.rear.damping)
        && IsWithin(setup.front.alignment.camber, -45, 45) && IsWithin(setup.rear.alignment.camber, -45, 45)
        && IsWithin(setup.front.alignment.toe, -45, 45) && IsWithin(setup.rear.alignment.toe, -45, 45)
        && IsWithin(setup.front.alignment.ackermann, -500, 500) && IsWithin(setup.front.alignment.steeringAngle, 0, 90)
        && IsWithin(setup.front.spacer, -1, 1) && IsWithin(setup.rear.spacer, -1, 1)
        && IsWithin(setup.front.antiRollBarStiffness, 0, 1e6f) && IsWithin(setup.rear.antiRollBarStiffness, 0, 1e6f);

    /// <summary>
    /// Ride height and stiffness may be 0 here, while CarDriveReady.HasSuspension wants them above
    /// 0.
    /// </summary>
    static bool Allows(in DampingSettings damping) => IsWithin(damping.rideHeight, 0, 2) && IsWithin(damping.stiffness, 0, 1e6f)
        && IsWithin(damping.bumpRate, 0, 1e6f) && IsWithin(damping.reboundRate, 0, 1e6f);

    /// <summary>
    /// The pattern comes first because Array.TrueForAll throws on null. An empty array passes, but
    /// CarDriveReady.Evaluate has by then refused it as IceGears. The peak figures are tested here
    /// and not in AllowsEngine, because the live check passes no such values.
    /// </summary>
    static bool Allows(ICESystemData engine) =>
        engine.gearRatios is { Length: <= MostGears } gears && Array.TrueForAll(gears, static ratio => IsWithin(ratio, 0, 50))
        && IsWithin(engine.peakTorqueNm, 0, 20_000) && IsWithin(engine.peakPowerHp, 0, 10_000)
        && IsWithin(engine.peakTorqueRpm, 0, 30_000) && IsWithin(engine.peakPowerRpm, 0, 30_000)
        && AllowsEngine(engine.finalDriveRatio, engine.baseTorque, engine.idleRPM, engine.maxRPM, engine.intake, engine.turbo, engine.ecu, engine.fuelSystem,
            engine.exhaust, engine.coolingSystem, engine.fuelTankCapacity, engine.fuelConsumptionFactor);

    static bool Allows(EVSystemData motor) => AllowsMotor(motor.batteryCapacity, motor.motorPower, motor.motorTorque, motor.driveRatio, motor.maxMotorRPM,
        motor.regenBrakingStrength, motor.motorEfficiency);

    /// <summary>Ids of parts need no check: for unknown ones the model's own part is shown.</summary>
    public static bool Allows(VisualData? looks) => looks is null
        || (looks.paints?.Length ?? 0) <= MostPaints && AllowsWheels(looks.frontWheel, looks.rearWheel, looks.brakeDiscDiameter)
        && IsWithin(looks.brakeCaliperRotation, -Far, Far)
        && Allows(looks.vinyls) && Allows(looks.licensePlateVinyls) && Allows(looks.windowVinyls);

    /// <summary>
    /// The count is tested first, so an oversized array is refused without walking through it. It
    /// applies to each of the three arrays separately. A colour passes only if clamping leaves it
    /// unchanged: a channel of 1.2 becomes 1 and differs, and NaN never equals itself.
    /// </summary>
    static bool Allows(VinylDecalData?[]? decals) => decals is null || decals.Length <= MostDecals && Array.TrueForAll(decals, static decal => decal is null
        || IsNear(decal.position) && IsNear(decal.hitPoint) && IsNear(decal.hitNormal) && IsNear(new(decal.scale, 0)) && IsWithin(decal.rotation, -1e6f, 1e6f)
        && Vector4.Clamp(decal.color, Vector4.Zero, Vector4.One) == decal.color && (decal.text?.Length ?? 0) <= LongestText);

    /// <summary>
    /// Measures each axis alone, so the allowed space is a cube and its corners pass.
    /// </summary>
    static bool IsNear(Vector3 place) => IsWithin(place.X, -Far, Far) && IsWithin(place.Y, -Far, Far) && IsWithin(place.Z, -Far, Far);
    /// <summary>
    /// Both ends pass, unlike the open bounds in CarDriveReady, and infinity fails against finite
    /// bounds. Keep the comparisons in this form: turned into "not below and not above", they would
    /// let NaN through.
    /// </summary>
    static bool IsWithin(float value, float least, float most) => value >= least && value <= most; // false for NaN
}
