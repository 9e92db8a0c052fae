/*
 * Joins meshes in two passes. PartsOf first merges the sub-meshes by name and gives each a range
 * in the new index array; Join then copies the vertices piece by piece and writes each triangle
 * into the range of its name. The source meshes are only read.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks;

/// <summary>Makes one mesh of many, so that a whole car costs a handful of draw calls.</summary>
public static class MeshJoin
{
    /// <summary>Sub-meshes of the same name become one. Meshes may be moved on the way; a mirrored one keeps its faces outside.</summary>
    public static Mesh Join(string name, params IEnumerable<(Mesh Mesh, Matrix4x4 Place)> pieces)
    {
        // The pieces are walked several times, so a lazy sequence is run just once here.
        var all = pieces.ToArray();
        var parts = PartsOf(all);
        var vertices = new Vertex[all.Sum(static piece => piece.Mesh.Vertices.Length)];
        uint[] indices = new uint[parts.Sum(static part => part.IndexCount)];
        // The next free index of each joined sub-mesh; it moves on from piece to piece.
        int[] next = [.. parts.Select(static part => part.FirstIndex)];
        int start = 0;
        foreach (var (mesh, place) in all)
        {
            // A negative determinant means that the matrix mirrors, which reverses the winding of
            // the triangles.
            bool moved = !place.IsIdentity, mirrored = moved && place.GetDeterminant() < 0;
            mesh.Vertices.CopyTo(vertices, start);
            if (moved)
                foreach (ref var vertex in vertices.AsSpan(start, mesh.Vertices.Length))
                {
                    vertex.Position = Vector3.Transform(vertex.Position, place);
                    vertex.Normal = Vector3.Normalize(Vector3.TransformNormal(vertex.Normal, place));
                }
            foreach (var part in mesh.SubMeshes)
            {
                // By reference, so that writing also advances the stored position, and the next
                // piece with this name continues there.
                ref int at = ref next[parts.FindIndex(known => known.Name == part.Name)];
                for (int i = part.FirstIndex; i < part.End; i += 3)
                {
                    // Indices count from the piece's own first vertex and are shifted by start.
                    // With start 100, the triangle 0, 1, 2 becomes 100, 101, 102, or 100, 102, 101
                    // if mirrored; the swap restores the winding.
                    indices[at++] = (uint)start + mesh.Indices[i];
                    indices[at++] = (uint)start + mesh.Indices[mirrored ? i + 2 : i + 1];
                    indices[at++] = (uint)start + mesh.Indices[mirrored ? i + 1 : i + 2];
                }
            }
            start += mesh.Vertices.Length;
        }
        var joined = new Mesh { Name = name, Vertices = vertices, Indices = indices, SubMeshes = [.. parts] };
        joined.MeasureBounds();
        return joined;
    }

    /// <summary>The joined sub-meshes, in the order in which their names appear first.</summary>
    static List<SubMesh> PartsOf((Mesh Mesh, Matrix4x4 Place)[] pieces)
    {
        var parts = new List<SubMesh>();
        foreach (var part in pieces.SelectMany(static piece => piece.Mesh.SubMeshes))
        {
            int at = parts.FindIndex(known => known.Name == part.Name);
            // The old first index belongs to the source mesh and means nothing here.
            if (at < 0) parts.Add(part with { FirstIndex = 0 });
            else parts[at] = parts[at] with { IndexCount = parts[at].IndexCount + part.IndexCount };
        }
        // Starts can only be set once all counts are final: counts of 300, 120 and 60 start at 0,
        // 300 and 420.
        for (int i = 1; i < parts.Count; i++) parts[i] = parts[i] with { FirstIndex = parts[i - 1].End };
        return parts;
    }
}
