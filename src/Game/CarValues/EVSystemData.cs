/*
 * Holds the saved numbers of an electric drive; its defaults also serve the garage score when a
 * car has no such record.
 */
namespace Kestrava.Game.CarValues;

/// <summary>An electric drive.</summary>
public sealed class EVSystemData
{
    public float batteryCapacity = 75; // kWh
    public float motorPower = 300; // kW
    public float motorTorque = 500; // N·m
    public float driveRatio = 9;
    public float maxMotorRPM = 15000;
    public float regenBrakingStrength = 0.3f;
    public float motorEfficiency = 0.95f;

    /// <summary>
    /// Every field is a float, so this shallow copy shares nothing with the original.
    /// </summary>
    public EVSystemData Clone() => (EVSystemData)MemberwiseClone();
}
