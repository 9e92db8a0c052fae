using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>Tells when a car flies.</summary>
public sealed class JumpDetector : Component
{
    [Needed] public CarManager _carManager = null!;
    public bool requireAllWheelsUngrounded = true;
    public int minUngroundedWheels = 2; // when not all need to
    public float airborneEnterDelay = 0.08f, airborneExitDelay = 0.05f; // s
    public float minVerticalSpeedForAirborne; // m/s, up or down; 0 asks nothing

    readonly List<Wheel> _allWheels = new(8);
    Rigidbody? _rigidbody;
    float _airborneAccum, _landingAccum; // s

    public bool IsAirborne { get; private set; }
    public event Action<bool>? OnAirborneStateChanged;

    protected override void Created()
    {
        _rigidbody = _carManager.carRigidbody;
        foreach (var axle in _carManager.axles)
        {
            if (axle.leftWheel != null) _allWheels.Add(axle.leftWheel);
            if (axle.rightWheel != null) _allWheels.Add(axle.rightWheel);
        }
        if (_allWheels.Count > 0) return;
        GameLog.Warn("JumpDetector found no wheels. Disabling.");
        IsEnabled = false;
    }

    protected override void PhysicsStep()
    {
        if (!_carManager.HasRuntimeStateAuthority || _rigidbody == null || _rigidbody.IsKinematic) return;
        int grounded = 0;
        foreach (var wheel in _allWheels)
            if (wheel.IsGrounded) grounded++;
        bool wasAirborne = IsAirborne;
        if (IsAirborne) WaitForLanding(grounded);
        else WaitForTakeOff(grounded);
        if (IsAirborne != wasAirborne) OnAirborneStateChanged?.Invoke(IsAirborne);
    }

    void WaitForLanding(int grounded)
    {
        _landingAccum = grounded == 0 ? 0 : _landingAccum + Clock.FixedStep;
        if (_landingAccum < airborneExitDelay) return;
        IsAirborne = false;
        _airborneAccum = 0;
    }

    void WaitForTakeOff(int grounded)
    {
        bool isOffGround = requireAllWheelsUngrounded ? grounded == 0 : _allWheels.Count - grounded >= minUngroundedWheels;
        bool isFastEnough = minVerticalSpeedForAirborne <= 0 || MathF.Abs(_rigidbody!.Velocity.Y) >= minVerticalSpeedForAirborne;
        _airborneAccum = isOffGround && isFastEnough ? _airborneAccum + Clock.FixedStep : 0;
        if (_airborneAccum < airborneEnterDelay) return;
        IsAirborne = true;
        _landingAccum = 0;
    }
}
