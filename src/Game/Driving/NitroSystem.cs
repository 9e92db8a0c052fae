using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Driving;

/// <summary>A press fires the nitro until the tank is empty or the driver brakes or gets out; then it refills by itself.</summary>
public sealed class NitroSystem : Component
{
    const float AlmostNothing = 0.01f;

    [Needed] public CarManager carManager = null!;
    [Needed] public CarValuesManager carValuesManager = null!;

    bool _wasWantNitro;

    /// <summary>Nitro started or stopped, here or on the peer that simulates the car.</summary>
    public event Action<bool>? OnNitroActiveChanged;

    public static float NitroConsumptionPerSecond => LiveConfigService.GetOrDefault(GameConfigs.NitroConsumptionPerSecond);

    public bool UnlimitedNosActive { get; private set; }
    public bool IsActive => carValuesManager.NitroActive;
    public float GetCurrentNitroScale() => IsActive ? MathF.Max(carValuesManager.NitroPowerScale, 1) : 1;
    public bool HasRuntimeAuthority => GameState.IsInMenu || !carManager.HasNetworkState || carManager.HasRuntimeStateAuthority;

    public void NotifyNitroChanged(bool isActive) => OnNitroActiveChanged?.Invoke(isActive);

    /// <summary>Nitro is blocked on the grid and while a race result is shown. If the key is held at the start, it fires then.</summary>
    bool IsHeld => carManager.carController.IsHeldForRace;

    protected override void PhysicsStep()
    {
        if (!HasRuntimeAuthority || !carValuesManager.IsReadyForConsumers) return;
        bool wasActive = carValuesManager.NitroActive, held = carManager.IsDrivenHere && !IsHeld && InputManager.GetNitroHeld();
        bool pressed = held && !_wasWantNitro;
        _wasWantNitro = held;
        if (UnlimitedNosActive)
        {
            carValuesManager.NitroActive = held && carValuesManager.NitroCapacity > AlmostNothing;
            carValuesManager.NitroCurrent = carValuesManager.NitroCapacity;
            if (carValuesManager.NitroActive) StatisticsTracker.AddNitroTime(Clock.FixedStep);
        }
        else BurnOrRefill(pressed, Clock.FixedStep);
        if (carValuesManager.NitroActive != wasActive) NotifyNitroChanged(!wasActive);
    }

    void BurnOrRefill(bool pressed, float seconds)
    {
        float amount = carValuesManager.NitroCurrent;
        bool fires = carManager.IsDrivenHere && !IsHeld && (carValuesManager.NitroActive || pressed)
            && InputManager.BrakeInput <= AlmostNothing && amount > AlmostNothing;
        carValuesManager.NitroActive = fires;
        if (!fires)
        {
            if (amount < carValuesManager.NitroCapacity)
                carValuesManager.NitroCurrent = MathF.Min(carValuesManager.NitroCapacity, amount + carValuesManager.NitroRechargeRate * seconds);
            return;
        }
        carValuesManager.NitroCurrent = MathF.Max(amount - NitroConsumptionPerSecond * seconds, 0);
        StatisticsTracker.AddNitroTime(seconds);
    }

    /// <summary>For events with unlimited nitro.</summary>
    public void SetUnlimitedNosForEvent(bool active)
    {
        UnlimitedNosActive &= active; // ending it must also work without authority over the car
        if (!HasRuntimeAuthority || !carValuesManager.IsReadyForConsumers) return;
        UnlimitedNosActive = active;
        if (active) carValuesManager.NitroCurrent = carValuesManager.NitroCapacity;
        else if (carValuesManager.NitroActive)
        {
            carValuesManager.NitroActive = false;
            NotifyNitroChanged(false);
        }
    }

    protected override void Disabled()
    {
        if (UnlimitedNosActive) SetUnlimitedNosForEvent(false);
    }
}
