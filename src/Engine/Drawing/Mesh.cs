using System.Numerics;
using Kestrava.Engine.Content;

namespace Kestrava.Engine.Drawing;

/// <summary>A range of triangles of a mesh, drawn with one of the renderer's materials.</summary>
public record struct SubMesh(string Name, int FirstIndex, int IndexCount)
{
    public readonly int End => FirstIndex + IndexCount;
}

/// <summary>Triangles as data. The renderer uploads them when there is a screen, and again after <see cref="Touch"/>.</summary>
public sealed class Mesh
{
    public string Name = "";
    public Vertex[] Vertices = [];
    public uint[] Indices = [];       // front faces are clockwise seen from outside
    public SubMesh[] SubMeshes = [];  // if empty, the whole mesh is one
    public Vector3 BoundsMin, BoundsMax;

    /// <summary>Its vertices change nearly every frame.</summary>
    public bool IsRewritten;

    /// <summary>Its indices are uploaded only once; after <see cref="Touch"/> only the vertices are uploaded again.</summary>
    public bool KeepsTriangles;

    /// <summary>Its data is not needed after the upload to the graphics card, so it is freed then.</summary>
    public bool IsOnlyDrawn;

    /// <summary>Its inside is never visible, so back faces need not be drawn.</summary>
    public bool IsClosed;

    /// <summary>Its batches in the current view. Copies with the same part and material share one.</summary>
    internal readonly List<Batch> Batches = [];
    internal Gpu.GpuMesh? OnCard;

    /// <summary>Only for joined meshes, whose parts can still move.</summary>
    internal Limbs? Limbs;

    /// <summary>Increases with every change, so that the renderer knows when to upload it again.</summary>
    public int Version { get; private set; }

    public int Triangles => Indices.Length / 3;

    /// <summary>Call after writing into <see cref="Vertices"/> or <see cref="Indices"/>.</summary>
    public void Touch() => Version++;

    /// <summary>The bounding box of the vertices, measured on first use.</summary>
    public Box Bounds
    {
        get
        {
            if (BoundsMin == BoundsMax && Vertices.Length > 0) MeasureBounds();
            return new(BoundsMin, BoundsMax);
        }
    }

    public void MeasureBounds()
    {
        BoundsMin = new(float.MaxValue);
        BoundsMax = new(float.MinValue);
        foreach (ref readonly var vertex in Vertices.AsSpan())
        {
            BoundsMin = Vector3.Min(BoundsMin, vertex.Position);
            BoundsMax = Vector3.Max(BoundsMax, vertex.Position);
        }
    }

    public Mesh Copy() => new()
    {
        Name = Name, Vertices = [.. Vertices], Indices = [.. Indices], SubMeshes = [.. SubMeshes], BoundsMin = BoundsMin,
        BoundsMax = BoundsMax,
    };

    /// <summary>Winds every triangle so that its front is the side to which its normals point.</summary>
    public void TurnFacesOutwards()
    {
        for (int i = 0; i + 2 < Indices.Length; i += 3)
        {
            ref readonly var a = ref Vertices[Indices[i]];
            ref readonly var b = ref Vertices[Indices[i + 1]];
            ref readonly var c = ref Vertices[Indices[i + 2]];
            if (Vector3.Dot(Vector3.Cross(b.Position - a.Position, c.Position - a.Position), a.Normal + b.Normal + c.Normal) < 0)
                (Indices[i + 1], Indices[i + 2]) = (Indices[i + 2], Indices[i + 1]);
        }
    }

    public void Write(BinaryWriter file)
    {
        TurnFacesOutwards(); // the renderer skips the back faces of walls and ground
        file.Write(Name);
        file.WriteArray<Vertex>(Vertices);
        file.WriteArray<uint>(Indices);
        file.Write(SubMeshes.Length);
        foreach (var part in SubMeshes)
        {
            file.Write(part.Name);
            file.Write(part.FirstIndex);
            file.Write(part.IndexCount);
        }
    }

    /// <summary>For terrain and houses, which are only drawn and never deformed or joined.</summary>
    public static Mesh ReadToDraw(BinaryReader file)
    {
        var mesh = Read(file);
        mesh.IsOnlyDrawn = true;
        return mesh;
    }

    public static Mesh Read(BinaryReader file)
    {
        var mesh = new Mesh
        {
            Name = file.ReadString(), Vertices = file.ReadArray<Vertex>(), Indices = file.ReadArray<uint>(),
            SubMeshes = new SubMesh[file.ReadInt32()],
        };
        for (int i = 0; i < mesh.SubMeshes.Length; i++) mesh.SubMeshes[i] = new(file.ReadString(), file.ReadInt32(), file.ReadInt32());
        mesh.MeasureBounds();
        return mesh;
    }
}
