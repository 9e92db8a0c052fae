using System.Numerics;
using Kestrava.Baker.World.Driving;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Placing;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.Navigation;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World;

/// <summary>The finished island: land, roads, houses, and what grows between them.</summary>
public sealed record Island(HeightField Land, RoadNetwork Roads, List<JunctionArea> Junctions, GroundPlan Ground, Rivers Rivers)
{
    public readonly LandUse Use = new(Land, Ground.Buildings);

    public static Island Make()
    {
        var land = Terrain.Raise();
        var roads = new RoadNetwork(Plan.DrawRoads(land));
        Profile.Solve(roads, land);
        var junctions = JunctionArea.Lay(roads);
        Earthworks.ChooseSpans(roads, land);
        Banks.Lean(roads);
        var rivers = new Rivers(land);
        rivers.Dig(land);
        var ground = new GroundPlan(roads, junctions, rivers, land);
        ground.LayLots();
        bool[] underRoad = Earthworks.Shape(roads, land);
        Earthworks.LevelLots(ground.Lots, land, underRoad);
        ground.Build();
        Earthworks.LevelPlots(ground, land, underRoad);
        Earthworks.Uncover(junctions, land);
        return new(land, roads, junctions, ground, rivers);
    }

    /// <summary>True on the asphalt of a road or junction that lies open to the sky.</summary>
    public bool IsRoad(Vector2 p)
    {
        foreach (var link in Roads.Links)
            for (int i = 0; i + 1 < link.Points.Length; i++)
                if (Vector2.DistanceSquared(link.Points[i], p) < 400 && link.Spans[i] != Span.Tunnel &&
                    ToSegment(p, link.Points[i], link.Points[i + 1]).Distance < link.Road.HalfWidth) return true;
        return Junctions.Any(j => Vector2.DistanceSquared(j.Node.Position, p) < 8000 && Contains(j.Outline, p));
    }
}

/// <summary>The island with the navigation network, and everything that was placed on it for the game.</summary>
public sealed record GeneratedWorld(Island Island, NavNetwork Network, Placements Placements)
{
    public static GeneratedWorld Make()
    {
        var island = Island.Make();
        var network = NavBake.Run(island);
        return new(island, network, new(island, network));
    }

    /// <summary>
    /// A hash of the world. It must be the same on every run and with any number of cores, otherwise players would drive on different islands.
    /// </summary>
    public uint Fingerprint =>
        Island.Land.Heights.Concat(Network.samples.Select(s => s.worldPosition.Y)).Concat(Placements.Props.Select(p => p.Pose.Position.X))
        .Aggregate(2166136261u, (sum, number) => (sum ^ BitConverter.SingleToUInt32Bits(number)) * 16777619);
}
