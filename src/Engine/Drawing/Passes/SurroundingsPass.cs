using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Physics;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Passes;

/// <summary>What paint and chrome mirror: the world around the car on the six sides of a cube, one side a frame.</summary>
sealed unsafe class SurroundingsPass
{
    const float EyeHeight = 1;    // metres above the road
    const float ClearRadius = 3.5f; // metres: what stands here is the car that mirrors
    const float Jump = 25;        // metres in one frame: another place
    const float Reach = 0.5f;     // share of the usual distances, for details that nobody sees in a door

    const int FullLevels = 9;     // of 512 pixels, for which the shaders' blur was chosen

    /// <summary>Without a graphics card the sides are smaller.</summary>
    public static int MissingLevels => Hardware.IsSoftware ? 1 : 0;

    // the axes in which a graphics card keeps the sides of a cube
    static readonly (Vector3 Right, Vector3 Up, Vector3 Forward)[] sides =
    [
        (-Vector3.UnitZ, -Vector3.UnitY, Vector3.UnitX), (Vector3.UnitZ, -Vector3.UnitY, -Vector3.UnitX),
        (Vector3.UnitX, Vector3.UnitZ, Vector3.UnitY), (Vector3.UnitX, -Vector3.UnitZ, -Vector3.UnitY),
        (Vector3.UnitX, -Vector3.UnitY, Vector3.UnitZ), (-Vector3.UnitX, -Vector3.UnitY, -Vector3.UnitZ),
    ];

    readonly GL gl;
    readonly ScenePass scene;
    readonly uint cube, depth, drawing, reading;
    readonly View view = new() { Kind = ViewKind.Reflection, ClearRadius = ClearRadius };
    readonly int size, levels;
    int side;
    bool isOld = true;
    Vector3 lastPlace;
    float lastBrightness;

    public SurroundingsPass(GL gl, ScenePass scene)
    {
        (this.gl, this.scene) = (gl, scene);
        levels = FullLevels - MissingLevels;
        size = 1 << levels;
        cube = gl.GenTexture();
        gl.BindTexture(TextureTarget.TextureCubeMap, cube);
        for (int level = 0; level <= levels; level++)
            for (int i = 0; i < 6; i++)
                gl.TexImage2D(TextureTarget.TextureCubeMapPositiveX + i, level, InternalFormat.Rgba16f, (uint)(size >> level),
                    (uint)(size >> level), 0,
                    PixelFormat.Rgba, PixelType.Float, null);
        GpuTexture.Filter(gl, TextureTarget.TextureCubeMap, hasSmallerCopies: true, repeats: false);
        depth = gl.GenRenderbuffer();
        gl.BindRenderbuffer(RenderbufferTarget.Renderbuffer, depth);
        gl.RenderbufferStorage(RenderbufferTarget.Renderbuffer, InternalFormat.DepthComponent32f, (uint)size, (uint)size);
        drawing = gl.GenFramebuffer();
        reading = gl.GenFramebuffer();
    }

    /// <summary>Height of the road where the surroundings were taken.</summary>
    public float RoadLevel { get; private set; }

    /// <summary>All sides at once in the next frame, for instance after a jump.</summary>
    public void Refresh() => isOld = true;

    public void Draw(View camera, Painter painter, ref FrameBlock frame)
    {
        var probe = ReflectionProbe.Active;
        var eye = probe != null ? probe.Transform.Position + Vector3.UnitY * EyeHeight : camera.Eye;
        RoadLevel = eye.Y - EyeHeight;
        float brightness = frame.SunColorAndFog.Y + frame.HorizonAndWarmth.Y;
        var place = eye + PhysicsWorld.Offset; // the same place also when the scene's origin moves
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
        view.ReachFactor = camera.ReachFactor * Reach;
        painter.Collect(view);
        scene.Prepare(view);
        var needs = painter.Sort(view, size, size, ref frame) | Needs.Probe;
        painter.Send(view, ref frame);

        gl.BindFramebuffer(FramebufferTarget.Framebuffer, drawing);
        gl.FramebufferTexture2D(FramebufferTarget.Framebuffer, FramebufferAttachment.ColorAttachment0,
            TextureTarget.TextureCubeMapPositiveX + number, cube, 0);
        gl.FramebufferRenderbuffer(FramebufferTarget.Framebuffer, FramebufferAttachment.DepthAttachment, RenderbufferTarget.Renderbuffer,
            depth);
        gl.Viewport(0, 0, (uint)size, (uint)size);
        gl.Clear(ClearBufferMask.DepthBufferBit);
        scene.DrawSolid(view, needs);
        painter.DrawSky(view, disc: false);
        view.Empty();
    }

    /// <summary>Smaller copies of one side, each half the size: rough things mirror those.</summary>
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
    }
}
