/*
 * Sends events through GameAnalytics and compares what the installed backend writes to the
 * player's file, line by line. The constructor points the storage at the test's folder and begins
 * a session before any event is logged. Written then waits for the backend, reads the file back
 * and flattens the JSON of each line to text.
 */
using System.Text.Json.Nodes;
using Kestrava.Engine.Content;
using Kestrava.Game.Analytics;
using Kestrava.Game.Tests.Saves;

namespace Kestrava.Game.Tests.Menus;

public sealed class GameAnalyticsTests : SaveFolder
{
    readonly AppPlatformAnalyticsBackend backend;

    public GameAnalyticsTests()
    {
        Storage.DataFolder = Folder;
        AnalyticsService.InstallBackend(backend = new());
        AnalyticsContext.BeginAppSession();
    }

    /// <summary>The lines of the player's file, without the time.</summary>
    string[] Written()
    {
        // Reading before the backend has finished could miss the last events.
        backend.Written.Wait();
        return [.. File.ReadLines(PathOf(AppPlatformAnalyticsBackend.FileName)).Select(line =>
        {
            var entry = JsonNode.Parse(line)!.AsObject();
            entry.Remove("at");
            entry.Remove("kind");
            // Keeps the order of the keys in the file, so a reordered event fails the test:
            // {"event":"menu_enter","value":1} becomes "event=menu_enter value=1".
            return string.Join(" ", entry.Select(value => $"{value.Key}={value.Value}"));
        })];
    }

    [Fact]
    public void Events_keep_their_names_and_the_order_of_their_values()
    {
        GameAnalytics.LogMenuEnter("");
        GameAnalytics.LogFirstMenuButtonTap("garage");
        GameAnalytics.LogFirstMenuButtonTap("shop"); // only the first counts
        GameAnalytics.NoteVisitedMenuScreen("garage");
        GameAnalytics.NoteVisitedMenuScreen("shop");
        // A second visit adds nothing: the list stays garage,shop, in the order of the first
        // visits.
        GameAnalytics.NoteVisitedMenuScreen("garage");
        GameAnalytics.LogPlayPanelOpen();
        GameAnalytics.LogPlayPressed(GameAnalytics.PlayModes.QuickPlay);
        // Takes the mode from the play press before it and uses it up, so the next game entered
        // has source_mode=none.
        GameAnalytics.LogGameEntered(null);
        GameAnalytics.LogGameEntered("hatch");
        GameAnalytics.LogTuningVisit(["customize", "", "upgrade"], 12);
        // The empty store is written as none and the quantity of 0 as 1, which makes the gross
        // amount 1 × 1.99.
        GameAnalytics.LogIapPurchaseSucceeded("gems", "consumable", "", "t1", "1.99", 1.99m, 0, "EUR");
        Assert.Equal(
        [
            "event=menu_enter enter_source=none menu_entrance_count=1 session_number=1 value=1",
            "event=menu_first_button_tap button_name=garage menu_entrance_count=1 session_number=1",
            "event=play_panel_open panel_open_count=1 screens_visited=garage,shop session_number=1 menu_entrance_count=1 value=1",
            "event=play_pressed play_mode=quick_play panel_opens_before=1 session_number=1 menu_entrance_count=1 value=1",
            "event=game_entered source_mode=quick_play is_first_game=true equipped_car=none session_number=1 menu_entrance_count=1",
            "event=game_entered source_mode=none is_first_game=false equipped_car=hatch session_number=1 menu_entrance_count=1",
            "event=tuning_visit sections_visited=customize,upgrade duration_sec=12 session_number=1 menu_entrance_count=1 value=12",
            "event=iap_purchase_succeeded product_id=gems product_type=consumable store=none transaction_id=t1 localized_price=1.99 price=1.99 "
                + "quantity=1 gross_amount=1.99 iso_currency_code=EUR session_number=1 menu_entrance_count=1",
        ], Written().Where(line => !line.StartsWith("ftue")));
        // The two spaces give a single underscore, and the exclamation mark gives one too.
        Assert.Equal("sport_tires_", GameAnalytics.NormalizeToken("Sport  Tires!"));
    }
}
