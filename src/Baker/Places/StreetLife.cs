using System.Numerics;
using Kestrava.Baker.Places.Street;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Placing;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using static Kestrava.Baker.Places.MeshExtensions;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Furnishes the pavements: trees, then room to walk, then benches and cafes in front of the houses.</summary>
/// <param name="gates">where the paths of houses meet the pavement</param>
public sealed class StreetLife(GeneratedWorld world, Streets streets, Stock stock, IEnumerable<Vector2> gates)
{
    const float Step = 5.8f;        // metres of kerb for each thing
    const float TownWalk = 4;       // metres of pavement on which there is room for trees and cafes
    const float HalfGap = 7;        // metres of kerb that stay free on either side of a driveway's middle
    const float GardenDeep = 14;    // metres from a fence to the house that it belongs to
    const float LightsEvery = 42;   // metres between lamps on wires from house to house
    const float WallNear = 1.2f;    // metres from the end of such a wire to the house that holds it
    const float Roots = 1.7f;       // metres that other things stay away from the middle of a tree
    const float Clearing = 2.6f;    // metres round a wall of tyres or a bale in which nothing grows
    const int GiveWay = 9;          // number of its sign

    readonly Island island = world.Island;
    readonly Benches benches = new(stock);
    readonly DirectionSign[] signs = [.. world.Placements.Props.OfType<DirectionSign>()];
    readonly Signposts signposts = new(world.Island.Roads, world.Placements.Props.OfType<DirectionSign>().Select(static sign => (sign.Link, sign.ToEnd)));
    int signpostCount;
    Random dice = null!; // of the place that is being furnished

    // Props that the plan has put beside the kerb, so that no car is parked on a lamp.
    readonly ILookup<(int, int), Vector2> props = world.Placements.Props.Select(prop => prop.Pose.Position).ToLookup(Cell);

    readonly ILookup<(int, int), Vector2> gates = gates.ToLookup(Cell);

    readonly ILookup<(int, int), Vector2> avenues =
        world.Placements.Props.Where(prop => prop.Kind == "avenue tree").Select(prop => prop.Pose.Position).ToLookup(p => ((int)(p.X / 32), (int)(p.Y / 32)));

    public void Furnish()
    {
        foreach (var link in island.Roads.Links)
        {
            Furnish(link);
            CloseLane(link);
            PutSigns(link);
            StringWires(link);
        }
        PutUpPosters();
        foreach (var prop in world.Placements.Props) Stand(prop);
    }

    void Furnish(Link link)
    {
        var road = link.Road;
        if (road.Class == RoadClass.Roundabout) return;
        var middle = link.Points[link.Points.Length / 2];
        bool centre = island.Use.BuiltUp(middle) > 0.5f && Contains(Plan.Quarters[0].Corners, middle);
        foreach (int side in Sides)
        {
            int number = Dice.At(middle * side).Next(5);
            for (float s = link.CutAtStart + 9; s < link.Length - link.CutAtEnd - 9; s += Step, number++)
            {
                // in a village the pavement begins and ends with the houses, and a parked car needs all of its step
                float walk = MathF.Min(streets.Walk(link, s - Step / 2), streets.Walk(link, s + Step / 2));
                var spot = new Spot(link, s, side, walk);
                // before a bridge a guard rail crosses the pavement
                float free = walk < TownWalk ? RoadMesher.Flare + Step / 2 : 0;
                bool hasWalk = walk > 0 && !link.Spans[PointAt(s - free)..(PointAt(s + free) + 1)].Any(static span => span != Span.Ground);
                if (hasWalk && !island.Ground.IsInDriveway(spot.At(spot.Wall), HalfGap)) Furnish(spot, number, centre);
            }
        }
        int PointAt(float s) => Math.Clamp((int)(s / link.Spacing), 0, link.Spans.Length - 1);

        float width = streets.Walk(link, link.Length / 2);
        if (!centre || width == 0 || road.Class == RoadClass.Boulevard || road.Name == "Promenade") return;
        for (float s = link.CutAtStart + 30; s < link.Length - link.CutAtEnd - 12; s += LightsEvery)
        {
            var (point, along) = Alignment.At(link.Points, s);
            int half = (int)(road.HalfWidth + width + 0.9f);
            if (Sides.All(side => HouseBehind(point + Right(along) * side * half, WallNear) is not null))
                stock.Stand($"lights {half}", point, link.HeightAt(s), along);
        }
    }

    /// <summary>A place beside the road. Distances count outwards from the middle of the road, and along it.</summary>
    readonly struct Spot(Link link, float s, int side, float walk)
    {
        readonly Vector2 point = Alignment.At(link.Points, s).Point;

        public readonly Vector2 Along = Alignment.At(link.Points, s).Direction;
        public readonly float Walk = walk;
        // trees stand in the strip beside the kerb, cafes in front of the wall
        public readonly float Strip = link.Road.HalfWidth + 1.2f, Wall = link.Road.HalfWidth + walk - 0.5f;
        public readonly bool IsPromenade = link.Road.Name == "Promenade";
        public Vector2 Outwards => Right(Along) * side;

        /// <summary>The driving direction on this side of the road, and its slope in radians.</summary>
        public Vector2 Ahead => Along * side;
        public float Climb => MathF.Atan2(link.HeightAt(s + 2) - link.HeightAt(s - 2), 4) * side;

        public Vector2 At(float away, float on = 0) => point + Outwards * away + Along * on;

        /// <summary>The pavement leans and climbs with its road.</summary>
        public float Height(float away, float on = 0) => link.HeightAt(s + on) + link.LeanAt(s + on) * side * away + Streets.Kerb;
    }

    static (int, int) Cell(Vector2 p) => ((int)(p.X / 8), (int)(p.Y / 8)); // metres

    bool IsClear(Vector2 p) => !HasNear(props, p, 2.9f);

    /// <param name="within">metres, at most a cell</param>
    static bool HasNear(ILookup<(int, int), Vector2> things, Vector2 p, float within)
    {
        var (column, row) = Cell(p);
        for (int x = -1; x <= 1; x++)
            for (int z = -1; z <= 1; z++)
                if (things[(column + x, row + z)].Any(thing => Vector2.DistanceSquared(thing, p) < within * within)) return true;
        return false;
    }

    /// <summary>Whether a tree there would hide the text of a signpost from approaching drivers.</summary>
    bool HidesSign(Vector2 tree)
    {
        const float reach = 28, beside = 4; // metres
        return signs.Any(sign =>
        {
            if (IsInFirstPicture(sign.Pose.Position)) return false; // this signpost is left out
            Vector2 way = tree - sign.Pose.Position, facing = Heading(sign.Pose.Yaw);
            return Vector2.Dot(way, facing) is > -Roots and < reach && MathF.Abs(Cross(way, facing)) < beside;
        });
    }

    void Furnish(Spot spot, int number, bool centre)
    {
        dice = Dice.At(spot.At(spot.Wall));
        var outwards = spot.Outwards;
        void Put(string thing, float away, Vector2 facing, Vector3? tint = null, float size = 1, float on = 0) =>
            stock.Stand(thing, spot.At(away, on), spot.Height(away, on), facing, tint, new(size));

        if (spot.IsPromenade && island.Land.At(spot.At(spot.Wall + 18)) < 2.7f)
        {
            Put("sea wall", spot.Wall + 0.7f, -outwards);
            if (number % 2 == 0) Put($"palm {number % 3}", spot.Strip, Heading(number * 77));
            if (number % 3 == 0) benches.Put(spot.At(spot.Wall - 0.4f), spot.Height(spot.Wall), outwards);
            return;
        }
        if (spot.Walk < TownWalk)
        {
            FurnishVillage(spot, number);
            return;
        }
        bool isTree = number % 4 == 0 && !HidesSign(spot.At(spot.Strip));
        bool isParked = !isTree && dice.Next(10) > (centre ? 3 : 6) && IsClear(spot.At(spot.Strip));
        if (isTree)
        {
            // a tree moves aside for a bench or a lamp
            float on = new[] { 0f, 2, -2 }.FirstOrDefault(on => !HasNear(props, spot.At(spot.Strip, on), Roots));
            Put($"oak {1 + dice.Next(3)}", spot.Strip, spot.Along, null, 0.62f, on);
        }
        else if (isParked)
            stock.Stand(Colours.Cars[dice.Next(Colours.Cars.Length)], spot.At(spot.Strip + 0.4f), spot.Height(spot.Strip), spot.Ahead,
                pitch: -spot.Climb);
        if (!centre) FurnishSuburb(spot, number, isParked);
        if (!centre || spot.Walk < 4.5f) return;
        switch (number % 9)
        {
            case 1:
                benches.Put(spot.At(spot.Wall), spot.Height(spot.Wall), -outwards);
                Put("planter", spot.Wall, outwards, null, 1, 1.8f);
                break;
            case 3 or 7:
                var chairs = Colours.Parasols[dice.Next(Colours.Parasols.Length)] * 0.45f;
                for (int i = 0; i < 2; i++) Put("cafe", spot.Wall - 0.5f, outwards, chairs, 1, i * 2.5f);
                Put("pot", spot.Wall, outwards, null, 1, -1.7f);
                Put("pot", spot.Wall, outwards, null, 1, 4.1f);
                Put("parasol", spot.Wall - 0.6f, outwards, dice.Next(2) == 0 ? new(1.2f, 0.20f, 0.12f) : new(1.45f, 1.35f, 1.1f));
                break;
            case 5:
                for (int i = 0; i < 2; i++) Put("pot", spot.Wall, outwards, null, 0.9f + 0.2f * dice.NextSingle(), i * 1.9f);
                break;
            case 6 when dice.Next(3) == 0: // a delivery
                for (int i = 0; i < 3; i++) Put("crate", spot.Wall - 0.2f * i, spot.Along, null, 0.8f, i * 0.95f);
                break;
            case 2 when dice.Next(3) == 0: ParkBicycles(4, spot.At(spot.Wall), spot.Along, outwards); break;
            case 8 when dice.Next(4) == 0:
                Put("column", spot.Wall - 0.8f, outwards);
                break;
        }
    }

    /// <summary>The narrow pavement of a village: things that residents put in front of their doors, and cars parked half on the road.</summary>
    void FurnishVillage(Spot spot, int number)
    {
        var outwards = spot.Outwards;
        void Put(string thing, float away, Vector2 facing, float on = 0, Vector3? tint = null, float size = 1) =>
            stock.Stand(thing, spot.At(away, on), spot.Height(away, on), facing, tint, new(size));
        float kerb = spot.Wall - spot.Walk + 0.5f;
        switch (number % 11)
        {
            case 0 or 5:
                Put("pot", spot.Wall, outwards, -0.6f, size: 1.1f);
                Put("pot", spot.Wall, outwards, 0.7f, size: 0.9f);
                break;
            case 1 or 8 when IsClear(spot.At(kerb + 1)):
                stock.Stand(Colours.Cars[dice.Next(Colours.Cars.Length)], spot.At(kerb + 1.02f), spot.Height(kerb + 1), spot.Ahead, pitch: -spot.Climb);
                break;
            case 2: benches.Put(spot.At(spot.Wall + 0.1f), spot.Height(spot.Wall), -outwards); break;
            case 4: Put("planter", spot.Wall, outwards); break;
            case 6: ParkBicycles(2, spot.At(spot.Wall), spot.Along, outwards); break;
            case 7: Put("wheelie bin", spot.Wall, -outwards, 0, Colours.Bins[dice.Next(Colours.Bins.Length)]); break;
            case 10 when dice.Next(2) == 0: Put("flowering bush 1", spot.Wall + 0.2f, outwards, 0, null, 0.6f); break;
        }
    }

    /// <summary>Puts bins at the kerb and fences in front of gardens, with a gap at each path.</summary>
    void FurnishSuburb(Spot spot, int number, bool isParked)
    {
        if (island.Use.IsIndustry(spot.At(0)) || HouseBehind(spot.At(spot.Wall)) is not { } house) return;
        if (number % 4 == 2 && !isParked)
            for (int i = 0; i < 1 + dice.Next(2); i++)
                stock.Stand("wheelie bin", spot.At(spot.Strip - 0.3f, 0.75f * i), spot.Height(spot.Strip, 0.75f * i), -spot.Outwards,
                    Colours.Bins[dice.Next(Colours.Bins.Length)]);
        if (number % 3 == 0 || house.Kind is Quarter.Centre or Quarter.Resort) return; // their shops open onto the pavement
        for (int i = 0; i < 2; i++)
        {
            var at = spot.At(spot.Wall + 0.75f, -1.2f + i * 2.4f);
            if (!island.IsRoad(at) && !HasNear(gates, at, 2.1f)) stock.Stand("fence", at, streets.Top(at), spot.Outwards, new(1.3f, 1.28f, 1.2f));
        }
    }

    Building? HouseBehind(Vector2 pavement, float within = GardenDeep) => island.Ground.Buildings.FirstOrDefault(house =>
        Vector2.DistanceSquared(house.Centre, pavement) < 1600 && SignedDistance(house.Corners, pavement) > -within);

    /// <summary>Puts up give-way signs where a road meets a larger one, and the speed limit after each junction.</summary>
    void PutSigns(Link link)
    {
        if (link.Length < 90 || link.Road.Class is RoadClass.Roundabout or RoadClass.Circuit or RoadClass.DragStrip or RoadClass.Track) return;
        const int InTown = 1;
        int limit = link.Road.Style.SpeedKmh switch { <= 35 => 0, <= 55 => InTown, <= 75 => 2, _ => 3 }; // 30, 50, 70, 90
        foreach (int way in Sides)
        {
            if ((way > 0 ? link.Road.Forward : link.Road.Backward) == 0) continue;
            var (from, to) = way > 0 ? (link.From, link.To) : (link.To, link.From);
            if (to.Arms.Count >= 3 && to.Arms.Max(arm => arm.Link.Road.Style.SpeedKmh) > link.Road.Style.SpeedKmh) Put(GiveWay,
                way > 0 ? link.Length - link.CutAtEnd - 7 : link.CutAtStart + 7, way);
            float after = way > 0 ? link.CutAtStart + 24 : link.Length - link.CutAtEnd - 24;
            if (from.Arms.Count >= 3) Put(streets.Walk(link, after) > 0 ? Math.Min(limit, InTown) : limit, after, way);
        }

        void Put(int sign, float s, int way)
        {
            if (link.Spans[(int)(s / link.Spacing)] != Span.Ground) return;
            var (point, along) = Alignment.At(link.Points, s);
            var at = point + Right(along) * way * (link.Road.HalfWidth + 0.75f);
            if (IsClear(at) && !island.IsRoad(at) && !island.Ground.IsInDriveway(at)) stock.Stand($"sign {sign}", at, streets.Top(at), -along * way);
        }
    }

    /// <summary>Closes half a lane with a warning board and a row of cones.</summary>
    void CloseLane(Link link)
    {
        var road = link.Road;
        dice = Dice.At(link.Points[link.Points.Length / 2]);
        if (link.Length < 220 || road.Class is not (RoadClass.Main or RoadClass.Country or RoadClass.Boulevard)
            || dice.Next(5) != 0) return;
        float s = link.Length * (0.35f + 0.3f * dice.NextSingle());
        for (int i = 0; i < 12; i++)
        {
            float at = s + i * 3.2f;
            var (point, along) = Alignment.At(link.Points, at);
            if (link.Spans[(int)(at / link.Spacing)] != Span.Ground) return;
            void Put(string thing, float side, Vector2 facing, Vector3? tint = null) =>
                stock.Stand(thing, point + Right(along) * side, link.HeightAt(at) + link.LeanAt(at) * side + 0.01f, facing, tint);
            Put("cone", road.HalfWidth - MathF.Min(2.1f, 0.2f + i * 0.42f), along);
            if (i is 5 or 11) Put("barrier", road.HalfWidth - 0.9f, -along);
            if (i is 7 or 9) Put("drum", road.HalfWidth - 0.6f, along, Colours.Boxes[i % 3]);
        }
    }

    /// <summary>Wires on wooden poles along country roads. They are interrupted where a tree or a house is in the way.</summary>
    void StringWires(Link link)
    {
        const float span = 38, away = 4.4f, top = 6.7f; // metres between two poles, from the road's edge, and up to the wires
        if (link.Road.Class is not RoadClass.Country || link.Length < 4 * span) return;
        Vector3? last = null;
        bool HasAvenue(Vector2 p) => avenues[((int)(p.X / 32), (int)(p.Y / 32))].Any(tree => Vector2.Distance(tree, p) < 25);
        for (float s = link.CutAtStart + 12; s < link.Length - link.CutAtEnd - 12; s += span)
        {
            var (point, along) = Alignment.At(link.Points, s);
            var at = point + Right(along) * (link.Road.HalfWidth + away);
            float foot = island.Land.At(at);
            bool isFree = link.Spans[(int)(s / link.Spacing)] == Span.Ground && MathF.Abs(foot - link.HeightAt(s)) < 2.5f
                && island.Ground.IsFree(at, 1) && !island.IsRoad(at) && !island.Ground.IsInDriveway(at, HalfGap)
                && island.Use.BuiltUp(at) < 0.25f && island.Use.Wood(at) <= 0 && !HasAvenue(at);
            if (isFree)
            {
                stock.Stand("pole", at, foot, along);
                island.Ground.Claim(at, 2.5f);
                if (last is { } before) Hang(before, new(at.X, foot + top, at.Y));
            }
            last = isFree ? new(at.X, foot + top, at.Y) : null;
        }

        void Hang(Vector3 from, Vector3 to)
        {
            var way = new Vector2(to.X - from.X, to.Z - from.Z);
            float pitch = -MathF.Atan2(to.Y - from.Y, way.Length());
            stock.Stand("wires", new(from.X, from.Z), from.Y, Unit(way), null, new(1, 1, Vector3.Distance(from, to)), pitch);
        }
    }

    /// <summary>Places a prop of the plan at the height of the surface that it stands on, which may differ from the land below a road.</summary>
    void Stand(Prop prop)
    {
        var p = prop.Pose.Position;
        var facing = Heading(prop.Pose.Yaw);
        dice = Dice.At(p);
        float height = streets.Top(p);
        var road = streets.At(p);
        if (road is { OnAsphalt: true, Span: Span.Ground }) return;
        switch (prop.Kind)
        {
            case "street lamp": stock.Stand("lamp", p, height, facing); break;
            case "chevron" when road?.Link.Road.Name != "Beach Road": // not below the road, so that drivers see it even behind a wall
                stock.Stand("chevron", p, MathF.Max(height, road?.Height ?? height), facing);
                break;
            case "direction sign" when prop is DirectionSign sign && !IsInFirstPicture(p):
                PutSignpost(sign, facing, onPavement: road is { Walk: > 0 });
                if (sign.Link.Road.Class is RoadClass.Country) stock.Stand("finger post", p - facing * 3, streets.Top(p - facing * 3), facing); // for walkers
                break;
            case "marker post": stock.Stand("marker", p, height, facing); break;
            case "bench" when island.Use.IsIndustry(p): break;
            case "bin": stock.Stand("bin", p, height, facing, new(0.05f, 0.16f, 0.11f)); break;
            case "bench": benches.Put(p, height, facing); break;
            case "bollard": stock.Stand(prop.Kind, p, height, facing); break;
            case "hydrant": stock.Stand("bollard", p, height, facing, new(0.9f, 0.08f, 0.05f), new(1.3f, 0.8f, 1.3f)); break;
            case "news stand" when dice.Next(3) == 0: stock.Stand("column", p - facing * 1.2f, height, facing); break;
            case "barrel":
                for (int i = 0; i < 1 + dice.Next(4); i++)
                    stock.Stand("drum", p + Heading(i * 120) * 0.36f, height, Heading(i * 50),
                        Colours.Boxes[dice.Next(Colours.Boxes.Length)]);
                break;
            case "crate": StackCrates(p, prop.Pose.Yaw); break;
            case "palm" or "avenue tree" when HidesSign(p): break;
            case "palm":
                stock.Stand($"palm {dice.Next(3)}", p, height, Heading(dice.Next(360)), null, new(0.9f + 0.3f * dice.NextSingle()));
                for (int i = -1; i < 2; i += 2)
                    stock.Stand($"flowering bush {1 + dice.Next(2)}", p + facing * i * 1.1f, height - 0.1f, Heading(dice.Next(360)),
                        null, new(0.55f + 0.15f * dice.NextSingle()));
                if (road is { Walk: > 0 } street) FurnishShade(p, facing, Right(street.Along) * MathF.Sign(street.Side));
                break;
            case "tyre wall":
                stock.Stand("tyres", p, height, Right(facing));
                island.Ground.Claim(p, Clearing);
                break;
            case "hay bale" when island.Ground.IsFree(p, 2):
                stock.Stand("bale", p, height, Heading(dice.Next(360)));
                island.Ground.Claim(p, Clearing);
                break;
            case "avenue tree": stock.Stand($"poplar {1 + dice.Next(2)}", p, height, facing, null,
                new(0.9f + 0.2f * dice.NextSingle())); break;
        }
    }

    /// <summary>Two crates below, one on top. On a slope each of the two stands on its own ground, and the upper one is left out.</summary>
    void StackCrates(Vector2 p, float yaw)
    {
        const float steepest = 0.06f; // metres between the two below
        var facing = Heading(yaw);
        for (int i = 0, count = 2 + dice.Next(4); i < count; i++)
        {
            var row = p + Right(facing) * (i / 3);
            float rear = streets.Top(row - facing / 2), front = streets.Top(row + facing / 2);
            var towards = Heading(yaw + dice.Next(12));
            if (i % 3 < 2) stock.Stand("crate", row + facing * (i % 3 - 0.5f), i % 3 == 0 ? rear : front, towards);
            else if (MathF.Abs(front - rear) < steepest) stock.Stand("crate", row, MathF.Max(front, rear) + 0.75f, towards);
        }
    }

    /// <summary>Whether a place is in the first view of new players, who would look at the grey back of a signpost there.</summary>
    bool IsInFirstPicture(Vector2 p) => Vector2.Distance(p, world.Placements.Spawns[0].Pose.Position) < 60;

    /// <summary>
    /// On fast roads signposts are larger, because drivers have less time to read, except on pavements. In front of a house they shrink to fit.
    /// </summary>
    void PutSignpost(DirectionSign sign, Vector2 facing, bool onPavement)
    {
        const float usualSpeed = 65, smallest = 0.6f, crown = 4; // km/h, times the usual size, metres
        var lines = signposts.At(sign.Link, sign.ToEnd);
        if (lines.Length == 0) return;
        var road = sign.Link.Road;
        float size = onPavement ? 1 : MathF.Max(1, road.Style.SpeedKmh / usualSpeed);
        Vector2 kerb = sign.Pose.Position + Right(facing) * Signpost.Half, outwards = -Right(facing) * Signpost.Half; // where it begins, and half of its width
        while (size > smallest && HouseBehind(kerb + outwards * 2 * size, 0.15f) is not null) size -= 0.1f;
        var at = kerb + outwards * size;
        string name = $"signpost {++signpostCount}";
        stock.Know(name, reach: 300, Signpost.Build(lines, road.Class is RoadClass.Motorway));
        stock.Stand(name, at, streets.Top(at), facing, scale: new(size));
        for (int i = 0; i < 5; i++) island.Ground.Claim(at + facing * i * 6, Signpost.Half * size + crown - i); // keeps plants from hiding it
    }

    /// <summary>Seats between two palms, which face the sea or the road.</summary>
    void FurnishShade(Vector2 palm, Vector2 along, Vector2 outwards)
    {
        const float between = 6; // metres
        var middle = palm + along * between;
        void Put(string thing, float on, float away, Vector2 facing, Vector3? tint = null)
        {
            var at = middle + along * on + outwards * away;
            stock.Stand(thing, at, streets.Top(at), facing, tint);
        }

        switch (dice.Next(6))
        {
            case 0 or 1:
                benches.Put(middle, streets.Top(middle), outwards);
                Put("planter", 2, 0, outwards);
                Put("planter", -2, 0, outwards);
                break;
            case 2 or 3:
                var cloth = Colours.Parasols[dice.Next(Colours.Parasols.Length)];
                Put("cafe", -1.4f, 0.2f, outwards, cloth * 0.45f);
                Put("cafe", 1.4f, 0.2f, outwards, cloth * 0.45f);
                Put("parasol", 0, 0.2f, outwards, cloth);
                break;
            case 4: ParkBicycles(4, middle, along, outwards); break;
        }
    }

    /// <summary>Parks bicycles side by side, level with the pavement where it leans, and never behind a bin or a lamp.</summary>
    void ParkBicycles(int count, Vector2 first, Vector2 along, Vector2 facing)
    {
        const float apart = 0.62f, halfLong = 0.52f; // metres, up to the hubs
        if (!IsClear(first + along * (count - 1) * apart / 2)) return;
        for (int i = 0; i < count; i++)
        {
            var at = first + along * i * apart;
            float front = streets.Top(at + facing * halfLong), rear = streets.Top(at - facing * halfLong);
            stock.Stand("bicycle", at, (front + rear) / 2, facing, Colours.Plaster[dice.Next(8)] * 0.4f, pitch: MathF.Atan2(rear - front, 2 * halfLong));
        }
    }

    // ---- posters

    const float PosterEvery = 430; // metres between two of them
    const float Steepest = 0.15f;  // largest slope of the land below a poster, one of whose feet would otherwise hang in the air

    /// <summary>Puts up posters beside fast roads, turned a little towards approaching drivers.</summary>
    void PutUpPosters()
    {
        var taken = new List<Vector2>();
        foreach (var link in island.Roads.Links)
        {
            if (link.Road.Class is not (RoadClass.Motorway or RoadClass.Main or RoadClass.Country or RoadClass.Boulevard)) continue;
            for (float s = 40; s < link.Length - 40; s += 20)
            {
                var (point, along) = Alignment.At(link.Points, s);
                var right = Right(along);
                var at = point + right * (link.Road.HalfWidth + 9.5f);
                if (link.Spans[(int)(s / link.Spacing)] != Span.Ground || taken.Any(other =>
                    Vector2.DistanceSquared(other, at) < PosterEvery * PosterEvery)) continue;
                if (!island.Ground.IsFree(at, 5) || MathF.Abs(island.Land.At(at) - link.HeightAt(s)) > 1.6f || island.Land.Slope(at, 4).Length() > Steepest
                    || island.Use.Wood(at) > 0 || streets.Walk(link, s) > 0) continue; // no posters where people live, and so where there are pavements
                taken.Add(at);
                for (int i = 0; i < 5; i++) island.Ground.Claim(at - along * i * 9 - right * 0.35f * i, 7); // keeps plants from hiding it
                stock.Stand("billboard", at, island.Land.At(at), Unit(-along - right * 0.35f));
            }
        }
    }
}
