using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>
/// Gives every road its height: near the ground, never steeper than its class allows, without sudden crests,
/// equal where roads meet, and with room to drive through where one passes above another.
/// </summary>
public sealed class Profile
{
    const int Rounds = 1200;
    const float Headroom = 6.6f;      // metres from road to road at a crossing on two levels
    const float LowestRoad = 2.6f;    // metres above the sea
    const float ShipRoom = 21;        // metres from the sea to the middle of the harbour bridge

    readonly RoadNetwork network;
    readonly HeightField land;
    readonly List<float> heights = [], ground = [], pull = [], floor = [];
    readonly Dictionary<Link, int> first = []; // where each link's inner points begin
    readonly List<(int A, int B, int C)> bends = [];
    readonly List<(int A, int B, float Rise)> climbs = [];
    readonly List<(int Over, int Under, float Gap)> crossings = [];

    public static void Solve(RoadNetwork network, HeightField land) => new Profile(network, land).Run();

    Profile(RoadNetwork network, HeightField land)
    {
        this.network = network;
        this.land = land;
    }

    void Run()
    {
        foreach (var node in network.Nodes)
            Add(node.Position, node.Arms.Count == 0 ? 60 : node.Arms.Max(a => a.Link.Road.Style.Ease), bridge: false, tunnel: false);
        foreach (var link in network.Links)
        {
            first[link] = heights.Count;
            var (from, to) = (Math.Max(land.At(link.From.Position), LowestRoad), Math.Max(land.At(link.To.Position), LowestRoad));
            for (int i = 1; i < link.Points.Length - 1; i++)
            {
                Add(link.Points[i], link.Road.Style.Ease, link.Road.Bridge, link.Road.Tunnel);
                if (link.Road.Bridge || link.Road.Tunnel) heights[^1] = Mix(from, to, i / (link.Points.Length - 1f));
            }
        }
        foreach (var link in network.Links) Connect(link);
        foreach (var node in network.Nodes.Where(n => n.IsJunction)) Tie(node);
        FindCrossings();
        LimitClimbs();
        for (int round = 0; round < Rounds; round++)
        {
            Relax(round);
            if (round % 300 == 299) LimitClimbs();
        }
        for (int round = 0; round < 40; round++) Relax(Rounds);
        Store();
    }

    // The highest and the lowest road that climb nowhere too steeply; the mean of the two does not either.
    void LimitClimbs()
    {
        float[] above = [.. heights], below = [.. heights];
        for (int sweep = 0; sweep < 24; sweep++)
            for (int k = 0; k < climbs.Count; k++)
            {
                var (a, b, rise) = climbs[sweep % 2 == 0 ? k : climbs.Count - 1 - k];
                above[b] = Math.Min(above[b], above[a] + rise);
                above[a] = Math.Min(above[a], above[b] + rise);
                below[b] = Math.Max(below[b], below[a] - rise);
                below[a] = Math.Max(below[a], below[b] - rise);
            }
        for (int i = 0; i < heights.Count; i++) heights[i] = (above[i] + below[i]) / 2;
    }

    int Index(Link link, int point) =>
        point == 0 ? link.From.Id : point == link.Points.Length - 1 ? link.To.Id : first[link] + point - 1;

    void Add(Vector2 p, float ease, bool bridge, bool tunnel)
    {
        float height = land.At(p);
        heights.Add(Math.Max(height, LowestRoad));
        ground.Add(Math.Max(height, LowestRoad));
        pull.Add(bridge || tunnel ? 0 : Math.Min(0.06f, 30 / (ease * ease)));
        floor.Add(bridge ? Math.Max(LowestRoad, ShipRoom - Math.Max(0, Vector2.Distance(p, Plan.Fairway) - 130) * 0.045f) : LowestRoad);
    }

    void Connect(Link link)
    {
        for (int i = 0; i + 1 < link.Points.Length; i++)
        {
            bool nearJunction = link.From.IsJunction && i < 8 || link.To.IsJunction && i > link.Points.Length - 10;
            climbs.Add((Index(link, i), Index(link, i + 1), link.Road.Style.Grade * link.Spacing * (nearJunction ? 0.4f : 1)));
        }
        for (int i = 1; i + 1 < link.Points.Length; i++)
            bends.Add((Index(link, i - 1), Index(link, i), Index(link, i + 1)));
        // The same road goes on behind the junction without a kink.
        foreach (var (next, atStart) in link.To.Arms)
            if (next != link && next.Road.Name == link.Road.Name && next.Points.Length > 2 && link.Points.Length > 2)
                bends.Add((Index(link, link.Points.Length - 2), link.To.Id, Index(next, atStart ? 1 : next.Points.Length - 2)));
    }

    // Roads that part slowly, like a motorway and its ramp, are one surface until their edges have parted.
    void Tie(Node node)
    {
        foreach (var (a, fromA) in node.Arms)
            foreach (var (b, fromB) in node.Arms.Where(arm => arm != (a, fromA)))
                for (int k = 1; k < Math.Min(a.Points.Length, b.Points.Length) - 1; k++)
                {
                    int i = fromA ? k : a.Points.Length - 1 - k, j = fromB ? k : b.Points.Length - 1 - k;
                    float apart = Vector2.Distance(a.Points[i], b.Points[j]);
                    if (apart > a.Road.HalfWidth + b.Road.HalfWidth + 4) break;
                    climbs.Add((Index(a, i), Index(b, j), 0.02f * apart));
                }
    }

    // Roads that cross without a junction: bridges go above everything, and other roads above the motorway and its ramps.
    void FindCrossings()
    {
        var low = network.Links.Where(l => l.Road.PassesOverOrUnder && !l.Road.Bridge).ToList();
        var bridges = network.Links.Where(l => l.Road.Bridge).ToList();
        foreach (var link in network.Links)
        {
            if (!link.Road.PassesOverOrUnder) foreach (var under in low) Cross(link, under);
            if (!link.Road.Bridge) foreach (var over in bridges) Cross(over, link);
        }
    }

    void Cross(Link over, Link under)
    {
        for (int i = 0; i + 1 < over.Points.Length; i++)
            for (int k = 0; k + 1 < under.Points.Length; k++)
            {
                if (Vector2.DistanceSquared(over.Points[i], under.Points[k]) > 100) continue;
                if (Crossing(over.Points[i], over.Points[i + 1], under.Points[k], under.Points[k + 1]) == null) continue;
                if (over.From == under.From || over.From == under.To || over.To == under.From || over.To == under.To) continue;
                for (int near = -6; near <= 6; near++) // the whole width of the lower road, rounded like a hump
                    crossings.Add((Index(over, Math.Clamp(i + near, 0, over.Points.Length - 1)),
                        Index(under, Math.Clamp(k + 2 * near, 0, under.Points.Length - 1)), Headroom - 0.045f * near * near));
            }
    }

    void Relax(int round)
    {
        // At first the ground pulls the road towards it, later only the rules of the road count.
        float strength = Math.Max(0, 1 - 1.4f * round / Rounds);
        for (int i = 0; i < heights.Count; i++)
        {
            heights[i] += Math.Clamp((ground[i] - heights[i]) * pull[i], -0.12f, 0.12f) * strength;
            if (heights[i] < floor[i]) heights[i] = floor[i];
        }
        if (round % 2 == 0) for (int i = 0; i < bends.Count; i++) Straighten(bends[i]);
        else for (int i = bends.Count - 1; i >= 0; i--) Straighten(bends[i]);
        if (round % 2 == 0) for (int i = 0; i < climbs.Count; i++) Flatten(climbs[i]);
        else for (int i = climbs.Count - 1; i >= 0; i--) Flatten(climbs[i]);
        foreach (var (over, under, gap) in crossings)
        {
            float missing = gap - (heights[over] - heights[under]);
            if (missing <= 0) continue;
            heights[over] += missing * 0.6f;
            heights[under] -= missing * 0.4f;
        }
    }

    void Straighten((int A, int B, int C) bend)
    {
        float bulge = (heights[bend.A] + heights[bend.C]) / 2 - heights[bend.B];
        heights[bend.B] += bulge * 0.5f;
        heights[bend.A] -= bulge * 0.25f;
        heights[bend.C] -= bulge * 0.25f;
    }

    void Flatten((int A, int B, float Rise) climb)
    {
        float rise = heights[climb.B] - heights[climb.A];
        float excess = MathF.Abs(rise) - climb.Rise;
        if (excess <= 0) return;
        heights[climb.A] += MathF.Sign(rise) * excess / 2;
        heights[climb.B] -= MathF.Sign(rise) * excess / 2;
    }

    void Store()
    {
        foreach (var node in network.Nodes) node.Height = heights[node.Id];
        foreach (var link in network.Links)
            for (int i = 0; i < link.Points.Length; i++) link.Heights[i] = heights[Index(link, i)];
    }
}
