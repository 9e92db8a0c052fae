using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Pilot;

/// <summary>Follows a line with the keys. When stuck, it reverses a bit, and the next time it has the car put back onto the road.</summary>
/// <param name="isRound">the line begins again where it ends</param>
/// <param name="slides">pulls the handbrake in bends</param>
sealed class Driver(Vector3[] line, bool isRound = false, bool slides = false)
{
    const float Fastest = 60, Brakes = 5;    // m/s, m/s²
    const float Dull = 2.5f, SlidesFrom = 8; // degrees off the line
    const double Stuck = 2.5, Forgets = 12;  // s
    const int MostTries = 8;                 // to leave one place
    const float OnePlace = 30;               // m
    const double TellsEvery = 10;            // s

    /// <summary>The sideways acceleration in bends, in m/s²: 5 is careful, 10 a race.</summary>
    public static float Courage { get; set; } = 7;

    readonly float[] speeds = SpeedsAlong(line);
    int at;
    float lastYaw;
    Vector3 stuckAt;
    int tries;
    double movedAt, wentBackAt = double.NegativeInfinity, toldAt;

    /// <summary>Drives to the end of the line, or until it is over.</summary>
    public void Drive(Func<bool> isOver, double patience)
    {
        double start = movedAt = toldAt = Clock.Time;
        lastYaw = Traveller.Yaw;
        at = Nearest(0, isRound ? line.Length / 10 : line.Length); // its end lies where it begins
        while (!isOver() && Clock.Time < start + patience && Traveller.CarOrNone is not null && !IsAtEnd())
        {
            if (Clock.TimeScale == 0) throw new Failure("The game is paused");
            at = Nearest(at, Math.Min(at + 12, line.Length));
            Steer();
            PlayedGame.Step();
            if (Traveller.CarOrNone is null) break;
            if (Traveller.Speed > 1.5f) movedAt = Clock.Time;
            if (Clock.Time > movedAt + Stuck) GetFree();
            if (Clock.Time > toldAt + TellsEvery) Tell();
        }
        Hold();
    }

    bool IsAtEnd()
    {
        if (at < line.Length - 2 || Vector3.Distance(line[at], Traveller.Place) > 6) return false;
        if (isRound) at = 0;
        return !isRound;
    }

    int Nearest(int from, int to)
    {
        var here = Traveller.Place;
        return Enumerable.Range(from, to - from).MinBy(i => Vector3.DistanceSquared(line[i], here));
    }

    void Steer()
    {
        float speed = Traveller.Speed, wanted = speeds[at];
        var way = Ahead(6 + 0.55f * speed) - Traveller.Place;
        float yaw = Traveller.Yaw, off = Maths.DeltaAngle(yaw, YawOf(way));
        float lean = off - 0.3f * Maths.DeltaAngle(lastYaw, yaw) / Clock.FixedStep; // a car that turns already needs less
        lastYaw = yaw;
        Hold(gas: speed < wanted, brake: speed > wanted + 1.5f, left: lean < -Dull, right: lean > Dull,
            handbrake: slides && speed > 9 && MathF.Abs(off) > SlidesFrom);
    }

    Vector3 Ahead(float distance)
    {
        int aim = at;
        while (distance > 0 && (isRound || aim < line.Length - 1))
        {
            int next = (aim + 1) % line.Length;
            distance -= Vector3.Distance(line[aim], line[next]) + 0.01f;
            aim = next;
        }
        return line[aim];
    }

    static void Hold(bool gas = false, bool brake = false, bool left = false, bool right = false, bool handbrake = false)
    {
        foreach (var (key, down) in (ReadOnlySpan<(Key, bool)>)[(Key.W, gas), (Key.S, brake), (Key.A, left), (Key.D, right), (Key.Space, handbrake)])
            if (Devices.IsHeld(key) != down) Devices.ReportKey(key, down);
    }

    void GetFree()
    {
        Hold();
        if (Vector3.Distance(stuckAt, Traveller.Place) > OnePlace) (stuckAt, tries) = (Traveller.Place, 0);
        if (++tries > MostTries) throw new Failure("There is no way on");
        bool hasGoneBack = Clock.Time < wentBackAt + Forgets;
        Console.WriteLine($"  stuck at {Traveller.Whereabouts}: {(hasGoneBack ? "onto the road with R" : "backwards")}");
        if (hasGoneBack)
        {
            Hands.Tap("R");
            PlayedGame.Run(1);
        }
        else
        {
            Hands.Hold("S", 2.2f);
            wentBackAt = Clock.Time;
        }
        movedAt = Clock.Time;
    }

    void Tell()
    {
        toldAt = Clock.Time;
        Console.WriteLine($"  {100 * at / line.Length} %, {Vector3.Distance(line[at], Traveller.Place):0} m off the line, {Traveller.Whereabouts}");
    }

    // ---- how fast

    /// <summary>The speeds that the bends allow, and before them no more than the brakes can take off.</summary>
    static float[] SpeedsAlong(Vector3[] line)
    {
        float[] speeds = new float[line.Length];
        for (int i = 0; i < line.Length; i++)
        {
            Vector3 before = line[i] - line[Math.Max(i - 3, 0)], after = line[Math.Min(i + 3, line.Length - 1)] - line[i];
            float turn = MathF.Abs(Maths.DeltaAngle(YawOf(before), YawOf(after))) * Maths.Radians, length = (before.Length() + after.Length()) / 2;
            speeds[i] = turn < 0.002f || length < 0.5f ? Fastest : MathF.Min(Fastest, MathF.Sqrt(Courage * length / turn));
        }
        for (int i = line.Length - 2; i >= 0; i--)
            speeds[i] = MathF.Min(speeds[i], MathF.Sqrt(speeds[i + 1] * speeds[i + 1] + 2 * Brakes * Vector3.Distance(line[i], line[i + 1])));
        return speeds;
    }

    static float YawOf(Vector3 way) => MathF.Atan2(way.X, way.Z) * Maths.Degrees;

    /// <summary>Straight from stop to stop.</summary>
    public static Vector3[] Through(List<Vector3> stops)
    {
        const float Step = 4; // m
        var line = new List<Vector3> { stops[0] };
        for (int i = 1; i < stops.Count; i++)
        {
            int parts = (int)(Vector3.Distance(stops[i - 1], stops[i]) / Step) + 1;
            for (int part = 1; part <= parts; part++) line.Add(Vector3.Lerp(stops[i - 1], stops[i], part / (float)parts));
        }
        return [.. line];
    }
}
