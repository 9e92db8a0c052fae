using System.Numerics;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>A line on a signpost.</summary>
/// <param name="Place">its number in <see cref="Signposts.Names"/></param>
/// <param name="Turn">of the arrow, in eighths of a circle to the right</param>
public readonly record struct Direction(int Place, int Turn, int Kilometres);

/// <summary>Finds the places behind a junction, and the roads that lead to them.</summary>
public sealed class Signposts
{
    public const int Lines = 3;
    const float InSight = 400; // metres from a place within which no more signposts are needed
    const float Detour = 600;  // metres of detour that are better than a turn without a signpost
    const float CityReach = 3; // towns are listed before villages unless they are so many times as far

    static readonly Place[] places = [.. Plan.Places.Where(static place => place.Kind <= PlaceKind.Quarter
        || place.Teleport && place.Kind is not (PlaceKind.Square or PlaceKind.Harbour))];

    static readonly RoadClass[] noEntrance = [RoadClass.Motorway, RoadClass.Ramp, RoadClass.Roundabout, RoadClass.Circuit, RoadClass.DragStrip];

    readonly Dictionary<Node, Way>[] ways;
    readonly Dictionary<(Link, bool ToEnd), List<Line>> boards = [];

    /// <param name="By">the road that leads there</param>
    /// <param name="IsSigned">whether each later turn has a signpost</param>
    /// <param name="Arrives">whether the place lies before the end of that road</param>
    readonly record struct Way(Link By, float Metres, bool IsSigned, bool Arrives = false);

    readonly record struct Line(Link By, Direction Direction, float Rank);

    /// <summary>All names that signposts can show.</summary>
    public static IEnumerable<string> Names => places.Select(static place => place.Name);

    /// <param name="posts">the ends of links that have a signpost</param>
    public Signposts(RoadNetwork roads, IEnumerable<(Link, bool ToEnd)> posts)
    {
        HashSet<(Link, bool ToEnd)> signed = [.. posts];
        ways = [.. places.Select(place => FindWays(roads, signed, place.Position))];
        Write([.. signed.OrderBy(static post => post.Item1.Points[0].X).ThenBy(static post => post.ToEnd)]);
    }

    /// <summary>The way from each junction to a place.</summary>
    static Dictionary<Node, Way> FindWays(RoadNetwork roads, HashSet<(Link, bool ToEnd)> signed, Vector2 place)
    {
        var (_, link, s) = roads.Links.Where(static link => !link.Road.Bridge && !noEntrance.Contains(link.Road.Class)).Select(link =>
        {
            int nearest = Enumerable.Range(0, link.Points.Length).MinBy(i => Vector2.DistanceSquared(link.Points[i], place));
            return (Away: Vector2.Distance(link.Points[nearest], place), link, nearest * link.Spacing);
        }).MinBy(static found => found.Away);

        var found = new Dictionary<Node, Way>();
        var next = new PriorityQueue<(Node Node, Way Way), float>();
        next.Enqueue((link.From, new(link, s, true, Arrives: true)), s);
        if (link.Road.Backward > 0) next.Enqueue((link.To, new(link, link.Length - s, true, Arrives: true)), link.Length - s);
        while (next.TryDequeue(out var at, out float effort))
            if (found.TryAdd(at.Node, at.Way))
                foreach (var (arm, atStart) in at.Node.Arms) // the search begins at the place, so it runs against the traffic
                    if ((atStart ? arm.Road.Backward : arm.Road.Forward) > 0)
                    {
                        bool isClear = at.Way.Metres < InSight || signed.Contains((arm, !atStart)) || IsStraightOn(at.Node, arm, !atStart, at.Way.By);
                        next.Enqueue((atStart ? arm.To : arm.From, new(arm, at.Way.Metres + arm.Length, at.Way.IsSigned && isClear)),
                            effort + arm.Length + (isClear ? 0 : Detour));
                    }
        return found;
    }

    /// <summary>The lines of the signpost for drivers who come to the end or to the start of a link.</summary>
    public Direction[] At(Link from, bool toEnd)
    {
        if (!boards.ContainsKey((from, toEnd))) Write([(from, toEnd)]);
        return [.. boards[(from, toEnd)].OrderBy(static line => (Math.Abs(line.Direction.Turn), line.Direction.Turn, line.Rank))
            .Select(static line => line.Direction)];
    }

    /// <summary>The next signpost on the way to a place; null if the place comes before it.</summary>
    public (Link From, bool ToEnd)? Next(Link from, bool toEnd, int place)
    {
        var node = toEnd ? from.To : from.From;
        while (ways[place][node] is { Arrives: false } way)
        {
            bool isForward = way.By.From == node;
            if (boards.ContainsKey((way.By, isForward))) return (way.By, isForward);
            node = isForward ? way.By.To : way.By.From;
        }
        return null;
    }

    /// <summary>
    /// A signpost shows a place only if the next one on the way shows it too, so that drivers find it at each junction until they are there. So the nearest
    /// places are written first, and each road ahead keeps a line free until it has one.
    /// </summary>
    void Write((Link From, bool ToEnd)[] posts)
    {
        foreach (var post in posts) boards[post] = [];
        var wanted = posts.SelectMany(post => Ahead(post.From, post.ToEnd).Select(line => (Post: post, Line: line))).OrderBy(static one => one.Line.Rank).ToList();
        var roadsAhead = wanted.ToLookup(static one => one.Post, static one => one.Line.By);
        foreach (bool keepsLines in (bool[])[true, false])
            while (wanted.RemoveAll(one => TryWrite(one.Post, one.Line, keepsLines ? roadsAhead[one.Post] : [])) > 0) { }
    }

    bool TryWrite((Link From, bool ToEnd) post, Line line, IEnumerable<Link> roadsAhead)
    {
        var board = boards[post];
        bool IsNamed(Link road) => board.Exists(written => written.By == road);
        int kept = IsNamed(line.By) ? roadsAhead.Distinct().Count(road => !IsNamed(road)) : 0;
        if (board.Count + kept >= Lines) return false;
        int place = line.Direction.Place;
        if (Next(post.From, post.ToEnd, place) is { } next && !boards[next].Exists(written => written.Direction.Place == place)) return false;
        board.Add(line);
        return true;
    }

    /// <summary>All places that are signposted from here.</summary>
    IEnumerable<Line> Ahead(Link from, bool toEnd)
    {
        var node = toEnd ? from.To : from.From;
        var coming = Coming(from, toEnd);
        for (int place = 0; place < places.Length; place++)
        {
            if (!ways[place].TryGetValue(node, out var way) || !way.IsSigned) continue;
            if (way.By == from || IsOtherCarriageway(from, way.By)) continue; // it lies behind
            int turn = TurnTo(node, from, way.By, coming), kilometres = Math.Max(1, (int)MathF.Round(way.Metres / 1000));
            yield return new(way.By, new(place, turn, kilometres), places[place].Kind == PlaceKind.Town ? way.Metres / CityReach : way.Metres);
        }
    }

    static bool IsStraightOn(Node node, Link from, bool toEnd, Link by) =>
        node.Arms.Count < 3 || TurnTo(node, from, by, Coming(from, toEnd)) == 0;

    static Vector2 Coming(Link from, bool toEnd) => toEnd ? from.Points[^1] - from.Points[^4] : from.Points[0] - from.Points[3];

    /// <summary>Whether a link is the other carriageway of the same motorway, at whose end drivers should not turn round.</summary>
    static bool IsOtherCarriageway(Link from, Link by) =>
        from.Road.Class is RoadClass.Motorway && by.Road.Class is RoadClass.Motorway && from.Road != by.Road;

    /// <summary>Roads that leave the current one at a small angle, such as exits, get an arrow to their side.</summary>
    static int TurnTo(Node node, Link from, Link by, Vector2 coming)
    {
        const int near = 6, far = 20; // points: beyond the bend of a ramp, and where an exit has left its motorway
        int turn = Eighths(AngleTo(node, by, coming, near));
        if (turn != 0 || by.Road == from.Road) return turn;
        var on = node.Arms.FirstOrDefault(arm => arm.Link != from && arm.Link.Road == from.Road).Link;
        return on is null || Eighths(AngleTo(node, on, coming, near)) != 0 ? turn
            : MathF.Sign(AngleTo(node, by, coming, far) - AngleTo(node, on, coming, far));
    }

    /// <summary>An angle in eighths of a circle, limited so that the arrow of a hairpin still shows its side.</summary>
    static int Eighths(float angle) => Math.Clamp((int)MathF.Round(angle / (MathF.PI / 4)), -3, 3);

    /// <summary>The angle in radians to the right, measured so many points after the junction.</summary>
    static float AngleTo(Node node, Link link, Vector2 coming, int ahead)
    {
        var points = link.Points;
        int last = Math.Min(ahead, points.Length - 1);
        var leaving = node.Arms.First(arm => arm.Link == link).AtStart ? points[last] - points[0] : points[^(last + 1)] - points[^1];
        return MathF.Atan2(-Cross(coming, leaving), Vector2.Dot(coming, leaving));
    }
}
