using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Whether the car is for sale, and for how much. Only the peer with authority writes this, after checking who asks. A car with a listing id is on the
/// server's market; one without is sold directly to another player in the room.
/// </summary>
public sealed partial class VehicleManager
{
    [Replicated(OnChanged = nameof(OnMarketSaleChanged))] public partial bool MarketIsForSale { get; private set; }
    [Replicated] public partial int MarketPriceCash { get; private set; }
    [Replicated, Characters(32)] public partial string MarketListingId { get; private set; }
    [Replicated, Characters(8)] public partial string MarketSellerUserId { get; private set; }
    [Replicated, Characters(32)] public partial string MarketOwnedCarKey { get; private set; }

    // safe to read even while the car is in no room
    public bool IsForSale => HasSpawned && MarketIsForSale;
    public int SalePriceCash => HasSpawned ? MarketPriceCash : 0;
    public string SaleListingId => HasSpawned ? MarketListingId : "";
    public string SaleSellerUserId => HasSpawned ? MarketSellerUserId : "";
    public string SaleOwnedCarKey => HasSpawned ? MarketOwnedCarKey : "";

    /// <summary>On every peer, when the car is offered, sold or taken back.</summary>
    public event Action<VehicleManager>? OnSaleStateChanged;

    /// <summary>The owner drives off in a car that is still for sale.</summary>
    public static event Action<VehicleManager>? ListedCarTaken;

    void OnMarketSaleChanged()
    {
        OnSaleStateChanged?.Invoke(this);
        if (!IsForSale && IsLeftBehind) ArmKill(KillReason.OwnerCommand); // handed over too late: the buyer already has it in the garage
        else TickVehicle();
    }

    void TryAutoDelist()
    {
        if (IsForSale && IsOwnedByLocalPlayer) ListedCarTaken?.Invoke(this);
    }

    // ---- requests of the seller and the buyer, whichever peer simulates the car

    const string Sign = "sign", Ownership = "ownership";

    (int PriceCash, string OwnedCarKey) offered; // kept on the owner's peer, since the peer with authority could change the replicated values

    /// <summary>Offers the owner's car for sale: in the room or, with a listing id, through the server.</summary>
    public void Offer(int priceCash, string listingId, string ownedCarKey)
    {
        offered = (priceCash, ownedCarKey);
        string seller = RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
        AskReferee(Sign, () => IsForSale && (SalePriceCash, SaleListingId) == (priceCash, listingId),
            () => RPC_SetMarketSaleState(true, priceCash, listingId, seller, ownedCarKey));
    }

    public void TakeSignAway() => AskReferee(Sign, () => !IsForSale, () => RPC_SetMarketSaleState(false, 0, "", "", ""));

    /// <summary>Ends an offer in the room, but not before a trade in progress is over.</summary>
    public void TakeBackFromLobbyTrade() => AskReferee(Sign, () => !IsForSale, () => RPC_RequestLobbyTradeDelist());

    /// <summary>The local player has bought the car from the server's market.</summary>
    public void TakeOwnership()
    {
        AskReferee(Ownership, () => IsOwnedByLocalPlayer, () => RPC_SetOwner(RoomRunner.UserIdOf(RoomRunner.LocalPlayer)));
        StartRoutine(UnlockWhenDriven());
    }

    /// <summary>Repeats a request to the peer with authority until it has taken effect. If there is none, this peer claims the car first.</summary>
    void AskReferee(string wish, Func<bool> isSo, Action ask) => Insist(wish, isSo, () =>
    {
        if (IsSaClaimable) TickVehicle();
        else ask();
    });

    // ---- requests from other peers

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SetMarketSaleState(bool isForSale, int priceCash, string listingId, string sellerUserId, string ownedCarKey, CallInfo call)
    {
        if (CanRpcSetMarketSaleState(isForSale, sellerUserId, RoomRunner.UserIdOf(call.Sender)))
            WriteSale(isForSale, priceCash, listingId, sellerUserId, ownedCarKey);
        else GameLog.Warn($"[VehicleManager] RPC_SetMarketSaleState denied. vehicle='{Name}' "
            + $"source={call.Sender} isForSale={isForSale} seller='{sellerUserId}'");
    }

    /// <summary>Only the owner can offer the car, and only under their own id. After the sale, the seller may still remove the sign.</summary>
    bool CanRpcSetMarketSaleState(bool requestedForSale, string requestedSellerUserId, string sender)
    {
        if (sender.Length == 0) return false;
        return requestedForSale ? requestedSellerUserId == sender && VehicleOwnerUserId == sender
            : sender == VehicleOwnerUserId || sender == SaleSellerUserId;
    }

    void WriteSale(bool isForSale, int priceCash = 0, string listingId = "", string sellerUserId = "", string ownedCarKey = "", bool isSold = false)
    {
        (MarketPriceCash, MarketListingId, MarketSellerUserId, MarketOwnedCarKey) =
            isForSale ? (Math.Max(priceCash, 0), listingId, sellerUserId, ownedCarKey) : (0, "", "", "");
        (MarketIsForSale, IsLocked) = (isForSale, isForSale || isSold);
        TickVehicle();
    }

    /// <summary>The car stays locked until its new owner is at the wheel, as the seller may be standing closer.</summary>
    void HandTo(string newOwnerUserId)
    {
        if (VehicleOwnerUserId == newOwnerUserId) return;
        VehicleOwnerUserId = newOwnerUserId;
        WriteSale(false, isSold: true);
        TryInitializeOwnedCarIfNeeded(); // a buyer who was a passenger may already simulate it
    }

    /// <summary>Runs on the buyer's own peer.</summary>
    IEnumerator<Wait> UnlockWhenDriven()
    {
        yield return Wait.Until(() => isUsedByLocalPlayer);
        IsLocked = false;
    }

    /// <summary>Called by the buyer of a car from the server's market. A direct sale changes the owner by itself.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SetOwner(string ownerUserId, CallInfo call)
    {
        if (CanRpcSetOwner(ownerUserId, RoomRunner.UserIdOf(call.Sender))) HandTo(ownerUserId);
        else GameLog.Warn($"[VehicleManager] RPC_SetOwner denied. vehicle='{Name}' source={call.Sender} requestedOwner='{ownerUserId}'");
    }

    bool CanRpcSetOwner(string requestedOwnerUserId, string sender) => requestedOwnerUserId.Length > 0 && requestedOwnerUserId == sender
        && (VehicleOwnerUserId.Length == 0 || VehicleOwnerUserId == sender || IsForSale && SaleListingId.Length > 0);
}
