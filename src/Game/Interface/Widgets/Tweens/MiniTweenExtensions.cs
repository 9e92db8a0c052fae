/*
 * Turns changes of position, rotation, scale, opacity and colour into tweens. Each method reads
 * the current value at the call and wraps the way to the end value in a function of progress p.
 * Start registers that function with MiniTweenRunner, which steps it every frame. The target given
 * there is what KillTweens later compares, so a tween is ended through the object it was
 * registered under.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Tweens;

/// <summary>The common tweens. Each starts at the current value, and simply stops when its object is destroyed.</summary>
public static class MiniTweenExtensions
{
    public static MiniTween TweenScale(this Transform transform, Vector3 to, float duration)
    {
        var from = transform.LocalScale;
        return Start(transform, duration, p => transform.LocalScale = from + (to - from) * p);
    }

    public static MiniTween TweenScale(this Transform transform, float to, float duration) => transform.TweenScale(new Vector3(to), duration);

    public static MiniTween TweenLocalMove(this Transform transform, Vector3 to, float duration)
    {
        var from = transform.LocalPosition;
        return Start(transform, duration, p => transform.LocalPosition = from + (to - from) * p);
    }

    /// <param name="to">Degrees about x, y and z.</param>
    public static MiniTween TweenLocalRotate(this Transform transform, Vector3 to, float duration)
    {
        Quaternion from = transform.LocalRotation, end = Maths.Euler(to);
        // Slerp takes the shorter arc: from 0 to 270 degrees about z it turns 90 backwards.
        // TweenRotateZ can make full turns.
        return Start(transform, duration, p => transform.LocalRotation = Quaternion.Slerp(from, end, p));
    }

    /// <summary>Turns by a number of degrees about the z axis.</summary>
    public static MiniTween TweenRotateZ(this Transform transform, float degrees, float duration)
    {
        float from = Maths.ToEuler(transform.LocalRotation).Z;
        return Start(transform, duration, p =>
        {
            // x and y are read anew at each step, so only z is driven. From 30 with degrees 360, p
            // = 0.5 gives 210.
            var now = Maths.ToEuler(transform.LocalRotation);
            transform.LocalRotation = Maths.Euler(now.X, now.Y, from + degrees * p);
        });
    }

    public static MiniTween TweenAnchorPos(this Area area, Vector2 to, float duration)
    {
        var from = area.AnchoredPosition;
        // Registered under the area's transform, so KillTweens on that transform ends this too.
        return Start(area.Transform, duration, p => area.AnchoredPosition = from + (to - from) * p);
    }

    public static MiniTween TweenFade(this Group group, float to, float duration)
    {
        float from = group.Alpha;
        return Start(group, duration, p => group.Alpha = from + (to - from) * p);
    }

    public static MiniTween TweenFade(this Graphic graphic, float to, float duration)
    {
        var start = graphic.Color;
        float from = start.Alpha / 255f;
        // The whole starting colour is written back with a new alpha, which undoes a change of hue
        // made meanwhile. Opaque to 0.5 ends at alpha 128.
        return Start(graphic, duration, p => graphic.Color = start.WithAlpha(Channel((from + (to - from) * p) * 255)));
    }

    public static MiniTween TweenColor(this Graphic graphic, SKColor to, float duration)
    {
        var from = graphic.Color;
        // Alpha is blended too, so this competes with TweenFade on the same graphic.
        return Start(graphic, duration, p => graphic.Color =
            new(Between(from.Red, to.Red, p), Between(from.Green, to.Green, p), Between(from.Blue, to.Blue, p), Between(from.Alpha, to.Alpha, p)));
    }

    /// <summary>Grows for a moment, then returns to its size.</summary>
    public static MiniTween PunchScale(this Transform transform, float strength, float duration)
    {
        var scale = transform.LocalScale;
        // The factor 1 - p makes the swing fade and end exactly at the captured scale. Strength
        // 0.2 gives 1.1 times the size at p = 0.5.
        return Start(transform, duration, p => transform.LocalScale = scale * (1 + MathF.Sin(p * MathF.PI) * strength * (1 - p)));
    }

    public static void KillTweens(this Transform transform, bool complete = false) => MiniTweenRunner.KillAllOf(transform, complete);
    public static void KillTweens(this Component component, bool complete = false) => MiniTweenRunner.KillAllOf(component, complete);

    static MiniTween Start(Transform transform, float duration, Action<float> apply) => Start(transform, transform.Object, duration, apply);
    static MiniTween Start(Component component, float duration, Action<float> apply) => Start(component, component, duration, apply);

    /// <summary>
    /// Life decides when the tween stops, target only how it is found.
    /// </summary>
    static MiniTween Start(object target, EngineObject life, float duration, Action<float> apply) =>
        MiniTweenRunner.Instance.Register(new(duration, apply, () => life != null, target));

    static byte Between(byte from, byte to, float p) => Channel(from + (to - from) * p);
    /// <summary>
    /// Adding 0.5 makes the cast round instead of cutting off; clamping first keeps 255.5 from
    /// leaving the byte range.
    /// </summary>
    static byte Channel(float value) => (byte)Math.Clamp(value + 0.5f, 0, 255);
}
