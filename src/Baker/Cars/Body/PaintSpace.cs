using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// Finds the place on the livery texture for any place on a car. Only the position counts, not the part, so a drawing continues across the bumpers of other
/// kits, spoilers and doors.
/// </summary>
sealed class PaintSpace
{
    const float NoseCorner = 0.42f, TailCorner = 0.34f; // radius of the corners round which the flanks are unrolled
    const float Eaves = 0.26f;                          // the roof's sheet reaches further than the roof, for the spoiler of a hatchback
    const float WindowTop = 1.2f;                       // where the upper edge of the screens lies on the sheets of nose and tail

    /// <summary>A corner of the car seen from above: its centre, counted from the middle of the car, and its radius.</summary>
    readonly record struct Corner(float X, float Z, float Radius)
    {
        /// <summary>Distance along the surface from the middle of the flank round the corner to the middle of nose or tail.</summary>
        public float Way => Z + Radius * MathF.PI / 2 + X;
    }

    readonly CarDesign design;
    readonly BodyLines lines;
    readonly Spline parting;
    readonly Corner nose, tail;

    public PaintSpace(CarDesign design)
    {
        this.design = design;
        lines = new(design);
        parting = lines.Parting();
        nose = new(lines.ShoulderWidth(design.Nose - NoseCorner) - NoseCorner, design.Nose - NoseCorner, NoseCorner);
        tail = new(lines.ShoulderWidth(design.Tail + TailCorner) - TailCorner, -design.Tail - TailCorner, TailCorner);
    }

    /// <summary>The places where a drawing continues from one sheet to the next: round the four corners, and over the car from nose to tail.</summary>
    public PaintWay[] Ways()
    {
        Vector2 front = PaintSheets.Foot(PaintSheet.Front), roof = PaintSheets.Foot(PaintSheet.Roof),
            rear = PaintSheets.Foot(PaintSheet.Rear);
        float bonnet = design.NoseHeight - design.Clearance, boot = design.TailHeight + design.Kick - design.Clearance,
            eaves = Eaves - design.RoofEnd;
        var over = new PaintWay(PaintSheet.Front, PaintSheet.Roof, true, front + roof + new Vector2(0, bonnet + design.Nose + eaves),
            float.MaxValue);
        var down = new PaintWay(PaintSheet.Roof, PaintSheet.Rear, false, rear - roof + new Vector2(0, boot - design.Tail - eaves),
            float.MaxValue);
        var ways = new List<PaintWay> { over, down, new(PaintSheet.Front, PaintSheet.Rear, true, over.Step + down.Step, float.MaxValue) };
        foreach (var (flank, side) in (ReadOnlySpan<(PaintSheet, int)>)[(PaintSheet.Left, 1), (PaintSheet.Right, -1)])
        {
            var foot = PaintSheets.Foot(flank);
            ways.Add(new(flank, PaintSheet.Front, false, front - foot + new Vector2(side * nose.Way, 0), bonnet));
            ways.Add(new(flank, PaintSheet.Rear, false, rear - foot - new Vector2(side * tail.Way, 0), boot));
        }
        return [.. ways.SelectMany(way => new[] { way, way.Back })];
    }

    /// <summary>
    /// Cuts painted triangles where two sheets meet, and writes the place on the texture into the uv of paint and windows.
    /// </summary>
    public MeshBuilder Unroll(MeshBuilder mesh) => new Unrolling(this, mesh).Result;

    Corner Near(float z) => z > 0 ? nose : tail;

    /// <summary>Positive on the flanks, negative on the rest.</summary>
    float Flank(Vector3 p)
    {
        float x = MathF.Abs(p.X), z = MathF.Abs(p.Z);
        var corner = Near(p.Z);
        return MathF.Min(x - corner.X - (z - corner.Z), MathF.Max(x - parting[p.Z], 2 * (lines.BelowTop(p.Z) - p.Y)));
    }

    /// <summary>Positive on bonnet and boot, negative on nose and tail.</summary>
    float Deck(Vector3 p)
    {
        float across = MathF.Pow(MathF.Min(1, MathF.Abs(p.X) / (design.Width / 2)), 2.4f);
        return p.Z > 0 ? p.Y - design.NoseHeight + 0.02f + design.Nose - across * design.NoseRound - p.Z
            : p.Y - design.TailHeight - design.Kick + 0.02f + p.Z - design.Tail - across * design.TailRound;
    }

    /// <summary>Positive on the roof.</summary>
    float Roof(Vector3 p) => MathF.Min(design.Header + 0.17f - p.Z, p.Z - design.RoofEnd + Eaves);

    /// <summary>Metres on the texture.</summary>
    Vector2 Place(Vector3 p, PaintSheet sheet, bool deck)
    {
        float x = MathF.Abs(p.X), up = p.Y - design.Clearance, left = -MathF.Sign(p.X);
        var foot = PaintSheets.Foot(sheet);
        switch (sheet)
        {
            case PaintSheet.Left or PaintSheet.Right:
                return foot + new Vector2(sheet == PaintSheet.Left ? -Along(p) : Along(p), Girth(p) - design.Clearance);
            case PaintSheet.Roof:
                return foot + new Vector2(p.X, p.Z - design.RoofEnd + Eaves);
            case PaintSheet.Front:
                if (!deck) return foot + new Vector2(left * Across(x, p.Z, nose), up);
                return foot + new Vector2(-p.X, design.NoseHeight - design.Clearance + Run(design.Nose - p.Z, p.Y - design.NoseHeight));
            default:
                if (!deck) return foot + new Vector2(-left * Across(x, -p.Z, tail), up);
                float edge = design.TailHeight + design.Kick, ahead = p.Z - design.Tail, above = p.Y - edge;
                bool isWing = design.Spoiler == Spoiler.Wing && above > ahead; // it shares the place of the boot below
                return foot + new Vector2(p.X, edge - design.Clearance + (isWing ? ahead : Run(ahead, above)));
        }
    }

    /// <summary>
    /// Windows have a texture of their own with the same sheets. Side windows lie on the flanks, where the paint leaves them out;
    /// windscreen and rear window hang on the sheets of nose and tail.
    /// </summary>
    Vector2 PlaceOnWindows(Vector3 p, Vector3 facing)
    {
        if (MathF.Abs(facing.X) > 0.6f) return Place(p, p.X < 0 ? PaintSheet.Left : PaintSheet.Right, false);
        if (facing.Z > 0)
        {
            float below = Run(p.Z - design.Header, design.Height - design.HeaderDrop - p.Y);
            return PaintSheets.Foot(PaintSheet.Front) + new Vector2(-p.X, WindowTop - below);
        }
        float behind = Run(design.RoofEnd - p.Z, design.Height - design.RoofDrop - p.Y);
        return PaintSheets.Foot(PaintSheet.Rear) + new Vector2(p.X, WindowTop - behind);
    }

    static float Run(float along, float up) => MathF.Sqrt(along * along + MathF.Max(0, up) * MathF.Max(0, up));

    /// <summary>Distance along the flank and round the corners; forward is positive.</summary>
    float Along(Vector3 p)
    {
        var corner = Near(p.Z);
        float z = MathF.Abs(p.Z), round = z <= corner.Z ? z
            : corner.Z + corner.Radius * MathF.Atan2(z - corner.Z, MathF.Max(0.05f, MathF.Abs(p.X) - corner.X));
        float mirror = 0.7f * MathF.Max(0, MathF.Abs(p.X) - lines.ShoulderWidth(p.Z) - 0.06f); // a door mirror has a front and a side
        return (p.Z > 0 ? round : -round) - mirror;
    }

    /// <summary>Distance along the surface from the middle of nose or tail to the side.</summary>
    static float Across(float x, float z, Corner corner) =>
        x <= corner.X ? x : corner.X + corner.Radius * MathF.Atan2(x - corner.X, MathF.Max(0.05f, z - corner.Z));

    /// <summary>The height up to the shoulder; above it, the shoulder's height plus the distance from there.</summary>
    float Girth(Vector3 p)
    {
        float wide = lines.ShoulderWidth(p.Z), high = lines.Shoulder[p.Z], x = MathF.Abs(p.X), z = MathF.Abs(p.Z), above = p.Y - high;
        var corner = Near(p.Z);
        float inward = MathF.Max(0, z <= corner.Z ? wide - x : corner.Radius - Vector2.Distance(new(x, z), new(corner.X, corner.Z)));
        inward *= Math.Clamp(above / 0.04f + 1, 0, 1);
        above = MathF.Max(0, above);
        return MathF.Min(p.Y, high) + MathF.Sqrt(above * above + inward * inward);
    }

    /// <summary>Unrolls one mesh onto the texture.</summary>
    sealed class Unrolling
    {
        delegate void Piece(bool inside, Vertex a, Vertex b, Vertex c);

        readonly PaintSpace space;
        readonly Dictionary<(Vector3, Vector3, Vector2, uint, float), uint> known = [];

        public readonly MeshBuilder Result = new();

        public Unrolling(PaintSpace space, MeshBuilder mesh)
        {
            this.space = space;
            for (int i = 0; i < mesh.Indices.Count; i += 3)
            {
                Vertex a = mesh.Vertices[(int)mesh.Indices[i]], b = mesh.Vertices[(int)mesh.Indices[i + 1]],
                    c = mesh.Vertices[(int)mesh.Indices[i + 2]];
                if ((Surface)a.Surface == Surface.Paint) Paint(a, b, c);
                else if ((Surface)a.Surface == Surface.Glass) Glaze(a, b, c);
                else Put(a, b, c, vertex => vertex.Uv);
            }
        }

        void Paint(Vertex a, Vertex b, Vertex c) => Cut(a, b, c, space.Flank, (flank, a, b, c) =>
        {
            if (flank) Put(a, b, c, a.Position.X + b.Position.X + c.Position.X < 0 ? PaintSheet.Left : PaintSheet.Right);
            else Cut(a, b, c, space.Roof, (roof, a, b, c) =>
            {
                if (roof) Put(a, b, c, PaintSheet.Roof);
                else Cut(a, b, c, space.Deck, (deck, a, b, c) => Put(a, b, c, a.Position.Z > 0 ? PaintSheet.Front : PaintSheet.Rear, deck));
            });
        });

        void Glaze(Vertex a, Vertex b, Vertex c)
        {
            var facing = Vector3.Normalize(a.Normal + b.Normal + c.Normal);
            Put(a, b, c, vertex => space.PlaceOnWindows(vertex.Position, facing) / PaintSheets.Side);
        }

        void Put(Vertex a, Vertex b, Vertex c, PaintSheet sheet, bool deck = false) =>
            Put(a, b, c, vertex => space.Place(vertex.Position, sheet, deck) / PaintSheets.Side);

        void Put(Vertex a, Vertex b, Vertex c, Func<Vertex, Vector2> place)
        {
            foreach (var vertex in (ReadOnlySpan<Vertex>)[a, b, c])
            {
                var placed = vertex with { Uv = place(vertex) };
                var key = (placed.Position, placed.Normal, placed.Uv, placed.Tint, placed.Surface);
                if (!known.TryGetValue(key, out uint index))
                {
                    known[key] = index = (uint)Result.Vertices.Count;
                    Result.Vertices.Add(placed);
                }
                Result.Indices.Add(index);
            }
        }

        /// <summary>Cuts a triangle along the zero line of a distance.</summary>
        static void Cut(Vertex a, Vertex b, Vertex c, Func<Vector3, float> distance, Piece put)
        {
            float atA = distance(a.Position), atB = distance(b.Position), atC = distance(c.Position);
            int inside = (atA > 0 ? 1 : 0) + (atB > 0 ? 1 : 0) + (atC > 0 ? 1 : 0);
            if (inside is 0 or 3)
            {
                put(inside == 3, a, b, c);
                return;
            }
            bool single = inside == 1; // rotate until a is the corner that is alone on its side
            while (atA > 0 != single) (a, b, c, atA, atB, atC) = (b, c, a, atB, atC, atA);
            Vertex ab = Between(a, b, atA / (atA - atB)), ac = Between(a, c, atA / (atA - atC));
            put(single, a, ab, ac);
            put(!single, ab, b, c);
            put(!single, ab, c, ac);
        }

        static Vertex Between(Vertex a, Vertex b, float share) => a with
        {
            Position = Vector3.Lerp(a.Position, b.Position, share),
            Normal = Vector3.Normalize(Vector3.Lerp(a.Normal, b.Normal, share)),
        };
    }
}
