/*
 * Turns fast driving over dirty ground into whole steps of a byte on the peer with authority, and
 * writes that amount to the car's materials. NetworkTick gathers fractions of a step and hands
 * whole ones to Change, which shows them locally at once but publishes to CarValuesManager after
 * four steps or on reaching an end. Published amounts come back through OnMaintenanceChanged to
 * Show, which skips what the paint already has. Washing enters through SetGrime, which on a
 * spawned car without authority sends a remote call to the simulating peer.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;

namespace Kestrava.Game.Driving.Condition;

/// <summary>
/// The dirt on a car, from 0 (clean) to 255. Fast driving over grass and rock builds it up. The peer that simulates the car keeps the exact amount and
/// publishes it in steps; every peer shows it on the paint.
/// </summary>
public sealed partial class GrimeAccumulation : NetworkedComponent
{
    /// <summary>
    /// Four steps of 255 are about 1.6 % of the scale, the most by which the published amount may
    /// lag behind before it is sent again.
    /// </summary>
    const byte NetworkGrimePublishThresholdSteps = 4;
    static readonly PropertyId GrimeStrengthId = "_GrimeStrength";

    [Needed] public CarManager carManager = null!;
    [Needed] public CarValuesManager carValuesManager = null!;
    [Needed] public CarPaintManager carPaintManager = null!;
    public float minSpeedMps = 5, maxSpeedMps = 50; // m/s: no dirt below the first, and no faster above the second
    public bool autoCleanEnabled, autoCleanOnlyOnAsphalt;
    public float cleanRatePerSecond = 0.05f; // of a fully dirty car
    public bool showInMenu = true;

    byte? _runtimeGrimeAmount; // only where the car is simulated
    byte _lastPublishedGrimeAmount;
    float _grimeRemainder; // less than one step, for the next tick
    int _lastAppliedGrimeAmount = -1; // none yet

    static float BuildRatePerSecond => LiveConfigService.GetOrDefault(GameConfigs.GrimeBuildRatePerSecond);

    public bool HasNetworkAuthority => HasStateAuthority;
    bool HasAuthorityState => HasStateAuthority && carManager.HasSpawned;

    public bool CanWashFromCurrentDriver =>
        VehicleTuningAccess.CanDriverService(carManager.vehicleManager) && (GameState.IsInMenu || HasNetworkAuthority);

    public static bool IsDirtTag(string tag) => tag is GroundTags.Grass or GroundTags.Rock;

    // ---- life

    protected override void Started()
    {
        // Leaves before subscribing, so a menu car that hides its dirt does not react to value
        // changes either.
        if (GameState.IsInMenu && !showInMenu) return;
        carValuesManager.OnMaintenanceChanged += ShowPublished;
        carValuesManager.OnPaintChanged += ShowOnFreshPaint;
        carPaintManager.OnInitialized += ShowOnFreshPaint;
        // The values may have been ready before the subscription above, in which case no event
        // would bring the first amount.
        if (carValuesManager.IsReadyForConsumers) ShowPublished(carValuesManager);
    }

    protected override void Destroyed()
    {
        // Removing a handler that was not added does nothing, so this also fits a Started that
        // returned early.
        carValuesManager.OnMaintenanceChanged -= ShowPublished;
        carValuesManager.OnPaintChanged -= ShowOnFreshPaint;
        carPaintManager.OnInitialized -= ShowOnFreshPaint;
    }

    protected override void AuthorityChanged()
    {
        // The next change seeds from the published amount instead of one this peer kept from
        // before.
        _runtimeGrimeAmount = null;
        ShowPublished(carValuesManager);
    }

    /// <summary>
    /// Sets the published amount along with the exact one, so that the distance to the next publish
    /// starts at 0.
    /// </summary>
    byte Seed() => (_runtimeGrimeAmount = _lastPublishedGrimeAmount = carValuesManager.GrimeAmountByte).Value;

    // ---- getting dirty

    protected override void NetworkTick()
    {
        // Equal speed limits would divide by zero below.
        if (!HasAuthorityState || !carValuesManager.IsReadyForConsumers || maxSpeedMps == minSpeedMps) return;
        // With the defaults, 5 m/s gives 0, 27.5 m/s gives 0.5, and 50 m/s or more gives 1. This
        // scales cleaning as well, so a slow or parked car does not clean itself.
        float haste = MathF.Min((carManager.carRigidbody.Velocity.Length() - minSpeedMps) / (maxSpeedMps - minSpeedMps), 1);
        if (haste <= 0) return;
        float rate = RateOnPresentGround();
        if (rate == 0) return;
        // At haste 0.5 and a rate of 0.01 this adds 1.275 steps a second, far less than one per
        // tick; without the remainder such dirt would be rounded away.
        _grimeRemainder += haste * rate * RoomRunner.TickLength * 255;
        // The cast cuts towards zero, so it works in both directions: -1.3 takes one step off and
        // leaves -0.3.
        int whole = (int)_grimeRemainder;
        if (whole == 0) return;
        _grimeRemainder -= whole;
        Change(whole);
    }

    /// <summary>Change per second, as a share of a fully dirty car; negative while it gets cleaner.</summary>
    float RateOnPresentGround()
    {
        bool isOnAsphalt = false;
        foreach (var axle in carManager.axles)
        {
            string left = GroundUnder(axle.leftWheel), right = GroundUnder(axle.rightWheel);
            // One wheel on dirt decides for the whole car, whatever the others stand on. A
            // negative build rate counts as zero.
            if (IsDirtTag(left) || IsDirtTag(right)) return MathF.Max(BuildRatePerSecond, 0);
            isOnAsphalt |= left == GroundTags.Asphalt || right == GroundTags.Asphalt;
        }
        // Unless cleaning is limited to asphalt, any ground without dirt will do, and so will the
        // air, as lifted wheels count as untagged.
        return autoCleanEnabled && (isOnAsphalt || !autoCleanOnlyOnAsphalt) ? -cleanRatePerSecond : 0;
    }

    static string GroundUnder(Wheel wheel) =>
        wheel.IsGrounded ? SurfaceTagResolver.ResolveTag(wheel, GroundTags.Untagged) : GroundTags.Untagged;

    void Change(int steps)
    {
        // Added and clamped as int before the cast: 250 + 10 becomes 255, where a plain cast would
        // wrap round to 4.
        byte before = _runtimeGrimeAmount ?? Seed(), amount = (byte)Math.Clamp(before + steps, 0, 255);
        if (amount == before) return;
        _runtimeGrimeAmount = amount;
        Show(amount);
        // From a published 253, the last two steps to 255 are under the threshold and would stay
        // unsent, as no further step can follow.
        bool reachedAnEnd = amount is 0 or 255 && amount != _lastPublishedGrimeAmount;
        if (!reachedAnEnd && Math.Abs(amount - _lastPublishedGrimeAmount) < NetworkGrimePublishThresholdSteps) return;
        Publish(amount);
        carValuesManager.MaybeAutoSaveGrime();
    }

    void Publish(byte amount) => carValuesManager.GrimeAmountByte = _lastPublishedGrimeAmount = amount;

    // ---- washing and saving

    public void CleanNow() => SetGrime(0);

    /// <summary>May be called on any peer; the one that simulates the car applies it.</summary>
    public void SetGrime(float grime01)
    {
        byte amount = Amounts.ToByte(grime01);
        if (HasNetworkAuthority) SetGrimeAmountAuthority(amount);
        else if (HasSpawned)
        {
            // Nothing is saved here, because the receiving peer decides and does the saving.
            RPC_RequestSetGrime01(amount);
            return;
        }
        else carValuesManager.GrimeAmountByte = amount;
        carValuesManager.SaveGrimeStateOnly();
    }

    public void SetGrimeAmountAuthority(byte amount)
    {
        // Does not test for authority itself; SetGrime and the remote call check it first. The
        // exact amount is replaced too, or the next step would count on from the old dirt.
        _runtimeGrimeAmount = amount;
        Publish(amount);
    }

    /// <summary>Accepted only from the driver, and only for a cleaner car.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestSetGrime01(byte grimeAmount, CallInfo call)
    {
        if (!HasNetworkAuthority || !VehicleTuningAccess.IsDriverSource(carManager.vehicleManager, call.Sender)) return;
        // Compared with the exact amount where there is one: with 100 published and 103 on the
        // car, a request for 102 is accepted.
        if (grimeAmount > (_runtimeGrimeAmount ?? carValuesManager.GrimeAmountByte)) return;
        SetGrimeAmountAuthority(grimeAmount);
        carValuesManager.SaveGrimeStateOnly();
    }

    public void FlushRuntimeGrimeToValues()
    {
        // Sends the steps still held back by the threshold, for a caller about to read the
        // published value.
        if (_runtimeGrimeAmount is { } amount && HasAuthorityState && amount != _lastPublishedGrimeAmount) Publish(amount);
    }

    public byte GetCurrentGrimeAmountForSave() =>
        _runtimeGrimeAmount is { } amount && HasNetworkAuthority ? amount : carValuesManager.GrimeAmountByte;

    // ---- on the paint

    void ShowPublished(CarValuesManager values) => Show(values.GrimeAmountByte);

    void ShowOnFreshPaint(object source)
    {
        // An amount no byte can equal, so Show writes to the new paint even if the dirt is
        // unchanged.
        _lastAppliedGrimeAmount = -1;
        Show(_runtimeGrimeAmount ?? carValuesManager.GrimeAmountByte);
    }

    void Show(byte amount)
    {
        if (amount == _lastAppliedGrimeAmount || GameState.IsInMenu && !showInMenu) return;
        // Leaves before the amount is noted as applied, so it is not lost: OnInitialized brings it
        // again once the paint is ready.
        if (!carPaintManager.propertiesInitialized) return;
        ApplyGrimeToMaterials(amount);
        _lastAppliedGrimeAmount = amount;
    }

    public void ApplyGrimeToMaterials(byte amount) => ApplyGrimeToMaterials01(Amounts.FromByte(amount));

    public void ApplyGrimeToMaterials01(float grime01)
    {
        foreach (var group in carPaintManager.rendererGroups)
            if (group.sharedMaterial is Material material && material != null && material.HasProperty(GrimeStrengthId))
                material.SetFloat(GrimeStrengthId, grime01);
    }
}
