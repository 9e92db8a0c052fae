using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>What a sliding tyre leaves on the ground: rubber in ribs, worn at the edges, rubbed unevenly along the way.</summary>
static class TyrePrint
{
    const int Across = 64, Along = 128; // pixels; one picture covers one section of a strip
    const float Ribs = 4;
    const float Edge = 0.12f; // of the width, where the print fades out

    public static Material Material()
    {
        var material = new Material(Shader.Smoke, "Skidmarks") { RenderQueue = 2600 }; // under the smoke
        material.SetTexture("_BaseMap", Texture());
        return material;
    }

    static Texture Texture()
    {
        var pixels = new byte[Across * Along * 4];
        for (int y = 0; y < Along; y++)
        {
            for (int x = 0; x < Across; x++)
            {
                float u = (x + 0.5f) / Across, v = (float)y / Along;
                byte alpha = (byte)(255 * Cover(u, v));
                pixels.AsSpan((y * Across + x) * 4, 4).Fill(alpha); // white, already multiplied
            }
        }
        return new(Across, Along, pixels, "tyre print");
    }

    static float Cover(float u, float v)
    {
        float edge = Maths.Clamp01(MathF.Min(u, 1 - u) / Edge), rib = MathF.Abs(MathF.Sin(u * MathF.PI * Ribs));
        float rubbed = 0.8f + 0.2f * MathF.Sin(MathF.Tau * (v + 3 * Maths.Noise(u * 9, 0.5f))); // whole waves, so that sections join
        return Maths.SmoothStep(edge) * (0.6f + 0.4f * MathF.Min(rib * 3, 1)) * rubbed;
    }
}
