/*
 * Declares the values of a car as replicated properties and ties each group of them to change
 * flags and to a field in a save record. In a room OwnWords returns null, and outside one it
 * returns a local array, so the same properties serve both modes. That array is made at the first
 * access and filled with starting values by WriteMenuDefaults, which itself writes through these
 * properties. Values with an OnChanged handler also report their own changes.
 */
using System.Numerics;
using Kestrava.Engine.Rooms;

namespace Kestrava.Game.CarValues;

/// <summary>
/// The values themselves, in the order of the replicated state. Each belongs to a group of changes, and is saved under its own name in one of the
/// records.
/// </summary>
[SavedIn(typeof(CarValuesData), typeof(ICESystemData), typeof(EVSystemData), typeof(VisualData))]
public sealed partial class CarValuesManager
{
    // ---- the document itself

    [Replicated(OnChanged = nameof(HearInitialized))] internal partial byte NetworkedIsInitialized { get; set; }
    /// <summary>
    /// One bit stands for each group of changes, so a ushort has room for sixteen, and several
    /// groups can be combined with |.
    /// </summary>
    [Replicated] internal partial ushort NetworkedChangeFlags { get; set; }
    /// <summary>
    /// This member has a change handler and the flags above have none, so it is a new serial that
    /// makes a peer react.
    /// </summary>
    [Replicated(OnChanged = nameof(HearChangeSerial))] internal partial ushort NetworkedChangeSerial { get; set; }

    // ---- vehicle type and aerodynamics

    [Replicated, CarValue(CHASSIS_FLAG)] public partial VehicleType VehicleType { get; set; }
    /// <summary>
    /// The three aerodynamic values share a flag of their own, while the vehicle type above is
    /// reported as a chassis change.
    /// </summary>
    [Replicated, CarValue(AERODYNAMICS_FLAG)] public partial float DragCoefficient { get; set; }
    [Replicated, CarValue(AERODYNAMICS_FLAG)] public partial float FrontalArea { get; set; }
    [Replicated, CarValue(AERODYNAMICS_FLAG)] public partial float DownforceFactor { get; set; }

    // ---- chassis

    [Replicated, CarValue(CHASSIS_FLAG)] public partial float Brakes { get; set; }
    [Replicated, CarValue(CHASSIS_FLAG)] public partial float Tires { get; set; }
    [Replicated, CarValue(CHASSIS_FLAG)] public partial float Weight { get; set; }
    [Replicated, CarValue(CHASSIS_FLAG)] public partial float WheelRadius { get; set; }
    /// <summary>
    /// This is a struct, so a single number cannot be set through the property. Copy the whole,
    /// change the copy and assign it back.
    /// </summary>
    [Replicated, CarValue(SUSPENSION_FLAG)] public partial SuspensionSettings SuspensionSettings { get; set; }

    // ---- powertrain and gearbox

    [Replicated, CarValue(POWERTRAIN_FLAG)] public partial float Clutch { get; set; }
    /// <summary>
    /// A part number and not a factor, unlike the clutch: the garage score counts 0 as the lowest
    /// and 5 as full marks.
    /// </summary>
    [Replicated, CarValue(POWERTRAIN_FLAG)] public partial int Differential { get; set; }
    [Replicated, CarValue(POWERTRAIN_FLAG)] public partial int DriveTrain { get; set; }
    /// <summary>
    /// Reported under the transmission flag, apart from the rest of the powertrain.
    /// </summary>
    [Replicated, CarValue(TRANSMISSION_FLAG)] public partial float FinalDriveRatio { get; set; }
    /// <summary>
    /// The array has a fixed capacity and no setter, so ratios are written into its elements. It
    /// carries no CarValue attribute and so names no change group here.
    /// </summary>
    [Replicated, Capacity(MaxCustomGearRatios)] internal partial ReplicatedArray<float> NetworkedCustomGearRatios { get; }

    // ---- paints

    [Replicated, Capacity(MaxPaintSlots)] internal partial ReplicatedArray<PaintData> NetworkedPaints { get; }
    /// <summary>
    /// Kept next to the paints because the array's capacity is fixed and does not tell how many
    /// slots are in use.
    /// </summary>
    [Replicated] public partial byte PaintCount { get; set; }

    // ---- wheels

    [Replicated, CarValue(RIM_FLAG | TIRE_FLAG)] public partial WheelConfig FrontWheel { get; set; }
    /// <summary>
    /// One WheelConfig covers rim and tire together, so a change to either is reported under both
    /// flags.
    /// </summary>
    [Replicated, CarValue(RIM_FLAG | TIRE_FLAG)] public partial WheelConfig RearWheel { get; set; }

    // ---- body kit

    [Replicated, CarValue(BODYKIT_FLAG)] public partial int FrontBumperId { get; set; }
    [Replicated, CarValue(BODYKIT_FLAG)] public partial int RearBumperId { get; set; }
    [Replicated, CarValue(BODYKIT_FLAG)] public partial int SideSkirtId { get; set; }
    [Replicated, CarValue(BODYKIT_FLAG)] public partial int HoodId { get; set; }
    [Replicated, CarValue(BODYKIT_FLAG)] public partial int FenderId { get; set; }
    /// <summary>
    /// The spoiler has its own flag, so it can be told apart from a change to the rest of the body
    /// kit.
    /// </summary>
    [Replicated, CarValue(SPOILER_FLAG)] public partial int SpoilerId { get; set; }

    // ---- brakes

    [Replicated, CarValue(BRAKE_FLAG)] public partial int BrakeDiscId { get; set; }
    [Replicated, CarValue(BRAKE_FLAG)] public partial int BrakeCaliperId { get; set; }
    [Replicated, CarValue(BRAKE_FLAG)] public partial float BrakeDiscDiameter { get; set; }
    [Replicated, CarValue(BRAKE_FLAG)] public partial float BrakeCaliperRotation { get; set; }

    // ---- attached parts

    [Replicated, CarValue(LICENSEPLATE_FLAG)] public partial int LicensePlateId { get; set; }
    [Replicated, CarValue(PARTS_FLAG)] public partial int ExhaustId { get; set; }
    [Replicated, CarValue(PARTS_FLAG)] public partial int TowbarId { get; set; }
    [Replicated, CarValue(PARTS_FLAG)] public partial int FrontHoodId { get; set; }
    [Replicated, CarValue(PARTS_FLAG)] public partial int HeadHoodId { get; set; }

    // ---- lights and flag

    [Replicated, CarValue(LIGHTS_FLAG)] public partial int StrobeLightId { get; set; }
    [Replicated, CarValue(LIGHTS_FLAG)] public partial int LightbarId { get; set; }
    [Replicated, CarValue(LIGHTS_FLAG)] public partial int StrobeGroupMask { get; set; }
    /// <summary>
    /// Travels as four bytes instead of four floats. Other code uses StrobeLightColor, which
    /// converts in both directions.
    /// </summary>
    [Replicated, CarValue(LIGHTS_FLAG)] internal partial NetworkColor NetworkedStrobeLightColor { get; set; }

    [Replicated, CarValue(LIGHTS_FLAG)] public partial int NeonLightId { get; set; }
    [Replicated, CarValue(LIGHTS_FLAG)] internal partial NetworkColor NetworkedNeonLightColor { get; set; }

    [Replicated, CarValue(LIGHTS_FLAG)] public partial int FlagId { get; set; }

    /// <summary>
    /// Channels are rounded to bytes, so a colour may not read back exactly as it was set: 0.5
    /// becomes 127/255 = 0.498 or 128/255 = 0.502. Don't compare it with the assigned value for
    /// equality.
    /// </summary>
    public Vector4 StrobeLightColor { get => NetworkedStrobeLightColor.ToColor(); set => NetworkedStrobeLightColor = new(value); }
    public Vector4 NeonLightColor { get => NetworkedNeonLightColor.ToColor(); set => NetworkedNeonLightColor = new(value); }

    // ---- painted axis of the rims, and the server's ids of the baked decals

    [Replicated, CarValue(RIM_FLAG)] public partial byte RimPaintAxis { get; set; }
    /// <summary>
    /// These three ids belong to no change group (None). Each has its own handler instead, so a new
    /// decal is noticed without any flag. An id has room for 8 characters.
    /// </summary>
    [Replicated(OnChanged = nameof(HearVinylTexture)), Characters(8), CarValue(None)]
    public partial string VinylTextureId { get; set; }
    [Replicated(OnChanged = nameof(HearLicensePlateVinylTexture)), Characters(8), CarValue(None)]
    public partial string LicensePlateVinylTextureId { get; set; }
    [Replicated(OnChanged = nameof(HearWindowVinylTexture)), Characters(8), CarValue(None)]
    public partial string WindowVinylTextureId { get; set; }

    // ---- combustion engine

    [Replicated, CarValue(ENGINE_FLAG)] public partial float IdleRPM { get; set; }
    /// <summary>
    /// Combustion and electric values share the engine flag, so a listener must look at VehicleType
    /// to know which set counts.
    /// </summary>
    [Replicated, CarValue(ENGINE_FLAG)] public partial float MaxRPM { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float BaseTorque { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float Intake { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float Turbo { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float ECU { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float FuelSystem { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float Exhaust { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float CoolingSystem { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float FuelTankCapacity { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float FuelConsumptionFactor { get; set; }

    // ---- electric drive

    [Replicated, CarValue(ENGINE_FLAG)] public partial float BatteryCapacity { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float MotorPower { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float MotorTorque { get; set; }
    /// <summary>
    /// The saved field has another name than the property, so SavedAs links them. With nameof,
    /// renaming the field in EVSystemData without changing this line fails to compile.
    /// </summary>
    [Replicated, CarValue(ENGINE_FLAG, SavedAs = nameof(EVSystemData.driveRatio))] public partial float EvDriveRatio { get; set; }
    [Replicated, CarValue(ENGINE_FLAG, SavedAs = nameof(EVSystemData.maxMotorRPM))] public partial float EvMaxMotorRPM { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float RegenBrakingStrength { get; set; }
    [Replicated, CarValue(ENGINE_FLAG)] public partial float MotorEfficiency { get; set; }

    // ---- what wears and runs out

    [Replicated(OnChanged = nameof(HearGrime))] internal partial byte NetworkedGrimeAmount { get; set; }
    /// <summary>
    /// The three tank values have no handler, so a change to them alone calls nothing here;
    /// NitroActive below does have one.
    /// </summary>
    [Replicated] internal partial float NetworkedNitroCapacity { get; set; }
    [Replicated] internal partial float NetworkedNitroRechargeRate { get; set; }
    [Replicated] internal partial float NetworkedNitroPowerScale { get; set; }
    [Replicated(OnChanged = nameof(HearNitro))] public partial bool NitroActive { get; set; }
    [Replicated(OnChanged = nameof(HearFuelType))] internal partial FuelType NetworkedFuelType { get; set; }

    // ---- outside a room the same properties are stored in an array of this document

    uint[]? wordsInMenu;

    /// <summary>
    /// The array is created lazily: the first access outside a room runs WriteMenuDefaults, and
    /// later ones get the same array. This getter does not clear it in a room.
    /// </summary>
    protected override uint[]? OwnWords => IsNetworkedMode ? null : wordsInMenu ?? WriteMenuDefaults();

    /// <summary>The values until the first car is loaded.</summary>
    uint[] WriteMenuDefaults()
    {
        // The field must be set before any property is written. The setters below reach their
        // storage through OwnWords, which would call this method again, without end, if
        // wordsInMenu were still null.
        var words = wordsInMenu = new uint[CountOfWords];
        // A mere read of a property can lead here, so the defaults are written inside Silently and
        // not as ordinary edits.
        Silently(() =>
        {
            (FrontalArea, MaxRPM, EvDriveRatio, EvMaxMotorRPM) = (2, 7000, 9, 15000);
            // A new array holds zeros, so only ids that start at -1 are written. Others, such as
            // SpoilerId, start at 0.
            TowbarId = FrontHoodId = HeadHoodId = NeonLightId = FlagId = -1;
            // Left at zero, both colours would be black with an alpha of 0.
            NetworkedStrobeLightColor = NetworkedNeonLightColor = NetworkColor.White;
            SetNitroTank(capacity: 100, rechargeRate: 5, powerScale: 1.25f);
            // Zero would mean Octane92, while the catalogue's default is Octane95.
            NetworkedFuelType = FuelCatalog.GetDefaultFuelType();
        });
        return words;
    }
}
