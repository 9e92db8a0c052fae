using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// An interface tree that stands in the world as a sign does: things in front cover it, and it is seen from the side that its forward axis leads away
/// from. It is painted into a texture now and then. Pointers reach it while nothing of the screen's interface lies over it.
/// </summary>
public sealed class WorldCanvas : Component
{
    const float InSunlight = 2.6f; // times the colours of a screen

    internal static readonly List<WorldCanvas> All = [];

    readonly Material material = new(Shader.Unlit, "World canvas");
    SceneObject? panel;
    Texture? texture;
    byte[]? spare; // the pixels of the picture before
    bool isPainting;
    double paintedAt = double.MinValue;
    int wording; // in which it was painted
    bool isInReach; // of pointers

    /// <summary>In units. Everything below hangs on these edges.</summary>
    public Vector2 Size = new(256, 128);
    public float UnitsPerMetre = 100;
    public float PixelsPerUnit = 2;

    /// <summary>For <see cref="PaintsEvery"/>: only when it appears, and when <see cref="Repaint"/> asks for it.</summary>
    public const float Once = float.MaxValue;

    /// <summary>Seconds between two paintings; 0: every frame.</summary>
    public float PaintsEvery = 0.2f;

    /// <summary>Further away, in metres, it is not painted anew.</summary>
    public float PaintedWithin = 80;

    public bool FacesCamera;

    /// <summary>Of the whole picture, without painting it anew.</summary>
    public float Alpha = 1;

    /// <summary>Metres; seen from nearer, it grows no further in the picture.</summary>
    public float GrowsUntil;

    /// <summary>Shines like a lamp: white is white by day and by night. Otherwise it is as dark as paper in the shade.</summary>
    public bool Shines;

    public Area Area => Area.Of(this);

    /// <summary>The picture of the canvas, for whoever wants to show it elsewhere.</summary>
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

    /// <summary>It is painted anew when it appears again. Until then its picture would only fill the graphics card.</summary>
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

    /// <summary>Paints one of them at most, the one that has waited longest: several signs that come near together would be felt.</summary>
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
        shown.ForceOff = texture == null; // nobody has come near enough yet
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

    /// <summary>Only notes down what to paint: a large sign with soft shadows takes longer than a frame, so another thread paints it.</summary>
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

    /// <summary>Where the canvas appears, for pointers: exact in three corners. Nothing when it turns its back or lies behind the camera.</summary>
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
