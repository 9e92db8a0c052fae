/*
 * Loads the real tables through GameContent and checks what the game relies on: genuine upgrades
 * pass the check of a car's data and forged values fail it, no upgrade on sale lowers a score, and
 * tiers, drivetrains and prices are complete. The last test damages a copy of the tables and
 * expects an error that names the place. Changing a number in the tables can therefore fail a test
 * here without any change of code.
 */
using System.Text;
using Kestrava.Engine.Content;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Tests.Catalogues;

/// <summary>The tables that come with the game, and how mistakes in them are reported.</summary>
public class ContentTests
{
    /// <summary>Other players send the data of the cars that they sell, and forged ones must be recognised.</summary>
    [Fact]
    public void Car_data_that_no_upgrade_can_produce_is_rejected()
    {
        var content = new GameContent();
        foreach (var model in content.Cars.cars)
        {
            // Starts from fresh stock values on each call and fits the last tier of every given
            // upgrade; without arguments it gives the stock car.
            CarValuesData Build(params UpgradeDefinition?[] upgraded)
            {
                var fitted = new UpgradesData();
                foreach (var upgrade in upgraded) fitted.SetEquippedTier(upgrade!.partType, upgrade.tiers.Count - 1);
                return content.Upgrades.ApplyUpgradesToCar(model!.ToCarValuesData(), fitted, model);
            }
            UpgradeDefinition?[] all = [.. content.Upgrades.allUpgrades];
            // Genuine cars are tried as stock, with everything fitted and with each upgrade alone,
            // so both ends of the allowed range must pass.
            foreach (var honest in (CarValuesData[])[Build(), Build(all), .. all.Select(upgrade => Build(upgrade))])
                Assert.True(content.Upgrades.CanMake(honest, model!), model!.carId);
            // Most entries that touch the engine set the combustion and the electric side
            // together, so that one list serves models of both kinds.
            foreach (var forge in (Action<CarValuesData>[])
            [
                static car => (car.iceSystem!.peakPowerHp, car.evSystem!.motorPower) = (3000, 3000),
                static car => (car.iceSystem!.baseTorque, car.evSystem!.motorTorque) = (1, 1),
                static car => (car.iceSystem!.fuelTankCapacity, car.evSystem!.batteryCapacity) = (0.01f, 0.01f),
                static car => (car.iceSystem!.gearRatios, car.evSystem!.driveRatio) = ([0.5f, 0.5f], 0.5f),
                static car => car.weight /= 2, static car => car.weight *= 2, static car => car.nitroPowerScale = 5, static car => car.nitroCapacity = 0,
                static car => car.frontalArea = 20, static car => car.weightTransferRatio = 0,
            ])
            {
                // Built anew for each forgery, so that a single wrong value has to be enough for
                // the rejection.
                var papers = Build(all);
                forge(papers);
                Assert.False(content.Upgrades.CanMake(papers, model!), model!.carId);
            }
        }
    }

    [Fact]
    public void No_upgrade_for_sale_makes_a_car_worse()
    {
        var content = new GameContent();
        foreach (var model in content.Cars.cars)
            foreach (var upgrade in content.Upgrades.allUpgrades.Where(static one => one!.partType != UpgradePartType.Drivetrain)) // a matter of taste
                for (int step = 1; step < upgrade!.tiers.Count; step++)
                {
                    var fitted = new UpgradesData();
                    fitted.SetEquippedTier(upgrade.partType, step);
                    int score = GarageCarDataUtility.CalculateScore(content.Upgrades.ApplyUpgradesToCar(model!.ToCarValuesData(), fitted, model));
                    bool isWorse = score < GarageCarDataUtility.GetStockScore(model);
                    // An equal score is accepted, and a lower one matters only where the upgrade
                    // offers this step for the model.
                    Assert.False(isWorse && upgrade.HasStepFor(model, step), $"{model.carId}: {upgrade.tiers[step]!.name}");
                }
    }

    [Fact]
    public void The_tables_cover_every_tier_and_drivetrain_and_price_every_upgrade()
    {
        var content = new GameContent();
        var cars = content.Cars.cars.ConvertAll(car => car!);

        // Comparing with the whole enum means that a newly added store tier fails here until a car
        // has it.
        Assert.Equal(Enum.GetValues<StoreTier>(), cars.Select(car => car.store!.tier).Distinct().Order());
        Assert.Equal([0, 1, 2], cars.Select(car => car.driveTrain).Distinct().Order());
        Assert.Contains(cars, car => car.vehicleType == VehicleType.EV);

        foreach (var upgrade in content.Upgrades.allUpgrades)
            for (int tier = 1; tier < upgrade!.tiers.Count; tier++)
                Assert.All(Enum.GetValues<StoreTier>(), carTier => Assert.True(upgrade.GetTierInfo(tier)!.TryGetEconomy(carTier, out _)));
    }

    /// <summary>
    /// Each row gives a file, a text in it, its replacement and the start of the expected message.
    /// The mistakes range from a value out of range and a misspelt key to broken JSON, a reference
    /// to a missing rim, a duplicate id and a missing price.
    /// </summary>
    [Theory]
    [InlineData("cars/hatch.json", "\"brakes\": 2", "\"brakes\": 1", "content/cars/hatch.json: brakes is 1, but must be between 2 and 5")]
    [InlineData("cars/hatch.json", "\"brakes\"", "\"breaks\"", "content/cars/hatch.json: $.breaks in line ")]
    [InlineData("cars/hatch.json", "\"brakes\"", ",", "content/cars/hatch.json: $ in line 6: ',' is an invalid start of a property name. Expected a '\"'.")]
    [InlineData("cars/hatch.json", "\"rimId\": 0", "\"rimId\": 99", "content/cars/hatch.json: there is no rim 99")]
    [InlineData("cars/hatch.json", "#419692", "#41969", "content/cars/hatch.json: $.paints[0].color in line ")]
    [InlineData("parts/rims.json", "\"netId\": 3", "\"netId\": 2", "content/parts/rims.json: Rim/2 is there twice")]
    [InlineData("upgrades.json", "\"price\": 900,", "", "content/upgrades.json: \"Sport filter\" of Intake has no price")]
    public void A_table_error_names_the_file_and_the_entry(string file, string text, string mistake, string message)
    {
        // TablesFolder is static, so the original is remembered here and put back even when an
        // assertion fails.
        string original = Storage.TablesFolder, copy = Directory.CreateTempSubdirectory("tables").FullName;
        try
        {
            foreach (string path in Directory.GetFiles(original, "*.json", SearchOption.AllDirectories))
            {
                string target = Path.Combine(copy, Path.GetRelativePath(original, path));
                Directory.CreateDirectory(Path.GetDirectoryName(target)!);
                File.Copy(path, target);
            }
            string edited = Path.Combine(copy, file), before = File.ReadAllText(edited);
            // If the table no longer contains the text, nothing would be damaged; this reports
            // that directly, before the missing exception can mislead.
            Assert.Contains(text, before);
            // Writes UTF-16 with a byte order mark, so the loader also has to recognise the
            // encoding. Replace changes every occurrence of the text in the file.
            File.WriteAllText(edited, before.Replace(text, mistake), Encoding.Unicode); // as some editors save it
            Storage.TablesFolder = copy;
            // Only the start is compared, so rows that end in "in line " stay valid when entries
            // move within the table.
            Assert.StartsWith(message, Assert.Throws<TableException>(() => new GameContent()).Message);
        }
        finally
        {
            Storage.TablesFolder = original;
            Directory.Delete(copy, recursive: true);
        }
    }
}
