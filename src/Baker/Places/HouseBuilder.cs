using System.Numerics;
using Kestrava.Baker.Places.Houses;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Builds on the plots of the plan: rows of town houses, villas with gardens, halls, farms.</summary>
public sealed class HouseBuilder(Island island, Streets streets, GroundCover cover, Chunks chunks, Stock stock)
{
    const float Storey = 3.2f; // metres, on the plan

    const float LeastForFarm = 11; // metres; on a shorter plot a farm would reach onto the side road

    internal const float PlinthDepth = 5; // metres below the floor, because houses also stand on slopes

    const int Variants = 3;     // of each kind of house; every one costs draw calls. The first is the narrowest

    const float Narrowest = 0.8f; // share of its width to which a detached house may shrink before its windows look squeezed

    /// <summary>Where the paths of houses meet the pavement.</summary>
    public readonly List<Vector2> Gates = [];

    Random dice = null!; // of the plot that is being built on
    int last; // number of the house that was built before

    /// <summary>
    /// The houses of one kind that stand on a plot: their width and depth, and the gap that the plan left between two plots.
    /// </summary>
    readonly record struct Row(string Thing, Family Family, float Wide, float Deep, float Gap);

    public void Build()
    {
        foreach (var plot in island.Ground.Buildings)
        {
            dice = Dice.At(plot.Centre);
            if (plot.Kind == Quarter.Industry && Plan.Basins.Any(basin => SignedDistance(basin, plot.Centre) > -95)) StackContainers(plot);
            else Build(plot);
        }
    }

    void Build(Building plot)
    {
        var front = FrontOf(plot);
        var door = plot.Centre + front * (plot.Width / 2);
        if (streets.At(door + front * 3) is { Span: Span.Bridge }) return; // the plan lines viaducts with houses, too
        float floor = FloorOf(plot, door, front);
        int storeys = (int)MathF.Round(plot.Height / Storey);
        var row = RowFor(plot, storeys);

        // a plot may be wider than any house: then a row of them fills it, stretched a little so that no gap remains
        float frontage = plot.Length + row.Gap, depth = row.Family == Family.Industrial ? plot.Width / 26
            : MathF.Min(1.3f, plot.Width / row.Deep);
        int count = Math.Max(1, (int)MathF.Round(frontage / row.Wide));
        var doors = new List<Vector2>();
        for (int i = 0; i < count; i++)
        {
            bool isCorner = row.Gap > 0 && row.Thing != "high" && (i == 0 && IsOpen(plot, -1) || i == count - 1 && IsOpen(plot, 1));
            int number = last = (last + 1 + dice.Next(Variants - 1)) % Variants; // never the same as the neighbour's
            if (isCorner) number %= 2;
            if (row.Gap < 0.1f && Kit.Width(row.Family, number) * Narrowest > frontage / count) number = 0; // otherwise it would reach onto the side road
            float wide = Kit.Width(row.Family, number), stretch = frontage / count / wide;
            if (row.Gap < 0.1f) stretch = Math.Clamp(stretch, Narrowest, 1.15f);
            var at = door + plot.Along * ((i + 0.5f) / count - 0.5f) * frontage;
            stock.Stand(isCorner ? $"{row.Thing} corner {number}" : $"{row.Thing} {number}", at, floor, front, PlasterTint(),
                new(stretch, 1, depth));
            stock.Stand("plinth", at, floor + 0.01f, front, null, new(wide * stretch - 0.06f, PlinthDepth, row.Deep * depth - 0.06f));
            doors.Add(at - Right(front) * House.DoorOf(row.Family, wide) * stretch);
        }
        if (plot.Kind is Quarter.Suburb or Quarter.Village) PlantGarden(plot, front, doors);
        if (plot.Kind is Quarter.Village) EncloseGarden(plot, front, row.Deep * depth);
        else if (plot.Kind == Quarter.Industry) FillYard(plot, front);
        else if (plot.Kind is Quarter.Centre or Quarter.Resort)
            foreach (int end in Piece.Sides)
                if (IsOpen(plot, end)) PlantEnd(plot, front, end, row.Deep * depth);
        AddToHorizon(plot, front, floor);
    }

    Vector3 PlasterTint() => Colours.Plaster[dice.Next(Colours.Plaster.Length)];

    // A plot knows the direction of its street but not on which side that is; the door faces the nearer road.
    Vector2 FrontOf(Building plot)
    {
        float Beyond(int side) =>
            streets.At(plot.Centre + Right(plot.Along) * side * (plot.Width / 2 + 3),
                link => link.Road.Style.Pavement > 0 || plot.Kind != Quarter.Centre)
            is { } road && MathF.Abs(Vector2.Dot(road.Along, plot.Along)) > 0.8f ? MathF.Abs(road.Beyond) : 99;
        return Right(plot.Along) * (Beyond(1) <= Beyond(-1) ? 1 : -1);
    }

    float FloorOf(Building plot, Vector2 door, Vector2 front) =>
        plot.Kind is Quarter.Centre or Quarter.Resort && streets.At(door + front * 2) is { Beyond: < 3 } street
            ? street.Height + Streets.Kerb
            : MathF.Max(cover.Level(door) + 0.12f, island.Land.At(plot.Centre) - 0.7f);

    Row RowFor(Building plot, int storeys)
    {
        Row farm = new("farm", Family.Farm, 17, 8.5f, 0), cottage = new("fishing", Family.Fishing, 7.4f, 7.5f, 0),
            villa = new("suburb", Family.Suburb, 12, 9, 0);
        return plot.Kind switch
        {
            Quarter.Centre when storeys < 5 => new("old town", Family.OldTown, 9.6f, 9, 0.8f),
            Quarter.Centre when storeys > 6 => new("high", Family.Boulevard, 16, 12, 0.8f),
            Quarter.Centre => new("boulevard", Family.Boulevard, 16, 12, 0.8f),
            Quarter.Resort => new("boulevard", Family.Boulevard, 16, 12, 0.01f),
            Quarter.Industry => new("industrial", Family.Industrial, 29, 26, 0),
            Quarter.Village when Vector2.Distance(plot.Centre, V(2430, 2940)) < 260 => cottage,
            Quarter.Village => dice.Next(3) == 0 ? plot.Length < LeastForFarm ? cottage : farm : dice.Next(2) == 0 ? villa : cottage, // no two alike in a row
            _ => villa,
        };
    }

    bool IsOpen(Building plot, int end)
    {
        var beside = plot.Centre + plot.Along * end * (plot.Length / 2 + 4);
        return !island.Ground.Buildings.Any(other => other != plot && Vector2.DistanceSquared(other.Centre, beside) < 1600
            && Contains(other.Corners, beside));
    }

    /// <summary>Whether a point is inside a house or within this many metres of its walls.</summary>
    bool IsNearHouse(Vector2 p, float away) => island.Ground.Buildings.Any(house =>
        Vector2.DistanceSquared(house.Centre, p) < 900 && SignedDistance(house.Corners, p) > -away);

    /// <summary>A hedge towards the street with a gap for each door and its path, a tree and flowers behind it.</summary>
    void PlantGarden(Building plot, Vector2 front, List<Vector2> doors)
    {
        const float gap = 2.1f, crown = 3; // metres to either side
        foreach (var door in doors) LayPath(door, front);
        var gate = plot.Centre + front * (plot.Width / 2 + (plot.Kind == Quarter.Suburb ? 4.9f : 2.2f));
        void Plant(string thing, Vector2 at, float size)
        {
            if (streets.At(at) is not { Beyond: < 1 }) stock.Stand(thing, at, cover.Level(at), front, null, new(size));
        }
        for (float x = -plot.Length / 2 - 3; x < plot.Length / 2 + 3; x += 2.9f)
            if (doors.All(door => MathF.Abs(Vector2.Dot(gate + plot.Along * x - door, plot.Along)) > gap)) Plant("hedge", gate + plot.Along * x, 0.8f);
        string tree = $"oak {1 + dice.Next(3)}";
        var behind = plot.Centre - front * (plot.Width / 2 + 5) + plot.Along * (dice.NextSingle() - 0.5f) * plot.Length;
        float grown = 0.6f + 0.4f * dice.NextSingle();
        if (!IsNearHouse(behind, crown)) Plant(tree, behind, grown);
        Plant("flowering bush 1", gate - front * 2.4f + plot.Along * plot.Length * 0.34f, 0.8f);
    }

    /// <summary>Slabs from a door to the street.</summary>
    void LayPath(Vector2 door, Vector2 front)
    {
        const float half = 0.6f, step = 0.8f, high = 0.05f, longest = 11; // metres
        float length = 0.5f;
        while (length < longest && streets.At(door + front * length) is not { Beyond: < 0.1f }) length += step;
        if (length >= longest) return;
        Gates.Add(door + front * length);
        cover.Clear(door, door + front * length);
        Slice? last = null;
        for (float away = 0.1f; away < length + step; away += step)
        {
            var at = door + front * away;
            var cut = new Slice(new(at.X, cover.Level(at) + high, at.Y), new(Right(front).X, 0, Right(front).Y), away);
            if (last is { } before)
            {
                var piece = new Piece(before, cut, chunks.At(at), Detail.Near);
                piece.Strip(Surface.Pavement, new(-half, 0), new(half, 0), Tint.Grey(0.9f));
                foreach (int side in Piece.Sides)
                    piece.Sweep(side, Surface.Kerb, Tint.Grey(0.8f), new(half, 0), new(half + 0.08f, 0), new(half + 0.08f, -0.3f));
            }
            last = cut;
        }
    }

    readonly HashSet<(int, int)> hedged = []; // neighbours share one hedge

    /// <summary>A piece of land behind each house, with a hedge round it that closes the gap to the next house.</summary>
    void EncloseGarden(Building plot, Vector2 front, float deep)
    {
        const float stretch = 2.6f, beside = 2.4f, behind = 9; // metres: a piece of hedge, and from the house to it
        float half = plot.Length / 2 + beside;
        foreach (int end in Piece.Sides)
        {
            for (float back = 1.6f; back < deep + behind; back += stretch) Plant(end * half, back, plot.Along);
            Plant(end * (half - beside / 2), 0.4f, front);
        }
        for (float x = -half + stretch / 2; x < half; x += stretch) Plant(x, deep + behind, front);

        void Plant(float x, float back, Vector2 facing)
        {
            var at = plot.Centre + front * (plot.Width / 2 - back) + plot.Along * x;
            bool isFree = streets.At(at) is not { Beyond: < 0.7f } && island.Land.At(at) > 1.5f && !island.Ground.IsInDriveway(at, 12)
                && !IsNearHouse(at, 0.5f)
                && !island.Ground.Lots.Any(lot => SignedDistance(lot.Corners, at) > -2);
            if (isFree && hedged.Add(((int)(at.X / 2), (int)(at.Y / 2)))) stock.Stand("hedge", at, cover.Level(at) - 0.05f, facing, null, new(0.75f));
        }
    }

    /// <summary>Fills the yard in front of a hall: a truck at its gate, a container or two, a wild tree.</summary>
    void FillYard(Building plot, Vector2 front)
    {
        const float fromWall = 3.6f, halfLorry = 7; // metres
        void Put(string thing, float along, float away, Vector2 facing, Vector3? tint = null, float up = 0, float size = 1, float half = 0,
            float level = 0)
        {
            var at = plot.Centre + front * (plot.Width / 2 + away) + plot.Along * along;
            if (level > 0 && !Containers.IsLevel(island.Land, at, level)) return;
            float room = half > 0 ? 3.5f : 2.2f;
            foreach (float end in (ReadOnlySpan<float>)[-half, 0, half])
                if (streets.At(at + facing * end)?.Beyond < room) return;
            if (island.Ground.IsInDriveway(at, 12)) return;
            stock.Stand(thing, at, cover.Level(at) + up, facing, tint, new(size));
        }
        float half = plot.Length / 2;
        Vector3 Paint() => Containers.PaintFrom(dice);
        if (dice.Next(2) == 0)
            Put($"truck {dice.Next(2)}", half * (dice.NextSingle() - 0.5f), fromWall, plot.Along, Paint(), half: halfLorry, level: halfLorry);
        int corner = dice.Next(2) * 2 - 1;
        for (int k = 0; k <= dice.Next(2); k++)
            Put("container", corner * (half - 4), fromWall - 1.6f, front, Paint(), k * Containers.Tall, level: Containers.Long / 2);
        Put($"oak {1 + dice.Next(3)}", -corner * (half + 4.5f), 1 + 2 * dice.NextSingle(), front, size: 0.8f + 0.4f * dice.NextSingle());
        for (int i = 0; i < 3; i++)
            Put("bush 1", -corner * (half + 2 + 2 * i), 0.5f + dice.NextSingle(), Heading(dice.Next(360)),
                size: 0.6f + 0.4f * dice.NextSingle());
    }

    /// <summary>At the end of a row of houses a hedge closes the yard, and trees stand in front of the gable.</summary>
    void PlantEnd(Building plot, Vector2 front, int end, float deep)
    {
        const float away = 5.4f, stretch = 2.9f; // metres from the gable to the hedge, and from one piece of hedge to the next
        var door = plot.Centre + front * (plot.Width / 2) + plot.Along * end * plot.Length / 2;
        void Plant(string thing, float outwards, float back, Vector2 facing, float size, Vector3? tint = null)
        {
            var at = door + plot.Along * end * outwards - front * back;
            bool isFree = island.Ground.IsFree(at) && streets.At(at) is not { Beyond: < 1.5f } && island.Land.At(at) > 1.5f;
            if (isFree) stock.Stand(thing, at, cover.Level(at), facing, tint, new(size));
        }
        for (float back = 1.5f; back < deep + 6; back += stretch) Plant("hedge", away, back, plot.Along * end, 0.95f);
        for (float x = 1.5f; x < away; x += stretch) Plant("hedge", x, deep + 6, front, 0.95f);
        Plant($"oak {1 + dice.Next(3)}", 3.1f, deep * 0.30f, front, 0.72f + 0.2f * dice.NextSingle());
        Plant($"poplar {1 + dice.Next(2)}", 3.3f, deep * 0.78f, front, 0.75f + 0.2f * dice.NextSingle());
        Plant("flowering bush 1", 2.2f, deep * 0.55f, front, 0.9f);
        Plant("bush 1", 1.4f, deep * 0.08f + 1, front, 0.8f);
    }

    // The coarsest version of a house, for the horizon.
    void AddToHorizon(Building plot, Vector2 front, float floor)
    {
        var far = chunks.At(plot.Centre)[Detail.Far];
        var pose = Matrix4x4.CreateRotationY(MathF.Atan2(front.X, front.Y)) * Matrix4x4.CreateTranslation(plot.Centre.X, floor,
            plot.Centre.Y);
        float length = plot.Length / 2, width = plot.Width / 2;
        far.Box(new(-length, -3, -width), new(length, plot.Height, width), Surface.Wall, Tint.Of(PlasterTint() * 0.9f), pose);
        var lights = new Random((int)(plot.Centre.X * 31 + plot.Centre.Y));
        for (float y = 1.1f; y + 1.6f < plot.Height; y += Storey) // bands of windows, some of them lit at night
            foreach (int side in (ReadOnlySpan<int>)[-1, 1])
                for (int part = -1; part < 2; part += 2)
                {
                    float left = side * (part < 0 ? -length * 0.92f : length * 0.08f);
                    float right = side * (part < 0 ? -length * 0.08f : length * 0.92f), z = side * (width + 0.06f);
                    far.Quad(At(left, y, z), At(right, y, z), At(right, y + 1.3f, z), At(left, y + 1.3f, z), Surface.Window, Tint.Grey(1, lights.NextSingle()));
                }
        Vector3 At(float x, float y, float z) => Vector3.Transform(new(x, y, z), pose);
        far.Prism([new(-width, plot.Height), new(width, plot.Height), new(0, plot.Height + width * 0.6f)], -length, length, Surface.Roof,
            Tint.Grey(0.9f),
            Matrix4x4.CreateRotationY(MathF.PI / 2) * pose);
    }

    /// <summary>Puts containers where the plan has a hall beside the harbour basins: cranes need room there, and drivers can see the ships.</summary>
    void StackContainers(Building plot)
    {
        for (float x = -plot.Length / 2 + 4; x < plot.Length / 2 - 3; x += Containers.Long)
            for (float z = -plot.Width / 2 + 2; z < plot.Width / 2 - 1; z += Containers.Wide)
            {
                if ((int)(z / Containers.Wide) % 4 == 3) continue;
                var at = plot.Centre + plot.Along * x + Right(plot.Along) * z;
                Containers.Stack(stock, island.Land, at, cover.Level(at), Right(plot.Along), (int)(Ripple.At(at.X / 14, at.Y / 9, 71) * 4.4f));
            }
    }
}
