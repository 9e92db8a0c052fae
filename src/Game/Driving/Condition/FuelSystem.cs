using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Hud;
using Kestrava.Game.Roadside;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Driving.Condition;

/// <summary>Burns fuel by revolutions and throttle. A dry car limps to the next station, or is towed there.</summary>
public sealed class FuelSystem : EngineCondition
{
    const float LowFuelPercentThreshold = 0.15f; // of the tank

    public float baselineIdleLitersPerHour = 0.5f, baselineRedlineLitersPerHour = 25;
    public float throttleDeadzone = 0.02f;
    public float decelFuelCutRpmMargin = 300; // rpm above idle; lifting off above it cuts the fuel
    public float decelFuelCutFactor = 0.05f;

    public event Action<bool>? OnOutOfFuelChanged;

    float? runtimeLiters, pendingSeed; // where the car is simulated; a seed waits for the first tick
    bool isInitialized, wasOutOfFuel, isLowNotified, isEmptyNotified;
    float idleRpm, maxRpm, consumptionFactor, capacity;
    PublishGate gate = new(threshold: 0.1f, smallest: 0.001f, longestWait: 1); // litres, s

    // nobody is stranded in the middle of a race
    static bool IsInEvent => EventStateController.Instance != null && EventStateController.Instance.HasActiveSession;

    static float ConsumptionMultiplier => MathF.Max(0, LiveConfigService.GetOrDefault(GameConfigs.FuelConsumptionMultiplier));
    static float OutOfFuelPerformance => LiveConfigService.GetOrDefault(GameConfigs.OutOfFuelPerformance);

    public bool CanRefuelFromCurrentDriver =>
        VehicleTuningAccess.CanDriverService(carManager.vehicleManager) && (GameState.IsInMenu || HasAuthorityState);

    public FuelType GetCurrentFuelType() => carValuesManager.CurrentFuelType;
    public int GetFuelTankCapacityLiters() => Math.Max(0, Maths.FloorToInt(carValuesManager.FuelTankCapacity));
    public int GetCurrentFuelLiters() => Math.Max(0, Maths.FloorToInt(carValuesManager.CurrentFuelLiters));

    protected override string PerformanceKey => "fuel";

    // ---- taking over

    protected override void TakeEngineValues()
    {
        capacity = MathF.Max(0, carValuesManager.FuelTankCapacity);
        if (!isInitialized)
        {
            isInitialized = true;
            pendingSeed = Math.Clamp(carValuesManager.CachedFuelLiters, 0, capacity);
        }
        if (Telemetry.CurrentFuel > capacity) Telemetry.CurrentFuel = capacity;
        (idleRpm, maxRpm, consumptionFactor) = (carValuesManager.IdleRPM, carValuesManager.MaxRPM, carValuesManager.FuelConsumptionFactor);
        if (runtimeLiters is { } liters) SetLevel(liters);
    }

    protected override void TakeOver()
    {
        runtimeLiters = null;
        if (IsTelemetryReadable) carValuesManager.SetCachedFuelLitersFromRuntime(Telemetry.CurrentFuel);
    }

    void Seed()
    {
        if (pendingSeed is { } seed)
        {
            pendingSeed = null;
            if (Telemetry.CurrentFuel <= 0 && seed > 0) Telemetry.CurrentFuel = seed;
            carValuesManager.MarkFuelInitialized();
        }
        else if (runtimeLiters != null) return;
        runtimeLiters = Math.Clamp(Telemetry.CurrentFuel, 0, capacity);
        carValuesManager.SetCachedFuelLitersFromRuntime(runtimeLiters.Value);
        gate.Remember(runtimeLiters.Value);
    }

    // ---- burning

    protected override void NetworkTick()
    {
        if (GameState.IsInMenu || !isInitialized || !IsICE || !HasAuthorityState) return;
        Seed();
        float liters = runtimeLiters!.Value;
        WarnWhenLow(liters);
        ApplyOutOfFuel(liters <= 0 && !IsInEvent);
        if (liters > 0 && carManager.IsIgnitionOn) Burn(liters, Clock.FixedStep);
    }

    void Burn(float liters, float seconds)
    {
        float gas = carManager.IsDrivenHere ? Maths.Clamp01(InputManager.GasInput) : 0;
        float burnt = LitersPerHour(Telemetry.RPM, gas) / 3600 * seconds;
        if (burnt <= 0) return;
        runtimeLiters = MathF.Max(liters - burnt, 0);
        carValuesManager.SetCachedFuelLitersFromRuntime(runtimeLiters.Value);
        Publish(force: false);
        carValuesManager.MaybeAutoSaveFuel();
    }

    float LitersPerHour(float rpm, float gas)
    {
        float load = maxRpm > idleRpm + 1 ? Maths.Clamp01((rpm - idleRpm) / (maxRpm - idleRpm)) : Maths.Clamp01(rpm / MathF.Max(maxRpm, 1));
        bool isCut = gas <= throttleDeadzone && rpm > idleRpm + decelFuelCutRpmMargin;
        float throttle = isCut ? Maths.Clamp01(decelFuelCutFactor) : MathF.Max(gas, 0.05f);
        float baseline = baselineIdleLitersPerHour + load * (baselineRedlineLitersPerHour - baselineIdleLitersPerHour);
        return baseline * MathF.Max(consumptionFactor, 0.1f) * throttle * ConsumptionMultiplier;
    }

    void Publish(bool force)
    {
        if (!Telemetry.CanWriteState) return;
        float level = capacity > 0 ? Math.Clamp(runtimeLiters ?? 0, 0, capacity) : MathF.Max(runtimeLiters ?? 0, 0);
        bool atEdge = level <= 0 || capacity > 0 && level >= capacity;
        if (!force && !gate.IsDue(level, atEdge)) return;
        Telemetry.CurrentFuel = level;
        gate.Remember(level);
    }

    void SetLevel(float liters)
    {
        runtimeLiters = Math.Clamp(liters, 0, capacity);
        carValuesManager.SetCachedFuelLitersFromRuntime(runtimeLiters.Value);
        Publish(force: true);
    }

    // ---- running dry

    void WarnWhenLow(float liters)
    {
        bool isLow = capacity > 0 && liters <= LowFuelPercentThreshold * capacity;
        if (!isLow) isLowNotified = false;
        else if (liters > 0 && !isLowNotified && NotificationPanel.Instance is NotificationPanel panel)
        {
            isLowNotified = true;
            panel.Show(NotificationType.NotificationTime1, "LOW FUEL", "Range limited. Visit a station.", NotificationIcon.Fuel, 5);
        }
    }

    void ApplyOutOfFuel(bool outOfFuel)
    {
        if (outOfFuel != wasOutOfFuel)
        {
            wasOutOfFuel = outOfFuel;
            carManager.SetPerformanceModifier(PerformanceKey, outOfFuel ? OutOfFuelPerformance : 1);
            OnOutOfFuelChanged?.Invoke(outOfFuel);
        }
        if (!outOfFuel) isEmptyNotified = false;
        else if (NotificationPanel.Instance is NotificationPanel panel && (!isEmptyNotified || !panel.IsVisible && carManager.gasInput > throttleDeadzone))
        {
            // another notice may have taken its place: whoever steps on the gas is asked again
            panel.Show(NotificationType.NotificationYes1, "OUT OF FUEL", "Engine stopped. Tap to tow to a station.", NotificationIcon.Fuel,
                onAccept: TowToNearestFuelStation);
            isEmptyNotified = panel.IsVisible;
        }
    }

    /// <summary>Where there is no station, the tow truck brings the fuel along.</summary>
    public void TowToNearestFuelStation()
    {
        if (!IsICE) return;
        var station = TuningHologram.FindNearestFuelStation(Transform.Position);
        if (station == null)
        {
            RefuelFull();
            return;
        }
        MapLayoutData.GetWorldPose(station.Transform, out var place, out var rotation);
        TeleportManager.RequestVehicleToGroundedPoseWorld(carManager.vehicleManager, place, rotation);
    }

    // ---- filling up

    public void RefuelFull()
    {
        if (!IsICE || !HasAuthorityState) return;
        SetLevel(capacity);
        carValuesManager.SaveFuelStateOnly();
    }

    public void RefuelAmount(float liters)
    {
        if (!IsICE || liters <= 0 || !CanRefuelFromCurrentDriver) return;
        if (GameState.IsInMenu)
            carValuesManager.CurrentFuelLiters = MathF.Min(carValuesManager.FuelTankCapacity, carValuesManager.CurrentFuelLiters + liters);
        else SetLevel((runtimeLiters ?? Telemetry.CurrentFuel) + liters);
        carValuesManager.SaveFuelStateOnly();
    }

    public void SetFuelTypeAndAmount(FuelType fuelType, float liters)
    {
        if (!IsICE || !VehicleTuningAccess.CanOwnerTune(carManager.vehicleManager) || !GameState.IsInMenu && !HasAuthorityState) return;
        liters = Math.Clamp(liters, 0, MathF.Max(0, carValuesManager.FuelTankCapacity));
        carValuesManager.CurrentFuelType = FuelCatalog.Sanitize(fuelType);
        carValuesManager.CurrentFuelLiters = liters;
        if (!GameState.IsInMenu) SetLevel(liters);
        carValuesManager.SaveFuelStateOnly();
    }
}
