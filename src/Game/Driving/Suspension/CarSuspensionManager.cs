using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Steering;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Suspension;

/// <summary>
/// Applies the suspension settings to a car's height and springs, on every peer. The workshop previews settings here before they are saved.
/// </summary>
public sealed class CarSuspensionManager : Component
{
    const float LeastSag = 0.05f; // m of travel that every spring has at least
    const float Standing = 1; // m/s

    [Needed] public CarManager carManager = null!;
    public bool enableLogging;
    public bool suspensionLogging; // logs how each change is applied

    readonly record struct WheelBaseline(Vector3 localPosition, Quaternion localRotation);

    readonly Dictionary<Wheel, WheelBaseline> wheelBaselines = []; // as the template placed them
    CarValuesManager carValuesManager => carManager.carValuesManager;
    bool hasLocalPreview;
    SuspensionSettings effectiveSuspensionSettings;
    AckermannSteeringUtility.Geometry ackermannGeometry = AckermannSteeringUtility.Geometry.None;

    /// <summary>The settings in use: the preview if there is one, otherwise the car's values.</summary>
    public SuspensionSettings GetEffectiveSuspensionSettings() =>
        hasLocalPreview ? effectiveSuspensionSettings : carValuesManager.SuspensionSettings;

    // ---- life

    protected override void Created()
    {
        RecordBaselines();
        RefreshCachedSettings();
    }

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.SUSPENSION_FLAG, OnSuspensionChanged);
        carValuesManager.Follow(this, (ushort)(CarValuesManager.TIRE_FLAG | CarValuesManager.CHASSIS_FLAG), _ => RefreshCurrentSuspensionContext());
    }

    void RecordBaselines()
    {
        foreach (var axle in carManager.axles)
            foreach (var wheel in axle.Wheels)
                wheelBaselines.TryAdd(wheel, new(wheel.Transform.LocalPosition, wheel.Transform.LocalRotation));
    }

    void RefreshCachedSettings()
    {
        if (!hasLocalPreview) effectiveSuspensionSettings = carValuesManager.SuspensionSettings;
        ackermannGeometry = AckermannSteeringUtility.BuildGeometry(carManager.Transform, carManager.axles);
    }

    void OnSuspensionChanged(CarValuesManager values)
    {
        hasLocalPreview = false;
        RefreshCachedSettings();
        if (suspensionLogging) GameLog.Info($"[SuspensionReplication] OnSuspensionChanged mode={(SimulatesWheels ? "WheelController" : "ProxyVisual")}");
        ApplyDisplaySuspension(values.SuspensionSettings);
    }

    /// <summary>The simulation of the car moved to or from this peer, or its content changed.</summary>
    public void RefreshCurrentSuspensionContext()
    {
        RecordBaselines();
        RefreshCachedSettings();
        ApplyDisplaySuspension(GetEffectiveSuspensionSettings());
    }

    // ---- this peer simulates the car, or only shows it

    bool SimulatesWheels => GameState.IsInMenu
        || carManager.HasRuntimeStateAuthority && carValuesManager.IsLiveDriveReady;

    protected override void PhysicsStep() => carManager.wheels.Simulates = SimulatesWheels;

    /// <summary>Applies the settings to any car, no matter who owns it.</summary>
    public void ApplyDisplaySuspension(in SuspensionSettings settings)
    {
        effectiveSuspensionSettings = settings;
        WriteIntoWheels(settings);
    }

    void WriteIntoWheels(in SuspensionSettings settings)
    {
        carManager.carRigidbody.Wake(); // a parked car sleeps, and would keep its old height
        var (front, rear) = (settings.front, settings.rear);
        for (int i = 0; i < carManager.axles.Count; i++)
        {
            var axle = carManager.axles[i];
            var (camber, toe, damping, spacer) = i == 0
                ? (front.alignment.camber, front.alignment.toe, front.damping, front.spacer)
                : (rear.alignment.camber, rear.alignment.toe, rear.damping, rear.spacer);
            Write(axle.leftWheel, camber, toe, damping, -spacer);
            Write(axle.rightWheel, camber, -toe, damping, spacer);
        }
    }

    void Write(Wheel wheel, float camber, float toe, in DampingSettings damping, float sideways)
    {
        if (!wheelBaselines.TryGetValue(wheel, out var baseline)) return;
        wheel.Camber = camber;
        wheel.Transform.LocalRotation = baseline.localRotation * Maths.Euler(0, toe, 0);
        wheel.Transform.LocalPosition = baseline.localPosition + new Vector3(sideways, 0, 0);
        if (enableLogging) GameLog.Info($"[CarSuspensionManager] Applied spacer: {sideways} to {(wheel.IsRight ? "right" : "left")} wheel");
        if (damping.rideHeight <= 0 || damping.stiffness <= 0) return;
        // with a shorter strut the tyre would cut through the wing
        float least = MathF.Max(wheel.Radius - wheel.Wing, 0), strut = MathF.Max(damping.rideHeight, least + LeastSag);
        float load = carValuesManager.Weight * PhysicsWorld.Gravity * wheel.WeightShare;
        (wheel.SpringMaxLength, wheel.SpringMaxForce) = (strut, MathF.Max(damping.stiffness, load * strut / (strut - least)));
        (wheel.BumpRate, wheel.ReboundRate) = (damping.bumpRate, damping.reboundRate);
    }

    // ---- previews in the workshop

    bool MayPreview => References.CurrentVehicle.VehicleManager == carManager.vehicleManager
        && (GameState.IsInMenu || carManager.HasRuntimeStateAuthority);

    public void ApplyPreviewSettings(in SuspensionSettings settings)
    {
        if (!MayPreview) return;
        hasLocalPreview = !SuspensionSettingsApproximatelyEqual(settings, carValuesManager.SuspensionSettings);
        effectiveSuspensionSettings = settings;
        RefreshCachedSettings();
        WriteIntoWheels(settings);
    }

    bool isSteeringPreviewed;

    /// <summary>The front wheels show the steering angle that is being changed. They do not while the car rolls, since it would swerve.</summary>
    public bool IsSteeringPreviewed => isSteeringPreviewed && carManager.carRigidbody.Velocity.Length() < Standing;

    public void PreviewSteering(float steerAngle)
    {
        if (!MayPreview) return;
        isSteeringPreviewed = true;
        if (IsSteeringPreviewed) TurnFrontWheels(steerAngle);
    }

    public void ResetSteeringPreview()
    {
        isSteeringPreviewed = false;
        carManager.carRigidbody.Wake();
    }

    /// <summary>Turns the front wheels of a car whose steering is not simulated here.</summary>
    public void Steer(float steerAngle)
    {
        if (!IsSteeringPreviewed) TurnFrontWheels(steerAngle);
    }

    void TurnFrontWheels(float steerAngle)
    {
        AckermannSteeringUtility.CalculateFrontWheelSteerAngles(
            ackermannGeometry, steerAngle, effectiveSuspensionSettings.front.alignment.ackermann, out float left, out float right);
        carManager.axles[0].SetSteerAngle(left, right);
    }

    public void ClearGameplayPreviewVisuals()
    {
        if (MayPreview) ClearGameplayPreviewVisualsAfterAccessLoss();
    }

    /// <summary>The player may no longer tune this car: it goes back to its saved settings.</summary>
    public void ClearGameplayPreviewVisualsAfterAccessLoss()
    {
        hasLocalPreview = false;
        RefreshCachedSettings();
        WriteIntoWheels(effectiveSuspensionSettings);
    }

    static bool NearlyEqual(float a, float b) => MathF.Abs(a - b) <= 0.01f;

    public static bool SuspensionSettingsApproximatelyEqual(in SuspensionSettings a, in SuspensionSettings b)
    {
        ReadOnlySpan<float> first = NumbersOf(a), second = NumbersOf(b);
        for (int i = 0; i < first.Length; i++)
            if (!NearlyEqual(first[i], second[i])) return false;
        return true;

        static ReadOnlySpan<float> NumbersOf(in SuspensionSettings settings) =>
            System.Runtime.InteropServices.MemoryMarshal.Cast<SuspensionSettings, float>(new ReadOnlySpan<SuspensionSettings>(in settings));
    }
}
