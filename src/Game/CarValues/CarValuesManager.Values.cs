using System.Numerics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving.Suspension;

namespace Kestrava.Game.CarValues;

/// <summary>
/// The values themselves, in the order of the replicated state. Each belongs to a group of changes and has a plain copy for the time outside a room.
/// </summary>
public sealed partial class CarValuesManager
{
    // ---- the document itself

    [Replicated(OnChanged = nameof(HearInitialized))] internal partial byte NetworkedIsInitialized { get; set; }
    [Replicated] internal partial ushort NetworkedChangeFlags { get; set; }
    [Replicated(OnChanged = nameof(HearChangeSerial))] internal partial ushort NetworkedChangeSerial { get; set; }

    // ---- drive and air

    [Replicated] internal partial VehicleType NetworkedVehicleType { get; set; }
    readonly SyncedProperty<VehicleType> vehicleType = new(CHASSIS_FLAG, c => c.NetworkedVehicleType, (c, v) => c.NetworkedVehicleType = v);
    public VehicleType VehicleType { get => vehicleType.GetValue(this); set => vehicleType.SetValue(this, value); }

    [Replicated] internal partial float NetworkedDragCoefficient { get; set; }
    readonly SyncedProperty<float> dragCoefficient = new(AERODYNAMICS_FLAG,
        c => c.NetworkedDragCoefficient, (c, v) => c.NetworkedDragCoefficient = v);
    public float DragCoefficient { get => dragCoefficient.GetValue(this); set => dragCoefficient.SetValue(this, value); }

    [Replicated] internal partial float NetworkedFrontalArea { get; set; }
    readonly SyncedProperty<float> frontalArea = new(AERODYNAMICS_FLAG,
        c => c.NetworkedFrontalArea, (c, v) => c.NetworkedFrontalArea = v, 2);
    public float FrontalArea { get => frontalArea.GetValue(this); set => frontalArea.SetValue(this, value); }

    [Replicated] internal partial float NetworkedDownforceFactor { get; set; }
    readonly SyncedProperty<float> downforceFactor = new(AERODYNAMICS_FLAG,
        c => c.NetworkedDownforceFactor, (c, v) => c.NetworkedDownforceFactor = v);
    public float DownforceFactor { get => downforceFactor.GetValue(this); set => downforceFactor.SetValue(this, value); }

    // ---- chassis

    [Replicated] internal partial float NetworkedBrakes { get; set; }
    readonly SyncedProperty<float> brakes = new(CHASSIS_FLAG, c => c.NetworkedBrakes, (c, v) => c.NetworkedBrakes = v);
    public float Brakes { get => brakes.GetValue(this); set => brakes.SetValue(this, value); }

    [Replicated] internal partial float NetworkedTires { get; set; }
    readonly SyncedProperty<float> tires = new(CHASSIS_FLAG, c => c.NetworkedTires, (c, v) => c.NetworkedTires = v);
    public float Tires { get => tires.GetValue(this); set => tires.SetValue(this, value); }

    [Replicated] internal partial float NetworkedWeight { get; set; }
    readonly SyncedProperty<float> weight = new(CHASSIS_FLAG, c => c.NetworkedWeight, (c, v) => c.NetworkedWeight = v);
    public float Weight { get => weight.GetValue(this); set => weight.SetValue(this, value); }

    [Replicated] internal partial float NetworkedWheelRadius { get; set; }
    readonly SyncedProperty<float> wheelRadius = new(CHASSIS_FLAG, c => c.NetworkedWheelRadius, (c, v) => c.NetworkedWheelRadius = v);
    public float WheelRadius { get => wheelRadius.GetValue(this); set => wheelRadius.SetValue(this, value); }

    [Replicated] internal partial SuspensionSettings NetworkedSuspensionSettings { get; set; }
    readonly SyncedProperty<SuspensionSettings> suspensionSettings = new(SUSPENSION_FLAG,
        c => c.NetworkedSuspensionSettings, (c, v) => c.NetworkedSuspensionSettings = v);
    public SuspensionSettings SuspensionSettings { get => suspensionSettings.GetValue(this); set => suspensionSettings.SetValue(this, value); }

    // ---- powertrain and gearbox

    [Replicated] internal partial float NetworkedClutch { get; set; }
    readonly SyncedProperty<float> clutch = new(POWERTRAIN_FLAG, c => c.NetworkedClutch, (c, v) => c.NetworkedClutch = v);
    public float Clutch { get => clutch.GetValue(this); set => clutch.SetValue(this, value); }

    [Replicated] internal partial int NetworkedDifferential { get; set; }
    readonly SyncedProperty<int> differential = new(POWERTRAIN_FLAG, c => c.NetworkedDifferential, (c, v) => c.NetworkedDifferential = v);
    public int Differential { get => differential.GetValue(this); set => differential.SetValue(this, value); }

    [Replicated] internal partial int NetworkedDriveTrain { get; set; }
    readonly SyncedProperty<int> driveTrain = new(POWERTRAIN_FLAG, c => c.NetworkedDriveTrain, (c, v) => c.NetworkedDriveTrain = v);
    public int DriveTrain { get => driveTrain.GetValue(this); set => driveTrain.SetValue(this, value); }

    [Replicated] internal partial float NetworkedFinalDriveRatio { get; set; }
    readonly SyncedProperty<float> finalDriveRatio = new(TRANSMISSION_FLAG,
        c => c.NetworkedFinalDriveRatio, (c, v) => c.NetworkedFinalDriveRatio = v);
    public float FinalDriveRatio { get => finalDriveRatio.GetValue(this); set => finalDriveRatio.SetValue(this, value); }

    [Replicated, Capacity(MaxCustomGearRatios)] internal partial ReplicatedArray<float> NetworkedCustomGearRatios { get; }

    // ---- paints

    [Replicated, Capacity(MaxPaintSlots)] internal partial ReplicatedArray<PaintData> NetworkedPaints { get; }
    [Replicated] internal partial byte NetworkedPaintCount { get; set; }

    // ---- wheels

    [Replicated] internal partial WheelConfig NetworkedFrontWheel { get; set; }
    readonly SyncedProperty<WheelConfig> frontWheel = new(RIM_FLAG | TIRE_FLAG,
        c => c.NetworkedFrontWheel, (c, v) => c.NetworkedFrontWheel = v);
    public WheelConfig FrontWheel { get => frontWheel.GetValue(this); set => frontWheel.SetValue(this, value); }

    [Replicated] internal partial WheelConfig NetworkedRearWheel { get; set; }
    readonly SyncedProperty<WheelConfig> rearWheel = new(RIM_FLAG | TIRE_FLAG,
        c => c.NetworkedRearWheel, (c, v) => c.NetworkedRearWheel = v);
    public WheelConfig RearWheel { get => rearWheel.GetValue(this); set => rearWheel.SetValue(this, value); }

    // ---- body kit

    [Replicated] internal partial int NetworkedFrontBumperId { get; set; }
    readonly SyncedProperty<int> frontBumperId = new(BODYKIT_FLAG, c => c.NetworkedFrontBumperId, (c, v) => c.NetworkedFrontBumperId = v);
    public int FrontBumperId { get => frontBumperId.GetValue(this); set => frontBumperId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedRearBumperId { get; set; }
    readonly SyncedProperty<int> rearBumperId = new(BODYKIT_FLAG, c => c.NetworkedRearBumperId, (c, v) => c.NetworkedRearBumperId = v);
    public int RearBumperId { get => rearBumperId.GetValue(this); set => rearBumperId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedSideSkirtId { get; set; }
    readonly SyncedProperty<int> sideSkirtId = new(BODYKIT_FLAG, c => c.NetworkedSideSkirtId, (c, v) => c.NetworkedSideSkirtId = v);
    public int SideSkirtId { get => sideSkirtId.GetValue(this); set => sideSkirtId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedHoodId { get; set; }
    readonly SyncedProperty<int> hoodId = new(BODYKIT_FLAG, c => c.NetworkedHoodId, (c, v) => c.NetworkedHoodId = v);
    public int HoodId { get => hoodId.GetValue(this); set => hoodId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedFenderId { get; set; }
    readonly SyncedProperty<int> fenderId = new(BODYKIT_FLAG, c => c.NetworkedFenderId, (c, v) => c.NetworkedFenderId = v);
    public int FenderId { get => fenderId.GetValue(this); set => fenderId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedSpoilerId { get; set; }
    readonly SyncedProperty<int> spoilerId = new(SPOILER_FLAG, c => c.NetworkedSpoilerId, (c, v) => c.NetworkedSpoilerId = v);
    public int SpoilerId { get => spoilerId.GetValue(this); set => spoilerId.SetValue(this, value); }

    // ---- brakes

    [Replicated] internal partial int NetworkedBrakeDiscId { get; set; }
    readonly SyncedProperty<int> brakeDiscId = new(BRAKE_FLAG, c => c.NetworkedBrakeDiscId, (c, v) => c.NetworkedBrakeDiscId = v);
    public int BrakeDiscId { get => brakeDiscId.GetValue(this); set => brakeDiscId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedBrakeCaliperId { get; set; }
    readonly SyncedProperty<int> brakeCaliperId = new(BRAKE_FLAG, c => c.NetworkedBrakeCaliperId, (c, v) => c.NetworkedBrakeCaliperId = v);
    public int BrakeCaliperId { get => brakeCaliperId.GetValue(this); set => brakeCaliperId.SetValue(this, value); }

    [Replicated] internal partial float NetworkedBrakeDiscDiameter { get; set; }
    readonly SyncedProperty<float> brakeDiscDiameter = new(BRAKE_FLAG,
        c => c.NetworkedBrakeDiscDiameter, (c, v) => c.NetworkedBrakeDiscDiameter = v);
    public float BrakeDiscDiameter { get => brakeDiscDiameter.GetValue(this); set => brakeDiscDiameter.SetValue(this, value); }

    [Replicated] internal partial float NetworkedBrakeCaliperRotation { get; set; }
    readonly SyncedProperty<float> brakeCaliperRotation = new(BRAKE_FLAG,
        c => c.NetworkedBrakeCaliperRotation, (c, v) => c.NetworkedBrakeCaliperRotation = v);
    public float BrakeCaliperRotation { get => brakeCaliperRotation.GetValue(this); set => brakeCaliperRotation.SetValue(this, value); }

    // ---- what is screwed on

    [Replicated] internal partial int NetworkedLicensePlateId { get; set; }
    readonly SyncedProperty<int> licensePlateId = new(LICENSEPLATE_FLAG,
        c => c.NetworkedLicensePlateId, (c, v) => c.NetworkedLicensePlateId = v);
    public int LicensePlateId { get => licensePlateId.GetValue(this); set => licensePlateId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedExhaustId { get; set; }
    readonly SyncedProperty<int> exhaustId = new(PARTS_FLAG, c => c.NetworkedExhaustId, (c, v) => c.NetworkedExhaustId = v);
    public int ExhaustId { get => exhaustId.GetValue(this); set => exhaustId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedTowbarId { get; set; }
    readonly SyncedProperty<int> towbarId = new(PARTS_FLAG, c => c.NetworkedTowbarId, (c, v) => c.NetworkedTowbarId = v, -1);
    public int TowbarId { get => towbarId.GetValue(this); set => towbarId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedFrontHoodId { get; set; }
    readonly SyncedProperty<int> frontHoodId = new(PARTS_FLAG, c => c.NetworkedFrontHoodId, (c, v) => c.NetworkedFrontHoodId = v, -1);
    public int FrontHoodId { get => frontHoodId.GetValue(this); set => frontHoodId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedHeadHoodId { get; set; }
    readonly SyncedProperty<int> headHoodId = new(PARTS_FLAG, c => c.NetworkedHeadHoodId, (c, v) => c.NetworkedHeadHoodId = v, -1);
    public int HeadHoodId { get => headHoodId.GetValue(this); set => headHoodId.SetValue(this, value); }

    // ---- lights and flag

    [Replicated] internal partial int NetworkedStrobeLightId { get; set; }
    readonly SyncedProperty<int> strobeLightId = new(LIGHTS_FLAG, c => c.NetworkedStrobeLightId, (c, v) => c.NetworkedStrobeLightId = v);
    public int StrobeLightId { get => strobeLightId.GetValue(this); set => strobeLightId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedLightbarId { get; set; }
    readonly SyncedProperty<int> lightbarId = new(LIGHTS_FLAG, c => c.NetworkedLightbarId, (c, v) => c.NetworkedLightbarId = v);
    public int LightbarId { get => lightbarId.GetValue(this); set => lightbarId.SetValue(this, value); }

    [Replicated] internal partial int NetworkedStrobeGroupMask { get; set; }
    readonly SyncedProperty<int> strobeGroupMask = new(LIGHTS_FLAG,
        c => c.NetworkedStrobeGroupMask, (c, v) => c.NetworkedStrobeGroupMask = v);
    public int StrobeGroupMask { get => strobeGroupMask.GetValue(this); set => strobeGroupMask.SetValue(this, value); }

    [Replicated] internal partial NetworkColor NetworkedStrobeLightColor { get; set; }
    readonly SyncedProperty<NetworkColor> strobeLightColor = new(LIGHTS_FLAG,
        c => c.NetworkedStrobeLightColor, (c, v) => c.NetworkedStrobeLightColor = v, NetworkColor.White);
    public Vector4 StrobeLightColor { get => strobeLightColor.GetValue(this).ToColor(); set => strobeLightColor.SetValue(this, new(value)); }

    [Replicated] internal partial int NetworkedNeonLightId { get; set; }
    readonly SyncedProperty<int> neonLightId = new(LIGHTS_FLAG, c => c.NetworkedNeonLightId, (c, v) => c.NetworkedNeonLightId = v, -1);
    public int NeonLightId { get => neonLightId.GetValue(this); set => neonLightId.SetValue(this, value); }

    [Replicated] internal partial NetworkColor NetworkedNeonLightColor { get; set; }
    readonly SyncedProperty<NetworkColor> neonLightColor = new(LIGHTS_FLAG,
        c => c.NetworkedNeonLightColor, (c, v) => c.NetworkedNeonLightColor = v, NetworkColor.White);
    public Vector4 NeonLightColor { get => neonLightColor.GetValue(this).ToColor(); set => neonLightColor.SetValue(this, new(value)); }

    [Replicated] internal partial int NetworkedFlagId { get; set; }
    readonly SyncedProperty<int> flagId = new(LIGHTS_FLAG, c => c.NetworkedFlagId, (c, v) => c.NetworkedFlagId = v, -1);
    public int FlagId { get => flagId.GetValue(this); set => flagId.SetValue(this, value); }

    // ---- painted axis of the rims, and the server's ids of the baked decals

    [Replicated] internal partial byte NetworkedRimPaintAxis { get; set; }
    readonly SyncedProperty<byte> rimPaintAxis = new(0, c => c.NetworkedRimPaintAxis, (c, v) => c.NetworkedRimPaintAxis = v);
    public byte RimPaintAxis { get => rimPaintAxis.GetValue(this); set => rimPaintAxis.SetValue(this, value); }

    [Replicated(OnChanged = nameof(HearVinylTexture)), Characters(8)] internal partial string NetworkedVinylTextureId { get; set; }
    readonly SyncedProperty<string> vinylTextureId = new(0, c => c.NetworkedVinylTextureId, (c, v) => c.NetworkedVinylTextureId = v, "");
    public string VinylTextureId { get => vinylTextureId.GetValue(this); set => vinylTextureId.SetValue(this, value); }

    [Replicated(OnChanged = nameof(HearLicensePlateVinylTexture)), Characters(8)]
    internal partial string NetworkedLicensePlateVinylTextureId { get; set; }
    readonly SyncedProperty<string> licensePlateVinylTextureId = new(0,
        c => c.NetworkedLicensePlateVinylTextureId, (c, v) => c.NetworkedLicensePlateVinylTextureId = v, "");
    public string LicensePlateVinylTextureId
    {
        get => licensePlateVinylTextureId.GetValue(this);
        set => licensePlateVinylTextureId.SetValue(this, value);
    }

    [Replicated(OnChanged = nameof(HearWindowVinylTexture)), Characters(8)]
    internal partial string NetworkedWindowVinylTextureId { get; set; }
    readonly SyncedProperty<string> windowVinylTextureId = new(0,
        c => c.NetworkedWindowVinylTextureId, (c, v) => c.NetworkedWindowVinylTextureId = v, "");
    public string WindowVinylTextureId { get => windowVinylTextureId.GetValue(this); set => windowVinylTextureId.SetValue(this, value); }

    // ---- combustion engine

    [Replicated] internal partial float NetworkedIdleRPM { get; set; }
    readonly SyncedProperty<float> idleRPM = new(ENGINE_FLAG, c => c.NetworkedIdleRPM, (c, v) => c.NetworkedIdleRPM = v);
    public float IdleRPM { get => idleRPM.GetValue(this); set => idleRPM.SetValue(this, value); }

    [Replicated] internal partial float NetworkedMaxRPM { get; set; }
    readonly SyncedProperty<float> maxRPM = new(ENGINE_FLAG, c => c.NetworkedMaxRPM, (c, v) => c.NetworkedMaxRPM = v, 7000);
    public float MaxRPM { get => maxRPM.GetValue(this); set => maxRPM.SetValue(this, value); }

    [Replicated] internal partial float NetworkedBaseTorque { get; set; }
    readonly SyncedProperty<float> baseTorque = new(ENGINE_FLAG, c => c.NetworkedBaseTorque, (c, v) => c.NetworkedBaseTorque = v);
    public float BaseTorque { get => baseTorque.GetValue(this); set => baseTorque.SetValue(this, value); }

    [Replicated] internal partial float NetworkedIntake { get; set; }
    readonly SyncedProperty<float> intake = new(ENGINE_FLAG, c => c.NetworkedIntake, (c, v) => c.NetworkedIntake = v);
    public float Intake { get => intake.GetValue(this); set => intake.SetValue(this, value); }

    [Replicated] internal partial float NetworkedTurbo { get; set; }
    readonly SyncedProperty<float> turbo = new(ENGINE_FLAG, c => c.NetworkedTurbo, (c, v) => c.NetworkedTurbo = v);
    public float Turbo { get => turbo.GetValue(this); set => turbo.SetValue(this, value); }

    [Replicated] internal partial float NetworkedECU { get; set; }
    readonly SyncedProperty<float> ecu = new(ENGINE_FLAG, c => c.NetworkedECU, (c, v) => c.NetworkedECU = v);
    public float ECU { get => ecu.GetValue(this); set => ecu.SetValue(this, value); }

    [Replicated] internal partial float NetworkedFuelSystem { get; set; }
    readonly SyncedProperty<float> fuelSystem = new(ENGINE_FLAG, c => c.NetworkedFuelSystem, (c, v) => c.NetworkedFuelSystem = v);
    public float FuelSystem { get => fuelSystem.GetValue(this); set => fuelSystem.SetValue(this, value); }

    [Replicated] internal partial float NetworkedExhaust { get; set; }
    readonly SyncedProperty<float> exhaust = new(ENGINE_FLAG, c => c.NetworkedExhaust, (c, v) => c.NetworkedExhaust = v);
    public float Exhaust { get => exhaust.GetValue(this); set => exhaust.SetValue(this, value); }

    [Replicated] internal partial float NetworkedCoolingSystem { get; set; }
    readonly SyncedProperty<float> coolingSystem = new(ENGINE_FLAG, c => c.NetworkedCoolingSystem, (c, v) => c.NetworkedCoolingSystem = v);
    public float CoolingSystem { get => coolingSystem.GetValue(this); set => coolingSystem.SetValue(this, value); }

    [Replicated] internal partial float NetworkedFuelTankCapacity { get; set; }
    readonly SyncedProperty<float> fuelTankCapacity = new(ENGINE_FLAG,
        c => c.NetworkedFuelTankCapacity, (c, v) => c.NetworkedFuelTankCapacity = v);
    public float FuelTankCapacity { get => fuelTankCapacity.GetValue(this); set => fuelTankCapacity.SetValue(this, value); }

    [Replicated] internal partial float NetworkedFuelConsumptionFactor { get; set; }
    readonly SyncedProperty<float> fuelConsumptionFactor = new(ENGINE_FLAG,
        c => c.NetworkedFuelConsumptionFactor, (c, v) => c.NetworkedFuelConsumptionFactor = v);
    public float FuelConsumptionFactor { get => fuelConsumptionFactor.GetValue(this); set => fuelConsumptionFactor.SetValue(this, value); }

    // ---- electric drive

    [Replicated] internal partial float NetworkedBatteryCapacity { get; set; }
    readonly SyncedProperty<float> batteryCapacity = new(ENGINE_FLAG,
        c => c.NetworkedBatteryCapacity, (c, v) => c.NetworkedBatteryCapacity = v);
    public float BatteryCapacity { get => batteryCapacity.GetValue(this); set => batteryCapacity.SetValue(this, value); }

    [Replicated] internal partial float NetworkedMotorPower { get; set; }
    readonly SyncedProperty<float> motorPower = new(ENGINE_FLAG, c => c.NetworkedMotorPower, (c, v) => c.NetworkedMotorPower = v);
    public float MotorPower { get => motorPower.GetValue(this); set => motorPower.SetValue(this, value); }

    [Replicated] internal partial float NetworkedMotorTorque { get; set; }
    readonly SyncedProperty<float> motorTorque = new(ENGINE_FLAG, c => c.NetworkedMotorTorque, (c, v) => c.NetworkedMotorTorque = v);
    public float MotorTorque { get => motorTorque.GetValue(this); set => motorTorque.SetValue(this, value); }

    [Replicated] internal partial float NetworkedEvDriveRatio { get; set; }
    readonly SyncedProperty<float> evDriveRatio = new(ENGINE_FLAG, c => c.NetworkedEvDriveRatio, (c, v) => c.NetworkedEvDriveRatio = v, 9);
    public float EvDriveRatio { get => evDriveRatio.GetValue(this); set => evDriveRatio.SetValue(this, value); }

    [Replicated] internal partial float NetworkedEvMaxMotorRPM { get; set; }
    readonly SyncedProperty<float> evMaxMotorRPM = new(ENGINE_FLAG,
        c => c.NetworkedEvMaxMotorRPM, (c, v) => c.NetworkedEvMaxMotorRPM = v, 15000);
    public float EvMaxMotorRPM { get => evMaxMotorRPM.GetValue(this); set => evMaxMotorRPM.SetValue(this, value); }

    [Replicated] internal partial float NetworkedRegenBrakingStrength { get; set; }
    readonly SyncedProperty<float> regenBrakingStrength = new(ENGINE_FLAG,
        c => c.NetworkedRegenBrakingStrength, (c, v) => c.NetworkedRegenBrakingStrength = v);
    public float RegenBrakingStrength { get => regenBrakingStrength.GetValue(this); set => regenBrakingStrength.SetValue(this, value); }

    [Replicated] internal partial float NetworkedMotorEfficiency { get; set; }
    readonly SyncedProperty<float> motorEfficiency = new(ENGINE_FLAG,
        c => c.NetworkedMotorEfficiency, (c, v) => c.NetworkedMotorEfficiency = v);
    public float MotorEfficiency { get => motorEfficiency.GetValue(this); set => motorEfficiency.SetValue(this, value); }

    // ---- what wears and runs out

    [Replicated(OnChanged = nameof(HearGrime))] internal partial byte NetworkedGrimeAmount { get; set; }
    readonly SyncedProperty<byte> grimeAmount = new(0, c => c.NetworkedGrimeAmount, (c, v) => c.NetworkedGrimeAmount = v);

    [Replicated] internal partial float NetworkedNitroCapacity { get; set; }
    [Replicated] internal partial float NetworkedNitroRechargeRate { get; set; }
    [Replicated] internal partial float NetworkedNitroPowerScale { get; set; }
    [Replicated(OnChanged = nameof(HearNitro))] internal partial bool NetworkedNitroActive { get; set; }
    [Replicated(OnChanged = nameof(HearFuelType))] internal partial FuelType NetworkedFuelType { get; set; }

    /// <summary>
    /// One value with two homes. In a room it stands in the replicated state, in menus in a plain copy; which one counts is decided at every access.
    /// </summary>
    sealed class SyncedProperty<T>(ushort changeFlag,
        Func<CarValuesManager, T> getNetworked, Action<CarValuesManager, T> setNetworked, T localValue = default!)
    {
        T localValue = localValue;

        public T GetValue(CarValuesManager manager) => manager.IsNetworkedMode ? getNetworked(manager) : localValue;

        /// <summary>Tells the group's listeners, here at once and elsewhere with the next tick. An equal value changes nothing.</summary>
        public void SetValue(CarValuesManager manager, T value)
        {
            if (SetValueSilent(manager, value) && changeFlag != 0) manager.HandleWrite(changeFlag);
        }

        /// <summary>Tells nobody. True when the value was another one.</summary>
        public bool SetValueSilent(CarValuesManager manager, T value)
        {
            if (EqualityComparer<T>.Default.Equals(GetValue(manager), value)) return false;
            if (manager.IsNetworkedMode) setNetworked(manager, value);
            else localValue = value;
            return true;
        }
    }
}
