using System.Runtime;
using Kestrava.Engine.Content;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Menus.Loading;

/// <summary>
/// Covers the change from one scene to the next. Its bar creeps forward by itself, never goes back, and slides to its end when the load is complete.
/// </summary>
[OnlyOne]
public sealed class LoadingScreenSingleton : Component
{
    const float Full = 0.999f;
    const float LongestStep = 0.05f; // seconds; after a long frame the scene behind needs a few more frames to settle

    public static LoadingScreenSingleton? Instance => Only<LoadingScreenSingleton>.Living;

    /// <summary>The object that is shown and hidden.</summary>
    [Needed] public SceneObject canvas = null!;
    /// <summary>The parts that show the progress.</summary>
    public SceneObject? figures;
    public RoadBar? fillImage;
    public bool isVisible;
    public bool enableLoadingScreens = true;
    public float startFill = 0.08f;
    public float fillSmoothing = 6, completionSmoothing = 24; // a second
    public float trickleSpeed = 0.12f, trickleCap = 0.9f;

    float _targetFill, _currentFill;
    bool _completing;

    protected override void Created()
    {
        SceneLoader.KeepAlive(Object);
        _targetFill = startFill;
        ShowFill(startFill);
        canvas.SetActive(isVisible);
    }

    public void Show()
    {
        if (!enableLoadingScreens) return;
        if (!isVisible)
        {
            _completing = false;
            _targetFill = startFill;
            ShowFill(startFill);
        }
        SetVisible(true);
    }

    public void SetProgress(float normalized) => _targetFill = MathF.Max(_targetFill, Maths.Clamp01(normalized));

    /// <summary>Loading has failed: hides the progress, and leaves only the picture behind the error message.</summary>
    public void GiveUp()
    {
        if (figures != null) figures.SetActive(false);
    }

    /// <summary>The screen hides itself once the bar is full.</summary>
    public void Complete()
    {
        if (isVisible && !_completing) TidyMemory();
        Audio.MixesFarAhead = false; // so that the engine is heard as soon as the road appears
        (_completing, _targetFill) = (true, 1);
    }

    /// <summary>Loading leaves much garbage and fragmented memory. The loading screen hides the time that it takes to clean up.</summary>
    static void TidyMemory() => Shelf.Tidy(static () =>
    {
        GCSettings.LargeObjectHeapCompactionMode = GCLargeObjectHeapCompactionMode.CompactOnce;
        GC.Collect(GC.MaxGeneration, GCCollectionMode.Aggressive, blocking: true, compacting: true);
    });

    public void Hide()
    {
        _completing = false;
        SetVisible(false);
    }

    protected override void Frame()
    {
        if (!isVisible || fillImage == null) return;
        float dt = MathF.Min(Clock.UnscaledFrameTime, LongestStep);
        if (!_completing && _targetFill < trickleCap) _targetFill = MathF.Min(trickleCap, _targetFill + dt * trickleSpeed);
        float smoothing = _completing ? completionSmoothing : fillSmoothing;
        ShowFill(_currentFill + (_targetFill - _currentFill) * Maths.Clamp01(1 - MathF.Exp(-smoothing * dt)));
        if (_completing && _currentFill >= Full) Hide();
    }

    void ShowFill(float fill)
    {
        _currentFill = fill;
        if (fillImage != null) fillImage.Part = fill;
    }

    void SetVisible(bool visible)
    {
        if (isVisible && !visible) GameLog.Info(GameState.IsInMenu ? "[Screen] Menu" : "[Screen] Road");
        isVisible = Audio.MixesFarAhead = visible;
        canvas.SetActive(visible);
    }
}
