using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Garage;

/// <summary>Torque or power over engine speed, one of them at a time.</summary>
public sealed class CurveGraph : LineGraph
{
    public enum GraphDisplayMode : byte { Primary, Secondary }

    public float neutralTolerance = 2; // a preview this close to the current value counts as equal

    GraphDisplayMode _currentMode = GraphDisplayMode.Secondary;
    Curve? _currentPrimary, _previewPrimary, _currentSecondary, _previewSecondary;
    float _primaryYAxisMin, _secondaryYAxisMin, _fixedPrimaryYAxisMax, _fixedSecondaryYAxisMax;

    public void SetDisplayMode(GraphDisplayMode mode) => _currentMode = mode;
    public void SetYAxisTitle(string title) => YAxisTitle = title;
    public void SetYAxisMins(float primaryMin, float secondaryMin) => (_primaryYAxisMin, _secondaryYAxisMin) = (primaryMin, secondaryMin);

    /// <summary>Keeps the height of the axes while the curves change; 0 takes it from the curves.</summary>
    public void SetYAxisMaxes(float primaryMax, float secondaryMax) => (_fixedPrimaryYAxisMax, _fixedSecondaryYAxisMax) = (primaryMax, secondaryMax);

    public void SetCurves(Curve? currentPrimary, Curve? previewPrimary, Curve? currentSecondary, Curve? previewSecondary) =>
        (_currentPrimary, _previewPrimary, _currentSecondary, _previewSecondary) = (currentPrimary, previewPrimary, currentSecondary, previewSecondary);

    protected override void Draw(Pen pen)
    {
        var rect = GetGraphRect(pen);
        DrawGrid(pen, rect);
        var (current, preview, yMin, fixedMax) = _currentMode == GraphDisplayMode.Primary
            ? (_currentPrimary, _previewPrimary, _primaryYAxisMin, _fixedPrimaryYAxisMax)
            : (_currentSecondary, _previewSecondary, _secondaryYAxisMin, _fixedSecondaryYAxisMax);
        bool hasPreview = preview is { Length: > 0 };
        if ((current is { Length: > 0 } ? current : hasPreview ? preview : null) is not { } widest) return;

        var axes = new Axes(widest[0].Time, widest[widest.Length - 1].Time, yMin, ComputeDisplayMax(current, preview, yMin, fixedMax));
        if (HasLine(current)) DrawCurve(pen, rect, current!, axes, ColorSheet.Instance.graphCurrentValueColor, dashed: hasPreview);
        if (HasLine(current) && HasLine(preview)) DrawComparisonCurve(pen, rect, current!, preview!, axes, neutralTolerance);
        DrawLabels(pen, rect, axes, "RPM (x1000)", xUnit: 1000);
    }

    public static float ComputeDisplayMax(Curve? current, Curve? preview, float yMin, float fixedMax)
    {
        float yMax = RoundUpAxis(fixedMax > 0 ? fixedMax : MathF.Max(HighestKey(current), HighestKey(preview)));
        return yMin < yMax ? yMax : RoundUpAxis(yMin + 1);
    }

    /// <summary>The largest value among the keys, 0 when none is above it.</summary>
    public static float HighestKey(Curve? curve)
    {
        float highest = 0;
        if (curve is not null)
            foreach (var key in curve.Keys) highest = MathF.Max(highest, key.Value);
        return highest;
    }

    /// <summary>The hundred below the smallest value among the keys, 0 at least.</summary>
    public static float FloorOf(Curve? curve)
    {
        if (curve is not { Length: > 0 }) return 0;
        float lowest = curve[0].Value;
        foreach (var key in curve.Keys) lowest = MathF.Min(lowest, key.Value);
        return MathF.Max(0, MathF.Floor(lowest / 100) * 100);
    }

    /// <summary>The next hundred that leaves at least 50 above the value.</summary>
    static float RoundUpAxis(float value)
    {
        if (value <= 0) return 100;
        float top = MathF.Ceiling(value / 100) * 100;
        return top < value + 50 ? top + 100 : top;
    }
}
