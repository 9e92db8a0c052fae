/*
 * Turns roads drawn as loose lines into a graph of nodes and links that the height solver and the
 * junction areas work on. The RoadNetwork constructor splits roads at roundabouts, leads loose
 * ends onto nearby roads and finds crossings; the last two steps note each contact in the shared
 * list of meetings. CutIntoLinks then merges those meetings into nodes and lays a link between
 * neighbouring stops along each road. Corners and tapers come last, since they need the arms of
 * each node to be complete. Heights and cuts in the links are filled in afterwards by Profile and
 * JunctionArea.
 */
using System.Numerics;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>A road as the plan names it, before it is cut at its junctions.</summary>
public sealed class Road
{
    public required string Name;
    public required RoadClass Class;
    public required Vector2[] Line;
    public bool Closed;
    public bool Bridge;       // crosses everything else without touching it, high above water
    public bool Tunnel;       // keeps its own height through the mountain
    public int Lanes;         // in each direction; 0 takes those of the class
    public bool OneWay;
    public RoadStyle Style => RoadStyle.Of(Class);
    public int Forward => Lanes > 0 ? Lanes : Style.Lanes;
    public int Backward => OneWay || Style.OneWay ? 0 : Forward;
    /// <summary>
    /// From the centre line to the outer edge. With two lanes each way of 3 m and a shoulder of 1
    /// m: 4 * 3 / 2 + 1 = 7 m.
    /// </summary>
    public float HalfWidth => (Forward + Backward) * Style.LaneWidth / 2 + Style.Shoulder;
    /// <summary>
    /// Such roads are left out of the search for crossings and are not cut at roundabouts, so they
    /// meet others only where JoinEnd leads an end onto a road. Profile keeps headroom where they
    /// cross.
    /// </summary>
    public bool PassesOverOrUnder => Bridge || Class is RoadClass.Motorway or RoadClass.Ramp;
}

/// <summary>Where links meet, or where a road ends.</summary>
public sealed class Node(int id, Vector2 position)
{
    /// <summary>
    /// Equals the index in RoadNetwork.Nodes. Profile stores the heights of the nodes first, in
    /// that order, and looks them up by this number.
    /// </summary>
    public readonly int Id = id;
    public Vector2 Position = position;
    public float Height;
    /// <summary>
    /// AtStart tells which end of the link lies here. A loop that returns to its own node appears
    /// twice, once with each value.
    /// </summary>
    public readonly List<(Link Link, bool AtStart)> Arms = [];
    public bool IsCorner;  // two roads meet at an angle that needs a kerb

    public bool IsJunction => Arms.Count >= 3 || IsCorner;
}

public enum Span : byte { Ground, Bridge, Tunnel }

/// <summary>A stretch of road between two nodes. Points lie about four metres apart.</summary>
public sealed class Link(Road road, Node from, Node to, Vector2[] points)
{
    public readonly Road Road = road;
    public readonly Node From = from, To = to;
    public readonly Vector2[] Points = points;
    public readonly float[] Heights = new float[points.Length];
    public readonly float[] Leans = new float[points.Length]; // metres that a bend rises for each metre to its right
    public readonly Span[] Spans = new Span[points.Length];
    public readonly float Length = Alignment.Length(points);
    /// <summary>
    /// JunctionArea sets these from the angles between the arms, then scales them down where both
    /// together would exceed 80 % of Length.
    /// </summary>
    public float CutAtStart, CutAtEnd; // metres taken by the junction areas
    /// <summary>
    /// The true step between points, which turns metres along the link into an index. It needs at
    /// least two points.
    /// </summary>
    public float Spacing => Length / (Points.Length - 1);

    /// <summary>Share of its width that the road has at its ends, where a narrower one goes on.</summary>
    public float WidthAtStart = 1, WidthAtEnd = 1;

    /// <summary>
    /// The factor for each end grows from its share to 1 over the taper. With WidthAtStart 0.6 and
    /// a full far end, a long link has 0.6 at 0 m, 0.8 at 17.5 m and 1 from 35 m on.
    /// </summary>
    public float WidthAt(float s) =>
        Mix(WidthAtStart, 1, SmoothStep(0, TaperLength, s)) * Mix(WidthAtEnd, 1, SmoothStep(0, TaperLength, Length - s));
    const float TaperLength = 35; // metres

    public float HeightAt(float s) => Between(Heights, s);
    public float LeanAt(float s) => Between(Leans, s);

    float Between(float[] values, float s)
    {
        // Stopping just short of the last index keeps the element after it in range. With five
        // values 4 m apart, s = 16 gives 3.999 rather than 4, so values 3 and 4 are mixed.
        // Distances beyond either end take the value there.
        float at = Math.Clamp(s / Spacing, 0, values.Length - 1.001f);
        return Mix(values[(int)at], values[(int)at + 1], at - (int)at);
    }
}

/// <summary>Finds the junctions: roads are drawn freely, and meet where their lines cross or end on one another.</summary>
public sealed class RoadNetwork
{
    const float SnapReach = 30;  // metres from a road's end to the road that it joins
    const float MergeReach = 13; // junctions nearer than this are one

    public readonly List<Road> Roads;
    public readonly List<Node> Nodes = [];
    public readonly List<Link> Links = [];

    /// <summary>
    /// Each contact is entered once for either road with the same point, so both entries find the
    /// same node later.
    /// </summary>
    readonly List<(Vector2 Position, int Road)> meetings = [];

    public RoadNetwork(IEnumerable<Road> drawn)
    {
        Roads = CutAtRoundabouts([.. drawn]);
        JoinEnds();
        FindCrossings();
        CutIntoLinks();
        // Both directions point away from the node, so a straight run gives -1. The limit is about
        // the cosine of 160 degrees: a turn of more than some 20 degrees counts as a corner.
        foreach (var node in Nodes.Where(n => n.Arms.Count == 2)) node.IsCorner = Vector2.Dot(Leave(node, 0), Leave(node, 1)) > -0.94f;
        foreach (var node in Nodes.Where(n => n.Arms.Count == 2 && !n.IsCorner)) Taper(node.Arms[0], node.Arms[1]);
    }

    // The wider road narrows until it fits the other.
    static void Taper((Link Link, bool AtStart) a, (Link Link, bool AtStart) b)
    {
        // After the swap a is the wider road, so the share is at most 1. Half widths of 5 m and
        // 3.5 m give 0.7.
        if (a.Link.Road.HalfWidth < b.Link.Road.HalfWidth) (a, b) = (b, a);
        float share = b.Link.Road.HalfWidth / a.Link.Road.HalfWidth;
        if (a.AtStart) a.Link.WidthAtStart = share; else a.Link.WidthAtEnd = share;
    }

    static Vector2 Leave(Node node, int arm)
    {
        var (link, atStart) = node.Arms[arm];
        // Looks three points out, or as far as a short link allows, so that the direction does not
        // hang on the first step alone.
        return Unit(link.Points[atStart ? Math.Min(3, link.Points.Length - 1) : Math.Max(0, link.Points.Length - 4)] - node.Position);
    }

    // A road drawn across a roundabout stops at its ring and goes on behind it.
    static List<Road> CutAtRoundabouts(List<Road> roads)
    {
        foreach (var ring in roads.Where(r => r.Class == RoadClass.Roundabout).ToList())
        {
            // Takes the ring for a circle: the mean of its points must lie near the middle, and
            // the first point stands for them all.
            var centre = ring.Line.Aggregate((a, b) => a + b) / ring.Line.Length;
            float radius = Vector2.Distance(centre, ring.Line[0]);
            // The copy lets the loop remove and add roads. Pieces added here are seen again by the
            // next ring, so a road may be cut by several.
            foreach (var road in roads.Where(r => r != ring && !r.PassesOverOrUnder).ToList())
            {
                if (!road.Line.Any(p => Vector2.Distance(p, centre) < radius)) continue;
                roads.Remove(road);
                var piece = new List<Vector2>();
                // Runs one step past the last point, where outside is false, so that the final
                // piece is added too.
                for (int i = 0; i <= road.Line.Length; i++)
                {
                    bool outside = i < road.Line.Length && Vector2.Distance(road.Line[i], centre) > radius + 1;
                    if (outside) { piece.Add(road.Line[i]); continue; }
                    // Pieces of four points or fewer are dropped. The others end short of the
                    // ring, and JoinEnds leads them onto it.
                    if (piece.Count > 4)
                        roads.Add(new Road { Name = road.Name, Class = road.Class, Lanes = road.Lanes, OneWay = road.OneWay,
                            Line = [.. piece] });
                    piece.Clear();
                }
            }
        }
        return roads;
    }

    void JoinEnds()
    {
        for (int r = 0; r < Roads.Count; r++)
        {
            if (Roads[r].Closed) continue;
            JoinEnd(r, atStart: true);
            JoinEnd(r, atStart: false);
        }
    }

    void JoinEnd(int index, bool atStart)
    {
        var road = Roads[index];
        var line = road.Line.ToList();
        if (atStart) line.Reverse(); // now the end in question is the last point
        var end = line[^1];

        // Starting with the reach as best distance means that only a nearer road is accepted; Road
        // stays -1 if there is none.
        var best = (Distance: road.Class == RoadClass.Ramp ? 2 * SnapReach : SnapReach, Road: -1, Point: Vector2.Zero, Along: 0f);
        for (int o = 0; o < Roads.Count; o++)
        {
            var other = Roads[o];
            // Ramps are not joined by others, motorways only by motorways and ramps, and a bridge
            // by ordinary roads only near its ends.
            if (o == index || other.Class == RoadClass.Ramp) continue;
            if (other.Class == RoadClass.Motorway && road.Class is not (RoadClass.Motorway or RoadClass.Ramp)) continue;
            if (other.Bridge && !road.Bridge && !NearEnd(other, end)) continue;
            float along = 0f;
            for (int i = 0; i + 1 < other.Line.Length; i++)
            {
                float span = Vector2.Distance(other.Line[i], other.Line[i + 1]);
                var (distance, t) = ToSegment(end, other.Line[i], other.Line[i + 1]);
                if (distance < best.Distance) best = (distance, o, Vector2.Lerp(other.Line[i], other.Line[i + 1], t), along + t * span);
                along += span;
            }
        }
        if (best.Road < 0) return;

        // Meet the other road's end rather than a point just beside it.
        var target = Roads[best.Road];
        if (!target.Closed && best.Along < 10) (best.Point, best.Along) = (target.Line[0], 0);
        else if (!target.Closed && best.Along > Alignment.Length(target.Line) - 10)
            (best.Point, best.Along) = (target.Line[^1], Alignment.Length(target.Line));

        // Cut what reaches across the other road, then end exactly on its centre line.
        for (int i = line.Count - 2; i > Math.Max(0, line.Count - 16); i--)
        {
            if (!Enumerable.Range(0, target.Line.Length - 1).Any(k => Crossing(line[i], line[i + 1], target.Line[k],
                target.Line[k + 1]) != null)) continue;
            line.RemoveRange(i + 1, line.Count - i - 1);
            break;
        }
        // Lead the last metres over to it, without a kink.
        var shift = best.Point - line[^1];
        // The shift fades in over the last 12 points: of 20 points, number 13 counted from 0 moves
        // half the way and number 19 all of it. The first point stays put, because that end may
        // already have been joined.
        for (int i = Math.Max(1, line.Count - 12); i < line.Count; i++) line[i] += shift * SmoothStep(line.Count - 13, line.Count - 1, i);
        if (atStart) line.Reverse();
        road.Line = [.. line];
        meetings.Add((best.Point, best.Road));
        meetings.Add((best.Point, index));
    }

    static bool NearEnd(Road road, Vector2 p) => Vector2.Distance(road.Line[0], p) < SnapReach
        || Vector2.Distance(road.Line[^1], p) < SnapReach;

    void FindCrossings()
    {
        const float cell = 24;
        var cells = new Dictionary<(int, int), List<(int Road, int Segment)>>();
        for (int r = 0; r < Roads.Count; r++)
        {
            if (Roads[r].PassesOverOrUnder) continue;
            var line = Roads[r].Line;
            for (int i = 0; i + 1 < line.Length; i++)
            {
                // Segments are entered in each cell their bounds touch and compared only with
                // those already there. A pair sharing several cells can be noted repeatedly;
                // CutIntoLinks merges the repeats.
                Vector2 low = Vector2.Min(line[i], line[i + 1]) / cell, high = Vector2.Max(line[i], line[i + 1]) / cell;
                for (int x = (int)low.X; x <= (int)high.X; x++)
                    for (int z = (int)low.Y; z <= (int)high.Y; z++)
                    {
                        if (!cells.TryGetValue((x, z), out var here)) cells[(x, z)] = here = [];
                        foreach (var (otherRoad, segment) in here)
                        {
                            if (otherRoad == r) continue;
                            var other = Roads[otherRoad].Line;
                            if (Crossing(line[i], line[i + 1], other[segment], other[segment + 1]) is not var (a, _)) continue;
                            var point = Vector2.Lerp(line[i], line[i + 1], a);
                            meetings.Add((point, r));
                            meetings.Add((point, otherRoad));
                        }
                        here.Add((r, i));
                    }
            }
        }
    }

    void CutIntoLinks()
    {
        var stops = Roads.Select(_ => new List<(float Along, Node Node)>()).ToArray();
        foreach (var (position, road) in meetings)
        {
            // Takes the first node within reach, not the nearest, and the node keeps the position
            // of its first meeting. The order of the meetings therefore matters: joined ends come
            // before crossings.
            var node = Nodes.Find(n => Vector2.Distance(n.Position, position) < MergeReach) ?? AddNode(position);
            stops[road].Add((DistanceAlong(Roads[road].Line, position), node));
        }
        for (int r = 0; r < Roads.Count; r++)
        {
            var road = Roads[r];
            float length = Alignment.Length(road.Line);
            var path = stops[r].OrderBy(s => s.Along).ToList();
            if (road.Closed)
            {
                if (path.Count == 0) path.Add((0, AddNode(road.Line[0])));
                // With stops at 20 and 70 m on a ring of 100 m, this adds 120, giving links from
                // 20 to 70 and from 70 to 120.
                path.Add((path[0].Along + length, path[0].Node)); // once round
            }
            else
            {
                // A stop within MergeReach of an end stands in for it, and the short stub beyond
                // is left out.
                if (path.Count == 0 || path[0].Along > MergeReach) path.Insert(0, (0, EndNode(road.Line[0])));
                if (path[^1].Along < length - MergeReach) path.Add((length, EndNode(road.Line[^1])));
            }
            for (int i = 0; i + 1 < path.Count; i++)
            {
                // Two stops close together at one node are a merged contact, not a stretch of
                // road. A longer way back to the same node is a real loop and is kept.
                if (path[i].Node == path[i + 1].Node && path[i + 1].Along - path[i].Along < 40) continue;
                AddLink(road, path[i].Node, path[i + 1].Node, path[i].Along, path[i + 1].Along, length);
            }
        }
    }

    static float DistanceAlong(Vector2[] line, Vector2 p)
    {
        float best = float.MaxValue, found = 0, along = 0;
        for (int i = 0; i + 1 < line.Length; i++)
        {
            float span = Vector2.Distance(line[i], line[i + 1]);
            var (distance, t) = ToSegment(p, line[i], line[i + 1]);
            if (distance < best) (best, found) = (distance, along + t * span);
            along += span;
        }
        return found;
    }

    // Three or more roads may end on one point.
    Node EndNode(Vector2 position) => Nodes.Find(n => Vector2.Distance(n.Position, position) < 5) ?? AddNode(position);

    Node AddNode(Vector2 position)
    {
        var node = new Node(Nodes.Count, position);
        Nodes.Add(node);
        return node;
    }

    void AddLink(Road road, Node from, Node to, float start, float end, float length)
    {
        var points = new List<Vector2> { from.Position };
        // A link on a closed road may run past the end of its line, so the line is walked twice,
        // the second time one length further on. Points within 3 m of either cut give way to the
        // node positions.
        for (int turn = 0; turn < (road.Closed ? 2 : 1); turn++)
        {
            float along = turn * length;
            for (int i = 0; i + 1 < road.Line.Length; i++)
            {
                if (along > start + 3 && along < end - 3) points.Add(road.Line[i]);
                along += Vector2.Distance(road.Line[i], road.Line[i + 1]);
            }
        }
        points.Add(to.Position);
        var link = new Link(road, from, to, Alignment.Resample(points, Alignment.Step));
        Links.Add(link);
        from.Arms.Add((link, true));
        to.Arms.Add((link, false));
    }
}
