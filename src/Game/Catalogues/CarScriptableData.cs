using System.Numerics;
using System.Text.Json.Serialization;
using Kestrava.Engine.Interface;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Catalogues;

/// <summary>One car model as it leaves the factory. The tables in <c>content/cars</c> have these field names.</summary>
public sealed class CarScriptableData
{
    public string carId = ""; // part of the names of saves and of the baked model, so it must never change
    public string carName = "";
    public StoreItem? store;
    public VehicleType vehicleType = VehicleType.ICE;

    public float dragCoefficient = 0.4f;
    public float frontalArea = 2; // m²
    public float downforceFactor = 1;
    public float brakes = 1;
    public float tires = 1;
    public float weight = 1500; // kg
    public float wheelRadius = 0.35f; // m
    public float weightTransferRatio = 0.2f; // height of the centre of gravity over wheelbase: 0.16 low sports car, 0.25 saloon, 0.32 truck

    // ---- stance: degrees, per cent for Ackermann, metres for the ride height
    public float frontCamber;
    public float frontToe;
    public float frontAckermann = 100;
    public float frontSteeringAngle = 30;
    public float frontRideHeight = 0.35f;
    public float rearCamber;
    public float rearToe;
    public float rearRideHeight = 0.35f;

    public float clutch = 1;
    public int differential = 1; // part number: open 0, street 1, sport 2, pro 3, track 4, elite 5, race 6
    public int driveTrain; // driven axles: front 0, rear 1, both 2

    // ---- looks and stock parts, by their ids in the catalogues
    public List<PaintConfiguration>? paints; // one for each paint group of the body
    public int rimId;
    public int tireWidth = 235; // mm
    public int tireAspectRatio = 25; // per cent
    public int tireDiameter = 19; // inches
    public float brakeDiscDiameter = 245; // mm
    public int spoilerId = -1; // −2 none, −1 the model's own
    public int brakeDiscId;
    public int brakeCaliperId;
    public int exhaustId;
    public BodyKitDatabase? bodyKitDatabase;

    public ICESystemData iceSystem = new();
    public EVSystemData evSystem = new();

    // ---- measured on the baked model, to set the car down on its wheels
    public bool spawnInfoBaked;
    public float bakedRigidbodyMass;
    public List<WheelSpawnAnchor>? bakedWheelAnchors;

    /// <summary>Of the maker.</summary>
    [JsonIgnore] public Icon? carLogo => MakerLogos.Of(carName);

    public bool IsDefaultRim(int rimNetId) => rimNetId == rimId;

    /// <summary>The values of a new car of this model.</summary>
    public CarValuesData ToCarValuesData()
    {
        var values = new CarValuesData
        {
            vehicleType = vehicleType,
            dragCoefficient = dragCoefficient,
            frontalArea = frontalArea,
            downforceFactor = downforceFactor,
            brakes = brakes,
            tires = tires,
            weight = weight,
            wheelRadius = wheelRadius,
            weightTransferRatio = weightTransferRatio,
            suspensionSettings = ToStockSuspensionSettings(),
            clutch = clutch,
            differential = differential,
            driveTrain = driveTrain,
        };
        if (vehicleType == VehicleType.ICE)
        {
            values.iceSystem = iceSystem.Clone();
            values.fuelType = FuelCatalog.GetDefaultFuelType();
            values.currentFuelLiters = iceSystem.fuelTankCapacity;
        }
        else values.evSystem = evSystem.Clone();
        DressAsNew(values.visual!);
        return values;
    }

    void DressAsNew(VisualData visual)
    {
        if (paints is { Count: > 0 }) visual.paints = [.. paints.Select(static paint => paint.ToSaved())];
        visual.frontWheel = visual.rearWheel = new(rimId, tireWidth, tireAspectRatio, tireDiameter);
        visual.brakeDiscDiameter = brakeDiscDiameter;
        visual.spoilerId = spoilerId;
        visual.brakeDiscId = brakeDiscId;
        visual.brakeCaliperId = brakeCaliperId;
        visual.exhaustId = exhaustId;
    }

    public SuspensionSettings ToStockSuspensionSettings()
    {
        var settings = SuspensionSettings.Default;
        settings.front.alignment = new(frontCamber, frontToe, frontAckermann, frontSteeringAngle);
        settings.front.damping.rideHeight = frontRideHeight;
        settings.rear.alignment = new(rearCamber, rearToe);
        settings.rear.damping.rideHeight = rearRideHeight;
        return settings;
    }
}

/// <summary>The factory paint of one group of surfaces.</summary>
public record struct PaintConfiguration(NetworkColor color, MaterialType material, BaseMaterialType baseMaterial)
{
    public readonly PaintDataJson ToSaved() =>
        new() { colorHex = color.ToHex(), material = material, baseMaterial = baseMaterial, customMaterialId = "" };
}

/// <summary>Where a wheel's suspension hangs on the body, and the share of the weight that rests on it.</summary>
public record struct WheelSpawnAnchor(Vector3 localPosition, bool isFront, float weightShare);
