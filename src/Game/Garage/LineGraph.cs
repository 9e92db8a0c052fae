/*
 * Supplies the drawing steps of a line graph, which a subclass calls from its own Draw in the
 * order in which they should cover each other. GetGraphRect gives the area in pixels and Axes the
 * range of values; SamplePoint combines the two to place a sample. Both kinds of curve are read at
 * the same evenly spaced samples, so they can be compared one by one. The arithmetic needs at
 * least two samples and a YMax above YMin.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>
/// Two curves over a grid: the current one, dashed if there is a second, and the one after a change, coloured section by section for better or worse.
/// </summary>
public abstract class LineGraph : Graphic, IContent
{
    const float Left = 34, Bottom = 22, Top = 26; // room for the labels

    public int samplePoints = 100, gridX = 10, gridY = 4;
    public float lineThickness = 3, dashLength = 10, gapLength = 5;
    public float gridLineThickness = 1, borderLineThickness = 2;

    /// <summary>The range of values that the graph shows.</summary>
    protected record struct Axes(float MinX, float MaxX, float YMin, float YMax);

    /// <summary>
    /// Created with the first dashed curve and then kept until the component is destroyed, so
    /// dashLength and gapLength count only as they stand at that moment.
    /// </summary>
    SKPathEffect? dashes;

    protected string YAxisTitle = "";

    public float NaturalWidth => 240;
    public float HeightAt(float width) => 200;

    protected static bool HasLine(Curve? curve) => curve is { Length: >= 2 };

    protected override void Destroyed() => dashes?.Dispose();

    protected static SKRect GetGraphRect(Pen pen) => new(Left, Top, pen.Width, pen.Height - Bottom);

    protected void DrawGrid(Pen pen, SKRect rect)
    {
        var colors = ColorSheet.Instance;
        for (int i = 0; i <= gridY; i++)
        {
            float thickness = i == 0 || i == gridY ? borderLineThickness : gridLineThickness;
            var line = SKRect.Create(rect.Left, rect.Bottom - rect.Height * i / gridY - thickness / 2, rect.Width, thickness);
            pen.Box(line, i == 0 ? colors.graphAxisColor : colors.graphGridColor);
        }
        for (int i = 0; i <= gridX; i++)
        {
            float thickness = i == 0 || i == gridX ? borderLineThickness : gridLineThickness;
            var line = SKRect.Create(rect.Left + rect.Width * i / gridX - thickness / 2, rect.Top, thickness, rect.Height);
            pen.Box(line, i == 0 ? colors.graphAxisColor : colors.graphGridColor);
        }
    }

    /// <summary>Labels both axes. The name of the x axis is in the lower left corner.</summary>
    protected void DrawLabels(Pen pen, SKRect rect, in Axes axes, string xAxis, float xUnit)
    {
        pen.Text(YAxisTitle, 0, 7, Letters.Micro, Ink.Soft);
        pen.Text($"{axes.YMax:F0}", 0, rect.Top, Letters.Micro, Ink.Soft);
        pen.Text($"{(axes.YMin + axes.YMax) / 2:F0}", 0, rect.MidY, Letters.Micro, Ink.Soft);
        pen.Text($"{axes.YMin:F0}", 0, rect.Bottom, Letters.Micro, Ink.Soft);
        float y = pen.Height - 7;
        pen.Text(xAxis, rect.Left, y, Letters.Micro, Ink.Faint);
        // With MinX 1000, MaxX 7000 and xUnit 1000 the middle reads 4 and the right end 7.
        pen.Text($"{(axes.MinX + axes.MaxX) / 2 / xUnit:0.#}", rect.MidX, y, Letters.Micro, Ink.Soft, 0.5f);
        pen.Text($"{axes.MaxX / xUnit:0.#}", rect.Right, y, Letters.Micro, Ink.Soft, 1);
    }

    protected void DrawCurve(Pen pen, SKRect rect, Curve curve, in Axes axes, SKColor color, bool dashed)
    {
        using var line = new SKPathBuilder();
        for (int i = 0; i < samplePoints; i++) Add(line, SamplePoint(rect, curve, axes, i), isFirst: i == 0);
        using var path = line.Detach();
        pen.Stroke(path, color, lineThickness, dashed ? dashes ??= SKPathEffect.CreateDash([dashLength, gapLength], 0) : null);
    }

    /// <summary>Neighbouring sections share the point at which the colour changes.</summary>
    protected void DrawComparisonCurve(Pen pen, SKRect rect, Curve current, Curve preview, in Axes axes, float neutralTolerance)
    {
        // The inner loop advances i. If samples 1 to 40 are better and 41 to 99 worse, the first
        // strip runs through points 0 to 40 and the second through 40 to 99.
        for (int i = 1; i < samplePoints;)
        {
            var color = CategoryToColor(Compare(i, axes));
            using var strip = new SKPathBuilder();
            Add(strip, SamplePoint(rect, preview, axes, i - 1), isFirst: true);
            // The body runs before the test, so each strip takes at least one new sample and the
            // outer loop comes to an end.
            do Add(strip, SamplePoint(rect, preview, axes, i), isFirst: false);
            while (++i < samplePoints && CategoryToColor(Compare(i, axes)) == color);
            using var path = strip.Detach();
            pen.Stroke(path, color, lineThickness);
        }

        int Compare(int i, in Axes axes)
        {
            float x = XOf(i, axes), gain = preview.Evaluate(x) - current.Evaluate(x);
            // With a tolerance of 2, a gain of 1.5 is neutral and one of -3 gives -1.
            return MathF.Abs(gain) <= neutralTolerance ? 0 : MathF.Sign(gain);
        }
    }

    static SKColor CategoryToColor(int gain) => gain switch
    {
        0 => ColorSheet.Instance.graphCurrentValueColor,
        > 0 => ColorSheet.Instance.graphPreviewValueColor,
        _ => ColorSheet.Instance.error,
    };

    /// <summary>
    /// Dividing by one less than the number of samples puts the last one exactly on MaxX.
    /// </summary>
    float XOf(int i, in Axes axes) => axes.MinX + (axes.MaxX - axes.MinX) * i / (samplePoints - 1);

    SKPoint SamplePoint(SKRect rect, Curve curve, in Axes axes, int i)
    {
        // A value of 200 between 100 and 500 lies 0.25 up. Values outside the range are drawn
        // along the edge instead of leaving the graph.
        float up = Math.Clamp((curve.Evaluate(XOf(i, axes)) - axes.YMin) / (axes.YMax - axes.YMin), 0, 1);
        return new(rect.Left + rect.Width * i / (samplePoints - 1), rect.Bottom - rect.Height * up);
    }

    static void Add(SKPathBuilder line, SKPoint point, bool isFirst)
    {
        if (isFirst) line.MoveTo(point);
        else line.LineTo(point);
    }
}
