using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Wheels;

/// <summary>
/// One wheel on a strut. Its object stands at the top of the strut, turned by the toe. The driving pipeline writes torques and the steering angle;
/// after it, on the same physics step, <see cref="FourWheels"/> lets it push the car.
/// </summary>
public sealed class Wheel : Component
{
    const float LookAbove = 0.25f;      // m; the ray begins above the strut, so that a pressed-in wheel still sees the ground
    const float Extending = 4;          // m/s, how fast the strut stretches in the air
    const float Edge = 0.5f;            // cosine; steeper faces, such as a kerb's, count as level, so that a wheel rolls over them instead of stopping dead

    // strut
    const float StopZone = 0.15f;       // last share of the travel, with the bump stop
    const float StopStiffness = 4;      // of the bump stop, in springs
    const float DeepRebound = 8;        // increase of the rebound damping towards full compression, so that a landing does not bounce
    const float DeepFrom = 0.4f;

    // tyre
    const float RollShare = 0.4f;                                              // of the body's roll that leans the wheel
    const float SideForceHeight = 0.4f;                                        // 0 at the ground, 1 at the height of the mass centre
    const float TiltFrom = 0.08f, TiltFully = 0.23f;                           // sine of the roll at which a car on two wheels slides instead of tipping over

    // Damps a car that turns faster than its path curves, because it would sway at speed. At low speed it turns freely.
    const float Steadiness = 2.2f;                 // N·m for each newton of load and radian per second
    const float SteadyFrom = 8, SteadyFully = 33;  // m/s

    // With speed, a steered wheel turns less than the steering angle: tyre and tie rods flex. Otherwise half of the angle would only cause understeer, and
    // a tap on a key would throw the car out of its lane.
    const float LeastTurn = 0.55f;             // of the steering angle
    const float GiveFrom = 8, GiveFully = 28;  // m/s

    // A sliding tyre that is neither driven nor braked regains its grip after a moment, so that a drift ends when the driver lets go.
    const float RollingGrip = 0.9f;
    const float HoldsAgain = 2, BreaksLoose = 8; // per second
    const float CalmsDown = 0.25f; // per second, while it is driven and nobody steers

    const float SkidSlip = 0.22f;
    const float LeastSlide = 2;                    // m/s; below this, a car that another peer simulates hardly seems to slide
    const float MostPropPush = 2;                  // m/s by which a tyre may push a loose prop under it in one step

    /// <summary>How many tyre widths <see cref="Wings"/> knows: a wide tyre touches the wing sooner, above all when it is steered.</summary>
    public const int TyreWidths = 10;
    public const float NarrowestTyre = 0.14f, TyreStep = 0.02f; // m

    [Needed] public Rigidbody Body = null!;
    public bool IsRight;
    public float WeightShare = 0.25f;               // of the car, at rest
    public float[] Wings = [0];                     // m from the top of the strut up to the wing, for each tyre width
    public float Wing => Wings[Math.Clamp((int)((Width - NarrowestTyre) / TyreStep), 0, Wings.Length - 1)];
    /// <summary>Traction control: the drive torque is reduced before the wheel spins, because a spinning wheel does not steer.</summary>
    public bool KeepsSteering;

    // ---- written by the car's values

    public float Radius = 0.33f, Width = 0.235f;   // m
    public float Mass = 30;                         // kg
    /// <summary>Share of the curve's peak that the tyre holds sideways. Front against rear decides how the car behaves at its limit.</summary>
    public float SideHold = 0.63f;
    public float Camber;                            // degrees; negative leans either wheel inwards
    public float SpringMaxLength = 0.35f;           // m of travel
    public float SpringMaxForce = 18000;            // N at full travel
    public float SpringRate => SpringMaxForce / MathF.Max(SpringMaxLength, 0.001f); // N/m
    public float BumpRate = 3000, ReboundRate = 3200; // N s/m
    public TyreDirection Forward = new() { LoadFactor = 0.7f, Grip = 1, Stiffness = 2.7f };
    public TyreDirection Side = new() { LoadFactor = 1.3f, Grip = 0.97f, Stiffness = 1.17f };
    public float FrictionCircleStrength = 0.35f;
    public readonly FrictionCurve Curve = new();

    // ---- written by the driving pipeline on every physics step

    public float MotorTorque, BrakeTorque;          // N m
    public float SteerAngle;                        // degrees, positive to the right
    /// <summary>While nothing drives the car, a wheel near standstill resists rolling, like a tyre flattened by the weight.</summary>
    public bool HoldsAtRest = true;
    /// <summary>The driver steers or holds the handbrake. Without either, a drift ends, even with the gas pressed.</summary>
    public bool IsSteered = true;
    /// <summary>kg m² that the engaged gear adds to the wheel; 0 with an open clutch.</summary>
    public float DrivelineInertia;
    /// <summary>
    /// Brake force at the tyre for each N·m of brake torque; greater for heavy cars. It is multiplied by the radius, so that small wheels do not shorten the
    /// braking distance: players should buy better brakes for that.
    /// </summary>
    public float BrakeServo = 3;
    /// <summary>From this brake torque on, the wheel may lock. Below it, the anti-lock system works.</summary>
    public float LockingTorque = float.PositiveInfinity;

    // ---- what it does

    public bool IsGrounded { get; private set; }
    public Collider? HitCollider { get; private set; }
    public Vector3 HitPoint { get; private set; }
    public Vector3 HitNormal { get; private set; }
    /// <summary>The material of the ground under the wheel.</summary>
    public byte HitSurface { get; private set; }
    /// <summary>Force of the spring alone, without the damper's share, which jumps with every bump.</summary>
    public float SpringForce { get; private set; }
    public float SpringLength { get; private set; }
    /// <summary>Newtons on the ground.</summary>
    public float Load { get; private set; }
    public float AngularVelocity { get; set; }      // rad/s
    public float Rpm => AngularVelocity * (30 / MathF.PI);
    public float Spinning => IsGrounded ? AngularVelocity * Radius - Forward.Speed : 0; // m/s by which the tyre rolls faster than the car moves
    public bool SkidsForward => IsGrounded && MathF.Abs(Forward.Slip) > SkidSlip;

    float rolling; // 0 to 1: grows while the tyre rolls freely, and gives it its grip back
    Vector3 forward, side; // in which it rolls, along the ground
    Vector3 passing; // m/s of the car over the ground below
    float blow; // N, when the strut hits its end; too short to give the tyre any grip

    protected override void Created() => SpringLength = SpringMaxLength;

    protected override void Disabled() => Forward.Slip = Side.Slip = AngularVelocity = 0;

    /// <summary>
    /// For a car that another peer simulates: the wheel stands on the ground, rolls and slides with the body, but applies no forces. The parameter is how many
    /// m/s it rolls faster than the car moves; negative for a locked wheel.
    /// </summary>
    public void RollAlong(float spinning)
    {
        Forward.Slip = Side.Slip = 0;
        if (IsGrounded)
        {
            SpringForce = SpringRate * (SpringMaxLength - SpringLength);
            LayOnGround(Body.Up);
            float fast = MathF.Sqrt(Forward.Speed * Forward.Speed + Side.Speed * Side.Speed);
            Side.Slip = -Side.Speed / MathF.Max(fast, LeastSlide);
            Forward.Slip = Math.Clamp(spinning / MathF.Max(MathF.Max(MathF.Abs(Forward.Speed), MathF.Abs(Forward.Speed + spinning)), LeastSlide), -1, 1);
        }
        else Forward.Speed = Vector3.Dot(Body.Velocity, Body.Forward);
        AngularVelocity = (Forward.Speed + spinning) / Radius;
    }

    /// <summary>Finds the direction in which the wheel rolls, and its speed over the ground.</summary>
    void LayOnGround(Vector3 up)
    {
        float turn = SteerAngle * Maths.Lerp(1, LeastTurn, (MathF.Abs(Forward.Speed) - GiveFrom) / (GiveFully - GiveFrom));
        var heading = Vector3.Transform(Transform.Forward, Quaternion.CreateFromAxisAngle(up, turn * Maths.Radians));
        side = Vector3.Normalize(Vector3.Cross(HitNormal, heading));
        forward = Vector3.Cross(side, HitNormal);
        (Forward.Speed, Side.Speed) = (Vector3.Dot(passing, forward), Vector3.Dot(passing, side));
    }

    internal (Vector3 Top, float Reach) LookDown(Vector3 up) => (Transform.Position + up * LookAbove, LookAbove + SpringMaxLength + Radius);

    internal void Meet(in CastHit hit, Vector3 up)
    {
        IsGrounded = hit.Collider != null;
        HitCollider = hit.Collider;
        if (!IsGrounded)
        {
            SpringLength = MathF.Min(SpringMaxLength, SpringLength + Extending * Clock.FixedStep);
            SpringForce = Load = 0;
            return;
        }
        (HitPoint, HitSurface) = (hit.Point, hit.Surface);
        float lean = Vector3.Dot(hit.Normal, up);
        HitNormal = MathF.Abs(lean) < Edge ? up : lean < 0 ? -hit.Normal : hit.Normal;
        SpringLength = Math.Clamp(hit.Distance - LookAbove - Radius, 0, SpringMaxLength);
        passing = VelocityOverGround();
    }

    /// <summary>Spring, damper and bump stop. The damper is solved for the end of the step, so that it stays stable with any value.</summary>
    void PressStrut(Vector3 up)
    {
        float step = Clock.FixedStep;
        float stiffness = SpringMaxForce / SpringMaxLength, compression = SpringMaxLength - SpringLength;
        float intoStop = compression - (1 - StopZone) * SpringMaxLength;
        SpringForce = stiffness * (compression + MathF.Max(0, intoStop) * StopStiffness);

        float closing = -Vector3.Dot(passing, HitNormal) / MathF.Max(Vector3.Dot(HitNormal, up), 0.3f);
        float mass = Body.EffectiveMass(HitPoint, HitNormal);
        float deep = MathF.Max(0, compression / SpringMaxLength - DeepFrom);
        float damping = closing > 0 ? BumpRate : ReboundRate * (1 + DeepRebound * deep);
        Load = MathF.Max(SpringForce + damping / (1 + damping * step / mass) * closing, 0);
        float beyond = compression + closing * step - SpringMaxLength;
        blow = beyond > 0 ? MathF.Max(mass * beyond / (step * step) * 0.5f - Load, 0) : 0; // stopped within the step
    }

    Vector3 VelocityOverGround()
    {
        var ground = HitCollider == null ? null : HitCollider.Body;
        return Body.VelocityAt(HitPoint) - (ground != null ? ground.VelocityAt(HitPoint) : Vector3.Zero);
    }

    internal float Inertia => Mass * Radius * Radius + DrivelineInertia;
    internal float ForwardGrip => Load * Forward.LoadFactor * Forward.Grip;
    internal float SideGrip => Side.LoadFactor * MathF.Max(Side.Grip, rolling * RollingGrip);
    internal bool IsPressed => Load > 0;

    /// <summary>Radians, positive to the right.</summary>
    internal float Lean { get; private set; }

    /// <summary>Compresses the strut and measures the wheel's speed over the ground.</summary>
    internal void Stand(Vector3 up)
    {
        if (IsGrounded) PressStrut(up);
        if (Load < 1)
        {
            Load = Forward.Slip = Side.Slip = Forward.Force = Side.Force = Side.Speed = 0;
            Forward.Speed = Vector3.Dot(Body.Velocity, Body.Forward);
            return;
        }
        LayOnGround(up);
        bool isBraked = BrakeTorque != 0;
        float calming = isBraked ? -BreaksLoose : HoldsAtRest ? HoldsAgain : IsSteered ? -BreaksLoose : CalmsDown;
        rolling = Maths.Clamp01(rolling + calming * Clock.FixedStep);
        Lean = (IsRight ? Camber : -Camber) * Maths.Radians + RollShare * Vector3.Dot(up, side);
    }

    internal void PushCar(Vector3 up)
    {
        if (!IsPressed) return;
        var along = HitNormal * (Load + blow) + forward * Forward.Force;
        var across = side * Side.Force;
        float height = Vector3.Dot(Body.WorldCentreOfMass - HitPoint, up), tilt = MathF.Abs(Vector3.Dot(up, side));
        height *= Maths.Lerp(SideForceHeight, 1, (tilt - TiltFrom) / (TiltFully - TiltFrom));
        Body.AddForceAt(along, HitPoint);
        Body.AddForceAt(across, HitPoint + up * height);
        Steady();

        if (HitCollider == null || HitCollider.Body == null || HitCollider.Body.IsKinematic) return;
        var answer = -(along + across) * Clock.FixedStep;
        float most = HitCollider.Body.Mass * MostPropPush;
        HitCollider.Body.AddImpulseAt(answer.Length() > most ? answer * (most / answer.Length()) : answer, HitPoint);
    }

    void Steady()
    {
        float steadiness = Steadiness * Maths.Clamp01((MathF.Abs(Forward.Speed) - SteadyFrom) / (SteadyFully - SteadyFrom));
        if (steadiness == 0) return;
        float turning = Vector3.Dot(Body.AngularVelocity, HitNormal) * Load, bending = Side.Force * PhysicsWorld.Gravity / Forward.Speed;
        Body.AddTorque(HitNormal * (steadiness * (bending - turning)));
    }
}
