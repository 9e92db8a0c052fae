using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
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
using Kestrava.Game.Sounds;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.Driving;

/// <summary>
/// The hub of one car: its parts find each other here, and what every peer must see at once, lights, ignition, steering, gear and throttle, is
/// replicated here. Only the peer that simulates the car writes; everybody else reads.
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
    [Replicated] public partial float NetworkedSteerAngle { get; private set; } // degrees, before it is split between the wheels
    [Replicated] public partial int NetworkedGear { get; private set; } // −1 reverse, 0 neutral
    [Replicated] public partial float NetworkedGasInput { get; private set; } // 0 to 1
    [Replicated] public partial byte SkidAmount { get; private set; }
    [Replicated] public partial byte ScrapeAmount { get; private set; }

    // ---- Car Components

    public IMotorTorqueCalculator? engineCalculator;
    public TransmissionBase? transmission;
    public List<Axle> axles = []; // front first
    public WheelSetup? wheelSetup;
    public VehicleManager? vehicleManager;
    public CarController? carController;
    public CarDrag? carDrag;
    public CarDownforce? carDownforce;
    public CarValuesManager? carValuesManager;
    public CarInternalState? carInternalState;
    public CarLightManager? carLightManager;
    public CarPaintManager? carPaintManager;
    public CarVinylManager? carVinylManager;
    public CarRimManager? carRimManager;
    public CarLicensePlateManager? carLicensePlateManager;
    public CarSuspensionManager? carSuspensionManager;
    public CarSoundManager? carSoundManager;
    public EngineSoundManager? engineSoundManager;
    public NitroSystem? nitroSystem;
    public FuelSystem? fuelSystem;
    public HeatSystem? heatSystem;
    public EngineOilSystem? engineOilSystem;
    public GrimeAccumulation? grimeAccumulation;
    public DriftDetector? driftDetector;
    public JumpDetector? jumpDetector;
    public WheelBumpDetector? wheelBumpDetector;
    public VehicleGradualStopHandler? gradualStopHandler;
    public DriftController? driftController;
    public CarRolloverRecovery? carRolloverRecovery;
    public CarContactDetector? carContactDetector;
    public CarDentDeformer? carDentDeformer;
    public Rigidbody? carRigidbody;
    public MotionSync? motionSync;
    public RoadFlowSteeringAssist? roadFlowSteeringAssist;

    // ---- shared by the parts of the car, on this peer alone

    public bool wheelsGrounded; // at least one driven wheel
    public bool isLaunchCoupling; // a launch is held, or its clutch still closes

    // ---- guards

    public bool HasNetworkState => HasSpawned;
    public bool HasRuntimeStateAuthority => HasStateAuthority;
    public bool IsIgnitionOn => HasNetworkState && IgnitionOn;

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

    public float gasInput
    {
        get => HasNetworkState ? NetworkedGasInput : 0;
        set { if (HasRuntimeStateAuthority) NetworkedGasInput = value; }
    }

    // ---- life

    protected override void Created()
    {
        if (vehicleManager != null) carRigidbody = vehicleManager.vehicleRigidbody;
        if (!GameState.IsInMenu) SetUpTyreEffects();
    }

    void SetUpTyreEffects()
    {
        if (SkidmarkManager.Instance == null)
        {
            GameLog.Warn("SkidmarkManager not found in scene! Cannot setup skidmarks.");
            return;
        }
        for (int i = 0; i < axles.Count; i++)
        {
            Add(axles[i].leftWheel, isRear: i == 1);
            Add(axles[i].rightWheel, isRear: i == 1);
        }

        static void Add(Wheel? wheel, bool isRear)
        {
            if (wheel != null) wheel.Object.Add<TireEffectsEmitter>(tyre => tyre.isRearWheel = isRear);
        }
    }

    protected override void Spawned()
    {
        gear = transmission != null ? transmission.currentGear : 1;
        gasInput = 0;
    }

    protected override void Started()
    {
        if (GameState.IsInMenu) LightUpForShowroom();
        ListenToContacts();
        if (carValuesManager == null) return;
        carValuesManager.OnPowertrainChanged += PowerAxles;
        if (carValuesManager.IsReadyForConsumers) PowerAxles(carValuesManager);
    }

    protected override void Destroyed()
    {
        StopListeningToContacts();
        if (carValuesManager != null) carValuesManager.OnPowertrainChanged -= PowerAxles;
    }

    void PowerAxles(CarValuesManager values)
    {
        if (axles.Count < 2) return;
        axles[0].isPowered = values.DriveTrain is 0 or 2;
        axles[1].isPowered = values.DriveTrain is 1 or 2;
    }

    /// <summary>A car that another peer simulates has no wheels of its own, and its body only follows.</summary>
    public void SetLocalPhysicsState(bool state)
    {
        foreach (var axle in axles)
        {
            if (axle.leftWheel != null) axle.leftWheel.IsEnabled = state;
            if (axle.rightWheel != null) axle.rightWheel.IsEnabled = state;
        }
        if (carRigidbody != null) carRigidbody.IsKinematic = !state;
    }

    // ---- what weakens the engine: each cause has a name, and they multiply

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
