using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Garage;

/// <summary>How fast the car gets in its first seconds at full throttle.</summary>
public sealed class PerformanceGraph : LineGraph
{
    const float Seconds = 20;

    public float neutralTolerance = 1; // km/h

    Curve? _currentCurve, _previewCurve;
    float _currentTopSpeed, _previewTopSpeed; // km/h

    public void SetCurves(Curve? current, Curve? preview, float currentTopSpeed, float previewTopSpeed) =>
        (_currentCurve, _previewCurve, _currentTopSpeed, _previewTopSpeed) = (current, preview, currentTopSpeed, previewTopSpeed);

    protected override void Draw(Pen pen)
    {
        var rect = GetGraphRect(pen);
        DrawGrid(pen, rect);
        if (!HasLine(_currentCurve)) return;
        bool hasPreview = HasLine(_previewCurve);
        float fastest = hasPreview ? MathF.Max(_currentTopSpeed, _previewTopSpeed) : _currentTopSpeed;
        float top = MathF.Ceiling(fastest / 100) * 100;
        var axes = new Axes(0, Seconds, 0, top - fastest < 75 ? top + 75 : top);
        YAxisTitle = "SPEED (KPH)";
        DrawCurve(pen, rect, _currentCurve!, axes, ColorSheet.Instance.graphCurrentValueColor, dashed: hasPreview);
        if (hasPreview) DrawComparisonCurve(pen, rect, _currentCurve!, _previewCurve!, axes, neutralTolerance);
        DrawLabels(pen, rect, axes, "TIME (S)", xUnit: 1);
    }
}
