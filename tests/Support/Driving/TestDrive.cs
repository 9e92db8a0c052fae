using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Tests.Driving;

/// <summary>What a driver does with hands and feet.</summary>
public record struct Pedals(float Gas = 0, float Brake = 0, float Steer = 0, bool Handbrake = false);

/// <summary>What the instruments read after a physics step: SI units, angles in degrees, positive to the right.</summary>
public record struct Sample(
    float Time, Vector3 Position, float Heading, float Speed, float Slip, float YawRate, float Roll, float Pitch, float Rpm, int Gear, int WheelsDown);

/// <summary>A car on an endless plain, or on ground of the caller's own, with a driver that follows a few lines of code.</summary>
public sealed class TestDrive
{
    public const float Step = 1f / 60;
    const float SteeringRate = 6; // per second: what a thumb on a key can do
    const float WarmEngine = 90; // °C
    const float Treadmill = 800; // m from the origin the car is set back, so that the plain need not be endless

    public readonly CarManager Car;
    public readonly Rigidbody Body;
    public readonly List<Sample> Log = new(4096);

    static readonly CarRegistry models = new GameContent().Cars;

    readonly bool isPlain;
    Vector3 driven; // distance by which the treadmill has set the car back
    float steer;

    /// <summary>With a slope the car faces uphill. Other ground may need another place to start from.</summary>
    public TestDrive(string carId, float slope = 0, Action? layGround = null, Vector3 start = default, float yaw = 0)
    {
        isPlain = layGround is null && slope == 0;
        Open(layGround ?? (() => LayPlain(slope)));
        Car = SpawnCar(carId, start + new Vector3(0, 0.05f, 0), slope, yaw);
        Body = Car.carRigidbody;
        Car.vehicleManager.EnableLocalDriverMode();
        Run(1);
    }

    /// <summary>A room for one player, with all cars of the game and some ground.</summary>
    public static void Open(Action layGround)
    {
        GameLoop.Begin();
        GameState.IsInMenu = false;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models, areSeen: false);
        RoomRunner.StartAlone("ann");
        layGround();
    }

    static void LayPlain(float slope)
    {
        var plain = new SceneObject("plain");
        plain.Transform.Rotation = Maths.Euler(-slope, 0, 0);
        plain.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
    }

    public static CarManager SpawnCar(string carId, Vector3 place, float slope = 0, float yaw = 0)
    {
        var spawned = RoomRunner.Spawn(CarTemplate.NameOf(carId), car =>
        {
            car.Get<VehicleManager>()!.VehicleOwnerUserId = RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
            car.Transform.SetPose(place, Maths.Euler(-slope, yaw, 0));
        }, RoomRunner.LocalPlayer);
        var hub = spawned.Get<CarManager>()!;
        hub.carInternalState.Temperature = WarmEngine; // a cold one gives less than the garage promises
        hub.carValuesManager.InitializeCar();
        return hub;
    }

    public Sample Last => Log[^1];
    public float Time => Log.Count * Step;

    public void Run(float seconds, Func<Pedals>? driver = null, Func<bool>? until = null)
    {
        int steps = (int)MathF.Round(seconds / Step);
        for (int i = 0; i < steps; i++)
        {
            Press(driver?.Invoke() ?? default);
            GameLoop.Step(Step);
            Log.Add(Measure());
            if (isPlain) Rewind();
            if (until?.Invoke() == true) return;
        }
    }

    void Press(Pedals pedals)
    {
        steer = Maths.MoveTowards(steer, Math.Clamp(pedals.Steer, -1, 1), SteeringRate * Step);
        (InputManager.HorizontalInput, InputManager.GasInput, InputManager.BrakeInput) = (steer, pedals.Gas, pedals.Brake);
        var controller = Car.carController;
        if (pedals.Handbrake == controller.IsHandbrakeActive) return;
        if (pedals.Handbrake) controller.ApplyHandbrake();
        else controller.ReleaseHandbrake();
    }

    Sample Measure()
    {
        Vector3 forward = Body.Forward, right = Body.Right, velocity = Body.Velocity;
        int down = 0;
        foreach (var axle in Car.axles) down += (axle.leftWheel.IsGrounded ? 1 : 0) + (axle.rightWheel.IsGrounded ? 1 : 0);
        return new(Time + Step, Body.Position + driven, MathF.Atan2(forward.X, forward.Z) * Maths.Degrees, velocity.Length(),
            velocity.Length() < 0.5f ? 0 : MathF.Atan2(Vector3.Dot(velocity, right), Vector3.Dot(velocity, forward)) * Maths.Degrees,
            Vector3.Dot(Body.AngularVelocity, Body.Up) * Maths.Degrees,
            MathF.Asin(Math.Clamp(-right.Y, -1, 1)) * Maths.Degrees, MathF.Asin(Math.Clamp(forward.Y, -1, 1)) * Maths.Degrees,
            Car.engineCalculator.currentRPM, Car.transmission.currentGear, down);
    }

    void Rewind()
    {
        var place = Body.Position;
        if (MathF.Abs(place.X) < Treadmill && MathF.Abs(place.Z) < Treadmill) return;
        driven += place with { Y = 0 };
        Body.Position = new(0, place.Y, 0);
    }
}
