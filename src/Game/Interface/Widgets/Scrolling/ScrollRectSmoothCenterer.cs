using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Scrolling;

/// <summary>
/// Scrolls smoothly until a chosen element is in the middle of the view, and centres it again when the view is resized. An element wider than
/// the view is aligned at its start.
/// </summary>
public sealed class ScrollRectSmoothCenterer : Component
{
    const float LeastRoom = 0.0001f; // units that must be hidden before scrolling makes sense

    public float smoothSpeed = 12;

    ScrollView _scrollRect = null!;
    Area? _chosen;
    Vector2 _target, _window;
    bool _active;

    /// <summary>Attaches itself to the scroll view on first use.</summary>
    public static void Center(ScrollView? scrollRect, Area? target, bool instant = false)
    {
        if (scrollRect == null || target == null) return;
        ExpandedTapTarget.EnsureComponent<ScrollRectSmoothCenterer>(scrollRect.Object).CenterOn(target, instant);
    }

    protected override void Created()
    {
        _scrollRect = Get<ScrollView>()!;
        _scrollRect.PullBegan += Cancel;
        _scrollRect.Shown += GiveWay;
    }

    protected override void Destroyed()
    {
        _scrollRect.PullBegan -= Cancel;
        _scrollRect.Shown -= GiveWay;
    }

    /// <summary>Stops when the focus moves to another element, which could otherwise scroll out of view.</summary>
    void GiveWay(Area element) => _active &= element == _chosen;

    public void Cancel() => _active = false;

    public void CenterOn(Area? target, bool instant = false)
    {
        if (target == null || _scrollRect.Content == null) return;
        Canvases.Layout();
        Area content = _scrollRect.Content, viewport = _scrollRect.Window;
        (_chosen, _window) = (target, viewport.Size);
        var hidden = content.Size - viewport.Size;
        var middle = content.FromScreen(target.ScreenPoint(At.Middle)) + content.Size * content.Pivot;
        middle.X -= MathF.Max(0, target.Width + 2 * Surfaces.Margin - viewport.Width) / 2;
        var (now, wanted) = (_scrollRect.NormalizedPosition, (middle - viewport.Size / 2) / hidden);

        bool movesAcross = _scrollRect.ScrollsAcross && hidden.X > LeastRoom, movesDown = _scrollRect.ScrollsDown && hidden.Y > LeastRoom;
        if (!movesAcross && !movesDown) return;
        _target = new(movesAcross ? Maths.Clamp01(wanted.X) : now.X, movesDown ? Maths.Clamp01(wanted.Y) : now.Y);
        _scrollRect.Stop();
        _active = !instant;
        if (instant) _scrollRect.NormalizedPosition = _target;
    }

    protected override void Frame()
    {
        if (_chosen != null && _scrollRect.Window.Size != _window) CenterOn(_chosen, instant: true);
        if (!_active) return;
        var position = Vector2.Lerp(_scrollRect.NormalizedPosition, _target, Maths.Clamp01(Clock.UnscaledFrameTime * smoothSpeed));
        if (Vector2.DistanceSquared(position, _target) < 1e-6f)
        {
            position = _target;
            _active = false;
        }
        _scrollRect.NormalizedPosition = position;
        _scrollRect.Stop();
    }
}
