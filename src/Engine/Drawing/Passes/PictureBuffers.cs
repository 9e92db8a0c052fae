/*
 * Allocates the textures and framebuffers that the passes of a frame draw into and read from, all
 * in the constructor and for one fixed width, height and sample count. Another size therefore
 * needs a new object, and Delete on the old one. The scene goes into SceneBuffer; Resolve then
 * brings it into LightBuffer, whose textures Light and Depth shaders can read. Without
 * multisampling both names stand for the same framebuffer, and Resolve has nothing to do.
 */
using Kestrava.Engine.Drawing.Gpu;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>The render targets for one size of picture: light and depth, ambient occlusion, blurred copies, and the finished colours.</summary>
sealed unsafe class PictureBuffers
{
    /// <summary>
    /// Level 0 is already half size: for a picture of 1920 by 1080 the levels run from 960 by 540
    /// down to 30 by 16.
    /// </summary>
    public const int HazeLevels = 6;

    readonly GL gl;

    public readonly int Width, Height, Samples;
    public readonly uint Light, Depth, LightBuffer;
    public readonly uint Open, OpenBuffer;   // ambient occlusion and distance, half size
    public readonly uint Haze;               // blurred copies of the picture, from half size down
    public readonly uint[] HazeBuffers = new uint[HazeLevels];
    public readonly uint Finished, FinishedBuffer;
    public readonly uint Eye, EyeBuffer;     // one pixel: the current exposure

    /// <summary>The scene is drawn into this one: <see cref="LightBuffer"/>, or a buffer with several samples per pixel.</summary>
    public readonly uint SceneBuffer;
    /// <summary>
    /// Renderbuffers behind SceneBuffer; both stay 0 unless there is more than one sample per
    /// pixel.
    /// </summary>
    readonly uint manyLight, manyDepth;

    /// <summary>
    /// False in a new object, whose textures have no defined contents yet; nothing in this class
    /// changes it.
    /// </summary>
    public bool HasOldPicture;

    public PictureBuffers(GL gl, int width, int height, int samples)
    {
        (this.gl, Width, Height, Samples) = (gl, width, height, samples);
        // The binds below replace whatever texture is bound to the active unit, so unit 0 is
        // chosen to leave the other units alone.
        gl.ActiveTexture(TextureUnit.Texture0);
        Light = NewTexture(width, height, InternalFormat.Rgba16f);
        Depth = NewTexture(width, height, InternalFormat.DepthComponent32f);
        LightBuffer = NewBuffer(Light);
        // NewBuffer leaves its framebuffer bound, so this attaches the depth to LightBuffer.
        // Another bind in between would send it elsewhere.
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, TextureTarget.Texture2D, Depth, 0);
        SceneBuffer = LightBuffer;
        if (samples > 1)
        {
            (manyLight, manyDepth) = (gl.GenRenderbuffer(), gl.GenRenderbuffer());
            SceneBuffer = gl.GenFramebuffer();
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, SceneBuffer);
            // Size and formats equal those of Light and Depth, because OpenGL refuses to resolve
            // samples between buffers whose sizes or depth formats differ.
            AttachMany(manyLight, InternalFormat.Rgba16f, FramebufferAttachment.ColorAttachment0);
            AttachMany(manyDepth, InternalFormat.DepthComponent32f, FramebufferAttachment.DepthAttachment);
        }

        Open = NewTexture(HalfWidth, HalfHeight, InternalFormat.RG16f);
        OpenBuffer = NewBuffer(Open);
        Finished = NewTexture(width, height, InternalFormat.Rgba8);
        FinishedBuffer = NewBuffer(Finished);
        Eye = NewTexture(1, 1, InternalFormat.Rgba16f);
        EyeBuffer = NewBuffer(Eye);

        Haze = gl.GenTexture();
        gl.BindTexture(TextureTarget.Texture2D, Haze);
        // Each level needs its own storage before a framebuffer can draw into it.
        for (int level = 0; level < HazeLevels; level++)
            gl.TexImage2D(TextureTarget.Texture2D, level, InternalFormat.Rgba16f, (uint)Size(HalfWidth, level),
                (uint)Size(HalfHeight, level), 0,
                PixelFormat.Rgba, PixelType.Float, null);
        GpuTexture.Filter(gl, TextureTarget.Texture2D, hasSmallerCopies: true, repeats: false);
        // The chain stops before 1 by 1. Without this limit OpenGL would expect the remaining
        // levels too and treat the texture as incomplete.
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMaxLevel, HazeLevels - 1);
        for (int level = 0; level < HazeLevels; level++)
        {
            // One framebuffer per level lets a pass draw into one level while it samples another.
            HazeBuffers[level] = gl.GenFramebuffer();
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, HazeBuffers[level]);
            gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D, Haze,
                level);
        }
    }

    public int HalfWidth => Math.Max(1, Width / 2);
    public int HalfHeight => Math.Max(1, Height / 2);
    /// <summary>
    /// Halves by shifting, rounding down, but never reaches 0, which would be no valid size:
    /// Size(5, 1) is 2 and Size(5, 3) is 1.
    /// </summary>
    public static int Size(int whole, int level) => Math.Max(1, whole >> level);

    uint NewTexture(int width, int height, InternalFormat format)
    {
        uint texture = gl.GenTexture();
        bool isDepth = format == InternalFormat.DepthComponent32f;
        gl.BindTexture(TextureTarget.Texture2D, texture);
        // No pixels are uploaded, so the format and type only have to be a legal pair for the
        // internal format; depth needs its own.
        gl.TexImage2D(TextureTarget.Texture2D, 0, format, (uint)width, (uint)height, 0,
            isDepth ? PixelFormat.DepthComponent : PixelFormat.Rgba, PixelType.Float, null);
        GpuTexture.Filter(gl, TextureTarget.Texture2D, hasSmallerCopies: false, repeats: false);
        if (!isDepth) return texture;
        // Replaces the filter set just above: a blend of two depths at an edge would be a distance
        // at which nothing stands.
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMinFilter, (int)GLEnum.Nearest);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMagFilter, (int)GLEnum.Nearest);
        return texture;
    }

    uint NewBuffer(uint texture)
    {
        uint buffer = gl.GenFramebuffer();
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffer);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D, texture, 0);
        return buffer;
    }

    void AttachMany(uint buffer, InternalFormat format, FramebufferAttachment place)
    {
        // Attaches to the framebuffer that is bound at the time, so SceneBuffer has to be bound
        // before the call.
        gl.BindRenderbuffer(RenderbufferTarget.Renderbuffer, buffer);
        gl.RenderbufferStorageMultisample(RenderbufferTarget.Renderbuffer, (uint)Samples, format, (uint)Width, (uint)Height);
        gl.FramebufferRenderbuffer(FramebufferTarget.Framebuffer, place, RenderbufferTarget.Renderbuffer, buffer);
    }

    /// <summary>Combines the samples of each pixel into one value.</summary>
    public void Resolve()
    {
        if (SceneBuffer == LightBuffer) return;
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, SceneBuffer);
        gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, LightBuffer);
        // Depth can only be copied with the nearest filter. Afterwards SceneBuffer is still bound
        // for reading and LightBuffer for drawing.
        gl.BlitFramebuffer(0, 0, Width, Height, 0, 0, Width, Height, ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit,
            BlitFramebufferFilter.Nearest);
    }

    public void Delete()
    {
        gl.DeleteTextures([Light, Depth, Open, Haze, Finished, Eye]);
        gl.DeleteFramebuffers([LightBuffer, OpenBuffer, FinishedBuffer, EyeBuffer, .. HazeBuffers]);
        // Here SceneBuffer was only a second name for the framebuffer deleted above, and no
        // renderbuffers were made.
        if (SceneBuffer == LightBuffer) return;
        gl.DeleteFramebuffer(SceneBuffer);
        gl.DeleteRenderbuffers([manyLight, manyDepth]);
    }
}
