using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Navigation.RoadLines;

/// <summary>The material of one line: where the car is on it, which part of it is visible, and its opacity.</summary>
public sealed class RoadLineMaterial
{
    static readonly PropertyId FocusId = "_Focus", FadeId = "_Fade", WindowId = "_Window", TilesPerMetreId = "_TilesPerMetre";

    const float ShortestFade = 0.001f; // seconds

    Vector4 _window;
    float _anchorMetres, _anchorSpeed;
    bool _hasAnchor;

    // the fade: its start time, its rate, and the opacity at its start
    double _fadeBegan;
    float _fadeRate, _fadeFrom;

    public RoadLineMaterial(Material template)
    {
        Instance = template.Copy();
        _window = Instance.GetVector(WindowId);
        WriteFade(0, 0);
    }

    public Material Instance { get; }

    /// <summary>Metres of the line that are kept behind the car, and shown ahead of it.</summary>
    public float TailMeters => MathF.Max(0, -_window.X);
    public float VisibleEndMeters => _window.Z;

    /// <summary>Call this every frame, because it also continues a fade. True if there was something to change.</summary>
    public bool TrySetFocusAnchor(float metres, float metresPerSecond, float tolerance, float speedTolerance)
    {
        TickFade();
        if (_hasAnchor && MathF.Abs(_anchorMetres - metres) <= tolerance && MathF.Abs(_anchorSpeed - metresPerSecond) <= speedTolerance) return false;
        (_anchorMetres, _anchorSpeed, _hasAnchor) = (metres, metresPerSecond, true);
        Instance.SetVector(FocusId, new(metres, metresPerSecond, 0, 0));
        return true;
    }

    public void InvalidateAnchor() => _hasAnchor = false;

    public void SetWindow(Vector4 window) => Instance.SetVector(WindowId, _window = window);
    public void SetTilesPerMetre(float value) => Instance.SetFloat(TilesPerMetreId, value);

    // ---- fading

    public float CurrentOpacity => Math.Clamp(_fadeFrom + (float)(Clock.Time - _fadeBegan) * _fadeRate, 0, 1);

    public void Show(float seconds) => StartFade(1 / MathF.Max(seconds, ShortestFade));
    public void Hide(float seconds) => StartFade(-1 / MathF.Max(seconds, ShortestFade));
    public void StartFade(float signedRate) => WriteFade(signedRate, CurrentOpacity);

    public void TickFade()
    {
        if (_fadeRate != 0) WriteFade(_fadeRate, CurrentOpacity);
    }

    public void WriteFade(float signedRate, float opacity)
    {
        bool isDone = signedRate > 0 && opacity >= 1 || signedRate < 0 && opacity <= 0;
        (_fadeBegan, _fadeRate, _fadeFrom) = (Clock.Time, isDone ? 0 : signedRate, opacity);
        Instance.SetVector(FadeId, new(0, 0, opacity, 0));
    }

    public void Destroy() => Instance.Destroy();
}
