using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.CarValues;

/// <summary>How a car gets its values: from its save file, or from its model when it has none or a broken one.</summary>
public sealed partial class CarValuesManager
{
    const ushort PhysicsFlags = AERODYNAMICS_FLAG | TRANSMISSION_FLAG | ENGINE_FLAG | CHASSIS_FLAG | POWERTRAIN_FLAG;
    const ushort AppearanceFlags = AllConsumerFlags & ~PhysicsFlags & ~SUSPENSION_FLAG;

    public CarScriptableData? carScriptableData; // the model

    // ---- life

    protected override void Created()
    {
        if (!ResolveCarScriptableData(logFailure: false)) return;
        ApplyStaticModelSpecAnchors();
        LogVerbose($"Created carId='{carId}' carName='{carName}'");
    }

    protected override void Spawned()
    {
        Hub.carInternalState.OnAuthorityChanged += TakeOver;
        SynchronizeNitroState();
        HearInitialized(); // the car may have been initialised before this peer joined
    }

    protected override void AuthorityChanged()
    {
        SynchronizeNitroState();
        wasInOtherHands |= !HasStateAuthority && !NetworkedObject.StateAuthority.IsNone;
    }

    protected override void Despawned() => ForgetTelemetry();
    protected override void Destroyed() => ForgetTelemetry();

    void ForgetTelemetry() => Hub.carInternalState.OnAuthorityChanged -= TakeOver;

    void TakeOver(CarInternalState telemetry)
    {
        TakeStock(telemetry);
        SynchronizeNitroState();
    }

    // ---- the model

    bool ResolveCarScriptableData(bool logFailure)
    {
        if (carId.Length > 0 && CarRegistryHolder.TryGetCarById(carId, out var model)) carScriptableData = model;
        if (carScriptableData is null)
        {
            if (logFailure && carId.Length > 0) LogError($"No CarScriptableData found in CarRegistry for carId '{carId}' on {Name}.");
            else if (logFailure) LogError($"carScriptableData is NULL and carId is empty on {Name}!");
            return false;
        }
        if (carId.Length == 0) carId = carScriptableData.carId;
        carName = carScriptableData.carName;
        return true;
    }

    void ApplyStaticModelSpecAnchors()
    {
        if (!ResolveCarScriptableData(logFailure: true) || carScriptableData!.iceSystem is not { } engine) return;
        PeakTorqueNm = engine.peakTorqueNm;
        PeakTorqueRpm = engine.peakTorqueRpm;
        PeakPowerHp = engine.peakPowerHp;
        PeakPowerRpm = engine.peakPowerRpm;
    }

    public void ReapplyModelSpecAnchors()
    {
        if (IsNetworkedMode) ApplyStaticModelSpecAnchors();
    }

    PaintDataJson?[] StockPaints() => carScriptableData?.ToCarValuesData().visual?.paints ?? [];

    // ---- initialising

    /// <summary>
    /// Loads the car and notifies everyone. Only the owner may do so, and only with state authority; other peers receive the result. An owned car is loaded
    /// again at every call.
    /// </summary>
    public void InitializeCar()
    {
        if (!CanPublishToWire)
        {
            LogVerbose($"InitializeCar deferred (need owner+SA). carId='{carId}', ownedCarKey='{ownedCarKey}'");
            return;
        }
        if (ownedCarKey.Length == 0 && IsInitialized) return;
        if (!TryInitialize()) ClearInitIfLiveNotReady();
    }

    bool TryInitialize()
    {
        if (LoadDocumentForInit() is not { } document)
        {
            LogError($"InitializeCar failed: no drive-ready document. carId='{carId}', ownedCarKey='{ownedCarKey}'");
            return false;
        }
        if (CarDriveReady.Evaluate(document) is var fail and not CarDriveReadyFail.None)
        {
            LogError($"InitializeCar failed: document not drive-ready ({fail}). carId='{carId}', ownedCarKey='{ownedCarKey}'");
            return false;
        }
        document.fuelType = FuelCatalog.Sanitize(document.fuelType);
        fuelInitialized = false;
        bool repair = IsInitialized && !IsLiveDriveReady;
        ApplyData(document, includeAppearance: true, includeConsumables: true);
        if (EvaluateLiveDriveReady() is var liveFail and not CarDriveReadyFail.None)
        {
            LogError($"InitializeCar aborted: live not drive-ready after apply ({liveFail}). carId='{carId}', ownedCarKey='{ownedCarKey}'");
            return false;
        }
        IsInitialized = true;
        Log($"InitializeCar ok carId='{carId}' ownedCarKey='{ownedCarKey}' repair={repair}");
        TellEverything();
        TakeAsSaved(document);
        FillNitro();
        SyncDrivingPhysics();
        return true;
    }

    void TellEverything()
    {
        if (IsNetworkedMode) emittedInitNotify = true;
        PublishChanges(AllConsumerFlags);
    }

    public void FillNitro()
    {
        if (IsNetworkedMode)
        {
            freshSessionNitroSeedPending = true;
            SynchronizeNitroState();
        }
        else localNitroCurrent = NitroCapacity;
    }

    void SyncDrivingPhysics()
    {
        if (HasNetworkStateAuthority) vehicleManager.SyncDrivingPhysics();
    }

    /// <summary>After a failed load a car that can still be driven stays in use; any other one is stopped.</summary>
    void ClearInitIfLiveNotReady()
    {
        if (!IsInitialized || IsLiveDriveReady) return;
        IsInitialized = false;
        SyncDrivingPhysics();
    }

    // ---- where the values come from

    CarValuesData? LoadDocumentForInit()
    {
        if (ownedCarKey.Length == 0) return LoadValuesFromJSON();
        var saved = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(ownedCarKey));
        return saved?.carValues is { } values && values.IsDriveReady() ? values : RebuildPhysicsCriticalFromStock(saved?.carValues, saved?.upgrades);
    }

    /// <summary>The model as it leaves the factory, with a full tank.</summary>
    CarValuesData? LoadValuesFromJSON()
    {
        if (!ResolveCarScriptableData(logFailure: true)) return null;
        var values = carScriptableData!.ToCarValuesData();
        if (values.iceSystem is { } engine) values.currentFuelLiters = engine.fuelTankCapacity;
        return values;
    }

    /// <summary>
    /// Repairs a save file: the physics come from the model and the bought upgrades, while looks, fuel, dirt, oil and a usable suspension stay.
    /// </summary>
    CarValuesData? RebuildPhysicsCriticalFromStock(CarValuesData? existing, UpgradesData? upgrades)
    {
        if (!ResolveCarScriptableData(logFailure: true)) return null;
        var rebuilt = carScriptableData!.ToCarValuesData();
        if (References.UpgradeDatabase is { } catalogue)
        {
            if (upgrades is not null) rebuilt = catalogue.ApplyUpgradesToCar(rebuilt, upgrades, carScriptableData);
        }
        else if (upgrades?.HasEquippedUpgrade() == true)
        {
            LogError($"Remint aborted: UpgradeDatabase missing with equipped tiers '{ownedCarKey}'");
            return null;
        }
        rebuilt.looksChosen = rebuilt.buildChosen = CarValuesData.NeverChosen;
        if (existing is not null) KeepWhatIsUsable(existing, rebuilt);
        if (rebuilt.visual is { } visual && CarDriveReady.TryGetDriveReadyRadius(visual.rearWheel, out float radius)) rebuilt.wheelRadius = radius;

        if (!CarJsonHandler.TryPatchDocument(ownedCarKey, file => file.carValues = rebuilt, createIfMissing: true)) return null;
        LogWarning($"Rebuilt from stock+upgrades for '{ownedCarKey}'");
        return rebuilt;
    }

    static void KeepWhatIsUsable(CarValuesData existing, CarValuesData rebuilt)
    {
        if (existing.visual is { } visual && CarLimits.Allows(visual))
        {
            var stock = rebuilt.visual ?? new();
            if (!CarDriveReady.HasDriveReadyTires(visual.frontWheel)) visual.frontWheel = stock.frontWheel;
            if (!CarDriveReady.HasDriveReadyTires(visual.rearWheel)) visual.rearWheel = stock.rearWheel;
            (rebuilt.visual, rebuilt.looksChosen) = (visual, existing.looksChosen); // else older looks of another device would count as newer
        }
        (rebuilt.Condition, rebuilt.conditionChanged) = (existing.Condition, existing.conditionChanged);
        rebuilt.currentFuelLiters = Math.Clamp(existing.currentFuelLiters, 0, rebuilt.iceSystem?.fuelTankCapacity ?? 0);
        if (CarDriveReady.HasSuspension(existing.suspensionSettings) && CarLimits.Allows(existing.suspensionSettings))
            (rebuilt.suspensionSettings, rebuilt.buildChosen) = (existing.suspensionSettings, existing.buildChosen);
    }

    // ---- applying a record; silently, so that listeners are notified once at the end

    /// <summary>Applies new upgrades: only physics values change, and listeners are notified at once.</summary>
    public void ApplyUpgradeDocument(CarValuesData data)
    {
        if (!CanPublishToWire) return;
        ApplyData(data, includeAppearance: false, includeConsumables: false);
        PublishChanges(PhysicsFlags);
        Log($"Apply upgrade '{ownedCarKey}'");
    }

    bool wasInOtherHands; // another peer had authority; a modified game could have written anything, and the workshop would save it

    /// <summary>The owner's save is newer than the live car, which this peer cannot write now. It is applied when the owner has the car back.</summary>
    internal void TellLater() => wasInOtherHands = true;

    /// <summary>
    /// Called when the owner has the car back: the values are loaded from the owner's save again. Only fuel, dirt and oil stay as the last driver left them.
    /// </summary>
    public void TakeBack()
    {
        if (!wasInOtherHands || !CanPublishToWire || LoadDocumentForInit() is not { } document) return;
        wasInOtherHands = false;
        CurrentFuelType = document.fuelType;
        PublishChanges(ApplyData(document, includeAppearance: true, includeConsumables: false));
    }

    /// <summary>Raised when a choice from another device of the owner was applied to the car. Screens that edit the car must start again from there.</summary>
    public static event Action? ChosenElsewhere;

    /// <summary>Raised after any change from another device. Screens that show the car should refresh.</summary>
    public static event Action? ChangedElsewhere;

    /// <summary>Applies what another device has changed in the save. On the road, fuel, dirt and oil stay as they are.</summary>
    public void TakeNews(CarNews news)
    {
        if (news == CarNews.None || !CanPublishToWire || LoadDocumentForInit() is not { } document) return;
        bool isChosen = news == CarNews.Choice;
        ushort changes = isChosen ? ApplyData(document, includeAppearance: true, includeConsumables: false) : None;
        if (isChosen) PublishChanges((ushort)(changes | PAINT_FLAG | LICENSEPLATE_FLAG)); // with the decals
        if (GameState.IsInMenu)
        {
            PublishChanges(Silently(() => ReadConsumables(document)));
            TakeAsSaved(document);
            NotifyGrimeVisualChanged();
        }
        if (isChosen) ChosenElsewhere?.Invoke();
        ChangedElsewhere?.Invoke();
    }

    /// <summary>Returns the groups in which something differed.</summary>
    ushort ApplyData(CarValuesData? data, bool includeAppearance, bool includeConsumables)
    {
        if (data is null || !CanPublishToWire) return None;
        return Silently(() =>
        {
            ReadFrom(data);
            if (data.vehicleType == VehicleType.EV) ReadMotor(data.evSystem);
            else ReadEngine(data.iceSystem);
            if (includeAppearance) ReadLooks(data.visual);
            SetNitroTank(data.vehicleType == VehicleType.EV ? 0 : data.nitroCapacity, // an electric motor has nothing to burn it in
                data.nitroRechargeRate, data.nitroPowerScale);
            if (includeConsumables) ReadConsumables(data);
        });
    }

    void ReadMotor(EVSystemData? motor)
    {
        if (motor is not null) ReadFrom(motor);
    }

    void ReadEngine(ICESystemData? engine)
    {
        if (engine is null) return;
        ApplyCustomGearRatios(engine.gearRatios);
        ApplyStaticModelSpecAnchors();
        ReadFrom(engine);
    }

    void ReadLooks(VisualData? visual)
    {
        if (visual is null) return;
        ApplyPaints(visual.paints);
        ReadDecals(visual);
        ReadFrom(visual);
        if (CarDriveReady.TryGetDriveReadyRadius(visual.rearWheel, out float radius)) WheelRadius = radius;
        (NetworkedStrobeLightColor, NetworkedNeonLightColor) = (new(visual.strobeLightColorHex), new(visual.neonLightColorHex));
    }

    string decalsOf = ""; // key of the owned car whose decals are loaded

    void ReadDecals(VisualData visual)
    {
        (Vinyls, LicensePlateVinyls, WindowVinyls) = (visual.vinyls, visual.licensePlateVinyls, visual.windowVinyls);
        LicensePlateTemplateId = NormalizeLicensePlateTemplateId(visual.licensePlateTemplateId);
        if (decalsOf == ownedCarKey) return;
        decalsOf = ownedCarKey;
        HandleWrite(PAINT_FLAG | LICENSEPLATE_FLAG);
    }

    /// <summary>Loads the decals of a car that was bought on the road: its other values are already here, but decals are only in its save.</summary>
    public void TakeUpDecals()
    {
        if (decalsOf != ownedCarKey && CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(ownedCarKey))?.visual is { } visual) ReadDecals(visual);
    }

    void ReadConsumables(CarValuesData data)
    {
        NetworkedFuelType = FuelCatalog.Sanitize(data.fuelType);
        CachedFuelLiters = data.currentFuelLiters;
        NetworkedGrimeAmount = data.grimeAmount;
        OilConditionByte = data.oilCondition;
        NitroCurrent = NitroCapacity;
    }

    /// <summary>Restores looks that were copied earlier. Keeps the ids of the decals' pictures, which the server may have assigned since.</summary>
    public void ApplyVisualData(VisualData? visual, bool notify)
    {
        if (visual is null) return;
        var pictures = (VinylTextureId, LicensePlateVinylTextureId, WindowVinylTextureId);
        Silently(() =>
        {
            ReadLooks(visual);
            (VinylTextureId, LicensePlateVinylTextureId, WindowVinylTextureId) = pictures;
        });
        if (notify) PublishChanges(AppearanceFlags);
    }

    // ---- figures of the live car

    /// <summary>In km/h, never below 100.</summary>
    public float EstimateLiveTopSpeed() => MathF.Max(100, CarCalculationUtility.CalculateTopSpeedKph(BuildLiveTopSpeedData()));

    public int CalculateLiveScore() => GarageCarDataUtility.CalculateScore(BuildLiveTopSpeedData());

    CarValuesData BuildLiveTopSpeedData()
    {
        var live = new CarValuesData();
        CopyTo(live);
        if (VehicleType == VehicleType.EV) CopyTo(live.evSystem!);
        else live.iceSystem = CopyLiveEngine();
        return live;
    }

    /// <summary>Returns the current engine with its gearbox as a new record.</summary>
    public ICESystemData CopyLiveEngine()
    {
        var engine = new ICESystemData
        {
            gearRatios = CustomGearRatios,
            peakTorqueNm = PeakTorqueNm, peakTorqueRpm = PeakTorqueRpm, peakPowerHp = PeakPowerHp, peakPowerRpm = PeakPowerRpm,
        };
        CopyTo(engine);
        return engine;
    }

    /// <summary>For developers: logs the state of the document and the number of its listeners.</summary>
    public void DebugCarValues()
    {
        if (!LogsEnabled || !logging) return;
        Action<CarValuesManager>?[] events =
        [
            OnValuesChanged, OnAerodynamicsChanged, OnTransmissionChanged, OnEngineChanged, OnRimChanged,
            OnTireChanged, OnPaintChanged, OnChassisChanged, OnPowertrainChanged,
        ];
        Log($"=== Car Values Debug [{(IsNetworkedMode ? "GAME" : "MENU")}/{(IsNetworkedMode ? "NETWORKED" : "NON-NETWORKED")}] ===\n"
            + $"Car: {carName} | CanEdit: {CanEdit} | Init: {IsInitialized} | Flags: {ChangeFlags}\n"
            + $"Drag: {DragCoefficient} | FrontalArea: {FrontalArea} | Downforce: {DownforceFactor} | IdleRPM: {IdleRPM} | Paints ({PaintCount})\n"
            + $"Events: {string.Join('/', events.Select(static one => one?.GetInvocationList().Length ?? 0))}");
    }
}
