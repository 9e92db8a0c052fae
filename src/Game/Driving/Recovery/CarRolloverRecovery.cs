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
/// Puts a car back on its wheels that lies on its roof, hangs on a kerb or is wedged. Where there is room beside it, it is lifted and turned; else it is
/// set down on the nearest clear ground.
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
    const float UnderWay = 10; // m/s over ground at which a car on its wheels is not stuck, nor one that jumps

    const float RoadWithin = 200; // m to the road that takes a car which finds no room around

    // ---- pauses, s
    const float CooldownSeconds = 5, ManualRecoverGuardSeconds = 1, SpawnPlacementSettleSeconds = 1;
    const float InsistSeconds = 10; // who asks again so soon does not want to be where he was put
    const float RecoveryIntangibleSeconds = 0.8f; // s as a ghost, for whoever stands near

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

    /// <summary>A car that is put elsewhere is not carried back to where it lay.</summary>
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
            smoothActive = false; // somebody else rights it now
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
        if (carManager.IsDrivenHere && body.Up.Y <= RollOverUpDotThreshold) // else it is only wedged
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

    /// <summary>The driver asks for it: first where he is, and if that does not help him, on the road.</summary>
    public void SnapRecoverNow()
    {
        if (carManager.HasNetworkState && !carManager.HasRuntimeStateAuthority || manualRecoverGuardTimer > 0) return;
        if (carManager.carController.IsHeldForRace) return; // his place on the grid is where he starts
        bool rollsOrFlies = IsAnyWheelGrounded() || body.Up.Y > WedgedMaxUpDot;
        if (rollsOrFlies && (body.Velocity with { Y = 0 }).Length() > UnderWay) return; // the key lies beside that for nitro
        manualRecoverGuardTimer = ManualRecoverGuardSeconds;
        bool insists = Clock.Time - lastAskedTime < InsistSeconds;
        lastAskedTime = Clock.Time;
        RecoverAndRest(insists);
    }

    /// <summary>The car was just put down; it may rock for a moment.</summary>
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
        (body.Velocity, body.AngularVelocity) = (isOnRoad ? Vector3.Zero : travel, Vector3.Zero); // it looks another way there
        ResetDetection();
    }

    bool TryStandNear(ref Vector3 place, Quaternion rotation)
    {
        probe.TakeMeasures(carManager, rotation);
        if (!probe.TryFindClearRecoveryPosition(place, out var clear)) return false;
        place = clear;
        return true;
    }

    /// <summary>In an event its course, in its direction; else the nearest road, on the side on which he drove.</summary>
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

    /// <summary>There is no road either: then it begins again where players arrive.</summary>
    static void TryFindSpawnRecoveryPlacement(ref Vector3 place, ref Quaternion rotation)
    {
        var spawner = GameSpawner.Instance;
        if (spawner != null && spawner.TryResolveRespawnPlacementNow(out var world, out var facing))
            (place, rotation) = (WorldOriginManager.LocalFromWorld(world), facing);
    }

    /// <summary>Along the way the car points; one that stands on its nose looks to its former right.</summary>
    Quaternion GetUprightRotation()
    {
        const float Least = 0.01f; // of a flattened direction
        var forward = body.Forward with { Y = 0 };
        if (forward.LengthSquared() < Least * Least) forward = body.Right with { Y = 0 };
        return Maths.LookRotation(Maths.SafeNormalize(forward, Vector3.UnitZ));
    }
}
