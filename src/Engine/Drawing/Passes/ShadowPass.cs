using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Numbers;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// The sun's shadow maps: a fine one close by, coarser ones further out. Each contains only what can cast a shadow into its part of the view.
/// </summary>
sealed unsafe class ShadowPass
{
    public const int Most = 4;
    const float CasterReach = 260; // metres towards the sun
    const float SmallestTexels = 1.2f;
    const float DistantCoarseness = 1.8f; // from the second map on
    const int Rest = 4;                   // frames for which the farthest map is kept
    const float Margin = 1.04f;           // makes that map wider, because the camera moves and turns meanwhile
    const float FastTurn = 0.03f, FastMove = 2; // camera movement in radians and metres after which it is redrawn at once

    // fractions of the shadow distance at which each map ends
    static readonly float[][] shares = [[1], [0.14f, 1], [0.058f, 0.22f, 1], [0.045f, 0.13f, 0.36f, 1]];

    readonly GL gl;
    readonly ScenePass scene;
    readonly uint framebuffer, map, plain; // plain is a sampler that reads depths instead of comparing them
    readonly View view = new() { Kind = ViewKind.Shadow };
    int size, count, age;
    Vector3 keptEye, keptForward, keptSun;
    bool isKept;

    public ShadowPass(GL gl, ScenePass scene)
    {
        (this.gl, this.scene) = (gl, scene);
        framebuffer = gl.GenFramebuffer();
        map = gl.GenTexture();
        plain = gl.GenSampler();
        gl.SamplerParameter(plain, SamplerParameterI.CompareMode, (int)GLEnum.None);
        gl.SamplerParameter(plain, SamplerParameterI.MinFilter, (int)GLEnum.Nearest);
        gl.SamplerParameter(plain, SamplerParameterI.MagFilter, (int)GLEnum.Nearest);
        gl.SamplerParameter(plain, SamplerParameterI.WrapS, (int)GLEnum.ClampToEdge);
        gl.SamplerParameter(plain, SamplerParameterI.WrapT, (int)GLEnum.ClampToEdge);
    }

    void Fit()
    {
        int wantedSize = Math.Clamp(DrawingSettings.ShadowMapSize, 256, 8192), wanted = Math.Clamp(DrawingSettings.ShadowCascades, 1, Most);
        if (wantedSize == size && wanted == count) return;
        (size, count, isKept) = (wantedSize, wanted, false);
        gl.ActiveTexture(TextureUnit.Texture0);
        gl.BindTexture(TextureTarget.Texture2DArray, map);
        gl.TexImage3D(TextureTarget.Texture2DArray, 0, InternalFormat.DepthComponent32f, (uint)size, (uint)size, (uint)count, 0,
            PixelFormat.DepthComponent, PixelType.Float, null);
        GpuTexture.Filter(gl, TextureTarget.Texture2DArray, hasSmallerCopies: false, repeats: false);
        gl.TexParameter(TextureTarget.Texture2DArray, TextureParameterName.TextureCompareMode, (int)GLEnum.CompareRefToTexture);
        gl.TexParameter(TextureTarget.Texture2DArray, TextureParameterName.TextureCompareFunc, (int)GLEnum.Gequal);
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffer);
        gl.DrawBuffer(DrawBufferMode.None);
        gl.ReadBuffer(ReadBufferMode.None);
    }

    /// <summary>Call this before another place or camera is drawn, so that all maps are redrawn.</summary>
    public void Forget() => isKept = false;

    /// <summary>Whether to keep the farthest map. Distant shadows move little on the screen, so they may stay for some frames.</summary>
    bool Keeps(View camera, Vector3 toSun)
    {
        bool keeps = isKept && ++age < Rest && Vector3.Distance(camera.Eye, keptEye) < FastMove
            && Vector3.Distance(camera.Forward, keptForward) < FastTurn && Vector3.Distance(toSun, keptSun) < 0.001f;
        if (!keeps) (isKept, age, keptEye, keptForward, keptSun) = (count > 1, 0, camera.Eye, camera.Forward, toSun);
        return keeps;
    }

    /// <summary>Draws all maps for a camera and tells the shaders how to read them.</summary>
    public void Draw(View camera, Vector3 toSun, Painter painter, ref FrameBlock frame)
    {
        Fit();
        float distance = DrawingSettings.Shadows ? DrawingSettings.ShadowDistance : 0, from = 0;
        frame.CascadeEnds = new(distance);
        if (distance <= 0) return;
        bool keepsLast = Keeps(camera, toSun);

        gl.Viewport(0, 0, (uint)size, (uint)size);
        gl.Enable(EnableCap.PolygonOffsetFill);
        gl.PolygonOffset(-1.5f, -2);
        for (int i = 0; i < Most; i++)
        {
            int cascade = Math.Min(i, count - 1);
            if (i >= count)
            {
                (frame.Cascades[i], frame.CascadeTexels[i]) = (frame.Cascades[cascade], frame.CascadeTexels[cascade]);
                continue;
            }
            float to = distance * shares[count - 1][i];
            if (keepsLast && i == count - 1) continue; // its matrix is still in the block
            // a sphere around this part of the view keeps its size when the camera turns
            float radius = (to - from) * 0.62f + to * 0.22f;
            if (i == count - 1 && i > 0) radius *= Margin;
            float texel = 2 * radius / size;
            Aim(camera.Eye + camera.Forward * ((from + to) / 2), toSun, radius, texel);
            view.Receiver = camera;
            view.DetailEye = camera.Eye;
            (view.ReachFactor, view.NearReachFactor) = (camera.ReachFactor, camera.NearReachFactor);
            view.Coarseness = i == 0 ? 1 : DistantCoarseness;
            view.SeesLayers = camera.SeesLayers;
            view.SmallestCaster = texel * SmallestTexels;
            from = to * 0.9f;

            gl.BindFramebuffer(FramebufferTarget.Framebuffer, framebuffer);
            gl.FramebufferTextureLayer(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, map, 0, i);
            gl.Clear(ClearBufferMask.DepthBufferBit);
            painter.Collect(view);
            scene.Prepare(view);
            painter.Send(view, ref frame);
            scene.DrawShadows(view, texel);
            view.Empty();

            frame.Cascades[i] = view.ViewProjection * new Matrix4x4(0.5f, 0, 0, 0, 0, 0.5f, 0, 0, 0, 0, 1, 0, 0.5f, 0.5f, 0, 1);
            frame.CascadeTexels[i] = texel;
            frame.CascadeEnds[i] = to;
        }
        gl.Disable(EnableCap.PolygonOffsetFill);
    }

    /// <summary>Looks from the sun, moved in whole texels, so that the edges of shadows do not crawl.</summary>
    void Aim(Vector3 center, Vector3 toSun, float radius, float texel)
    {
        var right = Maths.SafeNormalize(Vector3.Cross(Vector3.UnitY, -toSun), Vector3.UnitX);
        var up = Vector3.Cross(-toSun, right);
        float x = Vector3.Dot(center, right), y = Vector3.Dot(center, up);
        center += right * (MathF.Floor(x / texel) * texel - x) + up * (MathF.Floor(y / texel) * texel - y);
        view.Place(center, right, up, -toSun);
        view.OpenFlat(radius, radius, -CasterReach, CasterReach);
    }

    public void Bind()
    {
        gl.ActiveTexture(TextureUnit.Texture0 + Units.Shadows);
        gl.BindTexture(TextureTarget.Texture2DArray, map);
        gl.ActiveTexture(TextureUnit.Texture0 + Units.ShadowDepth);
        gl.BindTexture(TextureTarget.Texture2DArray, map);
        gl.BindSampler(Units.ShadowDepth, plain);
    }
}
