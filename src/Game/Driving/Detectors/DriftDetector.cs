using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>Tells whether the car slides, and whether its driver means it.</summary>
public sealed class DriftDetector : Component
{
    [Needed] public CarManager _carManager = null!;

    // ---- m/s over ground
    public float physicsMinDriftSpeed = 7, physicsExitDriftSpeed = 3;

    // ---- degrees between nose and travel
    public float physicsEnterAngle = 10, physicsEnterAngleNoIntent = 16, physicsExitAngle = 5;
    public float blendFullSlideAngle = 22;

    public float intentSteerAngleThreshold = 8; // degrees
    public float blendInTime = 0.25f, blendOutTime = 1; // s

    Rigidbody? _rigidbody;

    public bool PhysicsIsDrifting { get; private set; }
    public float PhysicsDriftBlend { get; private set; } // 0 to 1
    public float PhysicsSlipAngle { get; private set; } // positive while the car travels to its right
    public bool PhysicsDriftIntent { get; private set; }

    protected override void Created() => _rigidbody = _carManager.carRigidbody;

    protected override void PhysicsStep()
    {
        var telemetry = _carManager.carInternalState;
        if (!_carManager.HasRuntimeStateAuthority || telemetry == null || !telemetry.HasSpawned || _rigidbody == null) return;
        UpdatePhysicsDriftBlend(_rigidbody.Velocity with { Y = 0 }, Maths.SafeNormalize(_rigidbody.Forward with { Y = 0 }));
    }

    void UpdatePhysicsDriftBlend(Vector3 planarVel, Vector3 planarForward)
    {
        PhysicsSlipAngle = planarVel.LengthSquared() < 0.01f ? 0
            : MathF.Atan2(Vector3.Cross(planarForward, planarVel).Y, Vector3.Dot(planarForward, planarVel)) * Maths.Degrees;
        PhysicsDriftIntent = MathF.Abs(_carManager.steerAngle) > intentSteerAngleThreshold
            || _carManager.carController != null && _carManager.carController.IsHandbrakeActive;
        float angle = MathF.Abs(PhysicsSlipAngle);
        PhysicsIsDrifting = IsSliding(planarVel.Length(), angle);

        float target = PhysicsIsDrifting ? Maths.InverseLerp(physicsExitAngle, blendFullSlideAngle, angle) : 0;
        float time = target > PhysicsDriftBlend ? blendInTime : blendOutTime;
        PhysicsDriftBlend = Maths.MoveTowards(PhysicsDriftBlend, target, Clock.FixedStep / MathF.Max(time, 0.001f));
    }

    bool IsSliding(float speed, float angle)
    {
        bool isDriftMode = _carManager.driftController != null && _carManager.driftController.IsDriftModeEnabled;
        if (!isDriftMode || speed < (PhysicsIsDrifting ? physicsExitDriftSpeed : physicsMinDriftSpeed)) return false;
        if (PhysicsIsDrifting) return PhysicsDriftIntent || angle >= physicsExitAngle;
        return angle >= (PhysicsDriftIntent ? physicsEnterAngle : physicsEnterAngleNoIntent);
    }
}
