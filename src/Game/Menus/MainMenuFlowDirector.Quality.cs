using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Menus;

// in the menu's first session, the game measures whether this machine is fast enough, and lowers the quality preset if it is not
public sealed partial class MainMenuFlowDirector
{
    const float QualityWarmupSeconds = 2, InitialQualitySampleSeconds = 8, ConfirmationQualitySampleSeconds = 4;
    const float QualityFrameTimeTolerance = 1.2f; // share of the time that a frame may take
    const int MaxAutomaticQualityDowngrades = 2;

    float sampledQualityFrameTime; // seconds

    IEnumerator<Wait> ValidateQuality()
    {
        if (!GameSettingsJsonHandler.CanRunAutomaticQualityValidation()) yield break;
        yield return Wait.RealSeconds(QualityWarmupSeconds);
        for (int attempt = 0; attempt < MaxAutomaticQualityDowngrades; attempt++)
        {
            yield return Wait.ForEnd(StartRoutine(SampleFrameTime(attempt == 0 ? InitialQualitySampleSeconds : ConfirmationQualitySampleSeconds)));
            if (!GameSettingsJsonHandler.CanRunAutomaticQualityValidation()) yield break; // the player has chosen a quality meanwhile
            int quality = GameSettingsJsonHandler.GetData().Quality;
            if (!IsFrameTimeOverBudget(sampledQualityFrameTime) || quality == 0) break;
            GraphicsSettingsRuntime.SetAutomaticQuality(quality - 1);
            if (attempt == 0) yield return Wait.RealSeconds(QualityWarmupSeconds);
        }
        GameSettingsJsonHandler.CompleteAutomaticQualityValidation();
    }

    IEnumerator<Wait> SampleFrameTime(float duration)
    {
        float elapsed = 0;
        int count = 0;
        while (elapsed < duration)
        {
            if (Renderer.IsSeen)
            {
                elapsed += Clock.UnscaledFrameTime;
                count++;
            }
            yield return Wait.NextFrame;
        }
        sampledQualityFrameTime = elapsed / count;
    }

    /// <summary>Does not expect more frames than the screen can show.</summary>
    public static bool IsFrameTimeOverBudget(float averageFrameTime)
    {
        int rate = DrawingSettings.FrameCap >= 1 ? DrawingSettings.FrameCap : 60;
        if (Renderer.RefreshRate > 0) rate = Math.Min(rate, Maths.RoundToInt(Renderer.RefreshRate));
        return averageFrameTime > 1f / rate * QualityFrameTimeTolerance;
    }
}
