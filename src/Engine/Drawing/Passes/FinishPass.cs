using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>The post-processing, from the light of a scene to the colours of a picture: ambient occlusion, bloom, rain, tone mapping, smooth edges.</summary>
sealed class FinishPass(GL gl)
{
    const float EyeSpeed = 1.6f; // per second; how fast the exposure adapts to another brightness
    const int EdgeStrides = 8; // steps in which the shader looks for each end of a jagged edge
    const float Spread = 0.62f; // fraction of the next smaller copy that each blurred copy takes on

    readonly GpuProgram distances = new(gl, "full", "occlusion"),
        corners = new(gl, "full", "occlusion", "#define OCCLUSION\n");
    readonly GpuProgram shrink = new(gl, "full", "shrink"),
        grow = new(gl, "full", "grow");
    readonly GpuProgram plain = new(gl, "full", "smooth"),
        smooth = new(gl, "full", "smooth", "#define SMOOTH\n");
    readonly GpuProgram seeThrough = new(gl, "full", "smooth", "#define KEEPS_ALPHA\n");
    readonly GpuProgram eye = new(gl, "full", "eye");
    readonly BeamPass beams = new(gl);
    readonly Dictionary<(bool Rain, bool Fringes, bool Blur), GpuProgram> finishes = AllFinishes(gl);

    /// <summary>Compiles all variants at the start, because the first crash or burst of nitro would otherwise cause a hitch.</summary>
    static Dictionary<(bool, bool, bool), GpuProgram> AllFinishes(GL gl)
    {
        var all = new Dictionary<(bool, bool, bool), GpuProgram>();
        foreach (bool rain in (ReadOnlySpan<bool>)[false, true])
            foreach (bool fringes in (ReadOnlySpan<bool>)[false, true])
                foreach (bool blur in (ReadOnlySpan<bool>)[false, true])
                    all[(rain, fringes, blur)] = new(gl, "full", "finish",
                        $"{(rain ? "#define RAIN\n" : "")}{(fringes ? "#define FRINGES\n" : "")}{(blur ? "#define BLUR\n" : "")}");
        return all;
    }

    /// <summary>Draws the finished picture into a framebuffer of any size.</summary>
    public void Draw(PictureBuffers buffers, View view, in Matrix4x4 oldViewProjection, Daylight light, float rain, bool keepsAlpha,
        uint target, int width, int height)
    {
        gl.Disable(EnableCap.DepthTest);
        gl.Disable(EnableCap.Blend);
        FindCorners(buffers, view);
        beams.Draw(buffers, view, light, rain);
        Blur(buffers);
        AdaptEye(buffers, view, light);
        Finish(buffers, view, oldViewProjection, light, rain, keepsAlpha);

        var last = keepsAlpha ? seeThrough : DrawingSettings.EdgeSmoothing ? smooth : plain;
        uint finished = buffers.Finished;
        if (last == smooth && buffers.Width < width)
        {
            // edges are smoothed before the picture is scaled up, which would turn every pixel into a step; the light buffer is free by now
            Fit(smooth, finished, buffers.LightBuffer, buffers.Width, buffers.Height);
            (last, finished) = (plain, buffers.Light);
        }
        Fit(last, finished, target, width, height);
    }

    void Fit(GpuProgram program, uint finished, uint target, int width, int height)
    {
        Begin(program, target, width, height);
        Read(program, "source", 0, finished);
        program.Set("strides", EdgeStrides);
        Fill();
    }

    void FindCorners(PictureBuffers buffers, View view)
    {
        var program = DrawingSettings.AmbientOcclusion ? corners : distances;
        Begin(program, buffers.OpenBuffer, buffers.HalfWidth, buffers.HalfHeight);
        Read(program, "depth", 0, buffers.Depth);
        program.Set("lens", new Vector4(view.Near, 0, 1 / view.Zoom.X, 1 / view.Zoom.Y));
        program.Set("isFlat", view.IsFlat ? 1f : 0f);
        Fill();
    }

    /// <summary>Halves the picture again and again, then blends the small copies back into the larger ones.</summary>
    void Blur(PictureBuffers buffers)
    {
        for (int level = 0; level < PictureBuffers.HazeLevels; level++)
        {
            Begin(shrink, buffers.HazeBuffers[level], PictureBuffers.Size(buffers.HalfWidth, level),
                PictureBuffers.Size(buffers.HalfHeight, level));
            Read(shrink, "source", 0, level == 0 ? buffers.Light : buffers.Haze);
            if (level > 0) ReadOnly(level - 1);
            shrink.Set("tame", level == 0 ? 0.12f : 0);
            Fill();
        }
        gl.Enable(EnableCap.Blend);
        gl.BlendFunc(BlendingFactor.SrcAlpha, BlendingFactor.OneMinusSrcAlpha);
        for (int level = PictureBuffers.HazeLevels - 2; level >= 0; level--)
        {
            Begin(grow, buffers.HazeBuffers[level], PictureBuffers.Size(buffers.HalfWidth, level),
                PictureBuffers.Size(buffers.HalfHeight, level));
            Read(grow, "source", 0, buffers.Haze);
            ReadOnly(level + 1);
            grow.Set("share", Spread);
            Fill();
        }
        gl.Disable(EnableCap.Blend);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureBaseLevel, 0);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMaxLevel, PictureBuffers.HazeLevels - 1);
    }

    /// <summary>0 within reach of a lamp, up to 1 in the open country, where the exposure is higher at night.</summary>
    static float AwayFromLamps(Vector3 place)
    {
        const float Near = 1, Far = 1.5f; // times a lamp's range
        float nearest = Far;
        foreach (var lamp in Lamp.Shining)
            if (lamp.Strength > 0) nearest = MathF.Min(nearest, Vector3.Distance(lamp.Transform.Position, place) / lamp.Range);
        return Maths.InverseLerp(Near, Far, nearest);
    }

    void AdaptEye(PictureBuffers buffers, View view, Daylight light)
    {
        float sun = Brightness(light.Sun) * light.Direction.Y, sky = Brightness(light.Zenith + light.Horizon) / 2;
        float dark = Maths.InverseLerp(0.5f, 1, light.Night);
        Begin(eye, buffers.EyeBuffer, 1, 1);
        Read(eye, "haze", 0, buffers.Haze);
        eye.Set("level", (float)(PictureBuffers.HazeLevels - 1));
        eye.Set("usual", (sun * 0.15f + sky * 0.6f) * (1 + dark * AwayFromLamps(view.Eye)));
        eye.Set("share", buffers.HasOldPicture ? 1 - MathF.Exp(-Clock.UnscaledFrameTime * EyeSpeed) : 1);
        gl.Enable(EnableCap.Blend);
        gl.BlendFunc(BlendingFactor.SrcAlpha, BlendingFactor.OneMinusSrcAlpha);
        Fill();
        gl.Disable(EnableCap.Blend);

        static float Brightness(Vector3 color) => Vector3.Dot(color, new(0.2126f, 0.7152f, 0.0722f));
    }

    /// <summary>Limits reading to one level, because another one is being written.</summary>
    void ReadOnly(int level)
    {
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureBaseLevel, level);
        gl.TexParameter(TextureTarget.Texture2D, TextureParameterName.TextureMaxLevel, level);
    }

    void Finish(PictureBuffers buffers, View view, in Matrix4x4 oldViewProjection, Daylight light, float rain, bool keepsAlpha)
    {
        // the blur covers a sixtieth of a second, however long the frame took
        float pace = MathF.Min(1, 1 / (60 * MathF.Max(Clock.UnscaledFrameTime, 0.001f)));
        float blur = buffers.HasOldPicture && DrawingSettings.MotionBlur ? PictureEffects.MotionBlur * DrawingSettings.MotionBlurIntensity * pace : 0;
        var program = finishes[(rain > 0, PictureEffects.ColorFringes > 0, blur > 0)];
        Begin(program, buffers.FinishedBuffer, buffers.Width, buffers.Height);
        Read(program, "scene", 0, buffers.Light);
        Read(program, "haze", 1, buffers.Haze);
        Read(program, "open", 2, buffers.Open);
        Read(program, "depth", 3, buffers.Depth);
        Read(program, "eye", 4, buffers.Eye);
        SetFilm(program, light);
        program.Set("bloom", Math.Clamp(light.Bloom * PictureEffects.Bloom, 0, 1));
        program.Set("vignette", PictureEffects.Vignette);
        program.Set("fringes", PictureEffects.ColorFringes);
        program.Set("rain", rain);
        program.Set("time", (float)(Clock.Time % 1000));
        program.Set("aspect", buffers.Width / (float)buffers.Height);
        program.Set("keepsAlpha", keepsAlpha ? 1f : 0f);
        program.Set("veil", PictureEffects.Veil);
        if (blur > 0) SetBlur(program, view, oldViewProjection, blur);
        Fill();
    }

    static void SetBlur(GpuProgram program, View view, in Matrix4x4 oldViewProjection, float blur)
    {
        program.Set("blur", blur);
        program.Set("smears", 4f + 3 * DrawingSettings.MotionBlurQuality);
        program.Set("viewToWorld", view.Rays);
        program.Set("toOld", Matrix4x4.CreateTranslation(view.Eye) * oldViewProjection);
        ContactShadow? sharp = null; // the car that the camera follows
        float nearest = float.MaxValue;
        foreach (var car in ContactShadow.All)
            if (Vector3.DistanceSquared(car.Transform.Position, view.Followed) is var far && far < nearest) (sharp, nearest) = (car, far);
        if (sharp == null) return;
        var ahead = sharp.Transform.Forward;
        program.Set("carPlace", new Vector4(sharp.Transform.Position - view.Eye, MathF.Atan2(ahead.X, ahead.Z)));
        program.Set("carSize", new Vector2(sharp.HalfWidth, sharp.HalfLength));
    }

    /// <summary>Sets how light becomes colour, for every shader that includes "film.glsl".</summary>
    public static void SetFilm(GpuProgram program, Daylight light)
    {
        program.Set("exposure", light.Exposure * MathF.Pow(2, PictureEffects.Exposure));
        program.Set("contrast", PictureEffects.Contrast / 100);
        program.Set("saturation", 1 + PictureEffects.Saturation / 100);
    }

    void Begin(GpuProgram program, uint buffer, int width, int height)
    {
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffer);
        gl.Viewport(0, 0, (uint)width, (uint)height);
        program.Use();
    }

    void Read(GpuProgram program, string name, int unit, uint texture)
    {
        gl.ActiveTexture(TextureUnit.Texture0 + unit);
        gl.BindTexture(TextureTarget.Texture2D, texture);
        program.Set(name, unit);
    }

    void Fill() => gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
}
