using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras;
using Kestrava.Game.CarLooks;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>A moment on one of the island's tours, as the driver sees it.</summary>
/// <param name="Part">of the tour that the car has driven, 0 to 1</param>
public sealed record RoadMoment(string Tour, float Part, float Hour, string Car);

/// <summary>A car on a tour with a camera behind it; the world streams around the two.</summary>
public sealed class Ride : Component, IWorldWalker
{
    const float Behind = 6.4f, EyeHeight = 2.15f, Aim = 1.15f, Ahead = 6; // metres
    const float FieldOfView = 58; // degrees

    RoadMoment moment = null!;

    public Vector3 Position => Transform.Position;
    public Vector3 Velocity => Vector3.Zero;

    /// <summary>Places the car and the camera. Both are children of the ride's object.</summary>
    public static Ride Begin(RoadMoment moment) => new SceneObject("Ride").Add<Ride>(ride => ride.moment = moment);

    protected override void Created()
    {
        WorldTrackedTargetResolver.LocalWalker = this;
        var line = BakedWorld.Placements.Tours.First(tour => tour.Name == moment.Tour).Line;
        float driven = line.Zip(line.Skip(1), Vector3.Distance).Take((int)(line.Length * moment.Part)).Sum();
        Vector3 place = PointAt(line, driven), facing = PointAt(line, driven + Ahead) - place;

        var origin = WorldOriginManager.Instance;
        if (origin != null) origin.SnapOriginToWorldPosition(place);
        Transform.SetPose(WorldOriginManager.LocalFromWorld(place), Maths.LookRotation(facing));
        var car = ShowCar.Build(moment.Car);
        car.SetParent(Object);
        car.Transform.SetPose(Transform.Position, Transform.Rotation);
        LookFromBehind(new SceneObject("Eye", Object).Add<Camera>());
    }

    protected override void Destroyed()
    {
        if (ReferenceEquals(WorldTrackedTargetResolver.LocalWalker, this)) WorldTrackedTargetResolver.LocalWalker = null;
    }

    static Vector3 PointAt(Vector3[] line, float distance)
    {
        for (int i = 1; i < line.Length; i++)
        {
            float length = Vector3.Distance(line[i - 1], line[i]);
            if (distance <= length) return Vector3.Lerp(line[i - 1], line[i], distance / length);
            distance -= length;
        }
        return line[^1];
    }

    void LookFromBehind(Camera eye)
    {
        var from = Transform.Position + Vector3.Transform(new(0, 0, -Behind), Transform.Rotation) + new Vector3(0, EyeHeight, 0);
        CameraViews.LookPast(eye, FieldOfView, from, Transform.Position + new Vector3(0, Aim, 0), 0.5f);
    }
}
