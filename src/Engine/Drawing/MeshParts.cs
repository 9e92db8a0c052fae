using System.Runtime.InteropServices;

namespace Kestrava.Engine.Drawing;

/// <summary>Splits a mesh by the shaders that its surfaces need, so that code which builds trees or streets need not care about shaders.</summary>
public static class MeshParts
{
    static readonly Dictionary<Shader, Material> shared = [];

    /// <summary>
    /// Turns the mesh into parts named after their shaders ("Lit", "Road", "Leaves" ...). Draw it with <see cref="MaterialsFor"/>,
    /// or with own materials in the same order.
    /// </summary>
    public static Mesh SplitBySurface(this Mesh mesh)
    {
        var parts = new SortedDictionary<int, List<uint>>();
        for (int i = 0; i < mesh.Indices.Length; i += 3)
        {
            int shader = SurfaceLooks.ShaderOf((Surface)(int)mesh.Vertices[mesh.Indices[i]].Surface).Index;
            if (!parts.TryGetValue(shader, out var indices)) parts[shader] = indices = [];
            indices.AddRange(mesh.Indices.AsSpan(i, 3));
        }
        int first = 0;
        var subMeshes = new List<SubMesh>();
        foreach (var (shader, indices) in parts)
        {
            CollectionsMarshal.AsSpan(indices).CopyTo(mesh.Indices.AsSpan(first));
            subMeshes.Add(new(Shader.At(shader).Name, first, indices.Count));
            first += indices.Count;
        }
        mesh.SubMeshes = [.. subMeshes];
        mesh.Touch();
        return mesh;
    }

    /// <summary>The default materials for the parts of a mesh. They are shared, so copy one before you change it.</summary>
    public static Material?[] MaterialsFor(Mesh mesh)
    {
        if (mesh.SubMeshes.Length == 0) mesh.SplitBySurface();
        var materials = new Material?[mesh.SubMeshes.Length];
        for (int i = 0; i < materials.Length; i++) materials[i] = Plain(ShaderOf(mesh, mesh.SubMeshes[i]));
        return materials;
    }

    /// <summary>Found by the part's name, or by the surface of its first triangle.</summary>
    static Shader ShaderOf(Mesh mesh, SubMesh part) => Shader.Find(part.Name)
        ?? (part.IndexCount == 0 ? Shader.Lit : SurfaceLooks.ShaderOf((Surface)(int)mesh.Vertices[mesh.Indices[part.FirstIndex]].Surface));

    /// <summary>The shared material of a shader, with the shader's default values.</summary>
    public static Material Plain(Shader shader) =>
        shared.TryGetValue(shader, out var known) && known != null ? known : shared[shader] = new(shader);
}
