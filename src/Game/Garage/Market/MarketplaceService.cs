/*
 * Prices cars and takes them through listing, delisting and buying along two routes. A car with an
 * empty SaleListingId is offered in the room and handled through VehicleManager; one with an id
 * belongs to a server listing and goes through APIManager. The server methods make their first
 * checks, set IsBusy, await, and clear it in finally; the room methods refuse as well while it is
 * set. A car can vanish during an await, so ids and prices are copied beforehand and the car is
 * checked again afterwards.
 */
using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Analytics;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage.Market;

/// <summary>
/// Sells and buys cars between players: directly within a room, or through the server, which moves car and money between the accounts. A player's last car
/// cannot be sold.
/// </summary>
public static class MarketplaceService
{
    const string Tag = "[Marketplace]";

    /// <summary>
    /// Filled only after a successful lookup, so a failed one is tried again at the next listing.
    /// </summary>
    static readonly Dictionary<string, string> s_ownedKeyToServerCarId = new(StringComparer.Ordinal);

    const float FairShare = 0.7f; // of what a car and its better parts cost

    /// <summary>In round hundreds. What was paid in gold, gems or tokens is not counted.</summary>
    public static CurrencyAmount GetFairPrice(VehicleManager vehicle)
    {
        // A car without catalogue data or without a store entry has no price to start from.
        if (vehicle.carManager.carValuesManager.carScriptableData is not { store: { } store } car) return CurrencyAmount.None;
        long worth = store.price;
        var bought = CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(KeyOf(vehicle)));
        // Step 0 is skipped, and a missing database or save simply adds nothing. A tier counts if
        // it was bought and costs cash in this car's store tier.
        foreach (var upgrade in References.UpgradeDatabase?.allUpgrades ?? [])
            for (int step = 1; step < upgrade?.tiers.Count; step++)
                if (bought?.HasPurchasedTier(upgrade.partType, step) == true
                    && upgrade.tiers[step]!.TryGetEconomy(store.tier, out var economy) && economy.currency == CurrencyType.Cash) worth += economy.price;
        // Adds the cosmetic parts the car wears now and then takes off those it comes with, so
        // that only the difference counts.
        worth += InstalledCosmeticParts.PriceOf(vehicle.carManager.carValuesManager.CopyLiveVisual(), car);
        worth -= InstalledCosmeticParts.PriceOf(car.ToCarValuesData().visual!, car);
        // The cast cuts down to whole hundreds: a worth of 91,450 gives 64,015 at 0.7, then
        // 640.15, then 640, and so 64,000.
        return new((int)(worth * FairShare / 100) * 100, CurrencyType.Cash);
    }

    /// <summary>The server is being asked; everything else has to wait.</summary>
    public static bool IsBusy { get; private set; }

    static string LocalUserId => RoomRunner.IsRunning ? RoomRunner.UserIdOf(RoomRunner.LocalPlayer) : "";
    static string KeyOf(VehicleManager vehicle) => vehicle.carManager.carValuesManager.ownedCarKey;
    static bool IsLoggedIn => APIManager.Instance != null && APIManager.IsLoggedIn;
    /// <summary>
    /// Missing user details count as a guest too, which keeps online trade closed until the account
    /// is known.
    /// </summary>
    static bool IsGuest => UserDetails.Instance is not { Account.IsGuest: false };

    /// <summary>
    /// The result is false in every case, so a caller can log and leave in one statement.
    /// IsBlockedBySingleOwnedCarRule negates it to log and answer true.
    /// </summary>
    static bool Refuse(string reason)
    {
        GameLog.Warn($"{Tag} {reason}");
        return false;
    }

    // ---- selling

    public static bool IsBlockedBySingleOwnedCarRule(string ownedCarKey) =>
        !GarageCarDataUtility.HasAtLeastTwoOwnedCars() && !Refuse($"Sell blocked: cannot sell only owned car. ownedCarKey='{ownedCarKey}'");

    /// <summary>
    /// The checks shared by both ways of selling. It refuses while IsBusy is set, so the server
    /// route must call it before setting that flag itself.
    /// </summary>
    static bool CanList(VehicleManager? vehicle)
    {
        if (IsBusy || vehicle == null) return false;
        if (vehicle.IsForSale) return Refuse("List failed: This car is already for sale.");
        if (CarDeals.IsOpen(KeyOf(vehicle))) return Refuse("List failed: Its last sale is not settled yet.");
        if (KeyOf(vehicle).Length == 0 || !vehicle.IsOwnedByLocalPlayer) return Refuse("List failed: This vehicle isn't an owned car.");
        return !IsBlockedBySingleOwnedCarRule(KeyOf(vehicle));
    }

    /// <summary>Offers the car to the players in the room.</summary>
    public static bool TryListCurrentOwnedVehicleForLobbySale(VehicleManager? vehicle, CurrencyAmount price)
    {
        if (!CanList(vehicle)) return false;
        // The empty listing id marks a room sale; delisting and buying choose their route by it.
        Offer(vehicle!, price.amount, listingId: "");
        return true;
    }

    /// <summary>Offers the car through the server.</summary>
    public static async Task<bool> TryListCurrentOwnedVehicleForSaleAsync(VehicleManager? vehicle, CurrencyAmount price)
    {
        if (!IsLoggedIn) return Refuse("List failed: Not logged in.");
        if (IsGuest) return Refuse("List failed: Guests can't sell cars online.");
        if (!CanList(vehicle)) return false;
        IsBusy = true;
        try
        {
            var sent = await APIManager.Instance!.SendCarAsync(KeyOf(vehicle!)); // the server sells its own copy
            if (!sent.IsSuccess) return Refuse($"List failed: The server has not got the car as it is now: {sent.Error}");
            string carId = await ResolveServerCarIdForOwnedKeyAsync(KeyOf(vehicle!));
            if (carId.Length == 0) return Refuse($"List failed: no server car id for ownedCarKey='{KeyOf(vehicle!)}'");
            var listed = await APIManager.Instance!.ListCarForSaleAsync(carId, price.amount);
            // A success without an id is refused as well, because a car offered with an empty id
            // would be treated as a room sale.
            if (!listed.IsSuccess || listed.Data?.ListingId is not { Length: > 0 } listing) return Refuse($"ListCarForSale failed: {listed.Error}");
            // The car may have gone while the server answered, and then there is nothing left to
            // put a sign on.
            if (vehicle != null) Offer(vehicle, price.amount, listing);
            return vehicle != null;
        }
        finally
        {
            IsBusy = false;
        }
    }

    /// <summary>The seller gets out, so that the car is empty for buyers.</summary>
    static void Offer(VehicleManager vehicle, int price, string listingId)
    {
        _ = Ledger.Settle(); // reports what the seller has spent so far, which the server must know before somebody pays them
        vehicle.Offer(price, listingId, KeyOf(vehicle));
        // Only a seller who sits in this very car has to get out.
        if (CharacterManager.LocalInstance is CharacterManager seller && seller != null && seller.currentVehicle == vehicle) seller.ExitVehicle();
        InfoToast.Show("Anyone can buy it now. Get in to keep it.");
        GameLog.Info($"{Tag} Listed car ownedCarKey='{KeyOf(vehicle)}' listingId='{listingId}' price={price}");
    }

    /// <summary>
    /// Answers from the cache or asks the server for the player's cars. An empty result means that
    /// the lookup failed or the car is unknown there, and the caller then gives up the listing.
    /// </summary>
    static async Task<string> ResolveServerCarIdForOwnedKeyAsync(string ownedCarKey)
    {
        if (s_ownedKeyToServerCarId.TryGetValue(ownedCarKey, out string? known)) return known;
        var cars = await APIManager.Instance!.GetUserCarsAsync();
        if (!cars.IsSuccess || FindUserCarByOwnedKey(ownedCarKey, cars.Data) is not { Id: { Length: > 0 } id }) return "";
        return s_ownedKeyToServerCarId[ownedCarKey] = id;
    }

    /// <summary>
    /// The server keeps the owned car key in CarName. The match is exact, including case, and null
    /// entries are passed over.
    /// </summary>
    static APIManager.UserCarResponse? FindUserCarByOwnedKey(string ownedCarKey, List<APIManager.UserCarResponse>? cars) =>
        cars?.Find(car => car?.CarName == ownedCarKey);

    // ---- taking it back

    public static Task<bool> TryDelistAsync(VehicleManager vehicle) =>
        vehicle.SaleListingId.Length == 0 ? Task.FromResult(TryDelistVehicleLobby(vehicle)) : TryDelistVehicleAsync(vehicle);

    public static bool TryDelistVehicleLobby(VehicleManager? vehicle)
    {
        if (IsBusy || vehicle == null || !vehicle.IsForSale || vehicle.SaleListingId.Length > 0 || !vehicle.IsOwnedByLocalPlayer) return false;
        vehicle.TakeBackFromLobbyTrade();
        return true;
    }

    public static async Task<bool> TryDelistVehicleAsync(VehicleManager? vehicle)
    {
        // The seller is recognised by user id here, while the room route goes by who owns the
        // vehicle. Keeping the listing id in a local lets the log name it even if the car has gone
        // by then.
        if (IsBusy || vehicle == null || vehicle.SaleListingId is not { Length: > 0 } listing
            || vehicle.SaleSellerUserId != LocalUserId || !IsLoggedIn) return false;
        IsBusy = true;
        try
        {
            var delisted = await APIManager.Instance!.DelistCarAsync(listing);
            if (!delisted.IsSuccess) return Refuse($"Delist failed listingId='{listing}' error='{delisted.Error}'");
            if (vehicle != null) vehicle.TakeSignAway();
            GameLog.Info($"{Tag} Delisted listingId='{listing}'");
            return true;
        }
        finally
        {
            IsBusy = false;
        }
    }

    /// <summary>Called before the player switches to another car.</summary>
    public static async Task<bool> TryDelistAnyLocalListingsAsync()
    {
        bool any = false;
        // Works on a copy, since cars can come and go during the awaits and a list that changes
        // breaks its own enumeration.
        foreach (var car in VehicleManager.All.ToArray())
        {
            if (car == null || !car.IsForSale || car.SaleSellerUserId != LocalUserId) continue;
            // Read before the await, because the toast still needs the name if the car disappears
            // meanwhile.
            string model = car.carManager.carValuesManager.carScriptableData?.carName ?? "";
            // One car that cannot be delisted does not stop the rest; the result is true if at
            // least one was taken back.
            if (!await TryDelistAsync(car)) continue;
            any = true;
            InfoToast.Show($"{model} is no longer for sale."); // otherwise the player would wait for a buyer
        }
        return any;
    }

    // ---- buying

    /// <summary>True when the seller has been asked. The purchase then continues on its own.</summary>
    public static bool TryBuyVehicleLobby(VehicleManager? vehicle)
    {
        if (IsBusy || vehicle == null || !vehicle.IsForSale || vehicle.SaleListingId.Length > 0) return false;
        if (!Ledger.CanPayOthers(vehicle.SalePriceCash)) return false;
        // This only sends the request. MarketplaceUIController reports the outcome when
        // VehicleManager raises BoughtByLocalPlayer or PurchaseRefused.
        vehicle.AskForPurchase();
        return true;
    }

    public static async Task<bool> TryBuyVehicleAsync(VehicleManager? vehicle)
    {
        if (IsBusy || vehicle == null || vehicle.SaleListingId is not { Length: > 0 } listing) return false;
        if (!IsLoggedIn) return Refuse("Buy failed: Not logged in.");
        if (IsGuest) return Refuse("Buy failed: Guests can't buy cars online.");
        if (!Ledger.CanPayOthers(vehicle.SalePriceCash)) return false;
        // Copied before the first await, so the player pays the price that stood on the car at
        // this moment, whatever happens to its sign later.
        var (price, key) = (vehicle.SalePriceCash, vehicle.SaleOwnedCarKey);
        if (key.Length == 0) return Refuse("Buy failed: This listing is missing car data.");
        if (!vehicle.carManager.carValuesManager.IsReadyForConsumers)
        {
            InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
            return Refuse($"Buy refused: listing '{key}' is not drive-ready.");
        }
        IsBusy = true;
        try
        {
            // This has to come before BuyCarAsync, as the money moves there.
            if (!await IsAsShown(vehicle, listing, key))
            {
                InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
                return Refuse($"Buy refused: the papers of listing '{listing}' are not those of the car.");
            }
            var bought = await APIManager.Instance!.BuyCarAsync(listing, key, price);
            // Both levels must succeed: the request itself and the purchase reported inside its
            // data.
            if (bought is not { IsSuccess: true, Data.Success: true })
            {
                if (Ledger.IsUnderWay(bought)) InfoToast.Show(Ledger.UnderWay, Ledger.UnderWaySeconds); // the car comes with the answer
                else InfoToast.Show(InfoToast.ToastId.PurchaseFailed);
                return Refuse($"Buy failed listingId='{listing}' error='{bought.Error ?? bought.Data?.Message}' status={bought.StatusCode}");
            }
            // From here on the purchase stands on the server. A failed local save therefore
            // changes the message and skips the takeover, but the method still returns true.
            bool isSaved = await TryWriteBoughtCar(key, bought.Data.BoughtCar);
            if (!isSaved) GameLog.Warn($"{Tag} Bought car, but failed to save locally for ownedCarKey='{key}'");
            if (isSaved)
            {
                CarJsonHandler.RegisterOwnedCarKey(key, setSelected: true);
                if (vehicle != null) TakeOver(vehicle, key);
            }
            LogPurchase(key, "player_sell", price);
            if (isSaved) InfoToast.Show(InfoToast.ToastId.Purchased);
            else InfoToast.Show("Purchased. Local save failed.");
            return true;
        }
        finally
        {
            IsBusy = false;
        }
    }

    /// <summary>
    /// The buyer gets the server's copy, so it must match the car that is shown here. Times far in the future are refused: they would override all later
    /// choices of the buyer.
    /// </summary>
    static async Task<bool> IsAsShown(VehicleManager vehicle, string listing, string key)
    {
        // Seller and key narrow the search to one result, whose listing id must then match too. No
        // answer, no papers or a car that has gone all count as a mismatch, which stops the
        // purchase. The latest of the three times decides: 23 hours ahead passes, 25 hours ahead
        // does not.
        var found = await APIManager.Instance!.GetCarListingsAsync(sellerId: vehicle.SaleSellerUserId, carName: key, pageSize: 1);
        return vehicle != null && found.Data?.Listings?.Find(offer => offer.ListingId == listing)?.CarData is { } papers && vehicle.IsDescribedBy(key, papers)
            && Math.Max(papers.conditionChanged, Math.Max(papers.looksChosen, papers.buildChosen)) < APIManager.NetworkUtcNow.AddDays(1).Ticks;
    }

    static async Task<bool> TryWriteBoughtCar(string key, APIManager.UserCarResponse? car)
    {
        // Tries the car that came with the purchase first, and asks for the whole list only if
        // that one is missing or refused.
        if (TryWrite(key, car)) return true;
        var all = await APIManager.Instance!.GetUserCarsAsync();
        return all.IsSuccess && TryWrite(key, FindUserCarByOwnedKey(key, all.Data));
    }

    static bool TryWrite(string key, APIManager.UserCarResponse? car)
    {
        // Key and drive-readiness are checked before the save is replaced, so a wrong or
        // incomplete answer leaves the local file as it was.
        if (car is not { CarData: { } values } || car.CarName != key) return false;
        var lack = CarDriveReady.Evaluate(values);
        if (lack != CarDriveReadyFail.None) return Refuse($"Buy local write refused {lack} for {key}");
        return CarJsonHandler.TryReplaceCarValuesFromServer(key, values);
    }

    /// <summary>
    /// Call it only once the save is written and the key registered, since it ties the car in the
    /// world to that key. The coordinator comes last, when the car already belongs to the buyer.
    /// </summary>
    static void TakeOver(VehicleManager vehicle, string key)
    {
        vehicle.carManager.carValuesManager.ownedCarKey = key;
        vehicle.TakeOwnership();
        OwnedCarSwitchCoordinator.Instance?.RequestEnforceSingleCarAfterPurchase(vehicle);
    }

    public static void LogPurchase(string ownedCarKey, string source, int price, CurrencyType currency = CurrencyType.Cash)
    {
        int owned = UserDetails.Instance?.OwnedCarKeys.Count ?? 0;
        // The event carries the number of cars apart from the new one: 3 owned keys give 2, and
        // none or missing user details give 0. The total synced below is the full 3.
        GameAnalytics.LogCarPurchase(GameAnalytics.GetOwnedCarModelId(ownedCarKey), $"{currency}".ToLowerInvariant(),
            Math.Max(price, 0), source, Math.Max(owned - 1, 0), 0, 0);
        AnalyticsContext.SyncTotalCarCount(owned);
    }

    /// <summary>
    /// Has IsBusy cleared at a reset. If it stayed set, listing, delisting and buying would all be
    /// refused.
    /// </summary>
    static MarketplaceService() => Statics.ResetWith(static () => IsBusy = false);
}
