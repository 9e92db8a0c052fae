using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Driving.Detectors;

/// <summary>Detects when a car is in the air, and how far it flies.</summary>
public sealed partial class JumpDetector : Component, IWorldShiftListener
{
    [Needed] public CarManager _carManager = null!;
    public bool requireAllWheelsUngrounded = true;
    public int minUngroundedWheels = 2; // when not all need to
    public float airborneEnterDelay = 0.08f, airborneExitDelay = 0.05f; // s
    public float minVerticalSpeedForAirborne; // m/s, up or down; 0 means no minimum

    const double TouchLasts = 0.1; // s
    const float LeastFall = 0.5f; // m/s

    readonly List<Wheel> _allWheels = new(8);
    Rigidbody _rigidbody => _carManager.carRigidbody;
    float _airborneAccum, _landingAccum, _suppressTimer; // s
    double _lastTouchTime = double.NegativeInfinity;
    Vector3 _lastAirbornePosition;
    bool _suppressRewardForCurrentJump;

    public bool IsAirborne { get; private set; }
    public float CurrentAirDistance { get; private set; } // metres, also up and down; stays readable until the next jump

    public event Action<bool>? OnAirborneStateChanged;
    public event Action<float>? OnJumpDistanceChanged, OnJumpEnded; // metres

    protected override void Created()
    {
        foreach (var axle in _carManager.axles) _allWheels.AddRange(axle.Wheels);
        if (_allWheels.Count > 0) return;
        GameLog.Warn("JumpDetector found no wheels. Disabling.");
        IsEnabled = false;
    }

    protected override void Enabled()
    {
        WorldOriginManager.Subscribe(this);
        TeleportManager.VehicleTeleported += OnVehicleTeleported;
        _carManager.carContactDetector.OnCollisionDetected += NoteTouch;
        _carManager.carContactDetector.OnCollisionStaying += NoteTouch;
    }

    protected override void Disabled()
    {
        WorldOriginManager.Unsubscribe(this);
        TeleportManager.VehicleTeleported -= OnVehicleTeleported;
        _carManager.carContactDetector.OnCollisionDetected -= NoteTouch;
        _carManager.carContactDetector.OnCollisionStaying -= NoteTouch;
    }

    /// <summary>For this many seconds no jump begins, and the distance of a current jump does not grow.</summary>
    public void SuppressJumpDetection(float seconds) => _suppressTimer = MathF.Max(_suppressTimer, seconds);

    protected override void PhysicsStep()
    {
        if (!_carManager.HasRuntimeStateAuthority)
        {
            ForgetFlight();
            return;
        }
        if (_rigidbody.IsKinematic) // the car is being put back on its wheels
        {
            _lastAirbornePosition = _rigidbody.Position;
            return;
        }
        _suppressTimer = MathF.Max(_suppressTimer - Clock.FixedStep, 0);
        bool isSuppressed = _suppressTimer > 0, wasAirborne = IsAirborne;
        int grounded = 0;
        bool isInWater = References.HasWaterLevel && _rigidbody.Position.Y < References.WaterLevelY; // water does not carry the wheels, but it ends the jump
        foreach (var wheel in _allWheels)
            if (isInWater || wheel.IsGrounded) grounded++;

        if (IsAirborne) WaitForLanding(grounded);
        else if (isSuppressed) _airborneAccum = 0;
        else WaitForTakeOff(grounded);

        if (IsAirborne != wasAirborne) TellChange();
        if (IsAirborne) MeasureFlight(isSuppressed);
    }

    /// <summary>Another peer simulates the car now: the jump counts there.</summary>
    void ForgetFlight()
    {
        if (!IsAirborne) return;
        IsAirborne = false;
        OnAirborneStateChanged?.Invoke(false);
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
        bool isFastEnough = minVerticalSpeedForAirborne <= 0 || MathF.Abs(_rigidbody.Velocity.Y) >= minVerticalSpeedForAirborne;
        _airborneAccum = isOffGround && isFastEnough ? _airborneAccum + Clock.FixedStep : 0;
        if (_airborneAccum < airborneEnterDelay) return;
        IsAirborne = true;
        _landingAccum = 0;
    }

    void TellChange()
    {
        OnAirborneStateChanged?.Invoke(IsAirborne);
        if (IsAirborne)
        {
            CurrentAirDistance = 0;
            _suppressRewardForCurrentJump = false;
            _lastAirbornePosition = _rigidbody.Position;
            OnJumpDistanceChanged?.Invoke(0);
            return;
        }
        if (!_suppressRewardForCurrentJump) GiveMoneyForJump();
        OnJumpEnded?.Invoke(CurrentAirDistance);
    }

    /// <summary>The car lies on its roof, its side or a kerb: its wheels touch nothing, but it is not flying.</summary>
    public bool LiesOnBody => Clock.Time - _lastTouchTime < TouchLasts && MathF.Abs(_rigidbody.Velocity.Y) < LeastFall;

    void NoteTouch(in Contact contact) => _lastTouchTime = Clock.Time;

    void MeasureFlight(bool isSuppressed)
    {
        var here = _rigidbody.Position;
        float metres = isSuppressed || LiesOnBody ? 0 : Vector3.Distance(here, _lastAirbornePosition);
        _lastAirbornePosition = here;
        if (metres <= 0) return;
        CurrentAirDistance += metres;
        OnJumpDistanceChanged?.Invoke(CurrentAirDistance);
        if (_carManager.IsDrivenHere) StatisticsTracker.AddJumpTotal(metres);
    }

    public void OnWorldShifted(Vector3 delta) => _lastAirbornePosition -= delta;

    /// <summary>A jump that ends in a teleport earns nothing.</summary>
    void OnVehicleTeleported(VehicleManager vehicle, VehicleTeleportContext context)
    {
        if (!IsAirborne || vehicle != _carManager.vehicleManager) return;
        _suppressRewardForCurrentJump = true;
        _lastAirbornePosition = _rigidbody.Position;
    }
}
