using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Workshop.Decals;

/// <summary>The frame around a decal on the car, with handles to rotate, resize and move it. It covers the screen and follows the camera.</summary>
public sealed class DecalHandles : Graphic
{
    const int Steps = 14; // points along each side, so that the line follows the body
    const float Stem = 36, Off = 11; // units between the frame and its handles

    static readonly Icon move = new("",
        "M12 2.8v18.4M2.8 12h18.4M9.2 5.4L12 2.6l2.8 2.8M9.2 18.6l2.8 2.8 2.8-2.8M5.4 9.2L2.6 12l2.8 2.8M18.6 9.2l2.8 2.8-2.8 2.8");

    readonly SKPoint[] corners = new SKPoint[4]; // on the screen, clockwise from the upper left

    [Needed] public DecalHandle Turn = null!, Size = null!, Move = null!;

    /// <summary>The frame as points in the world, clockwise from the upper left corner.</summary>
    public Vector3[] Edge = [];

    /// <summary>The frames of the other decals in the group.</summary>
    public Vector3[][] Others = [];

    /// <summary>The point in the world where the next decal will be placed.</summary>
    public Vector3? Awaited;

    public static DecalHandles New(Area screen)
    {
        DecalHandles handles = null!;
        Templates.Build(() =>
        {
            var area = screen.Child("Handles").Fill();
            var (turn, size, move) = (Add(Icons.Rotate), Add(Icons.Scale), Add(DecalHandles.move));
            handles = area.Object.Add<DecalHandles>(made => (made.Turn, made.Size, made.Move) = (turn, size, move));

            DecalHandle Add(Icon icon)
            {
                var element = area.Child("Handle").Object;
                var grip = element.Add<FingerGrip>();
                return element.Add<DecalHandle>(handle => (handle.Grip, handle.Icon) = (grip, icon));
            }
        });
        return handles;
    }

    /// <summary>Samples the frame around a decal. Points in a gap of the body take the position of the point before them.</summary>
    /// <param name="placeOf">maps a point of the decal, whose corners are at 1 and −1, to the world</param>
    public static Vector3[] FrameOf(Func<Vector2, Vector3?> placeOf, Vector3 middle)
    {
        var points = new Vector3[4 * Steps];
        int first = 0;
        while (first < points.Length && PlaceOf(first) is null) first++;
        var last = middle;
        for (int i = first; i < first + points.Length; i++) points[i % points.Length] = last = PlaceOf(i % points.Length) ?? last;
        return points;

        Vector3? PlaceOf(int i)
        {
            ReadOnlySpan<Vector2> corners = [new(-1, 1), new(1, 1), new(1, -1), new(-1, -1), new(-1, 1)];
            return placeOf(Vector2.Lerp(corners[i / Steps], corners[i / Steps + 1], i % Steps / (float)Steps));
        }
    }

    protected override void Frame()
    {
        var camera = Camera.Main;
        foreach (var handle in (ReadOnlySpan<DecalHandle>)[Turn, Size, Move]) handle.Object.SetActive(camera != null && Edge.Length > 0);
        if (camera == null || Edge.Length == 0) return;
        for (int i = 0; i < corners.Length; i++) corners[i] = OnScreen(camera, Edge[i * Steps]);
        Turn.Put(InReach(StemEnd(out _)));
        Size.Put(Size.IsHeld ? Finger : InReach(Beside(corners[2], corners[1], corners[3])));
        Move.Put(InReach(Beside(corners[3], corners[0], corners[2])));
    }

    /// <summary>Keeps a handle within the area that no panel covers, even if the decal is larger than the screen.</summary>
    SKPoint InReach(SKPoint at)
    {
        const float Room = 28, Above = 100, Below = 210;
        const float Left = Surfaces.Margin + WorkshopWidgets.ToolWidth + Room, Right = Surfaces.Margin + WorkshopWidgets.LayersWidth + Room;
        return new(Math.Clamp(at.X, Left, MathF.Max(Left, Area.Width - Right)), Math.Clamp(at.Y, Above, MathF.Max(Above, Area.Height - Below)));
    }

    SKPoint Finger
    {
        get
        {
            var part = Pointers.Position / Display.Size;
            return new(part.X * Area.Width, part.Y * Area.Height);
        }
    }

    SKPoint StemEnd(out SKPoint foot)
    {
        foot = Middle(corners[0], corners[1]);
        var below = Middle(corners[2], corners[3]);
        var way = Way(below, foot);
        return new(foot.X + way.X * Stem, foot.Y + way.Y * Stem);
    }

    /// <summary>A point just outside the corner, so that the handle does not cover the decal.</summary>
    static SKPoint Beside(SKPoint corner, SKPoint neighbour, SKPoint otherNeighbour)
    {
        Vector2 a = Way(neighbour, corner), b = Way(otherNeighbour, corner);
        return new(corner.X + (a.X + b.X) * Off, corner.Y + (a.Y + b.Y) * Off);
    }

    /// <summary>The direction between two corners, or up if they coincide, as they can at the edge of the body.</summary>
    static Vector2 Way(SKPoint from, SKPoint to)
    {
        var way = new Vector2(to.X - from.X, to.Y - from.Y);
        return way.LengthSquared() > 1e-6f ? Vector2.Normalize(way) : -Vector2.UnitY;
    }

    static SKPoint Middle(SKPoint a, SKPoint b) => new((a.X + b.X) / 2, (a.Y + b.Y) / 2);

    SKPoint OnScreen(Camera camera, Vector3 point)
    {
        var seen = camera.WorldToViewport(point);
        return new(seen.X * Area.Width, (1 - seen.Y) * Area.Height);
    }

    protected override void Draw(Pen pen)
    {
        var camera = Camera.Main;
        if (camera != null && Awaited is { } place) DrawAwaited(pen, OnScreen(camera, place));
        if (camera == null || Edge.Length == 0) return;
        foreach (var other in Others) DrawLine(pen, camera, other, 1.2f, Ink.Light.WithAlpha(120));
        DrawLine(pen, camera, Edge, 2, Ink.Light);
        pen.Disc(corners[0].X, corners[0].Y, 4.5f, Ink.Light);
        pen.Disc(corners[1].X, corners[1].Y, 4.5f, Ink.Light);
        using var stem = new SKPathBuilder();
        stem.LineTo(StemEnd(out var foot) - foot);
        using var path = stem.Detach();
        path.Transform(SKMatrix.CreateTranslation(foot.X, foot.Y));
        pen.Stroke(path, Ink.Light, 2);
    }

    static void DrawAwaited(Pen pen, SKPoint at)
    {
        const float Radius = 15, Below = 36, Height = 28;
        const string Words = "Choose a decal for this place";
        pen.Disc(at.X, at.Y, Radius + 2, Ink.Night.WithAlpha(90));
        pen.Arc(at.X, at.Y, Radius, 0, 360, Ink.Light, 2.5f);
        pen.Icon(Icons.Plus, at.X, at.Y, 16, Ink.Light);
        float width = Pen.WidthOf(Words, Letters.LabelBold) + 24;
        pen.Box(SKRect.Create(at.X - width / 2, at.Y + Below - Height / 2, width, Height), Ink.Night.WithAlpha(200), Surfaces.Segment);
        pen.Text(Words, at.X, at.Y + Below, Letters.LabelBold, Ink.Text, 0.5f);
    }

    void DrawLine(Pen pen, Camera camera, Vector3[] points, float width, SKColor color)
    {
        using var line = new SKPathBuilder();
        line.MoveTo(OnScreen(camera, points[0]));
        foreach (var point in points.AsSpan(1)) line.LineTo(OnScreen(camera, point));
        line.Close();
        using var path = line.Detach();
        pen.Stroke(path, Ink.Night.WithAlpha((byte)(color.Alpha * 0.4f)), width + 2.5f);
        pen.Stroke(path, color, width);
    }
}

/// <summary>A handle that is dragged to change a decal. Its listeners decide what the drag does.</summary>
public sealed class DecalHandle : Graphic, IPointerDown, IPointerUp
{
    const float Radius = 19, TouchSide = 52;

    [Needed] public FingerGrip Grip = null!;
    public Icon Icon = Icons.Scale;
    Glide held, focus;

    public bool IsHeld { get; private set; }

    public event Action? Pressed, Released;

    public DecalHandle() => CatchesTouches = true;

    /// <summary>Units from the upper left corner of the screen.</summary>
    public void Put(SKPoint at)
    {
        (Area.AnchorMin, Area.AnchorMax, Area.Pivot) = (At.TopLeft, At.TopLeft, At.Middle);
        (Area.AnchoredPosition, Area.SizeDelta) = (new(at.X, -at.Y), new(TouchSide));
    }

    public void PointerDown(PointerEvent e)
    {
        IsHeld = true;
        Pressed?.Invoke();
    }

    public void PointerUp(PointerEvent e)
    {
        IsHeld = false;
        Released?.Invoke();
    }

    protected override void Draw(Pen pen)
    {
        float x = pen.Width / 2, y = pen.Height / 2, radius = Radius + 3 * held.Towards(IsHeld, Motion.Press);
        pen.Shadow(SKRect.Create(x - radius, y - radius, 2 * radius, 2 * radius), Ink.Night.WithAlpha(150), radius, 12, 3);
        pen.Disc(x, y, radius, Ink.Light);
        pen.Icon(Icon, x, y, 19, Ink.Dark);
        pen.FocusRing(SKRect.Create(x - radius, y - radius, 2 * radius, 2 * radius), radius, focus.Towards(Grip.ShowsFocus, Motion.Hover));
    }
}
