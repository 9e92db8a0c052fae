using System.Text.Json.Serialization;

namespace Kestrava.Game.CarValues;

public enum VehicleType { ICE, EV } // combustion engine, electric motor

/// <summary>
/// Everything that defines one car, as stored in its save file. Field names are the keys of that file; a missing key leaves the default given here.
/// </summary>
[JsonObjectCreationHandling(JsonObjectCreationHandling.Populate)]
public sealed class CarValuesData
{
    public VehicleType vehicleType = VehicleType.ICE;

    // ---- aerodynamics
    public float dragCoefficient = 0.4f;
    public float frontalArea = 2; // m²
    public float downforceFactor = 1;

    // ---- chassis; for brakes and tires 1 is stock
    public float brakes = 1;
    public float tires = 1;
    public float weight = 1500; // kg
    public float wheelRadius = 0.35f; // m, of the rear wheels
    public float weightTransferRatio = 0.2f; // height of the centre of gravity over wheelbase

    public SuspensionSettings suspensionSettings = SuspensionSettings.Default;

    // ---- powertrain
    public float clutch = 1; // 1 is stock
    public int differential = 1; // part number: open 0, street 1, sport 2, pro 3, track 4, elite 5, race 6
    public int driveTrain = 1; // driven axles: front 0, rear 1, both 2

    // ---- engine; the file keeps only the one that fits the vehicle type
    public ICESystemData? iceSystem = new();
    public EVSystemData? evSystem = new();

    public VisualData? visual = new();

    // ---- what wears and runs out
    public FuelType fuelType = FuelCatalog.GetDefaultFuelType();
    public float currentFuelLiters;
    public byte grimeAmount; // 0 clean, 255 fully dirty
    public byte oilCondition = 255; // 255 fresh, 0 worn

    [JsonIgnore] public (FuelType, float, byte, byte) Condition
    {
        get => (fuelType, currentFuelLiters, grimeAmount, oilCondition);
        set => (fuelType, currentFuelLiters, grimeAmount, oilCondition) = value;
    }

    /// <summary>UTC ticks of the last change of the condition by driving or service. The latest one among the player's devices counts.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingDefault)] public long conditionChanged;

    public float nitroCapacity = 100;
    public float nitroRechargeRate = 5;
    public float nitroPowerScale = 1.25f; // of the torque, while nitro fires

    /// <summary>The upgrades of the car; set only while it is sent to the server or received from it. The save keeps them beside these values.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public UpgradesData? upgrades;

    /// <summary>UTC ticks of the owner's last choice of looks, and of upgrades and suspension. The latest choice among the owner's devices counts.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingDefault)] public long looksChosen, buildChosen;

    /// <summary>
    /// Earlier values of <see cref="looksChosen"/>, the latest last. A save that still has one of them is merely out of date, not a different choice.
    /// </summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public long[]? earlierLooks;

    /// <summary>Marks a car that was rebuilt after its file was lost, so any other version of it is preferred. A car that was never changed has 0.</summary>
    public const long NeverChosen = -1;

    /// <summary>The copy shares the looks with the original.</summary>
    public CarValuesData Clone()
    {
        var copy = (CarValuesData)MemberwiseClone();
        (copy.iceSystem, copy.evSystem) = (iceSystem?.Clone(), evSystem?.Clone());
        return copy;
    }

    public bool IsDriveReady() => CarDriveReady.IsReady(this);
}
