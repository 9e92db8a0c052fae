using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>
/// Number plates: long, square or small, with a black rim. Each is one fine mesh, so that a dent bends it as a whole and nothing behind it shows through.
/// </summary>
static class Plates
{
    public const int Count = 3;
    const float Face = 0.009f, Rim = 0.006f; // metres

    public static MeshBuilder Build(int kind, int level)
    {
        var mesh = new MeshBuilder();
        var half = kind switch { 1 => new Vector2(0.155f, 0.078f), 2 => new(0.170f, 0.056f), _ => new(0.255f, 0.055f) };
        float[] across = Lines(half.X, level == 0 ? 12 : 1), up = Lines(half.Y, level == 0 ? 3 : 1);
        for (int row = 0; row + 1 < up.Length; row++)
        {
            for (int column = 0; column + 1 < across.Length; column++)
            {
                bool isRim = row == 0 || column == 0 || row + 2 == up.Length || column + 2 == across.Length;
                if (isRim && level == 2) continue;
                uint first = (uint)mesh.Vertices.Count;
                foreach (var (x, y) in (ReadOnlySpan<(float, float)>)[(across[column + 1], up[row]), (across[column + 1], up[row + 1]),
                    (across[column], up[row + 1]), (across[column], up[row])])
                {
                    // mirrored, because x points to the reader's left
                    var uv = new Vector2(1 - x / half.X, 1 - y / half.Y) / 2;
                    mesh.Add(new(x, y, Face), Vector3.UnitZ, uv, isRim ? Surface.Gap : Surface.Plate);
                }
                mesh.Triangle(first, first + 1, first + 2);
                mesh.Triangle(first, first + 2, first + 3);
            }
        }
        return mesh;
    }

    /// <summary>The rim's outer edge, the plate in equal parts, the other edge.</summary>
    static float[] Lines(float half, int parts) =>
        [-half - Rim, .. Enumerable.Range(0, parts + 1).Select(i => half * (2f * i / parts - 1)), half + Rim];
}
