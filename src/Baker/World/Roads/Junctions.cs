using System.Numerics;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Roads;

/// <summary>Where a road enters a junction: everything beyond this line belongs to the junction.</summary>
public sealed record Mouth(Link Link, bool AtStart, Vector2 Centre, Vector2 Outward, float Height)
{
    /// <summary>The surface of the road on its way from here to the node.</summary>
    public float HeightAt(Vector2 p)
    {
        float cut = AtStart ? Link.CutAtStart : Link.CutAtEnd;
        return Height + HeightFromNode(Math.Clamp(cut + Vector2.Dot(p - Centre, Outward), 0, cut)) - HeightFromNode(cut);
    }

    float HeightFromNode(float distance) => Link.HeightAt(AtStart ? distance : Link.Length - distance);

    public float Half => Link.Road.HalfWidth;
    public Vector2 LeftCorner => Centre - Right(Outward) * Half;  // seen from the junction
    public Vector2 RightCorner => Centre + Right(Outward) * Half;
}

/// <summary>The asphalt between the roads that meet at a node, with rounded kerbs.</summary>
public sealed record JunctionArea(Node Node, Mouth[] Mouths, Vector2[] Outline)
{
    const float LongestCut = 75; // metres; motorway ramps part slowly
    const int KerbPoints = 11;   // of the outline between two roads; before them comes one corner of the road itself

    /// <summary>A point from which the whole outline is visible. Where one road only turns into another, the corner itself may lie on the verge.</summary>
    public Vector2 Heart => Mouths.Length != 2 ? Node.Position : Outline.Aggregate(Vector2.Zero, (sum, p) => sum + p) / Outline.Length;

    /// <summary>The rounded kerb from one mouth to the next.</summary>
    public ReadOnlySpan<Vector2> KerbAfter(int mouth) => Outline.AsSpan(mouth * (KerbPoints + 1) + 1, KerbPoints);

    public static List<JunctionArea> Lay(RoadNetwork network)
    {
        foreach (var node in network.Nodes.Where(n => n.IsJunction)) CutArms(node);
        foreach (var link in network.Links) ShareRoom(link);
        return [.. network.Nodes.Where(n => n.IsJunction).Select(Outlined)];
    }

    // Roads are cut where their edges have parted far enough for the kerb between them.
    static void CutArms(Node node)
    {
        foreach (var (link, atStart) in node.Arms)
        {
            float cut = link.Road.HalfWidth + 1;
            foreach (var (other, otherAtStart) in node.Arms)
            {
                if (other == link && otherAtStart == atStart) continue;
                var (mine, theirs) = (Outward(link, atStart), Outward(other, otherAtStart));
                float apart = link.Road.HalfWidth + other.Road.HalfWidth + 0.4f;
                float parted = 4f;
                while (parted < LongestCut
                    && Vector2.Distance(PointAt(link, atStart, parted), PointAt(other, otherAtStart, parted)) < apart) parted += 1;
                float half = MathF.Acos(Math.Clamp(Vector2.Dot(mine, theirs), -1, 1)) / 2;
                float kerb = Math.Max(link.Road.Style.Corner, other.Road.Style.Corner)
                    * Math.Clamp(1 / MathF.Tan(Math.Max(half, 0.4f)) - 0.15f, 0, 1.1f);
                cut = Math.Max(cut, parted + kerb);
            }
            if (atStart) link.CutAtStart = cut; else link.CutAtEnd = cut;
        }
    }

    // Short links give each end its share and keep some road of their own.
    static void ShareRoom(Link link)
    {
        float room = link.Length * 0.8f;
        float wanted = link.CutAtStart + link.CutAtEnd;
        if (wanted <= room) return;
        link.CutAtStart *= room / wanted;
        link.CutAtEnd *= room / wanted;
    }

    public static Vector2 PointAt(Link link, bool fromStart, float distance) =>
        Alignment.At(link.Points, fromStart ? distance : link.Length - distance).Point;

    static Vector2 Outward(Link link, bool atStart) =>
        Unit(PointAt(link, atStart, Math.Min(16, link.Length / 2)) - (atStart ? link.From : link.To).Position);

    static JunctionArea Outlined(Node node)
    {
        var mouths = node.Arms.Select(arm =>
        {
            // cut exactly as the road's own mesh begins, otherwise a crack opens between the two
            var road = new Ribbon(arm.Link);
            float cut = arm.AtStart ? arm.Link.CutAtStart : arm.Link.CutAtEnd;
            Slice At(float s) => road[arm.AtStart ? s : arm.Link.Length - s];
            var along = V(At(cut).Along.X, At(cut).Along.Z);
            return new Mouth(arm.Link, arm.AtStart, At(cut).OnPlan, arm.AtStart ? along : -along, At(cut).Middle.Y);
        }).OrderBy(m => MathF.Atan2(m.Centre.Y - node.Position.Y, m.Centre.X - node.Position.X)).ToArray(); // counter-clockwise

        var outline = new List<Vector2>();
        for (int i = 0; i < mouths.Length; i++)
        {
            Mouth here = mouths[i], next = mouths[(i + 1) % mouths.Length];
            outline.Add(here.RightCorner);
            AddKerb(outline, here.LeftCorner, -here.Outward, next.RightCorner, next.Outward);
        }
        return new(node, mouths, [.. outline]);
    }

    // As round as an arc between the two edges; nearly straight where a road runs through.
    static void AddKerb(List<Vector2> outline, Vector2 from, Vector2 inward, Vector2 to, Vector2 outward)
    {
        float handle = Vector2.Distance(from, to) * Handle(inward, outward);
        for (int i = 0; i < KerbPoints; i++)
        {
            var p = Curve(new(from, 0), new(from + inward * handle, 0), new(to - outward * handle, 0), new(to, 0), i / (KerbPoints - 1f));
            outline.Add(V(p.X, p.Y));
        }
    }

    /// <summary>The surface between the roads: each counts more, the nearer its mouth.</summary>
    public float HeightOf(Vector2 p)
    {
        float sum = 0, weight = 0;
        foreach (var mouth in Mouths)
        {
            float away = ToSegment(p, mouth.LeftCorner, mouth.RightCorner).Distance;
            float near = 1 / (0.001f + away * away * away);
            (sum, weight) = (sum + mouth.HeightAt(p) * near, weight + near);
        }
        return sum / weight;
    }
}
