/*
 * Adds everything above the eaves to the house's mesh, in coordinates where the front wall lies at
 * z = 0, the back wall at minus the depth, and x runs from left to -left. AddRoof is the entry: it
 * draws the tile tint, works out the ridge height and hands over to one branch for the roof's
 * style. The pitched and mansard branches come back to it for a chimney, while the terrace and
 * sawtooth branches end there. Quads and triangles list their corners counter-clockwise as seen
 * from outside, so a new face must keep that order.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;

namespace Kestrava.Baker.Places.Houses;

public sealed partial class House
{
    const float Overhang = 0.35f; // metres
    const float MansardHeight = 2.9f, MansardStep = 1.1f, MansardRise = 0.5f; // metres: up, then in, then up to the ridge
    const float DormerBay = 2.3f, Tooth = 6.5f, ToothHeight = 2.6f; // metres

    /// <summary>
    /// AddRoof sets this before it calls a branch, because AddTiles reads it for each slope.
    /// </summary>
    uint tiles;

    void AddRoof()
    {
        // The factor runs from 0.72 up to just under 1, so red lies between 0.72 and 1 while blue
        // stays below 0.92, which keeps the tint warm. The draw is made for each roof style, also
        // those without tiles, so the style does not shift the dice at this point.
        tiles = Tint.Of(new Vector3(1, 0.96f, 0.92f) * (0.72f + 0.28f * dice.NextSingle()));
        // Half the span times the pitch: a ridge across spans the width, the others the depth.
        // With a depth of 10 and a pitch of 0.8 the ridge lies 4 m above the eaves.
        float ridge = eaves + (style.Roof == Roof.Across ? wide : style.Depth) / 2 * style.Pitch;
        switch (style.Roof)
        {
            case Roof.Along: AddRidgeAlong(ridge); break;
            case Roof.Across: AddRidgeAcross(ridge); break;
            case Roof.Mansard:
                AddMansard();
                // A mansard ignores the pitch, so the height must be replaced before the chimney
                // is placed by it.
                ridge = eaves + MansardHeight + MansardRise;
                break;
            case Roof.Terrace:
                AddGarden();
                return;
            case Roof.Saw:
                AddSkylights();
                return;
        }
        AddChimney(ridge);
    }

    void AddRidgeAlong(float ridge)
    {
        // The lower edge hangs 0.21 m below the eaves and 0.5 m in front of the wall, while the
        // tiles pass the side walls by 0.175 m.
        float back = -style.Depth, low = eaves - Overhang * 0.6f, side = Overhang * 0.5f, front = Overhang + 0.15f;
        AddTiles(new(left - side, low, front), new(-left + side, low, front), new(-left + side, ridge, back / 2),
            new(left - side, ridge, back / 2));
        // The back slope starts at the right end, which is the left one for somebody behind the
        // house, so that it faces backwards.
        AddTiles(new(-left + side, low, back - Overhang - 0.15f), new(left - side, low, back - Overhang - 0.15f),
            new(left - side, ridge, back / 2), new(-left + side, ridge, back / 2));
        AddGable(new(-left, 0), new(-left, back), new(-left, back / 2), ridge);
        AddGable(new(left, back), new(left, 0), new(left, back / 2), ridge);
        if (fine) // gutter
            mesh.Tube(new(left, eaves - 0.22f, Overhang + 0.2f), new(-left, eaves - 0.22f, Overhang + 0.2f), 0.07f, Surface.Steel, 6);
    }

    void AddRidgeAcross(float ridge)
    {
        float back = -style.Depth, low = eaves - Overhang, right = -left + Overhang;
        AddTiles(new(right, low, Overhang), new(right, low, back - Overhang), new(0, ridge, back - Overhang), new(0, ridge, Overhang));
        AddTiles(new(-right, low, back - Overhang), new(-right, low, Overhang), new(0, ridge, Overhang), new(0, ridge, back - Overhang));
        AddGable(new(left, 0), new(-left, 0), Vector2.Zero, ridge);
        AddGable(new(-left, back), new(left, back), new(0, back), ridge);
    }

    void AddTiles(Vector3 a, Vector3 b, Vector3 c, Vector3 d) => mesh.Quad(a, b, c, d, Surface.Roof, tiles);

    /// <summary>The triangle of wall below a ridge; x and z of its corners.</summary>
    void AddGable(Vector2 from, Vector2 to, Vector2 middle, float ridge)
    {
        uint tint = Tint.Grey(0.95f);
        var normal = Vector3.Normalize(Vector3.Cross(new(to.X - from.X, 0, to.Y - from.Y), Vector3.UnitY));
        uint first = mesh.Add(new(from.X, eaves, from.Y), normal, new(0, 3), style.Wall, tint);
        mesh.Add(new(to.X, eaves, to.Y), normal, new(8, 3), style.Wall, tint);
        mesh.Add(new(middle.X, ridge, middle.Y), normal, new(4, 6), style.Wall, tint);
        mesh.Triangle(first, first + 1, first + 2);
        // A gable lower than 2.4 m gets no window. At exactly that height the window's surround
        // ends 0.24 * 2.4 + 1.13 = 1.71 m above the eaves, where the triangle is already narrow.
        if (ridge - eaves < 2.4f) return;

        // a window under the roof
        Vector3 along = Vector3.Normalize(new(to.X - from.X, 0, to.Y - from.Y)), foot = new(middle.X, eaves + (ridge - eaves) * 0.24f, middle.Y);
        // Surround, glass and middle bar are flat sheets at 3, 4.5 and 6 cm before the wall. The
        // growing distance keeps each in front of the one before, without a hole in the gable.
        AddPane(0.52f, -0.08f, 1.13f, 0.03f, Surface.Wall, trim);
        AddPane(0.40f, 0.04f, 1.01f, 0.045f, Surface.Window, Lit(0.3f));
        if (fine) AddPane(0.03f, 0.04f, 1.01f, 0.06f, Surface.Wall, trim);

        void AddPane(float half, float low, float high, float out_, Surface surface, uint color)
        {
            Vector3 a = foot + normal * out_ - along * half, b = foot + normal * out_ + along * half;
            mesh.Quad(a + Vector3.UnitY * low, b + Vector3.UnitY * low, b + Vector3.UnitY * high, a + Vector3.UnitY * high, surface, color);
        }
    }

    // ---- the steep roof of the boulevards

    void AddMansard()
    {
        // Two slopes on each side: a steep one from the eaves to the knee, 1.1 m further in, then
        // a shallow one that climbs the last 0.5 m to the middle of the depth.
        float back = -style.Depth, knee = eaves + MansardHeight, ridge = knee + MansardRise;
        AddSlate(new(left, eaves + 0.3f, 0.1f), new(-left, eaves + 0.3f, 0.1f), new(-left, knee, -MansardStep),
            new(left, knee, -MansardStep));
        AddSlate(new(-left, eaves, back), new(left, eaves, back), new(left, knee, back + MansardStep),
            new(-left, knee, back + MansardStep));
        AddSlate(new(left, knee, -MansardStep), new(-left, knee, -MansardStep), new(-left, ridge, back / 2), new(left, ridge, back / 2));
        AddSlate(new(-left, knee, back + MansardStep), new(left, knee, back + MansardStep), new(left, ridge, back / 2),
            new(-left, ridge, back / 2));

        // The matrix swaps x and z, so a profile point (p, q) lands at z = p, y = q and the
        // thickness runs along x. Such a swap also mirrors, which is why the profile below goes
        // clockwise in its own plane, unlike the little gable in FrameWindow.
        var sideways = new Matrix4x4(0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1); // drawn in the plane of the side wall
        // The profile follows both steep slopes and peaks 0.7 m above the knee, so the wall stands
        // 0.2 m higher than the ridge between them.
        foreach (int side in Sides) // fire walls towards the neighbours
            mesh.Prism([new(0, eaves - 0.1f), new(back, eaves - 0.1f), new(back + MansardStep, knee), new(back / 2, knee + 0.7f),
                new(-MansardStep, knee)], side * left - 0.13f, side * left + 0.13f, style.Wall, Tint.Grey(0.95f), sideways);

        // Rounding down makes the bays at least 2.3 m wide: a width of 12 gives 5 dormers at 2.4
        // m, each in the middle of its bay. A front narrower than one bay gets none. The coarse
        // mesh keeps only dormers 0, 2 and 4 of these.
        int dormers = (int)(wide / DormerBay);
        for (int i = 0; i < dormers; i++)
            if (fine || i % 2 == 0) AddDormer(left + (i + 0.5f) * wide / dormers);

        void AddSlate(Vector3 a, Vector3 b, Vector3 c, Vector3 d) => mesh.Quad(a, b, c, d, Surface.Painted, Tint.Of(0.28f, 0.30f, 0.34f));
    }

    void AddDormer(float x)
    {
        // With the identity as pose, wall coordinates equal house coordinates, so the helpers for
        // walls can be used on the roof.
        Side front = new(Matrix4x4.Identity, wide);
        // The box reaches back to z = -1.6, while the slope at the box's top lies near -0.85, so
        // its rear end disappears inside the roof.
        mesh.Box(x - 0.68f, eaves + 0.35f, -1.6f, x + 0.68f, eaves + 2.35f, -0.12f, Surface.Wall, trim);
        // The glass lies 2 cm before the box, and the bars further on reach from 2 cm behind it to
        // 2.5 cm before it.
        Fill(front, new(x - 0.46f, eaves + 0.65f, x + 0.46f, eaves + 2.05f), -0.10f, Surface.Window, Lit(0.4f));
        if (!fine) return;
        AddBars(front, new(x - 0.48f, eaves + 0.62f, x + 0.48f, eaves + 2.08f), -0.12f, 0.06f, trim, 2);
        mesh.Box(x - 0.8f, eaves + 2.35f, -1.8f, x + 0.8f, eaves + 2.47f, 0.02f, Surface.Painted, Tint.Of(0.3f, 0.32f, 0.36f));
    }

    // ---- a factory's sawtooth roof: slopes of sheet metal, each with an upright row of windows

    void AddSkylights()
    {
        // At least two teeth, otherwise as many of 6.5 m or more as fit: a depth of 20 gives 3
        // teeth of 6.67 m.
        int teeth = Math.Max(2, (int)(style.Depth / Tooth));
        float top = eaves + ToothHeight;
        for (int i = 0; i < teeth; i++)
        {
            // The back of one tooth and the front of the next come from the same expression, so
            // they meet without a gap.
            float front = -style.Depth * i / teeth, back = -style.Depth * (i + 1) / teeth;
            mesh.Quad(new(left, eaves, front), new(-left, eaves, front), new(-left, top, back), new(left, top, back), Surface.Sheet,
                Tint.Of(0.28f, 0.30f, 0.34f));
            // The upright face stands at the high end of the tooth and looks backwards, hence its
            // corners start at the right.
            mesh.Quad(new(-left, eaves, back), new(left, eaves, back), new(left, top, back), new(-left, top, back), Surface.Window,
                Lit(0.35f, 0.4f)); // sooty glass
            foreach (int side in Sides) CloseTooth(side * left, front, back, top);
        }
    }

    void CloseTooth(float x, float front, float back, float top)
    {
        // The index has to be read before the three corners are appended, as the triangle refers
        // to them by it.
        uint first = (uint)mesh.Vertices.Count;
        foreach (var corner in (ReadOnlySpan<Vector3>)[new(x, eaves, front), new(x, eaves, back), new(x, top, back)])
            mesh.Add(corner, new(MathF.Sign(x), 0, 0), new(corner.Z, corner.Y), style.Wall, Tint.Grey(0.95f));
        // Front, back, top runs counter-clockwise only for somebody on the right of the house; on
        // the left the last two corners change places so that the triangle still faces outwards.
        if (x > 0) mesh.Triangle(first, first + 1, first + 2);
        else mesh.Triangle(first, first + 2, first + 1);
    }

    // ---- what stands on a roof

    void AddChimney(float ridge)
    {
        // The stack starts between 20% and 70% of the width and stands a little behind the middle
        // of the depth. The dice are thrown before the test for detail, so coarse and fine houses
        // use up the same number here.
        float x = left + wide * (0.2f + 0.5f * dice.NextSingle()), z = -style.Depth * 0.62f;
        mesh.Box(x, ridge - 2.2f, z, x + 0.9f, ridge + 0.75f, z + 0.55f, style.Wall, Tint.Grey(0.8f));
        if (!fine) return;
        mesh.Box(x - 0.06f, ridge + 0.75f, z - 0.06f, x + 0.96f, ridge + 0.87f, z + 0.61f, Surface.Kerb);
        // The pots stand 0.25 m from either end of the 0.9 m stack and start 2 cm inside its cap,
        // so no gap shows beneath them.
        for (int i = 0; i < 2; i++) // its pots
            mesh.Tube(new(x + 0.25f + i * 0.4f, ridge + 0.85f, z + 0.27f), new(x + 0.25f + i * 0.4f, ridge + 1.25f, z + 0.27f), 0.11f,
                Surface.Roof, 7);
    }

    /// <summary>A flat roof that people use: parapet, planters and a pergola.</summary>
    void AddGarden()
    {
        // The floor lies 5 cm above the eaves, and the parapet's boxes start at the eaves, so its
        // edges are hidden behind them.
        float back = -style.Depth, floor = eaves + 0.05f;
        mesh.Quad(new(left, floor, 0), new(-left, floor, 0), new(-left, floor, back), new(left, floor, back), Surface.Pavement,
            Tint.Grey(0.9f));
        AddParapet(back);
        AddPergola();
        // These plants lie on top of the pergola, near its middle; they must move along if its
        // posts or slats do.
        AddPlants(Matrix4x4.Identity, new(left + 2.4f, eaves + 2.6f, -2.4f), 1.6f, 26, Flora.White);
        for (int i = 0; i < 3; i++)
            AddPlants(Matrix4x4.Identity, new(-left - 1.2f - i * 1.3f, eaves + 1.1f, -0.5f), 0.6f, 14,
                i == 1 ? Flora.Pink : Flora.Violet);
    }

    void AddParapet(float back)
    {
        float top = eaves + 0.95f;
        mesh.Box(left, eaves, -0.25f, -left, top, 0, style.Wall, wall);
        mesh.Box(left, eaves, back, -left, top, back + 0.25f, style.Wall, wall);
        // The side walls are centred on the edge and stick out 12 cm, while those at front and
        // back stay within the depth.
        foreach (int side in Sides)
            mesh.Box(side * left - 0.12f, eaves, back, side * left + 0.12f, top, 0, style.Wall, wall);
    }

    void AddPergola()
    {
        uint wood = Tint.Of(0.5f, 0.3f, 0.17f);
        for (int i = 0; i < 2; i++)
            for (int j = 0; j < 2; j++)
                mesh.Beam(left + 1 + i * 3, eaves, -1.2f - j * 2.4f, left + 1 + i * 3, eaves + 2.4f, -1.2f - j * 2.4f, 0.06f, Surface.Wall,
                    wood);
        // Nine slats span 3.36 m, just past the posts that stand 3 m apart, and overhang them by
        // 0.3 m at front and back.
        for (int i = 0; i < 9; i++)
            mesh.Beam(left + 0.8f + i * 0.42f, eaves + 2.45f, -0.9f, left + 0.8f + i * 0.42f, eaves + 2.45f, -3.9f, 0.035f, Surface.Wall,
                wood);
    }
}
