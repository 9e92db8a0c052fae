using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Driving.Recovery;

/// <summary>
/// Puts a car back on its wheels when it lies on its roof, hangs on a kerb or is wedged. If there is room beside it, the car is lifted and turned;
/// otherwise it is set down on the nearest clear ground.
/// </summary>
public sealed partial class CarRolloverRecovery : Component, IWorldShiftListener
{
    public enum RecoveryMode { Snap, Smooth }

    // ---- what counts as stuck
    const float RollOverUpDotThreshold = 0.25f, WedgedMaxUpDot = 0.85f; // cosine of the car's lean
    const float SpeedThreshold = 2.5f, AngularSpeedThreshold = 1.5f; // m/s, rad/s
    const float TippedDuration = 3; // s
    const float GroundContactGraceSeconds = 0.1f, GroundProbeSkin = 0.1f; // s, m
    const float NoProgressDistance = 0.75f; // m
    const float InputIntentThreshold = 0.15f;
    const float UnderWay = 10; // m/s over ground; a faster car that is on its wheels or in a jump is not stuck

    const float RoadWithin = 200; // m; how far away a road may be for a car that finds no room nearby

    // ---- pauses, s
    const float CooldownSeconds = 5, ManualRecoverGuardSeconds = 1, SpawnPlacementSettleSeconds = 1;
    const float InsistSeconds = 10; // seconds; asking again this soon means that the last place did not help
    const float RecoveryIntangibleSeconds = 0.8f; // seconds without collisions, to protect players nearby

    const double LongAgo = -999;

    public static bool allowAutomaticClearPositionRecovery { get; set; } = true;
    public static RecoveryMode RecoveryStyle { get; set; } = RecoveryMode.Smooth;

    [Needed] public CarManager carManager = null!;

    /// <summary>The local player has rolled the car.</summary>
    public event Action? OnRolled;

    readonly RecoveryProbe probe = new();
    Rigidbody body = null!;
    float tippedTimer, cooldownTimer, manualRecoverGuardTimer, placementSettleTimer;
    double lastSolidContactTime = LongAgo, lastAskedTime = LongAgo;
    Vector3? stuckStartPosition;

    protected override void Started()
    {
        body = carManager.carRigidbody;
        carManager.carContactDetector.OnCollisionDetected += NoteContact;
        carManager.carContactDetector.OnCollisionStaying += NoteContact;
    }

    protected override void Destroyed()
    {
        carManager.carContactDetector.OnCollisionDetected -= NoteContact;
        carManager.carContactDetector.OnCollisionStaying -= NoteContact;
    }

    protected override void Enabled()
    {
        WorldOriginManager.Subscribe(this);
        TeleportManager.VehicleTeleported += HearTeleport;
    }

    protected override void Disabled()
    {
        WorldOriginManager.Unsubscribe(this);
        TeleportManager.VehicleTeleported -= HearTeleport;
    }

    /// <summary>A teleport ends the recovery, which would otherwise move the car back to where it lay.</summary>
    void HearTeleport(VehicleManager vehicle, VehicleTeleportContext context)
    {
        if (vehicle != carManager.vehicleManager) return;
        smoothTravel = Vector3.Zero;
        FinalizeSmoothRecovery();
    }

    public void OnWorldShifted(Vector3 delta)
    {
        stuckStartPosition -= delta;
        smoothStartPosition -= delta;
        smoothTargetPosition -= delta;
    }

    void NoteContact(in Contact contact) => lastSolidContactTime = Clock.Time;

    protected override void PhysicsStep()
    {
        manualRecoverGuardTimer = MathF.Max(manualRecoverGuardTimer - Clock.FixedStep, 0);
        if (carManager.HasNetworkState && !carManager.HasRuntimeStateAuthority)
        {
            smoothActive = false; // another peer handles the recovery now
            return;
        }
        if (CountDown(ref placementSettleTimer)) return;
        if (smoothActive)
        {
            ApplySmoothRecovery();
            return;
        }
        if (CountDown(ref cooldownTimer)) return;
        tippedTimer = CheckIfStuck() ? tippedTimer + Clock.FixedStep : 0;
        if (tippedTimer < TippedDuration) return;
        tippedTimer = 0;
        if (carManager.IsDrivenHere && body.Up.Y <= RollOverUpDotThreshold) // otherwise it is only wedged
        {
            StatisticsTracker.AddFlip();
            OnRolled?.Invoke();
        }
        if (RecoveryStyle == RecoveryMode.Smooth) BeginSmoothRecovery();
        else RecoverAndRest();
    }

    /// <summary>True while it still runs.</summary>
    static bool CountDown(ref float timer)
    {
        if (timer <= 0) return false;
        timer -= Clock.FixedStep;
        return true;
    }

    // ---- stuck or not

    bool CheckIfStuck()
    {
        bool isSlow = body.Velocity.LengthSquared() <= SpeedThreshold * SpeedThreshold
            && body.AngularVelocity.LengthSquared() <= AngularSpeedThreshold * AngularSpeedThreshold;
        bool hasWheelDown = IsAnyWheelGrounded();
        if (!isSlow || !hasWheelDown && !LiesOnSomething())
        {
            stuckStartPosition = null;
            return false;
        }
        var start = stuckStartPosition ??= body.Position;
        float up = body.Up.Y;
        if (up <= RollOverUpDotThreshold || !hasWheelDown) return true;
        bool wantsAway = carManager.IsDrivenHere && MathF.Max(InputManager.GasInput, InputManager.BrakeInput) > InputIntentThreshold;
        if (up < WedgedMaxUpDot && wantsAway && Vector3.DistanceSquared(body.Position, start) <= NoProgressDistance * NoProgressDistance) return true;
        stuckStartPosition = null;
        return false;
    }

    bool IsAnyWheelGrounded()
    {
        foreach (var axle in carManager.axles)
            if (axle.leftWheel.IsGrounded || axle.rightWheel.IsGrounded) return true;
        return false;
    }

    bool LiesOnSomething()
    {
        if (Clock.Time - lastSolidContactTime <= GroundContactGraceSeconds) return true;
        var box = probe.BoundsOf(carManager);
        return PhysicsWorld.Raycast(box.Center, -Vector3.UnitY, box.Size.Y / 2 + GroundProbeSkin, out _, GroundedPlacementUtility.GroundMask);
    }

    void ResetDetection()
    {
        tippedTimer = 0;
        stuckStartPosition = null;
    }

    // ---- setting it down elsewhere

    /// <summary>Called by the driver: recovers the car where it is, and if asked again soon, on the road.</summary>
    public void SnapRecoverNow()
    {
        if (carManager.HasNetworkState && !carManager.HasRuntimeStateAuthority || manualRecoverGuardTimer > 0) return;
        if (carManager.carController.IsHeldForRace) return; // the car must keep its place on the grid
        bool rollsOrFlies = IsAnyWheelGrounded() || body.Up.Y > WedgedMaxUpDot;
        if (rollsOrFlies && (body.Velocity with { Y = 0 }).Length() > UnderWay) return; // pressed by mistake: the key is next to the one for nitro
        manualRecoverGuardTimer = ManualRecoverGuardSeconds;
        bool insists = Clock.Time - lastAskedTime < InsistSeconds;
        lastAskedTime = Clock.Time;
        RecoverAndRest(insists);
    }

    /// <summary>Call this after placing a car: while it rocks for a moment, it does not count as stuck.</summary>
    public void NotifySpawnPlacementApplied()
    {
        ResetDetection();
        placementSettleTimer = MathF.Max(placementSettleTimer, SpawnPlacementSettleSeconds);
    }

    void RecoverAndRest(bool toRoad = false)
    {
        RecoverUpright(toRoad);
        cooldownTimer = CooldownSeconds;
    }

    public void RecoverUpright(bool toRoad = false)
    {
        FinalizeSmoothRecovery();
        var upright = GetUprightRotation();
        var (place, travel) = (body.Position, body.Velocity with { Y = 0 });
        bool isOnRoad = toRoad && TryFindRoad(ref place, ref upright);
        if (!isOnRoad && !TryStandNear(ref place, upright))
        {
            isOnRoad = TryFindRoad(ref place, ref upright);
            if (!isOnRoad) TryFindSpawnRecoveryPlacement(ref place, ref upright);
        }
        TeleportManager.TeleportVehicle(carManager.vehicleManager, place, upright, MotionSync.TeleportMotionPolicy.Zero, RecoveryIntangibleSeconds,
            VehicleTeleportContext.RolloverRecovery);
        (body.Velocity, body.AngularVelocity) = (isOnRoad ? Vector3.Zero : travel, Vector3.Zero); // the road may lead another way than the old velocity
        ResetDetection();
    }

    bool TryStandNear(ref Vector3 place, Quaternion rotation)
    {
        probe.TakeMeasures(carManager, rotation);
        if (!probe.TryFindClearRecoveryPosition(place, out var clear)) return false;
        place = clear;
        return true;
    }

    /// <summary>During an event, its course in race direction; otherwise the nearest road, in the lane for the car's direction.</summary>
    bool TryFindRoad(ref Vector3 place, ref Quaternion rotation)
    {
        var (road, way) = (place, Vector3.Transform(Vector3.UnitZ, rotation));
        var course = carManager.IsDrivenHere ? CourseRoadLineRenderer.Driven : null;
        if (course != null) (road, way) = course.GetReached();
        else if (NavQuery.TryFindLane(References.NavNetwork, WorldOriginManager.WorldFromLocal(place), way, RoadWithin, out var lane, out way))
            road = WorldOriginManager.LocalFromWorld(lane);
        else return false;
        var along = Maths.LookRotation(Maths.SafeNormalize(way with { Y = 0 }, Vector3.UnitZ));
        if (!TryStandNear(ref road, along)) return false;
        (place, rotation) = (road, along);
        return true;
    }

    /// <summary>If there is no road either, the car goes to a spawn point.</summary>
    static void TryFindSpawnRecoveryPlacement(ref Vector3 place, ref Quaternion rotation)
    {
        var spawner = GameSpawner.Instance;
        if (spawner != null && spawner.TryResolveRespawnPlacementNow(out var world, out var facing))
            (place, rotation) = (WorldOriginManager.LocalFromWorld(world), facing);
    }

    /// <summary>Upright in the direction of the car. A car that stands on its nose has none, and turns to its former right.</summary>
    Quaternion GetUprightRotation()
    {
        const float Least = 0.01f; // of a flattened direction
        var forward = body.Forward with { Y = 0 };
        if (forward.LengthSquared() < Least * Least) forward = body.Right with { Y = 0 };
        return Maths.LookRotation(Maths.SafeNormalize(forward, Vector3.UnitZ));
    }
}
