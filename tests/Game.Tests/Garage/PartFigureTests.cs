/*
 * Pins the percentages the garage shows for part changes and the rounding of graph axis tops, by
 * calling the static calculations directly with fixed inputs.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Garage;

namespace Kestrava.Game.Tests.Garage;

public sealed class PartFigureTests
{
    [Fact]
    public void The_effect_of_a_part_is_shown_as_a_percentage()
    {
        var (pulled, both) = (CarInformationPanel.GetDrivetrainScores(0), CarInformationPanel.GetDrivetrainScores(2));
        Assert.Equal((225, 72.7), (CarInformationPanel.Change(pulled.Drift, both.Drift), Math.Round(CarInformationPanel.Change(pulled.Grip, both.Grip), 1)));
        var grips = Enumerable.Range(0, 7).Select(part => CarInformationPanel.GetDifferentialScores(part).Grip).ToArray();
        // Sorting must leave the array unchanged, so grip may repeat but never drop from part 0 to
        // 6.
        Assert.Equal(grips.Order(), grips);
        Assert.Equal(200, StatBarGraph.Gain(100, 300, isInverted: false));
        // Inverted stats flip the sign: 1000 to 1100 is a 10% rise, reported as -10.
        Assert.Equal(-10, StatBarGraph.Gain(1000, 1100, isInverted: true));
        // A zero base has no percentage, so the result must be 0 rather than infinity.
        Assert.Equal(0, StatBarGraph.Gain(0, 5, isInverted: false));
    }

    /// <summary>
    /// Plain rounding up would fail here: 263 must give 400, not 300, and an exact 300 also moves
    /// to 400. A larger lowestShown or fixedMax replaces the curve's peak, so 500 gives 600.
    /// </summary>
    [Theory]
    [InlineData(240, 0, 0, 300)]
    [InlineData(263, 0, 0, 400)]
    [InlineData(300, 0, 0, 400)]
    [InlineData(240, 0, 500, 600)]
    [InlineData(0, 200, 0, 300)]
    public void A_graph_axis_ends_at_a_full_hundred_above_the_highest_value(float highest, float lowestShown, float fixedMax, float top) =>
        Assert.Equal(top, CurveGraph.ComputeDisplayMax(Curve.Line(800, 0, 7000, highest), null, lowestShown, fixedMax));
}
