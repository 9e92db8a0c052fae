using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>
/// The rectangle of an interface element. It is placed between two anchors, points of its parent from 0, 0 (lower left) to 1, 1 (upper right); y runs up. Where
/// the anchors coincide on an axis, the element has its own size there, and a size of 0 means: as large as the content needs. Inside a row, column or grid the
/// anchors are ignored.
/// </summary>
public sealed class Area : Component
{
    const float Jump = 0.4f; // of its own size; from there on a press may hit its neighbour

    Vector2 anchorMin = new(0.5f), anchorMax = new(0.5f), pivot = new(0.5f), anchoredPosition, sizeDelta;

    // found by the last layout
    internal Vector2 Found;
    internal Matrix3x2 ToScreen = Matrix3x2.Identity; // from units around the pivot, y up, to pixels, y down
    internal bool IsFarAside; // far outside the visible part of a list: it is placed, but its content is not laid out
    long measured = -1;
    float contentWidth, contentHeight, heightFor = -1;
    bool hasFailed;

    /// <summary>When its row or column last moved it to where a neighbour was, for example because one above it has gone.</summary>
    internal double JumpedAt { get; private set; } = double.NegativeInfinity;

    public Vector2 AnchorMin { get => anchorMin; set => anchorMin = value; }
    public Vector2 AnchorMax { get => anchorMax; set => anchorMax = value; }

    /// <summary>The point of the element that is positioned, and around which it rotates and scales.</summary>
    public Vector2 Pivot { get => pivot; set => pivot = value; }

    /// <summary>From the anchors to the pivot.</summary>
    public Vector2 AnchoredPosition { get => anchoredPosition; set => anchoredPosition = value; }

    /// <summary>How much larger than the space between its anchors the element is.</summary>
    public Vector2 SizeDelta { get => sizeDelta; set => sizeDelta = value; }

    /// <summary>From the lower anchor to the lower left corner.</summary>
    public Vector2 OffsetMin
    {
        get => anchoredPosition - sizeDelta * pivot;
        set
        {
            var change = value - OffsetMin;
            sizeDelta -= change;
            anchoredPosition += change * (Vector2.One - pivot);
        }
    }

    /// <summary>From the upper anchor to the upper right corner.</summary>
    public Vector2 OffsetMax
    {
        get => anchoredPosition + sizeDelta * (Vector2.One - pivot);
        set
        {
            var change = value - OffsetMax;
            sizeDelta += change;
            anchoredPosition += change * pivot;
        }
    }

    /// <summary>Share of the space that is left over, or missing, in a row or column.</summary>
    public float Grow;

    /// <summary>In a row or column that is too short, this item is shortened first.</summary>
    public bool GivesWay;

    /// <summary>For an element that fills its parent: in a narrower one it sticks out, so that a <see cref="ScrollView"/> can scroll it.</summary>
    public float LeastWidth;

    /// <summary>Is placed by its anchors even if its parent is a row, column or grid.</summary>
    public bool IgnoresLayout;

    /// <summary>In units, as the last layout found it.</summary>
    public Vector2 Size => Found;
    public float Width => Found.X;
    public float Height => Found.Y;

    /// <summary>Sets the element's size and keeps its anchors.</summary>
    public void SetSize(float width, float height)
    {
        var between = Object.Parent is SceneObject above && above.Get<Area>() is Area parent ? parent.Found * (anchorMax - anchorMin) : Vector2.Zero;
        sizeDelta = new Vector2(width, height) - between;
    }

    // ---- placing in one call

    /// <summary>
    /// Places the element at a corner, an edge or the middle of its parent, see <see cref="At"/>. Distances run inwards, and from the middle to the right and
    /// up.
    /// </summary>
    public Area Hang(Vector2 on, float width = 0, float height = 0, float x = 0, float y = 0)
    {
        anchorMin = anchorMax = pivot = on;
        anchoredPosition = new(on.X == 1 ? -x : x, on.Y == 1 ? -y : y);
        sizeDelta = new(width, height);
        return this;
    }

    /// <summary>Covers its parent except for these margins.</summary>
    public Area Fill(float left = 0, float top = 0, float right = 0, float bottom = 0)
    {
        (anchorMin, anchorMax) = (Vector2.Zero, Vector2.One);
        (OffsetMin, OffsetMax) = (new(left, bottom), new(-right, -top));
        return this;
    }

    /// <summary>Fills its parent from left to right, at the top (1), in the middle (0.5) or at the bottom (0).</summary>
    public Area Band(float on, float height = 0, float left = 0, float right = 0, float y = 0)
    {
        (anchorMin, anchorMax, pivot) = (new(0, on), new(1, on), new(0.5f, on));
        anchoredPosition = new((left - right) / 2, on == 1 ? -y : y);
        sizeDelta = new(-left - right, height);
        return this;
    }

    /// <summary>The same from top to bottom, at the left (0), in the middle (0.5) or at the right (1).</summary>
    public Area Pillar(float on, float width = 0, float top = 0, float bottom = 0, float x = 0)
    {
        (anchorMin, anchorMax, pivot) = (new(on, 0), new(on, 1), new(on, 0.5f));
        anchoredPosition = new(on == 1 ? -x : x, (bottom - top) / 2);
        sizeDelta = new(width, -top - bottom);
        return this;
    }

    // ---- children

    /// <summary>A new element on top of the others in this one.</summary>
    public Area Child(string name) => new SceneObject(name, Object).Add<Area>();

    /// <summary>A new element with one component, named like it. <paramref name="prepare"/> runs before the component's hooks.</summary>
    public T Child<T>(string? name = null, Action<T>? prepare = null) where T : Component, new() => Child(name ?? typeof(T).Name).Object.Add(prepare);

    /// <summary>The area of a component's object, which gets one if it has none.</summary>
    public static Area Of(Component component) => Of(component.Object);
    public static Area Of(SceneObject element) => element.Get<Area>() is Area area ? area : element.Add<Area>();

    public void Clear()
    {
        foreach (var child in Object.Children.ToArray()) child.Destroy();
    }

    // ---- points

    /// <summary>From pixels to units around the pivot, y up.</summary>
    public Vector2 FromScreen(Vector2 pixels) => Matrix3x2.Invert(ToScreen, out var back) ? Vector2.Transform(pixels, back) : Vector2.Zero;

    /// <summary>Where on the element a pixel lies: 0, 0 is the lower left corner, 1, 1 the upper right one.</summary>
    public Vector2 PartAt(Vector2 pixels) => Found.X <= 0 || Found.Y <= 0 ? Vector2.Zero : FromScreen(pixels) / Found + pivot;

    /// <summary>The pixel of a point between 0, 0 (lower left) and 1, 1 (upper right).</summary>
    public Vector2 ScreenPoint(Vector2 part) => Vector2.Transform((part - pivot) * Found, ToScreen);

    /// <summary>Whether a pixel lies on the element. False if the element is not on the screen at all, such as a sign in the world behind the camera.</summary>
    public bool Contains(Vector2 pixels)
    {
        var part = PartAt(pixels);
        return Found.X > 0 && Found.Y > 0 && ToScreen.GetDeterminant() != 0 && part is { X: >= 0 and < 1, Y: >= 0 and < 1 };
    }

    // ---- layout

    /// <summary>How wide the content would like to be.</summary>
    internal float ContentWidth
    {
        get
        {
            Measure();
            return contentWidth;
        }
    }

    /// <summary>How high the content is at a width.</summary>
    internal float ContentHeight(float width)
    {
        Measure();
        if (heightFor == width) return contentHeight;
        heightFor = width;
        contentHeight = 0;
        foreach (var component in Object.Components)
            if (component is IContent content && component.IsEnabled) contentHeight = MathF.Max(contentHeight, content.HeightAt(width));
        return contentHeight;
    }

    void Measure()
    {
        if (measured == Canvases.LayoutPass || IsFarAside && measured >= 0) return; // what is far outside is measured again when it comes near
        measured = Canvases.LayoutPass;
        heightFor = -1;
        contentWidth = 0;
        foreach (var component in Object.Components)
            if (component is IContent content && component.IsEnabled) contentWidth = MathF.Max(contentWidth, content.NaturalWidth);
    }

    /// <summary>The width that it requests from a row or column.</summary>
    internal float WantedWidth => sizeDelta.X > 0 ? sizeDelta.X : ContentWidth;
    internal float WantedHeight(float width) => sizeDelta.Y > 0 ? sizeDelta.Y : ContentHeight(width);

    /// <summary>Places the element between its anchors.</summary>
    internal void HangIn(Area parent)
    {
        var between = parent.Found * (anchorMax - anchorMin);
        float width = anchorMin.X == anchorMax.X && sizeDelta.X == 0 ? ContentWidth : MathF.Max(LeastWidth, between.X + sizeDelta.X);
        float height = anchorMin.Y == anchorMax.Y && sizeDelta.Y == 0 ? ContentHeight(width) : between.Y + sizeDelta.Y;
        var anchor = parent.Found * (anchorMin + (anchorMax - anchorMin) * pivot - parent.pivot);
        Take(anchor + anchoredPosition, new(width, height));
    }

    /// <summary>Takes the place given by its layout group: the lower left corner, relative to the parent's lower left corner.</summary>
    internal void TakeFrom(Area parent, Vector2 corner, Vector2 size)
    {
        var (before, hadPlace) = (Transform.LocalPosition, Found != Vector2.Zero);
        Take(corner + size * pivot - parent.Found * parent.pivot, size);
        var move = Vector3.Abs(Transform.LocalPosition - before);
        if (hadPlace && (move.X > size.X * Jump || move.Y > size.Y * Jump)) JumpedAt = Clock.UnscaledTime;
    }

    void Take(Vector2 place, Vector2 size)
    {
        Found = size;
        var position = new Vector3(place, Transform.LocalPosition.Z);
        if (Transform.LocalPosition != position) Transform.LocalPosition = position;
    }

    /// <summary>Lays out everything below. An exception, such as in one of the texts, must not end the game.</summary>
    internal void ArrangeSafely()
    {
        try
        {
            Arrange();
        }
        catch (Exception fault)
        {
            if (!hasFailed) Log.Fault(this, fault); // once, not sixty times a second
            hasFailed = true;
        }
    }

    /// <summary>Places everything below, then tells each element where it is on the screen.</summary>
    /// <param name="window">the visible part of a list and as much again on each side, in pixels; what lies outside is not laid out</param>
    void Arrange(SKRect? window = null)
    {
        LayoutGroup? group = null;
        foreach (var component in Object.Components)
            if (component is LayoutGroup { IsEnabled: true } found) group = found;
            else if (component is Clip { IsEnabled: true })
            {
                var seen = BoundsOnScreen;
                window = SKRect.Inflate(seen, seen.Width, seen.Height);
            }
        if (group != null) group.Place(this);

        foreach (var element in Object.ChildList)
        {
            if (!element.IsActiveSelf || element.Get<Area>() is not Area child) continue;
            if (group == null || child.IgnoresLayout) child.HangIn(this);
            child.ToScreen = child.ToParent() * ToScreen;
            child.IsFarAside = window is { } near && !near.IntersectsWith(child.BoundsOnScreen);
            if (!child.IsFarAside) child.Arrange(window);
        }
    }

    internal SKRect BoundsOnScreen
    {
        get
        {
            Vector2 a = ScreenPoint(Vector2.Zero), b = ScreenPoint(Vector2.One), c = ScreenPoint(Vector2.UnitX), d = ScreenPoint(Vector2.UnitY);
            Vector2 low = Vector2.Min(Vector2.Min(a, b), Vector2.Min(c, d)), high = Vector2.Max(Vector2.Max(a, b), Vector2.Max(c, d));
            return new(low.X, low.Y, high.X, high.Y);
        }
    }

    Matrix3x2 ToParent()
    {
        var (position, scale, turn) = (Transform.LocalPosition, Transform.LocalScale, Transform.LocalRotation);
        if (turn.IsIdentity) return new(scale.X, 0, 0, scale.Y, position.X, position.Y);
        Vector3 right = Vector3.Transform(Vector3.UnitX, turn) * scale.X, up = Vector3.Transform(Vector3.UnitY, turn) * scale.Y;
        return new(right.X, right.Y, up.X, up.Y, position.X, position.Y);
    }
}

/// <summary>Corners, edges and the middle of an element.</summary>
public static class At
{
    public static readonly Vector2 TopLeft = new(0, 1), Top = new(0.5f, 1), TopRight = new(1, 1);
    public static readonly Vector2 Left = new(0, 0.5f), Middle = new(0.5f, 0.5f), Right = new(1, 0.5f);
    public static readonly Vector2 BottomLeft = new(0, 0), Bottom = new(0.5f, 0), BottomRight = new(1, 0);
}

/// <summary>A component that knows how much room it needs: texts, rows, widgets with a label.</summary>
public interface IContent
{
    float NaturalWidth { get; }
    float HeightAt(float width);
}
