using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>Cuttings, embankments, bridges and tunnels: the land makes room for the roads.</summary>
public static class Earthworks
{
    public const float Verge = 4.2f;          // metres of level ground beside the road; more than a cell of the height field
    const float Sink = 0.36f;          // metres that the land keeps below the asphalt
    const float Reach = 64;            // metres that a slope may run out
    const float BridgeAbove = 10;     // metres over the ground from which a bridge is cheaper than a bank
    const float TunnelBelow = 24;      // metres under the ground from which a tunnel is cheaper than a cutting
    const float TunnelMouth = 9;
    const int ShortestTunnel = 15;     // points; less stays a cutting
    const float LotEdge = 1.5f;        // metres around a car park that lie no higher than it; the road's own ground begins beyond
    const float Approach = 45;         // metres from a junction to a tunnel: nearer, its roads and car parks have taken the hill away

    public static void ChooseSpans(RoadNetwork network, HeightField land)
    {
        foreach (var link in network.Links)
        {
            float bridgeAbove = link.Road.Class == RoadClass.Mountain ? 2 * BridgeAbove : BridgeAbove; // retaining walls carry mountain roads
            for (int i = 0; i < link.Points.Length; i++)
            {
                float ground = land.At(link.Points[i]);
                float above = link.Heights[i] - ground;
                // Near a junction the bank of the other road carries this one too.
                bool onBank = link.From.IsJunction && i < 13 || link.To.IsJunction && i > link.Points.Length - 14;
                link.Spans[i] = ground < 0.3f && above > 2 || above > bridgeAbove && !onBank ? Span.Bridge
                    : above < -TunnelBelow ? Span.Tunnel : Span.Ground;
            }
            Widen(link, Span.Tunnel, i => link.Heights[i] < land.At(link.Points[i]) - TunnelMouth);
            for (int i = 0; i < link.Spans.Length; i++)
            {
                int end = i;
                while (end < link.Spans.Length && link.Spans[end] == Span.Tunnel) end++;
                if (end > i && end - i < ShortestTunnel) Array.Fill(link.Spans, Span.Ground, i, end - i);
                i = end;
            }
            Widen(link, Span.Bridge, i => link.Heights[i] > land.At(link.Points[i]) + bridgeAbove * 0.6f);
        }
        foreach (var over in network.Links)
            if (!over.Road.PassesOverOrUnder || over.Road.Bridge)
                foreach (var under in network.Links)
                    if (under != over && (over.Road.Bridge ? !under.Road.Bridge : under.Road.PassesOverOrUnder && !under.Road.Bridge))
                        Lift(over, under);
        foreach (var node in network.Nodes)
            if (node.IsJunction) OpenMouth(node);
    }

    /// <summary>Ends a tunnel before its junction with roads in the open, otherwise its walls would stand across them.</summary>
    static void OpenMouth(Node node)
    {
        var tunnels = node.Arms.Where(arm => arm.Link.Spans[arm.AtStart ? 0 : ^1] == Span.Tunnel).ToArray();
        if (tunnels is not [var (link, atStart)]) return;
        int open = Math.Min(link.Spans.Length, (int)MathF.Ceiling(((atStart ? link.CutAtStart : link.CutAtEnd) + Approach) / link.Spacing));
        Array.Fill(link.Spans, Span.Ground, atStart ? 0 : link.Spans.Length - open, open);
    }

    static void Widen(Link link, Span span, Func<int, bool> holds)
    {
        for (int i = 1; i < link.Points.Length; i++)
            if (link.Spans[i - 1] == span && link.Spans[i] == Span.Ground && holds(i)) link.Spans[i] = span;
        for (int i = link.Points.Length - 2; i >= 0; i--)
            if (link.Spans[i + 1] == span && link.Spans[i] == Span.Ground && holds(i)) link.Spans[i] = span;
    }

    // Where a road passes above another it stands on a bridge as wide as the lower road and its verges.
    static void Lift(Link over, Link under)
    {
        float clear = under.Road.HalfWidth + 6;
        for (int i = 0; i < over.Points.Length; i++)
            for (int k = 0; k < under.Points.Length; k++)
                if (Vector2.DistanceSquared(over.Points[i], under.Points[k]) < clear * clear && over.Heights[i] - under.Heights[k] > 4.5f)
                {
                    over.Spans[i] = Span.Bridge;
                    break;
                }
    }

    /// <summary>Levels car parks and their yards to the height of their road.</summary>
    public static void LevelLots(IEnumerable<Lot> lots, HeightField land, bool[] underRoad)
    {
        foreach (var (lot, corners) in lots.SelectMany(lot => lot.Grounds.Select(corners => (lot, corners))))
            foreach (var (column, row) in land.Around(corners, 8))
            {
                float outside = -SignedDistance(corners, land.Position(column, row)), away = Math.Max(0, outside - 3);
                ref float height = ref land[column, row];
                if (away < 24 && height > 0 && !underRoad[row * land.Columns + column])
                    height = Math.Clamp(height, lot.Height - away * 1.6f, lot.Height + away * 1.6f);
                else if (outside < LotEdge) height = Math.Min(height, lot.Height); // beside a road that climbs
            }
    }

    /// <summary>
    /// A house on a slope has ground of its own: the hill begins behind its walls, not in its windows. Halls and stacks of containers stand on
    /// terraces.
    /// </summary>
    public static void LevelPlots(GroundPlan plan, HeightField land, bool[] underRoad)
    {
        const float steep = 1.1f, lotEdge = 6; // metres around a car park that stay as they are
        foreach (var house in plan.Buildings.Where(house => house.Kind is not (Quarter.Centre or Quarter.Resort))) // those stand along pavements
        {
            var corners = house.Corners;
            var lots = plan.Lots.Where(lot => Vector2.DistanceSquared(lot.Centre, house.Centre) < 200 * 200).SelectMany(lot => lot.Grounds).ToArray();
            float ground = land.At(house.Centre);
            foreach (var (column, row) in land.Around(corners, 5))
            {
                var p = land.Position(column, row);
                ref float height = ref land[column, row];
                if (height <= 0 || underRoad[row * land.Columns + column] || lots.Any(lot => SignedDistance(lot, p) > -lotEdge)) continue;
                float rise = steep * Math.Max(0, -SignedDistance(corners, p) - land.Cell);
                height = Math.Min(height, ground + rise);
                if (house.Kind == Quarter.Industry) height = Math.Max(height, ground - rise);
            }
        }
    }

    /// <summary>Lowers the land under wide junctions, which reach beyond the ground that their roads have levelled.</summary>
    public static void Uncover(IEnumerable<JunctionArea> junctions, HeightField land)
    {
        foreach (var junction in junctions)
            foreach (var (column, row) in land.Around(junction.Outline, 1))
            {
                var p = land.Position(column, row);
                if (SignedDistance(junction.Outline, p) > -land.Cell)
                    land[column, row] = Math.Min(land[column, row], junction.HeightOf(p) - Sink);
            }
    }

    /// <returns>the points of the height field that lie under a road</returns>
    public static bool[] Shape(RoadNetwork network, HeightField land)
    {
        float[] lowest = new float[land.Heights.Length];  // banks hold the land up to here
        float[] highest = new float[land.Heights.Length]; // cuttings take it down to here
        float[] nearest = new float[land.Heights.Length];
        float[] level = new float[land.Heights.Length];
        var between = new (float Sum, float Weight)[land.Heights.Length]; // heights of the roads around, the nearest counting most
        bool[] used = new bool[land.Heights.Length];     // under a road or bridge
        float[] deck = new float[land.Heights.Length];    // the land stays below bridges
        Array.Fill(deck, float.MaxValue);
        Array.Fill(lowest, float.MinValue);
        Array.Fill(highest, float.MaxValue);
        Array.Fill(nearest, float.MaxValue);

        // Bands of rows are independent, so the result does not depend on the number of cores.
        const int band = 32;
        Parallel.For(0, land.Rows / band + 1, part =>
        {
            foreach (var link in network.Links)
            {
                float steep = link.Road.Class is RoadClass.Mountain ? 1.1f : 0.62f;
                float half = link.Road.HalfWidth + link.Road.Style.Pavement + Verge;
                for (int i = 0; i + 1 < link.Points.Length; i++)
                {
                    if (link.Spans[i] == Span.Tunnel || link.Spans[i + 1] == Span.Tunnel) continue;
                    bool bridge = link.Spans[i] == Span.Bridge || link.Spans[i + 1] == Span.Bridge;
                    Vector2 a = link.Points[i], b = link.Points[i + 1];
                    int firstRow = Math.Max(part * band, (int)((MathF.Min(a.Y, b.Y) - Reach) / land.Cell));
                    int lastRow = Math.Min(Math.Min(part * band + band, land.Rows) - 1, (int)((MathF.Max(a.Y, b.Y) + Reach) / land.Cell));
                    if (firstRow > lastRow) continue;
                    int firstColumn = Math.Max(0, (int)((MathF.Min(a.X, b.X) - Reach) / land.Cell));
                    int lastColumn = Math.Min(land.Columns - 1, (int)((MathF.Max(a.X, b.X) + Reach) / land.Cell));
                    for (int row = firstRow; row <= lastRow; row++)
                        for (int column = firstColumn; column <= lastColumn; column++)
                        {
                            var (distance, t) = ToSegment(land.Position(column, row), a, b);
                            if (distance > Reach) continue;
                            float height = Mix(link.Heights[i], link.Heights[i + 1], t);
                            float away = Math.Max(0, distance - half);
                            int cell = row * land.Columns + column;
                            float slope = steep * away * away / (away + 6); // begins gently; on the coarse grid a sharp edge would look jagged
                            used[cell] |= distance < half;
                            if (bridge) // the land only has to stay below it
                            {
                                highest[cell] = Math.Min(highest[cell], height - 2 * Sink + slope);
                                if (distance < half) deck[cell] = Math.Min(deck[cell], height - 2 * Sink);
                                continue;
                            }
                            lowest[cell] = Math.Max(lowest[cell], height - slope);
                            highest[cell] = Math.Min(highest[cell], height + slope);
                            float weight = 1 / (1 + away * away);
                            between[cell] = (between[cell].Sum + height * weight, between[cell].Weight + weight);
                            if (distance < half) // under a road; where two overlap the lower one wins, the other is a bridge
                            {
                                level[cell] = nearest[cell] <= 0 ? Math.Min(level[cell], height) : height;
                                nearest[cell] = 0;
                            }
                        }
                }
            }
        });
        Parallel.For(0, land.Heights.Length, cell =>
        {
            float height = land.Heights[cell];
            if (nearest[cell] <= 0) land.Heights[cell] = level[cell] - Sink;
            else if (lowest[cell] > highest[cell]) land.Heights[cell] = between[cell].Sum / between[cell].Weight;
            else if (height > -1 || lowest[cell] > 0) land.Heights[cell] = Math.Clamp(height, lowest[cell], highest[cell]);
            land.Heights[cell] = Math.Min(land.Heights[cell], deck[cell]);
        });
        return used;
    }
}
