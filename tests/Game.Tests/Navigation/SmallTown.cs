/*
 * Builds the little road network on which the navigation tests run. Add turns a path into samples
 * and one edge, and Node joins edges whose ends have equal coordinates. Build adds the edges in
 * the order of Way, since an edge's index is its id, and then writes the junction, the lane links
 * and the car park by hand. The result is built once and shared by the tests, so they must not
 * change it.
 */
using Kestrava.Game.Navigation;
using static Kestrava.Game.Navigation.NavEdgeFlags;

namespace Kestrava.Game.Tests.Navigation;

/// <summary>The edges of the town, by their ids.</summary>
public enum Way { South, Entry, RightLane, LeftLane, LeftTurn, NorthExit, North, WestExit, West, Detour, Bridge, Ring }

/// <summary>
/// A road of two lanes leads north to a junction, and on north or left into a narrow road. That one comes round to the northern road by a detour. A ring
/// leads from the north end back to the south. A bridge crosses the northern road, and a car park lies beside the southern one.
/// </summary>
static class SmallTown
{
    /// <summary>
    /// These lists must stay above Network: static fields are initialised in the order of the text,
    /// and Build fills the lists.
    /// </summary>
    static readonly List<Vector3> Nodes = [];
    static readonly List<NavEdge> Edges = [];
    static readonly List<NavSample> Samples = [];

    public static readonly NavNetwork Network = Build();

    static NavNetwork Build()
    {
        // The order must match Way. The edges of one road share a band, such as the southern road
        // and its entry with 1, and by that the search for an endpoint treats them as one road.
        Add(Road, lanes: 2, speed: 20, band: 1, new(0, 0, 0), new(0, 0, 100));
        Add(Entry | Intersection, lanes: 2, speed: 20, band: 1, new(0, 0, 100), new(0, 0, 110));
        Add(Internal | Intersection, lanes: 1, speed: 10, band: 0, new(0, 0, 110), new(0, 0, 130));
        // This edge has the same path as the one before. They differ in the connectors below,
        // which bind one to the right lane (bit 0) and the other to the left lane (bit 1).
        Add(Internal | Intersection, lanes: 1, speed: 10, band: 0, new(0, 0, 110), new(0, 0, 130));
        Add(Internal | Intersection, lanes: 1, speed: 5, band: 0, new(0, 0, 110), new(0, 0, 120), new(-10, 0, 120));
        Add(Exit | Intersection, lanes: 2, speed: 20, band: 2, new(0, 0, 130), new(0, 0, 140));
        Add(Road, lanes: 2, speed: 20, band: 2, new(0, 0, 140), new(0, 0, 240));
        Add(Exit | Intersection, lanes: 1, speed: 10, band: 3, new(-10, 0, 120), new(-20, 0, 120));
        Add(Road, lanes: 1, speed: 10, band: 3, new(-20, 0, 120), new(-120, 0, 120));
        Add(Road, lanes: 1, speed: 10, band: 4, new(-120, 0, 120), new(-120, 0, 140), new(0, 0, 140));
        Add(Road, lanes: 1, speed: 10, band: 5, new(-50, 8, 200), new(50, 8, 200));
        // The ring is 100 + 240 + 100 = 440 metres long, which takes 22 seconds at 20 metres a
        // second.
        Add(Road, lanes: 1, speed: 20, band: 6, new(0, 0, 240), new(100, 0, 240), new(100, 0, 0), new(0, 0, 0));
        // The turn costs 20 / 5 = 4 seconds of driving and these 2, so 6 in all.
        Edges[(int)Way.LeftTurn] = Edges[(int)Way.LeftTurn] with { fixedPenaltySeconds = 2 };

        // Lane 0 is the right one. The detour joins the northern road in lane 1, and the ring ends
        // in lane 0 of the southern road. The western road has no entry here and is joined to the
        // detour by their common node. Connectors name three edges in a row of the list below
        // them, with masks for the lanes in and out. The car park's one portal serves as both
        // entrance and exit.
        var network = new NavNetwork
        {
            edges = [.. Edges],
            samples = [.. Samples],
            laneSuccessors =
            [
                new((int)Way.Detour, 0, (int)Way.North, 1), new((int)Way.North, 0, (int)Way.Ring, 0), new((int)Way.North, 1, (int)Way.Ring, 0),
                new((int)Way.Ring, 0, (int)Way.South, 0),
            ],
            intersections = [new(0, 1)],
            intersectionIngresses = [new(0, 2, 0, 2, 0)],
            intersectionManeuvers = [new(0, 2, 1, 10, new(-4, 4), new(1, 0)), new(2, 1, 2, 10, new(-4, 0), new(1, 0))],
            intersectionConnectors = [new(0, 3, 0b01, 0b01, 2, 0), new(3, 3, 0b10, 0b10, 2, 0), new(6, 3, 0b10, 0b1, 1, 1)],
            intersectionConnectorEdges =
            [
                (int)Way.Entry, (int)Way.RightLane, (int)Way.NorthExit, (int)Way.Entry, (int)Way.LeftLane, (int)Way.NorthExit,
                (int)Way.Entry, (int)Way.LeftTurn, (int)Way.WestExit,
            ],
            destinationAreas = [new(new(new(27.5f, 0, 40), new(32.5f, 3, 20)), 0, 0, 3, 0, 1, 0, 1)],
            destinationAreaVertices = [new(-5, 20), new(60, 20), new(60, 60)],
            destinationAreaPortals = [new(new((int)Way.South, 40, 0, 0), new(10, 0, 40))],
            fallbackSampleIndex = 0,
        };
        // This comes last because it needs the finished edges and samples, and the nodes whose
        // positions in the list are the ids in the edges.
        Baker.World.Driving.NavIndex.Add(network, Nodes);
        return network;
    }

    static void Add(NavEdgeFlags flags, int lanes, float speed, int band, params Vector3[] path)
    {
        // One lane gives -2 to 2 and two lanes give -4 to 4, so a lane is 4 metres wide.
        var corridor = new Vector2(-2, 2) * lanes;
        int first = Samples.Count;
        float s = 0;
        for (int i = 0; i < path.Length; i++)
        {
            if (i > 0) s += Vector3.Distance(path[i - 1], path[i]);
            Samples.Add(new(path[i], s, 0, corridor));
        }
        // The length s is the distance at the last sample. Edges with the intersection flag belong
        // to junction 0, the only one, and others get -1.
        Edges.Add(new(Node(path[0]), Node(path[^1]), first, path.Length, corridor, s, lanes, speed, 0, flags, (flags & Intersection) != 0 ? 0 : -1, band));
    }

    static int Node(Vector3 position)
    {
        // Nodes are matched by exact equality. Two edges connect only if their common end is
        // written with the same numbers; the ends of the bridge, at height 8, equal no other node.
        if (!Nodes.Contains(position)) Nodes.Add(position);
        return Nodes.IndexOf(position);
    }
}
