using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.World;

namespace Kestrava.Tests.Driving;

/// <summary>
/// Drives a course of the island from its grid to its end, like an average driver with a keyboard who looks ahead
/// and knows how fast each bend can be taken.
/// </summary>
public sealed class Lap
{
    const float Braking = 6.5f; // m/s²
    const float SlidingBend = 70, WideBend = 40, SlowestSlide = 8; // m of radius; m/s
    const float Early = 0.7f; // s before a bend
    const float Pull = 0.07f, LongPull = 0.2f, NextPull = 1.2f; // s: pull at the handbrake, longer one in a wide bend, and time between two pulls
    const float TailIsOut = 11; // degrees
    const int Late = 12; // steps of reaction time
    const int Grid = 100; // points of the line in which the start is searched; a course may pass it again later
    const float Surroundings = 60; // m beside the line within which there is ground

    readonly Vector3[] line; // where the car drives, and how fast it may be there
    readonly float[] speeds;
    readonly bool isRound;
    readonly float courage, slides, dares;
    readonly Action<Lap>? watch;
    readonly Keys keys = new();
    int at, bends;
    bool isInBend;
    float standing, pulled = -NextPull; // s at rest, and time of the last pull at the handbrake

    public readonly TestDrive Drive;
    public float Seconds { get; private set; }
    public float MostOff { get; private set; } // m beside the line
    public int Resets { get; private set; }
    public bool IsFinished { get; private set; }

    /// <param name="courage">m/s² of sideways acceleration that the driver risks in bends</param>
    /// <param name="slides">degrees of slip that the driver wants in bends; 0 drives normally in drift mode, null without it</param>
    /// <param name="dares">the share of bends in which the driver slides</param>
    /// <param name="watch">called after every physics step</param>
    public Lap(string carId, PlacedTour course, float courage = 9.5f, float? slides = null, float dares = 1, Action<Lap>? watch = null)
    {
        (this.courage, this.slides, this.dares, this.watch) = (courage, slides ?? 0, dares, watch);
        var origin = course.Start.Position;
        line = [.. course.Line.Select(point => point - origin)];
        isRound = Vector3.Distance(line[0], line[^1]) < 1;
        speeds = PlanSpeeds();
        Drive = new(carId, layGround: () => BakedGround.Lay(origin, course.Line, Surroundings), yaw: course.Start.Yaw);
        if (slides is not null) Drive.Car.driftController.SetDriftMode(true);
        at = Nearest(0, Math.Min(Grid, line.Length));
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

    /// <summary>Puts a stuck car back on the road like the key for it, but a little further on.</summary>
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

    Pedals Think() => keys.Press(Wish(Foresee()));

    /// <summary>The driver sees what was a moment ago, and extrapolates it to now.</summary>
    Sample Foresee()
    {
        Sample seen = Drive.Log[Math.Max(Drive.Log.Count - Late, 0)], before = Drive.Log[Math.Max(Drive.Log.Count - Late * 3 / 2, 0)];
        return seen with
        {
            Position = seen.Position + (seen.Position - before.Position) * 2,
            Heading = seen.Heading + seen.YawRate * Late * TestDrive.Step,
            Slip = seen.Slip + (seen.Slip - before.Slip) * 2,
        };
    }

    Pedals Wish(Sample now)
    {
        int side = slides > 0 && now.Speed > SlowestSlide ? SideOfBend(now.Speed) : 0;
        if (side == 0) isInBend = false;
        else if (!isInBend) (isInBend, bends) = (true, bends + 1);
        if ((int)(bends * dares) == (int)((bends - 1) * dares)) side = 0;
        float ahead = (side == 0 ? 6 : 2) + now.Speed * 0.36f;
        int aim = at;
        while (Vector3.Distance(Point(aim), now.Position) < ahead && aim < at + 60) aim++;
        var way = Vector3.Transform(Point(aim) - now.Position, Maths.Euler(0, -now.Heading, 0));
        float angle = MathF.Atan2(way.X, way.Z), over = now.Speed - Speed(at + 1);
        if (side != 0) return Slide(-side * now.Slip, side * (angle * Maths.Degrees - now.Slip), side, over);

        float bend = 2 * MathF.Sin(angle) / way.Length();
        float wheels = MathF.Atan(2.8f * bend) * Maths.Degrees * (1 + now.Speed * now.Speed / 1100); // tyres give way with speed
        float widest = MathF.Max(10, Maths.Lerp(30, 10, now.Speed * 0.016f));
        return new(Gas: over < 0 ? Maths.Clamp01(-over * 0.6f + 0.2f) : 0, Brake: over > 1.5f ? 1 : 0, Steer: wheels / widest + now.Slip / 60);
    }

    /// <summary>1 for a bend to the right that is worth a slide, −1 to the left, 0 for none.</summary>
    int SideOfBend(float speed)
    {
        for (int i = at; i <= at + (int)(speed * Early / 4); i++)
            if (Radius(i) < SlidingBend) return MathF.Sign(Curve(i));
        return 0;
    }

    /// <summary>The handbrake brings the tail out, gas keeps it there. The further the road turns away from the car's path, the wider its angle.</summary>
    /// <param name="angle">degrees by which the nose points into the bend</param>
    /// <param name="away">degrees into the bend from where the car travels to where it should</param>
    Pedals Slide(float angle, float away, int side, float over)
    {
        float since = Drive.Time - pulled, pull = Radius(at + 3) > WideBend ? LongPull : Pull;
        if (angle < TailIsOut && (away > 8 || away > 2 && Radius(at) < SlidingBend) && since > NextPull) (pulled, since) = (Drive.Time, 0);
        if (since < pull && angle < TailIsOut) return new(Steer: side, Handbrake: true);
        float wanted = Math.Clamp(slides + away * 4, 5, 70);
        return new(Gas: over > 4 ? 0 : 1, Brake: over > 8 ? 1 : 0, Steer: side * (wanted - angle) / 12);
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

    float Radius(int index) => 1 / MathF.Max(MathF.Abs(Curve(index)), 0.0001f);

    /// <summary>1 / radius of the circle through the points some metres before and behind; negative to the left.</summary>
    float Curve(int index)
    {
        Vector3 a = Point(Math.Max(index - 2 + (isRound ? line.Length - 1 : 0), 0)), b = Point(index), c = Point(index + 2);
        (a.Y, b.Y, c.Y) = (0, 0, 0);
        float round = Vector3.Distance(a, b) * Vector3.Distance(b, c) * Vector3.Distance(c, a);
        return round < 0.01f ? 0 : 2 * Vector3.Cross(b - a, c - a).Y / round;
    }
}
