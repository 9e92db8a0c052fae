using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Interface;

/// <summary>A window onto larger content, which is dragged by finger or mouse, keeps moving and stops softly. The mouse wheel scrolls it too.</summary>
[ExecutionOrder(-10)]
public sealed class ScrollView : Component, IPointerDown, IPointerDrag, IPointerScroll
{
    const float NotchLength = 64;   // units of one notch of the wheel
    const float NotchAcross = 1 / 6f; // of the window's width: a row of cards is long, and shows only a few of them at once
    const double StillAfter = 0.1; // seconds
    const float ReadableSpeed = 120; // units a second
    const float Deceleration = 0.06f; // part of the speed that is left after a second
    const float Overshoot = 0.35f;  // how far content follows the finger beyond its end
    const float ReturnTime = 0.1f, FastestReturn = 1e5f; // seconds, units a second

    Vector2 lastPosition;
    Vector2 returning;
    double movedAt;
    bool isPulled;
    Area? justShown;
    bool isShownCentred;

    [Needed] public Area Content = null!;

    /// <summary>If null, the element itself.</summary>
    public Area? Viewport;

    public bool ScrollsAcross, ScrollsDown = true;
    public bool HasInertia = true;

    /// <summary>Units a second, y up.</summary>
    public Vector2 Velocity;

    /// <summary>The content has moved.</summary>
    public event Action? Moved;
    public event Action? PullBegan;
    public event Action? PullEnded;

    /// <summary>An element is scrolled into view, for example because it got the focus.</summary>
    public event Action<Area>? Shown;

    public Area Window => Viewport != null ? Viewport : Area.Of(this);

    /// <summary>Content that does not fit, in units.</summary>
    public Vector2 Hidden => Vector2.Max(Content.Size - Window.Size, Vector2.Zero);

    /// <summary>0 is the left and lower end, 1 the right and upper one. Content that fits is at 0, 1.</summary>
    public Vector2 NormalizedPosition
    {
        get
        {
            var (hidden, start) = (Hidden, Start);
            return new(hidden.X > 0 ? -start.X / hidden.X : 0, hidden.Y > 0 ? 1 - start.Y / hidden.Y : 1);
        }
        set
        {
            var hidden = Hidden;
            MoveTo(new(ScrollsAcross ? -Maths.Clamp01(value.X) * hidden.X : Start.X, ScrollsDown ? (1 - Maths.Clamp01(value.Y)) * hidden.Y : Start.Y));
        }
    }

    public void Stop() => Velocity = Vector2.Zero;

    /// <summary>Whether it moves too fast to hit anything on it.</summary>
    internal bool IsFast => !isPulled && Velocity.Length() > ReadableSpeed;

    /// <summary>Scrolls to the beginning, for new content.</summary>
    public void Rewind()
    {
        Stop();
        NormalizedPosition = new(0, 1);
    }

    /// <summary>How far the content's upper left corner lies from the window's, x to the right, y up.</summary>
    Vector2 Start => Content.AnchoredPosition + new Vector2(-Content.Size.X * Content.Pivot.X, Content.Size.Y * (1 - Content.Pivot.Y))
        + Window.Size * (new Vector2(Content.AnchorMin.X, Content.AnchorMin.Y - 1) + (Content.AnchorMax - Content.AnchorMin) * Content.Pivot);

    bool MoveTo(Vector2 start)
    {
        var change = start - Start;
        if (change.LengthSquared() < 1e-8f) return false;
        Content.AnchoredPosition += change;
        Moved?.Invoke();
        return true;
    }

    /// <summary>Limits a position to the ends of the content.</summary>
    Vector2 Kept(Vector2 start)
    {
        var hidden = Hidden;
        return new(ScrollsAcross ? Math.Clamp(start.X, -hidden.X, 0) : start.X, ScrollsDown ? Math.Clamp(start.Y, 0, hidden.Y) : start.Y);
    }

    public void PointerDown(PointerEvent e) => Velocity = Vector2.Zero;

    public void DragBegan(PointerEvent e)
    {
        isPulled = true;
        lastPosition = Window.FromScreen(e.Position);
        PullBegan?.Invoke();
    }

    public void Dragged(PointerEvent e)
    {
        var position = Window.FromScreen(e.Position);
        var move = (position - lastPosition) * new Vector2(ScrollsAcross ? 1 : 0, ScrollsDown ? 1 : 0);
        (lastPosition, movedAt) = (position, Clock.UnscaledTime);
        var (now, kept) = (Start, Kept(Start));
        if (now.X != kept.X) move.X *= Overshoot;
        if (now.Y != kept.Y) move.Y *= Overshoot;
        MoveTo(now + move);
        if (Clock.UnscaledFrameTime > 0) Velocity = Vector2.Lerp(Velocity, move / Clock.UnscaledFrameTime, 0.5f);
    }

    public void DragEnded(PointerEvent e)
    {
        isPulled = false;
        bool isHeldStill = Clock.UnscaledTime > movedAt + StillAfter; // so it was not a swipe
        if (!HasInertia || isHeldStill) Velocity = Vector2.Zero;
        PullEnded?.Invoke();
    }

    public void Scrolled(PointerEvent e) => Step(e.Wheel);

    /// <param name="notches">of a wheel, positive towards the beginning</param>
    /// <returns>false at the end</returns>
    public bool Step(float notches)
    {
        Velocity = Vector2.Zero;
        return MoveTo(Kept(Start + notches * (ScrollsDown ? new Vector2(0, -NotchLength) : new Vector2(NotchAcross * Window.Width, 0))));
    }

    protected internal override void Frame()
    {
        if (isPulled || Content.Size == Vector2.Zero) return;
        if (justShown != null) Reveal(justShown);
        justShown = null;
        float time = Clock.UnscaledFrameTime;
        var start = Start + Velocity * time;
        Velocity *= MathF.Pow(Deceleration, time);
        if (Velocity.LengthSquared() < 16) Velocity = Vector2.Zero;

        var kept = Kept(start);
        if (kept != start)
        {
            Velocity = Vector2.Zero;
            start.X = Maths.SmoothDamp(start.X, kept.X, ref returning.X, ReturnTime, FastestReturn, time);
            start.Y = Maths.SmoothDamp(start.Y, kept.Y, ref returning.Y, ReturnTime, FastestReturn, time);
            if (Vector2.Distance(start, kept) < 0.3f) start = kept;
        }
        else returning = Vector2.Zero;
        MoveTo(start);
    }

    /// <summary>Scrolls just far enough to show a whole element, even one that gets its place only with the next layout.</summary>
    /// <param name="isCentred">in the middle, with its neighbours on both sides</param>
    public void Show(Area element, bool isCentred = false)
    {
        (justShown, isShownCentred) = (element, isCentred);
        Shown?.Invoke(element);
        if (!isCentred) Reveal(element); // before the next layout, its place is not final, and centring it now would miss the middle
    }

    void Reveal(Area element)
    {
        Vector2 low = Window.FromScreen(element.ScreenPoint(Vector2.Zero)) + Window.Size * Window.Pivot, high = low + element.Size;
        var move = new Vector2(Gap(low.X, high.X, Window.Width), Gap(low.Y, high.Y, Window.Height));
        Velocity = Vector2.Zero;
        MoveTo(Kept(Start + move * new Vector2(ScrollsAcross ? 1 : 0, ScrollsDown ? 1 : 0)));

        float Gap(float low, float high, float room) => isShownCentred ? (room - low - high) / 2 : low < 0 ? -low : high > room ? room - high : 0;
    }

    protected internal override void Disabled()
    {
        isPulled = false;
        Velocity = Vector2.Zero;
    }
}
