using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving.Condition;

/// <summary>
/// Something that a combustion engine uses up or suffers. It runs where the car is simulated and reaches everybody else through the telemetry, from
/// which the next peer takes over.
/// </summary>
public abstract class EngineCondition : NetworkedComponent
{
    [Needed] public CarManager carManager = null!;
    [Needed] public CarValuesManager carValuesManager = null!;

    /// <summary>Names what this condition takes from the engine.</summary>
    protected abstract string PerformanceKey { get; }

    public bool IsICE => carValuesManager.VehicleType == VehicleType.ICE;

    protected CarInternalState Telemetry => carManager.carInternalState;
    protected bool IsTelemetryReadable => Telemetry.HasSpawned;

    /// <summary>This peer simulates the car and writes its telemetry.</summary>
    public bool HasAuthorityState => HasStateAuthority && Telemetry.CanWriteState;

    /// <summary>What was said of this car is not true of the one that its driver has fetched since.</summary>
    protected bool IsDrivenHere => this != null && carManager.IsDrivenHere;

    /// <summary>Not only with the first frame: by then its owner may have left the car to somebody else.</summary>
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

    /// <summary>The engine's values are new, or this peer has just become the one that simulates.</summary>
    protected abstract void OnEngineValuesChanged();

    protected override void AuthorityChanged()
    {
        TakeOver();
        HearEngine(carValuesManager);
    }

    /// <summary>Somebody else simulated until now: what the telemetry says counts.</summary>
    protected abstract void TakeOver();
}
