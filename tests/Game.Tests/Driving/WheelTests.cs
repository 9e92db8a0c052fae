/*
 * Tests the wheel simulation on a bare cart instead of a complete car, so that results can be
 * compared with simple mechanics. The constructor builds the cart, each test lays a plane under
 * it, and fixed steps are run before the wheels and the body are read. Torque, brake and steering
 * are set on the wheels directly. The plane has to be laid before the first step, or the cart
 * would fall.
 */
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Tests.Driving;

/// <summary>Four wheels under a plain box of 1,400 kg, on a plane that may lean.</summary>
public class WheelTests
{
    /// <summary>
    /// The order matters: tests take the first two as the steered axle and the last two as the
    /// driven one.
    /// </summary>
    readonly Wheel[] wheels = new Wheel[4]; // front left, front right, rear left, rear right
    readonly Rigidbody body;

    public WheelTests()
    {
        GameLoop.Begin();
        var cart = Templates.Build(() =>
        {
            var cart = new SceneObject("cart") { Layer = Layers.Car };
            var frame = cart.Add<Rigidbody>();
            (frame.Mass, frame.CentreOfMass, frame.Inertia) = (1400, new(0, 0.48f, 0), new Vector3(1.45f, 1.6f, 0.42f) * 1400);
            cart.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(1.7f, 0.75f, 4.2f), new(0, 0.75f, 0)));
            for (int i = 0; i < 4; i++)
            {
                var top = new SceneObject("wheel", cart);
                // Even indices are left and the first two are in front, so index 3 lands at the
                // rear right, at (0.78, 0.61, -1.3).
                top.Transform.LocalPosition = new(i % 2 == 0 ? -0.78f : 0.78f, 0.61f, i < 2 ? 1.3f : -1.3f);
                wheels[i] = top.Add<Wheel>();
                wheels[i].Body = frame;
                wheels[i].IsRight = i % 2 == 1;
            }
            // The component receives the array after the loop has filled it.
            cart.Add<FourWheels>(all => (all.Body, all.Wheels) = (frame, wheels));
            return cart;
        });
        body = cart.Get<Rigidbody>()!;
    }

    static void LayPlane(float slope)
    {
        var plane = new SceneObject("plane");
        plane.Transform.Rotation = Engine.Numbers.Maths.Euler(-slope, 0, 0); // uphill is ahead
        // The box is 1 m thick and its centre is half a metre down, so its top passes through the
        // origin at any slope.
        plane.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(2000, 1, 2000), new(0, -0.5f, 0)));
    }

    static void Run(float seconds)
    {
        // Sixty steps make a second, so 4 s are 240 steps.
        for (int i = 0; i < seconds * 60; i++) GameLoop.Step(1f / 60);
    }

    [Fact]
    public void A_resting_car_settles_on_its_springs_and_goes_to_sleep()
    {
        LayPlane(0);
        Run(4);
        Assert.All(wheels, wheel => Assert.True(wheel.IsGrounded));
        // At rest the springs carry the whole weight: 1,400 kg times 9.81 is 13,734 N, here within
        // 50 N.
        Assert.Equal(1400 * 9.81f, wheels.Sum(wheel => wheel.Load), 50f);
        Assert.InRange(wheels[0].SpringLength, 0.2f, 0.33f);
        Assert.True(body.IsSleeping);
    }

    [Fact]
    public void A_car_left_on_a_hill_does_not_roll()
    {
        LayPlane(15);
        // The cart is leaned like the hill so that it starts parallel to the ground.
        body.Teleport(body.Position, Engine.Numbers.Maths.Euler(-15, 0, 0));
        // Settling may move it a little, so its place is noted only after 2 s and compared 10 s
        // later.
        Run(2);
        var place = body.Position;
        Run(10);
        Assert.InRange(Vector3.Distance(place, body.Position), 0, 0.01f);
    }

    [Fact]
    public void A_car_accelerates_steers_and_brakes_realistically()
    {
        LayPlane(0);
        Run(1);
        foreach (var wheel in wheels) wheel.HoldsAtRest = false;
        foreach (var wheel in wheels[2..]) wheel.MotorTorque = 900;
        Run(5);
        float speed = body.Velocity.Length();
        // 5.4 kN on 1,400 kg is about 3.9 m/s², or 19 m/s after 5 s, before the wheels' inertia is
        // taken off.
        Assert.InRange(speed, 15, 21); // 1,800 N m at 0.33 m push 5.4 kN less the wheels' own inertia

        foreach (var wheel in wheels[..2]) wheel.SteerAngle = 3;
        Run(1);
        Assert.True(body.AngularVelocity.Y > 0.1f); // yaw to the right is positive
        Assert.True(body.Position.X > 0.5f);

        foreach (var wheel in wheels)
        {
            wheel.MotorTorque = wheel.SteerAngle = 0;
            wheel.BrakeTorque = 1500;
        }
        float before = body.Velocity.Length();
        var from = body.Position;
        Run(4);
        Assert.InRange(body.Velocity.Length(), 0, 0.05f);
        // From v² = 2ad. Time spent standing after the stop does not distort it, as a distance is
        // used and not the 4 s.
        float deceleration = before * before / (2 * Vector3.Distance(from, body.Position));
        Assert.InRange(deceleration, 7, 17);
    }
}
