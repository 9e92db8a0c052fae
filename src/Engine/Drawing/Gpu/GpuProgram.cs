/*
 * Builds an OpenGL program from a vertex and a fragment shader and passes uniforms to it. The
 * constructor compiles, links and connects the shared uniform blocks, and throws a ShaderException
 * with the driver's log if a step fails. Afterwards Use must come before any Set, because OpenGL
 * writes uniforms to the program in use; the setters by name get their locations through Find.
 */
using System.Numerics;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A compiled shader program. Its uniforms are looked up by name once.</summary>
sealed unsafe class GpuProgram
{
    readonly GL gl;
    readonly uint id;
    /// <summary>
    /// Also remembers -1 for names that the program lacks, so the driver is asked only once for
    /// each name.
    /// </summary>
    readonly Dictionary<string, int> places = [];

    /// <summary>Compiles "name.vertex.glsl" and "name.fragment.glsl". Errors name the file and line.</summary>
    public GpuProgram(GL gl, string vertex, string fragment, string head = "")
    {
        this.gl = gl;
        id = gl.CreateProgram();
        uint first = Compile(ShaderType.VertexShader, vertex + ".vertex.glsl", head);
        uint second = Compile(ShaderType.FragmentShader, fragment + ".fragment.glsl", head);
        gl.LinkProgram(id);
        if (gl.GetProgram(id, ProgramPropertyARB.LinkStatus) == 0)
            throw new ShaderException($"{vertex} and {fragment} do not fit together: {gl.GetProgramInfoLog(id)}");
        // The linked program no longer needs the shader objects. As they are still attached,
        // OpenGL only marks them now and frees them with the program.
        gl.DeleteShader(first);
        gl.DeleteShader(second);
        gl.UseProgram(id);
        ConnectBlock("Frame", 0);
        ConnectBlock("Surfaces", 1);
    }

    /// <summary>
    /// Also attaches the shader to the program, so both calls must come before linking.
    /// </summary>
    uint Compile(ShaderType type, string file, string head)
    {
        var names = new List<string>();
        uint shader = gl.CreateShader(type);
        gl.ShaderSource(shader, ShaderText.Assemble(file, head, names));
        gl.CompileShader(shader);
        if (gl.GetShader(shader, ShaderParameterName.CompileStatus) == 0)
            throw new ShaderException($"A shader has a fault. {ShaderText.Explain(gl.GetShaderInfoLog(shader), names)}");
        gl.AttachShader(id, shader);
        return shader;
    }

    void ConnectBlock(string name, uint binding)
    {
        uint index = gl.GetUniformBlockIndex(id, name);
        // OpenGL returns the highest uint for a block that the program does not have, and such a
        // program is left as it is.
        if (index != uint.MaxValue) gl.UniformBlockBinding(id, index, binding);
    }

    public void Use() => gl.UseProgram(id);
    public void Delete() => gl.DeleteProgram(id);

    /// <summary>The location of a uniform, or -1 if this program does not use it.</summary>
    public int Find(string name) => places.TryGetValue(name, out int place) ? place : places[name] = gl.GetUniformLocation(id, name);

    /// <summary>
    /// A location of -1 is harmless in all these setters: OpenGL silently ignores the call.
    /// </summary>
    public void Set(string name, int value) => gl.Uniform1(Find(name), value);
    public void Set(string name, float value) => gl.Uniform1(Find(name), value);
    public void Set(string name, Vector2 value) => gl.Uniform2(Find(name), value);
    public void Set(string name, Vector3 value) => gl.Uniform3(Find(name), value);
    public void Set(string name, Vector4 value) => gl.Uniform4(Find(name), value);
    public void Set(string name, in Matrix4x4 value)
    {
        // Not transposed: the rows of a Matrix4x4 arrive as the columns of the shader's matrix.
        // The translation in M41 to M43 thus becomes the fourth column, which suits a matrix
        // written to the left of the vector.
        fixed (Matrix4x4* first = &value) gl.UniformMatrix4(Find(name), 1, false, (float*)first);
    }

    public void Set(int place, ReadOnlySpan<Vector4> values)
    {
        // The count is in vectors, not floats.
        fixed (Vector4* first = values) gl.Uniform4(place, (uint)values.Length, (float*)first);
    }
}
