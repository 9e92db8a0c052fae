using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;
using Kestrava.Engine.Content;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation.Catalogues;

namespace Kestrava.Game.Tests.CarValues;

/// <summary>The sixteen cars of the game, as the garage shows them.</summary>
public class FleetTests
{
    static readonly JsonSerializerOptions table = new() { IncludeFields = true, Converters = { new JsonStringEnumConverter() } };

    [Fact]
    public void EveryTierIsABetterCar()
    {
        var cars = Directory.GetFiles(Path.Combine(Storage.TablesFolder, "cars")).Select(File.ReadAllText)
            .Select(text => (Tier: "FEDCBAS".IndexOf((string)JsonNode.Parse(text)!["store"]!["tier"]!), Model: JsonSerializer.Deserialize<CarScriptableData>(text, table)!))
            .Select(car => (car.Tier, Values: car.Model.ToCarValuesData()))
            .Select(car => (car.Tier, car.Values, Score: GarageCarDataUtility.CalculateScore(car.Values), Stats: CarCalculationUtility.CalculateAllStats(car.Values, false)))
            .ToArray();

        Assert.Equal(16, cars.Length);
        Assert.All(cars, car => Assert.True(car.Values.IsDriveReady()));
        Assert.All(cars, car => Assert.InRange(car.Stats.acceleration, 2, 15));

        var tiers = cars.GroupBy(car => car.Tier).OrderBy(tier => tier.Key).ToArray();
        Assert.Equal(7, tiers.Length);
        foreach (var (lower, higher) in tiers.Zip(tiers.Skip(1)))
        {
            Assert.True(lower.Max(car => car.Score) < higher.Min(car => car.Score));
            Assert.True(lower.Average(car => car.Stats.topSpeed) < higher.Average(car => car.Stats.topSpeed));
            Assert.True(lower.Average(car => car.Stats.acceleration) > higher.Average(car => car.Stats.acceleration));
            Assert.True(lower.Average(car => car.Stats.handling) < higher.Average(car => car.Stats.handling));
            Assert.True(lower.Average(car => car.Stats.braking) < higher.Average(car => car.Stats.braking));
        }
    }
}
