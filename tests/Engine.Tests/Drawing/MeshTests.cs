/*
 * Swapping two corners turns a box's first triangle round; after writing and reading, the indices
 * must equal the copy taken before the swap.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Engine.Tests.Drawing;

public class MeshTests
{
    [Fact]
    public void Writing_a_mesh_corrects_triangles_that_face_against_their_normals()
    {
        var box = Solids.Box(Vector3.One, Surface.Wall);
        uint[] right = [.. box.Indices];
        (box.Indices[1], box.Indices[2]) = (box.Indices[2], box.Indices[1]);
        using var file = new MemoryStream();
        box.Write(new(file));
        file.Position = 0;
        Assert.Equal(right, Mesh.Read(new(file)).Indices);
    }
}
