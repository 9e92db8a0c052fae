using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Roadside.Finds;

/// <summary>One item of a set of things to find.</summary>
public sealed class CollectibleObject : HologramObject
{
    public CollectibleSet? set;
    public string collectibleId = "";

    public bool IsCollected { get; private set; }

    public CollectibleObject() => responder = Responder.Both;

    protected override void Started()
    {
        FirstTimes.Heard += Look;
        Look();
    }

    protected override void Destroyed() => FirstTimes.Heard -= Look;

    /// <summary>The player may have it already, from here or from another device.</summary>
    void Look()
    {
        if (IsCollected || !CollectibleManager.IsCollected(this)) return;
        SetCollected(animate: false);
        if (CollectibleManager.Instance != null) CollectibleManager.Instance.CompleteOnTheRoad(set!);
    }

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (!IsCollected && CollectibleManager.Instance != null) CollectibleManager.Instance.TryCollect(this);
    }

    public void SetCollected(bool animate)
    {
        IsCollected = true;
        if (animate && Get<FindLook>() is var look && look != null) look.Take();
        else Object.SetActive(false);
    }
}

/// <summary>Counts what the player finds of each set, and pays a set once.</summary>
[OnlyOne(Second.GoesAlone)]
public sealed class CollectibleManager : Component
{
    public static CollectibleManager? Instance => Only<CollectibleManager>.Living;

    /// <summary>How many the player has now, and how many complete the set.</summary>
    public static event Action<CollectibleSet, int, int>? OnProgress;
    /// <summary>With the prize that the player has won.</summary>
    public static event Action<CollectibleSet, RewardGrant>? OnCompleted;

    static CollectibleManager() => Statics.ResetWith(static () => (OnProgress, OnCompleted) = (null, null));

    static string? MakeKey(CollectibleObject collectible)
    {
        if (collectible.set is not { id.Length: > 0 } set) return null;
        if (collectible.collectibleId.Length > 0) return $"{set.id}/{collectible.collectibleId}";
        GameLog.Error($"[CollectibleManager] '{collectible.Name}' has no Collectible Id and cannot be saved.");
        return null;
    }

    public static bool IsCollected(CollectibleObject collectible) =>
        MakeKey(collectible) is { } key && UserDetails.Instance?.Data.CollectedCollectibleIds.Contains(key) == true;

    public static int GetCollectedCount(CollectibleSet set) =>
        UserDetails.Instance?.Data.CollectedCollectibleIds.Count(key => key.StartsWith($"{set.id}/", StringComparison.Ordinal)) ?? 0;

    public bool TryCollect(CollectibleObject collectible)
    {
        if (collectible.IsCollected || MakeKey(collectible) is not { } key) return false;
        var set = collectible.set!;
        if (!FirstTimes.TryPay(FirstTimes.Find, key, Take)) return false;
        if (IsComplete(set)) Complete(set);
        return true;

        void Take()
        {
            collectible.SetCollected(animate: true);
            OnProgress?.Invoke(set, GetCollectedCount(set), set.requiredCount);
            GrantIfValid(set.pickupReward);
        }
    }

    static bool IsComplete(CollectibleSet set) => GetCollectedCount(set) >= set.requiredCount;

    static void Complete(CollectibleSet set)
    {
        var prize = set.completionReward.Due;
        bool isGiven = true;
        if (FirstTimes.TryPay(FirstTimes.Set, set.id, () => isGiven = GrantIfValid(prize))) OnCompleted?.Invoke(set, prize);
        else if (!isGiven) InfoToast.Show(InfoToast.ToastId.ActionFailed); // tried again the next time the player is on the road
    }

    /// <summary>
    /// For a set that was collected on two devices, so that neither of them found the last item. The prize is given where the player can see it.
    /// </summary>
    internal void CompleteOnTheRoad(CollectibleSet set)
    {
        if (IsComplete(set) && UserDetails.Instance?.Data.CompletedCollectibleSetIds.Contains(set.id) == false) StartRoutine(CompleteLater(set));
    }

    static IEnumerator<Wait> CompleteLater(CollectibleSet set)
    {
        yield return Wait.Until(static () => CharacterManager.LocalInstance != null);
        Complete(set);
    }

    /// <summary>False if there is a reward that could not be granted.</summary>
    static bool GrantIfValid(RewardGrant grant)
    {
        bool hasReward = grant.kind switch
        {
            RewardKind.Token or RewardKind.StoreItem => grant.storeItem is not null,
            RewardKind.Car => grant.car is not null,
            _ => grant.amount > 0,
        };
        return !hasReward || RewardService.Grant(grant).granted;
    }
}
