using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Interface;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>Makes two small blurred pictures of the world for the frosted glass of the interface, from the copies that were blurred for the bloom.</summary>
sealed unsafe class FrostPass(GL gl)
{
    const int Width = 240, Height = 136;
    const float SoftLevel = 2, SofterLevel = 3; // levels of the blurred copies, each half the size of the one before

    readonly GpuProgram program = new(gl, "full", "frost");
    readonly uint soft = NewTexture(gl), softer = NewTexture(gl), buffer = gl.GenFramebuffer();

    public BlurredPicture Draw(PictureBuffers buffers, Daylight light)
    {
        gl.Disable(EnableCap.DepthTest);
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffer);
        gl.Viewport(0, 0, Width, Height);
        program.Use();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, buffers.Haze);
        program.Set("haze", 0);
        FinishPass.SetFilm(program, light);
        Fill(soft, SoftLevel);
        Fill(softer, SofterLevel);
        return new(soft, softer, Width, Height);
    }

    void Fill(uint texture, float level)
    {
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D, texture, 0);
        program.Set("level", level);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    static uint NewTexture(GL gl)
    {
        uint texture = gl.GenTexture();
        gl.BindTexture(TextureTarget.Texture2D, texture);
        gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba8, Width, Height, 0, PixelFormat.Rgba, PixelType.UnsignedByte, null);
        GpuTexture.Filter(gl, TextureTarget.Texture2D, hasSmallerCopies: false, repeats: false);
        return texture;
    }
}
