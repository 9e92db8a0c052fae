using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>A car's score as a number plate, with the tier on its coloured band.</summary>
public sealed class ScorePlate : Graphic, IContent
{
    public int Score;

    /// <summary>A car's own tier, which upgrades can raise. Without one, the tier is derived from the score.</summary>
    public StoreTier? Tier;

    public float PlateHeight = 24;

    TextStyle Style => new(MathF.Max(Letters.Micro.Size, PlateHeight * 0.58f), Weight.Bold, 1.02f, Track: 0.02f);
    float Band => PlateHeight * 0.92f;

    public float NaturalWidth => Band + Pen.WidthOf(Score.ToString(), Style) + PlateHeight * 0.6f;
    public float HeightAt(float width) => PlateHeight;

    protected override void Draw(Pen pen)
    {
        var (tier, color) = Tier is { } own ? (own.ToString(), ColorSheet.Instance.GetTierColor(own)) : TierCalculator.CalculateTier(Score);
        float radius = PlateHeight * 0.2f, middle = pen.Height / 2;
        var plate = SKRect.Create(0, middle - PlateHeight / 2, NaturalWidth, PlateHeight);
        pen.Box(plate, Ink.Light, radius);
        pen.Canvas.Save();
        pen.Cut(plate, radius);
        pen.Box(SKRect.Create(0, plate.Top, Band, PlateHeight), color);
        pen.Canvas.Restore();
        pen.Text(tier, Band / 2, middle, Style, Ink.On(color), 0.5f);
        pen.Text(Score.ToString(), Band + PlateHeight * 0.28f, middle, Style, Ink.Dark);
    }
}
