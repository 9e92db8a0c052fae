/*
 * Checks that a pack bought from the platform store reaches the player's balance once, however the
 * session ends. The tests put an IapManager into the scene, buy through it and read the balance
 * from CurrencyManager. PlatformStore is static and outlives StartAgain, which quits the game,
 * enters it again and builds a new shop. An order left open in one session is therefore settled in
 * the next.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Economy;

/// <summary>Packs of money, and games that end at the worst moment.</summary>
public sealed class PackTests : PlayerWithMoney
{
    /// <summary>
    /// xUnit creates the class anew for each test, so this reopens the static store after the test
    /// that closes it.
    /// </summary>
    public PackTests() => PlatformStore.IsOpen = true;

    static IapManager Shop()
    {
        var shop = new SceneObject("Shop").Add<IapManager>();
        GameLoop.Step(1 / 60f);
        return shop;
    }

    IapManager StartAgain()
    {
        GameLoop.Quit();
        Enter();
        return Shop();
    }

    [Theory]
    [InlineData(PlatformStore.Mood.Sells, 150, 150)]
    [InlineData(PlatformStore.Mood.Refuses, 0, 0)]
    [InlineData(PlatformStore.Mood.Waits, 0, 150)] // paid by the next start
    public void A_currency_pack_is_credited_at_most_once_whatever_the_store_answers(PlatformStore.Mood mood, int gems, int gemsLater)
    {
        var shop = Shop();
        shop.Store.Answers = mood;
        shop.Buy("gems.t2");
        Assert.Equal((gems, mood != PlatformStore.Mood.Waits), (CurrencyManager.Gem, shop.CanBuy("gems.t2")));
        StartAgain();
        Assert.Equal(gemsLater, CurrencyManager.Gem);
        StartAgain();
        Assert.Equal((gemsLater, 0, 0), (CurrencyManager.Gem, PlatformStore.Unconfirmed.Length, Player.FulfilledOrders.Count));
    }

    /// <summary>The store never heard that the pack was given, so it sends the order again and again.</summary>
    [Fact]
    public void A_repeated_store_order_is_not_credited_twice()
    {
        var shop = Shop();
        string? order = null;
        shop.Store.PurchasePending += paid => order = paid.TransactionId;
        shop.Buy("gold.t1");
        Player.FulfilledOrders.Add(order!); // killed between the save and the confirmation
        UserDetailsJsonHandler.SaveUserDetailsSync(Player);
        // Puts the order back among those the store holds as paid; 400 gold after the restart
        // would mean that it was credited twice.
        Engine.Content.Preferences.SetText("store.paid", $"{order},gold.t1");
        StartAgain();
        Assert.Equal((200, 0), (CurrencyManager.Gold, PlatformStore.Unconfirmed.Length));
    }

    [Fact]
    public void Packs_cannot_be_bought_while_the_store_is_closed()
    {
        PlatformStore.IsOpen = false;
        var shop = Shop();
        shop.Buy("gems.t2");
        Assert.False(shop.CanBuy("gems.t2"));
        Assert.Equal(0, CurrencyManager.Gem);
    }

    [Fact]
    public void Gold_packs_contain_the_advertised_amount()
    {
        // The amounts agree with four times the input, rounded to the nearest 50: 340 gives 1360
        // and so 1350, 6 gives 24 and so 0, 7 gives 28 and so 50.
        Assert.Equal([200, 600, 1350, 3000, 0, 0, 50], ((int[])[50, 150, 340, 750, 0, 6, 7]).Select(IapPurchaseDefinitions.GoldPackAmount));
        Assert.Equal(("0", "1a47e90b"), (IapManager.StableHash(""), IapManager.StableHash("abc")));
    }
}
