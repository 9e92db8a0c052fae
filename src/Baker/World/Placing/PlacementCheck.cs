/*
 * Tests the finished placements against the island and returns the broken rules as readable
 * messages; an empty list means that all of them hold. Faults passes each condition to Require,
 * which notes a failure and carries on, so one run reports everything. The rules cover the counts
 * first, then arrival points, tours, ramps and props.
 */
using System.Numerics;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Game.Navigation;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Placing;

/// <summary>Checks that everything that was placed fits what the game does with it.</summary>
public static class PlacementCheck
{
    public static List<string> Faults(Island island, NavNetwork net, Placements placements)
    {
        var faults = new List<string>();
        void Require(bool holds, string what) { if (!holds) faults.Add(what); }

        Require(placements.Spawns.Count >= 12, "12 spawn points");
        Require(placements.Teleports.Count >= 8, "8 destinations");
        Require(placements.Tours.Count >= 12, "12 tours");
        Require(placements.SpeedTraps.Count + placements.Ramps.Count <= 32, "at most 32 traps");

        foreach (var (place, pose) in placements.Spawns.Concat(placements.Teleports))
        {
            Require(island.Land.Slope(pose.Position, 2.5f).Length() < 0.19f, $"{place.Name}: ground within 11 degrees");
            // The signed distance is negative outside a building, so below -2.5 means more than
            // 2.5 m away from its walls.
            Require(island.Ground.Buildings.All(b => SignedDistance(b.Corners, pose.Position) < -2.5f),
                $"{place.Name}: 2.5 m free of walls");
            Require(placements.Props.All(p => Vector2.Distance(p.Pose.Position, pose.Position) > 2.8f),
                $"{place.Name}: 2.5 m free of props");
            // Measured in plan, without regard to height, from those points of a link that belong
            // to a bridge span.
            Require(island.Roads.Links.All(l => l.Points.Zip(l.Spans).All(p => p.Second != Span.Bridge
                || Vector2.Distance(p.First, pose.Position) > l.Road.HalfWidth + 3)), $"{place.Name}: no bridge above");
        }
        var arrivals = placements.Spawns.Concat(placements.Teleports).ToList();
        for (int i = 0; i < arrivals.Count; i++)
            for (int k = 0; k < i; k++)
                Require(Vector2.Distance(arrivals[i].Pose.Position, arrivals[k].Pose.Position) > 6,
                    $"{arrivals[i].Place.Name}: 6 m from the next arrival");

        foreach (var tour in placements.Tours)
        {
            Require(tour.Length is > 800 and < 14000, $"{tour.Name}: length");
            Require(island.IsRoad(tour.Start.Position), $"{tour.Name}: a start on asphalt");
            for (int i = 1; i < tour.Line.Length; i++)
                Require(Vector3.Distance(tour.Line[i - 1], tour.Line[i]) < 14, $"{tour.Name}: an unbroken line");
        }
        Require(placements.Ramps.Count == Plan.Jumps.Length, "a ramp wherever one is wished");
        foreach (var ramp in placements.Ramps)
            Require(Enumerable.Range(0, 230).All(away => island.Land.At(ramp.Position + Heading(ramp.Yaw) * away) is > 0 and var land && land < ramp.Height + 2),
                "a ramp leads over open land, not into a slope or the sea");
        foreach (var prop in placements.Props)
        {
            Require(!island.IsRoad(prop.Pose.Position), $"{prop.Kind} stands beside the road, not on it");
            Require(!island.Ground.IsOnLot(prop.Pose.Position), $"{prop.Kind} stands beside the car park, not on it");
        }
        // Messages about props name just the kind, so several of one kind fall together into one
        // line with their number, such as (3).
        return [.. faults.GroupBy(f => f).Select(g => g.Count() > 1 ? $"{g.Key} ({g.Count()})" : g.Key)];
    }
}
