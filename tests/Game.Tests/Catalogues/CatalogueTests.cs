/*
 * Tests the lookups over the game's tables and the way upgrades turn a model into a car's values.
 * The tables are small ones built in place, with empty places and duplicates put in to show which
 * entry wins. CarRegistryHolder and References are reached statically, so a test has to set them
 * before it looks anything up.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Catalogues;

public sealed class CatalogueTests : SaveFolder
{
    /// <summary>
    /// Shared by several tests, which only read it. It has a combustion engine; the motor power of
    /// 90 is there to be ignored.
    /// </summary>
    static readonly CarScriptableData plain = new()
    {
        carId = "plain", weight = 1500, driveTrain = 0, iceSystem = new() { gearRatios = [3, 2], fuelTankCapacity = 50 },
        evSystem = new() { motorPower = 90 },
    };

    [Fact]
    public void Only_the_first_car_registry_and_the_first_model_of_an_id_are_used()
    {
        // Without a holder the lookups answer with 0, -1 or false and do not throw.
        Assert.Equal((0, -1), (CarRegistryHolder.GetCarCount(), CarRegistryHolder.FindCarIndexById("plain")));
        Assert.False(CarRegistryHolder.TryGetCarById("plain", out _));
        // The empty place keeps its index: the count is 3, the model is found at 1, and index 0
        // gives null. Of the two models with the same id the first is found.
        var registry = new CarRegistry { cars = { null, plain, new() { carId = "plain" } } };
        var holder = new SceneObject("first").Add<CarRegistryHolder>(holder => holder.carRegistry = registry);
        var second = new SceneObject("second");
        second.Add<CarRegistryHolder>(holder => holder.carRegistry = new());
        // The variable still refers to an object; the engine's own comparison reports it as null
        // because the second holder's object was destroyed.
        Assert.True(second == null);
        Assert.True(CarRegistryHolder.TryGetCarById("plain", out var found));
        Assert.Same(plain, found);
        Assert.Equal((3, 1, null), (CarRegistryHolder.GetCarCount(), CarRegistryHolder.FindCarIndexById("plain"), CarRegistryHolder.GetCarData(0)));
        // With its object gone, the holder gives up the registry, and the list is empty rather
        // than null.
        holder.Object.Destroy();
        Assert.Empty(CarRegistryHolder.GetCarList());
    }

    [Fact]
    public void A_new_car_has_the_values_of_its_model_and_a_full_tank()
    {
        var values = plain.ToCarValuesData();
        // The 50 litres are the tank's capacity. The model names no wheels, so front and rear get
        // the same ones.
        Assert.Equal((50, 1500, values.visual!.rearWheel), (values.currentFuelLiters, values.weight, values.visual.frontWheel));
        Assert.Equal(300, values.evSystem!.motorPower); // an electric car ignores the model's own
        Assert.Empty(values.visual.paints!);
    }

    [Fact]
    public void Only_the_fitted_upgrade_tier_counts_and_its_effects_multiply()
    {
        var database = new UpgradeDatabase
        {
            allUpgrades =
            {
                null,
                Upgrade(UpgradePartType.Brakes, new UpgradeEffect(UpgradeStat.Brakes, 9f)),
                Upgrade(UpgradePartType.Brakes, new UpgradeEffect(UpgradeStat.Brakes, 1.5f)), // the later definition counts
                Upgrade(UpgradePartType.Tires, new UpgradeEffect(UpgradeStat.Tires, 1.1f), new UpgradeEffect(UpgradeStat.Tires, 1.1f)),
                Upgrade(UpgradePartType.WeightReduction, new UpgradeEffect(UpgradeStat.WeightReduction, 1.25f)),
                Upgrade(UpgradePartType.Drivetrain, new UpgradeEffect(UpgradeStat.DrivetrainPart, 2)),
            },
        };
        var fitted = new UpgradesData();
        // Fits tier 2 of every part, including those for which the database has no definition;
        // these must be passed over.
        foreach (var part in Enum.GetValues<UpgradePartType>()) fitted.SetEquippedTier(part, 2);
        // The 7 must vanish, because effects start from the model and not from the car's present
        // value; otherwise applying upgrades twice would add up. Frontal area is touched by no
        // upgrade and keeps its 3, and the missing engine is filled in from the model.
        var car = new CarValuesData { brakes = 7, iceSystem = null, frontalArea = 3 };
        database.ApplyUpgradesToCar(car, fitted, plain);
        // Weight reduction works downwards: 1.25 takes a quarter off 1500 and leaves 1125. The
        // drivetrain effect replaces the value, as 0 multiplied by 2 would stay 0.
        Assert.Equal((1.5f, 1125, 2, 3), (car.brakes, car.weight, car.driveTrain, car.frontalArea));
        Assert.Equal(1.21f, car.tires, 0.001f);
        Assert.Equal([3, 2], car.iceSystem!.gearRatios!);

        // Tier 1 has a brake effect of 100 as a trap: if lower tiers counted too, the brakes would
        // be far off 1.5.
        static UpgradeDefinition Upgrade(UpgradePartType part, params UpgradeEffect[] effects) => new()
        {
            partType = part, tiers = { new(), new() { effects = [new(UpgradeStat.Brakes, 100f)] }, new() { effects = [.. effects] } },
        };
    }

    [Fact]
    public void Body_kit_parts_are_found_by_their_store_item()
    {
        // Both a bumper and a fender refer to this item, and the bumper is reported.
        var shared = new StoreItem();
        var kits = new BodyKitDatabase
        {
            frontBumpers = { new() { netId = 1, store = shared }, new() { netId = 1 } }, fenders = { new() { store = shared } },
        };
        Assert.True(kits.TryGetBodyKitType(shared, out var type) && type == BodyKitType.FrontBumper);
        // An item with the same contents is not enough: the search goes by the object itself.
        Assert.False(kits.TryGetBodyKitType(new(), out type));
        Assert.Same(kits.frontBumpers[0], kits.GetBodyKitByNetIdAndType(1, BodyKitType.FrontBumper));
        // A type outside the enum gives null, as does the empty rim table below.
        Assert.Null(kits.GetBodyKitByNetIdAndType(1, (BodyKitType)9));
        Assert.Null(new RimDatabase().GetRimByNetId(0));
    }

    [Fact]
    public void A_car_photo_replaces_the_icon_of_its_store_item()
    {
        StoreItem car = new() { category = StoreCategory.Car, icon = "own" }, other = new() { category = StoreCategory.Car, icon = "own" };
        var registry = new CarRegistry { cars = { new() { carId = "a", store = car }, new() { carId = "b", store = other } } };
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = registry);
        // The later photo of the same car wins. An entry without a picture leaves the item its own
        // icon, and empty entries are skipped.
        References.CarPhotoDatabase = new() { entries = { new("a", "old"), null, new("a", "new"), new("b", null) } };
        Assert.Equal(["new", "own", null], new[] { car, other, null }.Select(CarPhotoDatabase.ResolveStoreIcon));
    }
}
