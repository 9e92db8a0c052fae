/*
 * Keeps the exact litres of a combustion car in _runtimeFuelLiters on the peer that simulates it,
 * and copies them to the value cache as they change but to Telemetry through a publish gate.
 * OnEngineValuesChanged must run before NetworkTick does any work; the next tick then seeds the
 * runtime level from Telemetry, as it does again after TakeOver has cleared it. A tick warns,
 * applies the out-of-fuel state and burns, in that order, so a tank that runs dry weakens the car
 * one tick later. On the road, refuelling goes through SetLevel, which clamps, caches and
 * publishes at once; in the menu the car's values are changed directly.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Roadside;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Driving.Condition;

/// <summary>Burns fuel by revs and throttle. With an empty tank, the car crawls to the next station or is towed there.</summary>
public sealed class FuelSystem : EngineCondition
{
    public const float Low = 0.15f; // of the tank

    const float Forecourt = 20; // metres around the pumps
    /// <summary>
    /// A change of 0.1 l is published at once, a smaller one after a second. At 25 l/h the engine
    /// burns about 0.007 l a second, so there the time limit sets the pace, not the step.
    /// </summary>
    const float NetworkFuelPublishThresholdLiters = 0.1f, NetworkFuelPublishMaxIntervalSeconds = 1;

    public float baselineIdleLitersPerHour = 0.5f, baselineRedlineLitersPerHour = 25;
    public float throttleDeadzone = 0.02f;
    public float decelFuelCutRpmMargin = 300; // rpm above idle; lifting off above it cuts the fuel
    public float decelFuelCutFactor = 0.05f;

    public event Action<bool>? OnOutOfFuelChanged;

    /// <summary>
    /// Null means not seeded yet. Code that can run before the first tick has to fall back on
    /// Telemetry, as RefuelAmount does.
    /// </summary>
    float? _runtimeFuelLiters; // only on the peer that simulates the car
    bool _initialized, _lastOutOfFuelState, _lowFuelNotified, _emptyFuelNotified;
    float _cachedIdleRpm, _cachedMaxRpm, _cachedFuelConsumptionFactor, _cachedFuelTankCapacity;
    Notification? question; // asks whether to tow the car
    PublishGate gate = new(NetworkFuelPublishThresholdLiters, smallest: 0.001f, NetworkFuelPublishMaxIntervalSeconds);

    // an empty tank does not stop the car during an event, and nobody is asked about it while they read a race result
    static bool IsInEvent => EventStateController.Instance?.HasActiveSession == true || EventUIController.ShowsResult;

    /// <summary>
    /// Zero turns burning off altogether, since Burn returns when nothing was burnt; negative
    /// settings count as zero.
    /// </summary>
    static float ConsumptionMultiplier => MathF.Max(0, LiveConfigService.GetOrDefault(GameConfigs.FuelConsumptionMultiplier));
    static float OutOfFuelPerformance => LiveConfigService.GetOrDefault(GameConfigs.OutOfFuelPerformance);

    public bool CanRefuelFromCurrentDriver =>
        VehicleTuningAccess.CanDriverService(carManager.vehicleManager) && (GameState.IsInMenu || HasAuthorityState);

    public FuelType GetCurrentFuelType() => carValuesManager.CurrentFuelType;
    /// <summary>
    /// Rounded down, so 41.9 l reads as 41 and a nearly dry tank can read 0 while the engine still
    /// runs.
    /// </summary>
    public int GetFuelTankCapacityLiters() => Math.Max(0, Maths.FloorToInt(carValuesManager.FuelTankCapacity));
    public int GetCurrentFuelLiters() => Math.Max(0, Maths.FloorToInt(carValuesManager.CurrentFuelLiters));

    protected override string PerformanceKey => "fuel";

    // ---- taking over

    protected override void OnEngineValuesChanged()
    {
        // Must be set before the clamps below, which would otherwise cut the level to an outdated
        // capacity, or to 0 on the first call.
        _cachedFuelTankCapacity = MathF.Max(0, carValuesManager.FuelTankCapacity);
        if (!_initialized)
        {
            _initialized = true;
            // A replicated level above zero wins; the cached litres fill in for an empty one just
            // on the first call, so later tuning changes do not refill the tank.
            if (Telemetry.CurrentFuel <= 0) Telemetry.CurrentFuel = Math.Clamp(carValuesManager.CachedFuelLiters, 0, _cachedFuelTankCapacity);
            carValuesManager.MarkFuelInitialized();
        }
        if (Telemetry.CurrentFuel > _cachedFuelTankCapacity) Telemetry.CurrentFuel = _cachedFuelTankCapacity;
        (_cachedIdleRpm, _cachedMaxRpm) = (carValuesManager.IdleRPM, carValuesManager.MaxRPM);
        _cachedFuelConsumptionFactor = carValuesManager.FuelConsumptionFactor;
        // Brings the exact level within a tank that has become smaller, and publishes it. Before
        // seeding there is nothing to correct, because SeedRuntimeFuel clamps by itself.
        if (_runtimeFuelLiters is { } liters) SetLevel(liters);
    }

    protected override void TakeOver()
    {
        // Forces the next simulated tick to seed from Telemetry, so that a level left from an
        // earlier spell of simulating the car is not burnt further.
        _runtimeFuelLiters = null;
        TakeQuestionBack(); // a player who got out must not have the car towed
        if (IsTelemetryReadable) carValuesManager.SetCachedFuelLitersFromRuntime(Telemetry.CurrentFuel);
    }

    void SeedRuntimeFuel()
    {
        if (_runtimeFuelLiters != null) return;
        _runtimeFuelLiters = Math.Clamp(Telemetry.CurrentFuel, 0, _cachedFuelTankCapacity);
        carValuesManager.SetCachedFuelLitersFromRuntime(_runtimeFuelLiters.Value);
        // The seeded level counts as published, so the gate measures the next change from here.
        gate.Remember(_runtimeFuelLiters.Value);
    }

    // ---- burning

    protected override void NetworkTick()
    {
        // Without the _initialized check the capacity would still be 0, and seeding would clamp
        // the tank to empty.
        if (GameState.IsInMenu || !_initialized || !IsICE || !HasAuthorityState) return;
        SeedRuntimeFuel();
        float liters = _runtimeFuelLiters!.Value;
        WarnWhenLow(liters);
        ApplyOutOfFuel(liters <= 0 && !IsInEvent);
        if (liters > 0 && carManager.IsIgnitionOn) Burn(liters, Clock.FixedStep);
    }

    void Burn(float liters, float seconds)
    {
        // Litres per hour over 3600 gives litres per second: 25 l/h for one second is about 0.0069
        // l.
        float burnt = LitersPerHour(Telemetry.RPM, Maths.Clamp01(carManager.gasInput)) / 3600 * seconds;
        if (burnt <= 0) return;
        // Stops at exactly 0, which the out-of-fuel test and the edge test for publishing both
        // look for.
        _runtimeFuelLiters = MathF.Max(liters - burnt, 0);
        carValuesManager.SetCachedFuelLitersFromRuntime(_runtimeFuelLiters.Value);
        PublishFuelIfNeeded(force: false);
        carValuesManager.MaybeAutoSaveFuel();
    }

    float LitersPerHour(float rpm, float gas)
    {
        // Share of the way from idle to top revs: idling at 800 and topping out at 6800, 3800 rpm
        // gives 0.5. When the two are less than about 1 rpm apart, the plain ratio to top revs
        // avoids dividing by almost nothing.
        float load = _cachedMaxRpm > _cachedIdleRpm + 1 ? Maths.InverseLerp(_cachedIdleRpm, _cachedMaxRpm, rpm)
            : Maths.Clamp01(rpm / MathF.Max(_cachedMaxRpm, 1));
        bool isCut = gas <= throttleDeadzone && rpm > _cachedIdleRpm + decelFuelCutRpmMargin;
        // Gas counts as at least 0.05 here, so an idling engine still uses fuel. At load 0.5 and
        // gas 0.5 the baseline is 0.5 + 0.5 * 24.5 = 12.75 l/h, and the result 6.375 l/h when both
        // remaining factors are 1.
        float throttle = isCut ? Maths.Clamp01(decelFuelCutFactor) : MathF.Max(gas, 0.05f);
        float baseline = baselineIdleLitersPerHour + load * (baselineRedlineLitersPerHour - baselineIdleLitersPerHour);
        return baseline * MathF.Max(_cachedFuelConsumptionFactor, 0.1f) * throttle * ConsumptionMultiplier;
    }

    void PublishFuelIfNeeded(bool force)
    {
        if (!Telemetry.CanWriteState) return;
        float level = MathF.Max(_runtimeFuelLiters ?? 0, 0);
        if (_cachedFuelTankCapacity > 0) level = MathF.Min(level, _cachedFuelTankCapacity);
        // An empty or full tank need not wait out the second, but must still differ from the last
        // published level by more than the gate's smallest change.
        bool atEdge = level <= 0 || _cachedFuelTankCapacity > 0 && level >= _cachedFuelTankCapacity;
        if (!force && !gate.IsDue(level, atEdge)) return;
        Telemetry.CurrentFuel = level;
        gate.Remember(level);
    }

    void SetLevel(float liters)
    {
        // Set before publishing, because PublishFuelIfNeeded reads the field and takes no level of
        // its own.
        _runtimeFuelLiters = Math.Clamp(liters, 0, _cachedFuelTankCapacity);
        carValuesManager.SetCachedFuelLitersFromRuntime(_runtimeFuelLiters.Value);
        PublishFuelIfNeeded(force: true);
    }

    // ---- running dry

    /// <summary>Warns only the driver: a peer also simulates parked cars that its player drives towards, and their tanks do not matter to them.</summary>
    void WarnWhenLow(float liters)
    {
        // For a 50 l tank this is 7.5 l. The flag is set once the notice has been handed to a
        // panel, so the attempt repeats each tick until there is a driver and a panel; rising
        // above the limit rearms it.
        bool isLow = _cachedFuelTankCapacity > 0 && liters <= Low * _cachedFuelTankCapacity;
        if (!isLow) _lowFuelNotified = false;
        else if (liters > 0 && !_lowFuelNotified && IsDrivenHere && NotificationPanel.Instance is NotificationPanel panel)
        {
            _lowFuelNotified = true;
            panel.Show(NotificationType.NotificationTime1, "LOW FUEL", "Range limited. Visit a station.", NotificationIcon.Fuel, 5,
                isOpen: () => IsDrivenHere && _lowFuelNotified && _runtimeFuelLiters > 0);
        }
    }

    void ApplyOutOfFuel(bool outOfFuel)
    {
        // Acts on the change alone, so a new OutOfFuelPerformance setting reaches the car's
        // modifier the next time the tank runs dry.
        if (outOfFuel != _lastOutOfFuelState)
        {
            _lastOutOfFuelState = outOfFuel;
            carManager.SetPerformanceModifier(PerformanceKey, outOfFuel ? OutOfFuelPerformance : 1);
            OnOutOfFuelChanged?.Invoke(outOfFuel);
        }
        bool isAtStation = outOfFuel && IsAtStation;
        bool mayDrive = IsDrivenHere && GameBuildingEnterManager.Instance?.IsInsideBuilding != true
            && !TeleportManager.IsAboutToLeave(carManager.vehicleManager);
        // At the pumps the driver can refuel without a tow, so the question is dropped there
        // unless the car is very weak: with OutOfFuelPerformance at 0.2, below a scale of 0.1.
        bool isStranded = outOfFuel && mayDrive
            && (!isAtStation || carManager.performanceScale < OutOfFuelPerformance / 2); // with old oil as well, the car is too weak to reach the pumps
        if (!isStranded) TakeQuestionBack();
        else if (NotificationPanel.Instance is NotificationPanel { IsAsking: false } panel
            && (!_emptyFuelNotified && !isAtStation || !panel.IsVisible && carManager.gasInput > throttleDeadzone))
        {
            // another notice may have replaced the question, so pressing the gas asks again
            question = panel.Show(NotificationType.NotificationYes1, "OUT OF FUEL", "The engine barely runs. Tow the car to a station?", NotificationIcon.Fuel,
                onAccept: TowToNearestFuelStation);
            // Stays false if the panel did not come up, so the question is tried again next tick.
            _emptyFuelNotified = panel.IsVisible;
        }
    }

    bool IsAtStation => TuningHologram.FindNearestFuelStation(Transform.Position) is var station && station != null
        && Vector3.Distance(station.Transform.Position, Transform.Position) < Forecourt;

    void TakeQuestionBack()
    {
        // Runs on each tick on which the car is not stranded; clearing the flag lets the next dry
        // spell ask unprompted again.
        NotificationPanel.Instance?.TakeBack(question);
        (question, _emptyFuelNotified) = (null, false);
    }

    protected override void Destroyed()
    {
        base.Destroyed();
        // The question holds a callback into this component, so it must not outlive it.
        TakeQuestionBack();
    }

    /// <summary>Without any station, the tow truck brings the fuel.</summary>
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
        SetLevel(_cachedFuelTankCapacity);
        carValuesManager.SaveFuelStateOnly();
    }

    public void RefuelAmount(float liters)
    {
        if (!IsICE || liters <= 0 || !CanRefuelFromCurrentDriver) return;
        // No tick runs the tank in the menu, so the car's values are written directly and capped
        // here. On the road SetLevel does the capping: 40 l plus 30 l in a 60 l tank gives 60.
        if (GameState.IsInMenu)
            carValuesManager.CurrentFuelLiters = MathF.Min(carValuesManager.FuelTankCapacity, carValuesManager.CurrentFuelLiters + liters);
        else SetLevel((_runtimeFuelLiters ?? Telemetry.CurrentFuel) + liters);
        carValuesManager.SaveFuelStateOnly();
    }

    public void SetFuelTypeAndAmount(FuelType fuelType, float liters)
    {
        if (!IsICE || !VehicleTuningAccess.CanOwnerTune(carManager.vehicleManager) || !GameState.IsInMenu && !HasAuthorityState) return;
        liters = Math.Clamp(liters, 0, MathF.Max(0, carValuesManager.FuelTankCapacity));
        carValuesManager.CurrentFuelType = FuelCatalog.Sanitize(fuelType);
        carValuesManager.CurrentFuelLiters = liters;
        // A simulated car also needs its runtime level replaced, or the next burn would go on from
        // the old one.
        if (!GameState.IsInMenu) SetLevel(liters);
        carValuesManager.SaveFuelStateOnly();
    }
}
