using System.Text;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>Shader features that a picture needs besides those of the material. Each program is compiled only with what it needs.</summary>
[Flags]
enum Needs { None = 0, Lamps = 1, Cars = 2, Wet = 4, Dissolves = 8, Probe = 16, Samples = 32 }

/// <summary>Compiled programs by shader, keywords, textures and needs.</summary>
sealed class Programs(GL gl)
{
    record struct Key(int Shader, long Keywords, int Textures, Needs Needs);

    readonly Dictionary<Key, GpuProgram> known = [];
    (int, bool, bool, int, bool) quality;

    /// <summary>Checks the settings that are compiled into the shaders; a change compiles all of them again.</summary>
    public void Update()
    {
        var wanted = (DrawingSettings.ShadowSamples, DrawingSettings.ContactHardening, DrawingSettings.ScreenReflections,
            DrawingSettings.ReflectionSteps, DrawingSettings.CloudShadows);
        if (wanted == quality) return;
        quality = wanted;
        foreach (var program in known.Values) program.Delete();
        known.Clear();
        Version++;
    }

    public int Version { get; private set; }

    /// <summary>Soft shadow edges average a square of reads, each of which blends four texels: the number of reads along one side.</summary>
    static int ShadowSide => Math.Clamp((int)MathF.Sqrt(DrawingSettings.ShadowSamples / 2), 1, 4);

    public GpuProgram Find(Shader shader, long keywords, int textures, Needs needs)
    {
        var key = new Key(shader.Index, keywords, textures, needs);
        if (!known.TryGetValue(key, out var program)) known[key] = program = Compile(shader, keywords, textures, needs);
        return program;
    }

    GpuProgram Compile(Shader shader, long keywords, int textures, Needs needs)
    {
        var head = new StringBuilder();
        foreach (string define in shader.Defines) Define(define);
        for (int i = 0; i < shader.Keywords.Count; i++)
            if ((keywords & 1L << i) != 0) Define(shader.Keywords[i]);
        if (shader == Shader.Land) // one bit for each layer that uses the map
        {
            Define($"NORMAL_LAYERS {(uint)(keywords >> Shader.FirstNormalKeyword) & 0xffff}");
            Define($"MASK_LAYERS {(uint)(keywords >> Shader.FirstMaskKeyword) & 0xffff}");
        }
        foreach (var need in Enum.GetValues<Needs>())
            if (need != 0 && needs.HasFlag(need)) Define(need.ToString().ToUpperInvariant());
        if (DrawingSettings.ScreenReflections && !needs.HasFlag(Needs.Probe)) Define("SCREEN_REFLECTIONS");
        if (DrawingSettings.ContactHardening) Define("CONTACT_HARDENING");
        if (DrawingSettings.CloudShadows) Define("CLOUD_SHADOWS");
        Define($"SHADOW_READS {Math.Clamp(DrawingSettings.ShadowSamples, 4, 32)}");
        Define($"SHADOW_SIDE {ShadowSide}");
        Define($"REFLECTION_STEPS {Math.Clamp(DrawingSettings.ReflectionSteps, 4, 64)}");
        Define(Hardware.FiltersAtAngles ? "SHARP -.4" : "SHARP -1."); // mipmap bias; without that filter a finer level makes up for the blur
        Define($"AROUND_SHIFT {Passes.SurroundingsPass.MissingLevels}.");
        foreach (var surface in Enum.GetValues<Surface>()) Define($"Surface{surface} {(int)surface}");
        foreach (var stuff in Enum.GetValues<Stuff>()) Define($"Stuff{stuff} {(int)stuff}");
        foreach (var grain in Enum.GetValues<Grain>()) Define($"Texture{grain} {(int)grain}.");

        int value = 0, texture = 0;
        foreach (var property in shader.Properties)
        {
            if (property.Kind == PropertyKind.Layer) continue;
            if (property.Kind != PropertyKind.Texture) Define($"{property.Name} material[{value++}]");
            else if ((textures & 1 << texture++) != 0)
            {
                Define($"USES{property.Name}");
                head.Append("uniform sampler2D ").Append(property.Name).Append(";\n");
            }
        }
        if (value > 0) head.Append("uniform vec4 material[").Append(value).Append("];\n");

        var program = new GpuProgram(gl, shader.Source, shader.Source, head.ToString());
        Units.Connect(program);
        int unit = Units.FirstOfMaterial;
        foreach (var property in shader.Properties)
            if (property.Kind == PropertyKind.Texture) program.Set(property.Name, unit++);
        return program;

        void Define(string text) => head.Append("#define ").Append(text).Append('\n');
    }
}

/// <summary>The texture units of the textures that all programs share.</summary>
static class Units
{
    public const int Numbers = 0, Tiles = 1, Detail = 2, Shadows = 3, Around = 4, Clouds = 5, OldClouds = 6, OldPicture = 7, OldDepth = 8,
        ShadowDepth = 9, FirstOfMaterial = 10, Behind = 15;

    public static void Connect(GpuProgram program)
    {
        program.Set("numbers", Numbers);
        program.Set("tiles", Tiles);
        program.Set("detail", Detail);
        program.Set("shadowMap", Shadows);
        program.Set("shadowDepth", ShadowDepth);
        program.Set("around", Around);
        program.Set("behind", Behind);
        program.Set("clouds", Clouds);
        program.Set("oldClouds", OldClouds);
        program.Set("oldPicture", OldPicture);
        program.Set("oldDepth", OldDepth);
    }
}
