/*
 * Makes a figure's text run to a new value in steps. Count adds the component to the figure, which
 * at once gets its start text and the colour for the whole change. Frame then turns elapsed
 * unscaled time into a step number, Show writes the text for it, and after the last step the
 * component disables itself.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Garage;

/// <summary>Animates a figure from the car's current value to the new one, green if that is better.</summary>
public sealed class FigureCount : Component
{
    const float topStatCountStartDelaySeconds = 0.15f, topStatCountDurationSeconds = 0.6f; // seconds
    const int topStatCountMaxSteps = 40;

    Figure figure = null!;
    float from, to, time;
    string unit = "", format = "";
    int steps, shown = -1;

    internal static void AnimateStatUpgradeCount(Figure figure, float from, float to, string unit, int decimals, bool isInverted)
    {
        float change = MathF.Round(to - from, decimals);
        figure.Object.Add<FigureCount>(count =>
        {
            (count.figure, count.from, count.to, count.unit, count.format) = (figure, from, to, unit, $"N{decimals}");
            // One step for each smallest unit shown: a change of 3 without decimals takes 3 steps,
            // and 12.5 with one decimal would take 125 but is cut to 40. The minimum of 1 keeps
            // Show from dividing by zero.
            count.steps = Math.Clamp((int)MathF.Ceiling(MathF.Abs(change) * MathF.Pow(10, decimals)), 1, topStatCountMaxSteps);
            count.Show(0);
        });
        figure.Gain = MathF.Sign(change) * (isInverted ? -1 : 1);
        figure.Color = figure.Gain switch { 0 => Ink.Text, > 0 => Ink.Rising, _ => Ink.Falling };
    }

    protected override void Frame()
    {
        time += Clock.UnscaledFrameTime;
        Show((int)(steps * Math.Clamp((time - topStatCountStartDelaySeconds) / topStatCountDurationSeconds, 0, 1)));
        if (shown == steps) IsEnabled = false;
    }

    void Show(int step)
    {
        if (step == shown) return;
        shown = step;
        // The last step takes the target itself, so no interpolation error shows.
        figure.Content = (step == steps ? to : from + (to - from) * step / steps).ToString(format) + unit;
    }
}

public static class FigureCounts
{
    /// <param name="isInverted">less is better</param>
    public static void Count(this Figure figure, float from, float to, string unit, int decimals = 0, bool isInverted = false) =>
        FigureCount.AnimateStatUpgradeCount(figure, from, to, unit, decimals, isInverted);
}
