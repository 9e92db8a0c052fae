using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Meshes;

/// <summary>
/// Builds the roads as the road shader expects them. It knows one road of two lanes, whose middles lie 1.95 m from its own middle, so each lane of any road
/// gets such coordinates of its own. The tint of a road holds masks: skid marks, dust, age.
/// </summary>
public sealed class RoadMesher(Island island, Streets streets, GroundCover cover, Chunks chunks)
{
    const float LaneMiddle = 1.95f, WidestLane = 3.8f; // metres, in the shader's road
    const float RailDrop = 2.6f;                       // metres that the land must fall beside a road before it gets rails
    public const float Cliff = 4, CliffReach = 8;      // metres down, and within how many: beside such a drop, rails have no gaps even in towns and at corners
    const float PaintHeight = 0.011f;                  // metres over the asphalt
    public const float Flare = 9;                      // metres over which a guard leads to a wall or away from the road
    const float Median = 3.6f;                         // metres from the asphalt to the rail between the halves of a motorway

    static readonly uint ApronTint = Tint.Of(0, 0.3f, 0.7f), Dusty = Tint.Of(0, 1, 0.6f);

    readonly Vector3[] lastPosts = new Vector3[2]; // of the rails to the left and right
    readonly List<(Barrier Barrier, Slice Cut)> openEnds = []; // ends of barriers that no other barrier continues yet
    readonly List<GuardGoal> wallEnds = []; // of bridges and tunnels
    readonly List<Guard> guards = [];
    bool owesPillars; // whether the deck that is being laid still needs its pillars

    public void Lay()
    {
        foreach (var link in island.Roads.Links) FindWallEnds(new(link));
        foreach (var link in island.Roads.Links)
        {
            var road = new Ribbon(link);
            owesPillars = false;
            var (from, to) = Open(link);
            foreach (var piece in NearPieces(road)) LayNear(road, piece);
            foreach (var piece in road.Pieces(chunks, Detail.Middle, from, to, 8)) LayPlain(road, piece, raise: 0.12f);
            foreach (var piece in road.Pieces(chunks, Detail.Far, from, to, 20)) LayPlain(road, piece, raise: 0.6f);
            if (link.From.Arms.Count == 1) LayEnd(road, 0, way: -1);
            if (link.To.Arms.Count == 1) LayEnd(road, link.Length, way: 1);
        }
    }

    /// <summary>The part of a link between its junctions.</summary>
    static (float From, float To) Open(Link link) =>
        (link.From.IsJunction ? link.CutAtStart : 0, link.Length - (link.To.IsJunction ? link.CutAtEnd : 0));

    IEnumerable<Piece> NearPieces(Ribbon road) => road.Pieces(chunks, Detail.Near, Open(road.Link).From, Open(road.Link).To, 4, fineBends: true);

    void FindWallEnds(Ribbon road)
    {
        var cuts = new List<(Slice Cut, float Front)>();
        foreach (var piece in NearPieces(road))
            if (FrontOfWall(road, (piece.A.S + piece.B.S) / 2) is { } front) cuts.AddRange([(piece.A, front), (piece.B, front)]);
        foreach (var ((cut, front), pieces) in cuts.CountBy(cut => cut))
            if (pieces == 1) wallEnds.AddRange(Piece.Sides.Select(side => new GuardGoal(cut.At(side * road.Link.Road.HalfWidth, 0), cut.Right * side, front)));
    }

    /// <summary>How many metres from the asphalt a bridge or a tunnel has its wall.</summary>
    float? FrontOfWall(Ribbon road, float s) => road.Link.Road.Bridge && HarbourBridge.Carries(road, s) ? HarbourBridge.Front
        : road.SpanAt(s) switch { Span.Bridge => streets.Walk(road.Link, s), Span.Tunnel => TunnelMesher.Front, _ => null };

    /// <summary>A dead end runs out over gravel into the turf, otherwise cars that drive off its end could not get back on to it.</summary>
    void LayEnd(Ribbon road, float s, int way)
    {
        const float length = 3.4f, drop = 0.52f, mostDrop = 1.5f; // metres; the land lies lower behind a quay
        var end = road[s];
        var foot = end with { Middle = end.Middle + end.Along * (way * length) - Vector3.UnitY * drop, S = s + way * length };
        if (road.SpanAt(s) != Span.Ground || end.Middle.Y - island.Land.At(foot.OnPlan) > mostDrop) return;

        var piece = way > 0 ? new Piece(end, foot, chunks.At(end.OnPlan), Detail.Near) : new(foot, end, chunks.At(end.OnPlan), Detail.Near);
        float half = road.Link.Road.HalfWidth, walk = streets.Walk(road.Link, s), edge = half + walk;
        piece.Strip(Surface.Gravel, new(-half, 0), new(half, 0), Dusty);
        foreach (int side in Piece.Sides)
        {
            if (walk > 0) piece.Sweep(side, Surface.Gravel, Dusty, new(half, 0), new(half + 0.16f, Streets.Kerb), new(edge, Streets.Kerb));
            piece.Sweep(side, Surface.Gravel, Dusty, new(edge, walk > 0 ? Streets.Kerb : 0), new(edge + length, -drop));
        }
    }

    // From afar a road is one strip, raised a little, because the coarser land is not shaped to fit it.
    void LayPlain(Ribbon road, Piece piece, float raise)
    {
        if (road.SpanAt((piece.A.S + piece.B.S) / 2) == Span.Tunnel) return;
        var style = road.Link.Road;
        float half = style.HalfWidth, edge = half + streets.Walk(road.Link, piece.A.S);
        uint tint = Tint.Of(0, 0.2f, 0.8f);
        var surface = SurfaceOf(style.Class);
        piece.Strip(surface, new(-half, raise), new(0, raise), -half, 0, 0, tint, tint, tint, tint);
        piece.Strip(surface, new(0, raise), new(half, raise), 0, half, 0, tint, tint, tint, tint);
        if (piece.Detail == Detail.Middle)
            foreach (int side in Piece.Sides)
            {
                if (edge > half) piece.Sweep(side, Surface.Pavement, Tint.White, new(half, raise + 0.1f), new(edge, raise + 0.1f));
                else if (road.SpanAt(piece.A.S) == Span.Ground && cover.SurfaceAt(piece.A.PlanAt(side * (edge + 3))) is Surface.Grass or Surface.Field)
                    piece.Bank(side, Surface.Verge, GroundCover.Turf(piece.A.PlanAt(side * (edge + 2))),
                        new(half, raise), 1, new(half + 1.2f, raise - 0.1f), 0.5f);
                if (surface == Surface.Asphalt)
                    piece.Sweep(side, Surface.Line, tint, new(half - 0.4f, raise + 0.05f), new(half - 0.2f, raise + 0.05f));
            }
        if (road.SpanAt(piece.A.S) != Span.Bridge) return;
        foreach (int side in Piece.Sides)
            piece.Sweep(side, Surface.Wall, Tint.Grey(0.8f), new(edge + 0.4f, raise + 0.8f), new(edge + 0.4f, -1.6f));
        piece.Strip(Surface.Wall, new(edge + 0.4f, -1.4f), new(-edge - 0.4f, -1.4f), Tint.Grey(0.5f));
    }

    void LayNear(Ribbon road, Piece piece)
    {
        var style = road.Link.Road;
        float s = (piece.A.S + piece.B.S) / 2, half = style.HalfWidth, walk = streets.Walk(road.Link, s);
        var span = road.SpanAt(s);
        bool town = island.Use.BuiltUp((piece.A.OnPlan + piece.B.OnPlan) / 2) > 0.25f;
        bool isOnDeck = style.Bridge && HarbourBridge.Carries(road, s); // also a little way on to the land, above its slope
        LayCarriageway(road, piece);
        if (style.Class != RoadClass.Track) Paint(road, piece);
        foreach (int side in Piece.Sides)
        {
            if (walk > 0) LayPavement(piece, side, half, walk, town);
            if (isOnDeck) Stand(new(piece, side, half + HarbourBridge.Front, 0, 1.4f, Post: null));
            else if (span == Span.Tunnel) Stand(new(piece, side, half + TunnelMesher.Front, -0.1f, 4, Post: null));
            if (span == Span.Ground && !isOnDeck) LayVerge(road, piece, side, half, walk, town);
            else if (span == Span.Bridge && !style.Bridge && !IsOnRoad(road.Link, piece, side * (half + walk + 0.3f))
                && (IsAboveCliff(piece, side, half + walk) || !IsAtOpenCorner(road.Link, piece.A, side)))
            {
                if (IsStone(style.Class)) LayStoneParapet(piece, side, half + walk);
                else LayParapet(piece, side, half + walk);
            }
        }
        if (span == Span.Bridge && !style.Bridge) LayDeck(road, piece, half + walk);
    }

    /// <summary>Whether a place beside one road lies on another: where roads meet on a bridge, the parapet of one must not stand in the other's lane.</summary>
    bool IsOnRoad(Link own, Piece piece, float at)
    {
        const float room = 0.8f, sameDeck = 1.6f; // metres
        foreach (var cut in (ReadOnlySpan<Slice>)[piece.A, piece.B])
        {
            var p = cut.PlanAt(at);
            if (streets.At(p, link => link != own) is { Beyond: < room } other && MathF.Abs(other.Height - cut.Middle.Y) < sameDeck) return true;
            if (island.Junctions.Any(junction => Vector2.DistanceSquared(junction.Node.Position, p) < 8000
                && MathF.Abs(junction.HeightOf(p) - cut.Middle.Y) < sameDeck && Contains(junction.Outline, p))) return true;
        }
        return false;
    }

    // ---- the surface

    static Surface SurfaceOf(RoadClass kind) =>
        kind switch { RoadClass.Track => Surface.Gravel, RoadClass.DragStrip => Surface.Concrete, _ => Surface.Asphalt };

    static float AgeOf(RoadClass kind) => kind switch
    {
        RoadClass.Circuit => 0.30f,
        RoadClass.Motorway or RoadClass.Ramp => 0.45f,
        RoadClass.Boulevard or RoadClass.Main => 0.65f,
        RoadClass.Mountain or RoadClass.Dock => 0.95f,
        _ => 0.8f,
    };

    /// <summary>How much sky reaches the road: daylight fades within some twenty metres of a tunnel's mouth.</summary>
    public static float SkyAt(Ribbon road, float s)
    {
        if (road.SpanAt(s) != Span.Tunnel) return 1;
        float deep = 0;
        while (deep < 60 && road.SpanAt(s - deep) == Span.Tunnel && road.SpanAt(s + deep) == Span.Tunnel) deep += 4;
        return 0.05f + 0.8f * MathF.Exp(-deep / 9);
    }

    // Black marks where people brake: before bends and before junctions, on the lanes that lead there.
    static float SkidMarks(Ribbon road, float s, int way)
    {
        float most = 0;
        for (int ahead = 0; ahead <= 45; ahead += 9) most = MathF.Max(most, road.Bend(s + ahead * way) * 90 - 0.35f);
        var link = road.Link;
        float left = way > 0 ? link.Length - link.CutAtEnd - s : s - link.CutAtStart;
        if ((way > 0 ? link.To : link.From).Arms.Count > 2) most = MathF.Max(most, 0.75f * SmoothStep(32, 6, left));
        return Math.Clamp(most, 0, 1);
    }

    void LayCarriageway(Ribbon road, Piece piece)
    {
        var style = road.Link.Road;
        var surface = SurfaceOf(style.Class);
        int lanes = style.Forward + style.Backward;
        // a circuit, a runway and a ring have one wide lane on the plan, but tyres wear it like several
        int worn = style.Class switch { RoadClass.Circuit => 3, RoadClass.DragStrip => 4, RoadClass.Roundabout => 2, _ => lanes };
        float half = style.HalfWidth, wide = 2 * (half - style.Style.Shoulder) / worn, scale = MathF.Min(1, WidestLane / wide);
        float dust = streets.Walk(road.Link, piece.A.S) > 0 ? 0.25f : 0.9f, age = AgeOf(style.Class);
        float skyA = SkyAt(road, piece.A.S), skyB = SkyAt(road, piece.B.S);
        for (int lane = 0; lane < worn; lane++)
        {
            int way = lane * lanes / worn < style.Backward ? -1 : 1;
            float middle = (lane + 0.5f - worn / 2f) * wide, left = middle - wide / 2, right = middle + wide / 2;
            float skidA = SkidMarks(road, piece.A.S, way), skidB = SkidMarks(road, piece.B.S, way);
            const float dustyEdge = 0.35f;
            if (lane == 0)
            {
                LayStrip(-half, left + dustyEdge, dust, 0);
                left += dustyEdge;
            }
            if (lane == worn - 1)
            {
                LayStrip(right - dustyEdge, half, 0, dust);
                right -= dustyEdge;
            }
            LayStrip(left, right, 0, 0);

            void LayStrip(float from, float to, float dustLeft, float dustRight) =>
                piece.Strip(surface, new(from, 0), new(to, 0), Across(from), Across(to), lane * 17.3f,
                    Tint.Of(skidA, dustLeft, age, skyA), Tint.Of(skidA, dustRight, age, skyA),
                    Tint.Of(skidB, dustLeft, age, skyB), Tint.Of(skidB, dustRight, age, skyB));

            float Across(float x) => surface == Surface.Concrete ? x : way * LaneMiddle + (x - middle) * scale;
        }
    }

    void Paint(Ribbon road, Piece piece)
    {
        var style = road.Link.Road;
        uint worn = Tint.Of(0, 0, AgeOf(style.Class), MathF.Min(SkyAt(road, piece.A.S), SkyAt(road, piece.B.S)));
        void Line(float x, float width) => piece.Strip(Surface.Line, new(x - width / 2, PaintHeight), new(x + width / 2, PaintHeight),
            worn);

        if (streets.Walk(road.Link, piece.A.S) == 0 || style.Class == RoadClass.Boulevard)
            foreach (int side in Piece.Sides) Line(side * (style.HalfWidth - 0.28f), 0.14f);
        if (style.Class is RoadClass.Circuit or RoadClass.Roundabout) return;
        bool dash = (int)MathF.Round(piece.A.S / 4) % 3 == 0;
        int lanes = style.Forward + style.Backward;
        for (int lane = 1; lane < lanes; lane++)
        {
            float x = (lane - lanes / 2f) * style.Style.LaneWidth;
            bool middle = lane == style.Backward;
            if (middle && lanes > 2)
            {
                Line(x - 0.14f, 0.12f);
                Line(x + 0.14f, 0.12f);
            }
            else if (dash || middle && style.Class == RoadClass.Mountain && road.Bend(piece.A.S) > 0.012f) Line(x, 0.13f);
        }
    }

    // ---- what lies beside it

    public static void LayPavement(Piece piece, int side, float half, float walk, bool town)
    {
        // houses begin a metre behind the pavement: in a town the slabs run on to their walls
        float outer = half + walk + (town ? 1.3f : 0);
        piece.Sweep(side, Surface.Kerb, Tint.White, new(half, -0.03f), new(half, Streets.Kerb), new(half + 0.16f, Streets.Kerb));
        piece.Sweep(side, Surface.Pavement, Tint.White, new(half + 0.16f, Streets.Kerb), new(outer, Streets.Kerb));
        piece.Sweep(side, Surface.Kerb, Tint.White, new(outer, Streets.Kerb), new(outer, -0.7f));
    }

    /// <summary>In the docks a road has no edge: concrete begins where the asphalt ends. Where the yards lie lower it ends in a wall.</summary>
    public static void LayApron(Piece piece, int side, float half) => piece.Sweep(side, Surface.Concrete, ApronTint,
        new(half, -0.01f), new(half + 2.5f, -0.02f), new(half + 4, -0.30f), new(half + 4, -4));

    /// <summary>A strip of gravel, then turf that runs down to the land, further where the road leans away from it.</summary>
    public static void LayTurf(Piece piece, int side, float half, uint turf)
    {
        float high = MathF.Max(0, MathF.Max(piece.A.Right.Y, piece.B.Right.Y) * side) * (half + 3.4f);
        piece.Bank(side, Surface.Verge, turf, new(half, -0.01f), 1, new(half + 1, -0.12f), 0.6f);
        piece.Bank(side, Surface.Grass, turf, new(half + 1, -0.12f), 0.6f, new(half + 3.4f, -0.52f - high), 0);
    }

    void LayVerge(Ribbon road, Piece piece, int side, float half, float walk, bool town)
    {
        var style = road.Link.Road;
        float edge = half + walk;
        if (walk == 0)
        {
            var beside = cover.SurfaceAt(piece.A.PlanAt(side * (edge + 3)));
            if (beside is Surface.Concrete or Surface.Pavement) LayApron(piece, side, half);
            else if (beside == Surface.Gravel)
                piece.Sweep(side, Surface.Gravel, Tint.Of(0, 0.6f, 0.8f), new(half, -0.01f), new(half + 3.4f, -0.52f));
            else LayTurf(piece, side, half, GroundCover.Turf(piece.A.PlanAt(side * (edge + 2))));
        }
        if (style.Class == RoadClass.Circuit && road.Bend(piece.A.S) > 0.0035f)
            piece.Sweep(side, Surface.RaceKerb, Tint.Of(0.4f, 0.2f, 0.55f), new(half, 0), new(half + 0.75f, 0.06f), new(half + 1.15f, 0.02f));
        bool mayHaveTwin = style.Class == RoadClass.Motorway && side < 0 && style.Name.EndsWith("eastbound");
        if (mayHaveTwin && streets.At(piece.A.PlanAt(-edge - Median), link => link != road.Link) is { Beyond: > 2 })
        {
            LayRail(piece, side, edge + Median); // between both halves
            return;
        }
        float s = (piece.A.S + piece.B.S) / 2;
        bool leadsToWall = IsNearWall(road, s, walk) && !IsAtOpenCorner(road.Link, piece.A, side);
        if (leadsToWall || style.Class != RoadClass.Circuit && (IsAboveCliff(piece, side, edge) || !town
            && (LeadsToGuardedCorner(road.Link, piece.A, side) || IsAboveDrop(style.Class, piece, side, edge) && !IsAtOpenCorner(road.Link, piece.A, side))))
            LayGuard(style.Class, piece, side, half, walk);
    }

    /// <summary>
    /// Whether the wall of a bridge or tunnel is so near that a guard must lead to it, with its other end turned away from the road. On a pavement only if
    /// the bridge is narrower, and over a shorter distance, because houses stand there.
    /// </summary>
    bool IsNearWall(Ribbon road, float s, float walk)
    {
        for (float away = 4; away <= (walk > 0 ? Flare : 2 * Flare); away += 4)
            if ((FrontOfWall(road, s - away) ?? FrontOfWall(road, s + away)) is { } front && (walk == 0 || front < walk)) return true;
        return false;
    }

    bool IsAboveCliff(Piece piece, int side, float edge) =>
        IsAboveCliff(piece.A.Middle.Y, piece.A.PlanAt(side * edge), piece.A.PlanAt(side * (edge + CliffReach)))
        || IsAboveCliff(piece.B.Middle.Y, piece.B.PlanAt(side * edge), piece.B.PlanAt(side * (edge + CliffReach)));

    bool IsAboveCliff(float height, Vector2 edge, Vector2 beyond)
    {
        for (float t = 0.25f; t <= 1; t += 0.25f)
            if (height - island.Land.At(Vector2.Lerp(edge, beyond, t)) > Cliff) return true;
        return false;
    }

    /// <summary>Whether a car that cuts the corner after a mouth, or comes out of a road opposite or off a bridge, would fall.</summary>
    public bool IsAboveCliff(JunctionArea junction, int corner)
    {
        var kerb = junction.KerbAfter(corner);
        foreach (var end in (ReadOnlySpan<Vector2>)[kerb[0], kerb[^1]])
            if (wallEnds.Exists(wall => Vector2.Distance(V(wall.Kerb.X, wall.Kerb.Z), end) < 0.5f)) return true;
        for (int i = 1; i < kerb.Length; i++)
            if (IsAboveCliff(junction.HeightOf(kerb[i]), kerb[i], kerb[i] + Right(Unit(kerb[i] - kerb[i - 1])) * CliffReach)) return true;
        return false;
    }

    public bool IsAboveDrop(RoadClass kind, Piece piece, int side, float edge)
    {
        float lowest = MathF.Min(island.Land.At(piece.A.PlanAt(side * (edge + 8))), island.Land.At(piece.A.PlanAt(side * (edge + 13)))
            + 1.5f);
        return piece.A.Middle.Y - lowest >= (kind == RoadClass.Mountain ? RailDrop / 2 : RailDrop);
    }

    /// <summary>The place that a guard leads to.</summary>
    /// <param name="Front">metres behind the kerb</param>
    readonly record struct GuardGoal(Vector3 Kerb, Vector3 Aside, float Front);

    readonly record struct Guard(RoadClass Kind, Piece Piece, int Side, float Half, float Walk)
    {
        /// <summary>Metres from the kerb: on the verge, or on the pavement, beside which there may be no ground.</summary>
        public float Away => Walk > 0 ? Walk - 0.2f : 0.9f;
        public float At => Half + Away;
        public GuardGoal GoalAt(Slice cut, float front) => new(cut.At(Side * Half, 0), cut.Right * Side, front);
    }

    public void LayGuard(RoadClass kind, Piece piece, int side, float half, float walk) => guards.Add(new(kind, piece, side, half, walk));

    /// <summary>
    /// Leads each guard to the wall of a bridge or tunnel, so that cars that slide along it do not hit the end of that wall. Where nothing continues it, a
    /// guard turns away from the road, so that cars with two wheels on the verge do not hit its own end.
    /// </summary>
    public void LayGuards()
    {
        const float turned = 2.6f, corner = 16; // metres
        var goals = new List<GuardGoal>();
        foreach (var guard in guards)
            foreach (var cut in (ReadOnlySpan<Slice>)[guard.Piece.A, guard.Piece.B])
            {
                var end = guard.GoalAt(cut, guard.Walk > 0 ? guard.Away : turned);
                int met = goals.FindLastIndex(goal => Vector3.DistanceSquared(goal.Kerb, end.Kerb) < 0.01f);
                if (met < 0) goals.Add(end);
                else goals.RemoveAt(met);
            }
        goals.RemoveAll(goal => wallEnds.Exists(wall => Vector3.Distance(wall.Kerb, goal.Kerb) < Flare)
            || island.Junctions.Exists(junction => junction.Outline.Any(at => Vector2.Distance(at, V(goal.Kerb.X, goal.Kerb.Z)) < corner))); // cars turn there
        goals.AddRange(wallEnds);
        // where a pavement begins, the guards before and behind meet on it
        var joints = guards.SelectMany(static guard => (Slice[])[guard.Piece.A, guard.Piece.B], static (guard, cut) => (guard.GoalAt(cut, 0).Kerb, guard.Away))
            .AggregateBy(static joint => joint.Kerb, 0f, static (widest, joint) => MathF.Max(widest, joint.Away)).ToDictionary();

        foreach (var guard in guards)
        {
            var piece = guard.Piece with { A = Lead(guard, guard.Piece.A), B = Lead(guard, guard.Piece.B) };
            if (guard.Kind == RoadClass.Mountain) LayWall(piece, guard.Side, guard.At + 0.2f);
            else LayRail(piece, guard.Side, guard.At);
        }

        Slice Lead(Guard guard, Slice cut)
        {
            var (kerb, aside, _) = guard.GoalAt(cut, 0);
            float away = joints[kerb], more = away - guard.Away;
            foreach (var goal in goals)
            {
                float near = 1 - Vector3.Distance(goal.Kerb, kerb) / Flare;
                if (near > 0 && Vector3.Dot(goal.Aside, aside) > 0) more += near * near * (goal.Front / cut.Right.Length() - away);
            }
            return cut with { Middle = cut.At(guard.Side * more, 0) };
        }
    }

    /// <summary>
    /// Whether cars that turn in from the next road cut the corner here, and would hit the end of a rail or wall that does not lead round it.
    /// </summary>
    bool IsAtOpenCorner(Link link, Slice cut, int side) => CornerNear(link, cut, side, within: 9) is var (junction, corner)
        && !HardlyTurns(junction.Mouths[corner], junction.Mouths[(corner + 1) % junction.Mouths.Length]) && !IsAboveCliff(junction, corner);

    /// <summary>Whether a guarded corner follows. Its guard begins before the corner, otherwise cars that cut it would fall down behind the guard.</summary>
    bool LeadsToGuardedCorner(Link link, Slice cut, int side) =>
        CornerNear(link, cut, side, within: 20) is var (junction, corner) && IsAboveCliff(junction, corner);

    /// <summary>The corner that a side of a road leads to, if the junction is within so many metres.</summary>
    (JunctionArea Junction, int Corner)? CornerNear(Link link, Slice cut, int side, float within)
    {
        bool atStart = cut.S < link.Length / 2;
        if ((atStart ? cut.S - link.CutAtStart : link.Length - link.CutAtEnd - cut.S) > within) return null;
        var node = atStart ? link.From : link.To;
        if (island.Junctions.Find(junction => junction.Node == node) is not { Mouths: var mouths } junction) return null;
        int here = Array.FindIndex(mouths, mouth => mouth.Link == link && mouth.AtStart == atStart);
        bool isLeft = atStart == side < 0; // seen from the junction
        return (junction, isLeft ? here : (here + mouths.Length - 1) % mouths.Length);
    }

    /// <summary>Whether the corner between two roads is so flat that no car cuts it, and a rail may lead round it.</summary>
    public static bool HardlyTurns(Mouth from, Mouth to) => Vector2.Dot(from.Outward, to.Outward) < -0.7f;

    /// <summary>A W-shaped rail on posts.</summary>
    void LayRail(Piece piece, int side, float at)
    {
        piece.Sweep(side, Surface.Steel, Tint.White, new(at + 0.015f, 0.50f), new(at + 0.015f, 0.79f), new(at, 0.79f),
            new(at - 0.06f, 0.75f),
            new(at - 0.06f, 0.69f), new(at, 0.645f), new(at - 0.06f, 0.60f), new(at - 0.06f, 0.54f), new(at, 0.50f));
        StandPosts(piece, side * (at + 0.07f), -0.6f, 0.72f, 0.045f, Tint.White);
        Stand(new(piece, side, at, -0.3f, 0.85f, Post: null));
    }

    /// <summary>What stops cars along a piece of road.</summary>
    /// <param name="Post">metres from the middle of the road to the stone posts in which it ends; rails need none</param>
    readonly record struct Barrier(Piece Piece, int Side, float At, float Foot, float Top, float? Post);

    void Stand(Barrier barrier)
    {
        var (piece, side, at, foot, top, post) = barrier;
        piece.Stop(side, at, foot, top);
        foreach (var cut in (ReadOnlySpan<Slice>)[piece.A, piece.B])
        {
            var front = cut.At(side * at, 0);
            int met = openEnds.FindLastIndex(end => Vector3.DistanceSquared(end.Cut.At(end.Barrier.Side * end.Barrier.At, 0), front) < 0.01f);
            if (met < 0) openEnds.Add((barrier, cut));
            else
            {
                if (post is { } middle && openEnds[met].Barrier.Top != top) StandStonePost(piece, cut, side * middle, foot);
                openEnds.RemoveAt(met);
            }
        }
    }

    /// <summary>
    /// Closes the ends of barriers that no other one continues, so that nobody looks or drives into them. Where two meet, such an end would catch cars.
    /// </summary>
    public void CloseBarriers()
    {
        foreach (var ((piece, side, at, foot, top, post), cut) in openEnds)
        {
            piece.StopEnd(cut, side, at, foot, top);
            if (post is { } middle) StandStonePost(piece, cut, side * middle, foot);
        }
    }

    static void StandStonePost(Piece piece, Slice cut, float at, float foot)
    {
        const float top = 0.96f, cap = 0.12f; // metres
        piece.Mesh.Beam(cut.At(at, foot), cut.At(at, top), 0.33f, Surface.Stone);
        piece.Chunk.Trim(() => piece.Mesh.Beam(cut.At(at, top), cut.At(at, top + cap), 0.38f, Surface.Kerb));
    }

    /// <summary>Posts at both ends of a piece, so that no rail ends in the air. The next piece does not repeat the one they share.</summary>
    void StandPosts(Piece piece, float at, float low, float high, float thickness, uint tint)
    {
        ref var last = ref lastPosts[at < 0 ? 0 : 1];
        foreach (var cut in (ReadOnlySpan<Slice>)[piece.A, piece.B])
        {
            var foot = cut.At(at, low);
            if (Vector3.DistanceSquared(foot, last) < 0.01f) continue;
            piece.Mesh.Beam(foot, cut.At(at, high), thickness, Surface.Steel, tint);
            last = foot;
        }
    }

    /// <summary>The low wall of a mountain road, with a coping.</summary>
    void LayWall(Piece piece, int side, float at)
    {
        piece.Sweep(side, Surface.Stone, Tint.White, new(at - 0.2f, -0.5f), new(at - 0.2f, 0.62f));
        piece.Sweep(side, Surface.Stone, Tint.Grey(0.9f), new(at + 0.2f, 0.62f), new(at + 0.2f, -2.5f));
        piece.Chunk.Trim(() => piece.Sweep(side, Surface.Kerb, Tint.Grey(0.95f), new(at - 0.25f, 0.62f), new(at - 0.25f, 0.74f),
            new(at + 0.25f, 0.74f), new(at + 0.25f, 0.62f)));
        Stand(new(piece, side, at - 0.2f, -0.5f, 0.75f, Post: at));
    }

    const float BetweenPillars = 28; // metres

    /// <summary>Whether the bridges of such roads are of stone; those of fast roads are of concrete and steel.</summary>
    static bool IsStone(RoadClass kind) => kind is not (RoadClass.Motorway or RoadClass.Ramp or RoadClass.Boulevard or RoadClass.Dock or RoadClass.Circuit);

    /// <summary>A wall with a coping and a post every few metres; below it the bridge grows thicker towards its pillars, like an arch.</summary>
    void LayStoneParapet(Piece piece, int side, float at)
    {
        const float wide = 0.45f, top = 0.66f, postsEvery = BetweenPillars / 3; // metres
        piece.Sweep(side, Surface.Stone, Tint.White, new(at, -0.05f), new(at, top));
        piece.Chunk.Trim(() => piece.Sweep(side, Surface.Kerb, Tint.Grey(0.95f), new(at - 0.05f, top), new(at - 0.05f, top + 0.12f),
            new(at + wide + 0.05f, top + 0.12f), new(at + wide + 0.05f, top)));
        piece.Sweep(side, Surface.Stone, Tint.Grey(0.9f), new(at + wide, top), new(at + wide, -1.1f));
        Stand(new(piece, side, at, -0.1f, top + 0.1f, Post: at + wide / 2));
        if ((int)(piece.A.S / postsEvery) != (int)(piece.B.S / postsEvery)) StandStonePost(piece, piece.B, side * (at + wide / 2), -0.1f);
        Vector3 Arch(Slice cut, float up) => cut.At(side * (at + wide),
            up < 0 ? -1.1f - 1.4f * MathF.Pow(MathF.Abs(2 * (cut.S / BetweenPillars % 1) - 1), 2.5f) : -1.1f);
        var (left, right) = side > 0 ? (piece.A, piece.B) : (piece.B, piece.A);
        piece.Mesh.Quad(Arch(left, -1), Arch(right, -1), Arch(right, 1), Arch(left, 1), Surface.Stone, Tint.Grey(0.85f));
    }

    /// <summary>The side of a bridge: a beam of concrete and three rails.</summary>
    void LayParapet(Piece piece, int side, float at)
    {
        piece.Sweep(side, Surface.Kerb, Tint.Grey(0.92f), new(at, -0.05f), new(at, 0.22f), new(at + 0.55f, 0.22f), new(at + 0.55f, -1.1f));
        foreach (float y in (ReadOnlySpan<float>)[0.55f, 0.85f, 1.15f])
            piece.Sweep(side, Surface.Steel, Tint.Grey(0.8f), new(at + 0.26f, y), new(at + 0.26f, y + 0.06f), new(at + 0.34f, y + 0.06f),
                new(at + 0.34f, y));
        StandPosts(piece, side * (at + 0.30f), 0.2f, 1.2f, 0.04f, Tint.Grey(0.8f));
        Stand(new(piece, side, at, -0.1f, 1.25f, Post: null));
    }

    bool IsOverRoad(Link own, Vector3 head)
    {
        const float room = 1.4f, headroom = 2; // metres beside a lane, and between it and the deck
        var p = new Vector2(head.X, head.Z);
        foreach (var link in island.Roads.Links)
            for (int i = 0; link != own && i + 1 < link.Points.Length; i++)
                if (link.Heights[i] < head.Y - headroom && Vector2.DistanceSquared(link.Points[i], p) < 900
                    && ToSegment(p, link.Points[i], link.Points[i + 1]).Distance < link.Road.HalfWidth + room) return true;
        return island.Junctions.Any(junction => Vector2.DistanceSquared(junction.Node.Position, p) < 8000
            && junction.HeightOf(p) < head.Y - headroom && Contains(junction.Outline, p));
    }

    // The underside, and about every 28 m a pair of pillars down to the ground, never into a road below.
    void LayDeck(Ribbon road, Piece piece, float half)
    {
        bool isStone = IsStone(road.Link.Road.Class);
        piece.Strip(Surface.Kerb, new(half + 0.55f, -1.1f), new(-half - 0.55f, -1.1f), Tint.Grey(0.55f, 0.7f));
        owesPillars |= (int)(piece.A.S / BetweenPillars) != (int)(piece.B.S / BetweenPillars);
        if (!owesPillars || Piece.Sides.Any(side => IsOverRoad(road.Link, piece.A.At(side * half * 0.55f, -1.1f)))) return;
        owesPillars = false;
        foreach (int side in Piece.Sides)
        {
            var head = piece.A.At(side * half * 0.55f, -1.1f);
            float foot = island.Land.At(new(head.X, head.Z));
            if (head.Y - foot < 2.5f) continue;
            var bottom = head with { Y = MathF.Max(foot, -6) - 2 };
            foreach (var detail in (ReadOnlySpan<Detail>)[Detail.Near, Detail.Middle])
                piece.Chunk[detail].Beam(head, bottom, isStone ? 1.1f : 0.7f, isStone ? Surface.Stone : Surface.Kerb, Tint.Grey(0.85f));
            piece.Chunk.Solid.Beam(head, bottom, 0.7f, Surface.Kerb);
        }
        piece.Mesh.Beam(piece.A.At(-half * 0.8f, -1.5f), piece.A.At(half * 0.8f, -1.5f), 0.6f, Surface.Kerb, Tint.Grey(0.8f));
    }
}
