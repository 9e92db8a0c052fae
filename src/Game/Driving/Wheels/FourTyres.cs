using System.Numerics;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Wheels;

/// <summary>The tyre model, calculated for all four wheels at once: each vector holds one value of every wheel.</summary>
sealed class FourTyres
{
    const int Substeps = 8; // slips, forces and spin depend on each other so much that a physics step is divided
    const float ForwardRelaxation = 0.13f, SideRelaxation = 0.15f;             // m rolled until a slip has settled
    const float ForwardBristles = 0.15f, SideBristles = 0.12f;                 // slip per m/s, near standstill
    const float CirclePower = 1.3f, CircleEnd = 0.75f, CircleForward = 0.8f;   // how much braking and driving reduce the side grip, and the other way round
    const float CamberThrust = 0.08f, BestCamber = 0.05f, CamberLoss = 4;      // slip per radian of lean; the best lean; grip lost away from it

    // spin
    const float RollingResistance = 30;            // N m
    const float HoldFactor = 5, HoldSpeed = 1.2f;  // rolling and brake torque count more near standstill
    const float StandHold = 0.45f, StandSpeed = 0.35f; // without drive a car stands on slopes up to the arc sine of this
    const float Overspin = 22;                     // m/s that a driven rim may run ahead of the car
    const float MostSlip = 0.5f, LessAside = 1000; // slip that braking and driving may use, and how much less it is in a bend
    const float LeastDrive = 0.1f;                 // slip that driving may always use; without it no drift could be held

    readonly FrictionCurve[] curves = new FrictionCurve[4];
    Vector4 forwardSlip, forwardSpeed, forwardForce, forwardStiffness, forwardScale, sideSlip, sideSpeed, sideForce, sideStiffness, sideScale;
    Vector4 peak, strength, budget, circle, lean;
    Vector4 spin, radius, inertia, load, motor, brake, servo, locking, holds, keepsSteering;

    public void Take(Wheel[] wheels)
    {
        var (a, b, c, d) = (wheels[0], wheels[1], wheels[2], wheels[3]);
        (curves[0], curves[1], curves[2], curves[3]) = (a.Curve, b.Curve, c.Curve, d.Curve);
        forwardSlip = new(a.Forward.Slip, b.Forward.Slip, c.Forward.Slip, d.Forward.Slip);
        forwardSpeed = new(a.Forward.Speed, b.Forward.Speed, c.Forward.Speed, d.Forward.Speed);
        forwardForce = new(a.Forward.Force, b.Forward.Force, c.Forward.Force, d.Forward.Force);
        forwardStiffness = new(a.Forward.Stiffness, b.Forward.Stiffness, c.Forward.Stiffness, d.Forward.Stiffness);
        forwardScale = new(a.ForwardGrip, b.ForwardGrip, c.ForwardGrip, d.ForwardGrip);
        sideSlip = new(a.Side.Slip, b.Side.Slip, c.Side.Slip, d.Side.Slip);
        sideSpeed = new(a.Side.Speed, b.Side.Speed, c.Side.Speed, d.Side.Speed);
        sideForce = new(a.Side.Force, b.Side.Force, c.Side.Force, d.Side.Force);
        sideStiffness = new(a.Side.Stiffness, b.Side.Stiffness, c.Side.Stiffness, d.Side.Stiffness);
        sideScale = new(a.SideGrip, b.SideGrip, c.SideGrip, d.SideGrip);
        peak = new(a.Curve.Peak, b.Curve.Peak, c.Curve.Peak, d.Curve.Peak);
        strength = new(a.Curve.D, b.Curve.D, c.Curve.D, d.Curve.D);
        budget = strength * new Vector4(a.SideHold, b.SideHold, c.SideHold, d.SideHold);
        circle = new(a.FrictionCircleStrength, b.FrictionCircleStrength, c.FrictionCircleStrength, d.FrictionCircleStrength);
        circle = CirclePower * circle / Vector4.Max(Vector4.One - circle, new(0.05f));
        lean = new(a.Lean, b.Lean, c.Lean, d.Lean);
        spin = new(a.AngularVelocity, b.AngularVelocity, c.AngularVelocity, d.AngularVelocity);
        radius = new(a.Radius, b.Radius, c.Radius, d.Radius);
        inertia = new(a.Inertia, b.Inertia, c.Inertia, d.Inertia);
        load = new(a.Load, b.Load, c.Load, d.Load);
        motor = new(a.MotorTorque, b.MotorTorque, c.MotorTorque, d.MotorTorque);
        brake = new(a.BrakeTorque, b.BrakeTorque, c.BrakeTorque, d.BrakeTorque);
        servo = radius * new Vector4(a.BrakeServo, b.BrakeServo, c.BrakeServo, d.BrakeServo);
        locking = new(a.LockingTorque, b.LockingTorque, c.LockingTorque, d.LockingTorque);
        keepsSteering = new(a.KeepsSteering ? 1 : 0, b.KeepsSteering ? 1 : 0, c.KeepsSteering ? 1 : 0, d.KeepsSteering ? 1 : 0);
        holds = new(a.HoldsAtRest ? 1 : 0, b.HoldsAtRest ? 1 : 0, c.HoldsAtRest ? 1 : 0, d.HoldsAtRest ? 1 : 0);
    }

    public void Give(Wheel[] wheels)
    {
        for (int i = 0; i < 4; i++)
        {
            var wheel = wheels[i];
            wheel.AngularVelocity = spin[i];
            if (!wheel.IsPressed) continue;
            (wheel.Forward.Slip, wheel.Forward.Force) = (forwardSlip[i], forwardForce[i]);
            (wheel.Side.Slip, wheel.Side.Force) = (sideSlip[i], sideForce[i]);
        }
    }

    public void Solve(float mass)
    {
        float h = Clock.FixedStep / Substeps, a = h / ForwardRelaxation, b = h / SideRelaxation;
        Vector4 x = forwardSpeed, y = sideSpeed, forwardSum = default, sideSum = default;
        for (int i = 0; i < Substeps; i++)
        {
            // slips follow their steady value over a length rolled; at standstill they count distance, like a spring
            Vector4 rim = spin * radius, fast = Vector4.Max(Vector4.Abs(x), Vector4.Abs(rim));
            forwardSlip = Vector4.Clamp((forwardSlip + a * (rim - x)) / (Vector4.One + a * fast), -Vector4.One, Vector4.One);
            sideSlip = Vector4.Clamp((sideSlip - b * y) / (Vector4.One + b * Vector4.SquareRoot(x * x + y * y)), -Vector4.One, Vector4.One);

            var calm = Vector4.One / (Vector4.One + fast * fast);
            var (along, across) = Force(forwardSlip + ForwardBristles * calm * (rim - x), sideSlip - SideBristles * calm * y + CamberThrust * lean);
            Spin(LimitDrive() - along * radius, LimitBrake(fast), x, h);

            // the car's speed changes within the step too: by the change in force since the last step, for each wheel's share of the mass
            x += h / mass * (along - forwardForce);
            y += h / mass * (across - sideForce);
            forwardSum += along;
            sideSum += across;
        }
        (forwardForce, sideForce) = (forwardSum / Substeps, sideSum / Substeps);
    }

    /// <summary>Slips in, newtons out.</summary>
    (Vector4 Along, Vector4 Across) Force(Vector4 forward, Vector4 side)
    {
        Vector4 x = Vector4.Abs(forward) * forwardStiffness, y = Vector4.Abs(side) * sideStiffness;
        Vector4 slopeX = SlopeTo(x), slopeTogether = SlopeTo(Vector4.SquareRoot(x * x + y * y));

        var used = Vector4.ConditionalSelect(Vector4.GreaterThanOrEqual(x, peak), Vector4.One, slopeX * x / strength);
        var leftForSide = Power(Vector4.One - CircleEnd * used * used, circle);
        var leftForForward = Power(Vector4.Min(slopeTogether / slopeX, Vector4.One), circle * CircleForward);

        var push = sideScale * SlopeTo(y) * sideStiffness * side;
        var offBest = Vector4.CopySign(lean, lean * side) - new Vector4(BestCamber);
        var full = push / (budget * Vector4.Max(Vector4.One - CamberLoss * offBest * offBest, new(0.5f)));
        full *= full;
        push /= Vector4.SquareRoot(Vector4.SquareRoot(Vector4.One + full * full)); // keeps the slope, ends at the budget
        return (forwardScale * slopeX * forwardStiffness * forward * leftForForward, load * push * leftForSide);
    }

    static Vector4 Power(Vector4 x, Vector4 exponent) =>
        new(MathF.Pow(x.X, exponent.X), MathF.Pow(x.Y, exponent.Y), MathF.Pow(x.Z, exponent.Z), MathF.Pow(x.W, exponent.W));

    /// <summary>Grip for each unit of slip; near 0 it is the slope of the curve.</summary>
    Vector4 SlopeTo(Vector4 x)
    {
        x = Vector4.Max(x, new(0.02f));
        return new Vector4(curves[0].At(x.X), curves[1].At(x.Y), curves[2].At(x.Z), curves[3].At(x.W)) / x;
    }

    /// <summary>The share of a torque that keeps the slip below the curve's peak, and well below it in a bend.</summary>
    Vector4 ShareWithinGrip(float least)
    {
        var across = sideSlip * sideStiffness;
        var room = Vector4.Max(new Vector4(MostSlip) / Vector4.SquareRoot(Vector4.One + LessAside * across * across), new(least));
        return Clamp01((room - Vector4.Abs(forwardSlip) * forwardStiffness) / (0.3f * room));
    }

    Vector4 LimitDrive() =>
        keepsSteering == Vector4.Zero ? motor : motor * (Vector4.One + keepsSteering * (ShareWithinGrip(LeastDrive) - Vector4.One));

    Vector4 LimitBrake(Vector4 fast)
    {
        if (brake == Vector4.Zero) return brake;
        var share = ShareWithinGrip(0);
        var limited = brake * servo * Vector4.ConditionalSelect(Vector4.GreaterThan(fast, new(2)), share, Vector4.One);
        return Vector4.ConditionalSelect(Vector4.GreaterThanOrEqual(brake, locking), brake, limited);
    }

    /// <summary>Turns the wheels: free torque first, then friction, which can stop them but not reverse them.</summary>
    void Spin(Vector4 torque, Vector4 brake, Vector4 groundSpeed, float seconds)
    {
        var ahead = Vector4.CopySign(Vector4.One, motor) * (spin * radius - groundSpeed);
        torque -= motor * Clamp01((ahead - new Vector4(Overspin)) * 0.2f);
        var turning = spin + seconds * torque / inertia;

        var slow = Vector4.Abs(groundSpeed);
        var resistance = (brake + new Vector4(RollingResistance)) * (Vector4.One + (HoldFactor - 1) * holds * Clamp01(new Vector4(3) - 2 / HoldSpeed * slow));
        resistance = Vector4.Max(resistance, StandHold * holds * load * radius * Clamp01(new Vector4(3) - 2 / StandSpeed * slow));
        var most = seconds * resistance / inertia;
        spin = turning - Vector4.Clamp(turning, -most, most);
    }

    static Vector4 Clamp01(Vector4 x) => Vector4.Clamp(x, Vector4.Zero, Vector4.One);
}
