using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.CarLooks;

/// <summary>Makes one mesh of many, so that a whole car costs a handful of draw calls.</summary>
public static class MeshJoin
{
    /// <summary>Sub-meshes of the same name become one. Meshes may be moved on the way; a mirrored one keeps its faces outside.</summary>
    public static Mesh Join(string name, params IEnumerable<(Mesh Mesh, Matrix4x4 Place)> pieces)
    {
        var vertices = new List<Vertex>();
        var parts = new List<(string Name, List<uint> Indices)>();
        foreach (var (mesh, place) in pieces)
        {
            uint start = (uint)vertices.Count;
            bool moved = !place.IsIdentity, mirrored = moved && place.GetDeterminant() < 0;
            foreach (var vertex in mesh.Vertices)
            {
                vertices.Add(!moved ? vertex : vertex with
                {
                    Position = Vector3.Transform(vertex.Position, place),
                    Normal = Vector3.Normalize(Vector3.TransformNormal(vertex.Normal, place)),
                });
            }
            foreach (var part in mesh.SubMeshes)
            {
                int at = parts.FindIndex(known => known.Name == part.Name);
                if (at < 0)
                {
                    at = parts.Count;
                    parts.Add((part.Name, []));
                }
                var indices = parts[at].Indices;
                for (int i = part.FirstIndex; i < part.FirstIndex + part.IndexCount; i += 3)
                {
                    indices.Add(start + mesh.Indices[i]);
                    indices.Add(start + mesh.Indices[mirrored ? i + 2 : i + 1]);
                    indices.Add(start + mesh.Indices[mirrored ? i + 1 : i + 2]);
                }
            }
        }
        int first = 0;
        var subMeshes = new SubMesh[parts.Count];
        for (int i = 0; i < subMeshes.Length; i++)
        {
            subMeshes[i] = new(parts[i].Name, first, parts[i].Indices.Count);
            first += parts[i].Indices.Count;
        }
        var joined = new Mesh { Name = name, Vertices = [.. vertices], Indices = [.. parts.SelectMany(part => part.Indices)],
            SubMeshes = subMeshes };
        joined.MeasureBounds();
        return joined;
    }
}
