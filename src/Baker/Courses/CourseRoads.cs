using System.Numerics;
using Kestrava.Baker.World.Driving;
using Kestrava.Baker.World.Planning;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Navigation;
using Kestrava.Game.World;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Courses;

/// <summary>Finds courses in the road network, and the width of the road at every gate. All positions are in world coordinates.</summary>
sealed class CourseRoads(NavNetwork network)
{
    const float Step = 4, GateEvery = 230;                  // metres
    const float FirstGate = 130;                            // metres from the start
    const int BendReach = 8;                                // steps to either side that belong to one bend
    const float WideBend = 70, LeastTurn = 0.5f;            // metres of radius and radians of turn that make a bend worth drifting in
    const float Corner = 30, SlidesBehind = 12;             // metres of radius; metres behind its tightest point to where most cars slide in one
    const float PostBesideRoad = 1.2f;                      // metres
    const float SameRoad = 1.6f, Reach = 24, SameLevel = 3; // metres: between two lanes of one road, to its far side, up or down
    const float GridRow = 9, GridSide = 1.75f, GridStraight = 140;
    const float StartArch = 7; // metres before the first car

    readonly NavSearch search = new(network);

    /// <summary>A line, sampled at even steps.</summary>
    sealed class Way
    {
        public readonly Vector3[] Points;
        public readonly float Length;
        public readonly bool IsRound;

        public Way(Vector3[] raw)
        {
            IsRound = Flat(raw[0], raw[^1]) < 12;
            var points = new List<Vector3> { raw[0] };
            float left = Step;
            for (int i = 1; i < raw.Length; i++)
            {
                var from = raw[i - 1];
                for (float rest = Vector3.Distance(from, raw[i]); rest >= left; rest = Vector3.Distance(from, raw[i]))
                {
                    from += (raw[i] - from) * (left / rest);
                    points.Add(from);
                    left = Step;
                }
                left -= Vector3.Distance(from, raw[i]);
            }
            Points = [.. points];
            Length = (Points.Length - 1) * Step;
        }

        static float Flat(Vector3 a, Vector3 b) => Vector2.Distance(V(a.X, a.Z), V(b.X, b.Z));

        public Vector3 At(float s)
        {
            if (IsRound) s = (s % Length + Length) % Length;
            float step = Math.Clamp(s / Step, 0, Points.Length - 1.001f);
            return Vector3.Lerp(Points[(int)step], Points[(int)step + 1], step - (int)step);
        }

        public Vector2 Along(float s) => Unit(V(At(s + 3).X - At(s - 3).X, At(s + 3).Z - At(s - 3).Z));

        public float Radius(float s)
        {
            Vector3 before = At(s - 14), here = At(s), after = At(s + 14);
            Vector2 a = V(before.X, before.Z), b = V(here.X, here.Z), c = V(after.X, after.Z);
            float area = MathF.Abs(Cross(b - a, c - a));
            return area < 0.05f ? 9999 : Vector2.Distance(a, b) * Vector2.Distance(b, c) * Vector2.Distance(a, c) / (2 * area);
        }
    }

    public CourseData Lay(string name, Vector2[] stops)
    {
        var way = new Way(Cut(search.Tour(stops), stops));
        float start = FindStart(way);
        int count = Math.Max(3, (int)MathF.Round((way.Length - start) / GateEvery));
        float end = way.IsRound ? start + way.Length : way.Length - 12, first = start + FirstGate;
        var gates = Enumerable.Range(0, count).Select(i => Over(way, first + (end - first) * i / (count - 1)));
        CourseGate[] bends = [.. Bends(way, start + 40, end - 40).Select(s => Over(way, s))];
        float stagger = bends.Length > 0 ? GridRow / 2 : 0; // without bends to come, a stagger would decide the race
        return new(name, end - start, way.IsRound, way.Points, Over(way, start + StartArch), [.. gates], bends, [.. Grid(way, start, stagger)]);
    }

    /// <summary>
    /// The places where cars drift: the tightest point of a wide bend, and a little behind that of a sharp corner, for which drivers brake first.
    /// </summary>
    static IEnumerable<float> Bends(Way way, float from, float to)
    {
        for (float s = from; s < to; s += Step)
        {
            float here = way.Radius(s), tightest = here, turn = 0;
            for (int i = -BendReach; i <= BendReach; i++)
            {
                float radius = way.Radius(s + i * Step);
                (tightest, turn) = (MathF.Min(tightest, radius), turn + Step / radius);
            }
            if (here == tightest && here < WideBend && turn > LeastTurn) yield return here < Corner ? s + SlidesBehind : s;
        }
    }

    /// <summary>The part of the path between the first and the last stop.</summary>
    Vector3[] Cut(List<int> path, Vector2[] stops)
    {
        var line = search.Line(path);
        int head = network.edges[path[0]].sampleCount, tail = network.edges[path[^1]].sampleCount;
        int Closest(Vector2 stop, int from, int count) =>
            Enumerable.Range(from, count).MinBy(i => Vector2.Distance(V(line[i].X, line[i].Z) - Plan.Origin, stop));
        int first = Closest(stops[0], 0, head), last = Closest(stops[^1], line.Length - tail, tail);
        return last > first ? line[first..(last + 1)] : line;
    }

    /// <summary>Finds a place where the road is straight along the whole grid and a little beyond.</summary>
    static float FindStart(Way way)
    {
        const float room = 3 * GridRow + 8;
        for (float s = room; s < Math.Min(way.Length / 3, 400); s += 4)
            if (Enumerable.Range(0, 8).All(i => way.Radius(s - room + i * 9) > GridStraight)) return s;
        return room;
    }

    /// <param name="stagger">metres by which the right one of a row stands behind the left one</param>
    static IEnumerable<PlacedPose> Grid(Way way, float start, float stagger)
    {
        for (int row = 0; row < 4; row++)
            for (int side = -1; side <= 1; side += 2)
            {
                float s = start - row * GridRow - (side > 0 ? stagger : 0);
                var aside = Right(way.Along(s)) * (side * GridSide - GridSide * 0.4f);
                yield return Facing(way.At(s) + new Vector3(aside.X, 0, aside.Y), way.Along(s));
            }
    }

    static PlacedPose Facing(Vector3 place, Vector2 along) => new(place, MathF.Atan2(along.X, along.Y) * 180 / MathF.PI);

    /// <summary>A gate spans all lanes that lie side by side, whichever way they lead.</summary>
    CourseGate Over(Way way, float s)
    {
        var (here, along) = (way.At(s), way.Along(s));
        var (low, high) = RoadAt(here, along);
        var middle = Right(along) * ((low + high) / 2);
        return new(Facing(here + new Vector3(middle.X, 0, middle.Y), along), (high - low) / 2 + PostBesideRoad);
    }

    /// <summary>How far the road goes to the left and to the right of a place on it, in metres.</summary>
    (float Low, float High) RoadAt(Vector3 here, Vector2 along)
    {
        var bands = new List<(float Low, float High)>();
        var right = Right(along);
        foreach (var edge in network.edges)
            for (int i = edge.firstSample; i + 1 < edge.firstSample + edge.sampleCount; i++)
            {
                Vector3 a = network.samples[i].worldPosition, b = network.samples[i + 1].worldPosition;
                if (MathF.Abs(a.Y - here.Y) > SameLevel || Vector3.DistanceSquared(a, here) > 40 * 40) continue;
                var way = Unit(V(b.X - a.X, b.Z - a.Z));
                Vector2 toA = V(a.X - here.X, a.Z - here.Z), toB = V(b.X - here.X, b.Z - here.Z);
                float same = Vector2.Dot(way, along), from = Vector2.Dot(toA, along), to = Vector2.Dot(toB, along);
                if (MathF.Abs(same) < 0.94f || from * to > 0) continue;
                float across = Vector2.Dot(toA * (to / (to - from)) - toB * (from / (to - from)), right);
                var corridor = edge.constantCorridor;
                if (MathF.Abs(across) < Reach) bands.Add(same > 0 ? (across + corridor.X, across + corridor.Y) : (across - corridor.Y, across - corridor.X));
            }
        float low = -1.8f, high = 1.8f;
        for (bool grows = true; grows;)
        {
            grows = false;
            foreach (var (left, end) in bands)
            {
                if (left > high + SameRoad || end < low - SameRoad || left >= low && end <= high) continue;
                (low, high, grows) = (MathF.Min(low, left), MathF.Max(high, end), true);
            }
        }
        return (low, high);
    }
}
