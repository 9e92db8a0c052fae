/*
 * Converts livery pictures between PNG bytes and textures. Reading goes from cheap checks of the
 * raw header to a full decode, then shrinks what exceeds the caller's limit; writing copies the
 * pixels row by row into a bitmap and encodes that.
 */
using System.Buffers.Binary;
using Kestrava.Engine.Drawing;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>Liveries as PNG files. Downloaded ones are checked for their size before they are decoded.</summary>
public static class VinylPicture
{
    const int LargestSide = 2048, LargestFile = 8 << 20;
    static ReadOnlySpan<byte> PngStart => [0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A];

    /// <summary>Returns null if the file is not a PNG of an allowed size.</summary>
    public static Texture? CreateTextureFromBytes(byte[] file, int largestSide)
    {
        const int HeadLength = 24, WidthAt = 16, HeightAt = 20;
        // The length test also keeps both four-byte reads below inside the array: the last one
        // ends at 20 + 4 = 24.
        if (file.Length is < HeadLength or > LargestFile || !file.AsSpan().StartsWith(PngStart)) return null;
        uint width = BinaryPrimitives.ReadUInt32BigEndian(file.AsSpan(WidthAt)), height = BinaryPrimitives.ReadUInt32BigEndian(file.AsSpan(HeightAt));
        if (width is 0 or > LargestSide || height is 0 or > LargestSide) return null;
        using var whole = SKBitmap.Decode(file);
        if (whole is null) return null;
        if (width <= largestSide && height <= largestSide) return Texture.FromBitmap(whole, "livery");
        // One factor for both sides keeps the proportions: 2048 × 1024 with a limit of 512 gives
        // 0.25, so 512 × 256.
        float share = largestSide / (float)Math.Max(width, height);
        // The cast rounds down, so without the minimum a 2048 × 1 picture would get height 0.
        int Smaller(uint side) => Math.Max((int)(side * share), 1);
        using var smaller = whole.Resize(new SKImageInfo(Smaller(width), Smaller(height)), new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
        return Texture.FromBitmap(smaller, "livery");
    }

    /// <summary>Textures begin with their lowest row, files with the topmost.</summary>
    public static byte[] Write(Texture texture)
    {
        int row = texture.Width * 4;
        using var picture = new SKBitmap(new SKImageInfo(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        var pixels = picture.GetPixelSpan();
        // With a height of 3, bitmap row 0 takes texture row 2.
        for (int y = 0; y < texture.Height; y++) texture.Pixels.AsSpan((texture.Height - 1 - y) * row, row).CopyTo(pixels[(y * picture.RowBytes)..]);
        using var file = picture.Encode(SKEncodedImageFormat.Png, 100);
        return file.ToArray();
    }
}
