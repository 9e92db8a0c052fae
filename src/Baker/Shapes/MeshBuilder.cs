using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Shapes;

/// <summary>A growing list of triangles. Faces are given clockwise as seen from their front; distances are metres.</summary>
public sealed partial class MeshBuilder
{
    public readonly List<Vertex> Vertices = [];
    public readonly List<uint> Indices = [];

    public int Triangles => Indices.Count / 3;

    public uint Add(Vector3 position, Vector3 normal, Vector2 uv, Surface surface, uint tint = Tint.White)
    {
        Vertices.Add(new Vertex { Position = position, Normal = normal, Uv = uv, Tint = tint, Surface = (int)surface });
        return (uint)Vertices.Count - 1;
    }

    public void Triangle(uint a, uint b, uint c)
    {
        Indices.Add(a);
        Indices.Add(b);
        Indices.Add(c);
    }

    /// <summary>A flat face; its uv counts metres from <paramref name="a"/>.</summary>
    public void Quad(Vector3 a, Vector3 b, Vector3 c, Vector3 d, Surface surface, uint tint = Tint.White)
    {
        var normal = Vector3.Normalize(Vector3.Cross(c - a, d - b)); // the diagonals also serve when a side has no length
        float width = (b - a).Length(), height = (d - a).Length();
        uint first = Add(a, normal, new(0, 0), surface, tint);
        Add(b, normal, new(width, 0), surface, tint);
        Add(c, normal, new(width, height), surface, tint);
        Add(d, normal, new(0, height), surface, tint);
        Triangle(first, first + 1, first + 2);
        Triangle(first, first + 2, first + 3);
    }

    public void Append(MeshBuilder other) => Append(other, Matrix4x4.Identity);

    /// <summary>Adds a copy of another mesh. A mirrored copy keeps its faces outside.</summary>
    public void Append(MeshBuilder other, Matrix4x4 pose)
    {
        uint start = (uint)Vertices.Count;
        bool mirrored = pose.GetDeterminant() < 0;
        foreach (var vertex in other.Vertices)
        {
            Vertices.Add(vertex with
            {
                Position = Vector3.Transform(vertex.Position, pose),
                Normal = Vector3.Normalize(Vector3.TransformNormal(vertex.Normal, pose)),
            });
        }
        for (int i = 0; i < other.Indices.Count; i += 3)
        {
            uint a = start + other.Indices[i], b = start + other.Indices[i + 1], c = start + other.Indices[i + 2];
            if (mirrored) Triangle(a, c, b);
            else Triangle(a, b, c);
        }
    }

    public MeshBuilder Copy()
    {
        var copy = new MeshBuilder();
        copy.Vertices.AddRange(Vertices);
        copy.Indices.AddRange(Indices);
        return copy;
    }

    /// <summary>
    /// The finished mesh. With <paramref name="groupOf"/>, triangles whose surfaces have the same group lie side by side in one sub-mesh of
    /// that name, in the order in which the groups first appear.
    /// </summary>
    public Mesh ToMesh(string name = "", Func<Surface, string>? groupOf = null)
    {
        var mesh = new Mesh { Name = name, Vertices = [.. Vertices], Indices = [.. Indices] };
        if (groupOf is not null) Group(mesh, groupOf);
        mesh.MeasureBounds();
        return mesh;
    }

    static void Group(Mesh mesh, Func<Surface, string> groupOf)
    {
        var groups = new List<(string Name, List<uint> Indices)>();
        for (int i = 0; i < mesh.Indices.Length; i += 3)
        {
            string name = groupOf((Surface)mesh.Vertices[mesh.Indices[i]].Surface);
            int at = groups.FindIndex(group => group.Name == name);
            if (at < 0)
            {
                at = groups.Count;
                groups.Add((name, []));
            }
            groups[at].Indices.AddRange(mesh.Indices.AsSpan(i, 3));
        }
        mesh.Indices = [.. groups.SelectMany(group => group.Indices)];
        int first = 0;
        mesh.SubMeshes = [.. groups.Select(group =>
            new SubMesh(group.Name, (first += group.Indices.Count) - group.Indices.Count, group.Indices.Count))];
    }
}
