using System.Numerics;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.Navigation;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Driving;

/// <summary>
/// Drives along every lane of the island, and off every road, on the meshes that physics uses, and reports what a car
/// would notice: no ground, a step, an obstacle.
/// </summary>
public sealed class DriveCheck
{
    const float Step = 1;                    // metres
    const float Headroom = 4;                // metres over the road that must be free
    const float RoughStep = 0.07f;           // metres by which the ground may deviate from the line of the last two metres
    const float BumperHeight = 0.6f, CarHalfWidth = 0.95f; // metres
    const float MostOff = 0.3f;              // metres between the guiding line and the road
    const float Reach = 1.2f;                // metres between the lane that the network knows and the ground below it

    readonly List<(Vector3 Corner, CollisionMesh Solid)> squares = [];
    readonly List<(Vector3 A, Vector3 B, Vector3 C, Surface Surface)> around = []; // where the car is
    readonly List<int> found = [];
    readonly SortedDictionary<string, (int Count, string First)> faults = [];

    public IEnumerable<string> Faults => faults.Select(fault => $"{fault.Key}: {fault.Value.Count}, first {fault.Value.First}");

    public void Add(Vector3 corner, CollisionMesh solid) => squares.Add((corner, solid));

    public void Drive(NavNetwork network)
    {
        for (int edge = 0; edge < network.edges.Length; edge++)
            for (int lane = 0; lane < network.edges[edge].laneCount; lane++) DriveLane(network, edge, lane);
    }

    /// <summary>Leaves the road at every metre, to either side, straight and at an angle, and round the corners of every junction.</summary>
    public void Stray(Island island)
    {
        const float inside = 0.5f, slantEvery = 4; // metres from the edge of the asphalt, and along the road
        foreach (var link in island.Roads.Links)
        {
            var road = new Ribbon(link);
            for (float s = 0; s < link.Length; s++)
                foreach (int side in Piece.Sides)
                {
                    var from = road[s].At(side * (link.Road.HalfWidth - inside), 0);
                    var aside = Vector3.Normalize(road[s].Right with { Y = 0 }) * side;
                    Leave(from, aside);
                    if (s % slantEvery > 0 || s < link.CutAtStart || s > link.Length - link.CutAtEnd) continue;
                    foreach (int way in Piece.Sides) Leave(from, Vector3.Normalize(aside + road[s].Along * way));
                }
        }
        foreach (var junction in island.Junctions)
            for (int corner = 0; corner < junction.Mouths.Length; corner++)
            {
                var kerb = junction.KerbAfter(corner);
                for (int i = 1; i < kerb.Length; i++)
                {
                    var along = Unit(kerb[i] - kerb[i - 1]);
                    var p = kerb[i] - Right(along) * inside;
                    for (int slant = -1; slant <= 1; slant++)
                    {
                        var way = Unit(Right(along) + along * slant);
                        Leave(new(p.X, junction.HeightOf(p), p.Y), new(way.X, 0, way.Y));
                    }
                }
            }
    }

    /// <summary>Drives off the road, up to a wall or some way into the land.</summary>
    void Leave(Vector3 road, Vector3 aside)
    {
        const float far = 12, pace = 0.5f, climb = 1, deep = 100; // metres
        var at = road + new Vector3(Plan.Origin.X, 0, Plan.Origin.Y);
        for (float gone = 0; gone < far; gone += pace, at += aside * pace)
        {
            LookAround(at, deep);
            if (IsWalled(at, aside)) return;
            float ground = float.MinValue;
            foreach (var (a, b, c, _) in around)
                if (HeightAt(at, a, b, c) is { } height && height < at.Y + climb) ground = MathF.Max(ground, height);
            Require(ground > float.MinValue, "one falls through the ground", at);
            bool falls = gone < RoadMesher.CliffReach && road.Y - ground > RoadMesher.Cliff;
            Require(!falls, "nothing keeps a car from a cliff", at);
            if (falls) return;
            at.Y = ground;
        }
    }

    void DriveLane(NavNetwork network, int id, int lane)
    {
        var edge = network.edges[id];
        if ((edge.flags & NavEdgeFlags.DeadEndTurn) != 0) return; // leads over whatever lies behind the road's end
        float side = edge.constantCorridor.Y - (lane + 0.5f) * (edge.constantCorridor.Y - edge.constantCorridor.X) / edge.laneCount;
        bool cutsCorners = (edge.flags & NavEdgeFlags.Internal) != 0; // a path across a junction may touch the verge
        float? last = null, before = null;
        for (int i = edge.firstSample; i + 1 < edge.firstSample + edge.sampleCount; i++)
        {
            Vector3 from = network.samples[i].worldPosition, to = network.samples[i + 1].worldPosition,
                along = Vector3.Normalize(to - from);
            var right = new Vector3(along.Z, 0, -along.X) * side;
            int steps = Math.Max(1, (int)(Vector3.Distance(from, to) / Step));
            for (int k = 0; k < steps; k++)
            {
                var at = Vector3.Lerp(from, to, (k + 0.5f) / steps) + right;
                LookAround(at);
                float? height = Ground(at, id, cutsCorners);
                if (height is { } road) Require(MathF.Abs(road - at.Y) < MostOff, "the guiding line floats or sinks", at, id);
                Require(!IsWalled(at, along), cutsCorners ? "something stands in a junction" : "something stands in a lane", at, id);
                if (height is { } now && last is { } then && before is { } earlier && !cutsCorners)
                    Require(MathF.Abs(now - 2 * then + earlier) < RoughStep, "the road has a step", at, id);
                (before, last) = (last, height);
            }
        }
    }

    void LookAround(Vector3 at, float down = Reach)
    {
        around.Clear();
        foreach (var (corner, solid) in squares)
        {
            var low = at - corner - new Vector3(CarHalfWidth, down, CarHalfWidth);
            var high = at - corner + new Vector3(CarHalfWidth, Headroom, CarHalfWidth);
            if (!Vector3.LessThanOrEqualAll(low, solid.High) || !Vector3.LessThanOrEqualAll(solid.Low, high)) continue;
            found.Clear();
            solid.Find(low, high, found);
            foreach (int triangle in found)
            {
                var (a, b, c) = solid.Corners(triangle);
                around.Add((corner + a, corner + b, corner + c, (Surface)solid.Surfaces[triangle]));
            }
        }
    }

    float? Ground(Vector3 at, int edge, bool cutsCorners)
    {
        float? ground = null;
        bool isBlocked = false;
        var surface = Surface.Asphalt;
        foreach (var (a, b, c, made) in around)
        {
            if (HeightAt(at, a, b, c) is not { } height) continue;
            if (MathF.Abs(height - at.Y) < Reach)
            {
                if (height > (ground ?? float.MinValue)) (ground, surface) = (height, made);
            }
            else if (height > at.Y && height < at.Y + Headroom) isBlocked = true;
        }
        Require(ground is not null, "the road has no ground", at, edge);
        Require(surface != Surface.Grass || cutsCorners, "land lies on the road", at, edge);
        Require(!isBlocked, "something is in the way", at, edge);
        return ground;
    }

    /// <summary>
    /// Whether a pillar, post or wall is in the way, which the search for ground from above misses: tests between a car's corners at bumper height.
    /// </summary>
    bool IsWalled(Vector3 at, Vector3 along)
    {
        var bumper = at + Vector3.UnitY * BumperHeight;
        var (half, ahead) = (new Vector3(along.Z, 0, -along.X) * CarHalfWidth, along * (Step / 2));
        return around.Any(one => Crosses(bumper - half, bumper + half, one.A, one.B, one.C)
            || Crosses(bumper - ahead, bumper + ahead, one.A, one.B, one.C));
    }

    static bool Crosses(Vector3 from, Vector3 to, Vector3 a, Vector3 b, Vector3 c)
    {
        var normal = Vector3.Cross(b - a, c - a);
        float before = Vector3.Dot(from - a, normal), after = Vector3.Dot(to - a, normal);
        if (before * after >= 0) return false;
        var p = Vector3.Lerp(from, to, before / (before - after));
        return Vector3.Dot(Vector3.Cross(b - a, p - a), normal) >= 0 && Vector3.Dot(Vector3.Cross(c - b, p - b), normal) >= 0
            && Vector3.Dot(Vector3.Cross(a - c, p - c), normal) >= 0;
    }

    static float? HeightAt(Vector3 p, Vector3 a, Vector3 b, Vector3 c)
    {
        float area = (b.X - a.X) * (c.Z - a.Z) - (c.X - a.X) * (b.Z - a.Z);
        if (MathF.Abs(area) < 1e-6f) return null; // upright
        float u = ((p.X - a.X) * (c.Z - a.Z) - (c.X - a.X) * (p.Z - a.Z)) / area,
            v = ((b.X - a.X) * (p.Z - a.Z) - (p.X - a.X) * (b.Z - a.Z)) / area;
        return u < -1e-4f || v < -1e-4f || u + v > 1.0002f ? null : a.Y + u * (b.Y - a.Y) + v * (c.Y - a.Y);
    }

    void Require(bool holds, string rule, Vector3 at, int? edge = null)
    {
        if (holds) return;
        string on = edge is null ? "" : $" on edge {edge}";
        var known = faults.GetValueOrDefault(rule, (0, $"at plan {at.X - Plan.Origin.X:F0}, {at.Z - Plan.Origin.Y:F0}{on}"));
        faults[rule] = (known.Item1 + 1, known.Item2);
    }
}
