using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Slides a row in from the right while it fades in, in real time.</summary>
public sealed class RewardRevealAnimator : Component
{
    /// <summary>The part that moves. It must be inside the row, because the row's own position is set by its column.</summary>
    public Area? slideTarget;
    public float slideDistance = 250; // units
    public float duration = 0.28f; // seconds

    Group _group = null!;
    Area _rt = null!;
    Vector2 _shownPos;
    bool _cached;

    protected override void Created() => Cache();

    void Cache()
    {
        if (_cached) return;
        _cached = true;
        _group = Get<Group>() is Group group ? group : Object.Add<Group>();
        _rt = slideTarget == null ? Area.Of(this) : slideTarget;
        _shownPos = _rt.AnchoredPosition;
    }

    public void Hide()
    {
        Cache();
        Place(0);
    }

    public IEnumerator<Wait> Play()
    {
        Cache();
        for (float t = 0; t < duration;)
        {
            t += Clock.UnscaledFrameTime;
            float k = Maths.Clamp01(t / duration);
            Place(Maths.SmoothStep(k));
            yield return Wait.NextFrame;
        }
        Complete();
    }

    public void Complete()
    {
        Cache();
        Place(1);
    }

    void Place(float part)
    {
        _group.Alpha = part;
        _rt.AnchoredPosition = _shownPos + new Vector2(slideDistance * (1 - part), 0);
    }
}
