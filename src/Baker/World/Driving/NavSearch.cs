using System.Numerics;
using Kestrava.Baker.World.Planning;
using Kestrava.Game.Navigation;

namespace Kestrava.Baker.World.Driving;

/// <summary>Finds the quickest routes on the network with the game's own search. U-turns are excluded: no course leads up a road and back down.</summary>
public sealed class NavSearch
{
    const int Turns = 1; // generation number with which the search excludes U-turns

    readonly NavNetwork net;
    readonly RouteSearchScratch scratch = new();

    public NavSearch(NavNetwork net)
    {
        this.net = net;
        scratch.EnsureCapacity(net.nodes.Length, net.edges.Length);
        for (int edge = 0; edge < net.edges.Length; edge++)
            if ((net.edges[edge].flags & (NavEdgeFlags.UTurn | NavEdgeFlags.DeadEndTurn)) == NavEdgeFlags.UTurn) scratch.excludedEdgeGenerations[edge] = Turns;
    }

    /// <summary>The edges from start to end with both included, and the seconds it takes; null when there is no way.</summary>
    public (List<int> Edges, float Seconds)? Find(int startEdge, int endEdge)
    {
        var end = new EdgeLocation(endEdge, net.edges[endEdge].length, 0, 0);
        if (!NavQuery.TryFindGraphRoute(net, new(startEdge, 0, 0, 0), end, scratch, float.PositiveInfinity, Turns, out float seconds,
            out int count)) return null;
        return ([startEdge, .. scratch.reversePathEdges.Take(count).Reverse(), endEdge], seconds);
    }

    /// <summary>The road edges that pass a place, in plan metres: the nearest, and the other direction of the same road.</summary>
    public int[] Passing(Vector2 place)
    {
        place += Plan.Origin;
        var near = new Dictionary<int, (float Distance, Vector2 Direction)>();
        for (int e = 0; e < net.edges.Length; e++)
        {
            if (!net.edges[e].flags.HasFlag(NavEdgeFlags.Road)) continue;
            for (int i = 0; i + 1 < net.edges[e].sampleCount; i++)
            {
                var a = net.samples[net.edges[e].firstSample + i].worldPosition;
                var b = net.samples[net.edges[e].firstSample + i + 1].worldPosition;
                var (distance, _) = Geometry.ToSegment(place, new(a.X, a.Z), new(b.X, b.Z));
                if (!near.TryGetValue(e, out var known) || distance < known.Distance)
                    near[e] = (distance, Geometry.Unit(new(b.X - a.X, b.Z - a.Z)));
            }
        }
        var best = near.MinBy(n => n.Value.Distance);
        return [best.Key, .. near.Where(n => n.Value.Distance < best.Value.Distance + 9
            && Vector2.Dot(n.Value.Direction, best.Value.Direction) < -0.9f)
            .OrderBy(n => n.Value.Distance).Take(1).Select(n => n.Key)];
    }

    /// <summary>The quickest route past all places in order; a last place equal to the first closes the loop.</summary>
    public List<int> Tour(Vector2[] stops)
    {
        (List<int> Edges, float Seconds)? best = null;
        foreach (int first in Passing(stops[0]))
        {
            var ways = new Dictionary<int, (List<int> Edges, float Seconds)> { [first] = ([first], 0) };
            for (int i = 1; i < stops.Length; i++)
            {
                var next = new Dictionary<int, (List<int>, float)>();
                bool closing = i == stops.Length - 1 && stops[i] == stops[0];
                foreach (int goal in closing ? [first] : Passing(stops[i]))
                    foreach (var (from, way) in ways)
                        if ((from == goal && !closing ? ([goal], 0) : Find(from, goal)) is var (part, seconds)
                            && (!next.TryGetValue(goal, out var known) || way.Seconds + seconds < known.Item2))
                            next[goal] = ([.. way.Edges, .. part.Skip(1)], way.Seconds + seconds);
                ways = next;
            }
            foreach (var way in ways.Values)
                if (best == null || way.Seconds < best.Value.Seconds) best = way;
        }
        return best?.Edges ?? throw new InvalidOperationException($"No tour from {stops[0]}");
    }

    public Vector3[] Line(IEnumerable<int> path) =>
        [.. path.SelectMany(e => net.samples.Skip(net.edges[e].firstSample).Take(net.edges[e].sampleCount)).Select(s => s.worldPosition)];
}
