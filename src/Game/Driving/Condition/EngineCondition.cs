using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving.Condition;

/// <summary>
/// Base of a combustion engine's fuel, oil and heat. It runs on the peer that simulates the car. All others read the result from the telemetry, and so does
/// the next peer that takes over.
/// </summary>
public abstract class EngineCondition : NetworkedComponent
{
    [Needed] public CarManager carManager = null!;
    [Needed] public CarValuesManager carValuesManager = null!;

    /// <summary>Key of the performance modifier that this condition sets.</summary>
    protected abstract string PerformanceKey { get; }

    public bool IsICE => carValuesManager.VehicleType == VehicleType.ICE;

    protected CarInternalState Telemetry => carManager.carInternalState;
    protected bool IsTelemetryReadable => Telemetry.HasSpawned;

    /// <summary>This peer simulates the car and writes its telemetry.</summary>
    public bool HasAuthorityState => HasStateAuthority && Telemetry.CanWriteState;

    /// <summary>Notices about this car check this: its driver may have switched to another car, and this one may be gone.</summary>
    protected bool IsDrivenHere => this != null && carManager.IsDrivenHere;

    /// <summary>Subscribes here and not in Started: by the first frame the car's owner may already have handed it to another peer.</summary>
    protected override void Spawned()
    {
        Telemetry.OnAuthorityChanged += HearTelemetry;
        carValuesManager.Follow(this, CarValuesManager.ENGINE_FLAG, HearEngine);
    }

    protected override void Destroyed()
    {
        Telemetry.OnAuthorityChanged -= HearTelemetry;
        carManager.RemovePerformanceModifier(PerformanceKey);
    }

    void HearTelemetry(CarInternalState telemetry) => HearEngine(carValuesManager);

    void HearEngine(CarValuesManager values)
    {
        if (values.IsReadyForConsumers && IsICE && HasAuthorityState) OnEngineValuesChanged();
    }

    /// <summary>The engine's values changed, or this peer has just become the one that simulates the car.</summary>
    protected abstract void OnEngineValuesChanged();

    protected override void AuthorityChanged()
    {
        TakeOver();
        HearEngine(carValuesManager);
    }

    /// <summary>Another peer may have simulated the car until now, so take over the state from the telemetry.</summary>
    protected abstract void TakeOver();
}
