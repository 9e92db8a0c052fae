/*
 * Builds a large collection of cars for the player and measures what the game costs to run. Gather
 * adds the cars one by one and saves the player once at the end; Copy writes the cars' saves to a
 * folder. Independently of that, PlayedGame.Step reports the duration of its game step to Note,
 * and TellCost prints the figures and starts them again from zero.
 */
using System.Diagnostics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Pilot;

/// <summary>Gives the player very many cars, each with its own looks and tuning.</summary>
static class Owner
{
    public static void Gather(int count)
    {
        var models = CarRegistryHolder.GetCarList().OfType<CarScriptableData>().ToArray();
        // With 3 models, cars 0 to 4 get the models 0, 1, 2, 0, 1.
        for (int i = 0; i < count; i++) Add(models[i % models.Length], i);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance!);
    }

    static void Add(CarScriptableData model, int number)
    {
        // The car's number is the seed, so the same number draws the same car as long as the
        // content and the order of draws stay; a draw inserted below changes those after it.
        var chance = new Random(number);
        var all = References.Content!;
        var looks = CarOwnershipManager.CloneVisual(model.ToCarValuesData().visual);
        var finishes = Enum.GetValues<MaterialType>();
        // A slot without paint is skipped. The colour is padded to six hexadecimal digits before
        // FF is added: a draw of 255 gives "#0000FFFF".
        foreach (int slot in new[] { 0, 1, 6 })
            if (looks.paints![slot] is { } paint)
                (paint.colorHex, paint.material) = ($"#{chance.Next(0x1000000):X6}FF", finishes[(number + slot) % finishes.Length]);
        looks.spoilerId = number % all.Spoilers.customSpoilers.Count;
        looks.frontWheel = looks.frontWheel with { rimId = Any(all.Rims.Rims!)!.netId };
        looks.rearWheel = looks.rearWheel with { rimId = looks.frontWheel.rimId };
        looks.exhaustId = Any(all.CarParts.GetPartsByType(CarPartType.Exhaust))!.netId;
        looks.flagId = Any(all.Flags.flags)!.netId;
        var design = Any(all.Designs).vinyls;
        looks.vinyls = [.. design.Select(static decal => decal.Clone())];
        var parts = new UpgradesData();
        for (var part = UpgradePartType.Intake; part <= UpgradePartType.Drivetrain; part++)
        {
            if (References.UpgradeDatabase!.GetUpgrade(part) is not { } upgrade || !upgrade.Suits(model.vehicleType)) continue;
            // A draw of 3 buys the tiers 1, 2 and 3 and equips 3; a draw of 0 buys nothing.
            int tier = chance.Next(upgrade.tiers.Count);
            for (int one = 1; one <= tier; one++) parts.AddPurchasedTier(part, one);
            parts.SetEquippedTier(part, tier);
        }
        var setup = model.ToCarValuesData().suspensionSettings;
        // Runs from 0 down to -4: car 7 gets -2 and car 10 gets 0.
        setup.front.alignment.camber = -number % 5;
        string key = CarOwnershipManager.TryMintOwnedCarDocument(model, looks, true, parts, true, setup);
        if (key.Length == 0) throw new Failure($"No {model.carId}");
        CarOwnershipManager.CompleteOwnedCarAcquisition(key, model);

        T Any<T>(IReadOnlyList<T> list) => list[chance.Next(list.Count)];
    }

    /// <summary>Copies the contents of every car's save, for a comparison.</summary>
    public static void Copy(string folder)
    {
        Directory.CreateDirectory(folder);
        string[] order = [.. UserDetails.Instance!.OwnedCarKeys];
        // A car whose document cannot be loaded gets no copy, though its key still stands in the
        // order file.
        foreach (string key in order)
            if (CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key)) is { } document)
                File.WriteAllText(Path.Combine(folder, key + ".json"), CarJsonHandler.SerializeWrapper(document));
        File.WriteAllLines(Path.Combine(folder, "order"), order);
    }

    static double longest, total;
    static long frames;

    public static void Note(double seconds)
    {
        (longest, total) = (Math.Max(longest, seconds), total + seconds);
        frames++;
    }

    public static void TellCost()
    {
        GC.Collect(2, GCCollectionMode.Forced, true);
        using var own = Process.GetCurrentProcess();
        // With no frame counted, the divisor 1 gives a mean of 0 instead of NaN.
        Console.WriteLine($"  longest frame {longest * 1000:0} ms, mean {total / Math.Max(frames, 1) * 1000:0.0} ms; "
            + $"{GC.GetTotalMemory(true) >> 20} MB managed, {own.WorkingSet64 >> 20} MB in all, cpu {own.TotalProcessorTime.TotalSeconds:0.0} s");
        (longest, total, frames) = (0, 0, 0);
    }
}
