namespace Kestrava.Game.Interface.Widgets.Tweens;

/// <summary>What a tween does when it begins again. Incremental does the same as Restart: nothing adds up from loop to loop.</summary>
public enum LoopType { Restart, Yoyo, Incremental }

/// <summary>Drives one value from 0 to 1 and hands it, eased, to whoever writes the animated property. It runs once it is registered.</summary>
public sealed class MiniTween(float duration, Action<float> apply, Func<bool>? isValid = null, object? target = null)
{
    const float ShortestDuration = 0.0001f;

    readonly float duration = MathF.Max(duration, ShortestDuration);
    float delay, elapsed;
    Ease ease = Ease.Linear;
    int loops = 1, completedLoops;
    LoopType loopType;
    Action? onComplete, onStepComplete;
    bool killed;

    internal bool IgnoresTimeScale { get; private set; }

    /// <summary>The object that it animates; only used to find tweens by object.</summary>
    internal object? Target => target;

    public bool isValidTarget => isValid is null || isValid();

    public MiniTween SetEase(Ease e)
    {
        ease = e;
        return this;
    }

    /// <summary>Seconds before the first loop.</summary>
    public MiniTween SetDelay(float d)
    {
        delay = MathF.Max(0, d);
        return this;
    }

    /// <summary>A negative count loops for ever.</summary>
    public MiniTween SetLoops(int count, LoopType type = LoopType.Restart)
    {
        (loops, loopType) = (count, type);
        return this;
    }

    public MiniTween SetIgnoreTimeScale(bool ignore)
    {
        IgnoresTimeScale = ignore;
        return this;
    }

    public MiniTween OnComplete(Action cb)
    {
        onComplete = cb;
        return this;
    }

    /// <summary>Each time a loop ends, the last one included.</summary>
    public MiniTween OnStepComplete(Action cb)
    {
        onStepComplete = cb;
        return this;
    }

    /// <summary>Ends it without telling anybody, at its end value when asked.</summary>
    public void Kill(bool complete = false)
    {
        if (killed) return;
        if (complete && isValidTarget) apply(1);
        killed = true;
    }

    /// <summary>True when it is finished. At most one loop ends in a step.</summary>
    internal bool Step(float dt)
    {
        if (killed || !isValidTarget) return true;
        if (delay > 0)
        {
            delay -= dt;
            if (delay > 0) return false;
            dt = -delay;
            delay = 0;
        }
        elapsed += dt;
        float progress = Math.Clamp(elapsed / duration, 0, 1);
        if (loopType == LoopType.Yoyo && completedLoops % 2 == 1) progress = 1 - progress;
        apply(Easing.Evaluate(ease, progress));
        if (elapsed < duration) return false;

        completedLoops++;
        onStepComplete?.Invoke();
        if (loops < 0 || completedLoops < loops)
        {
            elapsed -= duration;
            return false;
        }
        onComplete?.Invoke();
        return true;
    }
}
