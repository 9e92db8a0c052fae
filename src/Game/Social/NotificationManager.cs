using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Social;

/// <summary>
/// Applies what the server has to tell: a car was sold, money came, somebody wants to be a friend. The news of the time away are fetched at the
/// start and after every interruption; the rest arrives as it happens.
/// </summary>
public sealed class NotificationManager : Component
{
    static readonly TimeSpan freshness = TimeSpan.FromSeconds(3); // entering the lobby so soon after a fetch needs no other

    Task running = Task.CompletedTask;
    bool isRefreshQueued;
    DateTime lastSuccess; // on the network's clock

    public static NotificationManager? Instance { get; private set; }

    protected override void Created()
    {
        if (Instance != null) return;
        Instance = this;
        APIManager.OnProfileReady += HandleProfileReady;
        APIManager.OnRealtimeReconnected += HandleReconnected;
        APIManager.OnNotificationReceived += ProcessNotification;
        if (APIManager.IsProfileReady) HandleProfileReady();
    }

    protected override void Destroyed()
    {
        if (Instance != this) return;
        Instance = null;
        APIManager.OnProfileReady -= HandleProfileReady;
        APIManager.OnRealtimeReconnected -= HandleReconnected;
        APIManager.OnNotificationReceived -= ProcessNotification;
    }

    void HandleProfileReady() => RequestNotificationRefresh("profile_ready");
    void HandleReconnected() => RequestNotificationRefresh("realtime_reconnected");

    /// <summary>The multiplayer lobby has been entered.</summary>
    public void HandleLobbyConnected()
    {
        if (running.IsCompleted && APIManager.NetworkUtcNow - lastSuccess >= freshness) RequestNotificationRefresh("lobby_connected");
    }

    /// <summary>One fetch at a time; whoever asks meanwhile gets one more after it.</summary>
    public void RequestNotificationRefresh(string reason)
    {
        GameLog.Info($"[NotificationManager] refresh_start | reason={reason}");
        isRefreshQueued = true;
        if (running.IsCompleted) running = RefreshAsync();
    }

    async Task RefreshAsync()
    {
        while (isRefreshQueued)
        {
            isRefreshQueued = false;
            if (APIManager.Instance == null || !APIManager.ShouldRunBackgroundOnlineTasks) return;
            if (!APIManager.Instance.TryConsumeStartupNotifications(out var news))
            {
                var response = await APIManager.Instance.GetUnreadNotificationsAsync();
                if (!response.IsSuccess)
                {
                    GameLog.Warn($"[NotificationManager] Failed to fetch notifications: {response.Error}");
                    continue;
                }
                news = response.Data!;
            }
            foreach (var notification in news) ProcessNotification(notification);
            lastSuccess = APIManager.NetworkUtcNow;
        }
    }

    public void ProcessNotification(APIManager.UserNotification notification)
    {
        switch (notification.Payload)
        {
            case APIManager.CarSoldPayload { CarName: { } key } sale: SellCar(key, sale.Price); break;
            case APIManager.MoneyReceivedPayload gift: TakeMoney(gift); break;
            case null: GameLog.Warn($"[NotificationManager] Unknown notification type received: {notification.Type}"); break;
        }
    }

    /// <summary>The buyer has the car, so it goes from this device. The server has booked the price already.</summary>
    static void SellCar(string key, int price)
    {
        CarJsonHandler.TryParseOwnedCarKey(key, out string model, out _);
        string name = CarRegistryHolder.TryGetCarById(model, out var car) ? car!.carName : key;
        CurrencyManager.AddCurrency(CurrencyType.Cash, price, queueServerDelta: false);
        CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(key);
        CarJsonHandler.DeleteCarFile(key);
        var values = References.OwnedVehicle.CarValuesManager;
        if (values != null && values.ownedCarKey == key) References.SetOwnedVehicle(null);
        InfoToast.Show($"{name} sold for {CurrencyManager.GetCurrencyIcon(CurrencyType.Cash)}{price:N0}");
    }

    static void TakeMoney(APIManager.MoneyReceivedPayload gift)
    {
        var currency = gift.CurrencyType switch { "gold" => CurrencyType.Gold, "gem" => CurrencyType.Gem, _ => CurrencyType.Cash };
        CurrencyManager.AddCurrency(currency, gift.Amount, queueServerDelta: false);
        InfoToast.Show($"+{CurrencyManager.GetCurrencyIcon(currency)}{gift.Amount:N0} from {gift.SenderUsername}");
    }
}
