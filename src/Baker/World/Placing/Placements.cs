using System.Numerics;
using Kestrava.Baker.Places;
using Kestrava.Baker.World.Driving;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.Navigation;
using Kestrava.Game.World;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Placing;

/// <summary>Something that stands in the world: plan position, height, and the way it faces in degrees from north.</summary>
public readonly record struct Pose(Vector2 Position, float Height, float Yaw);

public sealed record Tour(string Name, Vector3[] Line, float Length, float ReferenceSeconds, Pose Start);

public record Prop(string Kind, Pose Pose);

/// <summary>A signpost at the end or at the start of a link, for drivers who come to the junction there.</summary>
public sealed record DirectionSign(Link Link, bool ToEnd, Pose Pose) : Prop("direction sign", Pose);

/// <summary>Finds a place on the finished island for everything that the game needs there.</summary>
public sealed class Placements
{
    readonly Island island;
    readonly NavNetwork net;
    readonly NavSearch search;
    readonly LandUse use;
    readonly Noise chance = new(Plan.Seed + 9);

    public readonly List<(Place Place, Pose Pose)> Spawns = [], Teleports = [], Services = [];
    public readonly List<Tour> Tours = [];
    public readonly List<Pose> SpeedTraps = [], Ramps = [], Gifts = [], Nitro = [];
    public readonly List<Prop> Props = [];

    public Placements(Island island, NavNetwork net)
    {
        this.island = island;
        this.net = net;
        search = new NavSearch(net);
        use = island.Use;
        PlaceOnLots();
        foreach (var plan in Plan.Tours) Tours.Add(Lay(plan));
        PlaceFirstArrivals();
        PlaceSpeedTraps();
        PlaceRamps();
        PlaceGifts();
        LineRoads();
    }

    Pose Stand(Vector2 p, Vector2 facing) => new(p, island.Land.At(p), MathF.Atan2(facing.X, facing.Y) * 180 / MathF.PI);

    // ---- car parks: spawn points, destinations, services ----

    void PlaceOnLots()
    {
        foreach (var lot in island.Ground.Lots)
        {
            var (toRoad, look) = (lot.ToRoad, island.Ground.Outlook(lot));
            float height = lot.Height + CarParks.Raise;
            if (lot.Place.Serves)
                Services.Add((lot.Place, Stand(lot.Centre - toRoad * (lot.Place.Width / 2 - CarParks.FromRear(lot.Place.Kind)),
                    toRoad) with { Height = height }));
            if (lot.Place.Kind == PlaceKind.Fuel || lot.Place.Kind == PlaceKind.Circuit)
                Nitro.Add(Stand(lot.Centre + lot.Along * (lot.Place.Length / 2 - 5), toRoad) with { Height = height });
            if (lot.Place.Serves && lot.Place.Kind != PlaceKind.Garage) continue;
            if (lot.Place.HasView && look != toRoad) KeepFree(lot, look);
            // Players who travel by menu arrive on one half of the car park, new players on the other.
            Spawns.Add((lot.Place, Stand(lot.Centre + look * 2 + lot.Along * CarParks.Arrivals(lot), look)));
            if (lot.Place.Teleport) Teleports.Add((lot.Place, Stand(lot.Centre + look * 2 - lot.Along * CarParks.Arrivals(lot), look)));
        }
    }

    /// <summary>Keeps trees out of the view from a viewpoint.</summary>
    void KeepFree(Lot lot, Vector2 look)
    {
        const float far = 70, tree = 10, pace = 5; // metres
        for (float away = lot.Place.Width / 2 + lot.Place.Yard.Y + pace; away < far; away += pace)
            for (float aside = -lot.Place.Length / 2; aside <= lot.Place.Length / 2; aside += pace)
            {
                var spot = lot.Centre + look * away + lot.Along * aside;
                if (island.Land.At(spot) > lot.Height - tree) island.Ground.Claim(spot, pace);
            }
    }

    // ---- tours ----

    Tour Lay(TourPlan plan)
    {
        var line = Cut(search.Tour(plan.Stops), plan);
        var flat = line.Select(p => V(p.X, p.Z) - Plan.Origin).ToArray();
        float length = Alignment.Length(flat);

        var start = Start(flat);
        float road = HeightOf(line, start.Position + Plan.Origin); // the land lies below it
        return new(plan.Name, line, length, Drive(flat, length), start with { Height = road });
    }

    static float HeightOf(Vector3[] line, Vector2 p)
    {
        var (nearest, height) = (float.MaxValue, 0f);
        for (int i = 0; i + 1 < line.Length; i++)
        {
            Vector2 a = V(line[i].X, line[i].Z), way = V(line[i + 1].X, line[i + 1].Z) - a;
            float share = Math.Clamp(Vector2.Dot(p - a, way) / Math.Max(way.LengthSquared(), 1e-6f), 0, 1),
                away = Vector2.DistanceSquared(a + way * share, p);
            if (away < nearest) (nearest, height) = (away, float.Lerp(line[i].Y, line[i + 1].Y, share));
        }
        return height;
    }

    // The part of the path between the first and the last stop.
    Vector3[] Cut(List<int> path, TourPlan plan)
    {
        var line = search.Line(path);
        int Closest(Vector2 stop, int from, int count) =>
            Enumerable.Range(from, count).MinBy(i => Vector2.Distance(V(line[i].X, line[i].Z) - Plan.Origin, stop));
        int first = Closest(plan.Stops[0], 0, net.edges[path[0]].sampleCount);
        int last = net.edges[path[^1]].sampleCount;
        return line[first..(Closest(plan.Stops[^1], line.Length - last, last) + 1)];
    }

    Pose Facing(Vector2[] line, float s)
    {
        var (point, direction) = Alignment.At(line, s);
        return Stand(point, direction);
    }

    static float Radius(Vector2[] line, float s)
    {
        Vector2 a = Alignment.At(line, s - 14).Point, b = Alignment.At(line, s).Point, c = Alignment.At(line, s + 14).Point;
        float area = MathF.Abs(Cross(b - a, c - a));
        return area < 0.05f ? 9999 : Vector2.Distance(a, b) * Vector2.Distance(b, c) * Vector2.Distance(a, c) / (2 * area);
    }

    // Seconds that a good driver needs: as fast as the bends allow, with realistic brakes and engine.
    static float Drive(Vector2[] line, float length)
    {
        const float step = 6, grip = 9.5f, engine = 4.2f, brakes = 8.5f, top = 68;
        float[] speeds = new float[(int)(length / step) + 1];
        for (int i = 0; i < speeds.Length; i++) speeds[i] = Math.Min(top, MathF.Sqrt(grip * Radius(line, i * step)));
        speeds[0] = 5;
        for (int i = 1; i < speeds.Length; i++)
            speeds[i] = Math.Min(speeds[i], MathF.Sqrt(speeds[i - 1] * speeds[i - 1] + 2 * engine * step));
        for (int i = speeds.Length - 2; i >= 0; i--)
            speeds[i] = Math.Min(speeds[i], MathF.Sqrt(speeds[i + 1] * speeds[i + 1] + 2 * brakes * step));
        return speeds.Sum(v => step / v);
    }

    /// <summary>The start, on the first straight.</summary>
    Pose Start(Vector2[] line)
    {
        float s = 38f;
        while (s < 400 && Enumerable.Range(0, 5).Any(i => Radius(line, s - i * 9) < 140)) s += 4;
        return Facing(line, s);
    }

    /// <summary>New players arrive on the road by the sea, one behind the other, with a straight ahead of them.</summary>
    void PlaceFirstArrivals()
    {
        const float straight = 300, aside = 2; // metres
        var place = island.Ground.Lots.First(lot => lot.Place.Name == "Silver Strand").Place;
        var line = Tours.First(static tour => tour.Name == "Grand Tour").Line;
        var flat = line.Select(p => V(p.X, p.Z) - Plan.Origin).ToArray();
        float s = 70;
        while (s < 2000 && !IsStraight()) s += 5;
        for (int i = 0; i < 8; i++)
        {
            var pose = Facing(flat, s - i * 9);
            Spawns.Insert(i, (place, pose with { Height = HeightOf(line, pose.Position + Plan.Origin) }));
        }

        bool IsStraight()
        {
            var (from, way) = Alignment.At(flat, s);
            return Enumerable.Range(1, 30).All(i => MathF.Abs(Cross(way, Alignment.At(flat, s + i * straight / 30).Point - from)) < aside);
        }
    }

    // ---- traps, ramps, gifts ----

    void PlaceSpeedTraps()
    {
        var candidates = island.Roads.Links
            .Where(l => l.Road.Class is RoadClass.Motorway or RoadClass.Main or RoadClass.Country or RoadClass.Boulevard
                or RoadClass.DragStrip or RoadClass.Mountain && l.Length > 260)
            .SelectMany(l => Enumerable.Range(1, (int)(l.Length / 60)).Select(i => (Link: l, S: i * 60f)))
            .Where(c => c.S < c.Link.Length - 60)
            .OrderByDescending(c => Enumerable.Range(0, 12).Min(i => Radius(c.Link.Points, Math.Max(20, c.S - i * 18)))
                + c.Link.Road.Style.SpeedKmh * 8);
        var chosen = new List<(Link Link, float S)>();
        foreach (var spot in candidates)
        {
            if (chosen.Count == 12) break;
            if (IsApart(spot)) chosen.Add(spot);
        }
        for (int i = 0; i < chosen.Count; i++) // moves signs off bridges; the other traps keep their numbers, and players their stars there
            if (!IsOnGround(chosen[i])) chosen[i] = candidates.First(spot => IsOnGround(spot) && IsApart(spot));
        foreach (var (link, wish) in chosen)
        {
            const float clear = 2; // metres from a junction: within it, a motorway's exit would lead through the sign
            float s = Math.Clamp(wish, link.CutAtStart + clear, link.Length - link.CutAtEnd - clear);
            SpeedTraps.Add(Facing(link.Points, s) with { Height = link.HeightAt(s) });
        }

        bool IsApart((Link Link, float S) spot) => chosen.All(other => Vector2.Distance(PointOf(other), PointOf(spot)) > 620);
        static Vector2 PointOf((Link Link, float S) spot) => Alignment.At(spot.Link.Points, spot.S).Point;
        static bool IsOnGround((Link Link, float S) spot) => spot.Link.Spans[(int)(spot.S / spot.Link.Spacing)] == Span.Ground;
    }

    /// <summary>A ramp needs free ground, nearly level, for run-up and landing: at 200 km/h a car flies 160 m, then has to brake.</summary>
    void PlaceRamps()
    {
        const int runUp = 60, landing = 230, pace = 5; // metres
        foreach (var wish in Plan.Jumps)
        {
            var best = (Score: float.MaxValue, Pose: default(Pose));
            for (int ring = 0; ring < 14; ring++)
                for (int spot = 0; spot < 8; spot++)
                    for (int heading = 0; heading < 360; heading += 10)
                    {
                        var p = wish + Heading(spot * 45) * ring * 14;
                        var way = Heading(heading);
                        float low = float.MaxValue, high = float.MinValue, rise = 0;
                        for (int a = -runUp; a <= landing; a += pace)
                        {
                            var here = p + way * a;
                            if (!island.Ground.IsFree(here, 4) || use.Wood(here) > 0) { low = float.MinValue; break; }
                            (low, high) = (Math.Min(low, island.Land.At(here)), Math.Max(high, island.Land.At(here)));
                            if (a > 0) rise = MathF.Max(rise, island.Land.At(here) - island.Land.At(p));
                        }
                        if (low < 1) continue;
                        float score = high - low + 3 * rise + ring * 0.4f;
                        if (score < best.Score) best = (score, Stand(p, way));
                    }
            if (best.Score >= 12) continue;
            Ramps.Add(best.Pose);
            for (int a = -runUp; a <= landing; a += pace) island.Ground.Claim(best.Pose.Position + Heading(best.Pose.Yaw) * a, 7);
        }
    }

    // Off the roads but within reach of a car, as far from one another as possible.
    void PlaceGifts()
    {
        List<Vector2> spots = [], nearRoads = []; // the road beside a spot may lead through the mountain below it, or over it
        foreach (var link in island.Roads.Links.Where(l => l.Road.Class is not (RoadClass.Motorway or RoadClass.Ramp)))
            for (float s = 12f; s < link.Length; s += 24)
            {
                var (point, along) = Alignment.At(link.Points, s);
                float away = 14 + 60 * chance.Cell((int)point.X, (int)point.Y);
                var spot = point + Right(along) * (chance.Cell((int)point.Y, (int)point.X) < 0.5f ? -away : away);
                if (!island.Ground.IsFree(spot, 2) || island.Land.At(spot) <= 1.2f || island.Land.Slope(spot).Length() >= 0.3f ||
                    MathF.Abs(island.Land.At(spot) - island.Land.At(point)) >= 12) continue;
                spots.Add(spot);
                if (MathF.Abs(island.Land.At(spot) - link.HeightAt(s)) < 12) nearRoads.Add(spot);
            }
        float[] nearest = Enumerable.Repeat(float.MaxValue, spots.Count).ToArray();
        for (int next = 0, n = 0; n < 98; n++) // 50 gifts and four sets of 12
        {
            var spot = nearRoads.Where(free => island.Ground.IsFree(free, 2)).MinBy(free => Vector2.Distance(free, spots[next]));
            Gifts.Add(Stand(spot, Vector2.UnitY));
            island.Ground.Claim(spot, 3);
            for (int i = 0; i < spots.Count; i++) nearest[i] = Math.Min(nearest[i], Vector2.Distance(spots[i], spots[next]));
            next = Array.IndexOf(nearest, nearest.Max());
        }
    }

    // ---- props along the roads ----

    static readonly RoadClass[] throughRoads = [RoadClass.Motorway, RoadClass.Ramp, RoadClass.Main, RoadClass.Country, RoadClass.Mountain];
    static readonly RoadClass[] streets = [RoadClass.Street, RoadClass.Boulevard, RoadClass.Dock];

    const int Pace = 4; // metres

    void LineRoads()
    {
        foreach (var link in island.Roads.Links)
        {
            for (float s = link.CutAtStart + 3; s < link.Length - link.CutAtEnd - 3; s += Pace)
                if (link.Spans[(int)(s / link.Spacing)] == Span.Ground) // bridges have rails of their own
                    foreach (int side in (ReadOnlySpan<int>)[1, -1]) Line(link, s, side);
            PutUpSign(link, toEnd: true);
            PutUpSign(link, toEnd: false);
        }
    }

    /// <summary>Lists what stands along the roads: the thing, where and how often it stands, and how far from the road.</summary>
    void Line(Link link, float s, int side)
    {
        var (point, along) = Alignment.At(link.Points, s);
        var aside = Right(along) * side;
        float edge = link.Road.HalfWidth;
        Vector2 verge = point + aside * (edge + 1.1f), beyond = point + aside * (edge + 1.1f + 8);
        var road = link.Road.Class;
        bool isTown = use.BuiltUp(point) > 0.25f;
        bool isOutsideBend = Cross(along, Alignment.At(link.Points, s + 14).Point - point) * side > 0
            && Radius(link.Points, Math.Clamp(s, 15, Math.Max(15, link.Length - 15))) < 60;
        int step = (int)(s / Pace);
        bool Each(int steps, int first = 0) => step % steps == first; // different first steps keep things apart

        if (link.Heights[(int)(s / link.Spacing)] - island.Land.At(beyond) > 2.6f) Add("guard rail", verge, along);
        else if (isOutsideBend && !isTown && Each(3)) Add("chevron", verge + aside, along * side); // both faces point into the bend
        if (isTown && Each(8, side > 0 ? 0 : 4) || road == RoadClass.Motorway && side > 0 && Each(12)) Add("street lamp", verge, -aside);
        if (road is RoadClass.Main or RoadClass.Country or RoadClass.Mountain && !isTown && Each(12, 6))
            Add("marker post", point + aside * (edge + 0.55f), along); // in front of a wall or rail
        if (isTown && Each(11, 5)) Add(StreetFurniture(chance.Cell(step, link.From.Id)), verge + aside * 0.8f, -aside);
        if (use.IsIndustry(point) && Each(7, 3)) Add(chance.Cell(step, link.To.Id) < 0.5f ? "barrel" : "crate", verge + aside * 2, along);
        if (link.Road.Name == "Beach Road" && Each(4)) Add("palm", verge + aside * 2, along);
        if (road == RoadClass.Circuit && isOutsideBend) Add("tyre wall", verge + aside * 5, along);
        if (use.Field(point) != null && !isTown && chance.Cell(link.From.Id, link.To.Id) < 0.6f && Each(4, 2)) Add("avenue tree", verge + aside * 3, along);
        if (use.Field(beyond + aside * 20) != null && Each(23, 11)) Add("hay bale", beyond + aside * 14, along);
    }

    static string StreetFurniture(float chance) =>
        chance switch { < 0.3f => "bin", < 0.5f => "bench", < 0.7f => "bollard", < 0.85f => "hydrant", _ => "news stand" };

    /// <summary>Puts up a signpost before a junction, as near to the usual place as the ground is level with the road and nothing hides the text.</summary>
    void PutUpSign(Link link, bool toEnd)
    {
        const float usual = 55, nearest = 22, farthest = 200, pace = 3, level = 2, aside = 2.1f; // metres
        const int clear = 5; // points of the road on either side without a bridge or tunnel, whose walls a sliding car follows
        var road = link.Road;
        int way = toEnd ? 1 : -1;
        var arms = (toEnd ? link.To : link.From).Arms;
        bool isWanted = throughRoads.Contains(road.Class)
            || streets.Contains(road.Class) && arms.Any(static arm => throughRoads.Contains(arm.Link.Road.Class));
        if (!isWanted || arms.Count < 3 || (toEnd ? road.Forward : road.Backward) == 0) return;
        float room = MathF.Min(farthest, link.Length - link.CutAtStart - link.CutAtEnd);
        var spots = Enumerable.Range(0, (int)(farthest / pace)).Select(static i => nearest + i * pace).TakeWhile(away => away < room)
            .OrderBy(static away => MathF.Abs(away - usual)).Select(away => toEnd ? link.Length - link.CutAtEnd - away : link.CutAtStart + away);
        foreach (float s in spots)
        {
            var (point, along) = Alignment.At(link.Points, s);
            Vector2 at = point + Right(along) * way * (road.HalfWidth + aside), facing = -along * way;
            int i = (int)(s / link.Spacing);
            bool isOpen = !link.Spans.AsSpan(Math.Max(0, i - clear)..Math.Min(link.Spans.Length, i + clear)).ContainsAnyExcept(Span.Ground);
            if (!isOpen || MathF.Abs(island.Land.At(at) - link.HeightAt(s)) > level || !IsFree(at) || IsHidden(at, facing)) continue;
            Props.Add(new DirectionSign(link, toEnd, Stand(at, facing)));
            return;
        }
    }

    /// <summary>Whether a lamp or the board of a speed trap would hide the sign from approaching drivers.</summary>
    bool IsHidden(Vector2 sign, Vector2 facing)
    {
        bool IsBehind(Pose thing, float reach, float beside) // metres
        {
            var way = thing.Position - sign;
            return Vector2.Dot(way, facing) is > 0 and var ahead && ahead < reach && MathF.Abs(Cross(way, facing)) < beside;
        }
        return Props.Any(prop => prop.Kind == "street lamp" && IsBehind(prop.Pose, 25, 3))
            || SpeedTraps.Any(trap => IsBehind(trap, 60, 20)); // they are measured from the middle of the road
    }

    void Add(string kind, Vector2 p, Vector2 facing)
    {
        if (IsFree(p)) Props.Add(new(kind, Stand(p, facing)));
    }

    bool IsFree(Vector2 p) => island.Land.At(p) > 0.3f && !island.IsRoad(p) && !island.Ground.IsInDriveway(p) && !island.Ground.IsOnLot(p);

    // ---- for the game

    public WorldPlacements ToWorld() => new(Named(Spawns), Named(Teleports), Named(Services), [.. Tours.Select(ToWorld)],
        ToWorld(SpeedTraps), ToWorld(Ramps), ToWorld(Gifts), ToWorld(Nitro));

    static PlacedName[] Named(IEnumerable<(Place Place, Pose Pose)> places) =>
        [.. places.Select(place => new PlacedName(place.Place.Name, place.Place.Kind.ToString(), ToWorld(place.Pose)))];

    static PlacedTour ToWorld(Tour tour) => new(tour.Name, tour.Length, tour.ReferenceSeconds, tour.Line, ToWorld(tour.Start));

    static PlacedPose[] ToWorld(IEnumerable<Pose> poses) => [.. poses.Select(ToWorld)];

    static PlacedPose ToWorld(Pose pose) =>
        new(new(pose.Position.X + Plan.Origin.X, pose.Height, pose.Position.Y + Plan.Origin.Y), pose.Yaw);
}
