using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Progression;
using Kestrava.Game.World;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>
/// Detects whether the car drifts, and whether its driver intends to. There are two results: one for the physics and drift assist, and a stricter one for
/// what the player sees and earns.
/// </summary>
public sealed partial class DriftDetector : Component, IWorldShiftListener
{
    [Needed] public CarManager _carManager = null!;

    // ---- m/s over ground
    public float minDriftSpeed = 5;
    public float physicsMinDriftSpeed = 7, physicsExitDriftSpeed = 3;

    // ---- degrees between the car's heading and its direction of travel
    public float physicsEnterAngle = 10, physicsEnterAngleNoIntent = 16, physicsExitAngle = 5;
    public float blendFullSlideAngle = 22;

    public float intentSteerAngleThreshold = 8; // degrees
    public float blendInTime = 0.25f, blendOutTime = 1; // s
    public float gameplayDriftStartBlend = 0.35f, gameplayDriftEndBlend = 0.15f;

    Rigidbody _rigidbody => _carManager.carRigidbody;
    Vector3 _lastDriftPos;

    // ---- what the player sees
    public bool IsDrifting { get; private set; }
    public float CurrentDriftDistance { get; private set; } // metres; stays readable until the next drift
    public event Action<bool>? OnDriftStateChanged;

    // ---- used by the physics

    public bool PhysicsIsDrifting { get; private set; }
    public float PhysicsDriftBlend { get; private set; } // 0 to 1
    public float PhysicsSlipAngle { get; private set; } // positive while the car travels to its right
    public bool PhysicsDriftIntent { get; private set; }

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);

    protected override void PhysicsStep()
    {
        if (!_carManager.HasRuntimeStateAuthority || !_carManager.carInternalState.HasSpawned)
        {
            ForgetSlide();
            return;
        }
        Vector3 velocity = _rigidbody.Velocity with { Y = 0 }, forward = Maths.SafeNormalize(_rigidbody.Forward with { Y = 0 });
        UpdatePhysicsDriftBlend(velocity, forward);
        UpdateGameplayDriftState(Vector3.Dot(velocity, forward));
        if (IsDrifting) MeasureDrift();
    }

    /// <summary>Another peer simulates the car now: the rest of the drift counts there.</summary>
    void ForgetSlide()
    {
        (PhysicsIsDrifting, PhysicsDriftBlend) = (false, 0);
        TellDrift(false);
    }

    // ---- the drift that the player sees and earns from

    void UpdateGameplayDriftState(float forwardSpeed)
    {
        float blend = IsDrifting ? gameplayDriftEndBlend : gameplayDriftStartBlend, angle = IsDrifting ? physicsExitAngle : physicsEnterAngle;
        TellDrift(forwardSpeed >= minDriftSpeed && PhysicsIsDrifting && PhysicsDriftBlend >= blend && MathF.Abs(PhysicsSlipAngle) >= angle);
    }

    void TellDrift(bool drifts)
    {
        if (drifts == IsDrifting) return;
        IsDrifting = drifts;
        if (drifts) (_lastDriftPos, CurrentDriftDistance) = (_rigidbody.Position, 0);
        OnDriftStateChanged?.Invoke(drifts);
    }

    void MeasureDrift()
    {
        var here = _rigidbody.Position;
        float metres = ((here - _lastDriftPos) with { Y = 0 }).Length();
        if (metres <= 0) return;
        _lastDriftPos = here;
        CurrentDriftDistance += metres;
        if (!_carManager.IsDrivenHere) return;
        StatisticsTracker.AddDriftTotal(metres);
        StatisticsTracker.TryUpdateDriftStreak(CurrentDriftDistance);
    }

    public void OnWorldShifted(Vector3 delta) => _lastDriftPos -= delta;

    // ---- the slide itself

    void UpdatePhysicsDriftBlend(Vector3 planarVel, Vector3 planarForward)
    {
        PhysicsSlipAngle = planarVel.LengthSquared() < 0.01f ? 0
            : MathF.Atan2(Vector3.Cross(planarForward, planarVel).Y, Vector3.Dot(planarForward, planarVel)) * Maths.Degrees;
        PhysicsDriftIntent = MathF.Abs(_carManager.steerAngle) > intentSteerAngleThreshold || _carManager.carController.IsHandbrakeActive;
        float angle = MathF.Abs(PhysicsSlipAngle);
        PhysicsIsDrifting = IsSliding(planarVel.Length(), angle);

        float target = PhysicsIsDrifting ? Maths.InverseLerp(physicsExitAngle, blendFullSlideAngle, angle) : 0;
        float time = target > PhysicsDriftBlend ? blendInTime : blendOutTime;
        PhysicsDriftBlend = Maths.MoveTowards(PhysicsDriftBlend, target, Clock.FixedStep / MathF.Max(time, 0.001f));
    }

    bool IsSliding(float speed, float angle)
    {
        bool isDriftMode = _carManager.driftController.IsDriftModeEnabled;
        if (!isDriftMode || speed < (PhysicsIsDrifting ? physicsExitDriftSpeed : physicsMinDriftSpeed)) return false;
        if (PhysicsIsDrifting) return PhysicsDriftIntent || angle >= physicsExitAngle;
        return angle >= (PhysicsDriftIntent ? physicsEnterAngle : physicsEnterAngleNoIntent);
    }
}
