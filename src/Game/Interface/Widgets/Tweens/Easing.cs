/*
 * Maps linear progress to eased progress with one formula for each Ease; MiniTween.Step calls
 * Evaluate and passes the result to its apply action. Step clamps progress to 0 to 1 beforehand,
 * as most formulas here do not.
 */
namespace Kestrava.Game.Interface.Widgets.Tweens;

public enum Ease { Linear, InQuad, OutQuad, InOutQuad, InCubic, OutCubic, InOutCubic, OutBack, OutElastic, OutBounce }

/// <summary>How progress from 0 to 1 speeds up and slows down.</summary>
public static class Easing
{
    /// <summary>
    /// Makes OutBack pass its goal and return: t = 0.5 already gives about 1.09, so the animated
    /// property must tolerate values above 1.
    /// </summary>
    const float Overshoot = 1.70158f;

    public static float Evaluate(Ease ease, float t) => ease switch
    {
        Ease.InQuad => t * t,
        Ease.OutQuad => t * (2 - t),
        Ease.InOutQuad => t < 0.5f ? 2 * t * t : t * (4 - 2 * t) - 1,
        Ease.InCubic => t * t * t,
        Ease.OutCubic => (t - 1) * (t - 1) * (t - 1) + 1,
        Ease.InOutCubic => t < 0.5f ? 4 * t * t * t : (t - 1) * (2 * t - 2) * (2 * t - 2) + 1,
        Ease.OutBack => 1 + (Overshoot + 1) * (t - 1) * (t - 1) * (t - 1) + Overshoot * (t - 1) * (t - 1),
        Ease.OutElastic => t <= 0 ? 0 : t >= 1 ? 1 : MathF.Pow(2, -10 * t) * MathF.Sin((t - 0.075f) * 2 * MathF.PI / 0.3f) + 1,
        Ease.OutBounce => OutBounce(t),
        _ => t,
    };

    /// <summary>
    /// Four parabolas that meet at t = 1/d, 2/d and 2.5/d, where the value touches 1. For t = 0.5
    /// the second applies and gives 0.765625.
    /// </summary>
    public static float OutBounce(float t)
    {
        const float n = 7.5625f, d = 2.75f;
        if (t < 1 / d) return n * t * t;
        if (t < 2 / d) return n * (t - 1.5f / d) * (t - 1.5f / d) + 0.75f;
        if (t < 2.5f / d) return n * (t - 2.25f / d) * (t - 2.25f / d) + 0.9375f;
        return n * (t - 2.625f / d) * (t - 2.625f / d) + 0.984375f;
    }
}
