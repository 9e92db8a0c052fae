using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>
/// The surroundings that paint and chrome reflect: a cube map around the car, one side of which is drawn per frame. When the camera is inside a car, the
/// mirrors get a sharper picture of what is behind it.
/// </summary>
sealed unsafe class SurroundingsPass
{
    const float EyeHeight = 1;    // metres above the road
    const float ClearRadius = 3.5f; // metres; leaves out the reflecting car itself
    const float Jump = 25;        // metres moved in one frame after which all sides are redrawn
    const float Reach = 0.5f;     // fraction of the usual draw distances, as reflections show no fine details

    const int BehindEvery = 3;    // frames
    const float BehindAcross = 0.58f, BehindUp = 0.20f; // tangents of half the angles that the three mirrors show together
    const int BehindSize = 1024;  // pixels across

    const int FullLevels = 9;     // levels of a side of 512 pixels, for which the shaders' blur was chosen

    /// <summary>Without a graphics card the sides are smaller.</summary>
    public static int MissingLevels => Hardware.IsSoftware ? 1 : 0;

    // the directions that OpenGL defines for the sides of a cube map
    static readonly (Vector3 Right, Vector3 Up, Vector3 Forward)[] sides =
    [
        (-Vector3.UnitZ, -Vector3.UnitY, Vector3.UnitX), (Vector3.UnitZ, -Vector3.UnitY, -Vector3.UnitX),
        (Vector3.UnitX, Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitX, -Vector3.UnitZ, -Vector3.UnitY),
        (Vector3.UnitX, -Vector3.UnitY, Vector3.UnitZ), (-Vector3.UnitX, -Vector3.UnitY, -Vector3.UnitZ),
    ];

    readonly GL gl;
    readonly ScenePass scene;
    readonly uint cube, depth, drawing, reading;
    readonly int behindWide, behindHigh;
    uint behind, behindDepth; // created when the camera is inside a car for the first time
    readonly View view = new() { Kind = ViewKind.Reflection, ClearRadius = ClearRadius };
    readonly int size, levels;
    int side, untilBehind;
    bool isOld = true;
    Vector3 lastPlace;
    float lastBrightness;

    public SurroundingsPass(GL gl, ScenePass scene)
    {
        (this.gl, this.scene) = (gl, scene);
        levels = FullLevels - MissingLevels;
        size = 1 << levels;
        (behindWide, behindHigh) = (BehindSize >> MissingLevels, (int)(BehindSize * BehindUp / BehindAcross) >> MissingLevels);
        cube = gl.GenTexture();
        gl.BindTexture(TextureTarget.TextureCubeMap, cube);
        for (int level = 0; level <= levels; level++)
            for (int i = 0; i < 6; i++)
                gl.TexImage2D(TextureTarget.TextureCubeMapPositiveX + i, level, InternalFormat.Rgba16f, (uint)(size >> level),
                    (uint)(size >> level), 0,
                    PixelFormat.Rgba, PixelType.Float, null);
        GpuTexture.Filter(gl, TextureTarget.TextureCubeMap, hasSmallerCopies: true, repeats: false);
        depth = NewDepth(size, size);
        drawing = gl.GenFramebuffer();
        reading = gl.GenFramebuffer();
    }

    uint NewDepth(int width, int height)
    {
        uint buffer = gl.GenRenderbuffer();
        gl.BindRenderbuffer(RenderbufferTarget.Renderbuffer, buffer);
        gl.RenderbufferStorage(RenderbufferTarget.Renderbuffer, InternalFormat.DepthComponent32f, (uint)width, (uint)height);
        return buffer;
    }

    /// <summary>Height of the road where the reflections were captured.</summary>
    public float RoadLevel { get; private set; }

    /// <summary>Redraws all sides in the next frame, for example after a jump.</summary>
    public void Refresh() => isOld = true;

    public void Draw(View camera, Painter painter, ref FrameBlock frame)
    {
        var probe = ReflectionProbe.Active;
        var eye = probe != null ? probe.Transform.Position + Vector3.UnitY * EyeHeight : camera.Eye;
        RoadLevel = eye.Y - EyeHeight;
        float brightness = frame.SunColorAndFog.Y + frame.HorizonAndWarmth.Y;
        var place = eye + PhysicsWorld.Offset; // not affected when the scene's origin moves
        isOld |= Vector3.DistanceSquared(place, lastPlace) > Jump * Jump || MathF.Abs(brightness - lastBrightness) > 0.3f;
        (lastPlace, lastBrightness) = (place, brightness);
        int count = isOld ? 6 : 1;
        isOld = false;
        for (; count > 0; count--)
        {
            DrawSide(side, eye, camera, painter, ref frame);
            Shrink(side);
            side = (side + 1) % 6;
        }
    }

    void DrawSide(int number, Vector3 eye, View camera, Painter painter, ref FrameBlock frame)
    {
        var (right, up, forward) = sides[number];
        view.Place(eye, right, up, forward);
        view.Open(1, 1, 0.3f, 3000, size);
        Draw(camera, painter, ref frame, size, size, TextureTarget.TextureCubeMapPositiveX + number, cube, depth);
    }

    /// <summary>Draws what the mirrors of this car show. Shaders look it up by direction, so it may be a few frames old.</summary>
    public void DrawBehind(Transform? car, View camera, Painter painter, ref FrameBlock frame)
    {
        if (car is null || car.Object == null)
        {
            (frame.BehindForward.W, untilBehind) = (0, 0);
            return;
        }
        if (untilBehind-- > 0) return;
        untilBehind = BehindEvery - 1;
        if (behind == 0)
        {
            behind = gl.GenTexture();
            gl.BindTexture(TextureTarget.Texture2D, behind);
            gl.TexImage2D(TextureTarget.Texture2D, 0, InternalFormat.Rgba16f, (uint)behindWide, (uint)behindHigh, 0, PixelFormat.Rgba, PixelType.Float, null);
            GpuTexture.Filter(gl, TextureTarget.Texture2D, hasSmallerCopies: false, repeats: false);
            behindDepth = NewDepth(behindWide, behindHigh);
        }
        frame.BehindForward.W = 0; // a mirror seen in a mirror shows the sky
        view.Place(camera.Eye, -car.Right, -car.Up, -car.Forward);
        view.Open(BehindAcross, BehindUp, 0.3f, 3000, behindHigh);
        Draw(camera, painter, ref frame, behindWide, behindHigh, TextureTarget.Texture2D, behind, behindDepth);
        (frame.BehindRight, frame.BehindUp) = (new(view.Right / BehindAcross, 0), new(view.Up / BehindUp, 0));
        frame.BehindForward = new(view.Forward, 1);
    }

    void Draw(View camera, Painter painter, ref FrameBlock frame, int width, int height, TextureTarget target, uint texture, uint depthBuffer)
    {
        (view.ReachFactor, view.NearReachFactor) = (camera.ReachFactor * Reach, camera.NearReachFactor * Reach);
        painter.Collect(view);
        scene.Prepare(view);
        var needs = painter.Sort(view, width, height, ref frame) | Needs.Probe;
        painter.Send(view, ref frame);

        gl.BindFramebuffer(FramebufferTarget.Framebuffer, drawing);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0,
            target, texture, 0);
        gl.FramebufferRenderbuffer(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, RenderbufferTarget.Renderbuffer,
            depthBuffer);
        gl.Viewport(0, 0, (uint)width, (uint)height);
        gl.Clear(ClearBufferMask.DepthBufferBit);
        scene.DrawSolid(view, needs);
        painter.DrawSky(view, disc: false);
        view.Empty();
    }

    /// <summary>Makes smaller copies of one side, each half the size, for reflections on rough surfaces.</summary>
    void Shrink(int number)
    {
        gl.BindFramebuffer(FramebufferTarget.ReadFramebuffer, reading);
        gl.BindFramebuffer(FramebufferTarget.DrawFramebuffer, drawing);
        gl.FramebufferRenderbuffer(FramebufferTarget.DrawFramebuffer, FramebufferAttachment.DepthAttachment,
            RenderbufferTarget.Renderbuffer, 0);
        for (int level = 1; level <= levels; level++)
        {
            Attach(FramebufferTarget.ReadFramebuffer, level - 1);
            Attach(FramebufferTarget.DrawFramebuffer, level);
            gl.BlitFramebuffer(0, 0, size >> level - 1, size >> level - 1, 0, 0, size >> level, size >> level,
                ClearBufferMask.ColorBufferBit, BlitFramebufferFilter.Linear);
        }

        void Attach(FramebufferTarget target, int level) => gl.FramebufferTexture2D(
            target, FramebufferAttachment.ColorAttachment0, TextureTarget.TextureCubeMapPositiveX + number, cube, level);
    }

    public void Bind()
    {
        gl.ActiveTexture(TextureUnit.Texture0 + Units.Around);
        gl.BindTexture(TextureTarget.TextureCubeMap, cube);
        gl.ActiveTexture(TextureUnit.Texture0 + Units.Behind);
        gl.BindTexture(TextureTarget.Texture2D, behind);
    }
}
