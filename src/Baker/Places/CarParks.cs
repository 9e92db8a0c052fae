using System.Numerics;
using Kestrava.Baker.Places.Street;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Builds the places beside roads: the asphalt, the drive to the street, and the service building.</summary>
public sealed class CarParks(Island island, Streets streets, GroundCover cover, Chunks chunks, Stock stock)
{
    const float Bay = 2.7f, BayLength = 5;    // metres for each car
    public const float Raise = 0.10f;         // metres over the road beside it
    const float HalfDrive = 4;                // metres
    const float Verge = 3;                    // metres from a yard to its street, with no pavement between them
    const float LaneMiddle = 1.95f, FarFromLanes = 100; // metres across the road as its shader counts them: with and without traces of tyres and engines

    const int ParkingSign = 11;

    static readonly uint worn = Tint.Of(0.1f, 0.1f, 0.8f), dusty = Tint.Of(0.1f, 1, 0.8f);

    readonly Benches benches = new(stock);
    Random dice = null!; // of the car park that is being laid

    public void Lay()
    {
        foreach (var lot in island.Ground.Lots)
        {
            dice = Dice.At(lot.Centre);
            var toRoad = Unit(Alignment.At(lot.Link.Points, lot.S).Point - lot.Centre);
            LayAsphalt(lot, toRoad);
            LayParapet(lot, toRoad);
            Furnish(lot, toRoad);
        }
    }

    static Slice Cut(Vector2 at, float height, Vector2 right, float s) => new(new(at.X, height, at.Y), new(right.X, 0, right.Y), s);

    /// <summary>A cross-section of one side of a drive, which leans with its street; on a crest both sides fall away.</summary>
    /// <param name="kerb">metres above the street, all across: a bent kerb must not pull one corner under the pavement</param>
    Slice Cut(Link street, Vector2 at, Vector2 right, int side, float s, float kerb = 0)
    {
        float middle = HeightOf(at), edge = HeightOf(at + right * side * HalfDrive);
        return new(new(at.X, middle, at.Y), new(right.X, (edge - middle) * side / HalfDrive, right.Y), s);

        float HeightOf(Vector2 p) => 0.02f + (streets.At(p, link => link == street) is { } road
            ? street.HeightAt(road.S) + street.LeanAt(road.S) * road.Side + kerb
            : island.Land.At(p));
    }

    void LayAsphalt(Lot lot, Vector2 toRoad)
    {
        // looking towards the road
        var right = Right(toRoad);
        float half = lot.Place.Length / 2, deep = lot.Place.Width, height = lot.Height + Raise;
        Vector2 back = lot.Centre - toRoad * deep / 2, gate = lot.Centre + toRoad * deep / 2;
        new Piece(Cut(back, height, right, 300), Cut(gate, height, right, 300 + deep), chunks.At(lot.Centre), Detail.Middle)
            .Strip(Surface.Asphalt, new(-half, 0), new(half, 0), FarFromLanes, FarFromLanes + 2 * half, 0, worn, worn, worn, worn);
        float front = HasFrontBays(lot) ? deep - BayLength : deep;
        LayBays(lot, back, height, right, dusty, worn);
        LayAisle(lot, back + toRoad * (BayLength + front) / 2, height, right, (front - BayLength) / 2);
        if (front < deep) LayBays(lot, back + toRoad * front, height, right, worn, worn);
        foreach (var detail in (ReadOnlySpan<Detail>)[Detail.Near, Detail.Middle]) LayDrive(lot, gate, toRoad, detail);

        var pose = Matrix4x4.CreateRotationY(MathF.Atan2(toRoad.X, toRoad.Y)) * Matrix4x4.CreateTranslation(gate.X, height, gate.Y);
        const float drive = HalfDrive + 0.2f; // metres
        var mesh = chunks.At(lot.Centre)[Detail.Near];
        foreach (var (from, to) in ((float, float)[])[(-half, -drive), (drive, half)])
        {
            // on a slope the kerb is the top of a wall
            float lowest = Enumerable.Range(0, 9).Min(i => island.Land.At(gate + toRoad * 0.5f + right * Mix(from, to, i / 8f)));
            float foot = MathF.Min(-0.5f, lowest - height - 0.4f);
            mesh.Box(new(from, foot, -0.12f), new(to, 0.12f, 0.12f), Surface.Kerb, pose: pose);
        }
        mesh.Box(new(-drive, -0.5f, -0.12f), new(drive, -0.005f, 0.12f), Surface.Asphalt, worn, pose); // no gap where the drive leans away
        PaintBays(lot, right, toRoad, height);
    }

    /// <summary>A low wall with a coping, behind the benches of a viewpoint.</summary>
    void LayParapet(Lot lot, Vector2 toRoad)
    {
        const float beyond = 2.6f, drop = 1.5f, foot = -1.2f, top = 0.62f, cap = 0.12f, thick = 0.2f; // metres
        Vector2 rear = lot.Centre - toRoad * lot.Place.Width / 2, middle = rear - toRoad * beyond;
        if (!lot.Place.HasView || lot.Place.Yard.Y > 0 || lot.Height - island.Land.At(middle - toRoad * 5) < drop) return;
        float half = lot.Place.Length / 2 + 1.3f;
        var chunk = chunks.At(middle);
        var pose = Matrix4x4.CreateRotationY(MathF.Atan2(toRoad.X, toRoad.Y)) * Matrix4x4.CreateTranslation(middle.X, lot.Height, middle.Y);
        Build(new(-half, -thick), new(half, thick));
        foreach (int side in Piece.Sides) Build(new(side * half - thick, thick), new(side * half + thick, beyond));

        void Build(Vector2 from, Vector2 to)
        {
            var jut = new Vector2(0.05f);
            chunk[Detail.Near].Box(new(from.X, foot, from.Y), new(to.X, top, to.Y), Surface.Stone, pose: pose);
            chunk.Solid.Box(new(from.X, foot, from.Y), new(to.X, top + cap, to.Y), Surface.Kerb, pose: pose);
            (from, to) = (from - jut, to + jut);
            chunk.Trim(() => chunk[Detail.Near].Box(new(from.X, top, from.Y), new(to.X, top + cap, to.Y), Surface.Kerb, Tint.Grey(0.95f), pose));
        }
    }

    /// <summary>A row of bays, each worn by the cars that have stood in it.</summary>
    void LayBays(Lot lot, Vector2 rear, float height, Vector2 right, uint atRear, uint atFront)
    {
        float half = lot.Place.Length / 2;
        var row = new Piece(
            Cut(rear, height, right, 300), Cut(rear - Right(right) * BayLength, height, right, 300 + BayLength), chunks.At(lot.Centre), Detail.Near);
        for (float from = -half, to = -half + 0.3f; from < half; from = to, to = MathF.Min(to + Bay, half))
            row.Strip(Surface.Asphalt, new(from, 0), new(to, 0),
                LaneMiddle - (to - from) / 2, LaneMiddle + (to - from) / 2, from * 7, atRear, atRear, atFront, atFront);
    }

    /// <summary>The lanes between the bays, where cars drive; the asphalt on either side of them is hardly worn.</summary>
    void LayAisle(Lot lot, Vector2 middle, float height, Vector2 right, float halfWidth)
    {
        float half = lot.Place.Length / 2, lanes = MathF.Min(halfWidth, 2 * LaneMiddle);
        var across = Right(right);
        var aisle = new Piece(
            Cut(middle - right * half, height, across, 0), Cut(middle + right * half, height, across, 2 * half), chunks.At(lot.Centre), Detail.Near);
        aisle.Strip(Surface.Asphalt, new(-lanes, 0), new(lanes, 0), -2 * LaneMiddle, 2 * LaneMiddle, 0, worn, worn, worn, worn);
        if (lanes == halfWidth) return;
        aisle.Strip(Surface.Asphalt, new(-halfWidth, 0), new(-lanes, 0), FarFromLanes, FarFromLanes + halfWidth - lanes, 0, worn, worn, worn, worn);
        aisle.Strip(Surface.Asphalt, new(lanes, 0), new(halfWidth, 0), FarFromLanes, FarFromLanes + halfWidth - lanes, 0, worn, worn, worn, worn);
    }

    /// <summary>
    /// The drive from the yard to the street. To a higher street it climbs from within the yard, to a lower one it descends from the gate and over the
    /// kerb. On a slope it twists with the street. Where there is no kerb it widens towards the road, between banks of turf.
    /// </summary>
    void LayDrive(Lot lot, Vector2 gate, Vector2 toRoad, Detail detail)
    {
        const float ramp = 5, slabs = 1.15f, shoulder = 4.5f, flare = 1.45f; // metres of the climb, of slabs beyond a pavement and beside the drive
        var right = Right(toRoad);
        float road = Verge + lot.Link.Road.Style.Pavement, walk = streets.Walk(lot.Link, lot.S), edge = road - walk - slabs;
        bool hasWalk = walk > 0;
        float kerb = hasWalk ? Streets.Kerb : 0;
        float yard = lot.Height + Raise + 0.01f, from = Cut(lot.Link, gate + toRoad * edge, right, 1, 0, kerb).Middle.Y < yard + 0.12f ? 0 : edge - ramp;
        foreach (int side in Piece.Sides)
        {
            var last = Cut(gate + toRoad * from, yard, right, ramp + from);
            foreach (float away in hasWalk ? (ReadOnlySpan<float>)[edge, road - 0.01f, road + 0.9f] : [road - 0.1f, road + 0.9f])
            {
                var next = Cut(lot.Link, gate + toRoad * away, right, side, ramp + away, away < road ? kerb : 0);
                if (!hasWalk && away > road) next = next with { Right = next.Right * flare };
                var piece = new Piece(last, next, chunks.At(lot.Centre), detail);
                float left = MathF.Min(side, 0) * HalfDrive;
                piece.Strip(Surface.Asphalt, new(left, 0), new(left + HalfDrive, 0),
                    FarFromLanes + left, FarFromLanes + left + HalfDrive, 0, worn, worn, worn, worn);
                last = next;
                // slabs from the yard to the pavement, with their end hidden below its own
                if (hasWalk && away < road) piece.Sweep(side, Surface.Pavement, Tint.White, new(HalfDrive, -0.04f), new(HalfDrive + shoulder, -0.04f));
                else if (away > road || from < 0) continue;
                else if (cover.SurfaceAt(gate) is Surface.Concrete or Surface.Pavement) RoadMesher.LayApron(piece, side, HalfDrive);
                else RoadMesher.LayTurf(piece, side, HalfDrive, GroundCover.Turf(gate));
            }
        }
        if (detail == Detail.Near && !hasWalk && lot.Link.Road.Class is not RoadClass.Track) PaintGate(lot, gate + toRoad * (road + 0.28f), right);
    }

    /// <summary>Continues the line at the road's edge as dashes across the entrance.</summary>
    void PaintGate(Lot lot, Vector2 line, Vector2 right)
    {
        const float half = 5.7f, dash = 0.6f, wide = 0.07f; // metres
        var toRoad = -Right(right);
        foreach (int side in Piece.Sides)
        {
            var piece = new Piece(Cut(lot.Link, line - toRoad * wide, right, side, 0), Cut(lot.Link, line + toRoad * wide, right, side, 2 * wide),
                chunks.At(line), Detail.Near);
            for (float x = dash / 2; x < half; x += 2 * dash) piece.Sweep(side, Surface.Line, Tint.Of(0, 0, 0.7f), new(x, 0.012f), new(x + dash, 0.012f));
        }
    }

    static bool HasFrontBays(Lot lot)
    {
        const float turning = 6; // metres between two rows
        return lot.Place.Width >= 2 * BayLength + turning && !lot.Place.Serves;
    }

    /// <summary>Paints bays along the rear edge, and on either side of the gate where there is room to turn between them.</summary>
    void PaintBays(Lot lot, Vector2 right, Vector2 toRoad, float height)
    {
        const float free = HalfDrive + 2.5f; // metres
        Vector2 rear = lot.Centre - toRoad * lot.Place.Width / 2, front = lot.Centre + toRoad * (lot.Place.Width / 2 - BayLength);
        bool hasFront = HasFrontBays(lot);
        for (float x = -lot.Place.Length / 2 + 0.3f; x <= lot.Place.Length / 2; x += Bay)
        {
            if (MathF.Abs(x) > BesideBuilding(lot.Place.Kind)) Paint(rear + right * x);
            if (hasFront && MathF.Abs(x) > free) Paint(front + right * x);
        }

        void Paint(Vector2 from)
        {
            var line = new Piece(Cut(from, height, right, 0), Cut(from + toRoad * BayLength, height, right, BayLength), chunks.At(lot.Centre), Detail.Near);
            line.Strip(Surface.Line, new(-0.06f, 0.012f), new(0.06f, 0.012f), Tint.Of(0, 0, 0.7f));
        }
    }

    /// <summary>
    /// Distance in metres from the middle of a car park to where players arrive, on either side; further out at services, clear of the building.
    /// </summary>
    public static float Arrivals(Lot lot) => lot.Place.Length * (lot.Place.Serves ? 0.36f : 0.25f);

    /// <summary>Distance in metres from the rear edge of the car park to the place where cars are served.</summary>
    public static float FromRear(PlaceKind kind) => kind switch { PlaceKind.Fuel => 9.8f, PlaceKind.Showroom => 8.8f, _ => 5.6f };

    /// <summary>Distance in metres from the middle of the rear edge to the first bay beside the building.</summary>
    static float BesideBuilding(PlaceKind kind) => kind switch { < PlaceKind.Garage => 0, PlaceKind.Showroom => 16, _ => 9.6f };

    /// <summary>The service building of a place, and its colour.</summary>
    static (string Building, Vector3 Colour) ServiceAt(PlaceKind kind) => kind switch
    {
        PlaceKind.Fuel => ("fuel station", Vector3.One),
        PlaceKind.Showroom => ("showroom", Vector3.One),
        PlaceKind.Wash => ("wash", new(0.03f, 0.70f, 0.90f)),
        PlaceKind.Customise => ("paint booth", new(1, 0.10f, 0.55f)),
        PlaceKind.Oil => ("workshop", new(0.95f, 0.45f, 0.03f)),
        PlaceKind.Upgrade => ("workshop", new(0.25f, 0.72f, 0.02f)),
        PlaceKind.Suspension => ("workshop", new(0.36f, 0.22f, 1)),
        PlaceKind.Garage => ("workshop", new(0.03f, 0.22f, 0.95f)),
        _ => ("workshop", new(1, 0.15f, 0.03f)),
    };

    void Furnish(Lot lot, Vector2 toRoad)
    {
        var right = Right(toRoad);
        float half = lot.Place.Length / 2, back = -lot.Place.Width / 2, height = lot.Height + Raise;
        float taken = BesideBuilding(lot.Place.Kind);
        const float room = 4; // metres on either side that stay free for arriving players and for the view
        for (float x = -half + 0.3f; x + Bay < half; x += Bay)
            if ((x > taken || x + Bay < -taken || taken == 0) && dice.Next(10) < (lot.Place.Serves ? 7 : 4)
                && (lot.Place.Serves || MathF.Abs(MathF.Abs(x + Bay / 2) - Arrivals(lot)) > room))
                Put(Colours.Cars[dice.Next(Colours.Cars.Length)], x + Bay / 2, back + 2.6f, dice.Next(3) == 0 ? toRoad : -toRoad);
        Vector2 At(float x, float z) => lot.Centre + right * x + toRoad * z;
        void Put(string thing, float x, float z, Vector2? facing = null, Vector3? tint = null, Vector3? size = null) =>
            stock.Stand(thing, At(x, z), height, facing ?? toRoad, tint, size);

        PlantRound(lot, toRoad);
        var sign = At(-HalfDrive - 1.3f, 1.1f - back); // faces the drivers on this side of the road
        if (!lot.Place.Serves) stock.Stand($"sign {ParkingSign}", sign, cover.Level(sign), -right);
        switch (lot.Place.Kind)
        {
            case >= PlaceKind.Garage:
                var (building, colour) = ServiceAt(lot.Place.Kind);
                Put(building, 0, back + FromRear(lot.Place.Kind), tint: colour);
                Put("flag 6", half - 1.5f, -back - 1.5f, right);
                break;
            case PlaceKind.View or PlaceKind.Light:
                foreach (float x in (ReadOnlySpan<float>)[-8, 0, 8])
                    benches.Put(At(x, back - 1.2f), cover.Level(At(x, back - 1.2f)), -toRoad);
                break;
            case PlaceKind.Beach or PlaceKind.Harbour or PlaceKind.Square:
                Put("kiosk", -half + 3, -back - 2, right);
                break;
        }
    }

    /// <summary>Lamps and trees at its corners, and hedges where they hide nothing.</summary>
    void PlantRound(Lot lot, Vector2 toRoad)
    {
        const float hedge = 2.9f, beside = 1.3f; // metres: a piece of hedge, and from the asphalt to it
        var right = Right(toRoad);
        float half = lot.Place.Length / 2, deep = lot.Place.Width / 2;
        foreach (int side in Piece.Sides)
        {
            stock.Stand("lamp", lot.Centre + right * side * (half - 0.4f) - toRoad * (deep - 0.4f), lot.Height + Raise, -right * side);
            for (float z = -deep + 1; z < deep - 1; z += hedge) Plant("hedge", side * (half + beside), z, right * side, 0.8f);
            Plant($"oak {1 + dice.Next(3)}", side * (half + 3), deep - 1, toRoad, 0.7f);
            Plant($"flowering bush {1 + dice.Next(2)}", side * (HalfDrive + 2.2f), deep + 1.3f, toRoad, 0.7f);
        }
        for (float x = -half + 1; x < half && !lot.Place.HasView && lot.Place.Yard.Y == 0; x += hedge) Plant("hedge", x, -deep - beside, toRoad, 0.8f);

        void Plant(string thing, float x, float z, Vector2 facing, float size)
        {
            var at = lot.Centre + right * x + toRoad * z;
            float land = cover.Level(at);
            bool isFree = MathF.Abs(land - lot.Height) < 1.2f && streets.At(at) is not { Beyond: < 1 }
                && !island.Ground.Buildings.Any(house => Contains(house.Corners, at));
            if (isFree) stock.Stand(thing, at, land - 0.05f, facing, null, new(size));
        }
    }
}
