using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Tests.Economy;

/// <summary>
/// The game is killed at every moment of a purchase. After its next start the player has either what they had or what they bought: never the price gone
/// without the thing nor the thing without the price, and never a part that is neither on the car nor in the backpack, or on both.
/// </summary>
public sealed class KilledBuyerTests : PlayerWithMoney
{
    const int Frames = 12;
    const int OldRim = 3, BetterRim = 13;

    static readonly Dictionary<string, Func<KilledBuyerTests, bool>> deeds = new()
    {
        ["a car"] = static buyer => Model("hatch").store!.GetPrice().TrySpend() && CarOwnershipManager.AcquireCar(Model("hatch")).Length > 0,
        ["a better rim"] = static buyer => buyer.PutOn(BetterRim),
        ["a rim out of the backpack"] = static buyer => buyer.PutOn(OldRim),
        ["a crate"] = static buyer => CrateService.TryBuyOpen(References.CrateDatabase!.Get("junkyard"), out _, out _),
        ["the gift of the day"] = static buyer => DailyRewardsManager.Instance!.TryClaim(1, out _),
    };

    public static TheoryData<string> Deeds => [.. deeds.Keys];

    readonly List<Dictionary<string, byte[]>> moments = []; // all files, as the next start finds them after a kill at that moment

    [Theory, MemberData(nameof(Deeds))]
    public void A_crash_during_a_purchase_loses_neither_money_nor_goods(string deed)
    {
        CurrencyManager.AddCurrency(CurrencyType.Cash, 500_000);
        Assert.NotEmpty(CarOwnershipManager.AcquireCar(Model("coupe")));
        Assert.True(PutOn(OldRim) && (deed != "a rim out of the backpack" || PutOn(BetterRim)));
        for (int start = 0; start < 2; start++) // daily counters begin with the first start
        {
            GameLoop.Quit(); // saves everything
            EnterAgain();
        }
        int before = Worth();
        moments.Clear();
        CarJsonHandler.CarWritten += KeepMoment;
        Assert.True(deeds[deed](this));
        CarJsonHandler.CarWritten -= KeepMoment;
        int after = Worth();
        for (int frame = 0; frame < Frames; frame++)
        {
            KeepMoment();
            GameLoop.Step(1 / 60f);
            Thread.Sleep(1);
        }
        GameLoop.Quit();
        KeepMoment();

        var worths = new List<int>();
        foreach (var files in moments)
        {
            Directory.Delete(Folder, recursive: true);
            foreach (var (path, bytes) in files)
            {
                Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                File.WriteAllBytes(path, bytes);
            }
            EnterAgain();
            worths.Add(Worth());
        }
        Assert.Equal(after, worths[^1]);
        Assert.All(worths, worth => Assert.True(worth == before || worth == after, $"{before} became {string.Join(", ", worths)}"));
    }

    [Fact]
    public void A_prize_still_on_screen_during_a_crash_is_paid_once_at_the_next_start()
    {
        Player.OpenPrizes.Add(new("hill", Stars: 2, Cash: 1500, Gold: 0, Gem: 3, Xp: 750));
        UserDetailsJsonHandler.SaveUserDetailsSync(Player);
        for (int start = 0; start < 2; start++)
        {
            Enter();
            OfflineEventUIController.PayOpenPrizes();
            Assert.Equal((41_500, 3, 2), (CurrencyManager.Cash, CurrencyManager.Gem, UserDetailsJsonHandler.GetOfflineEventBestStars("hill")));
            GameLoop.Quit();
        }
    }

    void EnterAgain()
    {
        Enter();
        new SceneObject("Days").Add<DailyRewardsManager>(manager => manager.database = Content.Progress.Daily);
    }

    void KeepMoment(string car) => KeepMoment();

    /// <summary>
    /// Copies all files, progress before the player's document. The game writes these in the opposite order, so every copy is a state that existed.
    /// </summary>
    void KeepMoment() => moments.Add(Directory.GetFiles(Folder, "*", SearchOption.AllDirectories)
        .Where(static path => !path.EndsWith(".tmp", StringComparison.Ordinal))
        .Order(StringComparer.Ordinal).ToDictionary(static path => path, File.ReadAllBytes));

    /// <summary>The value of everything that the player has, in cash.</summary>
    static int Worth()
    {
        long worth = CurrencyManager.Cash + EconomyUtility.GetValue(CurrencyType.Gold, CurrencyManager.Gold)
            + EconomyUtility.GetValue(CurrencyType.Gem, CurrencyManager.Gem);
        foreach (var (id, count) in Player.Inventory.ItemCounts) worth += count * References.StoreItemDatabase!.GetById(id)!.GetItemValue();
        foreach (string key in Player.OwnedCarKeys)
        {
            var looks = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!.visual!;
            InstalledCosmeticParts.Visit(looks, null, part => worth += part?.GetItemValue() ?? 0);
        }
        var days = DailyRewardsManager.Instance!;
        if (days.IsDayClaimable(1)) worth += days.GetRewardForDay(1)!.Reward.CurrencyReward.Cash;
        return (int)worth;
    }

    static string Key => Player.SelectedOwnedCarKey!;

    bool PutOn(int rim)
    {
        int worn = CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(Key))!.visual!.frontWheel.rimId;
        return new PartExchange().Take(Rim(rim)).Return(Rim(worn)).TryComplete(Key, () => CarJsonHandler.TryPatchDocument(Key, car =>
        {
            KeepMoment(); // paid, and not on the car yet
            car.carValues.visual!.frontWheel.rimId = car.carValues.visual.rearWheel.rimId = rim;
        }, createIfMissing: false));
    }

    static StoreItem? Rim(int id) => References.RimDatabase!.GetRimByNetId(id)!.store;
}
