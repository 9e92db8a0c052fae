namespace Kestrava.Game.Interface.Widgets.Tweens;

/// <summary>What a tween does when a new loop begins. Incremental is the same as Restart: nothing adds up from loop to loop.</summary>
public enum LoopType { Restart, Yoyo, Incremental }

/// <summary>Moves a value from 0 to 1, and passes it, eased, to the code that sets the animated property. It runs once it is registered.</summary>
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

    /// <summary>Called at the end of every loop, including the last.</summary>
    public MiniTween OnStepComplete(Action cb)
    {
        onStepComplete = cb;
        return this;
    }

    /// <summary>Stops the tween without calling its callbacks. With <paramref name="complete"/> it jumps to its end value first.</summary>
    public void Kill(bool complete = false)
    {
        if (killed) return;
        if (complete && isValidTarget) apply(1);
        killed = true;
    }

    /// <summary>Returns true when the tween is finished. At most one loop ends in a step.</summary>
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
