using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Driving.Wheels;

/// <summary>The four wheels of a car: finds the ground under all of them and solves their tyres together.</summary>
[ExecutionOrder(100)]
public sealed class FourWheels : Component
{
    const int GroundLayers = 1 << Layers.Default | 1 << Layers.Car; // wheels do not stand on people and loose props

    [Needed] public Rigidbody Body = null!;
    [Needed] public Wheel[] Wheels = null!; // four
    /// <summary>Off for cars that another peer simulates: the wheels then apply no forces.</summary>
    public bool Simulates = true;

    readonly FourTyres tyres = new();
    readonly CastHit[] hits = new CastHit[4];

    protected override void PhysicsStep()
    {
        if (!Simulates) return;
        bool isDriven = Array.Exists(Wheels, static wheel => wheel.MotorTorque != 0);
        Body.StaysAwake = isDriven; // it would otherwise stop again when it sets off slowly
        if (isDriven) Body.Wake();
        if (Body.IsSleeping) return;
        FindGround();
        var up = Body.Up;
        foreach (var wheel in Wheels) wheel.Stand(up);
        tyres.Take(Wheels);
        tyres.Solve(Body.Mass / 4);
        tyres.Give(Wheels);
        foreach (var wheel in Wheels) wheel.PushCar(up);
    }

    /// <summary>Called after a teleport: wheels that still spin would move the car away.</summary>
    public void Stop()
    {
        foreach (var wheel in Wheels) wheel.AngularVelocity = 0;
    }

    public void FindGround()
    {
        var up = Body.Up;
        Span<Vector3> tops = stackalloc Vector3[4];
        Span<float> reaches = stackalloc float[4];
        for (int i = 0; i < 4; i++) (tops[i], reaches[i]) = Wheels[i].LookDown(up);
        PhysicsWorld.RaycastFour(tops, -up, reaches, hits, GroundLayers, except: Body);
        for (int i = 0; i < 4; i++) Wheels[i].Meet(hits[i], up);
    }
}
