/*
 * Reads the baked layers into one block of memory and uploads them as an array texture with
 * mipmaps, whose id the caller receives.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing.Gpu;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// The baked texture array with one layer for each <see cref="Grain"/>. The file holds the layers one after the other, each 512 pixels square with four
/// bytes per pixel.
/// </summary>
public static unsafe class GrainTexture
{
    public const int Size = 512;
    public const string Folder = "surfaces", FileName = "grain.textures";

    internal static uint Load(GL gl)
    {
        const int layer = Size * Size * 4;
        int count = Enum.GetValues<Grain>().Length;
        byte[] pixels = new byte[layer * count];
        string path = Path.Combine(Storage.BakedFolder, Folder, FileName);
        if (File.Exists(path))
        {
            using var file = File.OpenRead(path);
            // A file that is too short raises no error: the bytes it lacks stay zero, for example
            // the last layer when a Grain value was added without baking again.
            file.ReadAtLeast(pixels, pixels.Length, throwOnEndOfStream: false);
        }
        else
        {
            Log.Warn($"{path} is missing: surfaces stay without grain until the content is made");
            // Each channel gets the middle of its range, so loading goes on with uniform layers.
            pixels.AsSpan().Fill(128);
        }

        uint texture = gl.GenTexture();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2DArray, texture);
        fixed (byte* first = pixels)
            gl.TexImage3D(TextureTarget.Texture2DArray, 0, InternalFormat.Rgba8, Size, Size, (uint)count, 0, PixelFormat.Rgba,
                PixelType.UnsignedByte, first);
        // The smaller levels are computed from level 0, so this must follow the upload. Like the
        // parameters below, it acts on the texture bound above.
        gl.GenerateMipmap(TextureTarget.Texture2DArray);
        GpuTexture.Filter(gl, TextureTarget.Texture2DArray, hasSmallerCopies: true, repeats: true);
        if (Hardware.FiltersAtAngles) gl.TexParameter(TextureTarget.Texture2DArray, GpuTexture.Anisotropy, 8f);
        return texture;
    }
}
