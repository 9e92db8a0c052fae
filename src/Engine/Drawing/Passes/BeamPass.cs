using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>Adds the beams that headlights draw into the night air. Each costs only the part of the picture that it may touch.</summary>
sealed class BeamPass(GL gl)
{
    const int Most = 12;
    const float Sight = 120, Reach = 24; // metres
    const float Haze = 0.006f, RainHaze = 0.012f; // share of the light that the air shows
    const float DuskBegins = 0.3f;

    readonly GpuProgram program = new(gl, "full", "beam"), add = new(gl, "full", "beam", "#define ADD\n");
    readonly List<(float Far, Lamp Lamp)> beams = [];

    /// <summary>Needs the distances of <see cref="PictureBuffers.Open"/>.</summary>
    public void Draw(PictureBuffers buffers, View view, float night, float rain)
    {
        if (night <= DuskBegins || view.IsFlat) return;
        beams.Clear();
        foreach (var lamp in Lamp.Shining)
        {
            float far = Vector3.Distance(lamp.Transform.Position, view.Eye);
            if (lamp.IsHeadlight && far < Sight && view.Sees(Middle(lamp), Reach / 2)) beams.Add((far, lamp));
        }
        if (beams.Count == 0) return;
        beams.Sort(static (a, b) => a.Far.CompareTo(b.Far));

        // air has no edges, so half the size will do; the buffer is free until the haze is made
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffers.HazeBuffers[0]);
        gl.Viewport(0, 0, (uint)buffers.HalfWidth, (uint)buffers.HalfHeight);
        gl.ClearColor(0, 0, 0, 0);
        gl.Clear(ClearBufferMask.ColorBufferBit);
        gl.Enable(EnableCap.Blend);
        gl.BlendFunc(BlendingFactor.One, BlendingFactor.One);
        gl.Enable(EnableCap.ScissorTest);
        program.Use();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, buffers.Open);
        program.Set("open", 0);
        program.Set("viewToWorld", view.Rays);
        float strength = (Haze + RainHaze * rain) * Maths.InverseLerp(DuskBegins, 1, night);
        foreach (var (far, lamp) in beams.Take(Most))
        {
            var (left, low, width, height) = LampTiles.PixelsOf(view, new(Middle(lamp), Reach / 2 + 1), buffers.HalfWidth, buffers.HalfHeight);
            if (width <= 0 || height <= 0) continue;
            gl.Scissor(left, low, (uint)width, (uint)height);
            program.Set("place", new Vector4(lamp.Transform.Position - view.Eye, Reach));
            program.Set("beam", new Vector4(lamp.Transform.Forward, MathF.Cos(lamp.Angle * Maths.Radians / 2)));
            program.Set("light", new Vector4(lamp.Color * (lamp.Strength * strength * (1 - far / Sight)), 0));
            gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        }
        gl.Disable(EnableCap.ScissorTest);
        AddToPicture(buffers);
        gl.Disable(EnableCap.Blend);
    }

    void AddToPicture(PictureBuffers buffers)
    {
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffers.LightBuffer);
        gl.Viewport(0, 0, (uint)buffers.Width, (uint)buffers.Height);
        add.Use();
        gl.BindTexture(TextureTarget.Texture2D, buffers.Haze);
        add.Set("open", 0);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    static Vector3 Middle(Lamp lamp) => lamp.Transform.Position + lamp.Transform.Forward * (Reach / 2);
}
