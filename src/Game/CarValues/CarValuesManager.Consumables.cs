/*
 * Tracks what the car uses up, with a separate route to other peers for each level. Nitro is a
 * precise local float, copied in steps as a byte into the telemetry, from which peers without
 * authority decode it. When authority may have moved, SynchronizeNitroState fills the tank of a
 * newly loaded car or adopts the telemetry's byte. Fuel litres come from the loaded value until
 * MarkFuelInitialized is called; then the authority reads its cache and other peers the telemetry.
 */
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarValues;

/// <summary>Nitro, fuel, dirt and oil. Their levels change all the time, so other peers see them only in steps.</summary>
public sealed partial class CarValuesManager
{
    // ---- nitro: the level travels as one byte of the telemetry

    public const byte NetworkNitroPublishThresholdSteps = 4;

    float localNitroCurrent;
    byte lastPublishedNitroAmount;
    /// <summary>
    /// While false, the local level may be stale: the authority's next read adopts the telemetry's
    /// level, and the next publish goes out however small the change.
    /// </summary>
    bool hasPublishedNitroAmount;
    /// <summary>
    /// Set by FillNitro and kept until this peer can write the telemetry, so a fill requested too
    /// early is not lost.
    /// </summary>
    bool freshSessionNitroSeedPending; // a car that was just loaded starts with a full tank

    public float NitroCapacity
    {
        get => NetworkedNitroCapacity;
        set
        {
            SetNitroTank(value, NitroRechargeRate, NitroPowerScale);
            NotifyChanges(ENGINE_FLAG);
        }
    }

    public float NitroRechargeRate
    {
        get => NetworkedNitroRechargeRate;
        set
        {
            SetNitroTank(NitroCapacity, value, NitroPowerScale);
            NotifyChanges(ENGINE_FLAG);
        }
    }

    /// <summary>Of the torque, while nitro fires.</summary>
    public float NitroPowerScale
    {
        get => NetworkedNitroPowerScale;
        set
        {
            SetNitroTank(NitroCapacity, NitroRechargeRate, value);
            NotifyChanges(ENGINE_FLAG);
        }
    }

    /// <summary>
    /// Notifies nobody, so ApplyData can use it during a silent load; the three property setters
    /// notify afterwards.
    /// </summary>
    void SetNitroTank(float capacity, float rechargeRate, float powerScale) =>
        (NetworkedNitroCapacity, NetworkedNitroRechargeRate, NetworkedNitroPowerScale) = (capacity, rechargeRate, powerScale);

    public float NitroCurrent
    {
        get
        {
            if (!IsNetworkedMode || !TryGetInternalState(out var telemetry)) return localNitroCurrent;
            if (!HasNetworkStateAuthority) return DecodeNitroAmount(telemetry.NitroAmount);
            if (!hasPublishedNitroAmount) TakeOverNitro(telemetry);
            return localNitroCurrent;
        }
        set
        {
            // Math.Clamp throws if its upper bound is below the lower one, hence the inner Max for
            // a negative capacity.
            localNitroCurrent = Math.Clamp(value, 0, MathF.Max(NitroCapacity, 0));
            if (IsNetworkedMode) PublishNitroCurrentIfNeeded(force: false);
        }
    }

    /// <summary>
    /// An electric car is loaded with capacity 0, so the check avoids dividing by zero.
    /// </summary>
    public byte EncodeNitroAmount(float current) => NitroCapacity > 0 ? Amounts.ToByte(current / NitroCapacity) : (byte)0;
    public float DecodeNitroAmount(byte amount) => Amounts.FromByte(amount) * NitroCapacity;

    /// <summary>Small changes are not published, but reaching empty or full always is.</summary>
    public void PublishNitroCurrentIfNeeded(bool force)
    {
        if (!TryGetInternalState(out var telemetry) || !telemetry.CanWriteState) return;
        byte amount = EncodeNitroAmount(localNitroCurrent);
        // From 200, a drop to 197 is held back and one to 196 is sent. The bytes are subtracted as
        // int, so nothing wraps around.
        bool isSmallMove = Math.Abs(amount - lastPublishedNitroAmount) < NetworkNitroPublishThresholdSteps;
        // Without this, going from 2 to 0 would count as small and other peers would keep seeing a
        // little nitro.
        bool reachedAnEnd = amount is 0 or 255 && amount != lastPublishedNitroAmount;
        if (!force && hasPublishedNitroAmount && isSmallMove && !reachedAnEnd) return;
        telemetry.NitroAmount = amount;
        lastPublishedNitroAmount = amount;
        hasPublishedNitroAmount = true;
    }

    /// <summary>Called when state authority over this car may have moved to this peer.</summary>
    void SynchronizeNitroState()
    {
        // Cleared before the early return, so a peer that cannot write yet still adopts the
        // telemetry's level later.
        hasPublishedNitroAmount = false;
        if (!IsNetworkedMode || !TryGetInternalState(out var telemetry) || !telemetry.CanWriteState) return;
        if (freshSessionNitroSeedPending)
        {
            freshSessionNitroSeedPending = false;
            localNitroCurrent = NitroCapacity;
            PublishNitroCurrentIfNeeded(force: true);
        }
        else TakeOverNitro(telemetry);
    }

    void TakeOverNitro(CarInternalState telemetry)
    {
        lastPublishedNitroAmount = telemetry.NitroAmount;
        localNitroCurrent = DecodeNitroAmount(lastPublishedNitroAmount);
        hasPublishedNitroAmount = true;
    }

    // ---- fuel

    bool fuelInitialized; // the fuel system has taken over the tank

    public FuelType CurrentFuelType
    {
        get => FuelCatalog.Sanitize(NetworkedFuelType);
        set
        {
            var type = FuelCatalog.Sanitize(value);
            if (type == NetworkedFuelType) return;
            NetworkedFuelType = type;
            // Other peers need no queued flag: HearFuelType notifies their engine listeners.
            if (!IsNetworkedMode || HasNetworkStateAuthority) NotifyChanges(ENGINE_FLAG);
        }
    }

    public float FuelPerformanceScale => FuelCatalog.GetScale(CurrentFuelType);
    public static float GetFuelScale(FuelType type) => FuelCatalog.GetScale(type);
    public static FuelType GetDefaultFuelType() => FuelCatalog.GetDefaultFuelType();

    /// <summary>Litres as they were loaded, then as the fuel system reports them.</summary>
    public float CachedFuelLiters { get; set; }

    public void MarkFuelInitialized() => fuelInitialized = true;
    public void SetCachedFuelLitersFromRuntime(float liters) => CachedFuelLiters = ClampToTank(liters);

    public float CurrentFuelLiters
    {
        get
        {
            if (!IsNetworkedMode || HasNetworkStateAuthority && fuelInitialized || !TryGetInternalState(out var telemetry)) return CachedFuelLiters;
            // Until the fuel system takes over, loaded litres win: with 40 loaded and 0 in the
            // telemetry the result is 40. If nothing was loaded, the telemetry counts.
            return !fuelInitialized && CachedFuelLiters > 0 ? CachedFuelLiters : telemetry.CurrentFuel;
        }
        set => SetCachedFuelLitersFromRuntime(value);
    }

    float ClampToTank(float liters) => Math.Clamp(liters, 0, MathF.Max(FuelTankCapacity, 0));

    // ---- dirt: 0 clean, 255 fully dirty

    public byte GrimeAmountByte
    {
        get => NetworkedGrimeAmount;
        set
        {
            // Setting the same amount again must not notify the maintenance listeners.
            if (value == NetworkedGrimeAmount) return;
            NetworkedGrimeAmount = value;
            NotifyGrimeVisualChanged();
        }
    }

    public float Grime01 { get => Amounts.FromByte(GrimeAmountByte); set => GrimeAmountByte = Amounts.ToByte(value); }
    public void SetGrime01(float share) => Grime01 = share;
    public void NotifyGrimeVisualChanged() => OnMaintenanceChanged?.Invoke(this);

    // ---- oil: 255 fresh, 0 worn; every peer keeps its own

    public byte OilConditionByte { get; set; } = 255;
    public float OilCondition01 { get => OilConditionByte / 255f; set => OilConditionByte = Amounts.ToByte(value); }
}
