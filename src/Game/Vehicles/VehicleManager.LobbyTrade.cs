using System.Text;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// A car goes from hand to hand. Whoever simulates it is the referee: he asks the seller to send the car's document to the buyer, and the seller
/// what came of it. Who pays and who owns is settled by <see cref="CarDeals"/>, also when one of them leaves in the middle.
/// </summary>
public sealed partial class VehicleManager
{
    const int LobbyTradeChunkChars = 256;
    const int MostChunks = 4096; // a megabyte of text; no car is that long
    const float UsualTradePatience = 20; // seconds

    /// <summary>Seconds that the referee waits for a buyer, and then for the seller's word on it.</summary>
    public static float TradePatience { get; set; } = UsualTradePatience;

    // ---- the referee

    readonly record struct Trade(int Id, PlayerRef Seller, PlayerRef Buyer, string BuyerUserId, int PriceCash, string OwnedCarKey);

    Trade? activeTrade;
    int _lobbyTradeIdCounter;

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradePurchase(int agreedPrice, CallInfo call)
    {
        string seller = VehicleOwnerUserId, buyer = RoomRunner.UserIdOf(call.Sender);
        if (!HasRuntimeStateAuthority || activeTrade is not null) return; // he is being served, or asks again: the one before him may not take it
        string refusal = !IsForSale ? "Vehicle is not for sale."
            : SaleListingId.Length > 0 ? "Vehicle has an online listingId; lobby trade ignored."
            : agreedPrice != MarketPriceCash ? "The price has changed."
            : seller.Length == 0 || buyer.Length == 0 || seller == buyer ? $"ID mismatch: sellerId='{seller}', buyerId='{buyer}'"
            : GetPlayerFromUserId(seller).IsNone ? $"No player is here for the seller's user id '{seller}'."
            : SaleOwnedCarKey.Length == 0 ? "Missing SaleOwnedCarKey." : "";
        if (refusal.Length > 0)
        {
            GameLog.Warn($"[LobbyTrade] {refusal}");
            RPC_LobbyTrade_Refused(call.Sender);
            return;
        }
        var trade = new Trade(++_lobbyTradeIdCounter, GetPlayerFromUserId(seller), call.Sender, buyer, MarketPriceCash, SaleOwnedCarKey);
        activeTrade = trade;
        GameLog.Info($"[LobbyTrade] Starting trade ID={trade.Id}. Seller={trade.Seller.Number}, "
            + $"Buyer={trade.Buyer.Number}, Price={trade.PriceCash}, Key='{trade.OwnedCarKey}'");
        RPC_LobbyTrade_SellerBeginSend(trade.Seller, trade.Id, trade.OwnedCarKey, trade.Buyer, trade.PriceCash);
        StartRoutine(GiveUpTrade(trade.Id));
    }

    IEnumerator<Wait> GiveUpTrade(int id)
    {
        yield return Wait.Seconds(TradePatience);
        if (activeTrade is { } trade && trade.Id == id) RPC_LobbyTrade_SellerCleanup(trade.Seller, id);
        yield return Wait.Seconds(TradePatience);
        if (activeTrade?.Id == id) activeTrade = null; // the seller is gone as well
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
        if (activeTrade is not { } trade || trade.Buyer != call.Sender) return;
        GameLog.Info($"[LobbyTrade] RPC_LobbyTrade_BuyerAck received by StateAuthority. TradeId={tradeId}, Success={success}");
        GameLog.Info($"[LobbyTrade] Finalize: triggering SellerCleanup for seller={trade.Seller.Number} key='{trade.OwnedCarKey}'");
        RPC_LobbyTrade_SellerCleanup(trade.Seller, tradeId);
    }

    /// <summary>The owner gives his car to somebody. Whoever simulates it by now need not have heard of the trade.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void LobbyTrade_SellerSold(string buyerUserId, CallInfo call)
    {
        if (!IsOwnedBy(call.Sender) || GetPlayerFromUserId(buyerUserId).IsNone) return;
        activeTrade = null;
        suppressEmptyParkRelease = false; // it is no longer the seller's to look after
        HandTo(buyerUserId);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradeDelist(CallInfo call)
    {
        if (IsForSale && SaleListingId.Length == 0 && activeTrade is null && IsOwnedBy(call.Sender)) WriteSale(false);
    }

    // ---- the seller. He gives away only what he has offered himself, once, and for the price that was agreed.

    readonly record struct Sending(int TradeId, CarDeal Deal, PlayerRef Buyer, string BuyerUserId);

    Sending? sending;

    /// <summary>By the local player, who has not heard yet what came of it.</summary>
    public bool IsBeingSold => sending is not null;

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_SellerBeginSend(int tradeId, string ownedCarKey, PlayerRef buyer, int priceCash)
    {
        string buyerUserId = RoomRunner.UserIdOf(buyer);
        if (sending?.BuyerUserId == buyerUserId) return; // the car has another referee now, and he was asked again
        bool isOffered = sending is null && IsOwnedByLocalPlayer && IsForSale && SaleListingId.Length == 0 && offered == (priceCash, ownedCarKey)
            && !HasDriver && pendingDriver == null; // he is taking it back
        if (isOffered && CarJsonHandler.TryReadRawCarSaveJson(ownedCarKey, out string? json))
        {
            sending = new(tradeId, new(CarDeal.NewId(VehicleOwnerUserId, priceCash, ownedCarKey), ownedCarKey, priceCash, IsSale: true), buyer, buyerUserId);
            _ = LobbyTrade_SendToBuyerAsync(sending.Value, json!);
            return;
        }
        GameLog.Warn($"[LobbyTrade] Seller missing car save JSON for '{ownedCarKey}'.");
        RPC_LobbyTrade_SellerFailed(tradeId);
    }

    async Task LobbyTrade_SendToBuyerAsync(Sending sale, string json)
    {
        var (tradeId, deal, buyer, _) = sale;
        bool isAgreed = await CarDeals.TryAgree(deal);
        if (this == null) return;
        if (!isAgreed)
        {
            sending = null;
            RPC_LobbyTrade_SellerFailed(tradeId);
            return;
        }
        string text = Convert.ToBase64String(Encoding.UTF8.GetBytes(json));
        int count = GetChunkCount(text);
        RPC_LobbyTrade_BuyerBeginReceive(buyer, tradeId, deal.OwnedCarKey, count);
        for (int i = 0; i < count; i++) RPC_LobbyTrade_BuyerReceiveJsonChunk(buyer, tradeId, i, GetChunk(text, i));
        RPC_LobbyTrade_BuyerReceiveComplete(buyer, tradeId, deal.Id);
        StartRoutine(SettleAlone(sale));
    }

    /// <summary>The referee may have handed the car on, and nobody asks the seller any more what became of it.</summary>
    IEnumerator<Wait> SettleAlone(Sending sale)
    {
        yield return Wait.Seconds(TradePatience);
        if (sending == sale) _ = GiveAway(sale);
    }

    public static int GetChunkCount(string text) => (text.Length + LobbyTradeChunkChars - 1) / LobbyTradeChunkChars;

    public static string GetChunk(string text, int index) =>
        text.Substring(index * LobbyTradeChunkChars, Math.Min(LobbyTradeChunkChars, text.Length - index * LobbyTradeChunkChars));

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_SellerCleanup(int tradeId)
    {
        if (sending is { } sale && sale.TradeId == tradeId) _ = GiveAway(sale);
    }

    async Task GiveAway(Sending sale)
    {
        bool isSold = await CarDeals.Settle(sale.Deal, isWanted: false);
        if (this == null || sending != sale) return;
        sending = null;
        if (isSold)
        {
            if (References.OwnedVehicle.VehicleManager == this) References.SetOwnedVehicle(null);
            Values.ownedCarKey = "";
            if (HasItFromGarage(sale)) DespawnWithOccupantCleanup();
            else Insist("give away", () => VehicleOwnerUserId == sale.BuyerUserId, () => RPC_LobbyTrade_SellerSold(sale.BuyerUserId),
                givenUp: () => DespawnWithOccupantCleanup()); // the buyer has left, and it stands in his garage
        }
        else RPC_LobbyTrade_SellerFailed(sale.TradeId);
    }

    /// <summary>The car is gone for the seller, but perhaps not his money.</summary>
    void SettleDespawned()
    {
        if (sending is { } sale) _ = CarDeals.Settle(sale.Deal, isWanted: false);
        sending = null;
    }

    /// <summary>
    /// The seller was away for so long that the buyer has taken what he bought out of his garage, or the buyer left: when he starts again, he brings it.
    /// </summary>
    static bool HasItFromGarage(Sending sale) => GetPlayerFromUserId(sale.BuyerUserId) != sale.Buyer
        || IsFromGarage(CharacterManager.FindByUserId(sale.BuyerUserId), sale.Deal.OwnedCarKey);

    static bool IsFromGarage(CharacterManager? buyer, string ownedCarKey) => buyer != null && buyer.SpawnedOwnedCarKeys.ToArray().Contains(ownedCarKey);

    // ---- the buyer. He takes only what he has asked for, and pays what he was shown.

    sealed record Receiving(int TradeId, string OwnedCarKey, string?[] Chunks);

    (int Price, string OwnedCarKey, Worth Worth)? askedFor; // what the sign said, and what stood below it
    Receiving? receiving;
    bool isBeingPaid; // its seller may hear first that it is sold, and hand it over

    /// <summary>On the buyer's own peer: the car is his, and paid at this price.</summary>
    public static event Action<VehicleManager, int>? BoughtByLocalPlayer;

    /// <summary>On the buyer's own peer: nothing came of it. With what the server had against it, if that is known.</summary>
    public static event Action<VehicleManager, string>? PurchaseRefused;

    /// <summary>The local player has said that he wants it, and has no answer yet.</summary>
    public bool IsBeingBought => askedFor is not null || isBeingPaid;
    public static bool IsAnyBeingBought => registered.Exists(static car => car.IsBeingBought);

    public void AskForPurchase()
    {
        int price = SalePriceCash;
        askedFor = (price, SaleOwnedCarKey, LiveWorth);
        Insist("buy", () => askedFor is null, () =>
        {
            if (IsOwnerHere) RPC_RequestLobbyTradePurchase(price);
            else LobbyTrade_Refused(); // he left before he had sent it
        }, TradePatience, LobbyTrade_Refused);
    }

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_Refused()
    {
        if (askedFor is null) return;
        (askedFor, receiving) = (null, null);
        PurchaseRefused?.Invoke(this, IsForSale && IsOwnerHere ? "" : "This car is no longer for sale.");
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerBeginReceive(int tradeId, string ownedCarKey, int jsonChunks, CallInfo call)
    {
        bool isWanted = askedFor?.OwnedCarKey == ownedCarKey && IsOwnedBy(call.Sender) && jsonChunks is >= 1 and <= MostChunks;
        if (isWanted) receiving = new(tradeId, ownedCarKey, new string?[jsonChunks]);
        else if (IsOwnedBy(call.Sender)) RPC_LobbyTrade_BuyerAck(tradeId, false); // the seller need not wait, and nobody else speaks for him
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerReceiveJsonChunk(int tradeId, int index, string chunk, CallInfo call)
    {
        if (receiving is { } car && car.TradeId == tradeId && IsOwnedBy(call.Sender) && (uint)index < car.Chunks.Length && chunk.Length <= LobbyTradeChunkChars)
            car.Chunks[index] = chunk;
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void LobbyTrade_BuyerReceiveComplete(int tradeId, string dealId, CallInfo call)
    {
        if (receiving is not { } car || car.TradeId != tradeId || !IsOwnedBy(call.Sender)) return;
        int received = car.Chunks.Count(static chunk => chunk is not null);
        GameLog.Info($"[LobbyTrade] RPC_LobbyTrade_BuyerReceiveComplete: tradeId={tradeId}. Received chunks: JSON={received}/{car.Chunks.Length}");
        var (price, _, worth) = askedFor!.Value;
        var deal = new CarDeal(dealId, car.OwnedCarKey, price, IsSale: false);
        (receiving, askedFor) = (null, null);
        _ = Take(tradeId, deal, car.Chunks, worth);
    }

    async Task Take(int tradeId, CarDeal deal, string?[] chunks, Worth worth)
    {
        bool isAsAgreed = TryJoin(chunks, out string json) && CarJsonHandler.TryReadValues(json, out var papers)
            && IsDescribedBy(deal.OwnedCarKey, papers, worth)
            && deal.Id.StartsWith(CarDeal.Terms(VehicleOwnerUserId, deal.PriceCash, deal.OwnedCarKey), StringComparison.Ordinal);
        bool isMine = isAsAgreed && await Pay(deal, json);
        if (this == null)
        {
            CarDeals.TellLater(deal, isMine);
            return;
        }
        RPC_LobbyTrade_BuyerAck(tradeId, isMine);
        if (!isMine)
        {
            PurchaseRefused?.Invoke(this, CarDeals.Refusal);
            return;
        }
        Values.ownedCarKey = deal.OwnedCarKey;
        if (HasRuntimeStateAuthority) TryInitializeOwnedCarIfNeeded(); // its seller was faster than the server
        BoughtByLocalPlayer?.Invoke(this, deal.PriceCash);
        StartRoutine(TakeFromWhoeverLeft());
        StartRoutine(UnlockWhenDriven());
    }

    async Task<bool> Pay(CarDeal deal, string json)
    {
        isBeingPaid = true;
        try
        {
            return await CarDeals.TryAgree(deal, json) && await CarDeals.Settle(deal, isWanted: true);
        }
        finally
        {
            isBeingPaid = false;
        }
    }

    /// <summary>How good a car is, and how finely dressed.</summary>
    readonly record struct Worth(int Score, long Looks);

    Worth LiveWorth => new(Values.CalculateLiveScore(),
        Values.carScriptableData is { } stock ? InstalledCosmeticParts.PriceOf(Values.CopyLiveVisual(), stock) : 0);

    public bool IsDescribedBy(string ownedCarKey, CarValuesData papers) => IsDescribedBy(ownedCarKey, papers, LiveWorth);

    /// <summary>
    /// The papers must be those of the car that stands here: the same model, as good and as finely dressed, and no better than any workshop makes it.
    /// </summary>
    /// <param name="worth">as the buyer saw it when he said yes</param>
    bool IsDescribedBy(string ownedCarKey, CarValuesData papers, Worth worth)
    {
        bool isSame = CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string model, out _) && model == Values.carId && CarDriveReady.IsReady(papers)
            && Math.Abs(GarageCarDataUtility.CalculateScore(papers) - worth.Score) <= 1
            && Values.carScriptableData is { } stock && (References.UpgradeDatabase is not { } parts || parts.CanMake(papers, stock))
            && InstalledCosmeticParts.PriceOf(papers.visual ?? new(), stock) >= worth.Looks;
        if (!isSame) GameLog.Warn($"[LobbyTrade] The papers of '{ownedCarKey}' are not those of this {Values.carId}.");
        return isSame;
    }

    /// <summary>A seller who is gone can no longer hand it over.</summary>
    IEnumerator<Wait> TakeFromWhoeverLeft()
    {
        yield return Wait.Until(() => IsOwnedByLocalPlayer || IsSaClaimable);
        if (IsOwnedByLocalPlayer || IsFromGarage(CharacterManager.LocalInstance, Values.ownedCarKey)) yield break;
        NetworkedObject.RequestAuthority();
        yield return Wait.Until(() => IsOwnedByLocalPlayer || HasRuntimeStateAuthority);
        if (IsOwnedByLocalPlayer) yield break;
        HandTo(RoomRunner.UserIdOf(RoomRunner.LocalPlayer));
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
