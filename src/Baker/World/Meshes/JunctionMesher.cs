using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Meshes;

/// <summary>The asphalt where roads meet, the pavements round its corners, and the road markings in front of it.</summary>
public sealed class JunctionMesher(Island island, RoadMesher roads, Streets streets, GroundCover cover, Chunks chunks)
{
    const float PaintHeight = 0.013f;

    public void Lay()
    {
        foreach (var junction in island.Junctions)
        {
            LayAsphalt(junction, Detail.Near, 0);
            LayAsphalt(junction, Detail.Middle, 0.12f);
            LayAsphalt(junction, Detail.Far, 0.6f);
            for (int i = 0; i < junction.Mouths.Length; i++) LayCorner(junction, i);
            if (junction.Mouths.Length > 2)
                foreach (var mouth in junction.Mouths) PaintMouth(mouth, HasPriority(junction, mouth));
            foreach (var from in junction.Mouths)
                foreach (var to in junction.Mouths)
                    if (RunsOn(from, to) && (Walk(from) == 0 || from == Widest(junction))) PaintThrough(junction, from, to);
        }
    }

    float Walk(Mouth mouth) => streets.Walk(mouth.Link, mouth.AtStart ? mouth.Link.CutAtStart : mouth.Link.Length - mouth.Link.CutAtEnd);

    void LayAsphalt(JunctionArea junction, Detail detail, float raise)
    {
        var surface = junction.Mouths.All(m => m.Link.Road.Class == RoadClass.Track) ? Surface.Gravel : Surface.Asphalt;
        var mesh = chunks.At(junction.Node.Position)[detail];
        uint tint = Tint.Of(0.5f, 0, 0.75f);
        int count = junction.Outline.Length, rings = detail == Detail.Near ? 5 : 1;
        var (origin, along, shift) = WearOf(junction);
        uint Put(Vector2 p) => mesh.Add(new(p.X, junction.HeightOf(p) + raise, p.Y),
            Vector3.Normalize(new(-Climb(junction, p, Vector2.UnitX), 1, -Climb(junction, p, Vector2.UnitY))),
            V(Vector2.Dot(p - origin, Right(along)), Vector2.Dot(p - origin, along)) + shift, surface, tint);

        var heart = junction.Heart;
        uint centre = Put(heart);
        for (int ring = 1; ring <= rings; ring++)
            foreach (var p in junction.Outline) Put(Vector2.Lerp(heart, p, ring / (float)rings));
        for (uint i = 0; i < count; i++)
        {
            uint here = centre + 1 + i, next = centre + 1 + (i + 1) % (uint)count;
            mesh.Triangle(centre, next, here);
            for (uint ring = 1; ring < rings; ring++, here += (uint)count, next += (uint)count)
            {
                mesh.Triangle(here, next, next + (uint)count);
                mesh.Triangle(here, next + (uint)count, here + (uint)count);
            }
        }
    }

    /// <summary>The slope along a direction, measured towards the middle, because heights are only known inside the junction.</summary>
    static float Climb(JunctionArea junction, Vector2 at, Vector2 along)
    {
        float step = Vector2.Dot(junction.Heart - at, along) < 0 ? -0.5f : 0.5f;
        return (junction.HeightOf(at + along * step) - junction.HeightOf(at)) / step;
    }

    /// <summary>The mouth of the widest road that runs straight on.</summary>
    static Mouth? Widest(JunctionArea junction) =>
        junction.Mouths.Where(from => junction.Mouths.Any(to => RunsOn(from, to))).MaxBy(from => from.Half);

    /// <summary>
    /// Continues the wear of that road through the junction: the origin of its texture coordinates, their direction, and their value there. Without such a
    /// road the coordinates are far from the shader's lanes, so that none appear.
    /// </summary>
    static (Vector2 Origin, Vector2 Along, Vector2 Shift) WearOf(JunctionArea junction) => Widest(junction) is { } from
        ? (from.Centre, -from.Outward, V(0, from.Link.Length - from.Link.CutAtEnd))
        : (junction.Node.Position, Vector2.UnitY, V(200, junction.Node.Id % 8 * 61));

    // The kerb from one road to the next, cut into pieces that face outwards, so that the strips beside roads can be used here, too.
    void LayCorner(JunctionArea junction, int from)
    {
        Mouth here = junction.Mouths[from], next = junction.Mouths[(from + 1) % junction.Mouths.Length];
        float first = Walk(here), last = Walk(next);
        if (first + last > 0) (first, last) = (MathF.Max(first, 0.3f), MathF.Max(last, 0.3f));
        var line = junction.KerbAfter(from);
        bool town = island.Use.BuiltUp(line[line.Length / 2]) > 0.25f;
        float s = 0, walk = MathF.Max(first, last);
        Slice? before = null;
        var pieces = new List<Piece>();
        for (int i = 0; i < line.Length; i++)
        {
            var along = i == 0 ? -here.Outward : i == line.Length - 1 ? next.Outward : Unit(line[i + 1] - line[i - 1]);
            if (i > 0) s += Vector2.Distance(line[i - 1], line[i]);
            float wide = walk > 0 ? Mix(first, last, i / (line.Length - 1f)) / walk : 1;
            var right = Right(along) * wide;
            var cut = new Slice(new(line[i].X, junction.HeightOf(line[i]), line[i].Y), new(right.X, 0, right.Y), s,
                Climb(junction, line[i], along));
            if (before is { } a && Vector3.Distance(a.Middle, cut.Middle) > 0.02f)
            {
                var piece = new Piece(a, cut, chunks.At(line[i]), Detail.Near);
                if (walk > 0) RoadMesher.LayPavement(piece, 1, 0, walk, town);
                else if (cover.SurfaceAt(line[i] + Right(along) * 3) is Surface.Concrete or Surface.Pavement)
                    RoadMesher.LayApron(piece, 1, 0);
                else RoadMesher.LayTurf(piece, 1, 0, GroundCover.Turf(line[i]));
                pieces.Add(piece);
            }
            before = cut;
        }
        var kind = here.Link.Road.Class;
        bool isOpen = town || kind is RoadClass.Motorway or RoadClass.Circuit or RoadClass.DragStrip; // a motorway's halves have a rail between them
        bool isFarSide = !isOpen && RoadMesher.HardlyTurns(here, next);
        if (!roads.IsAboveCliff(junction, from) && !(isFarSide && pieces.Exists(piece => roads.IsAboveDrop(kind, piece, 1, walk)))) return;
        foreach (var piece in pieces) roads.LayGuard(kind, piece, 1, 0, walk);
    }

    // ---- paint

    static bool RunsOn(Mouth from, Mouth to) => from != to && from.Link.Road == to.Link.Road && !from.AtStart && to.AtStart
        && Vector2.Dot(from.Outward, to.Outward) < -0.9f
        && from.Link.Road.Class is not (RoadClass.Track or RoadClass.Circuit or RoadClass.DragStrip or RoadClass.Roundabout);

    /// <summary>
    /// The markings of a road that runs on through its junction; without them a motorway would lose its lanes for 75 m at
    /// each ramp. In town short dashes lead across.
    /// </summary>
    void PaintThrough(JunctionArea junction, Mouth from, Mouth to)
    {
        var style = from.Link.Road;
        float handle = Vector2.Distance(from.Centre, to.Centre) / 3;
        var (dash, every) = Walk(from) > 0 ? (1.5f, 2) : (4, 3); // metres
        int lanes = style.Forward + style.Backward, count = Math.Max(1, (int)(handle * 3 / dash));
        uint worn = Tint.Of(0, 0, 0.7f);
        Slice At(float t)
        {
            var c = Curve(new(from.Centre, 0), new(from.Centre - from.Outward * handle, 0), new(to.Centre - to.Outward * handle, 0),
                new(to.Centre, 0), t);
            var along = Unit(Vector2.Lerp(-from.Outward, to.Outward, t));
            var right = Right(along);
            return new(new(c.X, junction.HeightOf(V(c.X, c.Y)), c.Y), new(right.X, 0, right.Y), t * handle * 3,
                Climb(junction, V(c.X, c.Y), along));
        }
        // an edge is drawn where no other road joins
        bool IsClosed(int side) => Walk(from) == 0 &&
            junction.Mouths.All(m => m == from || m == to || Vector2.Dot(m.Centre - from.Centre, Right(-from.Outward)) * side < 0);

        var a = At(0);
        for (int i = 1; i <= count; i++)
        {
            var b = At(i / (float)count);
            var piece = new Piece(a, b, chunks.At(a.OnPlan), Detail.Near);
            void Line(float x) => piece.Strip(Surface.Line, new(x - 0.07f, PaintHeight), new(x + 0.07f, PaintHeight), worn);
            if (i % every == 1)
                for (int lane = 1; lane < lanes; lane++) Line((lane - lanes / 2f) * style.Style.LaneWidth);
            foreach (int side in Piece.Sides)
                if (IsClosed(side)) Line(side * (style.HalfWidth - 0.28f));
            a = b;
        }
    }

    /// <summary>Whether a road has priority: it runs on through the junction, and all others are slower or end here.</summary>
    static bool HasPriority(JunctionArea junction, Mouth mouth)
    {
        return Runs(mouth) && junction.Mouths.All(other => other.Link.Road == mouth.Link.Road
            || other.Link.Road.Style.SpeedKmh < mouth.Link.Road.Style.SpeedKmh || !Runs(other));

        bool Runs(Mouth one) => junction.Mouths.Any(other => RunsOn(one, other) || RunsOn(other, one));
    }

    /// <summary>A stop line for drivers who have to wait, and in town a zebra crossing.</summary>
    void PaintMouth(Mouth mouth, bool hasPriority)
    {
        var link = mouth.Link;
        var style = link.Road;
        if (style.Class is RoadClass.Track or RoadClass.Circuit or RoadClass.DragStrip
            or RoadClass.Roundabout or RoadClass.Motorway or RoadClass.Ramp) return;
        if (link.Length - link.CutAtStart - link.CutAtEnd < 14) return;
        var road = new Ribbon(link);
        float cut = mouth.AtStart ? link.CutAtStart : link.CutAtEnd, half = style.HalfWidth;
        void Lay(float from, float to, float left, float right)
        {
            Slice a = road[mouth.AtStart ? cut + from : link.Length - cut - to],
                b = road[mouth.AtStart ? cut + to : link.Length - cut - from];
            new Piece(a, b, chunks.At(mouth.Centre), Detail.Near).Strip(Surface.Line, new(left, PaintHeight), new(right, PaintHeight),
                Tint.Of(0, 0, 0.8f));
        }
        bool zebra = Walk(mouth) > 0;
        if (zebra)
            for (float x = -half + 0.5f; x < half - 0.6f; x += 0.95f) Lay(0.8f, 4, x, x + 0.48f);
        // traffic towards the junction keeps right: that is the right half at a link's end, the left one at its start
        if ((mouth.AtStart ? style.Backward : style.Forward) == 0 || hasPriority && !zebra) return;
        float stop = zebra ? 5 : 0.6f, middle = (style.Backward - style.Forward) * style.Style.LaneWidth / 2;
        if (mouth.AtStart) Lay(stop, stop + 0.4f, -half + 0.3f, middle - 0.1f);
        else Lay(stop, stop + 0.4f, middle + 0.1f, half - 0.3f);
    }
}
