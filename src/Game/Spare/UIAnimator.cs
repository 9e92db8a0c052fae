/*
 * Runs an endless tween on an element and interrupts it with a short change of scale when the
 * element is pressed. Created records the resting scale, position and angles, and the idle tweens
 * are built on these, not on the current values. PlayIdle first goes through StopIdle, which puts
 * the resting values back, so repeated starts do not add up.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets.Tweens;

namespace Kestrava.Game.Spare;

/// <summary>Gives an element a gentle idle animation, and a reaction when it is pressed.</summary>
public sealed class UIAnimator : Component, IPointerDown, IPointerUp
{
    public enum IdleAnim { None, Pulse, Bob, Sway, Blink }

    public IdleAnim idle = IdleAnim.Pulse;
    public bool playOnEnable = true;
    public float loopDuration = 1.1f; // seconds in each direction
    public Ease loopEase = Ease.InOutQuad;

    /// <summary>Pulse: extra scale. Bob: units upwards. Sway: degrees. Blink: the lowest alpha.</summary>
    public float amount = 0.04f;

    public bool pressFeedback = true;
    public float pressScale = 0.97f, pressDuration = 0.1f, releasePunch = 0.05f;

    Area? _rect;
    Group? _cg;
    Vector3 _baseScale, _baseEuler;
    Vector2 _baseAnchoredPos;

    protected override void Created()
    {
        _rect = Get<Area>();
        _baseScale = Transform.LocalScale;
        if (_rect != null) _baseAnchoredPos = _rect.AnchoredPosition;
        _baseEuler = Maths.ToEuler(Transform.LocalRotation);
        // The group is looked up or added only if Blink is chosen at creation; without it PlayIdle
        // has no tween for Blink.
        if (idle == IdleAnim.Blink) _cg = Get<Group>() is Group group ? group : Object.Add<Group>();
    }

    protected override void Enabled()
    {
        if (playOnEnable) PlayIdle();
    }

    protected override void Disabled() => StopIdle();

    public void PlayIdle()
    {
        StopIdle();
        var tween = idle switch
        {
            IdleAnim.Pulse => Transform.TweenScale(_baseScale * (1 + amount), loopDuration),
            IdleAnim.Bob when _rect != null => _rect.TweenAnchorPos(_baseAnchoredPos + new Vector2(0, amount), loopDuration),
            IdleAnim.Sway => Transform.TweenLocalRotate(_baseEuler + new Vector3(0, 0, amount), loopDuration),
            IdleAnim.Blink when _cg != null => _cg.TweenFade(Maths.Clamp01(amount), loopDuration),
            _ => null,
        };
        // The loop runs there and back without end, so 1.1 seconds each way make a cycle of 2.2.
        // The tween is null for None or when the needed component is missing.
        tween?.SetEase(loopEase).SetLoops(-1, LoopType.Yoyo);
    }

    public void StopIdle()
    {
        Transform.KillTweens();
        if (_cg != null) _cg.KillTweens();
        Transform.LocalScale = _baseScale;
        if (_rect != null) _rect.AnchoredPosition = _baseAnchoredPos;
        Transform.LocalRotation = Maths.Euler(_baseEuler);
        // Alpha returns to 1, not to a recorded value.
        if (_cg != null) _cg.Alpha = 1;
    }

    public void ResumeIdle()
    {
        // The release tween calls this when it completes, and by then the element may have been
        // disabled.
        if (IsActiveAndEnabled && idle != IdleAnim.None) PlayIdle();
    }

    public void PointerDown(PointerEvent e)
    {
        if (!pressFeedback) return;
        // The idle pulse would otherwise go on writing the same scale as the press.
        Transform.KillTweens();
        Transform.TweenScale(_baseScale * pressScale, pressDuration).SetEase(Ease.OutQuad);
    }

    public void PointerUp(PointerEvent e)
    {
        if (!pressFeedback) return;
        ButtonPressFeedback.Release(Transform, _baseScale, releasePunch, pressDuration).OnComplete(ResumeIdle);
    }
}
