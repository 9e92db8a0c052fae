using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Foundation;

/// <summary>One car model of the catalogue: what every new car of its kind starts with.</summary>
public sealed class CarScriptableData
{
    public string carId = ""; // never changes once players own the car
    public string carName = "";
    public VehicleType vehicleType = VehicleType.ICE;

    public float dragCoefficient = 0.4f;
    public float frontalArea = 2; // m²
    public float downforceFactor = 1;
    public float brakes = 1;
    public float tires = 1;
    public float weight = 1500; // kg
    public float wheelRadius = 0.35f; // m
    public float weightTransferRatio = 0.2f; // low sports car 0.16, saloon 0.25, truck 0.32

    // ---- suspension: degrees, per cent for the Ackermann share, metres for the ride heights
    public float frontCamber, frontToe, frontAckermann = 100, frontSteeringAngle = 30, frontRideHeight = 0.35f;
    public float rearCamber, rearToe, rearRideHeight = 0.35f;

    public float clutch = 1;
    public int differential = 1;
    public int driveTrain; // front 0, rear 1, both 2

    // ---- looks
    public PaintConfiguration[] paints = [];
    public int rimId;
    public int tireWidth = 235; // mm
    public int tireAspectRatio = 25; // per cent
    public int tireDiameter = 19; // inches
    public float brakeDiscDiameter = 245; // mm
    public int spoilerId = -1;
    public int brakeDiscId, brakeCaliperId, exhaustId;

    public ICESystemData iceSystem = new();
    public EVSystemData evSystem = new();

    /// <summary>The values of a new car. Only the gear ratios are shared with the model.</summary>
    public CarValuesData ToCarValuesData()
    {
        var wheel = new WheelConfig(rimId, tireWidth, tireAspectRatio, tireDiameter);
        var values = new CarValuesData
        {
            vehicleType = vehicleType, dragCoefficient = dragCoefficient, frontalArea = frontalArea, downforceFactor = downforceFactor,
            brakes = brakes, tires = tires, weight = weight, wheelRadius = wheelRadius, weightTransferRatio = weightTransferRatio,
            suspensionSettings = ToStockSuspensionSettings(), clutch = clutch, differential = differential, driveTrain = driveTrain,
            visual = new()
            {
                paints = Array.ConvertAll(paints, static paint => paint.ToSaved()), frontWheel = wheel, rearWheel = wheel,
                brakeDiscDiameter = brakeDiscDiameter, spoilerId = spoilerId,
                brakeDiscId = brakeDiscId, brakeCaliperId = brakeCaliperId, exhaustId = exhaustId,
            },
        };
        if (vehicleType == VehicleType.ICE)
        {
            values.iceSystem = iceSystem.Clone();
            values.currentFuelLiters = iceSystem.fuelTankCapacity;
        }
        else values.evSystem = evSystem.Clone();
        return values;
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

/// <summary>The paint of one group of surfaces, as the car is sold.</summary>
public sealed record PaintConfiguration(NetworkColor color, MaterialType material, BaseMaterialType baseMaterial)
{
    public PaintDataJson ToSaved() => new(new PaintData(color, material, baseMaterial));
}
