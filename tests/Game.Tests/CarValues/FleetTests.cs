/*
 * Guards the balance of the car tables that come with the game. The models are turned into garage
 * entries and paired with their models again by position, then grouped by tier, and each tier is
 * compared with the next one up.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>The sixteen cars of the game, as the garage shows them.</summary>
public class FleetTests
{
    [Fact]
    public void Cars_of_a_higher_tier_perform_better()
    {
        var models = new GameContent().Cars.cars.ConvertAll(model => model!);
        var cars = GarageCarDataUtility.ConvertToUIData(models).Zip(models, (shown, model) =>
            (Tier: model.store!.tier, shown.Score, Values: shown.CarValues, Stats: CarCalculationUtility.CalculateAllStats(shown.CarValues, false))).ToArray();

        Assert.Equal(16, cars.Length);
        Assert.All(cars, car => Assert.InRange(car.Stats.acceleration, 2, 15));

        var tiers = cars.GroupBy(car => car.Tier).OrderBy(tier => tier.Key).ToArray();
        Assert.Equal(7, tiers.Length);
        foreach (var (lower, higher) in tiers.Zip(tiers.Skip(1)))
        {
            // Scores may not overlap at all: the best car of a tier stays below the worst of the
            // next. The single stats need to improve only on average.
            Assert.True(lower.Max(car => car.Score) < higher.Min(car => car.Score));
            Assert.True(lower.Average(car => car.Stats.topSpeed) < higher.Average(car => car.Stats.topSpeed));
            // Acceleration runs the other way from the rest: a smaller figure is the better one.
            Assert.True(lower.Average(car => car.Stats.acceleration) > higher.Average(car => car.Stats.acceleration));
            Assert.True(lower.Average(car => car.Stats.handling) < higher.Average(car => car.Stats.handling));
            Assert.True(lower.Average(car => car.Stats.braking) < higher.Average(car => car.Stats.braking));
        }
    }
}
