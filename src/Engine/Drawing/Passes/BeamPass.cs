using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// Adds the light that is scattered in the air: shafts of sunlight by day, the beams of headlights at night. Each beam is drawn only over the part of the
/// picture that it may touch.
/// </summary>
sealed class BeamPass(GL gl)
{
    const int Most = 12;
    const float Sight = 120, Reach = 24; // metres
    const float Haze = 0.006f, RainHaze = 0.012f; // fraction of the light that the air scatters
    const float SunHaze = 1.3f; // times the fraction that fog takes per metre
    const float DuskBegins = 0.3f;

    readonly GpuProgram program = new(gl, "full", "beam"), add = new(gl, "full", "beam", "#define ADD\n");
    readonly List<(float Far, Lamp Lamp)> beams = [];
    GpuProgram? shafts;
    int shaftSteps;

    /// <summary>Needs the distances in <see cref="PictureBuffers.Open"/>, and the shadow maps still bound from drawing the scene.</summary>
    public void Draw(PictureBuffers buffers, View view, Daylight light, float rain)
    {
        if (view.IsFlat) return;
        bool hasShafts = DrawingSettings.SunShafts > 0 && DrawingSettings.Shadows && light.Night <= DuskBegins;
        if (light.Night > DuskBegins) FindBeams(view);
        else beams.Clear();
        if (!hasShafts && beams.Count == 0) return;

        // half the size is enough, because air has no edges; the buffer is unused until the haze is made
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffers.HazeBuffers[0]);
        gl.Viewport(0, 0, (uint)buffers.HalfWidth, (uint)buffers.HalfHeight);
        if (hasShafts) DrawShafts(buffers, view, light);
        else
        {
            gl.ClearColor(0, 0, 0, 0);
            gl.Clear(ClearBufferMask.ColorBufferBit);
        }
        gl.Enable(EnableCap.Blend);
        gl.BlendFunc(BlendingFactor.One, BlendingFactor.One);
        if (beams.Count > 0) DrawBeams(buffers, view, (Haze + RainHaze * rain) * Maths.InverseLerp(DuskBegins, 1, light.Night));
        AddToPicture(buffers);
        gl.Disable(EnableCap.Blend);
    }

    void DrawShafts(PictureBuffers buffers, View view, Daylight light)
    {
        if (shaftSteps != DrawingSettings.SunShafts)
        {
            shaftSteps = DrawingSettings.SunShafts;
            shafts?.Delete();
            shafts = new(gl, "full", "shafts", $"#define SHADOW_SIDE 1\n#define SHAFT_STEPS {shaftSteps}\n");
            Units.Connect(shafts);
        }
        shafts!.Use();
        gl.ActiveTexture(TextureUnit.Texture0 + Units.FirstOfMaterial); // the units before it are used by textures that all programs share
        gl.BindTexture(TextureTarget.Texture2D, buffers.Open);
        shafts.Set("open", Units.FirstOfMaterial);
        shafts.Set("viewToWorld", view.Rays);
        shafts.Set("light", light.Sun * (light.Fog * SunHaze * (1 - light.Night / DuskBegins)));
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    void FindBeams(View view)
    {
        beams.Clear();
        foreach (var lamp in Lamp.Shining)
        {
            float far = Vector3.Distance(lamp.Transform.Position, view.Eye);
            if (lamp.IsHeadlight && far < Sight && view.Sees(Middle(lamp), Reach / 2)) beams.Add((far, lamp));
        }
        beams.Sort(static (a, b) => a.Far.CompareTo(b.Far));
    }

    void DrawBeams(PictureBuffers buffers, View view, float strength)
    {
        gl.Enable(EnableCap.ScissorTest);
        program.Use();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, buffers.Open);
        program.Set("open", 0);
        program.Set("viewToWorld", view.Rays);
        for (int i = 0; i < beams.Count && i < Most; i++)
        {
            var (far, lamp) = beams[i];
            var (left, low, width, height) = LampTiles.PixelsOf(view, new(Middle(lamp), Reach / 2 + 1), buffers.HalfWidth, buffers.HalfHeight);
            if (width <= 0 || height <= 0) continue;
            gl.Scissor(left, low, (uint)width, (uint)height);
            program.Set("place", new Vector4(lamp.Transform.Position - view.Eye, Reach));
            program.Set("side", lamp.Transform.Right * (lamp.Apart / 2));
            program.Set("beam", new Vector4(lamp.Transform.Forward, MathF.Cos(lamp.Angle * Maths.Radians / 2)));
            program.Set("light", new Vector4(lamp.Color * (lamp.Strength * strength * (1 - far / Sight)), 0));
            gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        }
        gl.Disable(EnableCap.ScissorTest);
    }

    void AddToPicture(PictureBuffers buffers)
    {
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffers.LightBuffer);
        gl.Viewport(0, 0, (uint)buffers.Width, (uint)buffers.Height);
        add.Use();
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2D, buffers.Haze);
        add.Set("open", 0);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
    }

    static Vector3 Middle(Lamp lamp) => lamp.Transform.Position + lamp.Transform.Forward * (Reach / 2);
}
