using System.Numerics;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Between which numbers every car lies that the game's models, upgrades and tuning can make, with some air. A document from another player or the
/// server that leaves them was never a car: numbers far beyond end the physics and the drawing of whoever loads them.
/// </summary>
public static class CarLimits
{
    public const int LongestText = 200; // letters of a decal

    const int MostGears = 12, MostPaints = 64;
    const int MostDecals = 4000;
    const float Far = 10_000; // units, degrees or times the size; no decal lies so far out

    public static bool Allows(CarValuesData car) =>
        IsWithin(car.dragCoefficient, 0, 5) && IsWithin(car.frontalArea, 0, 20) && IsWithin(car.downforceFactor, 0, 100)
        && IsWithin(car.brakes, 0, 100) && IsWithin(car.tires, 0, 100) && IsWithin(car.clutch, 0, 100) && IsWithin(car.weightTransferRatio, 0, 2)
        && car.differential is >= 0 and <= 6 && car.driveTrain is >= 0 and <= 2
        && IsWithin(car.currentFuelLiters, 0, 1000)
        && IsWithin(car.nitroCapacity, 0, 10_000) && IsWithin(car.nitroRechargeRate, 0, 1000) && IsWithin(car.nitroPowerScale, 0, 10)
        && Allows(car.suspensionSettings)
        && (car.vehicleType == VehicleType.EV ? car.evSystem is { } motor && Allows(motor) : car.iceSystem is { } engine && Allows(engine))
        && Allows(car.visual);

    public static bool Allows(in SuspensionSettings setup) =>
        Allows(setup.front.damping) && Allows(setup.rear.damping)
        && IsWithin(setup.front.alignment.camber, -45, 45) && IsWithin(setup.rear.alignment.camber, -45, 45)
        && IsWithin(setup.front.alignment.toe, -45, 45) && IsWithin(setup.rear.alignment.toe, -45, 45)
        && IsWithin(setup.front.alignment.ackermann, -500, 500) && IsWithin(setup.front.alignment.steeringAngle, 0, 90)
        && IsWithin(setup.front.spacer, -1, 1) && IsWithin(setup.rear.spacer, -1, 1)
        && IsWithin(setup.front.antiRollBarStiffness, 0, 1e6f) && IsWithin(setup.rear.antiRollBarStiffness, 0, 1e6f);

    static bool Allows(in DampingSettings damping) => IsWithin(damping.rideHeight, 0, 2) && IsWithin(damping.stiffness, 0, 1e6f)
        && IsWithin(damping.bumpRate, 0, 1e6f) && IsWithin(damping.reboundRate, 0, 1e6f);

    static bool Allows(ICESystemData engine) =>
        engine.gearRatios is { Length: <= MostGears } gears && Array.TrueForAll(gears, static ratio => IsWithin(ratio, 0, 50))
        && IsWithin(engine.finalDriveRatio, 0, 50)
        && IsWithin(engine.baseTorque, 0, 20_000) && IsWithin(engine.peakTorqueNm, 0, 20_000) && IsWithin(engine.peakPowerHp, 0, 10_000)
        && IsWithin(engine.idleRPM, 0, 10_000) && IsWithin(engine.maxRPM, 0, 30_000)
        && IsWithin(engine.peakTorqueRpm, 0, 30_000) && IsWithin(engine.peakPowerRpm, 0, 30_000)
        && IsWithin(engine.intake, 0, 100) && IsWithin(engine.turbo, 0, 100) && IsWithin(engine.ecu, 0, 100)
        && IsWithin(engine.fuelSystem, 0, 100) && IsWithin(engine.exhaust, 0, 100) && IsWithin(engine.coolingSystem, 0, 100)
        && IsWithin(engine.fuelTankCapacity, 0, 1000) && IsWithin(engine.fuelConsumptionFactor, 0, 1000);

    static bool Allows(EVSystemData motor) =>
        IsWithin(motor.batteryCapacity, 0, 1000) && IsWithin(motor.motorPower, 0, 10_000) && IsWithin(motor.motorTorque, 0, 20_000)
        && IsWithin(motor.driveRatio, 0, 50) && IsWithin(motor.maxMotorRPM, 0, 100_000)
        && IsWithin(motor.regenBrakingStrength, 0, 10) && IsWithin(motor.motorEfficiency, 0, 10);

    /// <summary>Numbers of parts may be unknown: then the catalogues show the model's own.</summary>
    public static bool Allows(VisualData? looks) => looks is null
        || (looks.paints?.Length ?? 0) <= MostPaints && IsWithin(looks.brakeDiscDiameter, 0, 1000) && IsWithin(looks.brakeCaliperRotation, -Far, Far)
        && Allows(looks.vinyls) && Allows(looks.licensePlateVinyls) && Allows(looks.windowVinyls);

    static bool Allows(VinylDecalData?[]? decals) => decals is null || decals.Length <= MostDecals && Array.TrueForAll(decals, static decal => decal is null
        || IsNear(decal.position) && IsNear(decal.hitPoint) && IsNear(decal.hitNormal) && IsNear(new(decal.scale, 0)) && IsWithin(decal.rotation, -1e6f, 1e6f)
        && (decal.text?.Length ?? 0) <= LongestText);

    static bool IsNear(Vector3 place) => IsWithin(place.X, -Far, Far) && IsWithin(place.Y, -Far, Far) && IsWithin(place.Z, -Far, Far);
    static bool IsWithin(float value, float least, float most) => value >= least && value <= most; // false for what is no number
}
