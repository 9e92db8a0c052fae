using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Fittings;

/// <summary>
/// What is fixed to the sockets of any car. Each stands at the origin and looks along its socket's z, which is away from the car, or forward
/// if the socket lies on top.
/// </summary>
static class Fitting
{
    public static IEnumerable<(string Name, Func<int, MeshBuilder> Build)> All()
    {
        for (int i = 0; i < Exhausts.Count; i++) yield return Part($"exhaust_{i + 1:000}", i, Exhausts.Build);
        for (int i = 0; i < TowBars.Count; i++) yield return Part($"towbar_{i}", i, TowBars.Build);
        for (int i = 0; i < Scoops.Count; i++)
        {
            yield return Part($"fronthood_{i}", i, Scoops.BuildForBonnet);
            yield return Part($"headhood_{i}", i, Scoops.BuildForRoof);
        }
        for (int i = 0; i < Wings.Count; i++) yield return Part($"spoiler_{i}", i, Wings.Build);
        for (int i = 0; i < Strobes.Count; i++) yield return Part($"strobe_{i}", i, Strobes.Build);
        for (int i = 0; i < LightBars.Count; i++) yield return Part($"lightbar_{i}", i, LightBars.Build);
        for (int i = 0; i < Plates.Count; i++) yield return Part($"licenseplate_{i}", i, Plates.Build);
        yield return ("FlagPrefab", Flags.BuildPole);
        yield return ("flag", Flags.BuildCloth);
    }

    static (string, Func<int, MeshBuilder>) Part(string name, int kind, Func<int, int, MeshBuilder> build) => (name, level => build(kind, level));

    /// <summary>Turned bodies have their axis along x; here it points along z.</summary>
    public static readonly Matrix4x4 AlongZ = new(0, 0, 1, 0, 0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 0, 1);

    /// <summary>The same, pointing up.</summary>
    public static readonly Matrix4x4 AlongY = new(0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);

    /// <summary>A flat bar of metal that is bent along a line of places (z, y) at one x.</summary>
    public static void Bend(MeshBuilder mesh, float x, Vector2[] line, float half, float width, Surface surface,
        uint tint = Tint.White)
    {
        var rings = new Vector3[line.Length][];
        for (int i = 0; i < line.Length; i++)
        {
            var way = Vector2.Normalize(line[Math.Min(i + 1, line.Length - 1)] - line[Math.Max(i - 1, 0)]);
            var side = new Vector2(-way.Y, way.X) * width / 2;
            Vector3 At(float across, float sign) => new(x + across * half, line[i].Y + side.Y * sign, line[i].X + side.X * sign);
            rings[i] = [At(1, 1), At(1, -1), At(-1, -1), At(-1, 1)];
        }
        int first = mesh.Vertices.Count;
        mesh.Loft(rings, surface, tint);
        mesh.Soften(first, 0.8f);
    }
}
