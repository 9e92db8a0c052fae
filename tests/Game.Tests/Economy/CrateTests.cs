/*
 * Tests crates from the player's side: which rewards are shown and rolled, when a car is
 * guaranteed, what the advertising text promises, and how payment, refunds and cooldowns behave. A
 * shared base class starts an account and installs the game's content in the scene, since the
 * services reach it through static references. The tests then raise the level and acquire cars,
 * because both decide what can be won, and open crates or read their chances. Saved car documents
 * are patched where a test needs parts already fitted or upgrades already bought.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Tests.Economy;

/// <summary>A player with the game's real tables.</summary>
public abstract class PlayerWithMoney : SaveFolder
{
    /// <summary>
    /// Shared by all tests that derive from this class. A test that needs other content replaces
    /// the reference to it and leaves this object alone.
    /// </summary>
    protected static readonly GameContent Content = new();

    protected PlayerWithMoney() => Enter();

    /// <summary>
    /// Kept apart from the constructor so that a derived test can start the game again on the same
    /// save folder. The account comes first, then the holders of cars and catalogues, then
    /// progress.
    /// </summary>
    protected void Enter()
    {
        StartWithAccount();
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = Content.Cars);
        new SceneObject("Catalogues").Add<GlobalReferencesInstaller>(installer => installer.content = Content);
        new SceneObject("Progress").Add<ProgressionManager>();
        // The same seed at each start makes the rolls repeatable.
        RewardResolver.Luck = new(7);
    }

    /// <summary>
    /// Looked up at each use, so after another start it gives the new account and not the old one.
    /// </summary>
    protected static UserDetails Player => UserDetails.Instance!;
    /// <summary>
    /// An unknown id throws here and names itself, instead of failing later as a null.
    /// </summary>
    protected static CarScriptableData Model(string id) => CarRegistryHolder.TryGetCarById(id, out var car) ? car : throw new ArgumentException(id);
}

public sealed class CrateTests : PlayerWithMoney
{
    static CrateDefinition Crate(string id) => References.CrateDatabase!.Get(id)!;

    [Fact]
    public void The_displayed_crate_chances_match_the_actual_rolls()
    {
        // A car and a high level come first, since they widen what the crates can offer.
        CarOwnershipManager.AcquireCar(Model("hatch"));
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(40));
        var state = CrateUserState.Read(null);
        foreach (var crate in References.CrateDatabase!.crates)
        {
            var request = CrateRollEngine.BuildRequest(crate) with { focusSelectedCar = crate.focusSelectedCar };
            var told = new List<RewardResolver.RewardChance>();
            RewardResolver.GetChances(request, state, told);
            // Chances are per opening and add up over several rewards, so the sum may exceed 100:
            // an average of 2.5 rewards would be shown as 250 %.
            Assert.Equal(References.RewardConfig!.ExpectedCount(crate.generosity) * 100, told.Sum(chance => chance.chancePercent), 1);

            const int Openings = 4000;
            var kinds = new Dictionary<RewardKind, int>();
            int count = 0;
            for (int i = 0; i < Openings; i++)
            {
                var grants = new List<RewardGrant>();
                // With generosity 0 an opening yields exactly one reward, which the count after
                // the loop confirms. The tallies can then be read as shares.
                RewardResolver.Resolve(request with { generosity = 0 }, state, grants); // one at a time
                foreach (var grant in grants) kinds[grant.kind] = kinds.GetValueOrDefault(grant.kind) + 1;
                count += grants.Count;
            }
            Assert.Equal(Openings, count);
            float all = told.Sum(chance => chance.chancePercent);
            // Shown chances are divided by their sum to compare them with shares. A kind with 50
            // of 250 % should make up 0.2 of the rolls, so between 680 and 920 of 4,000 pass.
            foreach (var kind in told.GroupBy(chance => chance.grant.kind))
                Assert.InRange(kinds.GetValueOrDefault(kind.Key) / (float)Openings, kind.Sum(chance => chance.chancePercent) / all - 0.03f,
                    kind.Sum(chance => chance.chancePercent) / all + 0.03f);
        }
    }

    [Fact]
    public void A_good_reward_is_guaranteed_at_the_pity_threshold()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        CarOwnershipManager.AcquireCar(Model("hatch"));
        // The argument is the number of openings without luck so far. With a threshold of 10 the
        // chance is zero up to 4, then grows by 0.2 per opening and reaches certainty at 9, which
        // is the tenth opening.
        Assert.Equal([0, 0, 0, 0, 0, 0.2f, 0.4f, 0.6f, 0.8f, 1], Enumerable.Range(0, 10).Select(count => CrateService.PityChance(count, 10)));
        var crate = Crate("exotic");
        int cars = 0;
        for (int i = 0; i < 30; i++)
        {
            CurrencyManager.AddCurrency(CurrencyType.Gem, 60);
            // Each round is put right before the guarantee, as the opening sets the count back to
            // 0.
            CrateService.GetOrCreateCrateInventory().PityCountByCrateId[crate.id] = 9;
            // Asked before the opening, because the opening may take the last car that could be
            // won.
            var promised = CrateService.FindCertainCar(crate);
            Assert.True(CrateService.TryBuyOpen(crate, out var result, out string reason), reason);
            // A promised car must be among the rewards with at least the promised tier. If no car
            // is left, the guarantee falls back to a headline reward of tier A or better.
            if (promised is { } tier) Assert.Contains(result!.rewards, won => won.reward.car is not null && won.rarity >= tier);
            else Assert.True(result!.headlineReward.rarity >= StoreTier.A);
            if (promised is not null) cars++;
            Assert.Equal(0, CrateService.GetPityCount(crate));
        }
        // The upper limit is below 30, so the test also proves that the cars ran out and the
        // fallback was used.
        Assert.InRange(cars, 4, 29); // as many as there were to win
    }

    [Fact]
    public void Only_winning_a_car_resets_the_count_towards_a_guaranteed_car()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        CarOwnershipManager.AcquireCar(Model("hatch"));
        var crate = Crate("exotic");
        for (int row = 0, sinceCar = 0; row < 40; row++)
        {
            CurrencyManager.AddCurrency(CurrencyType.Gem, 60);
            // Read before the opening: once no car could be won, the row no longer has to end with
            // one.
            bool canWin = CrateService.FindCertainCar(crate) is not null;
            Assert.True(CrateService.TryBuyOpen(crate, out var result, out string reason), reason);
            if (!canWin) break;
            // Counted here independently of the service. With a threshold of 10, at most 9
            // openings in a row may pass without a car, whatever good parts they gave.
            sinceCar = result!.rewards.Any(static won => won.reward.car is not null) ? 0 : sinceCar + 1;
            Assert.InRange(sinceCar, 0, crate.pityThreshold - 1);
        }
    }

    [Fact]
    public void A_crate_advertises_cars_only_to_players_who_can_win_one()
    {
        var crate = Crate("exotic");
        // A new player's level is too low for the cars in this crate, so the text must not mention
        // them. Only the level changes between the two checks.
        Assert.Equal("Rare parts", CrateService.Describe(crate, CrateUserState.Read(null)));
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        Assert.Equal("Cars and rare parts", CrateService.Describe(crate, CrateUserState.Read(null)));
    }

    [Fact]
    public void A_crate_advertises_upgrade_parts_only_if_an_upgrade_is_left_to_buy()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        string key = CarOwnershipManager.AcquireCar(Model("hatch"));
        Assert.Equal("Parts for the best upgrades", CrateService.Describe(Crate("tuner"), CrateUserState.Read(null)));
        // Nothing but the upgrades changes here, so the other text is due to them alone.
        BuyEveryStep(key);
        Assert.Equal("Looks and parts", CrateService.Describe(Crate("tuner"), CrateUserState.Read(null)));
    }

    /// <summary>
    /// Replaces the car's upgrades with a list of all tiers from 1 upwards; tier 0 is not recorded
    /// as a purchase. A car without a saved document fails the assertion, as none is created.
    /// </summary>
    static void BuyEveryStep(string key) => Assert.True(CarJsonHandler.TryPatchDocument(key, static document =>
    {
        document.upgrades = new();
        foreach (var upgrade in References.UpgradeDatabase!.allUpgrades)
            for (int step = 1; step < upgrade!.tiers.Count; step++) document.upgrades.AddPurchasedTier(upgrade.partType, step);
    }, createIfMissing: false));

    [Fact]
    public void A_crate_advertises_only_what_the_player_can_still_win()
    {
        string key = CarOwnershipManager.AcquireCar(Model("hatch"));
        // Each store item is put in the backpack and marked as owned. After that the upgrades are
        // all that keeps these crates from having nothing new, as the second check shows.
        foreach (var item in References.StoreItemDatabase!.Items.OfType<StoreItem>())
        {
            InventoryService.Add(item, 1);
            InventoryService.GrantPreOwned(item);
        }
        Assert.Equal(["A little of everything", "Looks and parts", "Parts for the best upgrades", "Rare parts"], Promises());
        BuyEveryStep(key);
        Assert.Equal(Enumerable.Repeat(CrateService.HasAll, 4), Promises());

        // Crates that focus on the selected car are left out. The texts come in the order of the
        // crate table.
        static IEnumerable<string> Promises() =>
            References.CrateDatabase!.crates.Where(static crate => !crate.focusSelectedCar)
                .Select(static crate => CrateService.Describe(crate, CrateUserState.Read(null)));
    }

    [Fact]
    public void A_crate_never_gives_a_part_that_every_matching_car_already_has()
    {
        // One part is specific to the car model and the other is a paint texture, so both kinds of
        // check are covered, each in a crate that can hold it.
        var kit = Model("hatch").bodyKitDatabase!.frontBumpers[^1]!;
        var texture = Content.PaintTextures.textures.Find(static texture => texture.acquisition == StoreAcquisition.Crate)!;
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        string key = CarOwnershipManager.AcquireCar(Model("hatch"));
        Assert.Equal((true, true), CanBeWon());
        // Both parts are written straight into the saved car, without passing through the
        // backpack.
        Assert.True(CarJsonHandler.TryPatchDocument(key, document =>
        {
            document.carValues.visual!.frontBumperId = kit.netId;
            document.carValues.visual.paints![0]!.customMaterialId = texture.id;
        }, createIfMissing: false));
        Assert.Equal((false, false), CanBeWon());
        // A second car of the same model comes without them, so one matching car that lacks a part
        // is enough to offer it again.
        CarOwnershipManager.AcquireCar(Model("hatch")); // the part fits this car, too
        Assert.Equal((true, true), CanBeWon());

        (bool Kit, bool Texture) CanBeWon() => (IsIn("focus", kit.store), IsIn("junkyard", texture));
        bool IsIn(string crate, StoreItem? item) => CrateService.GetDropChanceViews(Crate(crate)).Any(line => line.reward.storeItem == item);
    }

    [Fact]
    public void Exhausts_are_offered_only_to_owners_of_a_combustion_car()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        CarOwnershipManager.AcquireCar(Model("dot"));
        // The only car so far takes no exhaust, so none may be among the chances.
        Assert.False(HoldsExhausts());
        CarOwnershipManager.AcquireCar(Model("hatch"));
        Assert.True(HoldsExhausts());
        // The keys are in order of purchase: the first car shows no exhaust among its fitted
        // parts, the second does.
        Assert.Equal([false, true], UserDetails.Instance!.OwnedCarKeys.Select(static key => InventoryPanelManager.FindFitted(key).Exists(IsExhaust)));

        static bool HoldsExhausts() => CrateService.GetDropChanceViews(Crate("junkyard")).Any(static line => IsExhaust(line.reward.storeItem));
        static bool IsExhaust(StoreItem? item) => Content.CarParts.exhausts.Exists(exhaust => exhaust!.store == item);
    }

    [Fact]
    public void A_new_level_announces_only_items_that_fit_the_players_cars()
    {
        // The four items differ in what they fit: the brakes fit every car used here, the intake
        // and the exhaust need the second car, and the rim belongs to one model.
        var intake = References.UpgradeDatabase!.GetUpgrade(UpgradePartType.Intake)!.tiers[1]!.store!;
        StoreItem pipe = Content.CarParts.exhausts[2]!.store!, rim = References.StoreItemDatabase!.Items.Single(static item => item?.onlyForCar == "hothatch")!;
        var brakes = References.UpgradeDatabase.GetUpgrade(UpgradePartType.Brakes)!.tiers[2]!.store!;
        CarOwnershipManager.AcquireCar(Model("dot"));
        Assert.Equal([brakes], FindNews());
        CarOwnershipManager.AcquireCar(Model("hatch"));
        Assert.Equal([intake, pipe, brakes], FindNews());
        CarOwnershipManager.AcquireCar(Model("hothatch"));
        Assert.Equal([intake, pipe, rim, brakes], FindNews());

        // Intersect keeps the order of the array and drops other news, so the expected lists
        // follow this array and not the order in which the news is found.
        IEnumerable<StoreItem> FindNews() => new[] { intake, pipe, rim, brakes }.Intersect(References.StoreItemDatabase!.FindNews(1, 8));
    }

    /// <summary>Players buy the crate that a locked part names, so it must hold that part.</summary>
    [Fact]
    public void A_crate_locked_item_can_be_won_in_the_crate_that_its_lock_names()
    {
        // At this level no item is held back by a level requirement, which leaves the crate locks
        // to be examined.
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(99));
        CarOwnershipManager.AcquireCar(Model("hatch"));
        // Keyed by the name in capitals, because the lock text is used as the key below. A lock
        // that names no crate throws and so fails the test, too.
        var won = References.CrateDatabase!.crates.ToDictionary(static crate => crate.displayName.ToUpperInvariant(), static crate =>
        {
            var chances = new List<RewardResolver.RewardChance>();
            RewardResolver.GetChances(CrateRollEngine.BuildRequest(crate), CrateUserState.Read("hatch"), chances);
            return chances.Select(static chance => chance.grant.storeItem).ToHashSet();
        });
        var locked = References.StoreItemDatabase!.Items.OfType<StoreItem>()
            .Where(static item => ItemLocks.ResolveStoreLockBadge(item, 99) == ItemLockBadge.CrateLocked);
        // Offending items are turned into text so that a failure lists each one with the crate it
        // names.
        Assert.Empty(locked.Where(item => !won[ConfirmationPanelController.GetCrateSourceText(item)].Contains(item))
            .Select(static item => $"{item.displayName}: {ConfirmationPanelController.GetCrateSourceText(item)}"));
    }

    /// <summary>A car that is guaranteed after a row of crates is not replaced by anything else.</summary>
    [Fact]
    public void The_guaranteed_car_is_given_even_if_only_one_is_left_to_win()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(99));
        var last = Model("muscle");
        // Every car but one is acquired, so the guarantee has a single candidate.
        foreach (var car in CarRegistryHolder.GetCarList())
            if (car != last) CarOwnershipManager.AcquireCar(car);
        // The crate offers cars only, and with generosity 0 it gives one reward, so nothing can
        // hide a missing car.
        var crate = new CrateDefinition { id = "cars", generosity = 0, pityEnabled = true, allowedBuckets = [new(CrateBucket.Car, 1)] };
        CrateService.GetOrCreateCrateInventory().PityCountByCrateId[crate.id] = 9;
        Assert.Equal(last.store!.tier, CrateService.FindCertainCar(crate));
        Assert.True(CrateService.TryBuyOpen(crate, out var result, out string reason), reason);
        Assert.Equal(last, Assert.Single(result!.rewards).reward.car);
    }

    [Fact]
    public void A_guaranteed_car_stays_guaranteed_if_it_could_not_be_saved()
    {
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(60));
        // The car bucket has weight 0 beside cash and gold, so the car has to come from the
        // guarantee. A price of 0 lets the crate be opened without any gems.
        var crate = new CrateDefinition
        {
            id = "cars", price = 0, priceCurrency = CurrencyType.Gem, generosity = 100, pityEnabled = true,
            allowedBuckets = [new(CrateBucket.Cash, 1), new(CrateBucket.Gold, 1), new(CrateBucket.Car, 0)],
        };
        CrateService.GetOrCreateCrateInventory().PityCountByCrateId[crate.id] = 9;
        // A file takes the place of the car folder, so saving a car fails. This works only while
        // no car has been saved, or the folder would already exist.
        File.WriteAllText(CarJsonHandler.GetSaveFolder(), ""); // nothing can be written there
        Assert.True(CrateService.TryBuyOpen(crate, out var without, out string reason), reason);
        File.Delete(CarJsonHandler.GetSaveFolder());
        // The first opening succeeded without its car and must not have used up the guarantee; the
        // second one delivers it.
        Assert.True(CrateService.TryBuyOpen(crate, out var with, out reason), reason);
        Assert.Equal((0, 1), (without!.rewards.Count(IsCar), with!.rewards.Count(IsCar)));

        static bool IsCar(CrateRollEngine.CrateRewardView won) => won.reward.kind == RewardKind.Car;
    }

    [Fact]
    public void An_empty_crate_is_refunded()
    {
        var nothing = new CrateDefinition { id = "none", price = 500, allowedBuckets = [new(CrateBucket.BodyKit, 1)] };
        // With an empty reward table the crate's one bucket has nothing to give and no cash is
        // paid instead.
        References.Content = new() { Rewards = new() }; // pays nothing
        Assert.False(CrateService.TryBuyOpen(nothing, out _, out string reason));
        // 40,000 is the starting cash, so the price of 500 was not kept.
        Assert.Equal(("No eligible rewards found.", 40000), (reason, CurrencyManager.Cash));
        // An owned crate has no price to return; here the crate itself must stay in the player's
        // possession.
        CrateService.AddOwned(nothing, 1);
        Assert.False(CrateService.TryOpen(nothing, out _, out _));
        Assert.Equal(1, CrateService.GetOwnedCount(nothing));
    }

    [Fact]
    public void A_paid_crate_is_received_although_the_last_one_was_opened_on_two_devices()
    {
        var crate = new CrateDefinition { id = "some", price = 500 };
        // Puts the owned count at -1, as two devices opening the same crate can leave it. Merely
        // adding the purchase would give 0 and the player would have paid for nothing.
        CrateService.Change(CrateService.GetOrCreateCrateInventory().OwnedCrates, crate.id, -1);
        Assert.True(CrateService.TryPurchase(crate, out string reason), reason);
        Assert.Equal((39500, 1), (CurrencyManager.Cash, CrateService.GetOwnedCount(crate)));
    }

    [Fact]
    public void Free_crates_have_a_cooldown_and_crate_prices_rise_in_between()
    {
        CarOwnershipManager.AcquireCar(Model("hatch"));
        var crate = Crate("junkyard");
        Assert.True(CrateService.TryBuyOpen(crate, out _, out _));
        // A purchase makes the next one dearer by a fixed step, and the free claim below takes the
        // price back to its base.
        Assert.Equal(crate.price + crate.cashBuyPriceIncrease, CrateService.GetCurrentPrice(crate).amount);
        Assert.True(CrateService.TryClaimFree(crate, out _, out _));
        Assert.Equal(crate.price, CrateService.GetCurrentPrice(crate).amount);
        Assert.False(CrateService.TryClaimFree(crate, out _, out string reason));
        Assert.Equal("Free claim is not ready yet.", reason);
        Assert.True(CrateService.TryGetCooldownRemaining(crate, out var left));
        // The lower limit leaves a minute for the time that passes between the claim and this
        // check.
        Assert.InRange(left.TotalMinutes, crate.cooldownMinutes - 1, crate.cooldownMinutes);
    }
}
