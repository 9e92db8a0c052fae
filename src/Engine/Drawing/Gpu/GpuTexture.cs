using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>A texture's copy on the graphics card, with a framebuffer if a camera draws into it.</summary>
sealed unsafe class GpuTexture(GL gl) : IDisposable
{
    public const TextureParameterName Anisotropy = (TextureParameterName)0x84FE;

    public readonly uint Id = gl.GenTexture();
    uint framebuffer;
    int version, rowsSent;

    /// <summary>Binds a texture to a unit, and uploads it first if it has changed.</summary>
    public static void Bind(GL gl, int unit, Texture texture)
    {
        var copy = texture.OnCard ??= new(gl);
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        gl.BindTexture(TextureTarget.Texture2D, copy.Id);
        if (copy.version != texture.Version) copy.Send(gl, texture);
    }

    /// <summary>Uploads the next rows of a texture that is not shown yet. Returns true after the last ones.</summary>
    public static bool SendSome(GL gl, Texture texture, int bytes)
    {
        var copy = texture.OnCard ??= new(gl);
        if (copy.version == texture.Version) return true;
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, copy.Id);
        if (copy.rowsSent == 0) copy.MakeRoom(gl, texture, null);
        int rows = Math.Min(Math.Max(bytes / (texture.Width * 4), 1), texture.Height - copy.rowsSent);
        fixed (byte* pixels = texture.Pixels)
            gl.TexSubImage2D(TextureTarget.Texture2D, 0, 0, copy.rowsSent, (uint)texture.Width, (uint)rows, PixelFormat.Rgba, PixelType.UnsignedByte,
                pixels + copy.rowsSent * texture.Width * 4);
        copy.rowsSent += rows;
        if (copy.rowsSent < texture.Height) return false;
        copy.Finish(gl, texture);
        return true;
    }

    void Send(GL gl, Texture texture)
    {
        fixed (byte* pixels = texture.Pixels) MakeRoom(gl, texture, texture.IsTarget ? null : pixels);
        Finish(gl, texture);
    }

    void MakeRoom(GL gl, Texture texture, byte* pixels) => gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, (uint)texture.Width,
        (uint)texture.Height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, pixels);

    void Finish(GL gl, Texture texture)
    {
        (version, rowsSent) = (texture.Version, 0);
        if (texture.IsOnlyDrawn) texture.Pixels = [];
        Filter(gl, TextureTarget.Texture2D, texture.HasSmallerCopies, texture.Repeats);
        if (!texture.HasSmallerCopies) return;
        gl.GenerateMipmap(TextureTarget.Texture2D);
        if (Hardware.FiltersAtAngles) gl.TexParameter(TextureTarget.Texture2D, Anisotropy, 8f);
    }

    public static void Filter(GL gl, TextureTarget target, bool hasSmallerCopies, bool repeats)
    {
        int wrap = (int)(repeats ? GLEnum.Repeat : GLEnum.ClampToEdge);
        gl.TexParameter(target, TextureParameterName.TextureMinFilter, (int)(hasSmallerCopies ? GLEnum.LinearMipmapLinear : GLEnum.Linear));
        gl.TexParameter(target, TextureParameterName.TextureMagFilter, (int)GLEnum.Linear);
        gl.TexParameter(target, TextureParameterName.TextureWrapS, wrap);
        gl.TexParameter(target, TextureParameterName.TextureWrapT, wrap);
        gl.TexParameter(target, TextureParameterName.TextureWrapR, wrap);
    }

    /// <summary>The framebuffer through which a camera draws into the texture.</summary>
    public static uint FramebufferOf(GL gl, Texture texture)
    {
        Bind(gl, 0, texture);
        var copy = texture.OnCard!;
        if (copy.framebuffer == 0)
        {
            copy.framebuffer = gl.GenFramebuffer();
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, copy.framebuffer);
            gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D,
                copy.Id, 0);
        }
        return copy.framebuffer;
    }

    ~GpuTexture() => Dispose();

    /// <summary>Frees the copy with the next frame. The garbage collector would do so much later, because it sees only a small object.</summary>
    public void Dispose()
    {
        GC.SuppressFinalize(this);
        GpuTrash.Add(GpuTrash.Kind.Framebuffer, framebuffer);
        GpuTrash.Add(GpuTrash.Kind.Texture, Id);
    }
}
