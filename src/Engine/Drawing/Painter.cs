/*
 * Runs a frame on OpenGL between BeginFrame, which sets the state this code relies on, and
 * EndFrame, which puts back what other libraries expect. In between, DrawWindow and DrawInto share
 * one View and one FrameBlock: Aim points the view, SetLight fills the block, and the private Draw
 * collects, sorts, uploads and paints. Passes receive the painter itself, so that they can run
 * Collect, Sort, Send and DrawSky for their views. Depth is reversed: it is cleared to 0, and
 * nearer points have greater values.
 */
using System.Numerics;
using Kestrava.Engine.Drawing.Gpu;
using Kestrava.Engine.Drawing.Passes;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing;

/// <summary>
/// Draws a picture in this order: clouds, shadows, one side of the reflections, solid objects, sky, transparent objects, and the post-processing. It owns
/// everything that the passes share on the graphics card.
/// </summary>
sealed unsafe class Painter
{
    const float GroundSquare = 2048; // metres; a multiple of the sizes of all ground textures
    const double Round = 6000; // seconds after which the shaders' clock restarts at zero; with higher values, lack of precision makes waves jerk
    const float FinestPicture = 3840 * 2160; // pixels; the most that a picture finer than the window may have

    readonly GL gl;
    readonly Programs programs;
    readonly TexelBuffer numbers, tiles;
    readonly ScenePass scene;
    readonly ShadowPass shadows;
    readonly CloudPass clouds;
    readonly SurroundingsPass surroundings;
    readonly FinishPass finish;
    readonly FrostPass frost;
    readonly LampTiles lamps;
    readonly GpuProgram sky;
    readonly uint emptyArray, frameBuffer, detail;
    readonly View view = new();
    readonly Dictionary<(int Width, int Height), PictureBuffers> offscreen = [];
    static readonly Matrix4x4 nothingSeen = new() { M44 = -1 }; // maps every point behind the camera

    PictureBuffers? window;
    FrameBlock frame;
    Daylight? measured;
    Matrix4x4 oldViewProjection;
    Vector3 oldOrigin;

    public Painter(GL gl)
    {
        this.gl = gl;
        // Must come first, because ResetState and the sky program below already ask
        // Hardware.HasPlainDepth.
        Hardware.Ask(gl);
        ResetState();
        programs = new(gl);
        numbers = new(gl, SizedInternalFormat.Rgba32f, 16);
        tiles = new(gl, SizedInternalFormat.R32ui, 4);
        emptyArray = gl.GenVertexArray();
        gl.BindVertexArray(emptyArray);
        frameBuffer = NewBlock<FrameBlock>(0, [default]);
        NewBlock<Vector4>(1, SurfaceLooks.Pack());
        detail = GrainTexture.Load(gl);
        scene = new(gl, programs, numbers);
        shadows = new(gl, scene);
        clouds = new(gl);
        surroundings = new(gl, scene);
        finish = new(gl);
        frost = new(gl);
        lamps = new(numbers, tiles);
        sky = new(gl, "full", "sky", Hardware.HasPlainDepth ? "" : "#define FARTHEST -1.\n");
        Units.Connect(sky);
    }

    /// <summary>
    /// The buffer stays attached to its binding point, so SendFrame can refill it without attaching
    /// it again. T must have the memory layout that the shaders' block declares.
    /// </summary>
    uint NewBlock<T>(uint binding, ReadOnlySpan<T> values) where T : unmanaged
    {
        uint buffer = gl.GenBuffer();
        gl.BindBuffer(BufferTargetARB.UniformBuffer, buffer);
        gl.BufferData(BufferTargetARB.UniformBuffer, values, BufferUsageARB.DynamicDraw);
        gl.BindBufferBase(BufferTargetARB.UniformBuffer, binding, buffer);
        return buffer;
    }

    /// <summary>Blurred copies of the window's last picture, for the interface; null before the first frame.</summary>
    public BlurredPicture? Blurred { get; private set; }

    public int DrawCalls => scene.Calls;
    public long Triangles => scene.Triangles;

    /// <summary>Sets all the GL state that matters, because the 2D library may leave the context in any state.</summary>
    void ResetState()
    {
        gl.Disable(EnableCap.ScissorTest);
        gl.Disable(EnableCap.StencilTest);
        gl.Disable(EnableCap.CullFace);
        gl.FrontFace(FrontFaceDirection.CW);
        gl.Disable(EnableCap.Blend);
        gl.Disable(EnableCap.PolygonOffsetFill);
        gl.Disable(EnableCap.FramebufferSrgb);
        gl.Enable(EnableCap.TextureCubeMapSeamless);
        gl.Enable(EnableCap.Multisample);
        gl.ColorMask(true, true, true, true);
        gl.BlendEquation(BlendEquationModeEXT.FuncAdd);
        gl.PixelStore(PixelStoreParameter.UnpackAlignment, 4);
        gl.PixelStore(PixelStoreParameter.UnpackRowLength, 0);
        gl.PixelStore(PixelStoreParameter.PackAlignment, 4);
        // Reversed depth: 0 is farthest, which pairs with DepthFunction.Greater in TestDepth. The
        // clip range from 0 to 1 set below keeps the precision near 0 that OpenGL's usual range
        // from -1 to 1 would lose.
        gl.ClearDepth(0);
        if (Hardware.HasPlainDepth) gl.ClipControl(ClipControlOrigin.LowerLeft, ClipControlDepth.ZeroToOne);
        for (uint unit = 0; unit < 16; unit++) gl.BindSampler(unit, 0);
    }

    /// <summary>Restores the GL state that other libraries expect.</summary>
    void LeaveState()
    {
        if (Hardware.HasPlainDepth) gl.ClipControl(ClipControlOrigin.LowerLeft, ClipControlDepth.NegativeOneToOne);
        gl.ClearDepth(1);
        gl.FrontFace(FrontFaceDirection.Ccw);
        gl.Disable(EnableCap.DepthTest);
        gl.DepthMask(true);
        gl.BindSampler(Units.ShadowDepth, 0);
        gl.BindVertexArray(0);
        gl.BindFramebuffer(FramebufferTarget.Framebuffer, 0);
    }

    public void BeginFrame()
    {
        ResetState();
        programs.Update();
        scene.BeginFrame();
    }

    public void EndFrame() => LeaveState();

    public void RefreshSurroundings() => surroundings.Refresh();

    /// <summary>Draws what the player's camera sees into the window.</summary>
    public void DrawWindow(Camera camera, int width, int height)
    {
        float scale = Math.Clamp(DrawingSettings.RenderScale, 0.25f, 2);
        // Finer pictures are capped by area: scale 2 in a window of 2560 x 1440 gives sqrt(8294400
        // / 3686400) = 1.5, so 3840 x 2160. A window already above the cap gets 1, never less.
        if (scale > 1) scale = Math.Clamp(MathF.Sqrt(FinestPicture / (width * height)), 1, scale);
        int samples = !DrawingSettings.EdgeSmoothing ? 1
            : DrawingSettings.Multisampling > 0 ? Math.Min(DrawingSettings.Multisampling, 8) : Hardware.IsSoftware ? 1 : 4;
        int wide = Math.Max(1, (int)(width * scale)), high = Math.Max(1, (int)(height * scale));
        if (window is null || window.Width != wide || window.Height != high || window.Samples != samples)
        {
            window?.Delete();
            window = new(gl, wide, high, samples);
        }
        // Comes before Choose and Gather, since the levels read the view's eye and reach factors.
        Aim(camera, high);
        foreach (var levels in LevelsOfDetail.All) levels.Choose(view);
        Crowd.Gather(view);
        SetLight();
        PaintClouds();
        TestDepth();
        shadows.Draw(view, Light.Direction, this, ref frame);
        // Null leaves the old-picture units empty while the reflections are drawn; Draw binds the
        // window's own textures later.
        BindShared(null);
        bool isMirrored = !Shader.IsGlobalKeywordEnabled("_SHADER_QUALITY_LOW");
        if (isMirrored) surroundings.Draw(view, this, ref frame);
        surroundings.DrawBehind(isMirrored ? camera.Mirrors : null, view, this, ref frame);
        var origin = PhysicsWorld.Offset;
        // The world can be shifted under the camera, so a point is first moved into the last
        // frame's coordinates. If the offset's X grew from 0 to 1000, a point now at 5 was at
        // 1005.
        frame.OldViewProjection = window.HasOldPicture ? Matrix4x4.CreateTranslation(origin - oldOrigin) * oldViewProjection : nothingSeen;
        Draw(window, camera, 0, width, height);
        Blurred = frost.Draw(window, Light);
        (oldViewProjection, oldOrigin) = (view.ViewProjection, origin);
        window.HasOldPicture = true;
    }

    /// <summary>Draws what any other camera sees into its texture.</summary>
    public void DrawInto(Camera camera, Texture target)
    {
        if (!offscreen.TryGetValue((target.Width, target.Height), out var buffers))
            offscreen[(target.Width, target.Height)] = buffers = new(gl, target.Width, target.Height, 4);
        Aim(camera, target.Height);
        Crowd.Gather(view);
        SetLight();
        if (camera.Background is null) PaintClouds(); // not if unseen, because a change of light repaints all clouds, here and again for the window
        TestDepth();
        // Forgetting on both sides keeps the shadows of this camera and those of the window from
        // being taken for each other.
        shadows.Forget();
        shadows.Draw(view, Light.Direction, this, ref frame);
        shadows.Forget();
        // Buffers are shared by size, so what they still hold may be another camera's picture;
        // every point counts as unseen before.
        frame.OldViewProjection = nothingSeen;
        Draw(buffers, camera, GpuTexture.FramebufferOf(gl, target), target.Width, target.Height);
    }

    Sky? Sky => Kestrava.Engine.Drawing.Sky.Active;
    Daylight Light => Sky is var sky && sky != null ? sky.Light : noon;
    /// <summary>
    /// One shared instance, since a new one on each call would make SetLight measure the skylight
    /// again each time.
    /// </summary>
    static readonly Daylight noon = Daylight.At(12f);

    void Aim(Camera camera, int pixelsHigh)
    {
        var transform = camera.Transform;
        view.Place(transform.Position, transform.Right, transform.Up, transform.Forward);
        view.SeesLayers = camera.SeesLayers;
        // Without a subject, or once its object is gone, the view follows the camera itself and
        // has no sight line. Otherwise the line ends one metre above the subject's position.
        var subject = camera.Subject;
        (view.Followed, view.Sight) = subject is null || subject.Object == null ? (transform.Position, SightLine.None)
            : (subject.Position, new(transform.Position, subject.Position + Vector3.UnitY, camera.StopsAtSolids));
        // LeastReach raises the lower bound and must not exceed 4, because Math.Clamp throws if
        // the minimum is above the maximum. With a DrawDistance of 0.5 and a small LeastReach,
        // ordinary levels end at half their reach, while the first level of things with
        // KeepsNearest keeps its full reach.
        view.ReachFactor = Math.Clamp(DrawingSettings.DrawDistance, MathF.Max(camera.LeastReach, 0.1f), 4);
        view.NearReachFactor = MathF.Max(view.ReachFactor, 1);
        float aspect = camera.Aspect;
        if (camera.OrthographicSize > 0) view.OpenFlat(camera.OrthographicSize * aspect, camera.OrthographicSize, camera.Near, camera.Far);
        else
        {
            float tangent = MathF.Tan(camera.FieldOfView * Maths.Radians / 2);
            view.Open(tangent * aspect, tangent, camera.Near, camera.Far, pixelsHigh);
        }
    }

    void SetLight()
    {
        var light = Light;
        float rain = Sky is var own && own != null ? own.Rain : 0;
        frame.SunAndRain = new(light.Direction, rain);
        frame.SunColorAndFog = new(light.Sun, light.Fog);
        frame.ZenithAndSea = new(light.Zenith, own != null ? own.SeaLevel : 0);
        frame.HorizonAndWarmth = new(light.Horizon, light.Warmth);
        // A negative Clouds in the sky means that the light's own amount counts.
        frame.GlowAndClouds = new(light.Glow, own != null && own.Clouds >= 0 ? own.Clouds : light.Clouds);
        frame.GroundAndRoad = new(light.Ground, surroundings.RoadLevel);
        // Wrapping the offset keeps the numbers small and precise without moving the ground's
        // pattern: 5000 becomes 904, two whole squares less.
        frame.Origin = new(Maths.Repeat(PhysicsWorld.Offset.X, GroundSquare), own != null && own.OwnLight is null ? 1 : 0,
            Maths.Repeat(PhysicsWorld.Offset.Z, GroundSquare), own != null ? own.LampsOn : light.Night > 0.3f ? 1 : 0);
        frame.Picture.W = ReflectionProbe.Active is var probe && probe != null ? probe.Intensity : 1;
        // Measuring is skipped while the same Daylight object is in use, so a change of light must
        // arrive as a new object.
        if (!ReferenceEquals(measured, light))
        {
            measured = light;
            Span<Vector3> sides = stackalloc Vector3[6];
            Skylight.Measure(light, sides);
            for (int i = 0; i < 6; i++) frame.Skylight[i] = new(sides[i], 0);
        }
        // The W components carry unrelated switches and the direction towards the sun. They are
        // written after the loop, which sets them to 0, and on each call, since settings can
        // change without the light.
        frame.Skylight[0].W = DrawingSettings.Stars ? 1 : 0;
        frame.Skylight[1].W = DrawingSettings.HorizonClouds ? 1 : 0;
        frame.Skylight[2].W = DrawingSettings.OverheadClouds ? 1 : 0;
        (frame.Skylight[3].W, frame.Skylight[4].W, frame.Skylight[5].W) = (light.TowardsSun.X, light.TowardsSun.Y, light.TowardsSun.Z);
    }

    void PaintClouds()
    {
        gl.Disable(EnableCap.DepthTest);
        gl.DepthMask(false);
        // Sent already here, so that the clouds are painted with the light that SetLight has just
        // stored. Blend is read only after the clouds are drawn and goes out with the next
        // SendFrame.
        SendFrame(view, ref frame);
        gl.BindVertexArray(emptyArray);
        clouds.Draw(Light, frame.GlowAndClouds.W);
        frame.Tiling.Z = clouds.Blend;
    }

    void TestDepth()
    {
        gl.Enable(EnableCap.DepthTest);
        // Clearing obeys this mask too, so depth would not be cleared while it is off.
        gl.DepthMask(true);
        gl.DepthFunc(DepthFunction.Greater);
    }

    void Draw(PictureBuffers buffers, Camera camera, uint target, int width, int height)
    {
        // Collect restarts the shared buffers, and Sort adds lamps and cars to them, so Send has
        // to wait for both.
        Collect(view);
        scene.Prepare(view);
        var needs = Sort(view, buffers.Width, buffers.Height, ref frame);
        if (buffers.Samples > 1) needs |= Needs.Samples;
        frame.Picture.X = buffers.Width;
        frame.Picture.Y = buffers.Height;
        Send(view, ref frame);
        BindShared(buffers);

        gl.BindFramebuffer(FramebufferTarget.Framebuffer, buffers.SceneBuffer);
        gl.Viewport(0, 0, (uint)buffers.Width, (uint)buffers.Height);
        var background = camera.Background ?? default;
        gl.ClearColor(background.X, background.Y, background.Z, 0);
        gl.Clear(ClearBufferMask.ColorBufferBit | ClearBufferMask.DepthBufferBit);
        scene.DrawSolid(view, needs);
        // Comes after the solids, so that the depth test rejects the sky's pixels behind them.
        if (camera.Background is null) DrawSky(view, disc: true);

        gl.DepthMask(false);
        gl.Enable(EnableCap.Blend);
        // Colours come already multiplied by their alpha. The picture's own alpha is only scaled
        // down: 0.8 under a source alpha of 0.25 becomes 0.6.
        gl.BlendFuncSeparate(BlendingFactor.One, BlendingFactor.OneMinusSrcAlpha, BlendingFactor.Zero, BlendingFactor.OneMinusSrcAlpha);
        scene.DrawClear(view, needs);
        gl.Disable(EnableCap.Blend);
        gl.DepthMask(true);
        view.Empty();

        buffers.Resolve();
        gl.BindVertexArray(emptyArray);
        finish.Draw(buffers, view, frame.OldViewProjection, Light, frame.SunAndRain.W, camera.Background is { W: < 1 }, target, width, height);
        gl.Enable(EnableCap.DepthTest);
    }

    // ---- used by the passes

    public void Collect(View into)
    {
        // Both buffers start over here, so a view must be sent and drawn before the next one is
        // collected.
        numbers.Begin();
        tiles.Begin();
        // The shift binds tighter than &, so layer 3 tests the bit with value 8. Drawables with
        // OnlyMirrored appear in reflections alone, and a Share of 0 marks a level of detail that
        // is not shown now.
        foreach (var drawable in Drawable.Shown)
            if (!drawable.ForceOff && drawable.Share != 0 && (!drawable.OnlyMirrored || into.Kind == ViewKind.Reflection)
                && (into.SeesLayers & 1u << drawable.Object.Layer) != 0) drawable.Collect(into);
        Crowd.Collect(into);
    }

    /// <summary>Sorts lamps and cars into the tiles of a view, and returns what its shaders need.</summary>
    public Needs Sort(View into, int width, int height, ref FrameBlock block)
    {
        lamps.Sort(into, width, height, ref block);
        // graphics cards skip disabled features cheaply; using one program for everything avoids a hitch when the first lamp goes on
        if (!Hardware.IsSoftware) return Needs.Lamps | Needs.Cars | Needs.Wet;
        return (lamps.LampCount > 0 ? Needs.Lamps : 0) | (lamps.CarCount > 0 ? Needs.Cars : 0) | (block.SunAndRain.W > 0 ? Needs.Wet : 0);
    }

    /// <summary>Uploads everything that was written for a view.</summary>
    public void Send(View from, ref FrameBlock block)
    {
        numbers.Send(Units.Numbers);
        tiles.Send(Units.Tiles);
        SendFrame(from, ref block);
    }

    void SendFrame(View from, ref FrameBlock block)
    {
        // Without clip control OpenGL expects depth from -1 to 1, so the extra matrix computes 2z
        // - w: after the division by w, 0 becomes -1 and 1 stays 1.
        block.ViewProjection = Hardware.HasPlainDepth ? from.ViewProjection : from.ViewProjection
            * new Matrix4x4(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 2, 0, 0, 0, -1, 1);
        block.EyeAndTime = new(from.Eye, (float)(Clock.Time % Round));
        block.ForwardAndNight = new(from.Forward, Light.Night);
        block.Sight = from.Kind == ViewKind.Picture ? from.Sight.Way : default;
        gl.BindBuffer(BufferTargetARB.UniformBuffer, frameBuffer);
        // Giving the buffer new storage lets draws still in flight keep the old values. Later
        // changes to the block reach the shaders only after another call.
        gl.BufferData(BufferTargetARB.UniformBuffer, new ReadOnlySpan<FrameBlock>(ref block), BufferUsageARB.StreamDraw);
    }

    void BindShared(PictureBuffers? buffers)
    {
        shadows.Bind();
        clouds.Bind();
        surroundings.Bind();
        gl.ActiveTexture(TextureUnit.Texture0 + Units.Detail);
        gl.BindTexture(TextureTarget.Texture2DArray, detail);
        gl.ActiveTexture(TextureUnit.Texture0 + Units.OldPicture);
        gl.BindTexture(TextureTarget.Texture2D, buffers?.Haze ?? 0);
        gl.ActiveTexture(TextureUnit.Texture0 + Units.OldDepth);
        gl.BindTexture(TextureTarget.Texture2D, buffers?.Open ?? 0);
    }

    /// <summary>Draws the sky behind everything else.</summary>
    public void DrawSky(View from, bool disc)
    {
        sky.Use();
        sky.Set("viewToWorld", from.Rays);
        sky.Set("disc", disc ? 1f : 0f);
        gl.BindVertexArray(emptyArray);
        // The sky lies at the farthest depth, equal to the cleared value, which Greater would
        // reject; Gequal lets it fill just the empty pixels.
        gl.DepthFunc(DepthFunction.Gequal);
        gl.DepthMask(false);
        gl.DrawArrays(PrimitiveType.Triangles, 0, 3);
        gl.DepthMask(true);
        gl.DepthFunc(DepthFunction.Greater);
    }
}
