/*
 * Lists small car parts by name, each with a function that builds its mesh for a given level of
 * detail. Nothing is built while All is enumerated; the caller runs the functions it wants. Level
 * 0 is the finest. At level 2 pipes, tow bars and scoops come back as empty meshes, while a plate
 * keeps its face and a wing its main blade.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Body;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars;

/// <summary>
/// What is fixed to the sockets of any car: exhausts, plates, spoilers, tow bars, scoops. Each stands at the origin and looks along its
/// socket's z, which is away from the car, or forward if the socket lies on top.
/// </summary>
static class Accessories
{
    public static IEnumerable<(string Name, Func<int, MeshBuilder> Build)> All()
    {
        yield return ("exhaust_001", level => Pipe(level, 0.042f, 0.042f));
        yield return ("exhaust_002", level => Pipe(level, 0.052f, 0.052f));
        yield return ("exhaust_003", level => Pipe(level, 0.064f, 0.036f));
        yield return ("exhaust_004", TwinPipe);
        yield return ("exhaust_005", level => Pipe(level, 0.060f, 0.060f, Surface.Gap));
        for (int i = 0; i < 3; i++)
        {
            // The functions run after the loop has moved on, and a for loop has one variable for
            // all its rounds. Without this copy they would all see i as 3.
            int kind = i;
            yield return ($"towbar_{i}", level => TowBar(kind, level));
            yield return ($"fronthood_{i}", level => Scoop(0.16f + 0.05f * kind, 0.30f + 0.06f * kind, 0.045f + 0.02f * kind, level));
            yield return ($"headhood_{i}", level => Scoop(0.11f + 0.04f * kind, 0.34f + 0.10f * kind, 0.050f + 0.025f * kind, level));
            yield return ($"licenseplate_{i}", level => Plate(kind, level));
        }
        for (int i = 0; i < 6; i++)
        {
            int kind = i;
            yield return ($"spoiler_{i}", level => Wing(kind, level));
        }
    }

    /// <summary>Turned bodies have their axis along x; here it points along z.</summary>
    static readonly Matrix4x4 alongZ = new(0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 0, 1);

    static MeshBuilder Pipe(int level, float halfWidth, float halfHeight, Surface surface = Surface.Chrome)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int around = level == 0 ? 24 : 8;
        float r = halfWidth;
        // The turn comes first, so the scale acts on the finished height: 0.036 / 0.064 squeezes
        // the third pipe to 56 percent, 12.8 cm wide and 7.2 cm high.
        var pose = alongZ * Matrix4x4.CreateScale(1, halfHeight / halfWidth, 1);
        // The profile runs along the outside to the lip at 0.019 and back along the inside, so the
        // pipe has a wall that can be seen from behind.
        mesh.Lathe([new(-0.14f, r * 0.92f), new(0.014f, r), new(0.019f, r - 0.002f), new(0.015f, r - 0.005f), new(-0.12f, r - 0.007f)],
            around, surface, pose);
        // A dark disc 6 cm inside the mouth closes the view. It is about a millimetre wider than
        // the inner wall there, so no slit stays open round it.
        mesh.Lathe([new(-0.06f, r - 0.005f), new(-0.06f, 0)], around, Surface.Gap, pose, tint: Tint.Grey(1, 0.05f));
        return mesh;
    }

    static MeshBuilder TwinPipe(int level)
    {
        var mesh = new MeshBuilder();
        // With centres 8.4 cm apart and radii of 3.6 cm, 1.2 cm stays free between the pipes.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            mesh.Append(Pipe(level, 0.036f, 0.036f), Matrix4x4.CreateTranslation(side * 0.042f, 0, 0));
        return mesh;
    }

    /// <summary>A ball, a ball on a bow, or a hook.</summary>
    static MeshBuilder TowBar(int kind, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int around = level == 0 ? 12 : 6;
        Vector3 root = new(0, -0.02f, -0.10f), knee = new(0, -0.03f, kind == 1 ? 0.14f : 0.10f), top = new(0, 0.045f, knee.Z + 0.02f);
        mesh.Tube(root, knee, 0.019f, Surface.Plastic, around);
        mesh.Tube(knee, top, 0.016f, Surface.Plastic, around);
        // The hook bends back from the top. For the other kinds the box is rounded by as much as
        // it measures from its centre, 2.5 cm, and so becomes a ball; it sits 1.8 cm above the
        // post's end, which therefore stays hidden in it.
        if (kind == 2)
            mesh.Tube(top, top + new Vector3(0, 0.01f, -0.05f), 0.014f, Surface.Painted, around, tint: Tint.Of(0.9f, 0.1f, 0.05f));
        else mesh.RoundBox(top + new Vector3(0, 0.018f, 0), new(0.025f), 0.025f, Surface.Chrome, steps: level == 0 ? 3 : 1);
        return mesh;
    }

    /// <summary>Rises from behind towards its open mouth.</summary>
    static MeshBuilder Scoop(float halfWidth, float length, float height, int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2) return mesh;
        int steps = level == 0 ? 12 : 4;
        // Across runs from -1 to 1, along from 0 behind to 1 at the mouth. Halfway along, 0.5 *
        // 1.5 gives three quarters of the height, and the slope levels out at the mouth. The last
        // 4 mm sink the border below the socket, so that it shows no gap.
        Vector3 At(float across, float along) => new(across * halfWidth,
            height * (1 - MathF.Pow(MathF.Abs(across), 5)) * along * (2 - along) - 0.004f, length * (along - 0.5f));
        // columns to the right, rows from the mouth back
        Skin.Grid(2 * steps + 1, steps + 1, (column, row) => At(column / (float)steps - 1, 1 - row / (float)steps), 0.0008f)
            .To(mesh, Surface.Paint);
        for (int i = 0; i < 2 * steps; i++)
        {
            // The lip leads 3 cm into the mouth; from its inner edge a nearly black face drops
            // down, so nobody looks through under the shell.
            Vector3 a = At(i / (float)steps - 1, 1), b = At((i + 1f) / steps - 1, 1), into = new(0, -0.008f, -0.03f);
            mesh.Quad(a, a + into, b + into, b, Surface.Plastic);
            mesh.Quad(a + into, (a + into) with { Y = -0.01f }, (b + into) with { Y = -0.01f }, b + into, Surface.Gap, Tint.Grey(1, 0.1f));
        }
        return mesh;
    }

    /// <summary>Long, square or small; with a frame.</summary>
    static MeshBuilder Plate(int kind, int level)
    {
        var mesh = new MeshBuilder();
        var half = kind switch { 1 => new Vector2(0.155f, 0.078f), 2 => new(0.170f, 0.056f), _ => new(0.255f, 0.055f) };
        // The frame's front lies at 0.002 + 0.006 = 0.008 and the plate at 0.0088. This small
        // distance keeps the two from flickering through each other.
        if (level < 2) mesh.RoundBox(new(0, 0, 0.002f), new(half.X + 0.006f, half.Y + 0.006f, 0.006f), 0.005f, Surface.Gap, steps: 1);
        // The frame may already have added vertices, so the two triangles must count from here.
        uint first = (uint)mesh.Vertices.Count;
        foreach (var (x, y) in (ReadOnlySpan<(int, int)>)[(1, -1), (1, 1), (-1, 1), (-1, -1)]) // its reader has x on his left
            mesh.Add(new(x * half.X, y * half.Y, 0.0088f), Vector3.UnitZ, new((1 - x) / 2f, (1 - y) / 2f), Surface.Plate);
        mesh.Triangle(first, first + 1, first + 2);
        mesh.Triangle(first, first + 2, first + 3);
        return mesh;
    }

    /// <summary>Blades of growing size on two struts, the last two with a second blade.</summary>
    static MeshBuilder Wing(int kind, int level)
    {
        var mesh = new MeshBuilder();
        // From kind 0 to kind 5 the half width grows from 0.66 to 0.835 m and the height from 0.09
        // to 0.315 m.
        float halfWidth = 0.66f + 0.035f * kind, height = 0.09f + 0.045f * kind, depth = 0.20f + 0.018f * kind;
        var middle = new Vector3(0, height, -0.04f);
        Spoilers.Blade(mesh, middle, halfWidth, depth, level);
        if (kind >= 4 && level == 0) Spoilers.Blade(mesh, middle + new Vector3(0, -0.075f, -0.05f), halfWidth, depth * 0.45f, level);
        if (level == 2) return mesh;
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
            Spoilers.Strut(mesh, new(side * halfWidth * 0.6f, -0.02f, 0), new(side * halfWidth * 0.6f, height, -0.04f));
        return mesh;
    }
}
