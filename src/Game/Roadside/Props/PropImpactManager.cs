using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Props;

/// <summary>
/// Detects props that cars run into. No prop collides with a car: each physics step finds the boxes that the car's own box sweeps over, breaks or pushes
/// these props, and slows the car a little. Every peer does so for all cars that it shows.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed class PropImpactManager : Component
{
    const float SweepMinSpeed = 0.5f;          // m/s; a parked car hits nothing new
    const float MaxCarSweepDistance = 5;       // metres in one step
    const float MaxCarSpeedLoss = 3;        // m/s; no prop can stop a car
    const float RewardDelay = 0.4f;         // seconds in which rewards are added up before they are paid
    const float HouseKeeping = 0.5f;        // seconds
    const float RestoreDistance = 220;      // metres; nobody sees the props reappear
    const float SightDistance = 250;

    /// <summary>A car, and the box round it in its own axes.</summary>
    readonly record struct RegisteredCar(CarManager manager, Vector3 localCenter, Vector3 halfExtents);

    static readonly List<RegisteredCar> RegisteredCars = [];

    [Needed] public PropGrid Grid = null!;
    public readonly List<BreakableProp> Falling = new(64);

    readonly List<ImpactProp> near = new(256), triggered = new(256); // large enough not to allocate memory while driving
    Reward due;
    double rewardAt, houseKeepingAt;

    public static PropImpactManager? Instance => Only<PropImpactManager>.Living;

    // ---- cars

    public static void RegisterCarManager(CarManager car) => RegisteredCars.Add(new(car, default, default));
    public static void UnregisterCarManager(CarManager car) => RegisteredCars.RemoveAll(entry => ReferenceEquals(entry.manager, car));

    /// <summary>Called when the car first moves, since all its parts are attached by then.</summary>
    static RegisteredCar Measure(CarManager car)
    {
        var body = car.carRigidbody;
        return GroundedPlacementUtility.TryGetOwnBox(body, out var middle, out var half)
            ? new(car, middle, half) : new(car, body.CentreOfMass, new(0.9f, 0.6f, 2));
    }

    // ---- the sweep

    protected override void PhysicsStep()
    {
        for (int i = 0; i < RegisteredCars.Count; i++)
        {
            var car = RegisteredCars[i];
            var body = car.manager.carRigidbody;
            if (!car.manager.IsActiveAndEnabled || body.Velocity.Length() < SweepMinSpeed) continue;
            if (car.halfExtents == default) car = RegisteredCars[i] = Measure(car.manager);
            Sweep(car, body);
        }
    }

    void Sweep(in RegisteredCar car, Rigidbody body)
    {
        var step = body.Velocity * Clock.FixedStep;
        if (step.Length() > MaxCarSweepDistance) step *= MaxCarSweepDistance / step.Length();
        var middle = WorldOriginManager.WorldFromLocal(body.Position + Vector3.Transform(car.localCenter, body.Rotation) + step / 2);
        var swept = car.halfExtents + Vector3.Abs(Vector3.Transform(step / 2, Quaternion.Conjugate(body.Rotation)));
        var right = Maths.SafeNormalize(body.Right with { Y = 0 }, Vector3.UnitX); // a car may lie on its side
        var box = new FlatBox(new(middle.X, middle.Z), new(swept.X, swept.Z), new(right.X, right.Z));

        near.Clear();
        Grid.FindNear(box.Middle, swept.Z + swept.X, near);
        foreach (var prop in near)
        {
            if (prop.IsTriggered || MathF.Abs(prop.Middle.Y - middle.Y) > prop.Half.Y + swept.Y || !box.Touches(FlatBox.Of(prop))) continue;
            ReportPropImpact(prop, BuildPropImpactHit(prop, middle, body), car.manager);
        }
    }

    static PropImpactHit BuildPropImpactHit(ImpactProp prop, Vector3 carMiddle, Rigidbody body)
    {
        var inWorld = prop.Middle with { Y = Math.Clamp(carMiddle.Y, prop.Middle.Y - prop.Half.Y, prop.Middle.Y + prop.Half.Y) };
        var point = WorldOriginManager.LocalFromWorld(inWorld);
        var velocity = body.VelocityAt(point);
        float speed = velocity.Length();
        var direction = speed >= 0.01f ? velocity / speed : Vector3.Normalize(inWorld - carMiddle);
        return new(point, direction, velocity, speed, Math.Clamp(speed / prop.Kind.fullImpactSpeed, 0, 1));
    }

    // ---- what an impact does

    void ReportPropImpact(ImpactProp prop, in PropImpactHit hit, CarManager car)
    {
        if (!ShouldProcessImpact(hit, car) || !prop.TryImpact(hit)) return;
        triggered.Add(prop);
        ApplyCarSpeedLoss(prop, hit, car);
        car.ReportPropImpact(hit.hitPoint, hit.hitNormal, hit.relativeVelocity);
        if (car.vehicleManager == null || !car.vehicleManager.isUsedByLocalPlayer) return;
        StatisticsTracker.AddBreakProps(1);
        RoomFlashReporter.NotifyBreakProp();
        if (prop.AwardsImpactReward) Owe(GetReward(prop.Kind.rewardMultiplier));
    }

    /// <summary>Props that other players break out of sight stay whole here.</summary>
    bool ShouldProcessImpact(in PropImpactHit hit, CarManager car) => HasCar(car) || IsVisibleToImpactCamera(hit.hitPoint);

    static bool HasCar(CarManager car) => !car.HasNetworkState || car.HasRuntimeStateAuthority;

    static void ApplyCarSpeedLoss(ImpactProp prop, in PropImpactHit hit, CarManager car)
    {
        float along = Vector3.Dot(car.carRigidbody.Velocity, hit.hitDirection);
        if (prop.Kind.carSpeedLoss <= 0 || along <= 0 || !HasCar(car)) return;
        car.carRigidbody.Velocity -= hit.hitDirection * MathF.Min(along * prop.Kind.carSpeedLoss, MaxCarSpeedLoss);
    }

    public bool IsVisibleToImpactCamera(Vector3 point)
    {
        var camera = References.camera != null ? References.camera : Camera.Main;
        if (camera == null) return false;
        var seen = camera.WorldToViewport(point);
        return seen is { X: > -0.1f and < 1.1f, Y: > -0.2f and < 1.2f, Z: > 0 and < SightDistance };
    }

    // ---- money

    static Reward GetReward(int multiplier)
    {
        int cash = LiveConfigService.GetOrDefault(GameConfigs.PropImpactBaseCashReward);
        return multiplier > 0 && cash > 0 ? Reward.WithDerivedXp(multiplier * cash, 0, 0) : default;
    }

    /// <summary>The reward for a whole row of crates is paid at once, as each payment writes a save.</summary>
    void Owe(Reward reward)
    {
        if (reward.IsEmpty) return;
        if (due.IsEmpty) rewardAt = Clock.UnscaledTime + RewardDelay;
        due = due.IsEmpty ? reward : due + reward;
    }

    void ApplyReward()
    {
        if (due.IsEmpty) return;
        var reward = due;
        due = default;
        reward.Apply(RewardHudEventType.PropImpact);
    }

    protected override void Disabled() => ApplyReward();
    protected override void Quitting() => ApplyReward();

    // ---- falling props, rewards, cleaning up

    protected override void Frame()
    {
        for (int i = Falling.Count - 1; i >= 0; i--)
            if (!Falling[i].FallFurther(Clock.FrameTime)) Falling.RemoveAt(i);
        if (Clock.UnscaledTime >= rewardAt) ApplyReward();
        if (Clock.UnscaledTime < houseKeepingAt) return;
        houseKeepingAt = Clock.UnscaledTime + HouseKeeping;
        PropDebrisPool.ReturnWhatIsOver(this);
        RestoreWhatIsFar();
    }

    void RestoreWhatIsFar()
    {
        if (Camera.Main == null) return;
        var eye = WorldOriginManager.WorldFromLocal(Camera.Main.Transform.Position);
        for (int i = triggered.Count - 1; i >= 0; i--)
        {
            if (Vector3.DistanceSquared(triggered[i].Middle, eye) < RestoreDistance * RestoreDistance) continue;
            triggered[i].RestorePropState();
            triggered.RemoveAt(i);
        }
    }

    static PropImpactManager() => Statics.ResetWith(RegisteredCars.Clear);
}
