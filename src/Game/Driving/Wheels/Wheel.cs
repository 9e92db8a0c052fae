using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Wheels;

/// <summary>
/// One wheel on a strut. Its object stands at the top of the strut, turned by the toe. The driving pipeline writes torques and the steering angle;
/// after it, on the same physics step, the wheel finds the ground and pushes the car.
/// </summary>
[ExecutionOrder(100)]
public sealed class Wheel : Component
{
    const float LookAbove = 0.25f;      // m; the ray begins above the strut, so that a pressed-in wheel still sees the ground
    const float Extending = 4;          // m/s, how fast the strut stretches in the air
    const float Edge = 0.5f;            // cosine; the ray meets the face of a kerb now and then, and a wheel rolls over it instead of being stopped dead

    // strut
    const float StopZone = 0.15f;       // last share of the travel, with the bump stop
    const float StopStiffness = 4;      // of the bump stop, in springs
    const float DeepRebound = 8;        // growth of the rebound damping towards full compression, so that a landing does not bounce
    const float DeepFrom = 0.4f;

    // tyre
    const int Substeps = 8;
    const float ForwardRelaxation = 0.13f, SideRelaxation = 0.15f;             // m rolled until a slip has settled
    const float ForwardBristles = 0.15f, SideBristles = 0.12f;                 // slip per m/s, near standstill
    const float CirclePower = 1.3f, CircleEnd = 0.75f, CircleForward = 0.8f;   // what braking and driving take from the side, and the other way round
    const float CamberThrust = 0.08f, BestCamber = 0.05f, CamberLoss = 4;      // slip per radian of lean; the best lean; grip lost away from it
    const float RollShare = 0.4f;                                              // of the body's roll that leans the wheel
    const float SideForceHeight = 0.4f;                                        // 0 at the ground, 1 at the height of the mass centre
    const float TiltFrom = 0.08f, TiltFully = 0.23f;                           // sine of the roll at which a car on two wheels slides instead of tipping over

    // A nose that turns faster than the car's way bends is held back, or the car would swing about at speed. Slowly it may turn as it likes.
    const float Steadiness = 2.2f;                 // N·m for each newton of load and radian per second
    const float SteadyFrom = 8, SteadyFully = 33;  // m/s

    // The faster it goes, the less a steered wheel turns in the road: tyre and tie rods give way. Without this half of the angle would only plough, and
    // a tap on a key would throw the car out of its lane.
    const float LeastTurn = 0.55f;             // of the steering angle
    const float GiveFrom = 8, GiveFully = 28;  // m/s

    // A loose tyre that only rolls along holds again after a moment, so that a drift ends when the driver lets go.
    const float RollingGrip = 0.9f;
    const float HoldsAgain = 2, BreaksLoose = 8; // per second

    // spin
    const float RollingResistance = 30;            // N m
    const float HoldFactor = 5, HoldSpeed = 1.2f;  // rolling and brake torque count more near standstill
    const float StandHold = 0.45f, StandSpeed = 0.35f; // without drive a car stands on slopes up to the arc sine of this
    const float Overspin = 22;                     // m/s that a driven rim may run ahead of the car
    const float AntiLock = 0.5f, AntiLockSide = 1000; // slip that braking may use, and how much less in a bend
    const float SkidSlip = 0.22f;
    const float LeastSlide = 2;                    // m/s below which a car that others drive does not seem to slide
    const float MostPropPush = 2;                  // m/s that a tyre gives a loose thing under it in one step

    [Needed] public Rigidbody Body = null!;
    public bool IsRight;
    public int WheelCount = 4;

    /// <summary>Off for cars that another peer drives: the wheel then pushes nothing.</summary>
    public bool Simulates = true;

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
    /// <summary>While nothing drives the car, a wheel near standstill resists like one that stands on its flattened side.</summary>
    public bool HoldsAtRest = true;
    /// <summary>kg m² that the engaged gear adds to the wheel; 0 with an open clutch.</summary>
    public float DrivelineInertia;
    /// <summary>Heavy cars have bigger discs: what the wheel gets for each N·m of brake torque.</summary>
    public float BrakeServo = 1;
    /// <summary>A brake torque from here on means to lock the wheel; below it, the anti-lock works.</summary>
    public float LockingTorque = float.PositiveInfinity;

    // ---- what it does

    public bool IsGrounded { get; private set; }
    public Collider? HitCollider { get; private set; }
    public Vector3 HitPoint { get; private set; }
    public Vector3 HitNormal { get; private set; }
    /// <summary>What the ground under it is made of.</summary>
    public byte HitSurface { get; private set; }
    /// <summary>Without the damper's share, which jumps with every bump.</summary>
    public float SpringForce { get; private set; }
    public float SpringLength { get; private set; }
    /// <summary>Newtons on the ground.</summary>
    public float Load { get; private set; }
    public float AngularVelocity { get; set; }      // rad/s
    public float Rpm => AngularVelocity * (30 / MathF.PI);
    public float Spinning => IsGrounded ? AngularVelocity * Radius - Forward.Speed : 0; // m/s by which the tyre outruns the car
    public bool SkidsForward => IsGrounded && MathF.Abs(Forward.Slip) > SkidSlip;

    float rolling; // 0 to 1: nothing drives or brakes it
    Vector3 passing; // m/s of the car over the ground below
    float blow; // N, when the strut hits its end; too short to give the tyre any grip

    protected override void Created() => SpringLength = SpringMaxLength;

    protected override void PhysicsStep()
    {
        if (!Simulates || Body.IsSleeping && MotorTorque == 0) return;
        if (MotorTorque != 0) Body.Wake();
        var up = Body.Up;
        FindGround(up);
        if (IsGrounded) PressStrut(up);
        if (Load < 1) TurnFreely();
        else Roll(up);
    }

    protected override void Disabled() => Forward.Slip = Side.Slip = AngularVelocity = 0;

    /// <summary>
    /// For a car that another peer drives: the wheel stands on the ground, rolls along and slides as the body does, but pushes nothing. By how many
    /// m/s it outruns the car is told; a locked one stays behind.
    /// </summary>
    public void RollAlong(float steerAngle, float spinning)
    {
        var up = Body.Up;
        FindGround(up);
        SteerAngle = steerAngle;
        Forward.Slip = Side.Slip = 0;
        if (IsGrounded)
        {
            SpringForce = SpringRate * (SpringMaxLength - SpringLength);
            LayOnGround(up, out _, out _);
            float fast = MathF.Sqrt(Forward.Speed * Forward.Speed + Side.Speed * Side.Speed);
            Side.Slip = -Side.Speed / MathF.Max(fast, LeastSlide);
            Forward.Slip = Math.Clamp(spinning / MathF.Max(MathF.Max(MathF.Abs(Forward.Speed), MathF.Abs(Forward.Speed + spinning)), LeastSlide), -1, 1);
        }
        else Forward.Speed = Vector3.Dot(Body.Velocity, Body.Forward);
        AngularVelocity = (Forward.Speed + spinning) / Radius;
    }

    /// <summary>Which way it rolls, and how fast the ground passes below.</summary>
    void LayOnGround(Vector3 up, out Vector3 forward, out Vector3 side)
    {
        float turn = SteerAngle * Maths.Lerp(1, LeastTurn, (MathF.Abs(Forward.Speed) - GiveFrom) / (GiveFully - GiveFrom));
        var heading = Vector3.Transform(Transform.Forward, Quaternion.CreateFromAxisAngle(up, turn * Maths.Radians));
        side = Vector3.Normalize(Vector3.Cross(HitNormal, heading));
        forward = Vector3.Cross(side, HitNormal);
        (Forward.Speed, Side.Speed) = (Vector3.Dot(passing, forward), Vector3.Dot(passing, side));
    }

    void FindGround(Vector3 up)
    {
        var top = Transform.Position;
        float reach = LookAbove + SpringMaxLength + Radius;
        IsGrounded = PhysicsWorld.Raycast(top + up * LookAbove, -up, reach, out var hit, GroundLayers, except: Body);
        if (!IsGrounded)
        {
            HitCollider = null;
            SpringLength = MathF.Min(SpringMaxLength, SpringLength + Extending * Clock.FixedStep);
            SpringForce = Load = 0;
            return;
        }
        (HitCollider, HitPoint, HitSurface) = (hit.Collider, hit.Point, hit.Surface);
        float lean = Vector3.Dot(hit.Normal, up);
        HitNormal = MathF.Abs(lean) < Edge ? up : lean < 0 ? -hit.Normal : hit.Normal;
        SpringLength = Math.Clamp(hit.Distance - LookAbove - Radius, 0, SpringMaxLength);
        passing = VelocityOverGround();
    }

    // people and loose props are no ground
    const int GroundLayers = 1 << Layers.Default | 1 << Layers.Car;

    /// <summary>Spring, damper and bump stop. The damper is solved for the end of the step, so no value can make it explode.</summary>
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

    void TurnFreely()
    {
        Forward.Slip = Side.Slip = Forward.Force = Side.Force = Side.Speed = 0;
        Forward.Speed = Vector3.Dot(Body.Velocity, Body.Forward);
        Spin(MotorTorque, BrakeTorque, Forward.Speed, Inertia, Clock.FixedStep);
    }

    float Inertia => Mass * Radius * Radius + DrivelineInertia;

    void Roll(Vector3 up)
    {
        LayOnGround(up, out var forward, out var side);
        bool rollsAlong = HoldsAtRest && BrakeTorque == 0;
        rolling = Maths.MoveTowards(rolling, rollsAlong ? 1 : 0, (rollsAlong ? HoldsAgain : BreaksLoose) * Clock.FixedStep);
        float lean = (IsRight ? Camber : -Camber) * Maths.Radians + RollShare * Vector3.Dot(up, side); // positive to the right
        SolveTyre(lean);
        PushCar(up, forward, side);
    }

    /// <summary>Slips, forces and spin depend on each other so tightly that a step is cut into eight.</summary>
    void SolveTyre(float lean)
    {
        float h = Clock.FixedStep / Substeps, inertia = Inertia, mass = Body.Mass / WheelCount;
        float ux = Forward.Speed, uy = Side.Speed;
        float forwardBefore = Forward.Force, sideBefore = Side.Force, forwardSum = 0, sideSum = 0;
        var tyre = new Hold(this, lean);

        for (int i = 0; i < Substeps; i++)
        {
            // slips follow their steady value over a length rolled; at standstill they count distance, like a spring
            float rim = AngularVelocity * Radius, fast = MathF.Max(MathF.Abs(ux), MathF.Abs(rim));
            float a = h / ForwardRelaxation, b = h / SideRelaxation;
            Forward.Slip = Math.Clamp((Forward.Slip + a * (rim - ux)) / (1 + a * fast), -1, 1);
            Side.Slip = Math.Clamp((Side.Slip - b * uy) / (1 + b * MathF.Sqrt(ux * ux + uy * uy)), -1, 1);

            float calm = 1 / (1 + fast * fast);
            var (along, across) = tyre.Force(
                Forward.Slip + ForwardBristles * calm * (rim - ux), Side.Slip - SideBristles * calm * uy + CamberThrust * lean);
            Spin(MotorTorque - along * Radius, LimitBrake(fast), ux, inertia, h);

            // the car answers within the step too: by what changed since the last one, shared by the wheels
            ux += h * (along - forwardBefore) / mass;
            uy += h * (across - sideBefore) / mass;
            forwardSum += along;
            sideSum += across;
        }
        Forward.Force = forwardSum / Substeps;
        Side.Force = sideSum / Substeps;
    }

    /// <summary>Keeps the slip before the curve's peak, in a bend well before.</summary>
    float LimitBrake(float fast)
    {
        if (BrakeTorque >= LockingTorque) return BrakeTorque;
        float torque = BrakeTorque * BrakeServo;
        if (fast <= 2) return torque;
        float across = Side.Slip * Side.Stiffness, room = AntiLock / MathF.Sqrt(1 + across * across * AntiLockSide);
        return torque * Maths.Clamp01((room - MathF.Abs(Forward.Slip) * Forward.Stiffness) / (0.3f * room));
    }

    /// <summary>Turns the wheel: free torque first, then friction, which can stop it but not reverse it.</summary>
    void Spin(float torque, float brake, float groundSpeed, float inertia, float seconds)
    {
        if (MotorTorque != 0)
        {
            float ahead = (AngularVelocity * Radius - groundSpeed) * MathF.Sign(MotorTorque);
            torque -= MotorTorque * Maths.Clamp01((ahead - Overspin) * 0.2f);
        }
        float turning = AngularVelocity + seconds * torque / inertia;
        float resistance = brake + RollingResistance;
        if (HoldsAtRest)
        {
            float slow = MathF.Abs(groundSpeed);
            resistance *= 1 + (HoldFactor - 1) * Maths.Clamp01(3 - 2 * slow / HoldSpeed);
            resistance = MathF.Max(resistance, StandHold * Load * Radius * Maths.Clamp01(3 - 2 * slow / StandSpeed));
        }
        AngularVelocity = Maths.MoveTowards(turning, 0, seconds * resistance / inertia);
    }

    void PushCar(Vector3 up, Vector3 forward, Vector3 side)
    {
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

    /// <summary>The tyre's law, with what stays the same within a step worked out once.</summary>
    readonly struct Hold
    {
        readonly Wheel wheel;
        readonly float forwardScale, sideScale, budget, circle, lean;

        public Hold(Wheel wheel, float lean)
        {
            this.wheel = wheel;
            this.lean = lean;
            sideScale = wheel.Side.LoadFactor * MathF.Max(wheel.Side.Grip, wheel.rolling * RollingGrip);
            forwardScale = wheel.Load * wheel.Forward.LoadFactor * wheel.Forward.Grip;
            budget = wheel.SideHold * wheel.Curve.D;
            circle = CirclePower * wheel.FrictionCircleStrength / MathF.Max(1 - wheel.FrictionCircleStrength, 0.05f);
        }

        /// <summary>Slips in, newtons out.</summary>
        public (float Along, float Across) Force(float forwardSlip, float sideSlip)
        {
            var curve = wheel.Curve;
            float x = MathF.Abs(forwardSlip) * wheel.Forward.Stiffness, y = MathF.Abs(sideSlip) * wheel.Side.Stiffness;
            float slopeX = curve.SlopeTo(x), slopeTogether = curve.SlopeTo(MathF.Sqrt(x * x + y * y));

            float used = x >= curve.Peak ? 1 : slopeX * x / curve.D;
            float leftForSide = MathF.Pow(1 - CircleEnd * used * used, circle);
            float leftForForward = MathF.Pow(MathF.Min(slopeTogether / slopeX, 1), circle * CircleForward);

            float side = sideScale * curve.SlopeTo(y) * wheel.Side.Stiffness * sideSlip;
            float offBest = lean * MathF.Sign(sideSlip) - BestCamber;
            float full = side / (budget * MathF.Max(1 - CamberLoss * offBest * offBest, 0.5f));
            side /= MathF.Sqrt(MathF.Sqrt(1 + full * full * full * full)); // keeps the slope, ends at the budget
            return (forwardScale * slopeX * wheel.Forward.Stiffness * forwardSlip * leftForForward, wheel.Load * side * leftForSide);
        }
    }
}
