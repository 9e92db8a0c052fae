using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Foundation.DeveloperTools;

public sealed class PerformanceSetup
{
    public string setupName = "";
    public List<SceneObject?> objectsToEnable = [], objectsToDisable = [];
}

/// <summary>Switches between setups of a scene at a key and shows what each costs.</summary>
public sealed class PerformanceTestManager : Component
{
    public List<PerformanceSetup> setups = [];
    public int currentSetupIndex;
    public Text? performanceText, currentModeText;
    public Key toggleKey = Key.F1; // none switches by button only
    public float updateInterval = 0.5f; // seconds

    int frames;
    float seconds;

    string SetupName => (uint)currentSetupIndex < (uint)setups.Count ? setups[currentSetupIndex].setupName : "None";

    protected override void Started() => ApplySetup(currentSetupIndex);

    public void ApplySetup(int index)
    {
        if ((uint)index >= (uint)setups.Count) return;
        currentSetupIndex = index;
        Switch(setups[index].objectsToEnable, true);
        Switch(setups[index].objectsToDisable, false);
        Log.Info($"[PerformanceTestManager] Switched to setup: {SetupName}");
        Show(0);
    }

    static void Switch(List<SceneObject?> objects, bool active)
    {
        foreach (var thing in objects)
            if (thing != null) thing.SetActive(active);
    }

    public void SwitchToNextSetup()
    {
        if (setups.Count > 0) ApplySetup((currentSetupIndex + 1) % setups.Count);
    }

    protected override void Frame()
    {
        if (toggleKey != Key.None && Devices.WasPressed(toggleKey)) SwitchToNextSetup();
        frames++;
        seconds += Clock.UnscaledFrameTime;
        if (seconds < updateInterval) return;
        Show(seconds / frames);
        (frames, seconds) = (0, 0);
    }

    void Show(float frameTime)
    {
        if (currentModeText != null) currentModeText.Content = SetupName;
        if (performanceText == null) return;
        float rate = frameTime > 0 ? 1 / frameTime : 0;
        performanceText.Content = $"<b>Setup:</b> {SetupName} (Press {toggleKey} to switch)\n"
            + FormattableString.Invariant($"<b>FPS:</b> {rate:F1}   <b>Frame:</b> {frameTime * 1000:F2} ms");
    }
}
