using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Cabin;

/// <summary>A seat: one sheet of leather pulled over cushion, back and bolsters, with an insert of another tone.</summary>
static class Seats
{
    // the middle line from the front of the cushion over the back to the floor behind: ahead of the hip joints, above the cushion
    static readonly Vector2[] line =
    [
        new(0.27f, -0.11f), new(0.285f, -0.01f), new(0.22f, 0.045f), new(0.02f, 0.02f), new(-0.16f, 0.005f), new(-0.235f, 0.07f),
        new(-0.29f, 0.26f), new(-0.365f, 0.50f), new(-0.405f, 0.61f), new(-0.45f, 0.60f), new(-0.43f, 0.40f), new(-0.36f, 0),
    ];

    // across: where each column lies, and how far it stands out of that line; the sides rise into bolsters
    static readonly (float Across, float Out)[] columns =
    [
        (-1, -0.10f), (-1.02f, 0.035f), (-0.84f, 0.070f), (-0.60f, 0.012f), (0, 0), (0.60f, 0.012f), (0.84f, 0.070f), (1.02f, 0.035f),
            (1, -0.10f),
    ];

    const int Cushion = 5; // rows before this one belong to the cushion

    /// <param name="mesh">The interior.</param>
    /// <param name="hips">The hip joints of the person in the seat.</param>
    /// <param name="halfWidth">Half the width, without the bolsters' curve.</param>
    /// <param name="recline">How far the back leans, in degrees.</param>
    /// <param name="bolsters">1 for the seat of a sports car, less for a bench.</param>
    public static void Add(MeshBuilder mesh, Vector3 hips, float halfWidth, float recline, float bolsters)
    {
        const float standardLean = 17; // degrees, as the line is drawn
        var foot = hips + new Vector3(0, -0.11f, 0.10f); // hips sink into the cushion
        var knee = new Vector2(line[Cushion].X, line[Cushion].Y);
        var (sin, cos) = MathF.SinCos((recline - standardLean) * MathF.PI / 180);
        Vector2 Lean(Vector2 point)
        {
            var up = point - knee;
            return knee + new Vector2(up.X * cos - up.Y * sin, up.X * sin + up.Y * cos);
        }
        var drawn = line.Select((point, row) => row > Cushion && row < line.Length - 1 ? Lean(point) : point).ToArray();

        var cage = new Cage();
        for (int row = 0; row < drawn.Length; row++)
        {
            var along = Vector2.Normalize(drawn[Math.Min(row + 1, drawn.Length - 1)] - drawn[Math.Max(row - 1, 0)]);
            var outwards = new Vector2(-along.Y, along.X);
            float narrow = row is >= 7 and <= 9 ? 0.80f : row == 6 ? 0.96f : 1;
            float rise = bolsters * row switch { 0 or >= 8 => 0, 1 => 0.2f, 2 or 7 => 0.6f, _ => 1 };
            foreach (var (across, stands) in columns)
            {
                var point = drawn[row] + outwards * (stands > 0 ? -stands * rise : row >= 8 ? 0 : -stands);
                cage.Points.Add(foot + new Vector3(across * halfWidth * narrow, point.Y, point.X));
            }
        }
        for (int row = 0; row + 1 < drawn.Length; row++)
        {
            for (int column = 0; column + 1 < columns.Length; column++)
            {
                int a = row * columns.Length + column;
                cage.Quads.Add([a, a + 1, a + columns.Length + 1, a + columns.Length]);
            }
        }
        var skin = Skin.From(cage.Subdivide());
        var insert = skin.Cut((p, _) => MathF.Max(MathF.Abs(p.X - foot.X) - halfWidth * 0.56f, foot.Z - 0.42f - p.Z), 0.03f);
        var seam = insert.Cut((p, _) => halfWidth * 0.53f - MathF.Abs(p.X - foot.X), 0.03f);
        skin.To(mesh, Surface.Seat);
        insert.To(mesh, Surface.Seat, -0.002f, Tint.Grey(0.60f));
        seam.To(mesh, Surface.Dash);
        AddHeadrest(mesh, foot, Lean(new(-0.415f, 0.695f)), halfWidth * 0.50f, recline);
    }

    static void AddHeadrest(MeshBuilder mesh, Vector3 foot, Vector2 at, float halfWidth, float recline)
    {
        var middle = foot + new Vector3(0, at.Y, at.X);
        var pose = Matrix4x4.CreateRotationX(-(recline - 4) * MathF.PI / 180) * Matrix4x4.CreateTranslation(middle);
        mesh.RoundBox(Vector3.Zero, new(halfWidth, 0.070f, 0.042f), 0.038f, Surface.Seat, pose, 2);
        foreach (float x in (ReadOnlySpan<float>)[-0.05f, 0.05f])
            mesh.Tube(Vector3.Transform(new(x, -0.12f, -0.022f), pose), Vector3.Transform(new(x, -0.05f, -0.004f), pose), 0.006f,
                Surface.Chrome, 5, caps: false);
    }
}
