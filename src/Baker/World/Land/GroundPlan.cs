using System.Numerics;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Land;

public sealed record Building(Vector2 Centre, Vector2 Along, float Length, float Width, float Height, Quarter Kind)
{
    public Vector2[] Corners => Box(Centre, Along, Length, Width);
}

/// <summary>A level place beside a road: car park, fuel station, workshop, viewpoint.</summary>
public sealed record Lot(Place Place, Vector2 Centre, Vector2 Along, Link Link, float S, bool OnRight)
{
    public Vector2[] Corners => Box(Centre, Along, Place.Length, Place.Width);

    /// <summary>The middle of the yard behind it.</summary>
    public Vector2 Yard => Centre + Right(Along) * ((OnRight ? 1 : -1) * (Place.Width + Place.Yard.Y) / 2);

    /// <summary>The outlines of the level ground.</summary>
    public Vector2[][] Grounds => Place.Yard.Y > 0 ? [Corners, Box(Yard, Along, Place.Yard.X, Place.Yard.Y)] : [Corners];

    public float Height => Link.HeightAt(S);
    public Vector2 ToRoad => Right(Along) * (OnRight ? -1 : 1);
}

/// <summary>Keeps track of the ground that is taken, in cells of two metres, and finds room for more.</summary>
public sealed class GroundPlan
{
    const float Cell = 2;
    static readonly int Columns = (int)(Plan.Width / Cell), Rows = (int)(Plan.Depth / Cell);

    readonly bool[] taken = new bool[Columns * Rows];
    readonly HeightField land;
    readonly RoadNetwork network;
    readonly JunctionArea[] junctions;
    readonly Noise chance = new(Plan.Seed + 5);

    public readonly List<Lot> Lots = [];
    public readonly List<Building> Buildings = [];

    public GroundPlan(RoadNetwork network, IEnumerable<JunctionArea> junctions, Rivers rivers, HeightField land)
    {
        this.network = network;
        this.land = land;
        this.junctions = [.. junctions];
        foreach (var link in network.Links)
            for (int i = 0; i < link.Points.Length; i++)
                if (link.Spans[i] != Span.Tunnel) Take(link.Points[i], link.Road.HalfWidth + link.Road.Style.Pavement + 0.5f);
        foreach (var junction in junctions) // its rounded kerbs reach beyond the roads
            foreach (var corner in junction.Outline) Take(corner, 1.5f);
        foreach (var (points, widths, _) in rivers.Beds)
            for (int i = 0; i + 1 < points.Length; i++)
                for (float t = 0f; t < 1; t += 0.25f) Take(Vector2.Lerp(points[i], points[i + 1], t), widths[i] / 2 + 3);
    }

    void Take(Vector2 centre, float radius)
    {
        for (float z = centre.Y - radius; z <= centre.Y + radius; z += Cell)
            for (float x = centre.X - radius; x <= centre.X + radius; x += Cell)
                if (Vector2.DistanceSquared(V(x, z), centre) <= radius * radius && Index(V(x, z)) is >= 0 and var i) taken[i] = true;
    }

    /// <summary>Keeps houses, trees and bushes away from a place.</summary>
    public void Claim(Vector2 centre, float radius) => Take(centre, radius);

    static int Index(Vector2 p) =>
        p.X < 0 || p.Y < 0 || p.X >= Plan.Width || p.Y >= Plan.Depth ? -1 : (int)(p.Y / Cell) * Columns + (int)(p.X / Cell);

    public bool IsFree(Vector2 p) => Index(p) is >= 0 and var i && !taken[i];

    public bool IsFree(Vector2 p, float radius)
    {
        if (!IsFree(p)) return false; // a small radius may lie between the steps below
        for (float z = -radius; z <= radius; z += Cell)
            for (float x = -radius; x <= radius; x += Cell)
                if (x * x + z * z <= radius * radius && !IsFree(p + V(x, z))) return false;
        return true;
    }

    // Free, dry and level enough.
    bool HasRoom(Vector2 centre, Vector2 along, float length, float width, float drop)
    {
        var right = Right(along);
        float low = float.MaxValue, high = float.MinValue;
        for (float a = -length / 2; a <= length / 2; a += Cell)
            for (float b = -width / 2; b <= width / 2; b += Cell)
            {
                var p = centre + along * a + right * b;
                if (!IsFree(p)) return false;
                float height = land.At(p);
                (low, high) = (Math.Min(low, height), Math.Max(high, height));
            }
        return low > 1 && high - low < drop;
    }

    // A yard keeps the width of a verge from the roads around, which have levelled the ground beside them.
    bool HasRoom(Lot lot)
    {
        var (place, yard) = (lot.Place, lot.Place.Yard);
        float drop = place.Kind == PlaceKind.View ? 26 : 10;
        return HasRoom(lot.Centre, lot.Along, place.Length, place.Width, drop)
            && (yard.Y == 0 || HasRoom(lot.Yard, lot.Along, yard.X + 2 * Earthworks.Verge, yard.Y + 2 * Earthworks.Verge, float.MaxValue));
    }

    void TakeBox(Vector2 centre, Vector2 along, float length, float width)
    {
        var right = Right(along);
        for (float a = -length / 2; a <= length / 2; a += 1)
            for (float b = -width / 2; b <= width / 2; b += 1)
                if (Index(centre + along * a + right * b) is >= 0 and var i) taken[i] = true;
    }

    /// <summary>Puts each place's lot beside the nearest road that has room for it.</summary>
    public void LayLots()
    {
        foreach (var place in Plan.Places.Where(p => p.Length > 0))
        {
            Lot? best = null;
            float nearest = 420f;
            foreach (var link in network.Links)
            {
                if (link.Road.Class is RoadClass.Motorway or RoadClass.Ramp
                    or RoadClass.DragStrip or RoadClass.Circuit or RoadClass.Roundabout || link.Road.Bridge) continue;
                for (float s = link.CutAtStart + place.Length / 2 + 4; s < link.Length - link.CutAtEnd - place.Length / 2 - 4; s += 6)
                {
                    var (point, along) = Alignment.At(link.Points, s);
                    if (Vector2.Distance(point, place.Position) > nearest + 30) continue;
                    if (!OnGround(link, s - place.Length / 2 - 30, s + place.Length / 2 + 30)) continue;
                    foreach (int side in new[] { 1, -1 })
                    {
                        var centre = point + Right(along) * side * (link.Road.HalfWidth + link.Road.Style.Pavement + 3 + place.Width / 2);
                        var lot = new Lot(place, centre, along, link, s, side > 0);
                        float away = Vector2.Distance(centre, place.Position) + (place.Kind == PlaceKind.View ? HiddenBehind(lot) : 0);
                        if (away < nearest && HasRoom(lot)) (nearest, best) = (away, lot);
                    }
                }
            }
            if (best == null) throw new InvalidOperationException($"No room for {place.Name}");
            TakeBox(best.Centre, best.Along, place.Length + 4, place.Width + 4);
            if (place.Yard.Y > 0) TakeBox(best.Yard, best.Along, place.Yard.X, place.Yard.Y);
            Lots.Add(best);
        }
    }

    /// <summary>A penalty in metres for viewpoints whose view is blocked by the slope behind them; one with a view may lie that much farther off.</summary>
    float HiddenBehind(Lot lot)
    {
        const float wall = 0.3f, worth = 250; // metres up for each metre away; metres
        return worth * Math.Clamp(Climb(lot, -lot.ToRoad) / wall, 0, 1);
    }

    /// <summary>The slope of the line of sight to the horizon in a direction; negative when it leads down.</summary>
    float Climb(Lot lot, Vector2 way)
    {
        const float eyes = 2, step = 10; // metres
        return Enumerable.Range(1, 16).Max(i => (land.At(lot.Centre + way * i * step) - lot.Height - eyes) / (i * step));
    }

    /// <summary>
    /// The direction in which arriving players look: at the sight that gave the place its name, at the valley or the sea, or else at the road.
    /// </summary>
    public Vector2 Outlook(Lot lot)
    {
        bool looksBack = lot.Place.Yard.Y > 0
            || lot.Place.HasView && Climb(lot, -lot.ToRoad) < Climb(lot, lot.ToRoad);
        return looksBack ? -lot.ToRoad : lot.ToRoad;
    }

    /// <summary>Whether a point lies in the entrance of a car park or a workshop, which must stay free of lamps and walls.</summary>
    public bool IsInDriveway(Vector2 p, float halfWidth = 6) => Lots.Any(lot =>
    {
        var way = Alignment.At(lot.Link.Points, lot.S).Point - lot.Centre;
        var from = p - lot.Centre;
        return MathF.Abs(Vector2.Dot(from, lot.Along)) < halfWidth && Vector2.Dot(from, way) > 0 && from.LengthSquared() < way.LengthSquared();
    });

    /// <summary>Whether a point lies where cars park, or wait for a workshop.</summary>
    public bool IsOnLot(Vector2 p) => Lots.Any(lot => Contains(lot.Corners, p));

    static bool OnGround(Link link, float from, float to)
    {
        for (int i = Math.Max(0, (int)(from / link.Spacing)); i < Math.Min(link.Spans.Length, to / link.Spacing); i++)
            if (link.Spans[i] != Span.Ground) return false;
        return true;
    }

    /// <summary>Fills the streets with houses, each quarter in its own way.</summary>
    public void Build()
    {
        foreach (var park in Plan.Parks)
            for (float x = park.Min(c => c.X); x < park.Max(c => c.X); x += Cell)
                for (float z = park.Min(c => c.Y); z < park.Max(c => c.Y); z += Cell)
                    if (Contains(park, V(x, z)) && Index(V(x, z)) is >= 0 and var i) taken[i] = true;
        foreach (var (kind, corners) in Plan.Quarters)
            foreach (var link in network.Links)
            {
                if (link.Road.Class is RoadClass.Motorway or RoadClass.Ramp
                    or RoadClass.Roundabout or RoadClass.Circuit or RoadClass.DragStrip or RoadClass.Track) continue;
                foreach (int side in new[] { 1, -1 }) Line(kind, corners, link, side);
            }
    }

    void Line(Quarter kind, Vector2[] quarter, Link link, int side)
    {
        // frontage and depth (least, most), gap to the next house, distance to the pavement, storeys (least, most)
        var (length, lengthMore, width, widthMore, gap, back, low, high) = kind switch
        {
            Quarter.Centre => (15f, 13f, 14f, 5f, 0.8f, 1f, 3, 9),
            Quarter.Industry => (28f, 44f, 22f, 26f, 12f, 8f, 2, 4),
            Quarter.Resort => (26f, 20f, 13f, 5f, 9f, 7f, 3, 7),
            Quarter.Village => (9f, 5f, 8f, 3f, 5f, 3f, 1, 2),
            _ => (10f, 5f, 9f, 3f, 8f, 6f, 1, 2),
        };
        int number = link.From.Id * 977 + link.To.Id * 31 + side;
        for (float s = 4, count = 0; s < link.Length - 4; count++)
        {
            float dice = chance.Cell(number, (int)count * 3);
            float frontage = length + lengthMore * dice;
            float depth = width + widthMore * chance.Cell(number, (int)count * 3 + 1);
            int storeys = low + (int)((high - low + 1) * MathF.Pow(chance.Cell(number, (int)count * 3 + 2), 1.6f));
            Building At(float frontage)
            {
                var (point, along) = Alignment.At(link.Points, s + frontage / 2);
                var centre = point + Right(along) * side * (link.Road.HalfWidth + link.Road.Style.Pavement + back + depth / 2);
                return new(centre, along, frontage, depth, storeys * 3.2f, kind);
            }
            bool Fits(Building house) => Contains(quarter, house.Centre) && HasRoom(house.Centre, house.Along, house.Length, depth, 5)
                && IsOffCorners(house, back);

            var house = At(frontage);
            if (!Fits(house) && frontage > length + 2) house = At(length); // a gap that is left may still take a small house
            if (Fits(house))
            {
                TakeBox(house.Centre, house.Along, house.Length + gap, depth + 1);
                Buildings.Add(house);
                s += house.Length + gap;
            }
            else s += 3;
        }
    }

    /// <summary>Whether a house keeps its distance from the rounded kerbs of junctions, where turning cars cut the corner.</summary>
    bool IsOffCorners(Building house, float away) => !junctions.Any(junction => Vector2.DistanceSquared(junction.Node.Position, house.Centre) < 8000
        && junction.Outline.Any(corner => SignedDistance(house.Corners, corner) > -away));
}
