using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Whether the car is for sale, and for how much. Only whoever simulates it writes that, after looking who asks. A listing of the server has a number;
/// one without is a sale from hand to hand in this room.
/// </summary>
public sealed partial class VehicleManager
{
    [Replicated(OnChanged = nameof(OnMarketSaleChanged))] public partial bool MarketIsForSale { get; private set; }
    [Replicated] public partial int MarketPriceCash { get; private set; }
    [Replicated, Characters(32)] public partial string MarketListingId { get; private set; }
    [Replicated, Characters(8)] public partial string MarketSellerUserId { get; private set; }
    [Replicated, Characters(32)] public partial string MarketOwnedCarKey { get; private set; }

    // they can be read at any time
    public bool IsForSale => HasSpawned && MarketIsForSale;
    public int SalePriceCash => HasSpawned ? MarketPriceCash : 0;
    public string SaleListingId => HasSpawned ? MarketListingId : "";
    public string SaleSellerUserId => HasSpawned ? MarketSellerUserId : "";
    public string SaleOwnedCarKey => HasSpawned ? MarketOwnedCarKey : "";

    /// <summary>On every peer, when the car is offered, sold or taken back.</summary>
    public event Action<VehicleManager>? OnSaleStateChanged;

    /// <summary>The owner drives off in a car that he still offers.</summary>
    public static event Action<VehicleManager>? ListedCarTaken;

    void OnMarketSaleChanged()
    {
        OnSaleStateChanged?.Invoke(this);
        if (!IsForSale && IsLeftBehind) ArmKill(KillReason.OwnerCommand); // it came too late, and waits in the buyer's garage
        else TickVehicle();
    }

    void TryAutoDelist()
    {
        if (IsForSale && IsOwnedByLocalPlayer) ListedCarTaken?.Invoke(this);
    }

    // ---- what the seller and the buyer want, whoever simulates the car

    const string Sign = "sign", Ownership = "ownership";

    (int PriceCash, string OwnedCarKey) offered; // on the owner's own peer: whoever simulates the car could write anything on the sign

    /// <summary>The owner offers his car, in the room or, with the number of a listing, through the server.</summary>
    public void Offer(int priceCash, string listingId, string ownedCarKey)
    {
        offered = (priceCash, ownedCarKey);
        string seller = RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
        AskReferee(Sign, () => IsForSale && (SalePriceCash, SaleListingId) == (priceCash, listingId),
            () => RPC_SetMarketSaleState(true, priceCash, listingId, seller, ownedCarKey));
    }

    public void TakeSignAway() => AskReferee(Sign, () => !IsForSale, () => RPC_SetMarketSaleState(false, 0, "", "", ""));

    /// <summary>After a trade that is underway.</summary>
    public void TakeBackFromLobbyTrade() => AskReferee(Sign, () => !IsForSale, () => RPC_RequestLobbyTradeDelist());

    /// <summary>The local player has bought the car from the server's market.</summary>
    public void TakeOwnership()
    {
        AskReferee(Ownership, () => IsOwnedByLocalPlayer, () => RPC_SetOwner(RoomRunner.UserIdOf(RoomRunner.LocalPlayer)));
        StartRoutine(UnlockWhenDriven());
    }

    /// <summary>Until it is so. A car that nobody simulates is claimed first.</summary>
    void AskReferee(string wish, Func<bool> isSo, Action ask) => Insist(wish, isSo, () =>
    {
        if (IsSaClaimable) TickVehicle();
        else ask();
    });

    // ---- what others ask

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SetMarketSaleState(bool isForSale, int priceCash, string listingId, string sellerUserId, string ownedCarKey, CallInfo call)
    {
        if (CanRpcSetMarketSaleState(isForSale, sellerUserId, RoomRunner.UserIdOf(call.Sender)))
            WriteSale(isForSale, priceCash, listingId, sellerUserId, ownedCarKey);
        else GameLog.Warn($"[VehicleManager] RPC_SetMarketSaleState denied. vehicle='{Name}' "
            + $"source={call.Sender} isForSale={isForSale} seller='{sellerUserId}'");
    }

    /// <summary>Only the owner offers his car, and only in his own name. Once it is sold, its seller may still take the sign away.</summary>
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

    /// <summary>It stays locked until its new owner sits at the wheel: its seller stands nearer.</summary>
    void HandTo(string newOwnerUserId)
    {
        if (VehicleOwnerUserId == newOwnerUserId) return;
        VehicleOwnerUserId = newOwnerUserId;
        WriteSale(false, isSold: true);
        TryInitializeOwnedCarIfNeeded(); // who rides in it as he buys it simulates it already
    }

    /// <summary>On the buyer's own peer.</summary>
    IEnumerator<Wait> UnlockWhenDriven()
    {
        yield return Wait.Until(() => isUsedByLocalPlayer);
        IsLocked = false;
    }

    /// <summary>For whoever has bought the car from the server's market. A sale from hand to hand changes the owner by itself.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SetOwner(string ownerUserId, CallInfo call)
    {
        if (CanRpcSetOwner(ownerUserId, RoomRunner.UserIdOf(call.Sender))) HandTo(ownerUserId);
        else GameLog.Warn($"[VehicleManager] RPC_SetOwner denied. vehicle='{Name}' source={call.Sender} requestedOwner='{ownerUserId}'");
    }

    bool CanRpcSetOwner(string requestedOwnerUserId, string sender) => requestedOwnerUserId.Length > 0 && requestedOwnerUserId == sender
        && (VehicleOwnerUserId.Length == 0 || VehicleOwnerUserId == sender || IsForSale && SaleListingId.Length > 0);
}
