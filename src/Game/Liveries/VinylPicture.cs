using System.Buffers.Binary;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using SkiaSharp;

namespace Kestrava.Game.Liveries;

/// <summary>Liveries as files. Those of other players are measured before they are unpacked.</summary>
public static class VinylPicture
{
    const int LargestSide = 2048, LargestFile = 8 << 20;
    static ReadOnlySpan<byte> PngStart => [0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A];

    /// <summary>None for what is no picture of a fitting size.</summary>
    public static Texture? Read(byte[] file, int largestSide)
    {
        const int HeadLength = 24, WidthAt = 16, HeightAt = 20;
        if (file.Length is < HeadLength or > LargestFile || !file.AsSpan().StartsWith(PngStart)) return null;
        uint width = BinaryPrimitives.ReadUInt32BigEndian(file.AsSpan(WidthAt)), height = BinaryPrimitives.ReadUInt32BigEndian(file.AsSpan(HeightAt));
        if (width is 0 or > LargestSide || height is 0 or > LargestSide) return null;
        using var whole = SKBitmap.Decode(file);
        if (whole is null) return null;
        if (width <= largestSide && height <= largestSide) return Texture.FromBitmap(whole, "livery");
        float share = largestSide / (float)Math.Max(width, height);
        using var smaller = whole.Resize(new SKImageInfo((int)(width * share), (int)(height * share)), new SKSamplingOptions(SKFilterMode.Linear, SKMipmapMode.Linear));
        return Texture.FromBitmap(smaller, "livery");
    }

    /// <summary>Textures begin with their lowest row, files with the topmost.</summary>
    public static byte[] Write(Texture texture)
    {
        int row = texture.Width * 4;
        using var picture = new SKBitmap(new SKImageInfo(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        var pixels = picture.GetPixelSpan();
        for (int y = 0; y < texture.Height; y++) texture.Pixels.AsSpan((texture.Height - 1 - y) * row, row).CopyTo(pixels[(y * picture.RowBytes)..]);
        using var file = picture.Encode(SKEncodedImageFormat.Png, 100);
        return file.ToArray();
    }
}

/// <summary>Keeps the pictures of liveries that the player has bought with a car and could not paint again. The same id always means the same picture.</summary>
public static class VinylTextureHandler
{
    static string PathOf(string id) => PersistentDataPathHelper.GetSaveFilePath("VinylTextures", id + ".png");

    /// <summary>The id must have been checked by <see cref="VinylPaths"/>.</summary>
    public static byte[]? TryRead(string id)
    {
        try
        {
            return File.Exists(PathOf(id)) ? File.ReadAllBytes(PathOf(id)) : null;
        }
        catch (IOException fault)
        {
            GameLog.Warn($"[VinylTextureHandler] Failed reading vinyl bytes at {PathOf(id)}: {fault.Message}");
            return null;
        }
    }

    public static void Save(string id, byte[] png)
    {
        try
        {
            Storage.WriteAtomically(PathOf(id), png);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[VinylTextureHandler] Failed writing vinyl bytes at {PathOf(id)}: {fault.Message}");
        }
    }
}

/// <summary>Where the server keeps pictures. Ids come from other players: only letters, digits, "-" and "_" reach an address.</summary>
static class VinylPaths
{
    public static string Of(string id) => id.Length > 0 && id.All(static letter => char.IsAsciiLetterOrDigit(letter) || letter is '-' or '_') ? "/vinyls/" + id : "";
}
