using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Time;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// Paints clouds into a round picture of the whole sky, one strip per frame. A finished picture is gradually blended over the previous one, so the sky
/// costs two texture reads and still moves.
/// </summary>
sealed unsafe class CloudPass
{
    const int Strips = 64;
    const float DriftPerSecond = 0.0035f; // kilometres, roughly

    readonly GL gl;
    readonly GpuProgram program;
    readonly uint[] pictures = new uint[3], framebuffers = new uint[3]; // previous, current, being painted
    readonly int size;
    int strip;
    bool hasJumped; // the previous picture shows a different sky and must not be blended
    double began;
    Daylight? painted;
    float paintedCovers;

    public CloudPass(GL gl)
    {
        this.gl = gl;
        size = Hardware.IsSoftware ? 768 : 1536;
        program = new(gl, "full", "clouds");
        for (int i = 0; i < 3; i++)
        {
            pictures[i] = gl.GenTexture();
            gl.BindTexture(TextureTarget.Texture2D, pictures[i]);
            gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba16f, (uint)size, (uint)size, 0, PixelFormat.Rgba, PixelType.Float,
                null);
            GpuTexture.Filter(gl, TextureTarget.Texture2D, hasSmallerCopies: false, repeats: false);
            framebuffers[i] = gl.GenFramebuffer();
            gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffers[i]);
            gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0, TextureTarget.Texture2D,
                pictures[i], 0);
        }
    }

    /// <summary>How far the current picture has replaced the previous one.</summary>
    public float Blend => strip / (float)Strips;

    /// <summary>Paints the next strip, or all of them if the light has jumped. The frame block must already contain the light of the sky.</summary>
    public void Draw(Daylight light, float covers)
    {
        bool isNew = painted is null || MathF.Abs(covers - paintedCovers) > 0.1f || Differs(painted, light);
        if (covers <= 0 && isNew) // nothing to paint
        {
            (painted, paintedCovers) = (light, covers);
            foreach (uint framebuffer in framebuffers)
            {
                gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffer);
                gl.ClearColor(0, 0, 0, 0);
                gl.Clear(ClearBufferMask.ColorBufferBit);
            }
            return;
        }
        if (covers <= 0) return;
        gl.Viewport(0, 0, (uint)size, (uint)size);
        program.Use();
        program.Set("drift", (float)(Clock.Time * DriftPerSecond));
        if (isNew)
        {
            Paint();
            Turn();
            (strip, hasJumped) = (0, true);
            (painted, paintedCovers) = (light, covers);
        }
        gl.Enable(EnableCap.ScissorTest);
        if (strip == 0) began = Clock.Time;
        program.Set("drift", (float)(began * DriftPerSecond));
        int height = size / Strips;
        gl.Scissor(0, strip * height, (uint)size, (uint)height);
        Paint();
        gl.Disable(EnableCap.ScissorTest);
        if (++strip < Strips) return;
        (strip, hasJumped) = (0, false);
        Turn();
        (painted, paintedCovers) = (light, covers);
    }

    void Paint()
    {
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffers[2]);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    void Turn()
    {
        (pictures[0], pictures[1], pictures[2]) = (pictures[1], pictures[2], pictures[0]);
        (framebuffers[0], framebuffers[1], framebuffers[2]) = (framebuffers[1], framebuffers[2], framebuffers[0]);
    }

    /// <summary>Whether the light has jumped, because a scene was loaded or the time was set. A slow blend would look wrong then.</summary>
    static bool Differs(Daylight a, Daylight b) =>
        !ReferenceEquals(a, b) && ((a.Direction - b.Direction).Length() > 0.08f || (a.Sun - b.Sun).Length() > 0.4f);

    public void Bind()
    {
        gl.ActiveTexture(TextureUnit.Texture0 + Units.OldClouds);
        gl.BindTexture(TextureTarget.Texture2D, pictures[hasJumped ? 1 : 0]);
        gl.ActiveTexture(TextureUnit.Texture0 + Units.Clouds);
        gl.BindTexture(TextureTarget.Texture2D, pictures[1]);
    }
}
