using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Interface.Widgets.Tweens;

/// <summary>Shrinks an element while it is pressed, then lets it spring back.</summary>
public sealed class ButtonPressFeedback : Component, IPointerDown, IPointerUp
{
    const float PunchDuration = 0.25f; // seconds

    public float pressScale = 0.97f, duration = 0.1f, releasePunch = 0.05f;

    Vector3 _baseScale;

    protected override void Created() => _baseScale = Transform.LocalScale;

    protected override void Disabled()
    {
        Transform.KillTweens();
        Transform.LocalScale = _baseScale;
    }

    public void PointerDown(PointerEvent e)
    {
        Transform.KillTweens();
        Transform.TweenScale(_baseScale * pressScale, duration).SetEase(Ease.OutQuad);
    }

    public void PointerUp(PointerEvent e) => Release(Transform, _baseScale, releasePunch, duration);

    /// <summary>Returns to the given scale, with a punch if there is one.</summary>
    internal static MiniTween Release(Transform transform, Vector3 scale, float punch, float duration)
    {
        transform.KillTweens();
        if (punch <= 0) return transform.TweenScale(scale, duration).SetEase(Ease.OutQuad);
        transform.LocalScale = scale;
        return transform.PunchScale(punch, PunchDuration);
    }
}
