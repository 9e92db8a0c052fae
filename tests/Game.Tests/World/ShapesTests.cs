/*
 * Builds each kind of solid in a fresh mesh and checks that its triangles face outwards. Two tests
 * complement each other: every triangle must agree with its stored normal, and the whole must
 * enclose a positive volume, which fails if triangles and normals are both reversed.
 */
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Tests.World;

/// <summary>Cars would drive into a solid whose faces point inwards, and get stuck there.</summary>
public class ShapesTests
{
    static readonly Vector3 low = new(1, 2, 3);

    public static TheoryData<string, Action<MeshBuilder>> Solids => new()
    {
        { "box", static mesh => mesh.Box(low, low + Vector3.One, Surface.Wall) },
        { "round box", static mesh => mesh.RoundBox(low, Vector3.One, 0.2f, Surface.Wall) },
        { "tube", static mesh => mesh.Tube(low, new(2, 5, 1), 0.3f, Surface.Wall) },
        { "post", static mesh => mesh.Beam(low, low + Vector3.UnitY, 0.3f, Surface.Wall) },
        { "pillar, from above", static mesh => mesh.Beam(low, low - Vector3.UnitY, 0.3f, Surface.Wall) },
        { "beam", static mesh => mesh.Beam(low, new(2, 5, 1), 0.3f, Surface.Wall) },
        { "gem", static mesh => mesh.Gem(low, Vector3.One, Surface.Wall) },
    };

    [Theory, MemberData(nameof(Solids))]
    public void The_faces_of_every_solid_point_outwards(string name, Action<MeshBuilder> add)
    {
        var mesh = new MeshBuilder();
        add(mesh);
        float volume = 0;
        for (int i = 0; i < mesh.Indices.Count; i += 3)
        {
            Vector3 a = Corner(i), b = Corner(i + 1), c = Corner(i + 2);
            // Each triangle forms a tetrahedron with the origin, whose signed volume is added. For
            // a closed mesh the parts outside cancel, wherever it stands: a unit box gives 1, and
            // -1 if inside out.
            volume += Vector3.Dot(a, Vector3.Cross(b, c)) / 6;
            // Zero is allowed, so a triangle without area passes.
            Assert.True(Vector3.Dot(Vector3.Cross(b - a, c - a), mesh.Vertices[(int)mesh.Indices[i]].Normal) >= 0, $"A face of the {name} is lit from behind");
        }
        Assert.True(volume > 0, $"The {name} is inside out: {volume} m³");

        Vector3 Corner(int i) => mesh.Vertices[(int)mesh.Indices[i]].Position;
    }
}
