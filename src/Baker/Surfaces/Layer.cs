using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Surfaces;

/// <summary>One square picture of four bytes a pixel that repeats at its edges.</summary>
static class Layer
{
    public const int Size = GrainTexture.Size;

    public static byte ToByte(float value) => (byte)Math.Clamp(value * 255, 0, 255);

    /// <summary>A brightness round one half for each place (0 to 1 both ways), which multiplies a surface's colour.</summary>
    public static byte[] Grey(Func<float, float, float> brightness)
    {
        byte[] pixels = new byte[Size * Size * 4];
        Parallel.For(0, Size, y =>
        {
            for (int x = 0; x < Size; x++)
            {
                float value = brightness(x / (float)Size, y / (float)Size);
                int i = (y * Size + x) * 4;
                pixels[i] = pixels[i + 1] = pixels[i + 2] = ToByte(Math.Clamp(value, 0, 1));
                pixels[i + 3] = 128;
            }
        });
        return pixels;
    }

    /// <summary>Height in red, its slopes in green and blue, something else in alpha: one read gives colour and bumps.</summary>
    public static byte[] Relief(float bump, Func<float, float, (float Height, float Extra)> shape)
    {
        float[] heights = new float[Size * Size];
        byte[] pixels = new byte[Size * Size * 4];
        Parallel.For(0, Size, y =>
        {
            for (int x = 0; x < Size; x++)
            {
                var (height, extra) = shape(x / (float)Size, y / (float)Size);
                heights[y * Size + x] = height;
                pixels[(y * Size + x) * 4 + 3] = ToByte(extra);
            }
        });
        Parallel.For(0, Size, y =>
        {
            for (int x = 0; x < Size; x++)
            {
                int i = (y * Size + x) * 4;
                pixels[i] = ToByte(At(x, y));
                pixels[i + 1] = ToByte(0.5f + bump * (At(x - 1, y) - At(x + 1, y)));
                pixels[i + 2] = ToByte(0.5f + bump * (At(x, y - 1) - At(x, y + 1)));
            }
        });
        return pixels;

        float At(int x, int y) => heights[(y & Size - 1) * Size + (x & Size - 1)];
    }
}
