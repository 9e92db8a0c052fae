/*
 * Pins down the saved form of a car and the small records in it: key names and order, defaults for
 * missing keys, colours, decals and upgrades. Most tests send a record through JSON or a copy and
 * compare the result with what went in. Existing car files depend on this form, so a renamed field
 * or a changed default shows up here first.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Tests.CarValues;

public class RecordsTests
{
    /// <summary>
    /// The records keep their data in public fields, which System.Text.Json skips unless told
    /// otherwise.
    /// </summary>
    static readonly JsonSerializerOptions fields = new() { IncludeFields = true };

    [Fact]
    public void Missing_keys_get_their_default_values()
    {
        var empty = JsonSerializer.Deserialize<CarValuesData>("{}", fields)!;
        // Comparing the two as text covers all saved fields at once, including ones added later.
        Assert.Equal(JsonSerializer.Serialize(new CarValuesData(), fields), JsonSerializer.Serialize(empty, fields));
        // The defaults alone do not make a drivable car: the gears have to come from a model.
        Assert.Equal(CarDriveReadyFail.IceGears, CarDriveReady.Evaluate(empty));

        // Names single fields deep inside nested objects. Their neighbours must keep their
        // defaults, such as the ride height of 0.35 beside the given stiffness, and the unknown
        // key is skipped.
        var partly = JsonSerializer.Deserialize<CarValuesData>("""
            {"weight":900,"unknown":[1],"suspensionSettings":{"front":{"damping":{"stiffness":20000}}},"visual":{"rearWheel":{"tireWidth":255}}}
            """, fields)!;
        Assert.Equal((900, 0.35f, 20000f, 12000f), (partly.weight, partly.suspensionSettings.front.damping.rideHeight,
            partly.suspensionSettings.front.damping.stiffness, partly.suspensionSettings.rear.antiRollBarStiffness));
        Assert.Equal(new WheelConfig(0, 255, 25, 19), partly.visual!.rearWheel);
    }

    [Fact]
    public void Saved_keys_keep_their_names_and_order()
    {
        var painted = new CarValuesData { visual = new() { vinyls = [new() { color = new(0.5f, 0, 1, 1) }] } };
        var saved = JsonSerializer.SerializeToNode(painted, fields)!.AsObject();
        // The marks for chosen looks and build, the condition stamp and the upgrades are missing
        // from this list: a new car's file does not contain them.
        Assert.Equal("vehicleType dragCoefficient frontalArea downforceFactor brakes tires weight wheelRadius weightTransferRatio suspensionSettings "
            + "clutch differential driveTrain iceSystem evSystem visual fuelType currentFuelLiters grimeAmount oilCondition nitroCapacity "
            + "nitroRechargeRate nitroPowerScale", Keys(saved));
        Assert.Equal("camber toe ackermann steeringAngle", Keys(saved["suspensionSettings"]!["front"]!["alignment"]!));
        Assert.Equal("netId position rotation scale color hitPoint hitNormal isText text isBold isItalic fontId", Keys(saved["visual"]!["vinyls"]![0]!));
        // A decal's colour is stored as fractions from 0 to 1, not as the bytes of NetworkColor.
        Assert.Equal("""{"r":0.5,"g":0,"b":1,"a":1}""", saved["visual"]!["vinyls"]![0]!["color"]!.ToJsonString());
        // Enums are saved as numbers, so the order of their members is part of the file format.
        Assert.Equal(1, (int)saved["fuelType"]!);

        static string Keys(JsonNode node) => string.Join(' ', node.AsObject().Select(pair => pair.Key));
    }

    [Fact]
    public void Decals_are_unchanged_after_saving_and_loading()
    {
        var decal = new VinylDecalData { position = new(1, 2, 3), scale = new(-1, 0.5f), text = "KV-57X4", isText = true };
        var read = JsonSerializer.Deserialize<VinylDecalData>(JsonSerializer.Serialize(decal, fields), fields)!;
        Assert.Equal((decal.position, decal.scale, decal.text, true), (read.position, read.scale, read.text, read.isText));
        // The copy is a separate object, and empty places in the array are accepted.
        Assert.NotSame(read, VinylDecalData.CloneArray([read, null])[0]);
    }

    /// <summary>
    /// Six digits give an opaque colour and eight include alpha, with or without the sign in front.
    /// Anything else, including the three-digit short form and null, reads as opaque white.
    /// </summary>
    [Theory]
    [InlineData("#102030", 16, 32, 48, 255)]
    [InlineData("10203040", 16, 32, 48, 64)]
    [InlineData("#0102abFF99", 1, 2, 171, 255)]
    [InlineData("#FFF", 255, 255, 255, 255)]
    [InlineData("no color", 255, 255, 255, 255)]
    [InlineData(null, 255, 255, 255, 255)]
    public void Colours_are_read_from_text(string? text, byte r, byte g, byte b, byte a)
    {
        var color = new NetworkColor(text);
        Assert.Equal(new(r, g, b, a), color);
        // The ways out through text, bytes and fractions must each lead back to exactly the same
        // colour.
        Assert.Equal(color, new(color.ToHex()));
        Assert.Equal(color, new(color.ToColor32()));
        Assert.Equal(color, new(color.ToColor()));
    }

    [Fact]
    public void Half_colour_steps_are_rounded_to_the_even_number() =>
        Assert.Equal(new NetworkColor(128, 126, 255, 0), new NetworkColor(new Vector4(0.5f, 126.5f / 255, 7, float.NaN)));

    [Fact]
    public void Upgrades_remember_the_bought_tiers()
    {
        var upgrades = new UpgradesData();
        upgrades.AddPurchasedTier(UpgradePartType.Turbo, 2);
        // Buying the same tier again adds no second entry; the list is [0, 2], as tier 0 is owned
        // from the start.
        upgrades.AddPurchasedTier(UpgradePartType.Turbo, 2);
        upgrades.SetEquippedTier(UpgradePartType.Turbo, 2);
        var copy = upgrades.Clone();
        // Changed only after the copy was made, so a copy that shared its parts would lose its
        // tier 2 as well.
        upgrades.SetEquippedTier(UpgradePartType.Turbo, 0);

        Assert.Equal([0, 2], copy.partUpgrades![(int)UpgradePartType.Turbo]!.purchasedTiers!);
        Assert.Equal((true, false, true, false), (copy.HasPurchasedTier(UpgradePartType.Turbo, 2), copy.HasPurchasedTier(UpgradePartType.Turbo, 1),
            copy.HasEquippedUpgrade(), upgrades.HasEquippedUpgrade()));

        var old = JsonSerializer.Deserialize<UpgradesData>("""{"partUpgrades":[{"equippedTier":1,"purchasedTiers":[0,1]}]}""", fields)!;
        // Intake has the list's single place. Setting a part beyond its end does nothing, and
        // reading one gives tier 0, with no exception in either case.
        old.SetEquippedTier(UpgradePartType.Clutch, 3); // its file knows only one part
        Assert.Equal((1, 0), (old.GetEquippedTier(UpgradePartType.Intake), old.GetEquippedTier(UpgradePartType.Clutch)));
        Assert.Equal([0, 1], old.partUpgrades![0]!.purchasedTiers!);
    }
}
