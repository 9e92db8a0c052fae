/*
 * Receives the server's notifications and local news about deals, money and races, applies them to
 * cars, friends and clans, and tells the player. Fetched and live notifications both pass through
 * Apply into ProcessNotification, which picks a handler by the type of the payload. Handlers with
 * something to tell end in Tell, which fills the list read by the inbox and the queue of toasts;
 * clan invitations go to InboxPanel.Ask instead. Fetches are started by events and run through one
 * Rounds object, so they do not overlap.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Clans;
using Kestrava.Game.Social.Friends;

namespace Kestrava.Game.Social;

/// <summary>
/// Applies the server's notifications: cars sold, money received, friend and clan updates. Those missed while offline are fetched at the start and after every
/// interruption; the rest arrive live.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed class NotificationManager : Component
{
    /// <summary>
    /// More than a label for the log: RequestNotificationRefresh compares the reason with it to
    /// recognise the requests that may be skipped.
    /// </summary>
    const string LobbyConnected = "lobby_connected";
    const int MostRecent = 20, MostNamed = 4;
    const float ReadingTime = 2; // s

    /// <summary>Entering the lobby within this time after a fetch does not start another one.</summary>
    static readonly TimeSpan LobbyConnectedRefreshFreshWindow = TimeSpan.FromSeconds(3);

    readonly Rounds fetching = new();
    /// <summary>
    /// Stays at default until a fetch has succeeded, which RequestNotificationRefresh takes as
    /// "never", so the first entry into the lobby is not skipped as fresh.
    /// </summary>
    DateTime lastSuccess; // network time

    readonly List<(Icon Sign, string Text, DateTime When)> recent = [];
    /// <summary>
    /// Its count also tells Tell whether a routine is already showing toasts.
    /// </summary>
    readonly Queue<string> unread = []; // toasts still to be shown: missed notifications arrive all at once

    public static NotificationManager? Instance => Only<NotificationManager>.Living;

    /// <summary>The notifications since the game started, latest first, with the UTC time of each event.</summary>
    public IReadOnlyList<(Icon Sign, string Text, DateTime When)> Recent => recent;

    public event Action? OnRecentChanged;

    /// <summary>
    /// Whatever is subscribed here has to be unsubscribed in Destroyed, or the events would go on
    /// calling a destroyed component.
    /// </summary>
    protected override void Created()
    {
        APIManager.OnProfileReady += HandleProfileReady;
        APIManager.OnRealtimeReconnected += HandleReconnected;
        APIManager.OnNotificationReceived += Apply;
        APIManager.OnNameRefused += TellName;
        APIManager.OnGarageFull += TellGarageFull;
        CarDeals.HeardLater += TellDeal;
        CarDeals.SoldElsewhere += TellSoldElsewhere;
        Ledger.TookBack += TellTakenBack;
        Ledger.CameBack += TellReturned;
        Ledger.Overdrawn += TellDebt;
        RaceStake.WonUnseen += TellWin;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged += HandleConnectionStateChanged;
        // The profile may have become ready before this component existed. Its event would then be
        // missed, and with it the first fetch.
        if (APIManager.IsProfileReady) HandleProfileReady();
    }

    protected override void Destroyed()
    {
        APIManager.OnProfileReady -= HandleProfileReady;
        APIManager.OnRealtimeReconnected -= HandleReconnected;
        APIManager.OnNotificationReceived -= Apply;
        APIManager.OnNameRefused -= TellName;
        APIManager.OnGarageFull -= TellGarageFull;
        CarDeals.HeardLater -= TellDeal;
        CarDeals.SoldElsewhere -= TellSoldElsewhere;
        Ledger.TookBack -= TellTakenBack;
        Ledger.CameBack -= TellReturned;
        Ledger.Overdrawn -= TellDebt;
        RaceStake.WonUnseen -= TellWin;
        NetworkConnectionManager.Instance?.OnConnectionStateChanged -= HandleConnectionStateChanged;
    }

    // ---- when to fetch them

    void HandleProfileReady() => RequestNotificationRefresh("profile_ready");
    void HandleReconnected() => RequestNotificationRefresh("realtime_reconnected");

    /// <summary>
    /// Of all states only Connected matters. It gives the weak reason, because a fetch for the
    /// profile or a reconnection often lies just behind it.
    /// </summary>
    void HandleConnectionStateChanged(NetworkConnectionManager.ConnectionState state)
    {
        if (state == NetworkConnectionManager.ConnectionState.Connected) RequestNotificationRefresh(LobbyConnected);
    }

    /// <summary>Runs one fetch at a time. Requests made meanwhile lead to one more fetch, except for those made on entering the lobby.</summary>
    public void RequestNotificationRefresh(string reason)
    {
        // After a success at 10:00:00, entering the lobby at 10:00:02 is skipped and at 10:00:04
        // starts a fetch. Other reasons are never skipped, since they follow a start or an
        // interruption during which something may have been missed.
        bool isWeak = reason == LobbyConnected;
        if (isWeak && fetching.IsRunning) Diagnose($"refresh_skip | reason={reason} status=in_flight");
        else if (isWeak && lastSuccess != default && APIManager.NetworkUtcNow - lastSuccess < LobbyConnectedRefreshFreshWindow)
            Diagnose($"refresh_skip | reason={reason} status=fresh");
        else
        {
            // Once a further round is queued, more requests are no longer logged, as they do not
            // add another round.
            if (!fetching.IsAskedAgain) Diagnose($"{(fetching.IsRunning ? "refresh_queue" : "refresh_start")} | reason={reason}");
            _ = fetching.Ask(RefreshNotificationsAsync);
        }
    }

    /// <summary>
    /// The early exits leave lastSuccess as it was, so after a suspended or failed fetch the next
    /// entry into the lobby may try again at once.
    /// </summary>
    async Task RefreshNotificationsAsync()
    {
        if (APIManager.Instance == null || !APIManager.ShouldRunBackgroundOnlineTasks)
        {
            GameLog.Info("[NotificationManager] Background online tasks are suspended. Skipping notification check.");
            return;
        }
        // Notifications that came with the start are used up first and save a request; only
        // without them is the server asked.
        if (!APIManager.Instance.TryConsumeStartupNotifications(out var news))
        {
            GameLog.Info("[NotificationManager] Checking for any missed offline notifications...");
            var response = await APIManager.Instance.GetUnreadNotificationsAsync();
            if (!response.IsSuccess)
            {
                GameLog.Warn($"[NotificationManager] Failed to fetch notifications: {response.Error}");
                return;
            }
            news = response.Data!;
        }
        GameLog.Info($"[NotificationManager] Found {news.Count} missed notifications to process.");
        foreach (var notification in news) Apply(notification);
        // Set after the loop, and also when single notifications failed, because Apply keeps their
        // exceptions to itself. It must be network time, since the freshness check compares it
        // with that.
        lastSuccess = APIManager.NetworkUtcNow;
    }

    /// <summary>The server delivers each notification only once, so a failing one must not stop the others, which may bring money.</summary>
    void Apply(APIManager.UserNotification notification)
    {
        try
        {
            ProcessNotification(notification);
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[NotificationManager] Notification refresh failed unexpectedly: {fault}");
        }
    }

    static void Diagnose(string line)
    {
        if (NetworkDiagnostics.Enabled) GameLog.Info($"[NotificationManager] {line}");
    }

    // ---- applying them

    public void ProcessNotification(APIManager.UserNotification notification)
    {
        // Created at 9:00 and read at 9:45 network time gives 45 minutes. Tell subtracts this from
        // the device's clock, and the inbox compares with the same clock, so the age comes out
        // right even if that clock is wrong. Without a creation time the age is zero, and the
        // event counts as new.
        var age = notification.CreatedAt == default ? default : APIManager.NetworkUtcNow - notification.CreatedAt; // the device's clock may be off
        switch (notification.Payload)
        {
            // The pattern also demands a car name, as the handler can do nothing without the key.
            case APIManager.CarSoldPayload { CarName: { } key } sale: HandleCarSoldNotification(key, sale.Price, age); break;
            case APIManager.MoneyReceivedPayload gift: HandleMoneyReceivedNotification(gift, age); break;
            case APIManager.FriendUpdatePayload update: HandleFriendUpdateNotification(update); break;
            case APIManager.ClanUpdatePayload update: HandleClanUpdateNotification(update); break;
            // Warns only if the payload is missing and the type is none of the four. The list has
            // to grow with each new case above, or a known type would be reported as unknown.
            case null when notification.Type is not ("car_sold" or "money_received" or "friend_update" or "clan_update"):
                GameLog.Warn($"[NotificationManager] Unknown notification type received: {notification.Type}");
                break;
        }
    }

    /// <summary>Removes the sold car from this device. The server has already credited the price.</summary>
    void HandleCarSoldNotification(string key, int price, TimeSpan age)
    {
        // Not awaited: the car is removed from the device without waiting for the balance.
        _ = Ledger.Settle();
        CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(key);
        CarJsonHandler.DeleteCarFile(key);
        ForgetCar(key);
        // The name can still be found after the file is deleted, because NameOf reads the model
        // from the key and looks it up in the registry.
        TellSale(key, price, age);
    }

    /// <summary>The car may still stand in the room, but must no longer count as the player's own.</summary>
    static void ForgetCar(string key)
    {
        var values = References.OwnedVehicle.CarValuesManager;
        // Lets go of the current car only if it carries this very key, so selling another one does
        // not affect it.
        if (values != null && values.ownedCarKey == key) References.SetOwnedVehicle(null);
        if (CharacterManager.LocalInstance is CharacterManager character && character != null) character.RemoveSpawnedOwnedCarKey(key);
    }

    /// <summary>
    /// A sale is told with name and price. A purchase that came about points to the garage; one
    /// that did not gives the reason in CarDeals.Refusal or, if that is empty, the general message.
    /// </summary>
    void TellDeal(CarDeal deal, bool cameAbout)
    {
        if (deal.IsSale) TellSale(deal.OwnedCarKey, deal.PriceCash);
        else if (cameAbout) Tell("Car purchased. It is available in your garage.", Icons.Check);
        else Tell(CarDeals.Refusal.Length > 0 ? CarDeals.Refusal : InfoToast.MessageFor(InfoToast.ToastId.PurchaseFailed), Icons.Warning);
    }

    /// <summary>The display name of a car, given its key, or of an item, given its id.</summary>
    static string NameOf(string thing)
    {
        // A car whose model is not in the registry is called by its key, so it still has some
        // name.
        if (CarJsonHandler.TryParseOwnedCarKey(thing, out string model, out _))
            return CarRegistryHolder.TryGetCarById(model, out var car) ? car!.carName : thing;
        var item = References.StoreItemDatabase?.GetById(thing.Replace(InventoryData.Found, ""));
        // Unknown ids and store entries of the category Car give "", which TellTakenBack leaves
        // out of its list.
        return item is { category: not StoreCategory.Car } ? item.displayName : "";
    }

    /// <summary>
    /// A price of 148000 is written with thousands separators and no decimals. TellDeal passes no
    /// age, so its sales count as having happened now.
    /// </summary>
    void TellSale(string key, int price, TimeSpan age = default)
    {
        string name = NameOf(key);
        GameLog.Info($"[NotificationManager] NOTIFICATION: Your car '{name}' was sold for {price} cash!");
        Tell($"{name} sold for {CurrencyManager.GetCurrencyIcon(CurrencyType.Cash)}{price:N0}", age: age);
    }

    void TellSoldElsewhere(string key) => Tell($"{NameOf(key)} has been sold already.", Icons.Garage);

    void HandleMoneyReceivedNotification(APIManager.MoneyReceivedPayload gift, TimeSpan age)
    {
        _ = Ledger.Settle(); // the server has already credited it
        GameLog.Info($"[NotificationManager] NOTIFICATION: You received {gift.Amount} {gift.CurrencyType} from {gift.SenderUsername}!");
        Tell($"+{CurrencyManager.GetCurrencyIcon(gift.Currency)}{gift.Amount:N0} from {PlayerText.HarmlessName(gift.SenderUsername)}", age: age);
    }

    /// <summary>
    /// Puts several claims into one message: their changes of money are summed up, and a thing
    /// claimed twice is named once. Claims without things count as empty.
    /// </summary>
    void TellTakenBack(IReadOnlyList<Wish> claims)
    {
        var money = claims.Aggregate(default(Balances), static (sum, claim) => sum + claim.Change);
        var things = claims.SelectMany(static claim => claim.Things?.Keys.AsEnumerable() ?? []).Distinct().ToList();
        // Runs before the names are filtered and shortened, so a car is also forgotten if the
        // message does not mention it.
        things.ForEach(ForgetCar);
        string[] all = [Write(money), .. things.Select(NameOf)];
        string[] named = [.. all.Where(static name => name.Length > 0)];
        // The limit includes the line with the money. Four lines stay as they are; six become the
        // first four and "…".
        if (named.Length > MostNamed) named = [.. named[..MostNamed], "…"];
        // With nothing to name there is no message at all, rather than a heading without lines.
        if (named.Length > 0) Tell($"Already paid. Taken back:\n{string.Join('\n', named)}");
    }

    void TellReturned(Balances money, string reason) => Tell($"Your money is back:\n{Write(money)}\n{reason}", Icons.Warning);

    static string Write(Balances money) => new CurrencyCostBundle { cash = money.Cash, gold = money.Gold, gem = money.Gem }.ToFormattedString();

    void TellDebt() => Tell("You have spent more than you had. Your next earnings pay it back.");

    void TellWin() => Tell("You won the race that ended without you. The pot is yours.", Icons.Trophy);

    void TellName(string refused, string name) => Tell($"Your name is taken. Others know you as {PlayerText.HarmlessName(name)}.", Icons.Profile);

    void TellGarageFull() => Tell("The server has no room for all your cars. The latest are saved on this device only.", Icons.Garage);

    /// <summary>
    /// Inserts at the front, so the list is ordered by arrival: a missed event from yesterday
    /// stands above one told a minute ago, though it shows its own time.
    /// </summary>
    void Tell(string news, Icon? sign = null, TimeSpan age = default)
    {
        recent.Insert(0, (sign ?? Icons.Cash, news, Clock.UtcNow - age));
        // Entries come one at a time, so the list is at most one too long and a single removal of
        // the oldest restores the limit of 20.
        if (recent.Count > MostRecent) recent.RemoveAt(MostRecent);
        OnRecentChanged?.Invoke();
        unread.Enqueue(news);
        // A count of 1 means that the queue was empty and no routine is at work, so one is
        // started; with more, the running one gets to the new text. This requires ShowAll to keep
        // a toast in the queue while it is on display, or a second routine would start beside it.
        if (unread.Count == 1) StartRoutine(InfoToast.ShowAll(unread, static news => news, ReadingTime));
    }

    static void HandleFriendUpdateNotification(APIManager.FriendUpdatePayload update)
    {
        var friends = FriendManager.Instance;
        if (friends == null) return;
        friends.DoubtLoading();
        // Hands the change to FriendManager, whose event then brings the inbox up to date. An
        // operation not listed here changes no request or friend.
        switch (update.Op)
        {
            case "received": friends.AddOrUpdateReceivedRequest(update.RequestId, update.OtherUserId, update.OtherUsername); break;
            case "cancelled": friends.RemoveReceivedRequest(update.RequestId, update.OtherUserId); break;
            case "accepted": friends.OnFriendRequestAccepted(update.RequestId, update.OtherUserId, update.OtherUsername); break;
            case "rejected": friends.OnFriendRequestRejected(update.RequestId, update.OtherUserId); break;
            case "removed": friends.OnFriendRemoved(update.OtherUserId); break;
        }
    }

    static void HandleClanUpdateNotification(APIManager.ClanUpdatePayload update)
    {
        var clans = ClanManager.Instance;
        if (clans == null) return;
        if (update.Op is "accepted" or "rejected")
        {
            // Either answer settles the invitation, so it goes first and its row leaves the inbox.
            clans.RemoveInvite(update.InviteId);
            clans.LoadClanInfo(); // the clan has a new member, or the player can be invited again
        }
        else if (update.Op == "invited")
        {
            // Must come before AskAboutClan: the notification stays open only while the invitation
            // is found in OpenInvites.
            clans.AddOrUpdateInvite(new()
            {
                InviteId = update.InviteId, ClanId = update.ClanId, ClanName = update.ClanName, InviterUsername = update.InviterUsername,
            });
            AskAboutClan(clans, update);
        }
    }

    /// <summary>Asks in a notification; the player can also answer later in the inbox.</summary>
    static void AskAboutClan(ClanManager clans, APIManager.ClanUpdatePayload invitation)
    {
        // Without an id the invitation could be neither accepted nor rejected, nor looked up
        // again, so no notification is shown.
        if (invitation.InviteId is not { } id) return;
        // The user id serves muting and the rate limit, while the two names are for display and
        // are made harmless first. isWaiting looks the invitation up anew each time, so an answer
        // given in the inbox also ends the notification.
        InboxPanel.Ask(invitation.OtherUserId, PlayerText.HarmlessName(invitation.ClanName),
            $"{PlayerText.HarmlessName(invitation.InviterUsername)} invites you to the clan",
            onAccept: () => _ = clans.AcceptInvite(id), onDecline: () => _ = clans.RejectInvite(id),
            isWaiting: () => clans.OpenInvites.Any(invite => invite.InviteId == id));
    }
}
