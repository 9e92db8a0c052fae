using Kestrava.Game.Catalogues;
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
        if (TryGetInternalState(out var telemetry)) telemetry.OnAuthorityChanged += SynchronizeNitroState;
        SynchronizeNitroState();
        HearInitialized(); // the car may have been finished before this peer came
    }

    protected override void AuthorityChanged() => SynchronizeNitroState();
    protected override void Despawned() => ForgetTelemetry();
    protected override void Destroyed() => ForgetTelemetry();

    void ForgetTelemetry()
    {
        var hub = Hub;
        if (hub != null && hub.carInternalState != null) hub.carInternalState.OnAuthorityChanged -= SynchronizeNitroState;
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
    /// Loads the car and tells everybody. Only the owner with state authority may; other peers hear of it. An owned car is loaded again at every call.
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
        ApplyData(document, includeAppearanceAndConsumables: true);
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

    void FillNitro()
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
        if (HasNetworkStateAuthority && vehicleManager != null) vehicleManager.SyncDrivingPhysics();
    }

    /// <summary>After a failed load a car that can still be driven runs on; any other one stops.</summary>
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
        if (existing is not null) KeepWhatIsUsable(existing, rebuilt);
        if (rebuilt.visual is { } visual && CarDriveReady.TryGetDriveReadyRadius(visual.rearWheel, out float radius)) rebuilt.wheelRadius = radius;

        if (!CarJsonHandler.TryPatchDocument(ownedCarKey, file => file.carValues = rebuilt, createIfMissing: true)) return null;
        LogWarning($"Rebuilt from stock+upgrades for '{ownedCarKey}'");
        return rebuilt;
    }

    static void KeepWhatIsUsable(CarValuesData existing, CarValuesData rebuilt)
    {
        if (existing.visual is { } visual)
        {
            var stock = rebuilt.visual ?? new();
            if (!CarDriveReady.HasDriveReadyTires(visual.frontWheel)) visual.frontWheel = stock.frontWheel;
            if (!CarDriveReady.HasDriveReadyTires(visual.rearWheel)) visual.rearWheel = stock.rearWheel;
            rebuilt.visual = visual;
        }
        rebuilt.fuelType = existing.fuelType;
        rebuilt.currentFuelLiters = existing.currentFuelLiters;
        rebuilt.grimeAmount = existing.grimeAmount;
        rebuilt.oilCondition = existing.oilCondition;
        if (CarDriveReady.HasSuspension(existing.suspensionSettings)) rebuilt.suspensionSettings = existing.suspensionSettings;
    }

    // ---- applying a record; silently, so that listeners hear once at the end

    /// <summary>New upgrades: physics only, told at once.</summary>
    public void ApplyUpgradeDocument(CarValuesData data)
    {
        if (!CanPublishToWire) return;
        ApplyData(data, includeAppearanceAndConsumables: false);
        PublishChanges(PhysicsFlags);
        Log($"Apply upgrade '{ownedCarKey}'");
    }

    void ApplyData(CarValuesData? data, bool includeAppearanceAndConsumables)
    {
        if (data is null || !CanPublishToWire) return;
        vehicleType.SetValueSilent(this, data.vehicleType);
        dragCoefficient.SetValueSilent(this, data.dragCoefficient);
        frontalArea.SetValueSilent(this, data.frontalArea);
        downforceFactor.SetValueSilent(this, data.downforceFactor);
        brakes.SetValueSilent(this, data.brakes);
        tires.SetValueSilent(this, data.tires);
        weight.SetValueSilent(this, data.weight);
        wheelRadius.SetValueSilent(this, data.wheelRadius);
        suspensionSettings.SetValueSilent(this, data.suspensionSettings);
        clutch.SetValueSilent(this, data.clutch);
        differential.SetValueSilent(this, data.differential);
        driveTrain.SetValueSilent(this, data.driveTrain);
        if (data.vehicleType == VehicleType.EV) ApplyEVSystemData(data.evSystem);
        else ApplyICESystemData(data.iceSystem);

        if (includeAppearanceAndConsumables)
        {
            ApplyVisualData(data.visual, notify: false);
            SetFuelTypeSilent(FuelCatalog.Sanitize(data.fuelType));
        }
        SetNitroTank(data.nitroCapacity, data.nitroRechargeRate, data.nitroPowerScale);
        if (!includeAppearanceAndConsumables) return;
        CachedFuelLiters = data.currentFuelLiters;
        grimeAmount.SetValueSilent(this, data.grimeAmount);
        OilConditionByte = data.oilCondition;
        NitroCurrent = NitroCapacity;
    }

    void ApplyICESystemData(ICESystemData? engine)
    {
        if (engine is null) return;
        ApplyCustomGearRatios(engine.gearRatios);
        ApplyStaticModelSpecAnchors();
        finalDriveRatio.SetValueSilent(this, engine.finalDriveRatio);
        idleRPM.SetValueSilent(this, engine.idleRPM);
        maxRPM.SetValueSilent(this, engine.maxRPM);
        baseTorque.SetValueSilent(this, engine.baseTorque);
        intake.SetValueSilent(this, engine.intake);
        turbo.SetValueSilent(this, engine.turbo);
        ecu.SetValueSilent(this, engine.ecu);
        fuelSystem.SetValueSilent(this, engine.fuelSystem);
        exhaust.SetValueSilent(this, engine.exhaust);
        coolingSystem.SetValueSilent(this, engine.coolingSystem);
        fuelTankCapacity.SetValueSilent(this, engine.fuelTankCapacity);
        fuelConsumptionFactor.SetValueSilent(this, engine.fuelConsumptionFactor);
    }

    void ApplyEVSystemData(EVSystemData? motor)
    {
        if (motor is null) return;
        batteryCapacity.SetValueSilent(this, motor.batteryCapacity);
        motorPower.SetValueSilent(this, motor.motorPower);
        motorTorque.SetValueSilent(this, motor.motorTorque);
        evDriveRatio.SetValueSilent(this, motor.driveRatio);
        evMaxMotorRPM.SetValueSilent(this, motor.maxMotorRPM);
        regenBrakingStrength.SetValueSilent(this, motor.regenBrakingStrength);
        motorEfficiency.SetValueSilent(this, motor.motorEfficiency);
    }

    public void ApplyVisualData(VisualData? visual, bool notify)
    {
        if (visual is null) return;
        ApplyPaints(visual.paints);
        Vinyls = visual.vinyls;
        LicensePlateVinyls = visual.licensePlateVinyls;
        WindowVinyls = visual.windowVinyls;
        LicensePlateTemplateId = NormalizeLicensePlateTemplateId(visual.licensePlateTemplateId);
        frontWheel.SetValueSilent(this, visual.frontWheel);
        rearWheel.SetValueSilent(this, visual.rearWheel);
        if (CarDriveReady.TryGetDriveReadyRadius(visual.rearWheel, out float radius)) wheelRadius.SetValueSilent(this, radius);
        rimPaintAxis.SetValueSilent(this, visual.rimPaintAxis);
        frontBumperId.SetValueSilent(this, visual.frontBumperId);
        rearBumperId.SetValueSilent(this, visual.rearBumperId);
        sideSkirtId.SetValueSilent(this, visual.sideSkirtId);
        hoodId.SetValueSilent(this, visual.hoodId);
        fenderId.SetValueSilent(this, visual.fenderId);
        spoilerId.SetValueSilent(this, visual.spoilerId);
        brakeDiscId.SetValueSilent(this, visual.brakeDiscId);
        brakeCaliperId.SetValueSilent(this, visual.brakeCaliperId);
        brakeDiscDiameter.SetValueSilent(this, visual.brakeDiscDiameter);
        brakeCaliperRotation.SetValueSilent(this, visual.brakeCaliperRotation);
        licensePlateId.SetValueSilent(this, visual.licensePlateId);
        vinylTextureId.SetValueSilent(this, visual.vinylTextureId ?? "");
        licensePlateVinylTextureId.SetValueSilent(this, visual.licensePlateVinylTextureId ?? "");
        windowVinylTextureId.SetValueSilent(this, visual.windowVinylTextureId ?? "");
        exhaustId.SetValueSilent(this, visual.exhaustId);
        towbarId.SetValueSilent(this, visual.towbarId);
        frontHoodId.SetValueSilent(this, visual.frontHoodId);
        headHoodId.SetValueSilent(this, visual.headHoodId);
        strobeLightId.SetValueSilent(this, visual.strobeLightId);
        lightbarId.SetValueSilent(this, visual.lightbarId);
        strobeGroupMask.SetValueSilent(this, visual.strobeGroupMask);
        strobeLightColor.SetValueSilent(this, new(visual.strobeLightColorHex));
        neonLightId.SetValueSilent(this, visual.neonLightId);
        neonLightColor.SetValueSilent(this, new(visual.neonLightColorHex));
        flagId.SetValueSilent(this, visual.flagId);
        if (notify) PublishChanges(AppearanceFlags);
    }

    // ---- figures of the live car

    /// <summary>In km/h, never below 100.</summary>
    public float EstimateLiveTopSpeed() => MathF.Max(100, CarCalculationUtility.CalculateTopSpeedKph(BuildLiveTopSpeedData()));

    CarValuesData BuildLiveTopSpeedData()
    {
        var live = new CarValuesData
        {
            vehicleType = VehicleType, dragCoefficient = DragCoefficient, frontalArea = FrontalArea,
            weight = Weight, tires = Tires, driveTrain = DriveTrain, wheelRadius = WheelRadius,
        };
        if (VehicleType == VehicleType.EV)
            live.evSystem = new() { motorPower = MotorPower, motorTorque = MotorTorque, driveRatio = EvDriveRatio, maxMotorRPM = EvMaxMotorRPM };
        else
            live.iceSystem = new()
            {
                gearRatios = CustomGearRatios, finalDriveRatio = FinalDriveRatio, maxRPM = MaxRPM, baseTorque = BaseTorque,
                peakTorqueNm = PeakTorqueNm, peakTorqueRpm = PeakTorqueRpm, peakPowerHp = PeakPowerHp, peakPowerRpm = PeakPowerRpm,
                intake = Intake, turbo = Turbo, ecu = ECU, fuelSystem = FuelSystem, exhaust = Exhaust, coolingSystem = CoolingSystem,
            };
        return live;
    }

    /// <summary>For developers: the state of the document and how many listen to it.</summary>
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
