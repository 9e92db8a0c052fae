using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.OnFoot;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.OwnedCars;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Garage;

/// <summary>The first four mean that the player has the car they asked for.</summary>
public enum OwnedCarSwitchResult { Succeeded, SucceededWithPassengerDrop, SucceededWithRetirementPending, AlreadySelected, Busy, Denied, Failed }

/// <summary>
/// Each player has one car of their own in the room. Another one replaces it: beside a player on foot, or in the same place, with driver and passengers moved
/// over. Until everyone sits in the new car the switch can be undone; after that the old car is removed, with as many retries as it takes.
/// </summary>
[OnlyOne]
public sealed class OwnedCarSwitchCoordinator : Component
{
    internal const string InYourGarage = "Car purchased. It is available in your garage.";
    const string Tag = "[OwnedCarSwitchCoordinator]", Elsewhere = "Exit vehicle first.";
    const string InProgress = "Car switch in progress.", NotCleanedUp = "Couldn't clean up the previous car. Try again.";
    const float postSwitchCooldownSeconds = 0.25f, switchSpawnIntangibleSeconds = 3, GhostGrace = 0.15f;
    const float despawnConfirmationTimeoutSeconds = 3, transferCommitTimeoutSeconds = 5;
    const float sellerHandsOverWithinSeconds = 15;
    const float WalksBack = 40; // metres that a player is expected to walk back to a bought car
    const float FirstOrphanReapDelaySeconds = 3, orphanReapMaximumDelaySeconds = 30;

    public float spawnForwardDistance = 6, spawnRightOffset = 1.5f; // metres from a player on foot

    readonly HashSet<VehicleManager> _orphanedVehicles = [];
    bool _lifecycleInProgress, _purchaseEnforceQueued;
    bool IsChangingCars => _lifecycleInProgress || _purchaseEnforceQueued;

    /// <summary>True, with a message, while the player's car is being replaced: an event started in the old car would end when the new one arrives.</summary>
    public static bool RefusesRun()
    {
        if (Instance?.IsChangingCars != true) return false;
        InfoToast.Show(InProgress);
        return true;
    }

    public static OwnedCarSwitchCoordinator? Instance => Only<OwnedCarSwitchCoordinator>.Living;

    protected override void Enabled()
    {
        VehicleManager.OnVehicleDespawned += ReplaceLost;
        CarDeals.SoldElsewhere += ReplaceSold;
        CarDeals.HeardLater += ReplaceSold;
    }

    protected override void Disabled()
    {
        VehicleManager.OnVehicleDespawned -= ReplaceLost;
        CarDeals.SoldElsewhere -= ReplaceSold;
        CarDeals.HeardLater -= ReplaceSold;
    }

    // ---- switching to another owned car

    public async Task<OwnedCarSwitchResult> SwitchToOwnedCarAsync(string? ownedCarKey)
    {
        if (string.IsNullOrEmpty(ownedCarKey)) return OwnedCarSwitchResult.Denied;
        if (IsChangingCars)
            return Refuse(OwnedCarSwitchResult.Busy, InProgress, "Switch already in progress. Ignoring request.");
        var local = CharacterManager.LocalInstance;
        if (!RoomRunner.IsRunning || local == null) return OwnedCarSwitchResult.Failed;
        if (WhyNot(ownedCarKey) is { } refusal) return Refuse(refusal.Result, refusal.Message);
        if (!CarJsonHandler.IsOwnedByCurrentUser(ownedCarKey)) return Fail("The selected car has been sold.");
        var current = local.currentVehicle;
        _lifecycleInProgress = true;
        GameLog.Info($"{Tag} Routine starting. ownedCarKey='{ownedCarKey}', ownedVehicle='{NameOf(ResolveOwnedVehicle())}', "
            + $"currentVehicle='{NameOf(current)}', isDriver={local.isDriver}");
        try
        {
            bool isGettingOut = current != null && local.GetCurrentSeatIndex() < 0;
            if (isGettingOut) await Until.SoInGame(() => local == null || !local.IsInVehicle);
            var result = current == null || isGettingOut ? await SwitchWhileOutside(local, ownedCarKey)
                : await SwitchWhileDriving(local, current, ownedCarKey);
            if (result < OwnedCarSwitchResult.Busy) await Until.PassedInGame(postSwitchCooldownSeconds);
            return result;
        }
        finally
        {
            _lifecycleInProgress = false;
        }
    }

    /// <summary>Null if the player may switch to this car.</summary>
    public static (OwnedCarSwitchResult Result, string Message)? WhyNot(string ownedCarKey)
    {
        var current = CharacterManager.LocalInstance is var local && local != null ? local.currentVehicle : null;
        if (CarDeals.IsOpen(ownedCarKey)) return (OwnedCarSwitchResult.Denied, "This car is being sold.");
        if (current != null && !current.IsOwnedByLocalPlayer) return (OwnedCarSwitchResult.Denied, Elsewhere);
        if (current != null && current.carManager.carValuesManager.ownedCarKey == ownedCarKey)
            return (OwnedCarSwitchResult.AlreadySelected, "You are already in this car.");
        return IsLentToRacer || VehicleManager.All.Any(car => car.IsLentToRacer && car.carManager.carValuesManager.ownedCarKey == ownedCarKey)
            ? (OwnedCarSwitchResult.Denied, "Your car is in a race. It is free after the finish.") : null;
    }

    static bool IsLentToRacer => ResolveOwnedVehicle() is var car && car != null && car.IsLentToRacer;

    static OwnedCarSwitchResult Refuse(OwnedCarSwitchResult result, string message, string? reason = null)
    {
        if (reason != null) GameLog.Info($"{Tag} {reason}");
        InfoToast.Show(message);
        return result;
    }

    static string NameOf(VehicleManager? car) => car != null ? car.Name : "null";

    static OwnedCarSwitchResult Fail(string reason)
    {
        GameLog.Warn($"{Tag} Switch failed: {reason}");
        return OwnedCarSwitchResult.Failed;
    }

    async Task<OwnedCarSwitchResult> SwitchWhileOutside(CharacterManager local, string key)
    {
        var previous = ResolveOwnedVehicle();
        if (!await OwnedCarSpawnService.PreloadOwnedCarAsync(key)) return Fail("The selected car could not be loaded.");
        if (local == null || local.IsInVehicle) return Fail("Vehicle state changed while the selected car was loading.");
        if (previous != null && !previous.IsOwnedByLocalPlayer) return Fail("The owned vehicle changed while the selected car was loading."); // it was sold
        if (previous != null) previous.SaveWhatDrivingChanged(); // the same car may be spawned again from its save
        var (place, rotation) = GetSpawnPoseNearPlayerWorld(local.Transform, key);
        var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, place, rotation);
        if (car == null) return Fail("The selected car failed to spawn.");
        TeleportManager.SetDownBeside(car, local);
        GameLog.Info($"{Tag} On-foot switch: spawned parked replacement. car='{car.Name}'");
        Replace(previous, car, local);
        local.RegisterSpawnedOwnedCarKey(key);
        IntangibilityUtility.RequestPhaseFor(car, switchSpawnIntangibleSeconds, GhostGrace);
        return await RetirePrevious(previous) ? OwnedCarSwitchResult.Succeeded : OwnedCarSwitchResult.SucceededWithRetirementPending;
    }

    async Task<OwnedCarSwitchResult> SwitchWhileDriving(CharacterManager local, VehicleManager old, string key)
    {
        if (!local.isDriver)
            return Refuse(OwnedCarSwitchResult.Failed, "You must be the driver to switch cars.", "Cannot switch cars while you are a passenger.");
        if (ResolveOwnedVehicle() is var owned && owned != null && owned != old)
            return Refuse(OwnedCarSwitchResult.Failed, Elsewhere,
                $"You are not driving your owned vehicle (current='{old.Name}', owned='{owned.Name}'); switch denied.");
        if (!old.HasRuntimeStateAuthority)
            return Refuse(OwnedCarSwitchResult.Failed, "Vehicle control is still synchronizing. Try again.",
                "Switch denied because the local driver does not yet have State Authority over the current vehicle.");
        if (!await OwnedCarSpawnService.PreloadOwnedCarAsync(key)) return Fail("The selected car could not be loaded.");
        if (local == null || old == null || local.currentVehicle != old || !local.isDriver || !old.HasRuntimeStateAuthority)
            return Fail("Vehicle state changed while the selected car was loading.");

        var rotation = old.Transform.Rotation;
        var place = WorldOriginManager.WorldFromLocal(OwnedCarSpawnService.ComputeSpawnPositionFor(key, old.Transform.Position, rotation));
        bool wasKinematic = NeutralizeForSwitchOverlap(old);
        var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, place, rotation, local, reserveDriverSeat: true, replaces: old);
        if (car == null)
        {
            RestoreAfterSwitchOverlap(old, wasKinematic);
            return Fail("The selected car failed to spawn.");
        }
        if (car.GetSeatIndex(local) != VehicleManager.DriverSeatIndex)
        {
            car.DespawnWithOccupantCleanup();
            RestoreAfterSwitchOverlap(old, wasKinematic);
            return Fail("Could not assign driver to the replacement vehicle.");
        }
        bool hadPassengerDrop = old.GetSeatOccupants().Exists(occupant => car.GetSeatIndex(occupant.Character) < 0);
        GameLog.Info($"{Tag} Drive switch: transferred fitters. old='{old.Name}' new='{car.Name}' dropPassengers={hadPassengerDrop}");
        Replace(old, car, local);
        local.RegisterSpawnedOwnedCarKey(key);
        IntangibilityUtility.RequestPhaseFor(car, switchSpawnIntangibleSeconds, GhostGrace);
        bool isGone = await RetirePrevious(old);
        return hadPassengerDrop ? OwnedCarSwitchResult.SucceededWithPassengerDrop
            : isGone ? OwnedCarSwitchResult.Succeeded : OwnedCarSwitchResult.SucceededWithRetirementPending;
    }

    // ---- while two cars are in the same place

    static bool NeutralizeForSwitchOverlap(VehicleManager car)
    {
        var body = car.vehicleRigidbody;
        bool wasKinematic = body.IsKinematic;
        if (!wasKinematic) (body.Velocity, body.AngularVelocity) = (Vector3.Zero, Vector3.Zero);
        body.IsKinematic = true;
        IntangibilityUtility.SetIntangibleNow(car, true);
        return wasKinematic;
    }

    static void RestoreAfterSwitchOverlap(VehicleManager car, bool wasKinematic)
    {
        if (car == null) return;
        car.vehicleRigidbody.IsKinematic = wasKinematic;
        IntangibilityUtility.SetIntangibleNow(car, false);
    }

    (Vector3, Quaternion) GetSpawnPoseNearPlayerWorld(Transform player, string key)
    {
        var forward = player.Forward with { Y = 0 };
        forward = forward.LengthSquared() < 1e-4f ? Vector3.UnitZ : Vector3.Normalize(forward);
        var right = new Vector3(forward.Z, 0, -forward.X);
        var rotation = Engine.Numbers.Maths.LookRotation(forward);
        var desired = player.Position + forward * spawnForwardDistance + right * spawnRightOffset;
        return (WorldOriginManager.WorldFromLocal(OwnedCarSpawnService.ComputeSpawnPositionFor(key, desired, rotation)), rotation);
    }

    // ---- which one is the player's

    static VehicleManager? ResolveOwnedVehicle()
    {
        var known = References.OwnedVehicle.VehicleManager;
        return known != null && known.IsOwnedByLocalPlayer ? known : VehicleManager.FindVehicleOwnedBy(RoomRunner.UserIdOf(RoomRunner.LocalPlayer));
    }

    static void Replace(VehicleManager? old, VehicleManager car, CharacterManager owner)
    {
        References.SetOwnedVehicle(car);
        if (old != null) owner.RemoveSpawnedOwnedCarKey(old.carManager.carValuesManager.ownedCarKey);
    }

    // ---- removing the old car

    async Task<bool> RetirePrevious(VehicleManager? car)
    {
        if (await DespawnAndWait(car)) return true;
        if (_orphanedVehicles.Add(car!)) _ = Co_ReapOrphanVehicle(car!);
        return false;
    }

    /// <summary>Requests the removal up to twice.</summary>
    static async Task<bool> DespawnAndWait(VehicleManager? car)
    {
        for (int request = 0; request < 2 && car != null; request++)
            if (car.DespawnWithOccupantCleanup()) await Until.SoInGame(() => car == null, despawnConfirmationTimeoutSeconds);
        if (car == null) return true;
        GameLog.Warn($"{Tag} Old vehicle retirement was not confirmed after retrying '{car.Name}'.");
        return false;
    }

    /// <summary>Retries with growing delays, but never during a switch.</summary>
    async Task Co_ReapOrphanVehicle(VehicleManager car)
    {
        for (float delay = FirstOrphanReapDelaySeconds; car != null && this != null; delay = GetNextOrphanReapDelay(delay))
        {
            await Until.SoInGame(() => !_lifecycleInProgress);
            if (await DespawnAndWait(car)) break;
            await Until.PassedInGame(delay);
        }
        _orphanedVehicles.RemoveWhere(static gone => gone == null);
    }

    public static float GetNextOrphanReapDelay(float delay) => MathF.Min(delay * 2, MathF.Max(delay, orphanReapMaximumDelaySeconds));

    // ---- the player's car was sold on another device, or in a deal that was settled only after a disconnection

    void ReplaceSold(string key)
    {
        if (CharacterManager.LocalInstance is CharacterManager seller && seller != null) seller.RemoveSpawnedOwnedCarKey(key); // it may be bought back
        _ = TakeAnother(key);
    }

    void ReplaceSold(CarDeal deal, bool cameAbout)
    {
        if (deal.IsSale) ReplaceSold(deal.OwnedCarKey);
    }

    /// <summary>
    /// Replaces a sold car by another one, after a race in it has ended and the player has left any car of somebody else. A player without another car is left
    /// on foot; the menu gives them one.
    /// </summary>
    async Task TakeAnother(string sold)
    {
        await Until.SoInGame(() => this == null || CanChangeCars);
        if (this == null || ResolveOwnedVehicle() is not VehicleManager car || car.carManager.carValuesManager.ownedCarKey != sold) return;
        if (car.IsForSale) return; // its buyer is here and takes it over
        if (GarageCarDataUtility.GetOwnedCarsData() is not [{ OwnedCarKey: { } next }, ..]) await RetirePrevious(car);
        else if (await SwitchToOwnedCarAsync(next) < OwnedCarSwitchResult.Busy) CarJsonHandler.RegisterOwnedCarKey(next, setSelected: true);
    }

    static bool IsInEvent => EventStateController.Instance?.HasActiveSession == true;

    bool CanChangeCars => !IsChangingCars && !IsLentToRacer && RoomRunner.IsRunning
        && !IsInEvent && !EventUIController.ShowsResult && CharacterManager.LocalInstance is CharacterManager local && local != null
        && (local.currentVehicle == null || local.isDriver && local.currentVehicle.IsOwnedByLocalPlayer);

    // ---- after a purchase: the bought car replaces the present one

    public void RequestEnforceSingleCarAfterPurchase(VehicleManager newOwnedVehicle) => _ = Receive(newOwnedVehicle);

    /// <summary>
    /// The buyer keeps the present car until the seller has handed over the new one. Buyers who have moved on by then stay in the car they are using. If the
    /// seller never hands it over, the bought car is spawned from the buyer's garage instead, and the one in the room no longer counts.
    /// </summary>
    async Task Receive(VehicleManager car)
    {
        string key = car.carManager.carValuesManager.ownedCarKey;
        await Until.SoInGame(() => car == null || car.IsOwnedByLocalPlayer && !_purchaseEnforceQueued, sellerHandsOverWithinSeconds);
        if (car == null) return;
        if (!car.IsOwnedByLocalPlayer)
        {
            car.carManager.carValuesManager.ownedCarKey = ""; // if it is handed over later, it is removed
            await FetchAgain(key, wasDriven: false);
        }
        else if (HasGoneOn(car))
        {
            InfoToast.Show(InYourGarage);
            await RetirePrevious(car);
        }
        else await EnforceSingleCarAfterPurchaseAsync(car);
    }

    /// <summary>Whether the buyer is in an event, is driving off, or has been carried far away from the bought car.</summary>
    static bool HasGoneOn(VehicleManager bought) => IsInEvent || CharacterManager.LocalInstance is CharacterManager buyer && buyer != null
        && buyer.currentVehicle is VehicleManager car && car != null && car != bought
        && (!car.AllowsVoluntaryExit(VehicleInOutController.MostExitSpeed, out _)
            || Vector3.Distance(car.Transform.Position, bought.Transform.Position) > WalksBack);

    /// <summary>
    /// A bought car disappears from the room when its seller disconnects before handing it over, or when its buyer is away for so long that the other players
    /// remove it. It is then spawned again from the garage.
    /// </summary>
    void ReplaceLost(VehicleManager car)
    {
        string key = car.carManager.carValuesManager.ownedCarKey;
        if (!car.IsSentAway && UserDetails.Instance?.OwnedCarKeys.Contains(key) == true)
            _ = FetchAgain(key, wasDriven: car.GetSeatIndex(CharacterManager.LocalInstance) == VehicleManager.DriverSeatIndex);
    }

    async Task FetchAgain(string key, bool wasDriven)
    {
        await Task.Yield(); // all cars despawn at once when the player leaves the room
        await Until.SoInGame(() => this == null || !IsChangingCars);
        if (this == null || !RoomRunner.IsRunning) return;
        if (ResolveOwnedVehicle() is VehicleManager present && present != null)
        {
            if (present.carManager.carValuesManager.ownedCarKey != key) InfoToast.Show(InYourGarage);
            return;
        }
        if (CharacterManager.LocalInstance is var rider && rider != null && rider.IsInVehicle) // as a passenger in another player's car
        {
            InfoToast.Show(InYourGarage);
            return;
        }
        await SwitchToOwnedCarAsync(key);
        if (wasDriven && CharacterManager.LocalInstance is CharacterManager driver && driver != null
            && ResolveOwnedVehicle() is VehicleManager car && car != null)
            driver.EnterVehicle(car, VehicleManager.DriverSeatIndex);
    }

    public async Task<OwnedCarSwitchResult> EnforceSingleCarAfterPurchaseAsync(VehicleManager newOwnedVehicle)
    {
        if (_purchaseEnforceQueued)
        {
            GameLog.Info($"{Tag} Purchase enforce already in progress; ignoring.");
            return OwnedCarSwitchResult.Busy;
        }
        _purchaseEnforceQueued = true;
        GameLog.Info($"{Tag} Purchase enforce requested. newOwnedVehicle='{NameOf(newOwnedVehicle)}'");
        try
        {
            await Until.SoInGame(() => !_lifecycleInProgress);
            _lifecycleInProgress = true;
            return await Co_EnforceSingleCarAfterPurchase(newOwnedVehicle);
        }
        finally
        {
            (_lifecycleInProgress, _purchaseEnforceQueued) = (false, false);
        }
    }

    async Task<OwnedCarSwitchResult> Co_EnforceSingleCarAfterPurchase(VehicleManager car)
    {
        var local = CharacterManager.LocalInstance;
        if (!RoomRunner.IsRunning || local == null) return OwnedCarSwitchResult.Failed;
        var current = local.currentVehicle;
        bool sitsElsewhere = current != null && current != car;
        var previous = sitsElsewhere && current!.IsOwnedByLocalPlayer ? current : FindOtherOwnedVehicle(car);
        if (sitsElsewhere)
        {
            local.ExitVehicle();
            await Until.SoInGame(() => local == null || !local.IsInVehicle || local.currentVehicle == car, transferCommitTimeoutSeconds);
            if (local == null || local.IsInVehicle && local.currentVehicle != car)
                return Refuse(OwnedCarSwitchResult.Failed, NotCleanedUp, "Purchase enforce could not confirm the local vehicle exit.");
        }
        Replace(previous, car, local);
        bool hadPrevious = previous != null;
        if (hadPrevious && previous!.IsLentToRacer) _ = RetirePrevious(previous); // it is removed after the race of the player who has borrowed it
        else if (hadPrevious) await RetirePrevious(previous); // if this fails, it is removed a little later
        return sitsElsewhere ? OwnedCarSwitchResult.SucceededWithPassengerDrop
            : hadPrevious ? OwnedCarSwitchResult.SucceededWithRetirementPending : OwnedCarSwitchResult.Succeeded;
    }

    static VehicleManager? FindOtherOwnedVehicle(VehicleManager car)
    {
        var known = References.OwnedVehicle.VehicleManager;
        return known != null && known != car && known.IsOwnedByLocalPlayer ? known
            : VehicleManager.FindVehicleOwnedBy(RoomRunner.UserIdOf(RoomRunner.LocalPlayer), except: car);
    }
}
