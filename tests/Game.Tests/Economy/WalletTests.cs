/*
 * Covers the player's balances and what changes them: single amounts, bundled costs, rewards, car
 * deals with a server, and cars that are taken back. The tests act through static services such as
 * CurrencyManager, CarDeals and Belongings, and compare the balances with the 40,000 cash that a
 * new player has. Where something needs time, as animated texts and settlements do, the test steps
 * the game loop itself. The server is replaced by a delegate in CarDeals.Notary, whose null means
 * that no answer came.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Economy;

public sealed class WalletTests : PlayerWithMoney
{
    [Fact]
    public void A_new_player_has_starting_money_and_the_balance_survives_a_restart()
    {
        Assert.Equal(FirstRunService.InitialCash, CurrencyManager.Cash);
        Assert.True(new CurrencyAmount(12500, CurrencyType.Cash).TrySpend());
        CurrencyManager.AddCurrency(CurrencyType.Gem, 3);
        GameLoop.Quit();
        StartWithAccount();
        Assert.Equal((27500, 0, 3), (CurrencyManager.Cash, CurrencyManager.Gold, CurrencyManager.Gem));
    }

    /// <summary>
    /// The player has 40,000 cash, 4 gems and no gold. If several currencies fall short, cash is
    /// named first, as in the third row. Cash is also the result when nothing is missing, so it
    /// does not show by itself whether a cost can be paid.
    /// </summary>
    [Theory]
    [InlineData(100, 0, 4, true, CurrencyType.Cash)]
    [InlineData(100, 0, 5, false, CurrencyType.Gem)]
    [InlineData(40001, 1, 5, false, CurrencyType.Cash)]
    [InlineData(0, 1, 0, false, CurrencyType.Gold)]
    [InlineData(0, -1, 0, true, CurrencyType.Cash)]
    public void A_cost_is_paid_in_full_or_not_at_all(int cash, int gold, int gem, bool isPaid, CurrencyType missing)
    {
        CurrencyManager.AddCurrency(CurrencyType.Gem, 4);
        var cost = new CurrencyCostBundle { cash = cash, gold = gold, gem = gem };
        Assert.Equal(missing, CurrencyManager.GetFirstMissingCurrency(cost));
        Assert.Equal(isPaid, CurrencyManager.TryRemoveCurrency(cost));
        // A refused cost leaves even its affordable part alone: 100 cash with 5 gems still leaves
        // 40,000 and 4.
        Assert.Equal(isPaid ? (40000 - cash, 4 - gem) : (40000, 4), (CurrencyManager.Cash, CurrencyManager.Gem));
    }

    [Fact]
    public void Balances_never_overflow_or_become_negative()
    {
        CurrencyManager.AddCurrency(CurrencyType.Cash, int.MaxValue);
        Assert.Equal(int.MaxValue, UserDetails.Instance!.Progress.Cash);
        Assert.False(CurrencyManager.TryRemoveCurrency(CurrencyType.Gold, 1, queueServerDelta: true));
        Assert.False(CurrencyManager.TryRemoveCurrency(CurrencyType.Gold, -1, queueServerDelta: true));
        Assert.False(CurrencyManager.TryRemoveCurrency(CurrencyType.Token, 1, queueServerDelta: true));
        Assert.Equal(0, CurrencyManager.Gold);
    }

    [Fact]
    public void A_balance_change_is_animated_only_on_the_first_screen_that_shows_it()
    {
        static Text ShowOn(string screen)
        {
            var text = Canvas.New(screen).Area.Text("", Letters.Body);
            text.Object.Add<BalanceText>(balance => balance.Text = text);
            return text;
        }
        Text[] balances = [ShowOn("road"), ShowOn("page")];
        GameLoop.Step(0.01f);
        balances[1].Object.SetActive(false);
        Assert.True(new CurrencyAmount(21500, CurrencyType.Cash).TrySpend());
        // After 0.05 s the visible text is still in the middle of its animation, which shows as a
        // colour tag. The hidden one is shown a second later and must have plain text after the
        // same 0.05 s, or it would be repeating the animation.
        for (int i = 0; i < 5; i++) GameLoop.Step(0.01f);
        Assert.Contains("color", balances[0].Content);
        for (int i = 0; i < 100; i++) GameLoop.Step(0.01f);
        balances[1].Object.SetActive(true);
        for (int i = 0; i < 5; i++) GameLoop.Step(0.01f);
        Assert.Equal(["<sprite=0> 18,500", "<sprite=0> 18,500"], balances.Select(static text => text.Content));
    }

    [Fact]
    public void A_car_deal_is_settled_only_for_the_account_that_made_it()
    {
        var details = UserDetails.Instance!;
        CarDeal here = new("1-100-a", "hatch~1", 100, IsSale: true), elsewhere = new("2-100-a", "hatch~2", 100, IsSale: true) { Player = "another" };
        details.OpenDeals.AddRange([here, elsewhere]);
        // False is an answer too, so it closes the deal of this account; the other deal must stay
        // in the list although the same answer would be given.
        CarDeals.Notary = static (_, _) => Task.FromResult<bool?>(false);
        _ = CarDeals.SettleAll();
        GameLoop.Step(0.01f);
        Assert.Equal([elsewhere], details.OpenDeals);
    }

    /// <summary>
    /// Lets timers fire at once instead of after their due time, so that the pauses between two
    /// questions to the server take no real time.
    /// </summary>
    sealed class ImpatientTime : TimeProvider
    {
        public override ITimer CreateTimer(TimerCallback callback, object? state, TimeSpan dueTime, TimeSpan period) =>
            base.CreateTimer(callback, state, TimeSpan.Zero, period);
    }

    [Fact]
    public void The_server_is_asked_about_a_deal_until_it_answers()
    {
        Clock.Source = new ImpatientTime();
        var purchase = new CarDeal("1-100-a", "hatch~1", 100, IsSale: false);
        UserDetails.Instance!.OpenDeals.Add(purchase);
        int asked = 0, told = 0;
        // The first two questions stay unanswered, and the third confirms what the caller wanted.
        CarDeals.Notary = (_, isWanted) => Task.FromResult<bool?>(++asked < 3 ? null : isWanted);
        CarDeals.HeardLater += Tell;
        var settling = CarDeals.Settle(purchase, isWanted: true);
        _ = CarDeals.SettleAll(); // the connection is back: the buyer is told once, by the call that asked first
        // Timers call back on another thread, so each frame is followed by a short sleep. The
        // limit of 1000 rounds turns a settlement that never ends into a failed check instead of a
        // hanging test.
        for (int i = 0; i < 1000 && !settling.IsCompleted; i++, Thread.Sleep(1)) GameLoop.Step(0.01f);
        // The event is static and would otherwise keep calling this test's handler during later
        // tests.
        CarDeals.HeardLater -= Tell;
        Assert.True(settling is { IsCompletedSuccessfully: true, Result: true });
        Assert.Empty(UserDetails.Instance.OpenDeals);
        Assert.Equal(0, told);

        void Tell(CarDeal deal, bool cameAbout) => told++;
    }

    /// <summary>
    /// Unknown or unclosed placeholders stay as they are. The inline list leaves out amounts of
    /// zero, here the gold, and shows XP just when asked to.
    /// </summary>
    [Theory]
    [InlineData("You won {cash}!", "You won 1,500!")]
    [InlineData("{inline:plus}", "+1,500 <sprite=0> 20 <sprite=2>")]
    [InlineData("{inline: NL , xp}", "1,500 <sprite=0>\n20 <sprite=2>\n4,150 <sprite=3>")]
    [InlineData("{xp} XP {Gold}", "4,150 XP {Gold}")]
    [InlineData("{bonus} and {cash", "{bonus} and {cash")]
    [InlineData("{inlinex}", "1,500 <sprite=0> 20 <sprite=2>")]
    public void Reward_texts_are_filled_with_the_amounts(string template, string text) =>
        Assert.Equal(text, Reward.WithDerivedXp(1500, 0, 20).ApplyTemplate(template));

    [Fact]
    public void XP_is_derived_from_the_money_unless_it_is_set()
    {
        // The values agree with a tenth of the cash plus 50 for each gold, where halves go to the
        // even number: 2.5 becomes 2 and 3.5 becomes 4.
        Assert.Equal((2, 4, 50), (Reward.WithDerivedXp(25, 0, 0).Xp, Reward.WithDerivedXp(35, 0, 0).Xp, Reward.WithDerivedXp(0, 1, 0).Xp));
        var reward = Reward.WithDerivedXp(100, 1, 0);
        Assert.Equal((200, 2, 120), (reward.Scaled(2).Cash, reward.Scaled(2).Gold, reward.Scaled(2).Xp));
        // With false as the second argument the cash alone is doubled, while gold and XP keep
        // their values.
        Assert.Equal((200, 1, 60), (reward.Scaled(2, false).Cash, reward.Scaled(2, false).Gold, reward.Scaled(2, false).Xp));
        // A sum adds the XP of its parts: 5 cash derives 0.5, rounded to 0, so the result is 0,
        // whereas deriving it again from 10 cash would give 1.
        Assert.Equal((10, 0), ((new Reward(5, 0, 0, 0) + Reward.WithDerivedXp(5, 0, 0)).Cash, (new Reward(5, 0, 0, 0) + Reward.WithDerivedXp(5, 0, 0)).Xp));
        Assert.All([0f, -1, float.NaN], factor => Assert.True(reward.Scaled(factor).IsEmpty));
    }

    /// <summary>The car had already been given on another of the player's devices, and this one learns of that after days of driving it.</summary>
    [Fact]
    public void Taking_back_a_car_refunds_its_upgrades_and_keeps_its_bought_parts()
    {
        var before = Belongings.Now;
        string key = CarOwnershipManager.AcquireCar(Model("hatch"));
        // The difference is taken before the car is changed, so it does not list the turbo or the
        // rims; TakeBack has to find those on the car itself.
        var won = (Belongings.Now - before).Things;
        const int NewRim = 3;
        Assert.True(CarJsonHandler.TryPatchDocument(key, static car =>
        {
            car.upgrades.AddPurchasedTier(UpgradePartType.Turbo, 1);
            car.carValues.visual!.frontWheel.rimId = car.carValues.visual.rearWheel.rimId = NewRim;
        }, createIfMissing: false));
        var turbo = References.UpgradeDatabase!.allUpgrades.Find(static upgrade => upgrade?.partType == UpgradePartType.Turbo)!;
        Assert.True(turbo.tiers[1]!.TryGetEconomy(Model("hatch").store!.tier, out var paid));
        Belongings.TakeBack(won);
        Assert.Empty(Player.OwnedCarKeys);
        // The car was acquired without paying, so the cash may grow by the price of the turbo and
        // no more.
        Assert.Equal(paid.price, CurrencyManager.Wallet.Cash - before.Money.Cash);
        Assert.True(InventoryService.Has(References.RimDatabase!.GetRimByNetId(NewRim)!.store, 1));
    }
}
