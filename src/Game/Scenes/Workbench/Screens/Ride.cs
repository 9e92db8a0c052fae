using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>A moment on one of the island's courses, as the driver sees it.</summary>
/// <param name="Part">of the course that the car has driven, 0 to 1</param>
/// <param name="Slide">degrees that the tail hangs out; the tyres smoke</param>
/// <param name="Lift">metres above the road</param>
/// <param name="Around">degrees that the camera stands aside; 180 looks the car in the face</param>
/// <param name="CarAt">between the left edge of the picture (0) and the right one (1)</param>
/// <param name="Down">degrees that the camera looks lower, so that the car stands higher</param>
/// <param name="IsOnFoot">somebody stands there, and the car beside him</param>
public sealed record RoadMoment(
    string Course, float Part, float Hour = 17.2f, string? Car = "coupe", float Slide = 0, float Lift = 0,
    float Around = 0, float CarAt = 0.5f, float Down = 0, float Distance = 6.4f, bool IsOnFoot = false);

/// <summary>The living picture behind the driver's screens: a car rides along a course, and the camera follows.</summary>
public sealed class Ride : Component, IWorldWalker
{
    const float EyeHeight = 2.15f, Aim = 1.15f, FieldOfView = 58; // metres, degrees
    const float CruisingSpeed = 22, Ahead = 6; // m/s, metres

    RoadMoment moment = null!;
    Vector3[] line = [];
    Camera eye = null!;
    SceneObject? car;
    float driven;

    /// <summary>m/s</summary>
    public float Speed;

    /// <summary>Where the car is, x east and z north, and the way it faces in degrees from north.</summary>
    public static (Vector2 Place, float Heading) Here { get; private set; }

    public Vector3 Position => Transform.Position;
    public Vector3 Velocity { get; private set; }

    /// <summary>Registers a screen over the road: <c>./play --scene "Screen drift"</c>.</summary>
    public static void On(string name, RoadMoment moment, Action<Area> build) => SceneLoader.Register("Screen " + name, () =>
    {
        IslandScene.Hour = moment.Hour;
        IslandScene.AddWorld();
        Begin(moment).Speed = moment.IsOnFoot || moment.Around != 0 ? 0 : CruisingSpeed;
        build(Canvas.New(name).Area);
    }, BakedWorld.Load);

    /// <summary>Puts the car and the camera there. Everything stands on the ride's object.</summary>
    public static Ride Begin(RoadMoment moment) => new SceneObject("Ride").Add<Ride>(ride => ride.Find(moment));

    void Find(RoadMoment moment)
    {
        this.moment = moment;
        line = BakedWorld.Placements.Courses.First(course => course.Name == moment.Course).Line;
        for (int i = 1; i < line.Length * moment.Part; i++) driven += Vector3.Distance(line[i - 1], line[i]);
        NameHere(PointAt(driven), PointAt(driven + Ahead));
    }

    static void NameHere(Vector3 place, Vector3 ahead) =>
        Here = (new(place.X, place.Z), MathF.Atan2(ahead.X - place.X, ahead.Z - place.Z) * Maths.Degrees);

    protected override void Created()
    {
        var origin = WorldOriginManager.Instance;
        if (origin != null) origin.SnapOriginToWorldPosition(PointAt(driven));
        WorldTrackedTargetResolver.LocalWalker = this;
        eye = new SceneObject("Eye", Object).Add<Camera>();
        if (moment.Car is not null) AddCar(moment.Car);
        if (moment.IsOnFoot) CharacterTemplate.Build(2).Transform.Position = WorldOriginManager.LocalFromWorld(PointAt(driven));
        Follow();
    }

    protected override void Destroyed()
    {
        if (ReferenceEquals(WorldTrackedTargetResolver.LocalWalker, this)) WorldTrackedTargetResolver.LocalWalker = null;
    }

    protected override void Frame()
    {
        driven += Speed * Clock.FrameTime;
        Follow();
    }

    Vector3 PointAt(float distance)
    {
        for (int i = 1; i < line.Length; i++)
        {
            float length = Vector3.Distance(line[i - 1], line[i]);
            if (distance <= length) return Vector3.Lerp(line[i - 1], line[i], distance / length);
            distance -= length;
        }
        return line[^1];
    }

    void Follow()
    {
        Vector3 place = PointAt(driven), ahead = PointAt(driven + Ahead) - place;
        if (ahead.LengthSquared() < 1) return; // the course is over
        NameHere(place, place + ahead);
        var facing = Maths.LookRotation(ahead);
        place = WorldOriginManager.LocalFromWorld(place);
        Velocity = Vector3.Normalize(ahead) * Speed;
        Transform.Position = place;
        if (car != null)
        {
            var aside = moment.IsOnFoot ? new Vector3(2.6f, 0, 2.4f) : new(0, moment.Lift, 0);
            var lean = Maths.Euler(moment.Lift > 0 ? -5 : 0, moment.Slide, -moment.Slide * 0.07f);
            car.Transform.SetPose(place + Vector3.Transform(aside, facing), facing * lean);
        }
        var back = Vector3.Transform(new Vector3(0, 0, -moment.Distance), Maths.Euler(0, moment.Around, 0));
        var from = place + Vector3.Transform(back, facing) + new Vector3(0, EyeHeight + moment.Lift * 0.5f, 0);
        CameraViews.LookPast(eye, FieldOfView, from, place + new Vector3(0, Aim + moment.Lift * 0.6f, 0), moment.CarAt);
        eye.Transform.Rotation *= Maths.Euler(moment.Down, 0, 0);
    }

    void AddCar(string id)
    {
        car = ShowCar.Build(id);
        car.SetParent(Object);
        if (moment.Slide == 0) return;
        foreach (var wheel in CarContent.Car(id).WheelAnchors.AsSpan(2))
        {
            var tyre = new SceneObject("Tyre", car);
            tyre.Transform.LocalPosition = wheel with { Y = 0.1f };
            var smoke = TyreSmoke.Build(tyre);
            (smoke.Rate, smoke.Size, smoke.Speed) = (22, new(0.4f, 0.8f), 4.6f);
            smoke.ColorOverLifetime = new() { Alphas = [new(0.16f, 0), new(0, 1)] };
            smoke.Play();
        }
    }
}
