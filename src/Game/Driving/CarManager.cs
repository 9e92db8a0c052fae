using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Parts;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Driving.Dents;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Recovery;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Driving.Suspension;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Roadside.Props;
using Kestrava.Game.Sounds;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.Driving;

/// <summary>
/// The hub of one car: its components find each other here, and the state that every peer must see at once (lights, ignition, steering, gear and
/// throttle) is replicated here. Only the peer that simulates the car writes it.
/// </summary>
public sealed partial class CarManager : NetworkedComponent
{
    // ---- Car-Specific Network Properties

    [Replicated(OnChanged = nameof(ShowSignals))] public partial bool LeftSignal { get; private set; }
    [Replicated(OnChanged = nameof(ShowSignals))] public partial bool RightSignal { get; private set; }
    [Replicated(OnChanged = nameof(ShowSignals))] public partial bool HazardLight { get; private set; }
    [Replicated(OnChanged = nameof(ShowBrakeLight))] public partial bool BrakeLight { get; private set; }
    [Replicated(OnChanged = nameof(ShowHeadlight))] public partial bool Headlight { get; private set; }
    [Replicated(OnChanged = nameof(ShowRearLight))] public partial bool RearLight { get; private set; }
    [Replicated(OnChanged = nameof(TellIgnition))] public partial bool IgnitionOn { get; private set; }
    [Replicated(Bits = 10, Step = 0.2f)] public partial float NetworkedSteerAngle { get; private set; } // degrees, before it is split between the wheels
    [Replicated(Bits = 8, Step = 1 / 127f)] public partial float NetworkedGasInput { get; private set; } // 0 to 1
    [Replicated(Bits = 5)] public partial int NetworkedGear { get; private set; } // −1 reverse, 0 neutral
    [Replicated] public partial byte SkidAmount { get; private set; }
    [Replicated] public partial byte ScrapeAmount { get; private set; }
    [Replicated(Bits = 8, Step = 0.5f)] internal partial float FrontSpin { get; private set; } // m/s by which these tyres roll faster than the car moves
    [Replicated(Bits = 8, Step = 0.5f)] internal partial float RearSpin { get; private set; } // negative while they are locked

    // ---- Car Components: every car has them all

    [Needed] public IMotorTorqueCalculator engineCalculator = null!;
    [Needed] public TransmissionBase transmission = null!;
    public List<Axle> axles = []; // front first
    [Needed] public FourWheels wheels = null!;
    [Needed] public WheelSetup wheelSetup = null!;
    [Needed] public VehicleManager vehicleManager = null!;
    [Needed] public CarController carController = null!;
    [Needed] public CarDrag carDrag = null!;
    [Needed] public CarDownforce carDownforce = null!;
    [Needed] public CarValuesManager carValuesManager = null!;
    [Needed] public CarInternalState carInternalState = null!;
    [Needed] public CarLightManager carLightManager = null!;
    [Needed] public CarPaintManager carPaintManager = null!;
    [Needed] public CarVinylManager carVinylManager = null!;
    [Needed] public CarRimManager carRimManager = null!;
    [Needed] public CarLicensePlateManager carLicensePlateManager = null!;
    [Needed] public CarSuspensionManager carSuspensionManager = null!;
    [Needed] public CarChunkPresentationController chunkPresentationController = null!;
    [Needed] public CarSoundManager carSoundManager = null!;
    public EngineSoundManager? engineSoundManager; // an electric car has none
    [Needed] public NitroSystem nitroSystem = null!;
    [Needed] public FuelSystem fuelSystem = null!;
    [Needed] public HeatSystem heatSystem = null!;
    [Needed] public EngineOilSystem engineOilSystem = null!;
    [Needed] public GrimeAccumulation grimeAccumulation = null!;
    [Needed] public DriftDetector driftDetector = null!;
    [Needed] public JumpDetector jumpDetector = null!;
    [Needed] public WheelBumpDetector wheelBumpDetector = null!;
    [Needed] public VehicleGradualStopHandler gradualStopHandler = null!;
    [Needed] public DriftController driftController = null!;
    [Needed] public CarRolloverRecovery carRolloverRecovery = null!;
    [Needed] public CarContactDetector carContactDetector = null!;
    [Needed] public CarDentDeformer carDentDeformer = null!;
    [Needed] public Rigidbody carRigidbody = null!;
    [Needed] public MotionSync motionSync = null!;
    [Needed] public RoadFlowSteeringAssist roadFlowSteeringAssist = null!;

    // ---- visible parts; null for a car that has no visible model

    public CarContentLoader? carContentLoader;
    public CarSocketManager? carSocketManager;
    public CarBodyKitManager? carBodyKitManager;
    public CarSpoilerManager? carSpoilerManager;
    public CarBrakeManager? carBrakeManager;
    public CarPartsManager? carPartsManager;
    public CarLightsManager? carLightsManager;

    // ---- shared by the car's components, not replicated

    public bool wheelsGrounded; // at least one driven wheel
    public bool isLaunchCoupling; // a launch is held, or its clutch is still closing

    // ---- guards

    public bool HasNetworkState => HasSpawned;
    public bool HasRuntimeStateAuthority => HasStateAuthority;
    public bool IsIgnitionOn => HasNetworkState && IgnitionOn;

    /// <summary>The local player sits at the wheel of this car.</summary>
    public bool IsDrivenHere => vehicleManager.isUsedByLocalPlayer;

    public float steerAngle
    {
        get => HasNetworkState ? NetworkedSteerAngle : 0;
        set { if (HasRuntimeStateAuthority) NetworkedSteerAngle = value; }
    }

    public int gear
    {
        get => HasNetworkState ? NetworkedGear : 0;
        set { if (HasRuntimeStateAuthority) NetworkedGear = value; }
    }

    /// <summary>m/s by which the axle's tyres roll faster than the car moves.</summary>
    public float SpinOf(Axle axle) => !HasNetworkState ? 0 : axle == axles[0] ? FrontSpin : RearSpin;

    public float gasInput
    {
        get => HasNetworkState ? Math.Max(NetworkedGasInput, 0) : 0; // other peers may send any value
        set { if (HasRuntimeStateAuthority) NetworkedGasInput = value; }
    }

    // ---- life

    protected override void Created()
    {
        if (!GameState.IsInMenu) SetUpTyreEffects();
        PropImpactManager.RegisterCarManager(this);
    }

    void SetUpTyreEffects()
    {
        if (SkidmarkManager.Instance == null)
        {
            GameLog.Warn("SkidmarkManager not found in scene! Cannot setup skidmarks.");
            return;
        }
        foreach (var axle in axles)
            foreach (var wheel in axle.Wheels)
                wheel.Object.Add<TireEffectsEmitter>(tyre => tyre.isRearWheel = axle != axles[0]);
    }

    protected override void Spawned()
    {
        gear = transmission.currentGear;
        gasInput = 0;
        ShowLights(); // a car that was here before this player joined may have its lights on
    }

    protected override void NetworkTick()
    {
        if (!HasRuntimeStateAuthority) return;
        (FrontSpin, RearSpin) = (axles[0].Spin, axles[^1].Spin);
        if (IsDrivenHere) LightUpAtNight();
        else if (carInternalState.CanWriteState) carInternalState.Speed = carRigidbody.Velocity.Length(); // an empty car may still be rolling
    }

    protected override void Started()
    {
        if (GameState.IsInMenu) LightUpForShowroom();
        ListenToContacts();
        carValuesManager.Follow(this, CarValuesManager.POWERTRAIN_FLAG, PowerAxles);
    }

    protected override void Destroyed()
    {
        PropImpactManager.UnregisterCarManager(this);
        StopListeningToContacts();
    }

    void PowerAxles(CarValuesManager values)
    {
        if (axles.Count < 2) return;
        axles[0].isPowered = values.DriveTrain is 0 or 2;
        axles[1].isPowered = values.DriveTrain is 1 or 2;
        bool keepsSteering = values.DriveTrain == 2 && values.carScriptableData is { } model && !CarTemplate.IsWeak(model);
        foreach (var wheel in axles[0].Wheels) wheel.KeepsSteering = keepsSteering; // not with front-wheel drive, where wheel spin is needed to hold a drift
    }

    /// <summary>For a car that another peer simulates, the wheels are off and the body only follows the replicated motion.</summary>
    public void SetLocalPhysicsState(bool state)
    {
        foreach (var axle in axles)
            foreach (var wheel in axle.Wheels) wheel.IsEnabled = state;
        carRigidbody.IsKinematic = !state;
    }

    // ---- what weakens the engine: one modifier for each cause, multiplied together

    readonly Dictionary<string, float> performanceModifiers = [];

    public float performanceScale { get; private set; } = 1;

    public void SetPerformanceModifier(string? key, float value)
    {
        if (string.IsNullOrEmpty(key)) return;
        performanceModifiers[key] = Maths.Clamp01(value);
        CombinePerformanceModifiers();
    }

    public void RemovePerformanceModifier(string? key)
    {
        if (!string.IsNullOrEmpty(key) && performanceModifiers.Remove(key)) CombinePerformanceModifiers();
    }

    public void ClearPerformanceModifiers()
    {
        performanceModifiers.Clear();
        CombinePerformanceModifiers();
    }

    void CombinePerformanceModifiers()
    {
        performanceScale = 1;
        foreach (float modifier in performanceModifiers.Values) performanceScale *= modifier;
    }
}
