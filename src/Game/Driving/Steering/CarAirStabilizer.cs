using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Detectors;

namespace Kestrava.Game.Driving.Steering;

/// <summary>Stabilises a jumping car: levels it, turns its nose into the direction of flight, and slows down tumbling.</summary>
public sealed class CarAirStabilizer : Component
{
    // ---- References
    [Needed] public JumpDetector _jumpDetector = null!;
    [Needed] public Rigidbody _rigidbody = null!;

    // ---- Roll/Pitch Stabilization (PD)
    public float _stabilizationP = 6;
    public float _stabilizationD = 6; // damps all rolling and pitching
    public float _minTiltThreshold = 3; // degrees

    // ---- Velocity-Aligned Heading (Yaw)
    public bool _velocityHeadingEnabled = true;
    public float _minSpeedForHeading = 3; // m/s over ground
    public float _headingP = 3, _headingD = 2;

    // ---- Airborne Inertia Scaling
    public bool _inertiaScalingEnabled = true;
    public float _rollPitchInertiaMultiplier = 3;
    public float _yawInertiaMultiplier = 1.5f; // lower, so that the nose still comes round
    public float _inertiaTransitionSpeed = 4; // per second

    Vector3 baseInertia; // of the car on its wheels; its weight may have changed since the last jump
    bool wasAirborne;

    protected override void Disabled() => Land();

    protected override void PhysicsStep()
    {
        if (!_jumpDetector.IsAirborne)
        {
            Land();
            return;
        }
        if (!wasAirborne) (wasAirborne, baseInertia) = (true, _rigidbody.Inertia);
        Level();
        if (_velocityHeadingEnabled) TurnIntoFlight();
        if (!_inertiaScalingEnabled) return;
        var airborneInertia = baseInertia * new Vector3(_rollPitchInertiaMultiplier, _yawInertiaMultiplier, _rollPitchInertiaMultiplier);
        _rigidbody.Inertia = Vector3.Lerp(_rigidbody.Inertia, airborneInertia, Maths.Clamp01(_inertiaTransitionSpeed * Clock.FixedStep));
    }

    void Land()
    {
        if (wasAirborne) _rigidbody.Inertia = baseInertia;
        wasAirborne = false;
    }

    void Level()
    {
        var axis = Vector3.Cross(_rigidbody.Up, Vector3.UnitY); // as long as the sine of the tilt
        if (axis.Length() < MathF.Sin(_minTiltThreshold * Maths.Radians)) return;
        var turning = _rigidbody.AngularVelocity;
        _rigidbody.AddAngularAcceleration(axis * _stabilizationP - new Vector3(turning.X, 0, turning.Z) * _stabilizationD);
    }

    void TurnIntoFlight()
    {
        var flight = _rigidbody.Velocity with { Y = 0 };
        var nose = _rigidbody.Forward with { Y = 0 };
        if (flight.Length() < _minSpeedForHeading || nose.LengthSquared() < 0.01f) return;
        float error = Vector3.Cross(Vector3.Normalize(nose), Vector3.Normalize(flight)).Y;
        _rigidbody.AddAngularAcceleration(Vector3.UnitY * (error * _headingP - _rigidbody.AngularVelocity.Y * _headingD));
    }
}
