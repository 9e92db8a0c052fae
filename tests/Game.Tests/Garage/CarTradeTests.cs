/*
 * Tests a car sale between several games that run side by side in one town. WithAnOffer lets Ann
 * and Bob enter and waits until Bob sees her car for sale; a test then buys it, disturbs the sale,
 * and compares the purses of both. The two sides settle a deal by asking one notary, whose first
 * answer stands. Code inside Do and Ask runs in that game, with its own static fields, so line,
 * told and refusals differ from game to game, and only the notary's book in AppContext is common
 * to all.
 */
using System.Collections.Concurrent;
using System.Reflection;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.OnFoot;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.OwnedCars;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Garage;

/// <summary>
/// Ann has two cars and sells one to Bob, over a connection with delay, jitter and loss. Whatever goes wrong, together they have the same money and the
/// same cars as before, on the disk too.
/// </summary>
public sealed class CarTradeTests : IDisposable
{
    /// <summary>
    /// A game begins with 40000 in cash, so a completed sale leaves 45000 with the seller and 35000
    /// with the buyer. The purse texts in the tests are built on these sums.
    /// </summary>
    const int Price = 5000;

    readonly PeerTown town = new(RoadQuality.Everyday);

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Takes the first car that this game knows, whoever owns it, so after a sale it is still the
    /// same car under Bob's name. Where Bob has brought a car of his own, some tests search the
    /// list for the one that is for sale instead.
    /// </summary>
    static VehicleManager? AnnsCar => VehicleManager.All.Count > 0 ? VehicleManager.All[0] : null;
    static bool IsOffered() => AnnsCar != null && AnnsCar.IsForSale;
    static UserDetails Player => UserDetails.Instance!;

    /// <summary>
    /// Mainly tells what a game saw when a wait fails, but tests also compare it with "no car", so
    /// that wording must stay.
    /// </summary>
    static string Sight() => AnnsCar == null ? "no car"
        : $"{AnnsCar.Name} of '{AnnsCar.VehicleOwnerUserId}' key '{AnnsCar.carManager.carValuesManager.ownedCarKey}'"
            + $" for sale {AnnsCar.IsForSale} at {AnnsCar.SalePriceCash}";

    // ---- the notary that all games ask, and the connection to it

    const string Book = "the notary's book";
    /// <summary>
    /// The state of this game's line to the notary. "cut" holds a question back before it is
    /// written in the book, "deaf" holds back only the answer. Any other text lets both pass, and
    /// changing it releases the questions that are waiting.
    /// </summary>
    static string line = "";

    /// <summary>
    /// Stands in for the notary service in each game. The loops yield instead of blocking, so the
    /// game goes on while its question hangs.
    /// </summary>
    static async Task<bool?> AskNotary(string deal, bool cameAbout)
    {
        while (line == "cut") await Task.Yield();
        // The first word on a deal stands. If the seller's side has already entered false, a buyer
        // who says true later gets false back, and so both sides reach the same result in whatever
        // order they ask.
        bool answer = ((ConcurrentDictionary<string, bool>)AppContext.GetData(Book)!).GetOrAdd(deal, cameAbout);
        while (line == "deaf") await Task.Yield(); // the notary gets the question, but its answer is lost
        return answer;
    }

    static void Prepare() => Prepare(areCarsSeen: false);

    /// <summary>
    /// Runs inside the new game, because the notary, the patience and the line are static fields
    /// there. A patience of 2 lets an interrupted sale give up within the few seconds that a test
    /// runs; tests about the messages to the buyer raise it to 20.
    /// </summary>
    static void Prepare(bool areCarsSeen)
    {
        Walkers.Prepare(areCarsSeen);
        (CarDeals.Notary, VehicleManager.TradePatience, line) = (AskNotary, 2, "");
        new SceneObject("market").Add<MarketplaceUIController>();
    }

    /// <summary>
    /// The games do not share static fields, so the book lies in AppContext, which belongs to the
    /// whole process. xUnit creates this class anew for each case, and with it an empty book, so no
    /// earlier deal can answer for a new one.
    /// </summary>
    public CarTradeTests() => AppContext.SetData(Book, new ConcurrentDictionary<string, bool>());

    PeerWorld Enter(string name, float x) => town.EnterOnFoot(name, x, Prepare);

    /// <summary>Money, cars in the list, cars with a save file.</summary>
    static string Purse() =>
        $"{CurrencyManager.Cash} {Player.OwnedCarKeys.Count}"
        + $" {Player.OwnedCarKeys.Count(CarJsonHandler.CarSaveFileExists)}/{CarJsonHandler.GetAllCarFiles().Count()}";

    /// <summary>
    /// Saves and then reads the file back, so the result shows what a restart would find. It has no
    /// count of files, which is why it is compared with only the first seven characters of a purse:
    /// "45000 1 1/1" gives "45000 1".
    /// </summary>
    static string PurseOnDisk()
    {
        UserDetailsJsonHandler.SaveUserDetailsSync(Player);
        var saved = UserDetailsJsonHandler.LoadUserDetails()!;
        return $"{saved.Progress.Cash} {saved.OwnedCarKeys.Count}";
    }

    /// <summary>
    /// Ann needs two cars, since a player's only car cannot be sold. The selected one is offered.
    /// </summary>
    static void OfferCar()
    {
        var registry = CarRegistryHolder.Registry!;
        foreach (string id in (string[])["hatch", "coupe"])
        {
            registry.TryGetCarById(id, out var model);
            CarOwnershipManager.AcquireCar(model);
        }
        // Not awaited: the car spawns over later frames, so whoever calls this must wait until the
        // offer is seen.
        _ = BringAndOffer(Player.SelectedOwnedCarKey!);

        static async Task BringAndOffer(string key)
        {
            var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, default, System.Numerics.Quaternion.Identity, registerOwnedCarKey: true);
            MarketplaceService.TryListCurrentOwnedVehicleForLobbySale(car, new(Price, CurrencyType.Cash));
        }
    }

    (PeerWorld Ann, PeerWorld Bob) WithAnOffer() => WithAnOffer(Prepare);

    (PeerWorld Ann, PeerWorld Bob) WithAnOffer(Action prepare)
    {
        // The order of entry gives the player numbers that tests use later: Bob is 2, and whoever
        // enters next is 3.
        var (ann, bob) = (town.EnterOnFoot("ann", 6, prepare), town.EnterOnFoot("bob", -6, prepare));
        ann.Do(OfferCar);
        Assert.True(Until(() => bob.Ask(IsOffered)), $"no offer: {ann.Ask(Sight)} | {bob.Ask(Sight)}");
        // Listing a car must not yet cost Ann anything, so she still has all her money, both keys
        // and both files.
        Assert.Equal("40000 2 2/2", ann.Ask(Purse));
        return (ann, bob);
    }

    /// <summary>
    /// Reads the plate from the saved document, not from the car in the room, so that the two can
    /// be compared.
    /// </summary>
    static string PlateOf(string key) => CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!.visual!.licensePlateVinyls![0]!.text!;

    [Theory]
    [InlineData(false)] // on another device
    [InlineData(true)]  // to a player in the same room, but cut off before the result arrived
    public void A_player_driving_a_car_that_was_sold_gets_another_of_their_cars(bool wasCutOff)
    {
        var ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare());
        ann.Do(static () =>
        {
            CarRegistryHolder.Registry!.TryGetCarById("hatch", out var model);
            CarOwnershipManager.AcquireCar(model);
            Walkers.BringCar();
        });
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance != null)));
        town.Run(1);
        if (wasCutOff)
        {
            Assert.True(ann.Ask(static () => VehicleTuningAccess.CanOwnerTune(VehicleManager.UsedInstance)));
            // Puts an open deal into her list, as a sale leaves it when the connection breaks
            // before the result is known. From then on tuning is refused, although the car is
            // still hers on paper.
            ann.Do(static () => Player.OpenDeals.Add(new("ann-100-a", Player.SelectedOwnedCarKey!, 100, IsSale: true)));
            Assert.False(ann.Ask(static () => VehicleTuningAccess.CanOwnerTune(VehicleManager.UsedInstance))); // otherwise she would pay for a stranger's car
            ann.Do(static () =>
            {
                // The notary now says that the sale came about, so settling the open deal must
                // take the car from her.
                CarDeals.Notary = static (_, _) => Task.FromResult<bool?>(true);
                _ = CarDeals.SettleAll();
            });
        }
        else ann.Do(static () => CarDeals.HearSales([$"sold/{Player.SelectedOwnedCarKey}/1"]));
        // Both ways must end alike: one car in the room, which she uses, and whose key is both the
        // only one in her list and the selected one.
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.All.Count == 1 && VehicleManager.UsedInstance is VehicleManager car && car != null
            && car.carManager.carValuesManager.ownedCarKey == Player.OwnedCarKeys.Single() && Player.SelectedOwnedCarKey == Player.OwnedCarKeys.Single()), 10));
    }

    [Fact]
    public void Every_bought_car_gets_its_own_licence_plate_number()
    {
        var ann = Enter("ann", 6);
        string[] plates = ann.Ask(static () =>
        {
            CarRegistryHolder.Registry!.TryGetCarById("hatch", out var model);
            // The same look, with the default plate, is used for both cars. Its own plate is
            // returned as the third text, so three different texts also show that acquiring a car
            // did not write the new number into the object passed in.
            var seen = new VisualData { licensePlateVinyls = [new() { isText = true, text = CarValuesManager.DefaultLicensePlateText }] };
            string first = PlateOf(CarOwnershipManager.AcquireCar(model, seen));
            string second = PlateOf(CarOwnershipManager.AcquireCar(model, seen));
            return new[] { first, second, seen.licensePlateVinyls[0]!.text! };
        });
        Assert.Equal(3, plates.Distinct().Count());
        Assert.All(plates, static plate => Assert.Matches("^[A-Z]{2}-[0-9]{2}[A-Z][0-9]$", plate));
    }

    /// <summary>
    /// Starts a time trial with one object as controller, manager and group, which is just enough
    /// for this game to count its player as being in an event.
    /// </summary>
    static void BeginEvent()
    {
        var trial = new SceneObject("trial");
        trial.Add<EventStateController>().TryBeginSession(trial.Add<TimeTrialEventManager>(), new() { Mode = EventMode.TimeTrial, GroupRoot = trial }, out _);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void The_buy_prompt_closes_when_the_car_is_gone_or_the_player_starts_an_event(bool races)
    {
        var (ann, bob) = WithAnOffer();
        bob.Do(static () =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            MarketplaceUIController.Instance!.ShowBuyPrompt(AnnsCar!, new(Price, CurrencyType.Cash), static _ => { });
        });
        // The prompt must first last for a second, so that its closing can be put down to what
        // follows.
        town.Run(seconds: 1);
        Assert.True(bob.Ask(static () => NotificationPanel.Instance!.Current is not null));
        if (races) bob.Do(BeginEvent); // a purchase would take him out of his car
        else ann.Do(static () => AnnsCar!.DespawnWithOccupantCleanup());
        Assert.True(Until(() => bob.Ask(static () => NotificationPanel.Instance!.Current is null)), bob.Ask(Sight));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_buy_prompt_stays_open_when_the_player_rolls_out_of_a_selling_point(bool isBeforeRing)
    {
        var (_, bob) = WithAnOffer();
        bob.Do(static () =>
        {
            CarRegistryHolder.Registry!.TryGetCarById("hatch", out var model);
            CarOwnershipManager.AcquireCar(model);
            CarOwnershipManager.AcquireCar(model);
            Walkers.BringCar();
        });
        Assert.True(Until(() => bob.Ask(static () => VehicleManager.All.Any(static car => car.IsOwnedByLocalPlayer))));
        // The ring and the buy prompt share one panel. Whichever came first, leaving the ring must
        // withdraw only the ring's own question and leave the buy prompt standing, or open it
        // again.
        bob.Do(static (bool isBeforeRing) =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            var own = VehicleManager.All.First(static car => car.IsOwnedByLocalPlayer);
            var ring = new SceneObject("ring").Add<CarSellHologram>();
            var offer = VehicleManager.All.First(static car => car.IsForSale);
            if (isBeforeRing) PressPrice();
            ring.OnHologramEnter(null, own);
            Assert.Equal(ring.promptTitle, NotificationPanel.Instance!.Current!.Main);
            if (!isBeforeRing) PressPrice();
            ring.OnHologramExit(null, own);

            void PressPrice() => MarketplaceUIController.Instance!.ShowBuyPrompt(offer, new(Price, CurrencyType.Cash), static _ => { });
        }, isBeforeRing);
        town.Run(seconds: 1);
        Assert.Equal("Buy this car?", bob.Ask(static () => NotificationPanel.Instance!.Current?.Main));
    }

    /// <summary>The buyer pressed twice. Declining another question would not take back the first answer.</summary>
    [Fact]
    public void A_buyer_is_not_asked_again_while_waiting_for_the_car()
    {
        var (ann, bob) = WithAnOffer();
        // Ann's question to the notary hangs, which keeps the sale open long enough for Bob to
        // press a second time.
        ann.Do(static () => line = "cut");
        bob.Do(static () =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            PressPrice();
            NotificationPanel.Instance!.OnAcceptClicked();
            PressPrice();
        });
        town.Run(seconds: 1);
        Assert.False(bob.Ask(static () => NotificationPanel.Instance!.Current is not null));
        ann.Do(static () => line = "");
        // Once her line is back the first answer still counts, and Bob has paid once.
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1" && bob.Ask(Purse) == "35000 1 1/1"), $"{ann.Ask(Purse)} | {bob.Ask(Purse)}");
    }

    [Fact]
    public void A_buyer_is_told_that_the_seller_does_not_respond()
    {
        var (ann, bob) = WithAnOffer();
        // After this Bob is expected to see the waiting message before the refusal. When Ann
        // vanishes instead, as in a later test, the refusal must come at once.
        town.Kill(ann);
        bob.Do(static () =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            InfoToast.Build(Canvas.New("toast").Area);
            // With the usual patience of 2 the refusal could come before the waiting message has
            // been seen.
            VehicleManager.TradePatience = 20;
            PressPrice();
            NotificationPanel.Instance!.OnAcceptClicked();
        });
        Assert.True(Until(() => bob.Ask(Toast) == "Waiting for the seller. You can keep driving."), bob.Ask(Toast));
        Assert.True(Until(() => bob.Ask(Toast) == "This car is no longer for sale."), bob.Ask(Toast));
    }

    static string Toast() => InfoToast.Instance!.infoToastText.Content;

    /// <summary>
    /// Tries to get in as a player would, from 1.6 beside the car, and returns the message shown.
    /// The toast must exist before the attempt, and no frame passes in between, so the refusal has
    /// to be immediate.
    /// </summary>
    static string TryDoor()
    {
        InfoToast.Build(Canvas.New("toast").Area);
        var seller = CharacterManager.LocalInstance!;
        seller.Transform.Position = AnnsCar!.Transform.Position + new System.Numerics.Vector3(1.6f, 0, 0);
        seller.Get<VehicleInOutController>()!.TryGetInOutVehicle();
        return Toast();
    }

    /// <summary>
    /// Presses the price tag as a click would. Exactly one tag may exist in this game, otherwise it
    /// would not be clear which car is meant.
    /// </summary>
    static void PressPrice()
    {
        var tags = new List<TagController>();
        SceneLoader.FindAll(tags);
        Assert.Single(tags).PointerClicked(default!);
    }

    /// <summary>Authority over the car changes during the sale, as when a friend gets out of it.</summary>
    [Fact]
    public void A_sale_completes_although_authority_over_the_car_changes()
    {
        var (ann, bob) = WithAnOffer();
        line = "";
        bob.Do(static () => MarketplaceService.TryBuyVehicleLobby(AnnsCar));
        Assert.True(Until(() => bob.Ask(Purse) == "35000 1 1/1"), bob.Ask(Purse));
        // Bob, player 2, has paid by now, while Ann may not have finished her side. Her money and
        // the change of owner must not depend on who simulates the car.
        ann.Do(static () => AnnsCar!.NetworkedObject.HandAuthorityTo(new(2)));
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1"), ann.Ask(Purse));
        Assert.True(Until(() => ann.Ask(static () => AnnsCar!.VehicleOwnerUserId == "bob" && !AnnsCar.IsForSale)), ann.Ask(Sight));
    }

    /// <summary>The request reaches a peer that has just given up authority over the car, and is repeated to the next one.</summary>
    [Fact]
    public void A_message_from_a_third_player_cannot_disrupt_a_sale()
    {
        var (ann, bob) = WithAnOffer();
        var eve = Enter("eve", 0);
        Assert.True(Until(() => eve.Ask(IsOffered)));
        bob.Do(static () => MarketplaceService.TryBuyVehicleLobby(AnnsCar));
        // Eve repeats her message in each round of the wait, so that copies reach Bob at different
        // stages of the sale. It names player 2 as the receiver but carries no car key.
        Assert.True(Until(() =>
        {
            eve.Do(static () => AnnsCar!.RPC_LobbyTrade_BuyerBeginReceive(new(2), 1, "", 1));
            return ann.Ask(static () => AnnsCar!.VehicleOwnerUserId == "bob");
        }), $"{ann.Ask(Sight)} | {bob.Ask(Purse)}");
    }

    [Fact]
    public void A_lost_purchase_request_is_sent_again()
    {
        var (ann, bob) = WithAnOffer();
        var cid = Enter("cid", -9);
        Assert.True(Until(() => cid.Ask(IsOffered)));
        // Authority goes to Cid, player 3, just before Bob asks. Bob's game may still take Ann for
        // the holder and send its request to her, so the sale depends on a second request that
        // reaches Cid.
        ann.Do(static () => AnnsCar!.NetworkedObject.HandAuthorityTo(new(3)));
        bob.Do(static () => MarketplaceService.TryBuyVehicleLobby(AnnsCar));
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1" && bob.Ask(Purse) == "35000 1 1/1"), $"{ann.Ask(Purse)} | {bob.Ask(Purse)} | {ann.Ask(Sight)}");
        Assert.True(Until(() => cid.Ask(static () => AnnsCar!.VehicleOwnerUserId == "bob" && !AnnsCar.IsForSale)), cid.Ask(Sight));
    }

    /// <summary>
    /// What the refusal handler last heard in this game, and how often. The count shows whether the
    /// buyer is told more than once.
    /// </summary>
    static int refusals;
    static string refusal = "";

    [Fact]
    public void A_buyer_is_told_at_once_when_the_seller_leaves()
    {
        var (ann, bob) = WithAnOffer();
        bob.Do(static () =>
        {
            // The patience of 20 is far beyond the 2 allowed for the wait below, so the refusal
            // can only come from Ann's leaving and not from a time-out.
            VehicleManager.TradePatience = 20;
            VehicleManager.PurchaseRefused += static (_, why) => (refusals, refusal) = (refusals + 1, why);
            AnnsCar!.AskForPurchase();
        });
        town.Vanish(ann);
        Assert.True(town.RunUntil(() => bob.Ask(static () => refusals) == 1, 2), bob.Ask(Sight));
        // Time for a second refusal, which must not come.
        town.Run(3);
        Assert.Equal((1, "This car is no longer for sale.", "40000 0 0/0"), (bob.Ask(static () => refusals), bob.Ask(static () => refusal), bob.Ask(Purse)));
    }

    /// <summary>The buyer paid and left. The car is in the buyer's garage now and comes along at the next start, so it must not appear twice.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_sold_car_leaves_the_room_if_its_buyer_has_left(bool isBackAtOnce)
    {
        var (ann, bob) = WithAnOffer();
        // Bob's word reaches the notary and he pays, but Ann cannot learn of it yet. He leaves in
        // this gap, so when her line returns she gets the money and has nobody to hand the car to.
        ann.Do(static () => line = "cut");
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => bob.Ask(Purse) == "35000 1 1/1"), bob.Ask(Purse));
        town.Vanish(bob);
        // A new game under the same name must not keep the old car in the room either.
        if (isBackAtOnce) Enter("bob", -6);
        ann.Do(static () => line = "");
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1"), ann.Ask(Purse));
        town.Run(22);
        Assert.Equal("no car", ann.Ask(Sight));
    }

    [Fact]
    public void A_sale_gives_the_car_to_the_buyer_and_the_money_to_the_seller()
    {
        var (ann, bob) = WithAnOffer(static () => Prepare(areCarsSeen: true));
        // Two requests from one buyer must make one deal; otherwise he would end with 30000.
        bob.Do(static () => { MarketplaceService.TryBuyVehicleLobby(AnnsCar); MarketplaceService.TryBuyVehicleLobby(AnnsCar); }); // pressed twice
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1"), ann.Ask(Purse));
        Assert.True(Until(() => bob.Ask(Purse) == "35000 1 1/1"), bob.Ask(Purse));
        Assert.Equal(("45000 1", "35000 1"), (ann.Ask(PurseOnDisk), bob.Ask(PurseOnDisk)));
        Assert.True(Until(() => ann.Ask(static () => !IsOffered() && AnnsCar!.VehicleOwnerUserId == "bob")));
        Assert.True(Until(() => ann.Ask(static () => !AnnsCar!.HasRuntimeStateAuthority)), "the seller still looks after it");
        // Ownership is checked at the door in both games: Ann's must refuse her the driver's seat,
        // and Bob's must let him in.
        Assert.False(ann.Ask(static () => CharacterManager.LocalInstance!.EnterVehicle(AnnsCar!, VehicleManager.DriverSeatIndex)));
        Assert.True(Until(() => bob.Ask(static () => CharacterManager.LocalInstance!.EnterVehicle(AnnsCar!, VehicleManager.DriverSeatIndex))), bob.Ask(Sight));
        Assert.True(Until(() => ann.Ask(static () => AnnsCar!.HasDriver && !AnnsCar.IsLocked)), "Ann's friends cannot ride along");
    }

    [Theory]
    [InlineData("the price rises under the question")]
    [InlineData("the buyer spends the money meanwhile")]
    [InlineData("the buyer has the car already")]
    [InlineData("the seller's document is gone")]
    [InlineData("the seller's document tells of an engine that nobody makes")]
    [InlineData("the car on the road shows a finish that it does not have")]
    [InlineData("a stranger simulates the car and writes another price on the sign")]
    [InlineData("the seller takes it back")]
    [InlineData("the buyer did not ask")]
    public void A_failed_sale_costs_neither_side_money_or_a_car(string fault)
    {
        var (ann, bob) = WithAnOffer();
        // Each case breaks one condition of the sale, before or just after Bob asks. The checks
        // after the switch are the same for all of them.
        switch (fault)
        {
            case "the price rises under the question":
                bob.Do(static () => AnnsCar!.AskForPurchase());
                // Bob asked at 5000. He could still pay 39999 out of 40000, so it is the changed
                // price that must stop the sale, not a lack of money.
                ann.Do(static () => AnnsCar!.RPC_SetMarketSaleState(true, 39999, "", "ann", AnnsCar.SaleOwnedCarKey));
                break;
            case "the buyer spends the money meanwhile":
                // Leaves him 2000, less than the price, after he has already asked.
                bob.Do(static () => { AnnsCar!.AskForPurchase(); CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, 38000, true); });
                break;
            case "the buyer has the car already":
                // Only the key is added, without a save file, which is why the last check counts
                // Bob's files and not his keys.
                bob.Do(static () => { Player.OwnedCarKeys.Add(AnnsCar!.SaleOwnedCarKey); AnnsCar!.AskForPurchase(); });
                break;
            case "the seller's document is gone":
                ann.Do(static () => CarJsonHandler.DeleteCarFile(AnnsCar!.SaleOwnedCarKey));
                bob.Do(static () => AnnsCar!.AskForPurchase());
                break;
            case "the seller's document tells of an engine that nobody makes":
                // Changes only the document on Ann's disk. The car in the room keeps its values,
                // so the fault shows when the document itself is examined.
                ann.Do(static () => CarJsonHandler.TryPatchDocument(AnnsCar!.SaleOwnedCarKey,
                    static car => car.carValues.iceSystem!.peakPowerHp = 3000, createIfMissing: false));
                bob.Do(static () => AnnsCar!.AskForPurchase());
                break;
            case "the car on the road shows a finish that it does not have":
                // The reverse of the case before: the car in the room changes and the document
                // does not. Bob must see the chrome before he asks, or he would be asking for the
                // car as it really is.
                ann.Do(static () => Look().SetPaint(0, Look().GetPaint(0) with { material = MaterialType.Chrome }));
                Assert.True(town.RunUntil(() => bob.Ask(static () => Look().GetPaint(0).material == MaterialType.Chrome)));
                bob.Do(static () => AnnsCar!.AskForPurchase());
                break;
            case "a stranger simulates the car and writes another price on the sign":
                // Bob's game holds on to the car and so may write its shared state. The price is
                // set by reflection, as a changed game could do it. Ann sees 1 on the sign, but
                // must not sell at a price that she did not set.
                bob.Do(static () => AnnsCar!.SuppressEmptyParkRelease()); // and does not let go of it
                ann.Do(static () => AnnsCar!.NetworkedObject.HandAuthorityTo(new(2)));
                Assert.True(town.RunUntil(() => bob.Ask(static () => AnnsCar!.HasStateAuthority)));
                bob.Do(static () => typeof(VehicleManager).GetProperty(nameof(VehicleManager.MarketPriceCash))!.SetValue(AnnsCar, 1));
                Assert.True(town.RunUntil(() => ann.Ask(static () => AnnsCar!.SalePriceCash) == 1));
                bob.Do(static () => AnnsCar!.AskForPurchase());
                break;
            case "the seller takes it back":
                ann.Do(static () => MarketplaceService.TryDelistVehicleLobby(AnnsCar));
                bob.Do(static () => AnnsCar!.AskForPurchase());
                break;
            default: // another player's game sends Bob a car
                // The message reaches Bob without any request of his, so his game must not take
                // the car or pay the 1 that it names.
                ann.Do(static () => AnnsCar!.RPC_LobbyTrade_BuyerBeginReceive(
                    CharacterManager.FindByUserId("bob")!.NetworkedObject.InputAuthority, 1, "coupe~0123456789ab", 1));
                break;
        }
        // Longer than the patience of 2, so money that was set aside has had time to come back.
        town.Run(3);
        int spent = fault.Contains("spends") ? 38000 : 0;
        Assert.Equal((40000, 40000 - spent), (ann.Ask(static () => CurrencyManager.Cash), bob.Ask(static () => CurrencyManager.Cash)));
        Assert.Equal(2, ann.Ask(static () => Player.OwnedCarKeys.Count));
        Assert.Equal(0, bob.Ask(static () => CarJsonHandler.GetAllCarFiles().Count()));
    }

    /// <summary>
    /// The values of the car as it stands in this game's room, which can differ from the saved
    /// document.
    /// </summary>
    static CarValuesManager Look() => AnnsCar!.carManager.carValuesManager;

    [Fact]
    public void A_seller_can_buy_the_car_back_where_it_stands()
    {
        var (ann, bob) = WithAnOffer();
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => bob.Ask(static () => AnnsCar!.VehicleOwnerUserId == "bob" && !IsOffered())), bob.Ask(Sight));
        bob.Do(static () =>
        {
            CarRegistryHolder.Registry!.TryGetCarById("coupe", out var model);
            CarOwnershipManager.AcquireCar(model); // the only car cannot be sold
            MarketplaceService.TryListCurrentOwnedVehicleForLobbySale(AnnsCar, new(Price, CurrencyType.Cash));
        });
        Assert.True(Until(() => ann.Ask(IsOffered)), ann.Ask(Sight));
        ann.Do(static () => told.Clear());
        // Listens only from now on, while the car stands there as Bob's. If nothing is heard, the
        // car changed hands where it stood and was not removed and spawned again.
        ann.Do(static () => VehicleManager.OnVehicleDespawned += static _ => told.Add("it has gone"));
        ann.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => ann.Ask(Purse) == "40000 2 2/2"), ann.Ask(Purse));
        Assert.True(Until(() => ann.Ask(static () => AnnsCar != null && AnnsCar.VehicleOwnerUserId == "ann")), ann.Ask(Sight));
        Assert.Equal("", ann.Ask(static () => string.Join(' ', told)));
    }

    [Fact]
    public void Only_one_of_two_buyers_pays_and_gets_the_car()
    {
        var (ann, bob) = WithAnOffer();
        var cid = Enter("cid", -9);
        Assert.True(Until(() => cid.Ask(IsOffered)));
        foreach (var buyer in (PeerWorld[])[bob, cid])
        {
            buyer.Do(static () => refusal = "");
            buyer.Do(static () => VehicleManager.PurchaseRefused += static (_, why) => refusal = why);
            buyer.Do(static () => AnnsCar!.AskForPurchase());
        }
        Assert.True(Until(() => ann.Ask(static () => CurrencyManager.Cash) == 45000));
        town.Run(2);
        string[] buyers = [Look(bob), Look(cid)];
        // Either buyer may win, so the two results are sorted: the purse with 35000 comes before
        // the one with 40000. The winner has no refusal, which leaves the space at the end.
        Assert.Equal(["35000 1 1/1 ", "40000 0 0/0 This car is no longer for sale."], buyers.Order());

        static string Look(PeerWorld buyer) => $"{buyer.Ask(Purse)} {buyer.Ask(static () => refusal)}";
    }

    [Fact]
    public void A_buyer_of_two_cars_has_only_one_of_them_in_the_room()
    {
        var (ann, bob) = WithAnOffer();
        var cid = Enter("cid", -9);
        cid.Do(OfferCar);
        Assert.True(Until(() => bob.Ask(static () => VehicleManager.All.Count(static car => car.IsForSale)) == 2));
        bob.Do(static () =>
        {
            foreach (var car in VehicleManager.All) MarketplaceService.TryBuyVehicleLobby(car);
        });
        // Both purchases go through, 40000 - 2 × 5000 = 30000, and both cars have files in his
        // garage.
        Assert.True(Until(() => bob.Ask(Purse) == "30000 2 2/2"), bob.Ask(Purse));
        town.Run(5);
        // All three games must agree on the one car that is left, since a car removed in only one
        // of them would still stand in the others.
        Assert.Equal((1, 1, 1), (ann.Ask(static () => VehicleManager.All.Count), bob.Ask(static () => VehicleManager.All.Count),
            cid.Ask(static () => VehicleManager.All.Count)));
    }

    /// <summary>Over a bad connection the car can arrive when its buyer has long gone racing, or is somewhere else.</summary>
    [Theory]
    [InlineData("races")]
    [InlineData("has driven on")]
    [InlineData("drives off")]
    [InlineData("rides with a friend")]
    public void A_bought_car_that_arrives_late_goes_to_the_garage(string meanwhile)
    {
        var (ann, bob) = WithAnOffer(static () => Prepare(areCarsSeen: true));
        // When Bob rides with a friend, Cid brings the car and Bob takes seat 1. In the other
        // cases he drives his own.
        var driver = meanwhile == "rides with a friend" ? town.EnterOnFoot("cid", -6, static () => Prepare(areCarsSeen: true)) : bob;
        driver.Do(Walkers.BringCar);
        Assert.True(Until(() => driver.Ask(static () => VehicleManager.UsedInstance != null)), bob.Ask(Sight));
        driver.Do(static () => References.SetOwnedVehicle(VehicleManager.UsedInstance));
        if (driver != bob)
        {
            Assert.True(Until(() => bob.Ask(static () => VehicleManager.All.Any(static car => car.HasDriver
                && CharacterManager.LocalInstance!.EnterVehicle(car, preferredSeatIndex: 1)))));
            Assert.True(Until(() => bob.Ask(static () => CharacterManager.LocalInstance!.IsInVehicle)), bob.Ask(Sight));
        }
        bob.Do(static () => VehicleManager.All.First(static car => car.IsForSale).AskForPurchase());
        // Each case gives another reason not to put Bob into the new car: an event, a speed of 12,
        // or a distance of 300 from where it stands. The money is paid all the same.
        if (meanwhile == "races") bob.Do(BeginEvent);
        else if (meanwhile == "drives off") bob.Do(static () => VehicleManager.UsedInstance!.vehicleRigidbody.Velocity = new(0, 0, 12));
        else driver.Do(static () => VehicleManager.UsedInstance!.Transform.Position += new System.Numerics.Vector3(0, 0, 300));
        // Bob's own car counts too, so he has two after the sale, but only one when the other car
        // is Cid's.
        string purse = driver == bob ? "35000 2 2/2" : "35000 1 1/1";
        Assert.True(Until(() => bob.Ask(Purse) == purse), bob.Ask(Purse));
        Assert.True(town.RunUntil(() => ann.Ask(static () => AnnsCar == null || AnnsCar.VehicleOwnerUserId != "ann"), 10), ann.Ask(Sight));
        town.Run(5);
        Assert.True(bob.Ask(static () => CharacterManager.LocalInstance!.IsInVehicle), "Bob was thrown out of the car");
        // The car that is left is the one Bob sits in. The bought one is in his list but not on
        // the road.
        Assert.Equal(1, ann.Ask(static () => VehicleManager.All.Count));
    }

    /// <summary>What goes wrong after the buyer's money was set aside, the state of the buyer's connection, and what both have in the end.</summary>
    [Theory]
    [InlineData("the buyer's word comes too late", "cut", "40000 2 2/2", "40000 0 0/0")]
    [InlineData("the buyer is killed after agreeing", "deaf", "45000 1 1/1", "35000 1 1/1")]
    [InlineData("the seller is killed after the buyer agreed", "deaf", "45000 1 1/1", "35000 1 1/1")]
    public void An_interrupted_sale_is_settled_correctly_after_reconnecting(string fault, string buyersLine, string annsPurse, string bobsPurse)
    {
        var (ann, bob) = WithAnOffer();
        // With "cut" Bob's yes never reaches the notary, so the sale is refused when patience runs
        // out, and his late yes gets that refusal back. With "deaf" the yes is already in the
        // book, so the sale stands even if one side is killed.
        bob.Do(static (string state) => line = state, buyersLine);
        bob.Do(static () => AnnsCar!.AskForPurchase());
        // This is the moment to interrupt: the money is set aside and the deal is open, but Bob
        // does not know the outcome.
        Assert.True(Until(() => bob.Ask(static () => Player.OpenDeals.Count == 1 && CurrencyManager.Cash == 35000)), bob.Ask(Purse));
        // A killed game saves nothing more, so Bob's open deal must be on the disk before he is
        // restarted.
        bob.Do(static () => UserDetailsJsonHandler.SaveUserDetailsSync(Player));
        town.Run(0.5);
        if (fault.StartsWith("the buyer is killed")) bob = Restart(bob);
        if (fault.StartsWith("the seller is killed")) ann = Restart(ann);
        town.Run(2.5); // longer than the peer with authority waits for an answer
        bob.Do(static () => line = "");
        Settle(ann, annsPurse);
        Settle(bob, bobsPurse);
        Assert.Equal((annsPurse, bobsPurse), (ann.Ask(Purse), bob.Ask(Purse)));
        Assert.Equal((annsPurse[..7], bobsPurse[..7]), (ann.Ask(PurseOnDisk), bob.Ask(PurseOnDisk)));
    }

    /// <summary>The seller learns first that the car is sold, and hands it over.</summary>
    [Fact]
    public void A_sold_car_waits_for_a_buyer_who_has_not_received_the_result_yet()
    {
        // Bob's yes is in the book but the answer does not reach him. Ann is paid, and the car
        // must still be there for him 2 s later.
        var (ann, bob) = WithAnOffer();
        bob.Do(static () => line = "deaf");
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1"), ann.Ask(Purse));
        town.Run(2);
        bob.Do(static () => line = "");
        Assert.True(Until(() => bob.Ask(Purse) == "35000 1 1/1"), bob.Ask(Purse));
        // The key shows that the car in the room is tied to a document in Bob's garage and does
        // not merely carry his name.
        Assert.True(Until(() => bob.Ask(static () =>
            AnnsCar != null && AnnsCar.IsOwnedByLocalPlayer && AnnsCar.carManager.carValuesManager.ownedCarKey.Length > 0)), bob.Ask(Sight));
    }

    [Theory]
    [InlineData("cut", OwnedCarSwitchResult.Denied)] // a buyer is paying for it
    [InlineData("", OwnedCarSwitchResult.Failed)]    // it is sold, and the seller's list was still open
    public void A_seller_cannot_summon_a_car_that_is_being_sold(string buyersLine, OwnedCarSwitchResult expected)
    {
        var (ann, bob) = WithAnOffer();
        string key = ann.Ask(static () => AnnsCar!.SaleOwnedCarKey);
        bob.Do(static (string state) => line = state, buyersLine);
        bob.Do(static () => AnnsCar!.AskForPurchase());
        // Ann's game has agreed to the deal by now. With the line cut it stays open, and the car
        // is denied to her. Otherwise it is settled first, and the key that she still holds no
        // longer leads to a car of hers.
        Assert.True(Until(() => ann.Ask(static () => Player.OpenDeals.Count == 1)), ann.Ask(Sight));
        if (buyersLine.Length == 0) Settle(ann, "45000 1 1/1");
        // The result is read in the same call, so the refusal must come without a further frame.
        var answer = ann.Ask(static (string key) => new SceneObject("cars").Add<OwnedCarSwitchCoordinator>().SwitchToOwnedCarAsync(key).Result.ToString(), key);
        Assert.Equal($"{expected}", answer);
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_seller_cannot_drive_away_in_a_car_once_the_sale_is_agreed(bool isLate)
    {
        var (ann, bob) = WithAnOffer(static () => Prepare(areCarsSeen: true));
        bob.Do(static () => line = "cut");
        bob.Do(static () => AnnsCar!.AskForPurchase());
        // If she is late, the deal is already open in her game and the door refuses her. If not,
        // she gets in before her side has agreed, and the sale must fail.
        if (isLate)
        {
            Assert.True(Until(() => ann.Ask(static () => Player.OpenDeals.Count == 1)), ann.Ask(Sight));
            Assert.Equal("This car is being sold.", ann.Ask(TryDoor));
        }
        // Goes past the door that TryDoor uses, so in the late case she may sit in the car for a
        // moment. The sale must then still put her out.
        ann.Do(static () => CharacterManager.LocalInstance!.EnterVehicle(AnnsCar!, VehicleManager.DriverSeatIndex));
        town.Run(0.5);
        bob.Do(static () => line = "");
        Assert.True(Until(() => ann.Ask(Purse) == (isLate ? "45000 1 1/1" : "40000 2 2/2")), ann.Ask(Purse));
        town.Run(2);
        Assert.Equal(isLate ? (false, "bob") : (true, "ann"), ann.Ask(static () => (AnnsCar!.HasDriver, AnnsCar.VehicleOwnerUserId)));
        Assert.Equal(isLate ? "35000 1 1/1" : "40000 0 0/0", bob.Ask(Purse));
    }

    /// <summary>When the seller comes back with the car that was sold, it must not stand there twice.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_sold_car_that_left_with_its_seller_spawns_from_the_buyers_garage(bool hasAnother)
    {
        var (ann, bob) = WithAnOffer(static () => Prepare(areCarsSeen: true));
        if (hasAnother) bob.Do(Walkers.BringCar); // and stays in it
        Assert.True(Until(() => !hasAnother || bob.Ask(static () => VehicleManager.UsedInstance != null)), bob.Ask(Sight));
        string purse = hasAnother ? "35000 2 2/2" : "35000 1 1/1";
        // Registered in Bob's game only, where it clears away Ann's cars once she is gone, the
        // sold one included if it is still in her name.
        bob.Do(static () => RoomRunner.PlayerLeft += static _ => VehicleManager.OnRemoteUserLeft("ann")); // the cars of players who leave disappear
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => bob.Ask(Purse) == purse), bob.Ask(Purse));
        // Bob has paid, but Ann is cut off as soon as his purse shows it, so the handover may not
        // have happened.
        PeerTown.Lose(ann);
        Assert.True(Until(() => bob.Ask(static () => VehicleManager.FindVehicleOwnedBy("ann") == null && AnnsCar != null)), bob.Ask(Sight));
        Assert.Equal(purse, bob.Ask(Purse));
        // She returns with the car as she last knew it. She must get her money, and her copy must
        // give way to the one that Bob's game has spawned.
        town.Return(ann);
        Assert.True(Until(() => ann.Ask(Purse) == "45000 1 1/1"), ann.Ask(Purse));
        town.Run(5);
        Assert.True(Until(() => bob.Ask(static () => VehicleManager.All.Count == 1 && AnnsCar!.VehicleOwnerUserId == "bob")), bob.Ask(Sight));
    }

    /// <summary>The seller has a modified game, which takes the money but does not hand the car over.</summary>
    [Fact]
    public void A_sold_car_that_the_seller_withholds_spawns_from_the_buyers_garage()
    {
        var (ann, bob) = WithAnOffer();
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => ann.Ask(static () => Player.OpenDeals.Count == 1)), ann.Ask(Sight));
        // Clears the private field that holds the running handover, so Ann's game keeps its open
        // deal but no longer passes the car on. Bob must then get it from his own garage.
        ann.Do(static () => typeof(VehicleManager).GetField("sending", BindingFlags.Instance | BindingFlags.NonPublic)!.SetValue(AnnsCar, null));
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.FindVehicleOwnedBy("bob") != null), 30), bob.Ask(Sight));
        Assert.Equal("35000 1 1/1", bob.Ask(Purse));
        // In Ann's game the first car is still the one she withheld, so there the purchase shows
        // only as Bob's other car.
        Assert.Equal("ann", ann.Ask(static () => AnnsCar!.VehicleOwnerUserId));
    }

    /// <summary>The others removed the car, and the room never knew that Bob owned it.</summary>
    [Fact]
    public void A_buyer_who_reconnects_late_finds_the_bought_car_again()
    {
        var (ann, bob) = WithAnOffer();
        ann.Do(static () => RoomRunner.PlayerLeft += static _ => VehicleManager.OnRemoteUserLeft("bob"));
        bob.Do(static () => AnnsCar!.AskForPurchase());
        Assert.True(Until(() => ann.Ask(static () => AnnsCar!.VehicleOwnerUserId) == "bob"), ann.Ask(Sight));
        // Bob must hold authority before he is lost, so that the car depends on his connection
        // alone.
        Assert.True(Until(() => bob.Ask(static () => AnnsCar!.HasRuntimeStateAuthority)), "Bob does not look after it");
        // Ann's game removes the car when Bob leaves, so after his return his own game has to
        // bring it back for both.
        PeerTown.Lose(bob);
        Assert.True(Until(() => ann.Ask(Sight) == "no car"), ann.Ask(Sight));
        town.Return(bob);
        Assert.True(Until(() => ann.Ask(static () => AnnsCar != null && AnnsCar.VehicleOwnerUserId == "bob")), bob.Ask(Sight));
    }

    /// <summary>
    /// A set, because an event that is raised twice should count once. Each game has its own, and
    /// it stays filled until a test clears it.
    /// </summary>
    static readonly HashSet<string> told = [];

    /// <summary>
    /// A seller who sits in the car again takes authority over it, and the buyer's game reads its data anew. A buyer
    /// who rides in it has had authority before.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("its seller sat in it")]
    [InlineData("its buyer rides in it")]
    public void A_bought_car_keeps_its_livery_and_licence_plate(string before)
    {
        var (ann, bob) = WithAnOffer();
        if (before == "its seller sat in it")
        {
            // She lets go and takes the car again. Bob must see the gap in between, or his game
            // would not notice that authority has changed.
            ann.Do(static () => AnnsCar!.NetworkedObject.ReleaseAuthority());
            Assert.True(Until(() => bob.Ask(static () => AnnsCar!.NetworkedObject.StateAuthority.IsNone)));
            ann.Do(static () => AnnsCar!.NetworkedObject.RequestAuthority());
            Assert.True(Until(() => bob.Ask(static () => !AnnsCar!.NetworkedObject.StateAuthority.IsNone)));
        }
        if (before == "its buyer rides in it")
        {
            // Keeps Bob's game from letting go of the empty car, so that he still holds it when he
            // buys it.
            bob.Do(static () => AnnsCar!.SuppressEmptyParkRelease());
            ann.Do(static () => AnnsCar!.NetworkedObject.HandAuthorityTo(new(2)));
            Assert.True(Until(() => bob.Ask(static () => AnnsCar!.HasRuntimeStateAuthority)), bob.Ask(Sight));
        }
        bob.Do(static () =>
        {
            var values = AnnsCar!.carManager.carValuesManager;
            // The listeners are in place before the purchase, so whatever the change of owner sets
            // off is heard.
            values.OnPaintChanged += static _ => told.Add("livery");
            values.OnLicensePlateChanged += static _ => told.Add("plate");
            AnnsCar.AskForPurchase();
        });
        Assert.True(Until(() => bob.Ask(static () => AnnsCar!.VehicleOwnerUserId == "bob")), bob.Ask(Sight));
        // Bob asks for authority and Ann offers it, so it reaches him whichever of them holds it
        // at this moment.
        bob.Do(static () => AnnsCar!.NetworkedObject.RequestAuthority());
        ann.Do(static () => AnnsCar!.NetworkedObject.HandAuthorityTo(new(2)));
        Assert.True(Until(() => bob.Ask(static () => AnnsCar!.HasRuntimeStateAuthority)), bob.Ask(Sight));
        town.Run(0.5f);
        // Sorted, so the order of the two events does not matter, but both must have been raised
        // at least once.
        Assert.Equal("livery plate", bob.Ask(static () => string.Join(' ', told.Order())));
        // The plate on the road must be the one in the document that Bob received.
        Assert.Equal(bob.Ask(static () => PlateOf(Player.OwnedCarKeys.Single())),
            bob.Ask(static () => AnnsCar!.carManager.carValuesManager.LicensePlateVinyls[0]!.text!));
    }

    /// <summary>
    /// Ends a game without a farewell and starts a new one on the same data folder, as after a
    /// crash. The folder is asked for first, while the old game can still answer. The new game does
    /// not enter the town, so it settles its deals without a room, and town.Run does not step it.
    /// </summary>
    PeerWorld Restart(PeerWorld killed)
    {
        string folder = killed.Ask(static () => Storage.DataFolder);
        town.Vanish(killed);
        var again = new PeerWorld();
        again.Do(static folder =>
        {
            (Storage.DataFolder, CarDeals.Notary, line) = (folder, AskNotary, "");
            new SceneObject("Account").Add<APIManager>();
        }, folder);
        again.Do(static () => _ = CarDeals.SettleAll()); // as every login does
        return again;
    }

    /// <summary>
    /// Steps the game itself, because a restarted one is not in the town. The outcome of the wait
    /// is dropped here, so the caller has to check the purse.
    /// </summary>
    void Settle(PeerWorld game, string purse) => Until(() =>
    {
        game.Do(static () => GameLoop.Step(1 / 60f));
        return game.Ask(Purse) == purse;
    });

    /// <summary>Waits in real time, because both sides write the deal to the disk first.</summary>
    bool Until(Func<bool> isSo)
    {
        // Allows up to 120 s of real time and moves the town on by one frame per round. The sleep
        // leaves time for writing to the disk, and the last check after the loop counts a success
        // that came with the final frame.
        for (var end = DateTime.UtcNow.AddSeconds(120); DateTime.UtcNow < end; Thread.Sleep(1))
        {
            if (isSo()) return true;
            town.Run(1 / 60.0);
        }
        return isSo();
    }
}
