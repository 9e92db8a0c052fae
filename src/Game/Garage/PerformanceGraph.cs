/*
 * Plots speed over time for the current car and, if there is one, a preview to compare with it.
 * SetCurves stores the curves and top speeds, and Draw scales both curves to one pair of axes.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Garage;

/// <summary>The car's speed over its first seconds at full throttle.</summary>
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
        // Without a current curve only the grid is drawn, even if a preview is set.
        if (!HasLine(_currentCurve)) return;
        bool hasPreview = HasLine(_previewCurve);
        // The displayed value of 1 km/h. Curves are drawn against km/h, labels against the
        // displayed unit.
        float unit = UnitSettingsUtility.GetDisplayedSpeed(1 / UnitSettingsUtility.MsToKph);
        float fastest = unit * (hasPreview ? MathF.Max(_currentTopSpeed, _previewTopSpeed) : _currentTopSpeed);
        float top = MathF.Ceiling(fastest / 100) * 100;
        // Leaves at least 75 above the fastest car: 230 gives 300, then 375, while 210 stays at
        // 300.
        if (top - fastest < 75) top += 75;
        var axes = new Axes(0, Seconds, 0, top / unit);
        YAxisTitle = $"SPEED ({UnitSettingsUtility.GetSpeedUnitLabel()})";
        DrawCurve(pen, rect, _currentCurve!, axes, ColorSheet.Instance.graphCurrentValueColor, dashed: hasPreview);
        if (hasPreview) DrawComparisonCurve(pen, rect, _currentCurve!, _previewCurve!, axes, neutralTolerance);
        DrawLabels(pen, rect, axes with { YMax = top }, "TIME (S)", xUnit: 1);
    }
}
