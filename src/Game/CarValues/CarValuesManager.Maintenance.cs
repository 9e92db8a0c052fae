using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Saves fuel, dirt and oil in the owner's save file. They change all the time, so they are saved in steps. A peer that simulates another player's car asks its
/// owner to save.
/// </summary>
public sealed partial class CarValuesManager
{
    const float SaveThresholdFraction = 0.05f; // of the tank
    const float TriesAgainAfter = 5; // seconds; a full disk will not have room in the next tick either

    public byte grimeSaveThresholdSteps = 26, oilSaveThresholdSteps = 26; // of 255

    // as they were when this peer last wrote the file or asked its owner to
    float lastSavedFuelLiters;
    byte lastSavedGrimeAmount, lastSavedOilCondition;
    double triesAgainAt;

    void TakeAsSaved(CarValuesData document)
    {
        float capacity = document.iceSystem?.fuelTankCapacity ?? FuelTankCapacity;
        lastSavedFuelLiters = Math.Clamp(document.currentFuelLiters, 0, MathF.Max(capacity, 0));
        lastSavedGrimeAmount = document.grimeAmount;
        lastSavedOilCondition = OilConditionByte = document.oilCondition;
    }

    // ---- when to save

    bool MayTry => Clock.UnscaledTime >= triesAgainAt;

    public void MaybeAutoSaveFuel()
    {
        float capacity = FuelTankCapacity, liters = FuelLitersForSave;
        if (capacity <= 0) return;
        bool movedFar = MathF.Abs(liters - lastSavedFuelLiters) >= capacity * SaveThresholdFraction;
        bool reachedAnEnd = (liters <= 0 || liters >= capacity) && !Maths.Approximately(lastSavedFuelLiters, liters);
        if (MayTry && (movedFar || reachedAnEnd)) SaveFuelStateOnly();
    }

    public void MaybeAutoSaveGrime()
    {
        if (MayTry && IsDue(GrimeAmountByte, lastSavedGrimeAmount, grimeSaveThresholdSteps)) SaveGrimeStateOnly();
    }

    public void MaybeAutoSaveOil()
    {
        if (MayTry && IsDue(OilConditionByte, lastSavedOilCondition, oilSaveThresholdSteps)) SaveOilStateOnly();
    }

    static bool IsDue(byte amount, byte last, byte steps) => Math.Abs(amount - last) >= steps || amount is 0 or 255 && amount != last;

    // ---- saving; true when the file was written here

    bool MustAskOwner => !CanEdit && HasNetworkStateAuthority;

    public bool SaveFuelStateOnly()
    {
        var type = CurrentFuelType;
        float liters = FuelLitersForSave;
        if (MustAskOwner) RPC_RequestOwnerSaveFuelState((byte)type, liters);
        else if (!CanEdit || !WriteFuel(type, liters)) return false;
        lastSavedFuelLiters = liters;
        return CanEdit;
    }

    public bool SaveGrimeStateOnly()
    {
        FlushRuntimeGrimeBeforeSave();
        byte grime = GetGrimeAmountForSave();
        if (MustAskOwner) RPC_RequestOwnerSaveGrimeState(grime);
        else if (!CanEdit || !WriteGrime(grime)) return false;
        lastSavedGrimeAmount = grime;
        return CanEdit;
    }

    public bool SaveOilStateOnly()
    {
        if (MustAskOwner) RPC_RequestOwnerSaveOilState(OilConditionByte);
        else if (!CanEdit || !WriteOil(OilConditionByte)) return false;
        lastSavedOilCondition = OilConditionByte;
        return CanEdit;
    }

    /// <summary>Everything at once, when the car leaves the world.</summary>
    public void SaveFuelGrimeAndOilState()
    {
        FlushRuntimeGrimeBeforeSave();
        var type = CurrentFuelType;
        float liters = AtLeast(CurrentFuelLiters); // the owner may leave while another player is driving
        OilConditionByte = AtLeast(OilConditionByte);
        byte grime = GetGrimeAmountForSave();
        if (MustAskOwner) RPC_RequestOwnerSaveFuelGrimeAndOilState((byte)type, liters, grime, OilConditionByte);
        else if (!CanEdit) return;
        else if (!WriteAll(type, liters, grime, OilConditionByte))
        {
            LogWarning($"SaveFuelGrimeAndOilState write failed for '{ownedCarKey}'");
            return;
        }
        (lastSavedFuelLiters, lastSavedGrimeAmount, lastSavedOilCondition) = (liters, grime, OilConditionByte);
    }

    float FuelLitersForSave => fuelInitialized ? CachedFuelLiters : CurrentFuelLiters;

    void FlushRuntimeGrimeBeforeSave() => Hub.grimeAccumulation.FlushRuntimeGrimeToValues();
    byte GetGrimeAmountForSave() => Hub.grimeAccumulation.GetCurrentGrimeAmountForSave();

    // ---- requests to the owner. The room accepts them only from the car's state authority, and all other peers ignore them

    const float FastestWear = 600; // seconds; emptying a full tank or wearing out new oil always takes longer
    const float Spurt = 0.15f; // share of the whole that may be used up at once

    readonly HashSet<PlayerRef> drivers = []; // players whom this peer has seen driving the car
    double measuredAt = double.NegativeInfinity;
    float fuelThen; // l
    byte oilThen;

    /// <summary>Starts measuring how much others can have used up since the owner left them the car.</summary>
    public void NoteDriver(PlayerRef player)
    {
        drivers.Add(player);
        if (player == RoomRunner.LocalPlayer) TakeStock(Hub.carInternalState);
        else if (IsOwner && Clock.UnscaledTime - measuredAt > FastestWear)
            (measuredAt, fuelThen, oilThen) = (Clock.UnscaledTime, CachedFuelLiters, OilConditionByte);
    }

    /// <summary>Called when the owner has the car back. Fuel and oil cannot be lower than what others can have left.</summary>
    void TakeStock(CarInternalState telemetry)
    {
        if (!IsOwner || !telemetry.CanWriteState) return;
        (telemetry.CurrentFuel, telemetry.OilCondition) = (AtLeast(telemetry.CurrentFuel), AtLeast(telemetry.OilCondition));
        measuredAt = double.NegativeInfinity;
    }

    /// <summary>
    /// Any player can take authority over a parked car, so requests count only from those whom the owner has seen driving it. After a crash of the owner's game
    /// the key of this car is unknown, and no request counts.
    /// </summary>
    bool Believes(CallInfo call) => IsOwner && ownedCarKey.Length > 0 && (call.IsLocal || drivers.Contains(call.Sender) && !HasBeenFetched);

    readonly RateLimit saves = new(30, seconds: 5); // each one writes a file

    bool MaySave(CallInfo call) => Believes(call) && (call.IsLocal || saves.Allows(call.Sender));

    /// <summary>True if the owner has already spawned this car again. What happens to the one left behind is lost, so nobody gets a receipt for it.</summary>
    bool HasBeenFetched => VehicleManager.All.Any(car =>
        car != vehicleManager && car.IsOwnedByLocalPlayer && car.carManager.carValuesManager.ownedCarKey == ownedCarKey);

    float MostWorn => MathF.Min(Spurt + (float)(Clock.UnscaledTime - measuredAt) / FastestWear, 1);
    float AtLeast(float liters) => MathF.Max(liters, fuelThen - FuelTankCapacity * MostWorn);
    byte AtLeast(byte oil) => (byte)Math.Clamp(oilThen - byte.MaxValue * MostWorn, oil, byte.MaxValue);

    [RemoteCall(Senders.StateAuthority, Receivers.All, Key = 2156298491)]
    void RequestOwnerSaveFuelState(byte fuelType, float fuelLiters, CallInfo call)
    {
        if (MaySave(call) && float.IsFinite(fuelLiters)) WriteFuel((FuelType)fuelType, AtLeast(fuelLiters), " (RPC)");
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All, Key = 1164445952)]
    void RequestOwnerSaveGrimeState(byte grimeAmount, CallInfo call)
    {
        if (MaySave(call)) WriteGrime(grimeAmount, " (RPC)");
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All, Key = 3129167918)]
    void RequestOwnerSaveOilState(byte oilCondition, CallInfo call)
    {
        if (!MaySave(call)) return;
        OilConditionByte = AtLeast(oilCondition);
        WriteOil(OilConditionByte, " (RPC)");
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All, Key = 3421301524)]
    void RequestOwnerSaveFuelGrimeAndOilState(byte fuelType, float fuelLiters, byte grimeAmount, byte oilCondition, CallInfo call)
    {
        if (!MaySave(call) || !float.IsFinite(fuelLiters)) return;
        OilConditionByte = AtLeast(oilCondition);
        WriteAll((FuelType)fuelType, AtLeast(fuelLiters), grimeAmount, OilConditionByte, " (RPC)");
    }

    // ---- a player who pays for something in another player's car gets a refund if the owner leaves before knowing of it

    Action? payBack; // null when the owner knows what was paid for

    public void AwaitReceipt(Action takeBack)
    {
        if (CanEdit) return;
        payBack += takeBack;
        Insist("receipt", () => payBack is null, AskForReceipt, givenUp: () =>
        {
            payBack?.Invoke();
            payBack = null;
        });
    }

    /// <summary>The request to save what was paid for may have been lost with the server, so it is repeated before each question.</summary>
    void AskForReceipt()
    {
        SaveFuelGrimeAndOilState();
        RPC_AskOwnerForReceipt();
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All)]
    void AskOwnerForReceipt(CallInfo call)
    {
        if (Believes(call)) RPC_GiveReceipt(call.Sender);
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    void GiveReceipt(CallInfo call)
    {
        if (RoomRunner.UserIdOf(call.Sender) == vehicleManager.VehicleOwnerUserId) payBack = null;
    }

    // ---- the file

    bool WriteFuel(FuelType type, float liters, string via = "") => Write("fuel", via, values => PutFuel(values, type, liters)) && KeepFuel(liters);
    bool WriteGrime(byte grime, string via = "") => Write("grime", via, values => values.grimeAmount = grime);
    bool WriteOil(byte oil, string via = "") => Write("oil", via, values => values.oilCondition = oil);

    bool WriteAll(FuelType type, float liters, byte grime, byte oil, string via = "") => Write("fuel/grime/oil", via, values =>
    {
        PutFuel(values, type, liters);
        values.grimeAmount = grime;
        values.oilCondition = oil;
    }) && KeepFuel(liters);

    void PutFuel(CarValuesData values, FuelType type, float liters)
    {
        if (CanPublishToWire) values.fuelType = FuelCatalog.Sanitize(type); // somebody who borrows the car cannot change the kind of fuel
        values.currentFuelLiters = ClampToTank(liters);
    }

    bool KeepFuel(float liters)
    {
        SetCachedFuelLitersFromRuntime(liters);
        return true;
    }

    bool Write(string what, string via, Action<CarValuesData> change)
    {
        if (ownedCarKey.Length == 0)
        {
            LogError($"Cannot save {what} state{via}: ownedCarKey is empty.");
            return false;
        }
        try
        {
            if (Patch(file =>
            {
                var before = file.carValues.Condition;
                change(file.carValues);
                if (file.carValues.Condition != before) file.NoteChangedCondition();
            })) return true;
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"[CarValuesManager] Failed to save {what} state{via}: {fault.Message}");
        }
        triesAgainAt = Clock.UnscaledTime + TriesAgainAfter;
        return false;
    }
}
