using System.Text;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// A car goes from hand to hand. Whoever simulates it is the referee: he asks the seller to send the car's document to the buyer. The buyer pays in
/// the frame in which he takes it, the seller is paid in the frame in which he gives it up, so each side has either the car or the money.
/// </summary>
public sealed partial class VehicleManager
{
    const int LobbyTradeChunkChars = 256;
    const int MostChunks = 4096; // a megabyte of text; no car is that long
    const float TradePatience = 20; // seconds, when somebody leaves in the middle

    // ---- the referee

    readonly record struct Trade(int Id, PlayerRef Seller, PlayerRef Buyer, string BuyerUserId, int PriceCash, string OwnedCarKey);

    Trade? activeTrade;
    int _lobbyTradeIdCounter;

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradePurchase(int agreedPrice, CallInfo call)
    {
        string seller = VehicleOwnerUserId, buyer = RoomRunner.UserIdOf(call.Sender);
        string refusal = activeTrade is not null ? "Trade already in progress."
            : !IsForSale ? "Vehicle is not for sale."
            : SaleListingId.Length > 0 ? "Vehicle has an online listingId; lobby trade ignored."
            : agreedPrice != MarketPriceCash ? "The price has changed."
            : seller.Length == 0 || buyer.Length == 0 || seller == buyer ? $"ID mismatch: sellerId='{seller}', buyerId='{buyer}'"
            : FindPlayer(seller).IsNone ? $"No player is here for the seller's user id '{seller}'."
            : SaleOwnedCarKey.Length == 0 ? "Missing SaleOwnedCarKey." : "";
        if (refusal.Length > 0)
        {
            GameLog.Warn($"[LobbyTrade] {refusal}");
            RPC_LobbyTrade_Refused(call.Sender);
            return;
        }
        var trade = new Trade(++_lobbyTradeIdCounter, FindPlayer(seller), call.Sender, buyer, MarketPriceCash, SaleOwnedCarKey);
        activeTrade = trade;
        RPC_LobbyTrade_SellerBeginSend(trade.Seller, trade.Id, trade.OwnedCarKey, trade.Buyer, trade.PriceCash);
        StartRoutine(GiveUpTrade(trade.Id));
    }

    IEnumerator<Wait> GiveUpTrade(int id)
    {
        yield return Wait.Seconds(TradePatience);
        if (activeTrade?.Id == id) activeTrade = null; // the car is still for sale
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void LobbyTrade_SellerFailed(int tradeId, CallInfo call)
    {
        if (activeTrade is not { } trade || trade.Id != tradeId || trade.Seller != call.Sender) return;
        activeTrade = null;
        RPC_LobbyTrade_Refused(trade.Buyer);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void LobbyTrade_BuyerAck(int tradeId, bool success, CallInfo call)
    {
        if (activeTrade is not { } trade || trade.Id != tradeId || trade.Buyer != call.Sender) return;
        activeTrade = null;
        if (!success) return;
        VehicleOwnerUserId = trade.BuyerUserId;
        RPC_LobbyTrade_SellerCleanup(trade.Seller, tradeId);
        WriteSale(false);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradeDelist(CallInfo call)
    {
        if (IsForSale && SaleListingId.Length == 0 && activeTrade is null && IsOwnedBy(call.Sender)) WriteSale(false);
    }

    // ---- the seller. He gives away only what he has offered himself, once, and for the price that was agreed.

    readonly record struct Sending(int TradeId, string OwnedCarKey, int PriceCash);

    Sending? sending;

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_SellerBeginSend(int tradeId, string ownedCarKey, PlayerRef buyer, int priceCash)
    {
        bool isOffered = IsOwnedByLocalPlayer && IsForSale && SaleListingId.Length == 0 && ownedCarKey == SaleOwnedCarKey && priceCash == SalePriceCash;
        if (!isOffered || !CarJsonHandler.TryReadRawCarSaveJson(ownedCarKey, out string? json))
        {
            GameLog.Warn($"[LobbyTrade] Seller missing car save JSON for '{ownedCarKey}'.");
            RPC_LobbyTrade_SellerFailed(tradeId);
            return;
        }
        sending = new(tradeId, ownedCarKey, priceCash);
        string text = Convert.ToBase64String(Encoding.UTF8.GetBytes(json!));
        int count = GetChunkCount(text);
        RPC_LobbyTrade_BuyerBeginReceive(buyer, tradeId, ownedCarKey, count);
        for (int i = 0; i < count; i++) RPC_LobbyTrade_BuyerReceiveJsonChunk(buyer, tradeId, i, GetChunk(text, i));
        RPC_LobbyTrade_BuyerReceiveComplete(buyer, tradeId);
    }

    public static int GetChunkCount(string text) => (text.Length + LobbyTradeChunkChars - 1) / LobbyTradeChunkChars;
    public static string GetChunk(string text, int index) => text.Substring(index * LobbyTradeChunkChars, Math.Min(LobbyTradeChunkChars, text.Length - index * LobbyTradeChunkChars));

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_SellerCleanup(int tradeId)
    {
        if (sending is not { } sold || sold.TradeId != tradeId) return;
        sending = null;
        CurrencyManager.AddCurrency(CurrencyType.Cash, sold.PriceCash);
        CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(sold.OwnedCarKey);
        if (References.OwnedVehicle.VehicleManager == this) References.SetOwnedVehicle(null);
        Values.ownedCarKey = "";
        _ = DeleteOnceSaved(sold.OwnedCarKey);
    }

    /// <summary>The car's own document goes last: no list may name a car without one.</summary>
    static async Task DeleteOnceSaved(string ownedCarKey)
    {
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        CarJsonHandler.DeleteCarFile(ownedCarKey);
    }

    // ---- the buyer. He takes only what he has asked for, and pays what he was shown.

    sealed record Receiving(int TradeId, string OwnedCarKey, string?[] Chunks);

    int? askedForPrice;
    Receiving? receiving;

    /// <summary>On the buyer's own peer: the car is his, and paid.</summary>
    public static event Action<VehicleManager>? BoughtByLocalPlayer;

    /// <summary>On the buyer's own peer: nothing came of it.</summary>
    public static event Action<VehicleManager>? PurchaseRefused;

    public void AskForPurchase()
    {
        askedForPrice = SalePriceCash;
        RPC_RequestLobbyTradePurchase(SalePriceCash);
    }

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_Refused()
    {
        if (askedForPrice is null) return;
        (askedForPrice, receiving) = (null, null);
        PurchaseRefused?.Invoke(this);
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerBeginReceive(int tradeId, string ownedCarKey, int jsonChunks, CallInfo call)
    {
        if (askedForPrice is null || !IsOwnedBy(call.Sender) || jsonChunks is < 1 or > MostChunks) return;
        receiving = new(tradeId, ownedCarKey, new string?[jsonChunks]);
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerReceiveJsonChunk(int tradeId, int index, string chunk, CallInfo call)
    {
        if (receiving is { } car && car.TradeId == tradeId && IsOwnedBy(call.Sender) && (uint)index < car.Chunks.Length && chunk.Length <= LobbyTradeChunkChars)
            car.Chunks[index] = chunk;
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerReceiveComplete(int tradeId, CallInfo call)
    {
        if (receiving is not { } car || car.TradeId != tradeId || !IsOwnedBy(call.Sender)) return;
        bool isMine = TryTake(car, askedForPrice!.Value);
        (receiving, askedForPrice) = (null, null);
        RPC_LobbyTrade_BuyerAck(tradeId, isMine);
        if (isMine) BoughtByLocalPlayer?.Invoke(this);
        else PurchaseRefused?.Invoke(this);
    }

    /// <summary>The car joins the player's list in the frame in which it is paid: one document holds both.</summary>
    bool TryTake(Receiving car, int price)
    {
        string key = car.OwnedCarKey;
        if (UserDetails.Instance is not { } details || details.OwnedCarKeys.Contains(key) || !CurrencyManager.HasEnough(CurrencyType.Cash, price)) return false;
        if (!TryJoin(car.Chunks, out string json) || !CarJsonHandler.TryWriteRawCarSaveJson(key, json)) return false;
        if (!CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, price, queueServerDelta: true)) return false;
        CarJsonHandler.RegisterOwnedCarKey(key, setSelected: true);
        Values.ownedCarKey = key;
        return true;
    }

    static bool TryJoin(string?[] chunks, out string json)
    {
        json = "";
        if (Array.IndexOf(chunks, null) >= 0) return false;
        byte[] bytes = new byte[chunks.Length * LobbyTradeChunkChars];
        if (!Convert.TryFromBase64String(string.Concat(chunks), bytes, out int length)) return false;
        json = Encoding.UTF8.GetString(bytes, 0, length);
        return true;
    }
}
