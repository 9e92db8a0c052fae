/*
 * Bakes an island's roads into one NavNetwork of sampled, directed edges, with junction maneuvers
 * and car park entrances. The stages in Run keep their order because each reads indices that an
 * earlier one stored: bands are named, nodes placed, edges laid, U-turns added between opposite
 * bands, and then the road ends joined. All edges pass through AddEdge, which appends to shared
 * lists. A position in a list serves as the id, so the lists only grow and are not reordered. Once
 * they are complete, Run copies them to the network, has it indexed, and adds the fallback sample
 * and the car parks.
 */
using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.Navigation;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Driving;

/// <summary>
/// Turns the road graph into the navigation network. Every travel direction of every link becomes a band:
/// an exit stub, the open road, and an entry stub; the junctions join entries to exits, lane by lane.
/// </summary>
public sealed class NavBake
{
    /// <summary>
    /// An upper limit only; StubOf shortens it on short links.
    /// </summary>
    const float Stub = 8;            // metres of road that the junction's entry and exit edges take
    const float SampleSpacing = 7;
    /// <summary>
    /// Both are counted in pieces of at most SampleSpacing, not in metres: 42 pieces are up to 294
    /// m, 4 are up to 28 m.
    /// </summary>
    const int TurnEvery = 42, TurnBeforeEnd = 4; // samples of a road between places for U-turns, and after the last one

    /// <summary>One travel direction of one link.</summary>
    sealed class Band
    {
        public required Link Link;
        public required bool Forward;
        public required int Id;
        /// <summary>
        /// Start and End stay -1 where the band does not touch a junction; LayBand and Portal test
        /// this to know whether a stub exists.
        /// </summary>
        public int Start = -1, RoadStart = -1, RoadEnd = -1, End = -1; // nodes along the way; Start and End lie where the junctions begin
        public int ExitEdge = -1, RoadEdge = -1, EntryEdge = -1;      // the first of the road; another follows after every turn
        /// <summary>
        /// In order of travel, with S measured from the start of the link in that direction, not
        /// from the start of the open road.
        /// </summary>
        public readonly List<(int Node, float S)> Turns = [];
        /// <summary>
        /// Zero at an end that is not a junction, so the sums that use them need no special case.
        /// </summary>
        public float CutAtStart, CutAtEnd;                             // measured in the direction of travel

        public Road Road => Link.Road;
        public int Lanes => Forward ? Road.Forward : Road.Backward;
        /// <summary>
        /// Holds because LayRoad adds the road's edges one after another, with exactly one more
        /// edge than there are turns.
        /// </summary>
        public int LastRoadEdge => RoadEdge + Turns.Count;
        public float HalfBand => Lanes * Road.Style.LaneWidth / 2;
        /// <summary>
        /// A one-way road has its only band centred on the middle; otherwise each band lies to the
        /// right of it by half its own width.
        /// </summary>
        public float Offset => Road.Backward == 0 ? 0 : HalfBand;     // from the road's middle to the middle of the band
        public float Length => Link.Length;
        /// <summary>
        /// Metres to the right of the band's middle. With two lanes of 3.5 m, HalfBand is 3.5, so
        /// lane 0 lies at 1.75 and lane 1 at -1.75.
        /// </summary>
        public float LaneCentre(int lane) => HalfBand - (lane + 0.5f) * Road.Style.LaneWidth; // lane 0 is the rightmost
    }

    readonly Island island;
    readonly Dictionary<Node, JunctionArea> junctions;
    readonly NavNetwork net = new();
    readonly List<Band> bands = [];
    /// <summary>
    /// Keyed by link and forward. A missing key means that the road has no lanes in that direction,
    /// and callers use this as the test.
    /// </summary>
    readonly Dictionary<(Link, bool), Band> bandOf = [];
    readonly List<Vector3> nodes = [];
    readonly List<NavEdge> edges = [];
    readonly List<NavSample> samples = [];
    readonly List<NavLaneSuccessor> successors = [];
    readonly List<NavIntersectionDescriptor> intersections = [];
    readonly List<NavIntersectionIngress> ingresses = [];
    readonly List<NavIntersectionManeuver> maneuvers = [];
    readonly List<NavIntersectionConnector> connectors = [];
    readonly List<int> connectorEdges = [];

    NavBake(Island island)
    {
        this.island = island;
        junctions = island.Junctions.ToDictionary(static junction => junction.Node);
    }

    public static NavNetwork Run(Island island) => new NavBake(island).Run();

    NavNetwork Run()
    {
        NameBands();
        foreach (var node in island.Roads.Nodes) PlaceNodes(node);
        foreach (var band in bands) LayBand(band);
        // Needs the turns of both directions of a link, so it can start only when all bands have
        // been laid.
        foreach (var band in bands) AddTurns(band);
        foreach (var node in island.Roads.Nodes)
            if (node.IsJunction) JoinJunction(node);
            else if (node.Arms.Count == 2) JoinContinuation(node);
            else TurnAtDeadEnd(node);
        net.edges = [.. edges];
        net.samples = [.. samples];
        net.laneSuccessors = [.. successors];
        net.intersections = [.. intersections];
        net.intersectionIngresses = [.. ingresses];
        net.intersectionManeuvers = [.. maneuvers];
        net.intersectionConnectors = [.. connectors];
        net.intersectionConnectorEdges = [.. connectorEdges];
        // The node positions enter the network only through this call; the other arrays are filled
        // before it.
        NavIndex.Add(net, nodes);
        net.fallbackSampleIndex = MiddleOfTown();
        AddDestinationAreas();
        return net;
    }

    void NameBands()
    {
        foreach (var link in island.Roads.Links)
            foreach (bool forward in new[] { true, false })
            {
                if ((forward ? link.Road.Forward : link.Road.Backward) == 0) continue;
                // Ids begin at 1 because AddEdge gets 0 for edges that belong to no band.
                var band = new Band
                {
                    Link = link, Forward = forward, Id = bands.Count + 1,
                    CutAtStart = CutAt(link, forward), CutAtEnd = CutAt(link, !forward),
                };
                bands.Add(band);
                bandOf[(link, forward)] = band;
            }
    }

    /// <summary>
    /// Here start means the start of the link, not of the journey. NameBands passes forward for the
    /// beginning of a band and its opposite for the end, which swaps the two cuts for a backward
    /// band.
    /// </summary>
    static float CutAt(Link link, bool start) =>
        (start ? link.From : link.To).IsJunction ? start ? link.CutAtStart : link.CutAtEnd : 0;

    // ---- points on a band ----

    /// <summary>A point at a distance in the direction of travel, and metres to the right of the band's middle.</summary>
    (Vector3 Point, Vector3 Up, Vector2 Direction) At(Band band, float s, float right = 0)
    {
        // From here on everything is measured along the link, whichever way the band runs; a
        // backward band at s = 10 on a 100 m link reads the link at 90.
        float along = band.Forward ? s : band.Length - s;
        var (point, _) = Alignment.At(band.Link.Points, along);
        // The direction is taken over 2 m to either side, which smooths corners between the link's
        // points. At the ends the window is clamped to the link and so becomes one-sided.
        var direction = Unit(Alignment.At(band.Link.Points, Math.Min(along + 2, band.Length)).Point
            - Alignment.At(band.Link.Points, Math.Max(along - 2, 0)).Point);
        // Rise per metre along the link, from two heights 4 m apart.
        float climb = (band.Link.HeightAt(along + 2) - band.Link.HeightAt(along - 2)) / 4;
        var side = Right(direction);
        float lean = band.Link.LeanAt(along);
        var up = Vector3.Normalize(new(-direction.X * climb - side.X * lean, 1, -direction.Y * climb - side.Y * lean));
        // The right of a backward band is the left of its link, hence the change of sign. WidthAt
        // scales the offset, so the line follows the road where its width changes.
        float across = (band.Offset + right) * (band.Forward ? 1 : -1) * band.Link.WidthAt(along);
        // Turned only now, because side and up above were worked out for the link's own direction.
        if (!band.Forward) direction = -direction;
        var p = point + side * across + Plan.Origin;
        // Plan coordinates become world coordinates by Plan.Origin; the plan's Y is the world's Z.
        // The lean raises or lowers the point by its distance from the road's middle.
        return (new(p.X, band.Link.HeightAt(along) + across * lean, p.Y), up, direction);
    }

    // ---- nodes and the edges along the roads ----

    int AddNode(Vector3 position)
    {
        nodes.Add(position);
        return nodes.Count - 1;
    }

    /// <summary>
    /// An arm at the start of a link is reached by travelling backward, so the key is the opposite
    /// of AtStart. Directions without lanes are passed over.
    /// </summary>
    IEnumerable<Band> Arriving(Node node) =>
        node.Arms.Where(a => bandOf.ContainsKey((a.Link, !a.AtStart))).Select(a => bandOf[(a.Link, !a.AtStart)]);
    IEnumerable<Band> Leaving(Node node) =>
        node.Arms.Where(a => bandOf.ContainsKey((a.Link, a.AtStart))).Select(a => bandOf[(a.Link, a.AtStart)]);

    /// <summary>
    /// Gives each band that touches the node its node indices. Arriving bands come first, since at
    /// a continuation the leaving ones take over their RoadEnd.
    /// </summary>
    void PlaceNodes(Node node)
    {
        if (node.IsJunction)
        {
            foreach (var band in Arriving(node))
            {
                // End lies on the rim of the junction, RoadEnd one stub before it; the entry edge
                // will run between them.
                band.End = AddNode(At(band, band.Length - band.CutAtEnd).Point);
                band.RoadEnd = AddNode(At(band, band.Length - band.CutAtEnd - StubOf(band)).Point);
            }
            foreach (var band in Leaving(node))
            {
                band.Start = AddNode(At(band, band.CutAtStart).Point);
                band.RoadStart = AddNode(At(band, band.CutAtStart + StubOf(band)).Point);
            }
            return;
        }
        foreach (var band in Arriving(node)) band.RoadEnd = AddNode(At(band, band.Length).Point);
        foreach (var band in Leaving(node))
        {
            // Where one road goes on as another, the new band starts at the node where the old one ended.
            var before = node.Arms.Count == 2 ? Arriving(node).FirstOrDefault(b => b.Link != band.Link) : null;
            // Sharing the node is what connects the two roads; no extra edge is made. The search
            // skips the band's own link, whose other direction would lead back. At a dead end
            // nothing is found and a new node is made.
            band.RoadStart = before?.RoadEnd ?? AddNode(At(band, 0).Point);
        }
    }

    /// <summary>
    /// A quarter of what the cuts leave, at most 8 m. With 20 m left each stub gets 5 m, so two
    /// stubs still leave 10 m of open road.
    /// </summary>
    static float StubOf(Band band) => Math.Min(Stub, (band.Length - band.CutAtStart - band.CutAtEnd) / 4);

    /// <summary>
    /// Lays the edges in the order of travel and keeps their indices in the band. What the stubs
    /// take is removed from both ends before the open road is laid.
    /// </summary>
    void LayBand(Band band)
    {
        float from = band.CutAtStart;
        float to = band.Length - band.CutAtEnd;
        if (band.Start >= 0)
        {
            band.ExitEdge = AddAlong(band, from, from + StubOf(band), band.Start, band.RoadStart,
                NavEdgeFlags.Exit | NavEdgeFlags.Intersection);
            from += StubOf(band);
        }
        if (band.End >= 0) to -= StubOf(band);
        LayRoad(band, from, to);
        if (band.End >= 0)
            band.EntryEdge = AddAlong(band, to, to + StubOf(band), band.RoadEnd, band.End, NavEdgeFlags.Entry | NavEdgeFlags.Intersection);
    }

    /// <summary>
    /// Splits the open road at the places for U-turns, because an edge can only be left at a node.
    /// Without turns the whole road is one edge.
    /// </summary>
    void LayRoad(Band band, float from, float to)
    {
        const NavEdgeFlags road = NavEdgeFlags.Road | NavEdgeFlags.FlowContinuation;
        // For 756 m there are 108 pieces, and 100 remain between the first and the last turn.
        int pieces = PiecesOf(to - from), between = pieces - 2 * TurnBeforeEnd;
        // Addition binds before the bitwise or. With 100 pieces between, 100 / 42 + 1 = 3 gaps
        // stay 3; with 50 it would be 2 and becomes 3. With an odd divisor no place falls exactly
        // on a half.
        int gaps = between / TurnEvery + 1 | 1; // odd, so that rounding gives the same places in both directions
        band.RoadEdge = edges.Count;
        var (node, start) = (band.RoadStart, from);
        // There is one turn more than there are gaps. A one-way road gets none, nor does a road of
        // fewer than 12 pieces, since between would be below 4.
        for (int i = 0; i <= gaps && between >= TurnBeforeEnd && band.Road.Backward > 0; i++)
        {
            // With 100 pieces between and 3 gaps the turns come after pieces 4, 37, 71 and 104 of
            // 108. Seen from the other end these are the same places.
            float s = Mix(from, to, (TurnBeforeEnd + MathF.Round((float)between * i / gaps)) / pieces);
            int turn = AddNode(At(band, s).Point);
            band.Turns.Add((turn, s));
            AddAlong(band, start, s, node, turn, road);
            (node, start) = (turn, s);
        }
        AddAlong(band, start, to, node, band.RoadEnd, road);
    }

    static int PiecesOf(float length) => Math.Max(1, (int)MathF.Ceiling(length / SampleSpacing));

    /// <summary>U-turns, for destinations behind the car. The line stays on the asphalt; a car that needs more room has to reverse in between.</summary>
    void AddTurns(Band band)
    {
        // The opposite band lists the same places in reverse, so the first turn here ends at the
        // last one there.
        for (int i = 0; i < band.Turns.Count; i++) AddTurn(band, band.Turns[i].S, band.Turns[i].Node, bandOf[(band.Link, !band.Forward)].Turns[^(i + 1)].Node);
    }

    /// <summary>
    /// Adds a turn from the middle of this band at s to the middle of the opposite band. The caller
    /// passes nodes that lie at those two places, and the opposite direction has to exist.
    /// </summary>
    void AddTurn(Band band, float s, int from, int to)
    {
        float wide = 1.2f * band.Road.HalfWidth, ahead = 2.5f * band.Road.HalfWidth;
        var path = new (Vector3, Vector3)[21];
        for (int k = 0; k < path.Length; k++)
        {
            // Drawn in the frame of the band: X is metres to the right, Z metres ahead. The end at
            // -2 * Offset is the middle of the opposite band, and both handles point ahead so that
            // the line swings out and comes back.
            var p = Curve(default, new(wide, 0, ahead), new(-wide - 2 * band.Offset, 0, ahead), new(-2 * band.Offset, 0, 0), k / 20f);
            var (point, up, _) = At(band, s + p.Z, p.X);
            path[k] = (point, up);
        }
        AddEdge(path, from, to, 1.8f, 1, 4, 12, NavEdgeFlags.UTurn, 0);
    }

    /// <summary>
    /// Samples the middle of the band from one distance to the other, both ends included, and
    /// returns the index of the new edge.
    /// </summary>
    int AddAlong(Band band, float from, float to, int fromNode, int toNode, NavEdgeFlags flags)
    {
        int pieces = PiecesOf(to - from);
        var path = new (Vector3, Vector3)[pieces + 1];
        for (int i = 0; i <= pieces; i++)
        {
            var (point, up, _) = At(band, Mix(from, to, (float)i / pieces));
            path[i] = (point, up);
        }
        flags |= band.Forward ? NavEdgeFlags.SplineForward : NavEdgeFlags.SplineReverse;
        if (band.Road.Class == RoadClass.Roundabout) flags |= NavEdgeFlags.RoundaboutLoop;
        return AddEdge(path, fromNode, toNode, band.HalfBand, band.Lanes, SpeedOf(band.Road), 0, flags, band.Id);
    }

    // So slow that no route leads across the runway or round the circuit to save a minute.
    static float SpeedOf(Road road) => road.Class is RoadClass.DragStrip or RoadClass.Circuit ? 7 : road.Style.SpeedKmh / 3.6f;

    /// <summary>
    /// Appends the samples and the edge together, which keeps the sample ranges contiguous and in
    /// edge order, as NavCheck demands. Lengths are summed over the straight pieces between
    /// samples, so they can be slightly shorter than the curve.
    /// </summary>
    int AddEdge(ReadOnlySpan<(Vector3 Point, Vector3 Up)> path, int from, int to, float half, int lanes, float speed, float penalty,
        NavEdgeFlags flags, int band)
    {
        var corridor = new Vector2(-half, half);
        int first = samples.Count;
        float s = 0f;
        for (int i = 0; i < path.Length; i++)
        {
            if (i > 0) s += Vector3.Distance(path[i - 1].Point, path[i].Point);
            samples.Add(new(path[i].Point, s, NavNormalEncoding.Pack(path[i].Up), corridor));
        }
        // The edge starts with intersection id -1; junction edges get theirs later through
        // SetIntersection.
        edges.Add(new(from, to, first, path.Length, corridor, s, lanes, speed, penalty, flags, -1, band));
        return edges.Count - 1;
    }

    // ---- junctions ----

    void JoinJunction(Node node)
    {
        // The record itself is added at the end of the method, so this index holds only while
        // nothing else is added to intersections in between.
        int id = intersections.Count;
        var junction = junctions[node];
        var leaving = Leaving(node).ToList();
        // An approach is known by its arm; a ring may come back to the node by the same link.
        int Port(Band band, bool leaves) => node.Arms.IndexOf((band.Link, band.Forward == leaves));
        int firstIngress = ingresses.Count;
        foreach (var band in leaving) SetIntersection(band.ExitEdge, id);
        foreach (var inBand in Arriving(node))
        {
            SetIntersection(inBand.EntryEdge, id);
            var inward = At(inBand, inBand.Length - inBand.CutAtEnd).Direction;
            // a ring may lead into itself
            var ways = leaving.Where(o => o.Link != inBand.Link || o.Forward == inBand.Forward)
                .Select(o => (Band: o, Turn: Turn(inward, At(o, o.CutAtStart).Direction)))
                .Where(w => MathF.Abs(w.Turn) < 150).OrderBy(w => w.Turn).ToList();
            // An approach that leads nowhere gets no ingress, because an ingress must have at
            // least one maneuver.
            if (ways.Count == 0) continue;
            // the last chance to turn round before a motorway or a circuit
            if (inBand.Road.Backward > 0 && ways.All(way => way.Band.Road is { Backward: 0, Class: not RoadClass.Roundabout }))
                AddTurn(inBand, inBand.Length - inBand.CutAtEnd - StubOf(inBand), inBand.RoadEnd, bandOf[(inBand.Link, !inBand.Forward)].RoadStart);

            int firstManeuver = maneuvers.Count, through = -1;
            // A way must bend less than this to count as going straight on; if none does, through
            // stays -1.
            float straightest = 42f;
            foreach (var (outBand, turn) in ways)
            {
                // The same road name is worth 20 degrees: a road that bends by 45 counts as 25 and
                // wins over another that bends by 30.
                float bend = MathF.Abs(turn) - (outBand.Road.Name == inBand.Road.Name ? 20 : 0);
                // Taken before AddManeuver appends, so it is the index of the coming maneuver,
                // counted from the first of this approach.
                if (bend < straightest) (straightest, through) = (bend, maneuvers.Count - firstManeuver);
                AddManeuver(id, junction, inBand, outBand, turn, Port(outBand, true));
            }
            ingresses.Add(new(Port(inBand, false), inBand.Lanes, firstManeuver, maneuvers.Count - firstManeuver, through));
        }
        intersections.Add(new(firstIngress, ingresses.Count - firstIngress));
    }

    void SetIntersection(int edge, int id) => edges[edge] = edges[edge] with { intersectionId = id };

    // Degrees, positive to the left.
    static float Turn(Vector2 from, Vector2 to) => MathF.Atan2(Cross(from, to), Vector2.Dot(from, to)) * 180 / MathF.PI;

    /// <summary>
    /// Adds one maneuver with a connector for each pair of lanes. The connectors of a maneuver lie
    /// together in their list, so the record needs only the first index and a count.
    /// </summary>
    void AddManeuver(int intersection, JunctionArea junction, Band inBand, Band outBand, float turn, int port)
    {
        int firstConnector = connectors.Count;
        // Right turns from the rightmost lane, left turns from the leftmost, straight on in every lane that goes on.
        (int In, int Out)[] pairs = turn < -35 ? [(0, 0)] : turn > 35 ? [(inBand.Lanes - 1, outBand.Lanes - 1)]
            : [.. Enumerable.Range(0, Math.Min(inBand.Lanes, outBand.Lanes)).Select(lane => (lane, lane))];
        foreach (var (laneIn, laneOut) in pairs)
        {
            var path = TurningPath(junction, inBand, laneIn, outBand, laneOut);
            // The bend sets a limit besides those of the two roads: 37 m/s straight on, 24.2 at 30
            // degrees, and 5 from 75 degrees upward.
            float speed = Math.Min(Math.Min(SpeedOf(inBand.Road), SpeedOf(outBand.Road)), 5 + 32 * MathF.Max(0, 1 - MathF.Abs(turn) / 75));
            var flags = NavEdgeFlags.Internal | NavEdgeFlags.Intersection;
            if (inBand.Road.Class == RoadClass.Roundabout && outBand.Road.Class == RoadClass.Roundabout)
                flags |= NavEdgeFlags.RoundaboutLoop;
            // The edge runs between the shared nodes in the middle of the bands, though its
            // samples begin and end at the lane centres. Left turns cost most, right turns less,
            // straight on nothing.
            int inner = AddEdge(path, inBand.End, outBand.Start, 1.8f, 1, speed, turn > 35 ? 2.5f : MathF.Abs(turn) > 35 ? 1 : 0, flags, 0);
            SetIntersection(inner, intersection);
            // The maneuver is added only after the loop, so the present count is the index it will
            // have. The first edge index is likewise read before the three edges are appended.
            connectors.Add(new(connectorEdges.Count, 3, 1u << laneIn, 1u << laneOut, outBand.Lanes, maneuvers.Count));
            connectorEdges.AddRange([inBand.EntryEdge, inner, outBand.ExitEdge]);
        }
        float width = inBand.Road.Style.LaneWidth / 2;
        var absent = new Vector2(1, 0); // an interval that ends before it begins
        // The interval spans the lanes that may make this maneuver, in metres right of the band's
        // middle. With two lanes of 3.5 m, a left turn gets -3.5 to 0 and straight on -3.5 to 3.5.
        maneuvers.Add(new(firstConnector, connectors.Count - firstConnector, port, edges[inBand.EntryEdge].length,
            new(pairs.Min(p => inBand.LaneCentre(p.In)) - width, pairs.Max(p => inBand.LaneCentre(p.In)) + width), absent));
    }

    /// <summary>A path across a junction. It lies on the asphalt, which is not flat where the roads climb.</summary>
    (Vector3, Vector3)[] TurningPath(JunctionArea junction, Band inBand, int laneIn, Band outBand, int laneOut)
    {
        var (a, upA, directionA) = At(inBand, inBand.Length - inBand.CutAtEnd, inBand.LaneCentre(laneIn));
        var (b, upB, directionB) = At(outBand, outBand.CutAtStart, outBand.LaneCentre(laneOut));
        // The handles grow with the distance, so wide and narrow junctions get curves of similar
        // shape.
        float handle = Vector3.Distance(a, b) * Handle(directionA, directionB);
        Vector3 c = a + new Vector3(directionA.X, 0, directionA.Y) * handle, d = b - new Vector3(directionB.X, 0, directionB.Y) * handle;
        // Nearly straight paths, within about 11 degrees, keep the spacing of the roads; bends are
        // sampled every 2.5 m to stay smooth.
        int pieces = Math.Max(3,
            (int)MathF.Ceiling(Vector3.Distance(a, b) / (Vector2.Dot(directionA, directionB) > 0.98f ? SampleSpacing : 2.5f)));
        var path = new (Vector3, Vector3)[pieces + 1];
        for (int i = 0; i <= pieces; i++)
        {
            float t = (float)i / pieces;
            var p = Curve(a, c, d, b, t);
            // The two ends keep the height of their bands, so that the path meets the stubs
            // without a step. HeightOf takes plan coordinates, hence the subtraction.
            if (i > 0 && i < pieces) p.Y = junction.HeightOf(new Vector2(p.X, p.Z) - Plan.Origin);
            path[i] = (p, Vector3.Normalize(Vector3.Lerp(upA, upB, t)));
        }
        return path;
    }

    // ---- where a road simply goes on, and where it ends ----

    void JoinContinuation(Node node)
    {
        foreach (var before in Arriving(node))
            foreach (var after in Leaving(node))
            {
                // Successors are recorded only where the number of lanes changes. From three lanes
                // to two, lanes 0, 1 and 2 lead to 0, 1 and 1; from two to three, each keeps its
                // number.
                if (after.Link == before.Link || after.Lanes == before.Lanes) continue;
                for (int lane = 0; lane < before.Lanes; lane++) // lanes that end merge into the last one that goes on
                    successors.Add(new(before.LastRoadEdge, lane, after.RoadEdge, Math.Min(lane, after.Lanes - 1)));
            }
    }

    void TurnAtDeadEnd(Node node)
    {
        var (link, atStart) = node.Arms[0];
        // Turning round needs both directions; at the end of a one-way road nothing is added.
        if (!bandOf.TryGetValue((link, !atStart), out var inBand) || !bandOf.TryGetValue((link, atStart), out var outBand)) return;
        var (a, up, direction) = At(inBand, inBand.Length);
        var b = At(outBand, 0).Point;
        // A drop-shaped turning loop, wide enough for a car.
        Vector3 ahead = new Vector3(direction.X, 0, direction.Y) * 17, wide = Vector3.Normalize(a - b) * 9;
        var path = Enumerable.Range(0, 21).Select(i => (Curve(a, a + ahead + wide, b + ahead - wide, b, i / 20f), up)).ToArray();
        AddEdge(path, inBand.RoadEnd, outBand.RoadStart, 1.8f, 1, 4, 4, NavEdgeFlags.DeadEndTurn | NavEdgeFlags.UTurn, 0);
    }

    int MiddleOfTown()
    {
        var centre = Plan.Origin + Plan.InTown(0, 0);
        // Only the first sample of each road edge is compared, by distance on the ground without
        // height. The result is an index into samples, not an edge.
        return edges.Where(e => e.flags.HasFlag(NavEdgeFlags.Road)).Select(e => e.firstSample)
            .MinBy(i => Vector2.Distance(new(samples[i].worldPosition.X, samples[i].worldPosition.Z), centre));
    }

    // ---- car parks ----

    void AddDestinationAreas()
    {
        var areas = new List<NavDestinationAreaData>();
        var corners = new List<Vector2>();
        var portals = new List<NavDestinationAreaPortal>();
        foreach (var lot in island.Ground.Lots)
        {
            int firstVertex = corners.Count;
            corners.AddRange(lot.Corners.Select(c => c + Plan.Origin));
            // Only the corners of this lot, already in world coordinates; the shared list holds
            // those of all lots before it.
            var vertices = corners.Skip(firstVertex).ToList();
            Vector2 low = vertices.Aggregate(Vector2.Min), high = vertices.Aggregate(Vector2.Max);
            // One door for each direction of the road, so a car can arrive from either side.
            var doors = bands.Where(band => band.Link == lot.Link).Select(band => Portal(band, lot)).ToList();
            int first = portals.Count;
            portals.AddRange(doors); // cars go in
            portals.AddRange(doors); // and out by the same drive
            // The box is given by its middle and half its size, so it reaches 3 m above and below
            // the lot.
            areas.Add(new(new(new((low.X + high.X) / 2, lot.Height, (low.Y + high.Y) / 2),
                new((high.X - low.X) / 2, 3, (high.Y - low.Y) / 2)),
                lot.Height, firstVertex, vertices.Count, first, doors.Count, first + doors.Count, doors.Count));
        }
        net.destinationAreas = [.. areas];
        net.destinationAreaVertices = [.. corners];
        net.destinationAreaPortals = [.. portals];
    }

    /// <summary>
    /// Finds the place on the band beside the lot, as edge, distance and segment, and pairs it with
    /// the gate on the lot's edge facing the road.
    /// </summary>
    NavDestinationAreaPortal Portal(Band band, Lot lot)
    {
        int id = band.RoadEdge;
        // The lot's S runs along the link, so a backward band measures it from the other end.
        // Without the cut and the exit stub, s counts from the first road edge, and the loop then
        // walks over the edges between turns.
        float along = band.Forward ? lot.S : band.Length - lot.S, s = along - band.CutAtStart - (band.Start >= 0 ? StubOf(band) : 0);
        while (id < band.LastRoadEdge && s > edges[id].length) s -= edges[id++].length;
        var edge = edges[id];
        // Edge lengths are sums of straight pieces and can fall short of the distance on the link,
        // so s may run slightly past the end.
        s = Math.Clamp(s, 0, edge.length);
        // The last segment that begins at or before s. The final sample is left out because no
        // segment begins there, and k == 0 makes sure that one is found.
        int local = Enumerable.Range(0, edge.sampleCount - 1).Last(k => k == 0 || samples[edge.firstSample + k].s <= s);
        var gate = lot.Centre + lot.ToRoad * lot.Place.Width / 2 + Plan.Origin;
        return new(new(id, s, 0, local), new(gate.X, lot.Height, gate.Y));
    }
}
