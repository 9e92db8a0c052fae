/*
 * Flattens a material into arrays that can be sent quickly, and remembers which program draws it
 * for each set of needs. Of is the way in: it keeps one copy on the material itself and runs
 * Update only when a version number has changed. ProgramFor and Send then work from that copy
 * without looking at the material's properties again.
 */
using System.Numerics;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A material in the form that its program reads: all numbers in one array, textures by unit, and the programs that draw it.</summary>
sealed class GpuMaterial
{
    readonly Dictionary<Needs, GpuProgram> programs = [];
    readonly List<Texture> textures = []; // in the order of their units
    readonly List<int> units = [];
    Vector4[] values = [];
    Shader shader = null!;
    int version, globalVersion, programsVersion, textureBits;
    long keywords;

    public static GpuMaterial Of(Material material, Programs programs)
    {
        var copy = material.OnCard ??= new();
        // Three things make the copy stale: a change of the material, of the global shader state,
        // or of the set of programs.
        if (copy.version != material.Version || copy.globalVersion != Shader.GlobalVersion || copy.programsVersion != programs.Version)
            copy.Update(material, programs);
        return copy;
    }

    public GpuProgram ProgramFor(Needs needs, Programs all)
    {
        if (!programs.TryGetValue(needs, out var program)) programs[needs] = program = all.Find(shader, keywords, textureBits, needs);
        return program;
    }

    void Update(Material material, Programs all)
    {
        (version, globalVersion, programsVersion, shader) = (material.Version, Shader.GlobalVersion, all.Version, material.Shader!);
        textures.Clear();
        units.Clear();
        int value = 0, texture = 0, newBits = 0;
        long newKeywords = 0;
        if (values.Length < shader.Properties.Count) values = new Vector4[shader.Properties.Count];
        foreach (var property in shader.Properties)
        {
            // A layer takes neither a place among the numbers nor a texture unit.
            if (property.Kind == PropertyKind.Layer) continue;
            if (property.Kind != PropertyKind.Texture)
            {
                var number = material.GetVector(property.Id);
                values[value++] = property.Kind == PropertyKind.Color ? ToLinear(number) : number;
                continue;
            }
            if (material.GetTexture(property.Id) is var map && map != null)
            {
                // The unit counts on even where a texture is missing, so each property keeps its
                // unit. With the second of three textures missing, the bits are 1 + 4 = 5 and the
                // units are the first and third.
                newBits |= 1 << texture;
                textures.Add(map);
                units.Add(Units.FirstOfMaterial + texture);
            }
            texture++;
        }
        // Bit i stands for the keyword at index i of the shader's list, whether the material or
        // the global state switches it on.
        for (int i = 0; i < shader.Keywords.Count; i++)
            if (material.IsKeywordEnabled(shader.Keywords[i]) || Shader.IsGlobalKeywordEnabled(shader.Keywords[i])) newKeywords |= 1L << i;
        (keywords, textureBits) = (newKeywords, newBits);
        // The dictionary's key holds only the needs, while a program also depends on shader,
        // keywords and texture bits, which may just have changed.
        programs.Clear();
    }

    /// <summary>Converts a colour from the gamma of a screen, 2.2, to linear light.</summary>
    public static Vector4 ToLinear(Vector4 c) => new(MathF.Pow(MathF.Max(c.X, 0), 2.2f), MathF.Pow(MathF.Max(c.Y, 0), 2.2f),
        MathF.Pow(MathF.Max(c.Z, 0), 2.2f), c.W);

    /// <summary>Passes the numbers and textures to the program in use.</summary>
    public void Send(GL gl, GpuProgram program)
    {
        int place = program.Find("material");
        // The place is -1 if the program uses no numbers of the material. The program must already
        // be in use, since the values go to the current one.
        if (place >= 0) program.Set(place, values);
        for (int i = 0; i < textures.Count; i++) GpuTexture.Bind(gl, units[i], textures[i]);
    }
}
