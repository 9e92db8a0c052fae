using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>What the graphics driver can do.</summary>
static class Hardware
{
    /// <summary>There is no graphics card, so the CPU draws: effects that cost nothing elsewhere are expensive here.</summary>
    public static bool IsSoftware { get; private set; }

    /// <summary>Depth can run from 1 to 0. Without it the picture is the same, but distant surfaces flicker if they are close together.</summary>
    public static bool HasPlainDepth { get; private set; }

    /// <summary>Anisotropic filtering, which keeps roads sharp at grazing angles. Off in software, where a single such triangle could take seconds.</summary>
    public static bool FiltersAtAngles { get; private set; }

    public static void Ask(GL gl)
    {
        string name = gl.GetStringS(StringName.Renderer) ?? "";
        IsSoftware = name.Contains("llvmpipe") || name.Contains("softpipe") || name.Contains("SwiftShader") || name.Contains("Software");
        int version = gl.GetInteger(GetPName.MajorVersion) * 10 + gl.GetInteger(GetPName.MinorVersion);
        HasPlainDepth = version >= 45 || Has(gl, "GL_ARB_clip_control");
        FiltersAtAngles = !IsSoftware && (version >= 46 || Has(gl, "GL_EXT_texture_filter_anisotropic")
            || Has(gl, "GL_ARB_texture_filter_anisotropic"));
    }

    static bool Has(GL gl, string extension)
    {
        int count = gl.GetInteger(GetPName.NumExtensions);
        for (uint i = 0; i < count; i++)
            if (gl.GetStringS(StringName.Extensions, i) == extension) return true;
        return false;
    }
}
