namespace Kestrava.Game.CarValues;

/// <summary>A combustion engine and its gearbox.</summary>
public sealed class ICESystemData
{
    public float[]? gearRatios; // forward gears, first gear first
    public float finalDriveRatio = 3.5f; // a higher ratio accelerates better but lowers the top speed
    public float baseTorque = 350; // N·m; scales the whole torque curve
    public float idleRPM = 800;
    public float maxRPM = 7000; // where the limiter cuts in

    // ---- the two peaks at the crank, which shape the torque curve
    public float peakTorqueNm;
    public float peakTorqueRpm;
    public float peakPowerHp;
    public float peakPowerRpm;

    // ---- what upgrades multiply; 1 is stock
    public float intake = 1;
    public float turbo = 1;
    public float ecu = 1;
    public float fuelSystem = 1;
    public float exhaust = 1;
    public float coolingSystem = 1;

    public float fuelTankCapacity = 60; // litres
    public float fuelConsumptionFactor = 10;

    /// <summary>The copy shares the gear ratios with the original, so they must not be changed in place.</summary>
    public ICESystemData Clone() => (ICESystemData)MemberwiseClone();
}
