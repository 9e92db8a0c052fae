/*
 * Keeps vertex and index buffers for a mesh, together with the vertex array that describes them.
 * Bind creates this copy at the first use, compares version numbers to decide whether to upload,
 * and leaves the vertex array bound for drawing. The finalizer only queues the OpenGL names for
 * deletion.
 */
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A mesh's copy on the graphics card. It is deleted after the mesh was garbage-collected.</summary>
sealed unsafe class GpuMesh
{
    public readonly uint VertexArray;
    readonly uint vertices, indices;
    /// <summary>
    /// Below zero means that nothing has been uploaded yet.
    /// </summary>
    int version = -1;

    public GpuMesh(GL gl)
    {
        VertexArray = gl.GenVertexArray();
        vertices = gl.GenBuffer();
        indices = gl.GenBuffer();
        gl.BindVertexArray(VertexArray);
        // The vertex array records the index buffer bound while it is current, so this must come
        // after BindVertexArray.
        gl.BindBuffer(BufferTargetARB.ElementArrayBuffer, indices);
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, vertices);
        // The offsets are in bytes and must follow the fields of Vertex: 3 floats, 3 floats, 2
        // floats, 4 bytes, 1 float.
        Attribute(gl, 0, 3, VertexAttribPointerType.Float, 0);
        Attribute(gl, 1, 3, VertexAttribPointerType.Float, 12);
        Attribute(gl, 2, 2, VertexAttribPointerType.Float, 24);
        Attribute(gl, 3, 4, VertexAttribPointerType.UnsignedByte, 32);
        Attribute(gl, 4, 1, VertexAttribPointerType.Float, 36);
    }

    static void Attribute(GL gl, uint number, int size, VertexAttribPointerType type, int offset)
    {
        gl.EnableVertexAttribArray(number);
        // This ties the attribute to the buffer now bound to ArrayBuffer. Bytes are normalized, so
        // 255 arrives in the shader as 1.
        gl.VertexAttribPointer(number, size, type, type == VertexAttribPointerType.UnsignedByte, (uint)sizeof(Vertex), (void*)offset);
    }

    /// <summary>Binds a mesh, and uploads it first if it has changed.</summary>
    public static void Bind(GL gl, Mesh mesh)
    {
        var copy = mesh.OnCard ??= new(gl);
        gl.BindVertexArray(copy.VertexArray);
        if (copy.version == mesh.Version) return;
        // Indices can be kept only if an earlier upload put them on the card, so the first one
        // always sends them.
        bool hasTriangles = copy.version >= 0 && mesh.KeepsTriangles;
        copy.version = mesh.Version;
        var usage = mesh.IsRewritten ? BufferUsageARB.StreamDraw : BufferUsageARB.StaticDraw;
        gl.BindBuffer(BufferTargetARB.ArrayBuffer, copy.vertices);
        gl.BufferData<Vertex>(BufferTargetARB.ArrayBuffer, mesh.Vertices, usage);
        if (!hasTriangles) gl.BufferData<uint>(BufferTargetARB.ElementArrayBuffer, mesh.Indices, usage);
        // Frees the arrays in main memory, which is possible only after both uploads.
        if (mesh.IsOnlyDrawn) (mesh.Vertices, mesh.Indices) = ([], []);
    }

    ~GpuMesh()
    {
        // Finalizers run on a thread of their own, where no OpenGL context is current, so nothing
        // may be deleted directly here.
        GpuTrash.Add(GpuTrash.Kind.VertexArray, VertexArray);
        GpuTrash.Add(GpuTrash.Kind.Buffer, vertices);
        GpuTrash.Add(GpuTrash.Kind.Buffer, indices);
    }
}
