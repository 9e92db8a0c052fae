using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>Where a point lies on the nearest road.</summary>
/// <param name="Side">metres to the right of the middle, in the link's own direction</param>
/// <param name="Height">of the road's surface, extended sideways to the point</param>
/// <param name="Walk">metres of pavement on either side</param>
public readonly record struct OnRoad(Link Link, float S, float Side, Vector2 Along, float Height, Span Span, float Walk)
{
    /// <summary>Metres beyond the pavement; negative on road or pavement.</summary>
    public float Beyond => MathF.Abs(Side) - Link.Road.HalfWidth - Walk;
    public bool OnAsphalt => MathF.Abs(Side) < Link.Road.HalfWidth;
}

/// <summary>Finds quickly which road lies at a point, and how high the surface is there: asphalt, pavement or land.</summary>
public sealed class Streets
{
    public const float Kerb = 0.13f;
    const float Cell = 16, Reach = 30;
    const float VillageWalk = 2.6f; // metres of pavement beside a country road where it passes between houses
    const float DriveWalk = 12;     // metres of pavement on either side of a drive's middle

    readonly Dictionary<(int, int), List<(Link Link, int Point)>> cells = [];
    readonly Dictionary<Link, float[]> walks = [];
    readonly Island island;

    public Streets(Island island)
    {
        this.island = island;
        foreach (var link in island.Roads.Links)
        {
            walks[link] = [.. link.Points.Select((p, i) => WalkAt(link, i, p))];
            for (int i = 0; i + 1 < link.Points.Length; i++) Enter(link, i);
        }
        foreach (var lot in island.Ground.Lots) PaveBeside(lot);
        foreach (float[] walk in walks.Values)
            for (int i = 1; i + 1 < walk.Length; i++) // closes gaps of a few metres
                if (walk[i] == 0) walk[i] = MathF.Min(walk[i - 1], walk[i + 1]);
    }

    /// <summary>Extends pavements past the drive of a car park, so that none ends in it or a few metres before it.</summary>
    void PaveBeside(Lot lot)
    {
        int from = PointAt(lot.Link, lot.S - DriveWalk), to = PointAt(lot.Link, lot.S + DriveWalk);
        float[] beside = walks[lot.Link][from..(to + 1)];
        walks[lot.Link].AsSpan(from, beside.Length).Fill(beside.Max());
    }

    // Streets have the pavement of their class; a country road gets one where houses stand along it.
    float WalkAt(Link link, int i, Vector2 p)
    {
        if (link.Road.Style.Pavement > 0) return link.Road.Style.Pavement;
        bool village = link.Road.Class is RoadClass.Main or RoadClass.Country && !link.Road.Bridge && link.Spans[i] == Span.Ground;
        return village && island.Use.BuiltUp(p) > 0.42f && !island.Use.IsIndustry(p) ? VillageWalk : 0;
    }

    void Enter(Link link, int i)
    {
        var middle = (link.Points[i] + link.Points[i + 1]) / 2;
        for (int x = (int)((middle.X - Reach) / Cell); x <= (middle.X + Reach) / Cell; x++)
            for (int z = (int)((middle.Y - Reach) / Cell); z <= (middle.Y + Reach) / Cell; z++)
            {
                if (!cells.TryGetValue((x, z), out var here)) cells[(x, z)] = here = [];
                here.Add((link, i));
            }
    }

    /// <summary>Metres of pavement on either side.</summary>
    public float Walk(Link link, float s) => walks[link][PointAt(link, s)];

    static int PointAt(Link link, float s) => Math.Clamp((int)MathF.Round(s / link.Spacing), 0, link.Points.Length - 1);

    /// <summary>The road whose pavement ends nearest to a point, within some 25 m.</summary>
    public OnRoad? At(Vector2 p, Func<Link, bool>? which = null)
    {
        if (!cells.TryGetValue(((int)(p.X / Cell), (int)(p.Y / Cell)), out var here)) return null;
        OnRoad? best = null;
        float least = float.MaxValue;
        foreach (var (link, i) in here)
        {
            if (which is not null && !which(link)) continue;
            var (distance, t) = ToSegment(p, link.Points[i], link.Points[i + 1]);
            float beyond = distance - link.Road.HalfWidth - walks[link][i];
            if (beyond >= least) continue;
            least = beyond;
            var along = Unit(link.Points[i + 1] - link.Points[i]);
            float side = Vector2.Dot(p - link.Points[i], Right(along)) < 0 ? -distance : distance, s = (i + t) * link.Spacing;
            float edge = link.Road.HalfWidth + walks[link][i];
            best = new(link, s, side, along, link.HeightAt(s) + link.LeanAt(s) * Math.Clamp(side, -edge, edge), link.Spans[i],
                walks[link][i]);
        }
        return best;
    }

    /// <summary>The height of the surface at a point: road, pavement or land.</summary>
    public float Top(Vector2 p)
    {
        if (At(p) is not { Span: not Span.Tunnel } road || road.Beyond > 1.2f) return island.Land.At(p);
        return road.OnAsphalt || road.Walk == 0 ? road.Height : road.Height + Kerb;
    }
}
