using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// An interface tree in the world, like a sign: objects in front cover it, and it is visible from the side that its forward axis points away from. It is
/// painted into a texture from time to time. Pointers reach it unless the screen's own interface covers it.
/// </summary>
public sealed class WorldCanvas : Component
{
    const float InSunlight = 2.6f; // brightness of the colours, compared to the screen's own interface

    internal static readonly List<WorldCanvas> All = [];

    readonly Material material = new(Shader.Unlit, "World canvas");
    SceneObject? panel;
    Texture? texture;
    byte[]? spare; // the pixels of the previous picture
    bool isPainting;
    double paintedAt = double.MinValue;
    int wording; // version of the language in which it was painted
    bool isInReach; // of pointers

    /// <summary>In units. Everything below is laid out within these edges.</summary>
    public Vector2 Size = new(256, 128);
    public float UnitsPerMetre = 100;
    public float PixelsPerUnit = 2;

    /// <summary>For <see cref="PaintsEvery"/>: only when it appears, and when <see cref="Repaint"/> asks for it.</summary>
    public const float Once = float.MaxValue;

    /// <summary>Seconds between two paintings; 0: every frame.</summary>
    public float PaintsEvery = 0.2f;

    /// <summary>Metres; further away, it is not repainted.</summary>
    public float PaintedWithin = 80;

    public bool FacesCamera;

    /// <summary>Opacity of the whole picture. It can change without repainting.</summary>
    public float Alpha = 1;

    /// <summary>Metres; when the camera comes nearer, it gets no larger on the screen.</summary>
    public float GrowsUntil;

    /// <summary>Shines like a lamp: white is white by day and by night. Otherwise it is as dark as paper in the shade.</summary>
    public bool Shines;

    /// <summary>Drawn over other canvases, even nearer ones.</summary>
    public bool IsOnTop { set => material.RenderQueue = Shader.Unlit.RenderQueue + (value ? 1 : 0); }

    public Area Area => Area.Of(this);

    /// <summary>The picture of the canvas, so that it can be shown elsewhere too.</summary>
    public Texture? Picture => texture;

    public void Repaint() => paintedAt = double.MinValue;

    protected internal override void Enabled()
    {
        All.Add(this);
        paintedAt = double.MinValue;
        if (panel == null)
        {
            panel = new SceneObject("Picture", Object) { Layer = Object.Layer };
            panel.Add<MeshRenderer>(shown => (shown.Mesh, shown.Material, shown.CastsShadows) = (Billboard.Quad, material, false));
        }
    }

    /// <summary>Frees the texture, which would only fill the graphics card: it is repainted when the canvas appears again.</summary>
    protected internal override void Disabled()
    {
        All.Remove(this);
        if (texture != null) texture.Destroy();
        (texture, spare) = (null, null);
    }

    protected internal override void Destroyed()
    {
        material.Destroy();
        if (texture != null) texture.Destroy();
    }

    /// <summary>Paints at most one of them per frame, the one that has waited longest: several at once would cause a noticeable hitch.</summary>
    internal static void LayoutAll()
    {
        WorldCanvas? next = null;
        foreach (var canvas in All)
            if (canvas.IsDue && (next == null || canvas.paintedAt < next.paintedAt)) next = canvas;
        foreach (var canvas in All) canvas.Layout(paints: canvas == next);
    }

    bool IsDue => panel != null && !isPainting && (Clock.UnscaledTime - paintedAt >= PaintsEvery || wording != Wording.Version)
        && Away(Camera.Main) < PaintedWithin;

    float Away(Camera? camera) => camera != null ? Vector3.Distance(camera.Transform.Position, Transform.Position) : 0;

    void Layout(bool paints)
    {
        if (panel == null) return;
        var camera = Camera.Main;
        if (FacesCamera && camera != null) Transform.Rotation = camera.Transform.Rotation;
        float away = Away(camera);
        if (GrowsUntil > 0) Transform.LocalScale = new(Math.Clamp(away / GrowsUntil, 0.05f, 1));
        panel.Transform.LocalScale = new(Size / UnitsPerMetre, 1);
        bool isNear = away < PaintedWithin;
        if (paints) Paint();
        var shown = panel.Get<MeshRenderer>()!;
        shown.ForceOff = texture == null; // not painted yet, because the camera was never near enough
        float night = Sky.Active is var sky && sky != null ? sky.Light.Night : 0;
        shown.Tint = new(new Vector3(Shines ? float.Lerp(InSunlight, 1, night) : 1), Alpha);
        if (isNear || isInReach) Arrange(isNear && camera != null && (camera.SeesLayers >> Object.Layer & 1) != 0 ? OnScreen(camera) : default);
        isInReach = isNear;
    }

    void Arrange(Matrix3x2 toPixels)
    {
        var area = Area;
        area.Found = Size;
        area.ToScreen = toPixels;
        area.ArrangeSafely();
    }

    /// <summary>Only records what to paint. Another thread paints it, because a large sign with soft shadows takes longer than a frame.</summary>
    async void Paint()
    {
        (paintedAt, wording, isPainting) = (Clock.UnscaledTime, Wording.Version, true);
        int width = Math.Clamp(Maths.RoundToInt(Size.X * PixelsPerUnit), 1, 2048), height = Math.Clamp(Maths.RoundToInt(Size.Y * PixelsPerUnit), 1, 2048);
        var pivot = Area.Pivot;
        Arrange(new(PixelsPerUnit, 0, 0, -PixelsPerUnit, width * pivot.X, height * (1 - pivot.Y)));
        using var recorder = new SKPictureRecorder();
        Canvases.Draw(Area, recorder.BeginRecording(SKRect.Create(width, height)), PixelsPerUnit, new(width, height));
        var strokes = recorder.EndRecording();
        byte[] room = spare?.Length == width * height * 4 ? spare : new byte[width * height * 4];
        await Worker.Run(() => Paint(strokes, room, width, height));
        if (IsGone) return;
        bool stays = PaintsEvery == Once;
        if (texture == null)
        {
            var first = new Texture(width, height, room, Object.Name) { Repeats = false, IsOnlyDrawn = stays };
            await Renderer.Send(first);
            material.SetTexture("_BaseMap", texture = first);
        }
        else (spare, texture.IsOnlyDrawn) = (texture.Take(width, height, room), stays);
        isPainting = false;
    }

    static unsafe void Paint(SKPicture strokes, byte[] pixels, int width, int height)
    {
        using (strokes)
            fixed (byte* first = pixels)
            {
                using var surface = SKSurface.Create(new SKImageInfo(width, height, SKColorType.Rgba8888, SKAlphaType.Premul), (nint)first);
                surface.Canvas.Clear();
                surface.Canvas.Scale(1, -1, 0, height / 2f); // a texture begins with its lowest row
                surface.Canvas.DrawPicture(strokes);
            }
    }

    /// <summary>
    /// Where the canvas appears on the screen, for pointers. Exact in three corners. Empty when it is seen from behind or is behind the camera.
    /// </summary>
    Matrix3x2 OnScreen(Camera camera)
    {
        if (Vector3.Dot(Transform.Forward, Transform.Position - camera.Transform.Position) <= 0) return default;
        var half = Size / UnitsPerMetre / 2;
        Vector3 low = Seen(-half.X, -half.Y), right = Seen(half.X, -half.Y), high = Seen(-half.X, half.Y);
        if (low.Z <= 0 || right.Z <= 0 || high.Z <= 0) return default;
        Vector2 corner = Pixel(low), across = (Pixel(right) - corner) / Size.X, up = (Pixel(high) - corner) / Size.Y, pivot = Area.Pivot * Size;
        var middle = corner + across * pivot.X + up * pivot.Y;
        return new(across.X, across.Y, up.X, up.Y, middle.X, middle.Y);

        Vector3 Seen(float x, float y) => camera.WorldToViewport(Transform.TransformPoint(new(x, y, 0)));
        static Vector2 Pixel(Vector3 viewport) => new Vector2(viewport.X, 1 - viewport.Y) * Display.Size;
    }
}
