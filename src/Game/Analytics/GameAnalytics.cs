/*
 * Builds the name and parameter array for each kind of event and passes them to
 * AnalyticsService.Log. Shared endings are added in LogVisit, LogPurchase and LogAdvert, so events
 * of one family have the same tail. Blank texts become "none" on the way. Some methods also
 * advance AnalyticsContext, which counts menu entrances and panel openings and holds the chosen
 * play mode, so the calls must follow the player: menu entered, panel opened, play pressed, game
 * entered.
 */
namespace Kestrava.Game.Analytics;

/// <summary>All analytics events, with their names and the fixed order of their values. Callers only report what happened.</summary>
public static partial class GameAnalytics
{
    // ---- the first minutes

    public static void LogFtueStart(int startStep) => Log("ftue_start", [new("start_step", startStep), ValueParam(startStep)]);

    /// <summary>
    /// The duration is sent twice, under its own name and as "value", the key under which many
    /// events repeat their main number.
    /// </summary>
    public static void LogFtueNicknameDone(bool changedName, string? selectedPfp, int durationSec) => Log("ftue_nickname",
    [
        BoolParam("changed_name", changedName), Text("selected_pfp", selectedPfp), new("duration_sec", durationSec), ValueParam(durationSec),
    ]);

    /// <summary>
    /// Has the nickname event's parameters plus the model, which stands before the duration.
    /// </summary>
    public static void LogFtueCustomize(bool changedName, string? selectedPfp, string? selectedModel, int durationSec) => Log("ftue_customize",
    [
        BoolParam("changed_name", changedName), Text("selected_pfp", selectedPfp), Text("selected_model", selectedModel),
        new("duration_sec", durationSec), ValueParam(durationSec),
    ]);

    // ---- the menu

    public static void LogMenuEnter(string? enterSource)
    {
        // Must run before the parameters are built, as it begins the entrance that later events
        // report through MenuEntranceCountParam.
        int entrance = AnalyticsContext.BeginMenuEntrance();
        Log("menu_enter", [Text("enter_source", enterSource), new("menu_entrance_count", entrance), SessionNumberParam(), ValueParam(entrance)]);
    }

    /// <summary>Only the first tap after each entrance is logged.</summary>
    public static void LogFirstMenuButtonTap(string? buttonName)
    {
        // The question itself changes the context, so ask it once for each tap and nowhere else.
        if (AnalyticsContext.TryLogFirstMenuTap())
            Log("menu_first_button_tap", [Text("button_name", buttonName), MenuEntranceCountParam(), SessionNumberParam()]);
    }

    /// <summary>Logs nothing by itself; the visited screens are part of the next "play_panel_open".</summary>
    public static void NoteVisitedMenuScreen(string? screenName) => AnalyticsContext.NoteMenuScreenVisited(screenName);

    /// <summary>
    /// Here "value" is the number of cars owned before, not the price: a player who buys a third
    /// car for 5000 sends a value of 2.
    /// </summary>
    public static void LogCarPurchase(
        string? carName, string? currencyType, int price, string? source, int carsOwnedBefore, int carsBrowsed, int iapCarsBrowsed) => Log("car_purchase",
    [
        Text("car_name", carName), Text("currency_type", currencyType), new("price", price), Text("source", source),
        new("cars_owned_before", carsOwnedBefore), new("cars_browsed", carsBrowsed), new("iap_cars_browsed", iapCarsBrowsed),
        SessionNumberParam(), MenuEntranceCountParam(), ValueParam(carsOwnedBefore),
    ]);

    /// <summary>
    /// The duration, session number, entrance count and "value" are not in this list because
    /// LogVisit appends them.
    /// </summary>
    public static void LogGarageVisit(
        string? enteredCar, string? equippedCar, bool changedCar, bool viewedMyCars, bool viewedNewCars, int carsBrowsed, int carsBoughtCount,
        int durationSec) => LogVisit("garage_visit", durationSec,
        Text("entered_car", enteredCar), Text("equipped_car", equippedCar), BoolParam("changed_car", changedCar), BoolParam("viewed_my_cars", viewedMyCars),
        BoolParam("viewed_new_cars", viewedNewCars), new("cars_browsed", carsBrowsed), new("cars_bought_count", carsBoughtCount));

    /// <summary>
    /// Sections that were visited become one text, such as "customize,upgrade", or "none" if there
    /// were none.
    /// </summary>
    public static void LogTuningVisit(IEnumerable<string?>? sectionsVisited, int durationSec) =>
        LogVisit("tuning_visit", durationSec, new AnalyticsParam("sections_visited", Csv(sectionsVisited)));

    /// <summary>
    /// The three lists have the same type, so the compiler will not notice if they are swapped.
    /// Keep the order browsed, changed, purchased.
    /// </summary>
    public static void LogCustomizeVisit(
        IEnumerable<string?>? browsedTabs, IEnumerable<string?>? changedTabs, IEnumerable<string?>? purchasedTabs, int durationSec) =>
        LogTabVisit("customize_visit", browsedTabs, changedTabs, purchasedTabs, durationSec);

    public static void LogUpgradeVisit(
        IEnumerable<string?>? browsedTabs, IEnumerable<string?>? changedTabs, IEnumerable<string?>? purchasedTabs, int durationSec) =>
        LogTabVisit("upgrade_visit", browsedTabs, changedTabs, purchasedTabs, durationSec);

    /// <summary>
    /// Each list becomes one comma-separated text. A null list is allowed and gives "none", so all
    /// three keys are present.
    /// </summary>
    static void LogTabVisit(string name, IEnumerable<string?>? browsed, IEnumerable<string?>? changed, IEnumerable<string?>? purchased, int durationSec) =>
        LogVisit(name, durationSec, new("browsed_tabs", Csv(browsed)), new("changed_tabs", Csv(changed)), new("purchased_tabs", Csv(purchased)));

    /// <summary>
    /// The duration is the last argument here but comes first after the name in LogVisit, which
    /// puts it behind the flags again in the event.
    /// </summary>
    public static void LogSuspensionVisit(bool wasStock, bool madeChange, bool madePurchase, int durationSec) => LogVisit("suspension_visit", durationSec,
        BoolParam("was_stock", wasStock), BoolParam("made_change", madeChange), BoolParam("made_purchase", madePurchase));

    /// <summary>
    /// Both fuel types are sent even if fuelChanged is false; a blank one becomes "none".
    /// </summary>
    public static void LogMaintenanceVisit(
        bool fuelChanged, string? fuelPrevType, string? fuelNewType, bool oilChanged, bool washDone, int durationSec) =>
        LogVisit("maintenance_visit", durationSec,
            BoolParam("fuel_changed", fuelChanged), Text("fuel_prev_type", fuelPrevType), Text("fuel_new_type", fuelNewType),
            BoolParam("oil_changed", oilChanged), BoolParam("wash_done", washDone));

    /// <summary>For each of the four kinds of crates: how often it was looked at, bought and opened.</summary>
    public static void LogShopVisit(
        IEnumerable<string?>? currencyOffersTapped, IEnumerable<string?>? currencyOffersBought,
        int boxT1Detail, int boxT1Buy, int boxT1Open, int boxT2Detail, int boxT2Buy, int boxT2Open,
        int boxT3Detail, int boxT3Buy, int boxT3Open, int boxT4Detail, int boxT4Buy, int boxT4Open, int durationSec) => LogVisit("shop_visit", durationSec,
        new("currency_offers_tapped", Csv(currencyOffersTapped)), new("currency_offers_bought", Csv(currencyOffersBought)),
        new("box_t1_detail", boxT1Detail), new("box_t1_buy", boxT1Buy), new("box_t1_open", boxT1Open),
        new("box_t2_detail", boxT2Detail), new("box_t2_buy", boxT2Buy), new("box_t2_open", boxT2Open),
        new("box_t3_detail", boxT3Detail), new("box_t3_buy", boxT3Buy), new("box_t3_open", boxT3Open),
        new("box_t4_detail", boxT4Detail), new("box_t4_buy", boxT4Buy), new("box_t4_open", boxT4Open));

    // ---- starting to drive

    public static void LogPlayPanelOpen()
    {
        // Counted first, so the event includes the opening that it reports: the same number goes
        // into "panel_open_count" and "value".
        int count = AnalyticsContext.RecordPlayPanelOpen();
        Log("play_panel_open",
        [
            new("panel_open_count", count), new("screens_visited", AnalyticsContext.GetVisitedMenuScreensCsv()),
            SessionNumberParam(), MenuEntranceCountParam(), ValueParam(count),
        ]);
    }

    public static void LogPlayPressed(string? playMode)
    {
        // The mode is left in the context for LogGameEntered, which reports it as "source_mode".
        // It is passed on as given, before Text replaces a blank one.
        AnalyticsContext.SetPendingPlayMode(playMode);
        // Read without counting, unlike in LogPlayPanelOpen, since pressing play opens no panel.
        int opens = AnalyticsContext.CurrentPlayPanelOpenCount;
        Log("play_pressed", [Text("play_mode", playMode), new("panel_opens_before", opens), SessionNumberParam(), MenuEntranceCountParam(), ValueParam(opens)]);
    }

    /// <summary>
    /// Building the array has side effects: it consumes the mode left by LogPlayPressed and the
    /// mark of the first game. Call it once for each game entered.
    /// </summary>
    public static void LogGameEntered(string? equippedCar) => Log("game_entered",
    [
        new("source_mode", AnalyticsContext.ConsumePendingPlayMode()), BoolParam("is_first_game", AnalyticsContext.TryConsumeFirstGame()),
        Text("equipped_car", equippedCar), SessionNumberParam(), MenuEntranceCountParam(),
    ]);

    // ---- purchases for money

    public static void LogIapPurchaseStarted(string? productId, string? productType, string? store) => LogPurchase("started", productId, productType, store);
    /// <summary>
    /// The step becomes part of the event's name, here "iap_purchase_deferred".
    /// </summary>
    public static void LogIapPurchaseDeferred(string? productId, string? productType, string? store) => LogPurchase("deferred", productId, productType, store);
    public static void LogIapPurchaseRestored(string? productId, string? productType, string? store) => LogPurchase("restored", productId, productType, store);

    /// <summary>
    /// The reason lands between the store and the session number, where LogPurchase puts extra
    /// parameters.
    /// </summary>
    public static void LogIapPurchaseFailed(string? productId, string? productType, string? store, string? failureReason) =>
        LogPurchase("failed", productId, productType, store, Text("failure_reason", failureReason));

    public static void LogIapPurchaseSucceeded(
        string? productId, string? productType, string? store, string? transactionId, string? localizedPrice, decimal price, int quantity,
        string? isoCurrencyCode)
    {
        // A quantity of zero or less counts as one, so the gross amount is not lost: at a price of
        // 4.99, quantity 0 gives 4.99 and quantity 3 gives 14.97. The product is computed in
        // decimal and so has no binary rounding.
        quantity = Math.Max(1, quantity);
        LogPurchase("succeeded", productId, productType, store, Text("transaction_id", transactionId), Text("localized_price", localizedPrice),
            new("price", price), new("quantity", quantity), new("gross_amount", price * quantity), Text("iso_currency_code", isoCurrencyCode));
    }

    /// <summary>
    /// Not an event with parameters: it goes past Log to a call of its own, and
    /// AppPlatformAnalyticsBackend writes it as a "transaction" entry.
    /// </summary>
    public static void LogIapAppleTransaction(string? appleTransactionId) => AnalyticsService.LogAppleTransaction(appleTransactionId);

    /// <summary>
    /// The product, its type and the store come first and the session and entrance numbers last,
    /// whatever the step adds between them. Unlike visits, purchases get no "value".
    /// </summary>
    static void LogPurchase(string step, string? productId, string? productType, string? store, params ReadOnlySpan<AnalyticsParam> more) => Log(
        $"iap_purchase_{step}",
        [Text("product_id", productId), Text("product_type", productType), Text("store", store), .. more, SessionNumberParam(), MenuEntranceCountParam()]);

    // ---- adverts

    public static void LogInterstitialBlocked(string? trigger, string? blockReason) =>
        Log("interstitial_blocked", [Text("ad_trigger", trigger), Text("block_reason", blockReason), SessionNumberParam()]);

    /// <summary>
    /// The caller supplies sessionCount, sent as "session_count"; "session_number" is a separate
    /// value from AnalyticsContext.
    /// </summary>
    public static void LogInterstitialShown(string? trigger, string? network, int sessionCount) =>
        LogAdvert("interstitial_shown", trigger, network, sessionCount);

    /// <summary>
    /// Repeats the trigger, network and count of the shown event, so that the two can be compared,
    /// and adds the outcome.
    /// </summary>
    public static void LogInterstitialAfter(string? trigger, string? network, int sessionCount, bool isFailed) =>
        LogAdvert("interstitial_after", trigger, network, sessionCount, BoolParam("is_failed", isFailed));

    /// <summary>
    /// The placement id is sent under the key "ad_trigger", because LogAdvert is shared with the
    /// interstitials.
    /// </summary>
    public static void LogRewardedShown(string? placementId, string? network, int sessionCount) =>
        LogAdvert("rewarded_shown", placementId, network, sessionCount);

    /// <summary>
    /// The flags are independent: an advert that neither failed nor gave a reward sends "false" for
    /// both.
    /// </summary>
    public static void LogRewardedAfter(string? placementId, string? network, int sessionCount, bool isRewarded, bool isFailed) =>
        LogAdvert("rewarded_after", placementId, network, sessionCount, BoolParam("is_rewarded", isRewarded), BoolParam("is_failed", isFailed));

    /// <summary>
    /// Does not use LogAdvert, as the keys differ: the network is "ad_source" here, and no session
    /// number is added. ValueParam takes a long, so "value" is built directly to keep the fraction
    /// of the revenue, whose unit is given by "currency".
    /// </summary>
    public static void LogAdImpression(
        string? adPlatform, double revenue, string? currency, string? network, string? adUnitId, string? adFormat) => Log("ad_impression",
    [
        Text("ad_platform", adPlatform), Text("ad_source", network), Text("ad_unit_name", adUnitId), Text("ad_format", adFormat), Text("currency", currency),
        new("value", revenue),
    ]);

    /// <summary>
    /// Extra flags go before the session number. Adverts carry no menu entrance count, unlike
    /// visits and purchases.
    /// </summary>
    static void LogAdvert(string name, string? trigger, string? network, int sessionCount, params ReadOnlySpan<AnalyticsParam> more) =>
        Log(name, [Text("ad_trigger", trigger), Text("ad_network", network), new("session_count", sessionCount), .. more, SessionNumberParam()]);

    // ---- helpers

    static void LogVisit(string name, int durationSec, params ReadOnlySpan<AnalyticsParam> what) =>
        Log(name, [.. what, new("duration_sec", durationSec), SessionNumberParam(), MenuEntranceCountParam(), ValueParam(durationSec)]);

    /// <summary>
    /// Use this for texts that may be missing: the key is then still sent, with "none" as its
    /// value.
    /// </summary>
    static AnalyticsParam Text(string key, string? value) => new(key, NoneIfEmpty(value));
    static void Log(string name, AnalyticsParam[] parameters) => AnalyticsService.Log(name, parameters);
}
