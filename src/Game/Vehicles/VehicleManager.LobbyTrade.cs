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
/// A car is sold directly to another player in the room. The peer that simulates it is the referee: it asks the seller to send the car's data to the buyer,
/// and later asks the seller for the result. Payment and ownership are settled by <see cref="CarDeals"/>, even if one of the two leaves in the middle.
/// </summary>
public sealed partial class VehicleManager
{
    const int LobbyTradeChunkChars = 256;
    const int MostChunks = 4096; // a megabyte of text, more than any car needs
    const float UsualTradePatience = 20; // seconds

    /// <summary>Seconds that the referee waits for the buyer, and then for the seller to report the result.</summary>
    public static float TradePatience { get; set; } = UsualTradePatience;

    // ---- the referee

    readonly record struct Trade(int Id, PlayerRef Seller, PlayerRef Buyer, string BuyerUserId, int PriceCash, string OwnedCarKey);

    Trade? activeTrade;
    int _lobbyTradeIdCounter;

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradePurchase(int agreedPrice, CallInfo call)
    {
        string seller = VehicleOwnerUserId, buyer = RoomRunner.UserIdOf(call.Sender);
        if (!HasRuntimeStateAuthority || activeTrade is not null) return; // a trade is in progress, with this buyer or another; the request is repeated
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
        if (activeTrade?.Id == id) activeTrade = null; // the seller has left as well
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

    /// <summary>The owner hands the car to the buyer. The authority may have changed, so this peer need not know of the trade.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void LobbyTrade_SellerSold(string buyerUserId, CallInfo call)
    {
        if (!IsOwnedBy(call.Sender) || GetPlayerFromUserId(buyerUserId).IsNone) return;
        activeTrade = null;
        suppressEmptyParkRelease = false; // the seller's peer no longer has to keep it
        HandTo(buyerUserId);
    }

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestLobbyTradeDelist(CallInfo call)
    {
        if (IsForSale && SaleListingId.Length == 0 && activeTrade is null && IsOwnedBy(call.Sender)) WriteSale(false);
    }

    // ---- the seller, who hands over only a car that is on offer, once, and for the agreed price

    readonly record struct Sending(int TradeId, CarDeal Deal, PlayerRef Buyer, string BuyerUserId);

    Sending? sending;

    /// <summary>The local player is selling the car, and does not know the result yet.</summary>
    public bool IsBeingSold => sending is not null;

    [RemoteCall(Senders.StateAuthority, Receivers.OnePlayer)]
    void LobbyTrade_SellerBeginSend(int tradeId, string ownedCarKey, PlayerRef buyer, int priceCash)
    {
        string buyerUserId = RoomRunner.UserIdOf(buyer);
        if (sending?.BuyerUserId == buyerUserId) return; // a new referee has received the same request again
        bool isOffered = sending is null && IsOwnedByLocalPlayer && IsForSale && SaleListingId.Length == 0 && offered == (priceCash, ownedCarKey)
            && !HasDriver && pendingDriver == null; // with someone at the wheel, the owner is taking it back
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

    /// <summary>Settles the sale if no referee asks for the result any more, because the car has changed hands.</summary>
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
                givenUp: () => DespawnWithOccupantCleanup()); // the buyer has left, with the car already in their garage
        }
        else RPC_LobbyTrade_SellerFailed(sale.TradeId);
    }

    /// <summary>The car has despawned, but the seller may still have to be paid.</summary>
    void SettleDespawned()
    {
        if (sending is { } sale) _ = CarDeals.Settle(sale.Deal, isWanted: false);
        sending = null;
    }

    /// <summary>
    /// The buyer has already brought the same car from their own garage, or has left the room and will bring it next time. The one here must then go.
    /// </summary>
    static bool HasItFromGarage(Sending sale) => GetPlayerFromUserId(sale.BuyerUserId) != sale.Buyer
        || IsFromGarage(CharacterManager.FindByUserId(sale.BuyerUserId), sale.Deal.OwnedCarKey);

    static bool IsFromGarage(CharacterManager? buyer, string ownedCarKey) => buyer != null && buyer.SpawnedOwnedCarKeys.ToArray().Contains(ownedCarKey);

    // ---- the buyer, who accepts only the requested car, and pays the price that was shown

    sealed record Receiving(int TradeId, string OwnedCarKey, string?[] Chunks);

    (int Price, string OwnedCarKey, Worth Worth)? askedFor; // price and car on the sign, and how the car looked then
    Receiving? receiving;
    bool isBeingPaid; // the seller may learn of the sale first, and hand the car over

    /// <summary>Raised on the buyer's own peer once the car is paid, with its price.</summary>
    public static event Action<VehicleManager, int>? BoughtByLocalPlayer;

    /// <summary>Raised on the buyer's own peer if the purchase has failed, with the server's reason if it is known.</summary>
    public static event Action<VehicleManager, string>? PurchaseRefused;

    /// <summary>The local player has asked to buy the car, and has no answer yet.</summary>
    public bool IsBeingBought => askedFor is not null || isBeingPaid;
    public static bool IsAnyBeingBought => registered.Exists(static car => car.IsBeingBought);

    public void AskForPurchase()
    {
        int price = SalePriceCash;
        askedFor = (price, SaleOwnedCarKey, LiveWorth);
        Insist("buy", () => askedFor is null, () =>
        {
            if (IsOwnerHere) RPC_RequestLobbyTradePurchase(price);
            else LobbyTrade_Refused(); // the seller left before sending the car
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
        else if (IsOwnedBy(call.Sender)) RPC_LobbyTrade_BuyerAck(tradeId, false); // so that the seller does not wait; only the owner is answered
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
        if (HasRuntimeStateAuthority) TryInitializeOwnedCarIfNeeded(); // the seller handed it over before the server had answered
        BoughtByLocalPlayer?.Invoke(this, deal.PriceCash);
        StartRoutine(TakeFromMissingSeller());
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

    /// <summary>How good a car is, and the price of its cosmetic parts.</summary>
    readonly record struct Worth(int Score, long Looks);

    Worth LiveWorth => new(Values.CalculateLiveScore(),
        Values.carScriptableData is { } stock ? InstalledCosmeticParts.PriceOf(Values.CopyLiveVisual(), stock) : 0);

    public bool IsDescribedBy(string ownedCarKey, CarValuesData papers) => IsDescribedBy(ownedCarKey, papers, LiveWorth);

    /// <summary>
    /// The data must be those of the car that stands here: the same model, with the same score, cosmetic parts that cost no less, and nothing better than
    /// any workshop can make.
    /// </summary>
    /// <param name="worth">as it was when the buyer agreed</param>
    bool IsDescribedBy(string ownedCarKey, CarValuesData papers, Worth worth)
    {
        bool isSame = CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string model, out _) && model == Values.carId && CarDriveReady.IsReady(papers)
            && Math.Abs(GarageCarDataUtility.CalculateScore(papers) - worth.Score) <= 1
            && Values.carScriptableData is { } stock && (References.UpgradeDatabase is not { } parts || parts.CanMake(papers, stock))
            && InstalledCosmeticParts.PriceOf(papers.visual ?? new(), stock) >= worth.Looks;
        if (!isSame) GameLog.Warn($"[LobbyTrade] The papers of '{ownedCarKey}' are not those of this {Values.carId}.");
        return isSame;
    }

    /// <summary>Claims the car for the buyer if the seller has left and can no longer hand it over.</summary>
    IEnumerator<Wait> TakeFromMissingSeller()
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
