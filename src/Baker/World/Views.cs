/*
 * Builds the list of named camera poses from which pictures of the island are taken. Find gathers
 * them from fixed sights, the first spawn, the lots, the places without a length and the tours,
 * and reads them all from the finished world without changing it. Most poses pass through Looking,
 * which turns a direction on the plan into a yaw, and then through ToWorld, which adds
 * Plan.Origin. Positions therefore have to be in plan coordinates until that last step.
 */
using System.Numerics;
using Kestrava.Baker.World.Placing;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.World.Viewing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World;

/// <summary>Views of the island for pictures: the sights, every named place, and moments along each tour.</summary>
public sealed class Views(GeneratedWorld world)
{
    const int Moments = 20;                       // along a tour
    const float EyeHeight = 2.1f, Behind = 7.2f;  // metres: where the camera is that follows a car

    readonly Island island = world.Island;

    /// <summary>A road, a point near the intended place on it, and roughly the driving direction, in degrees from north.</summary>
    static readonly (string Name, string Road, Vector2 Near, float Heading)[] sights =
    [
        ("avenue", "Crown Avenue", Plan.InTown(0, 1.54f), 180),
        ("roundabout", "Crown Avenue", Plan.InTown(0, 0.62f), 180),
        ("promenade", "Promenade", Plan.InTown(0.42f, -2.8f), 270),
        ("parade", "Grand Parade", Plan.InTown(-1.6f, 0), 90),
        ("quay", "Pier One", V(1960, 500), 180),
        ("bridge", "Harbour Bridge", V(2330, 455), 90),
        ("strand", "Beach Road", V(4060, 535), 75),
        ("cape", "Cape Road", V(4812, 880), 65),
        ("stairs", "Eagle Stairs", V(1728, 2425), 130),
        ("tunnel", "Anvil Tunnel", V(1536, 1985), 330),
        ("tube", "Anvil Tunnel", V(1490, 2065), 330),
        ("motorway", "A1 eastbound", V(2490, 1780), 90),
        ("farmland", "Long Acre", V(2850, 2360), 90),
        ("vineyard", "Cape Highway", V(4330, 1192), 270),
        ("ring", "Kite Ring", V(3930, 2350), 85),
        ("quarry", "Quarry Road", V(2380, 2418), 270),
        ("cliff", "Cliff Road", V(432, 2440), 200),
        ("runway", "Runway", V(3760, 2030), 81),
    ];

    public List<WorldView> Find()
    {
        var views = new List<WorldView> { new("air", ToWorld(V(3380, -520), 640), -40, 16) };
        views.AddRange(sights.Select(FromRoad));
        var arrival = world.Placements.Spawns[0].Pose; // the first view of the island that players get
        views.Add(Looking("arrival", arrival.Position - Heading(arrival.Yaw) * Behind, arrival.Height + EyeHeight, Heading(arrival.Yaw)));
        foreach (var lot in island.Ground.Lots)
        {
            // The camera stands 6 m beyond the middle of the road, on the side away from the lot,
            // and looks across the road at it.
            var road = Alignment.At(lot.Link.Points, lot.S).Point;
            var away = Unit(lot.Centre - road);
            views.Add(Looking(lot.Place.Name, road - away * 6, lot.Height + 5, away));
        }
        // The camera is raised 45 m above the land at the place itself, not above the land under
        // the camera 90 m away. Yaw 0 looks along the plan's positive Y, back towards the place.
        foreach (var place in Plan.Places.Where(place => place.Length == 0)) // a quarter, a hill
            views.Add(new(place.Name, ToWorld(place.Position - V(0, 90), island.Land.At(place.Position) + 45), 0, 22));
        foreach (var tour in world.Placements.Tours) views.AddRange(Along(tour));
        return views;
    }

    WorldView FromRoad((string Name, string Road, Vector2 Near, float Heading) sight)
    {
        // Several links can share a road's name, so the one with the point closest to Near is
        // taken. A name in the table must match a road exactly: without a match MinBy gives null
        // and the next line throws.
        var link = island.Roads.Links.Where(l => l.Road.Name == sight.Road).MinBy(l => l.Points.Min(p => Vector2.Distance(p, sight.Near)))!;
        int nearest = Array.IndexOf(link.Points, link.Points.MinBy(p => Vector2.Distance(p, sight.Near)));
        var cut = new Ribbon(link)[nearest * link.Spacing];
        // Follows the link's own direction if that agrees with the wanted heading, otherwise the
        // opposite one. A road without backward lanes keeps its own direction whatever the heading
        // says.
        int way = Vector2.Dot(new(cut.Along.X, cut.Along.Z), Heading(sight.Heading)) > 0 || link.Road.Backward == 0 ? 1 : -1;
        var along = new Vector2(cut.Along.X, cut.Along.Z) * way;
        // From the road's middle to the middle of its outermost lane. The cap of 8 m keeps the
        // camera 4 m inside the shoulder where a lane is very wide.
        float lane = link.Road.HalfWidth - link.Road.Style.Shoulder - MathF.Min(link.Road.Style.LaneWidth, 8) / 2;
        return Looking(sight.Name, cut.PlanAt(way * lane) - along * Behind, cut.Middle.Y + EyeHeight, along);
    }

    static IEnumerable<WorldView> Along(Tour tour)
    {
        for (int i = 0; i < Moments; i++)
        {
            // Takes the middle of each of the equal stretches; subtracting 4 keeps the point three
            // further on inside the line. With 104 points the first index is 2 and the last 97. A
            // line needs at least 4 points.
            int at = (int)((i + 0.5f) * (tour.Line.Length - 4) / Moments);
            Vector3 a = tour.Line[at], b = tour.Line[at + 3];
            var way = Unit(V(b.X - a.X, b.Z - a.Z));
            // Tour lines are in world coordinates, so the origin that ToWorld will add is taken
            // off first.
            var view = Looking($"{tour.Name} {i}", V(a.X, a.Z) - Plan.Origin, a.Y + EyeHeight, way);
            yield return view with { Pitch = -2.5f }; // a low pitch, because no car fills the road in front of the camera
        }
    }

    /// <summary>
    /// The yaw runs clockwise from the plan's positive Y: (0, 1) gives 0, (1, 0) gives 90. The
    /// length of the direction does not matter.
    /// </summary>
    static WorldView Looking(string name, Vector2 from, float height, Vector2 towards) =>
        new(name, ToWorld(from, height), MathF.Atan2(towards.X, towards.Y) * 180 / MathF.PI, 2);

    static Vector3 ToWorld(Vector2 plan, float height) => new(plan.X + Plan.Origin.X, height, plan.Y + Plan.Origin.Y);
}
