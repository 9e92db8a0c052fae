using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// A picture as data: four bytes a pixel, the lowest row first, colours already multiplied by alpha. The renderer uploads it when there is a screen,
/// and again after <see cref="Touch"/>.
/// </summary>
public sealed class Texture : EngineObject
{
    public int Width { get; private set; }
    public int Height { get; private set; }

    /// <summary>Red, green, blue, alpha. Empty if a camera draws into it.</summary>
    public byte[] Pixels { get; internal set; }

    /// <summary>Its pixels are not needed after the upload to the graphics card, so they are freed then.</summary>
    public bool IsOnlyDrawn;

    /// <summary>A camera draws into it.</summary>
    public bool IsTarget { get; private init; }

    public bool Repeats = true;
    public bool HasSmallerCopies = true; // mipmaps; without them a texture flickers in the distance

    internal int Version { get; private set; } = 1;

    internal Gpu.GpuTexture? OnCard;

    public Texture(int width, int height, byte[]? pixels = null, string name = "")
    {
        (Width, Height, Pixels, Name) = (width, height, pixels ?? new byte[width * height * 4], name);
    }

    /// <summary>An empty picture for a camera to draw into.</summary>
    public static Texture ForCamera(int width, int height, string name = "") =>
        new(width, height, [], name) { IsTarget = true, Repeats = false, HasSmallerCopies = false };

    /// <summary>Call after writing into <see cref="Pixels"/>.</summary>
    public void Touch() => Version++;

    /// <summary>Reads PNG, JPEG or WebP.</summary>
    public static Texture FromFile(Stream file, string name = "")
    {
        using var picture = SKBitmap.Decode(file) ?? throw new InvalidDataException($"\"{name}\" is no picture");
        return FromBitmap(picture, name);
    }

    /// <summary>Copies what was painted with the 2D library.</summary>
    public static Texture FromBitmap(SKBitmap picture, string name = "")
    {
        var texture = new Texture(picture.Width, picture.Height, null, name);
        texture.Take(picture);
        return texture;
    }

    /// <summary>Replaces the pixels by those of a painted picture of any size.</summary>
    public void Take(SKBitmap picture)
    {
        int row = picture.Width * 4;
        if (Pixels.Length != row * picture.Height) Pixels = new byte[row * picture.Height];
        (Width, Height) = (picture.Width, picture.Height);
        using var plain = new SKBitmap(new SKImageInfo(Width, Height, SKColorType.Rgba8888, SKAlphaType.Premul));
        using (var pixels = picture.PeekPixels()) pixels.ReadPixels(plain.Info, plain.GetPixels(), plain.RowBytes);
        var source = plain.GetPixelSpan();
        for (int y = 0; y < Height; y++) source.Slice((Height - 1 - y) * row, row).CopyTo(Pixels.AsSpan(y * row));
        Touch();
    }

    /// <summary>Uses this pixel array from now on and returns the old one.</summary>
    public byte[] Take(int width, int height, byte[] pixels)
    {
        byte[] old = Pixels;
        (Width, Height, Pixels) = (width, height, pixels);
        Touch();
        return old;
    }

    public override void Destroy()
    {
        if (IsGone) return;
        IsGone = true;
        Pixels = [];
        OnCard?.Dispose();
        OnCard = null;
    }
}
