using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.World;

namespace Kestrava.Tests.Driving;

/// <summary>Drives a course of the island from its grid to its end: a driver who looks ahead, knows how fast each bend can be taken, and is no hero.</summary>
public sealed class Lap
{
    const float Braking = 6.5f; // m/s²
    const float SlidingBend = 180, SlowestSlide = 9; // m of radius; m/s
    const float Surroundings = 60; // m beside the line whose ground is there

    readonly Vector3[] line; // where the car drives, and how fast it may be there
    readonly float[] speeds;
    readonly bool isRound;
    readonly float courage, slides;
    readonly Action<Lap>? watch;
    int at;
    float standing; // s

    public readonly TestDrive Drive;
    public float Seconds { get; private set; }
    public float MostOff { get; private set; } // m beside the line
    public int Resets { get; private set; }
    public bool IsFinished { get; private set; }

    /// <param name="courage">m/s² that he dares in bends</param>
    /// <param name="slides">degrees between nose and travel that he wants in bends; 0 for a driver who rather grips</param>
    /// <param name="watch">sees every physics step</param>
    public Lap(string carId, PlacedTour course, float courage = 9.5f, float slides = 0, Action<Lap>? watch = null)
    {
        (this.courage, this.slides, this.watch) = (courage, slides, watch);
        var origin = course.Start.Position;
        line = [.. course.Line.Select(point => point - origin)];
        isRound = Vector3.Distance(line[0], line[^1]) < 1;
        speeds = PlanSpeeds();
        Drive = new(carId, layGround: () => BakedGround.Lay(origin, course.Line, Surroundings), yaw: course.Start.Yaw);
        if (slides > 0) Drive.Car.driftController.SetDriftMode(true);
        at = Nearest(0, line.Length);
        DriveToTheEnd(course);
    }

    void DriveToTheEnd(PlacedTour course)
    {
        int start = at, goal = isRound ? start + line.Length - 1 : line.Length - 3;
        float begin = Drive.Time;
        Drive.Run(course.ReferenceSeconds * 3, Think, () =>
        {
            at = Nearest(at, 12);
            MostOff = MathF.Max(MostOff, Off());
            watch?.Invoke(this);
            PutBackWhenLost();
            return IsFinished = at >= goal;
        });
        Seconds = Drive.Time - begin;
    }

    /// <summary>As by the key for it, a little further on.</summary>
    void PutBackWhenLost()
    {
        standing = Drive.Last.Speed < 1 ? standing + TestDrive.Step : 0;
        if (standing < 2 && Off() < 12) return;
        standing = 0;
        Resets++;
        at += 3;
        Drive.Body.Transform.SetPose(Point(at) + new Vector3(0, 0.4f, 0), Maths.LookRotation(Maths.SafeNormalize(Point(at + 1) - Point(at))));
        Drive.Body.Velocity = Drive.Body.AngularVelocity = default;
    }

    Vector3 Point(int index) => line[isRound ? index % (line.Length - 1) : Math.Min(index, line.Length - 1)];
    float Speed(int index) => speeds[isRound ? index % (line.Length - 1) : Math.Min(index, line.Length - 1)];

    int Nearest(int from, int count) =>
        Enumerable.Range(from, count).MinBy(index => Vector3.DistanceSquared(Point(index), Drive.Body.Position));

    float Off()
    {
        var along = Maths.SafeNormalize(Point(at + 1) - Point(at));
        var beside = Drive.Body.Position - Point(at);
        return (beside - along * Vector3.Dot(beside, along)).Length();
    }

    Pedals Think()
    {
        var now = Drive.Last;
        float ahead = 4 + now.Speed * 0.36f;
        int aim = at;
        while (Vector3.Distance(Point(aim), Drive.Body.Position) < ahead && aim < at + 60) aim++;
        var way = Vector3.Transform(Point(aim) - Drive.Body.Position, Quaternion.Conjugate(Drive.Body.Rotation));
        float angle = MathF.Atan2(way.X, way.Z), bend = 2 * MathF.Sin(angle) / way.Length();
        float wheels = MathF.Atan(2.8f * bend) * Maths.Degrees * (1 + now.Speed * now.Speed / 1100); // tyres give way with speed
        float most = MathF.Max(10, Maths.Lerp(30, 10, now.Speed * 0.016f));

        float wanted = Speed(at + 1), over = now.Speed - wanted;
        if (slides > 0 && now.Speed > SlowestSlide && IsInBend(now.Speed)) return Slide(now, angle * Maths.Degrees - now.Slip, over);
        return new(Gas: over < 0 ? Maths.Clamp01(-over * 0.6f + 0.2f) : 0, Brake: over > 1.5f ? 1 : 0, Steer: wheels / most + now.Slip / 60);
    }

    bool IsInBend(float speed)
    {
        for (int i = at; i <= at + (int)(speed * 0.7f / 4); i++)
            if (Radius(i) < SlidingBend) return true;
        return false;
    }

    /// <summary>The handbrake brings the tail out, gas keeps it there. The further the road turns away from the car's path, the wider its angle.</summary>
    /// <param name="away">degrees from where the car travels to where it should</param>
    Pedals Slide(Sample now, float away, float over)
    {
        float slip = MathF.Abs(now.Slip), side = now.Slip < 0 ? -1 : 1;
        if (slip < 8) return new(Gas: 0.4f, Steer: Math.Clamp(away / 4, -1, 1), Handbrake: MathF.Abs(away) > 2);
        float wanted = Math.Clamp(slides - side * away * 1.5f, 0, 55);
        return new(Gas: over > 3 ? 0.2f : Maths.Clamp01(0.75f + (wanted - slip) / 25), Brake: over > 7 ? 0.5f : 0, Steer: side * (slip - wanted) / 25);
    }

    float[] PlanSpeeds()
    {
        var planned = new float[line.Length];
        for (int i = 0; i < line.Length; i++) planned[i] = MathF.Min(MathF.Sqrt(courage * Radius(i)), 85);
        for (int pass = 0; pass < 2; pass++)
            for (int i = line.Length - 2; i >= 0; i--)
            {
                float next = i == line.Length - 2 && isRound ? planned[0] : planned[i + 1];
                planned[i] = MathF.Min(planned[i], MathF.Sqrt(next * next + 2 * Braking * Vector3.Distance(line[i], line[i + 1])));
            }
        return planned;
    }

    /// <summary>Of the circle through the points some metres before and behind.</summary>
    float Radius(int index)
    {
        Vector3 a = Point(Math.Max(index - 2 + (isRound ? line.Length - 1 : 0), 0)), b = Point(index), c = Point(index + 2);
        (a.Y, b.Y, c.Y) = (0, 0, 0);
        float area = Vector3.Cross(b - a, c - a).Length() / 2;
        return area < 0.01f ? 10000 : Vector3.Distance(a, b) * Vector3.Distance(b, c) * Vector3.Distance(c, a) / (4 * area);
    }
}
