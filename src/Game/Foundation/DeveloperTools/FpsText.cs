/*
 * Averages the frame rate over a run of frames, adding up frames and unscaled time until the set
 * count is reached, then starting again from zero.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.DeveloperTools;

/// <summary>Shows the number of frames per second.</summary>
public sealed class FpsText : Component
{
    [Needed] public Text fpsText = null!;
    public int updateEveryXFrames = 10;
    public string format = "{0:0} FPS";

    int frames;
    float seconds;

    protected override void Enabled() => (frames, seconds) = (0, 0);

    protected override void Frame()
    {
        frames++;
        seconds += Clock.UnscaledFrameTime;
        if (frames < updateEveryXFrames) return;
        // Ten frames in 0.2 seconds give 10 / 0.2, shown as "50 FPS".
        fpsText.Content = string.Format(CultureInfo.InvariantCulture, format, frames / seconds);
        (frames, seconds) = (0, 0);
    }
}
