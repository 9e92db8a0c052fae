/*
 * Lets a tester step through named setups of a scene and read the average frame, processor and
 * graphics card times of each. Started applies the starting setup, and the key or the overlay's
 * button moves to the next through ApplySetup, which switches the listed objects. Meanwhile Frame
 * sums up timings and turns them into averages once per interval. Show writes both the setup's
 * name and the latest averages, so it runs after either changes. Averages are not cleared by a
 * switch: the interval in which it happens mixes frames of both setups.
 */
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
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

/// <summary>Switches between setups of a scene with a key or a button, and shows what each costs the processor and the graphics card.</summary>
public sealed class PerformanceTestManager : Component
{
    public List<PerformanceSetup> setups = [];
    public int currentSetupIndex;
    public Text? performanceText, currentModeText;
    public bool useTextFallback = true; // shows the figures in a corner of the screen if there is no text for them
    public Key toggleKey = Key.F1; // none switches by button only
    public float updateInterval = 0.5f; // seconds
    public bool disableVSync;
    public int targetFrameRate = -1; // frames a second; −1 leaves it as it is

    // ---- averages of the last interval
    public float _fps { get; private set; }
    public float _frameMs { get; private set; }
    public float _cpuMs { get; private set; }
    public float _gpuMs { get; private set; }
    /// <summary>
    /// A graphics card average of 0 counts as no measurement, and Show then writes "N/A".
    /// </summary>
    public bool _gpuTimingAvailable => _gpuMs > 0;

    int frames;
    float seconds, cpu, gpu; // since the last interval; milliseconds

    /// <summary>
    /// As an unsigned number a negative index becomes huge, so one comparison rejects both −1 and
    /// an index past the end. ApplySetup uses the same test.
    /// </summary>
    string SetupName => (uint)currentSetupIndex < (uint)setups.Count ? setups[currentSetupIndex].setupName : "None";

    protected override void Started()
    {
        if (disableVSync) Renderer.VerticalSync = false;
        if (targetFrameRate > 0) DrawingSettings.FrameCap = targetFrameRate;
        // Must come before Show, which writes no figures while performanceText is null; AddOverlay
        // fills that field.
        if (performanceText == null && useTextFallback) AddOverlay();
        Show();
        ApplySetup(currentSetupIndex);
    }

    protected override void Enabled() => FrameTiming.MeasuresGpu = true;
    protected override void Disabled() => FrameTiming.MeasuresGpu = false;

    public void ApplySetup(int index)
    {
        if ((uint)index >= (uint)setups.Count) return;
        currentSetupIndex = index;
        Switch(setups[index].objectsToEnable, true);
        // Disabling comes second, so an object in both lists ends up off. Objects in neither list
        // keep the state that the previous setup left them in.
        Switch(setups[index].objectsToDisable, false);
        Show();
        Log.Info($"[PerformanceTestManager] Switched to setup: {SetupName}");
    }

    static void Switch(List<SceneObject?> objects, bool active)
    {
        foreach (var thing in objects)
            if (thing != null) thing.SetActive(active);
    }

    public void SwitchToNextSetup()
    {
        // The remainder wraps around: with 3 setups, index 2 leads to (2 + 1) % 3 = 0. Without
        // setups it would divide by zero, hence the check.
        if (setups.Count > 0) ApplySetup((currentSetupIndex + 1) % setups.Count);
    }

    protected override void Frame()
    {
        if (toggleKey != Key.None && Devices.WasPressed(toggleKey)) SwitchToNextSetup();
        frames++;
        seconds += Clock.UnscaledFrameTime;
        cpu += FrameTiming.Cpu;
        gpu += FrameTiming.Gpu;
        // Once the interval is full, the sums become averages: 30 frames in 0.5 seconds give 60
        // FPS and 16.67 ms a frame. The count is at least 1 here because this frame has already
        // been added.
        if (seconds < updateInterval) return;
        (_fps, _frameMs, _cpuMs, _gpuMs) = (frames / seconds, seconds * 1000 / frames, cpu / frames, gpu / frames);
        (frames, seconds, cpu, gpu) = (0, 0, 0, 0);
        Show();
    }

    void Show()
    {
        if (currentModeText != null) currentModeText.Content = SetupName;
        if (performanceText == null) return;
        string card = _gpuTimingAvailable ? FormattableString.Invariant($"{_gpuMs:F2} ms") : "N/A";
        performanceText.Content = $"<b>Setup:</b> {SetupName} (Press {toggleKey} to switch)\n"
            + FormattableString.Invariant($"<b>FPS:</b> {_fps:F1}   <b>Frame:</b> {_frameMs:F2} ms\n<b>CPU:</b> {_cpuMs:F2} ms\n<b>GPU:</b> {card}");
    }

    void AddOverlay()
    {
        var box = Canvas.New("Performance", parent: Object).Area.Child("Box").Hang(At.TopLeft, 350, 150, x: 10, y: 10);
        var shade = box.Child<Image>("Shade");
        (shade.Color, shade.Area.IgnoresLayout) = (new(0, 0, 0, 150), true);
        shade.Area.Fill();
        performanceText = box.Child<Text>("Figures");
        (performanceText.Align, performanceText.AlignDown) = (0, 0);
        performanceText.Area.Hang(At.TopLeft, 330, 100, x: 10, y: 8);
        var next = box.Child<Button>("Next");
        next.Area.Hang(At.BottomLeft, 330, 30, x: 10, y: 8);
        next.Area.Child<Text>().Content = "Next Mode (Switch Setup)";
        next.Clicked += SwitchToNextSetup;
    }
}
