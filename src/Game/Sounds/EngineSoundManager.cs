/*
 * Feeds an EngineSynthesiser with rpm, speed, gas and gear, and keeps its output, volume and
 * limits right for the listener. The synthesiser is bound and unbound separately from this
 * component's life, so the methods that touch it accept its absence, and both Started and binding
 * end in PrepareSynthesiser. Ignition events switch it on and off and play a starter or stop clip
 * if the state really changed. Frame then follows the showroom in the menu or the drive on the
 * road, and both end in Write.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sounds;

/// <summary>
/// Plays the engine of a combustion car: for the driver from the engine itself, for everyone else from the replicated telemetry. Also switches it on
/// and off with the ignition, and shows exhaust pops on every peer.
/// </summary>
public sealed partial class EngineSoundManager : Component
{
    const float GAS_THRESHOLD = 0.05f;
    const float MENU_EXHAUST_POP_MIN_RPM = 2500, MENU_EXHAUST_POP_CHANCE = 0.5f;
    const float RestingPresence = 0.35f; // volume of an idling car in the showroom
    const double ExhaustPopRpcCooldown = 0.2; // s
    const float UnknownShiftDelay = 0.5f; // s
    const float UnknownTopSpeed = 300; // km/h
    /// <summary>
    /// Changes of these groups of values can alter the rev limit or the top speed, so
    /// OnValuesChanged listens to them.
    /// </summary>
    const ushort FiguresFlags = CarValuesManager.DrivetrainFlags | CarValuesManager.AERODYNAMICS_FLAG | CarValuesManager.CHASSIS_FLAG;

    [Needed] public CarManager carManager = null!;
    [Needed] public CarSoundManager carSoundManager = null!;

    // ---- Clips
    public AudioClip? startupExterior, stopExterior, startupInterior, stopInterior;

    // ---- set by the showroom to rev the engine
    public bool useExternalMenuControl;
    public float externalMenuRPM, externalMenuGas;

    EngineSynthesiser? synthesiser;
    bool _isMenu, _isCurrentVehicle;
    int _lastGear;
    /// <summary>
    /// The first is set when the gear of a car driven elsewhere changes; until then its engine
    /// counts as shifting.
    /// </summary>
    double _shiftEndTime, _lastExhaustPopRpcTime = double.NegativeInfinity;
    bool? _appliedIgnition; // null until it is known, so that no starter is heard when a running car comes into view
    float _menuPrevGas, _menuPrevRpm;
    /// <summary>
    /// Stays 1 on the road; only FollowShowroom lowers it.
    /// </summary>
    float _presence = 1;
    /// <summary>
    /// Collects changes, so several in one frame cost only one new estimate of the top speed.
    /// </summary>
    bool _maxValuesDirty;

    VehicleVisualChanger _visualChanger => carManager.vehicleManager.vehicleVisualChanger;

    // ---- life

    protected override void Started()
    {
        // Electric cars leave before Listen, so neither events nor frames reach an engine they do
        // not have.
        if (IsElectric)
        {
            if (synthesiser != null) synthesiser.Object.SetActive(false);
            IsEnabled = false;
            return;
        }
        CaptureMenuAndRole();
        Listen();
        // Without this the first frame would take the current gear for a shift.
        if (carManager.HasNetworkState) _lastGear = carManager.gear;
        PrepareSynthesiser();
    }

    void Listen()
    {
        carManager.carValuesManager.Follow(this, FiguresFlags, OnValuesChanged);
        carManager.OnIgnitionStateChanged += OnIgnitionStateChanged;
        AudioSettingsRuntime.SettingsChanged += OnAudioSettingsChanged;
        References.OnCurrentVehicleChanged += OnCurrentVehicleChanged;
        _visualChanger.OnVisualChanged += OnViewChanged;
    }

    /// <summary>
    /// Runs for electric cars too, which never subscribed; removing a handler that was not added
    /// does nothing.
    /// </summary>
    protected override void Destroyed()
    {
        UnsubscribeCrackleEvents();
        AudioSettingsRuntime.SettingsChanged -= OnAudioSettingsChanged;
        References.OnCurrentVehicleChanged -= OnCurrentVehicleChanged;
        _visualChanger.OnVisualChanged -= OnViewChanged;
        carManager.OnIgnitionStateChanged -= OnIgnitionStateChanged;
    }

    bool IsElectric =>
        carManager.carValuesManager.carScriptableData is { vehicleType: VehicleType.EV };

    void CaptureMenuAndRole()
    {
        _isMenu = GameState.IsInMenu;
        _isCurrentVehicle = CarSoundManager.IsCurrentVehicle(carManager);
    }

    // ---- the synthesiser comes and goes with the car's content

    public void BindRuntimeEngineSound(EngineSynthesiser component)
    {
        // Binding the same synthesiser twice is ignored, since a second subscription would handle
        // each crackle twice. The old one is unsubscribed before it is replaced, while the field
        // still points to it.
        if (component == null) return;
        if (IsElectric)
        {
            component.Object.SetActive(false);
            return;
        }
        if (component == synthesiser) return;
        UnsubscribeCrackleEvents();
        synthesiser = component;
        synthesiser.CracklePlayed += HandleMufflerCracklePlayed;
        CaptureMenuAndRole();
        PrepareSynthesiser();
    }

    /// <summary>
    /// The field is cleared last, because unsubscribing still needs it.
    /// </summary>
    public void UnbindRuntimeEngineSound()
    {
        if (synthesiser == null) return;
        synthesiser.Object.SetActive(false);
        UnsubscribeCrackleEvents();
        synthesiser = null;
    }

    void UnsubscribeCrackleEvents()
    {
        if (synthesiser != null) synthesiser.CracklePlayed -= HandleMufflerCracklePlayed;
    }

    /// <summary>
    /// Brings a synthesiser up to date with the view, limits and ignition at once. No clip is
    /// played here, so a car that is already running starts silently.
    /// </summary>
    void PrepareSynthesiser()
    {
        Configure(GetUseInterior());
        UpdateMaxValues();
        bool isOn = _isMenu || carManager.IsIgnitionOn;
        // In the menu the engine always runs, whatever the ignition says.
        UpdateSoundActivation(isOn);
        RememberAppliedIgnition(isOn);
    }

    // ---- the sound from the listener's position

    public bool GetUseInterior() => _isCurrentVehicle && _visualChanger.IsInteriorView;

    /// <summary>
    /// IsInterior must be set before the output is chosen, because UpdateEngineAudioMixer reads it
    /// back from the synthesiser.
    /// </summary>
    void Configure(bool isInterior)
    {
        if (synthesiser == null) return;
        synthesiser.IsOwnCar = _isCurrentVehicle;
        synthesiser.IsInterior = isInterior;
        // False only for the player's own car seen from outside.
        synthesiser.IsDynamic = !_isCurrentVehicle || isInterior;
        UpdateEngineAudioMixer();
        ApplyEngineVolume();
        if (!_isCurrentVehicle) return;
        // loaded in advance: the ignition may be switched soon, and loading then would leave a gap between engine and clip
        foreach (var clip in (ReadOnlySpan<AudioClip?>)[startupExterior, stopExterior, startupInterior, stopInterior]) clip?.Load();
    }

    /// <summary>The output groups are known to the car's sound manager.</summary>
    public void UpdateEngineAudioMixer()
    {
        if (synthesiser == null) return;
        synthesiser.OwnCarOutput = !_isCurrentVehicle ? null
            : synthesiser.IsInterior ? carSoundManager.enginePlayerInteriorMixer : carSoundManager.enginePlayerExteriorMixer;
        synthesiser.OtherCarOutput = carSoundManager.engineOpponentMixer;
    }

    public void ApplyEngineVolume()
    {
        if (synthesiser != null) synthesiser.MasterVolume = _presence * AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Engine);
    }

    void OnAudioSettingsChanged(AudioSettingsRuntime.SettingsChange change) => ApplyEngineVolume();

    void OnViewChanged(bool isInterior)
    {
        // Other cars are always heard from outside, so a change of view does not concern them.
        if (_isCurrentVehicle) Configure(isInterior);
    }

    void OnCurrentVehicleChanged(VehicleManager? vehicle)
    {
        // Most changes of vehicle do not affect this car. Past this check the role has certainly
        // changed, so flipping the flag is enough.
        if (CarSoundManager.IsCurrentVehicle(carManager) == _isCurrentVehicle) return;
        _isCurrentVehicle = !_isCurrentVehicle;
        Configure(GetUseInterior());
    }

    // ---- its limits

    void OnValuesChanged(CarValuesManager values) => _maxValuesDirty = true;

    public void UpdateMaxValues()
    {
        if (synthesiser == null) return;
        synthesiser.RevLimit = carManager.engineCalculator.maxRPM;
        // The showroom writes a speed of 0, so it needs no top speed.
        if (_isMenu) return;
        var values = carManager.carValuesManager;
        // Until the values are ready an assumed top speed stands in; a later change of values
        // replaces it through the dirty flag.
        synthesiser.TopSpeed = values.IsReadyForConsumers ? values.EstimateLiveTopSpeed() : UnknownTopSpeed;
    }

    // ---- ignition

    public void UpdateSoundActivation(bool ignitionOn)
    {
        if (synthesiser == null) return;
        synthesiser.Object.SetActive(ignitionOn);
        if (!ignitionOn) return;
        // Output and volume are set again on each start, as they may have changed while the engine
        // was off.
        UpdateEngineAudioMixer();
        ApplyEngineVolume();
    }

    void RememberAppliedIgnition(bool ignitionOn)
    {
        // Without network state the ignition is not really known, so the field stays null and
        // Frame tries again later.
        if (_isMenu || carManager.HasNetworkState) _appliedIgnition = ignitionOn;
    }

    void OnIgnitionStateChanged(bool isOn)
    {
        if (_isMenu) return;
        // From null to on is no news and stays silent, from off to on plays the starter, and on to
        // on plays nothing.
        bool isNews = _appliedIgnition is { } before && before != isOn;
        // Told before the object is switched on below, so that the engine does not sound ahead of
        // the starter clip.
        if (isNews && isOn && synthesiser != null) synthesiser.WaitForStarter();
        UpdateSoundActivation(isOn);
        RememberAppliedIgnition(isOn);
        if (!isNews) return;
        bool isInterior = GetUseInterior();
        var clip = isOn ? isInterior ? startupInterior : startupExterior : isInterior ? stopInterior : stopExterior;
        carSoundManager.PlayOneShot(clip, AudioVolumeCategory.Engine);
    }

    // ---- every frame

    protected override void Frame()
    {
        if (_maxValuesDirty)
        {
            _maxValuesDirty = false;
            UpdateMaxValues();
        }
        // Catches up once the state arrives, for cars whose ignition event never comes because
        // nothing changes.
        if (_appliedIgnition is null && carManager.HasNetworkState)
        {
            UpdateSoundActivation(carManager.IsIgnitionOn);
            RememberAppliedIgnition(carManager.IsIgnitionOn);
        }
        if (_isMenu) FollowShowroom();
        else if (carManager.IsIgnitionOn) FollowDrive();
    }

    /// <summary>
    /// The driver's peer reads the simulation directly. Others use telemetry or, without it, an
    /// estimate, and smooth the result.
    /// </summary>
    void FollowDrive()
    {
        float gas = carManager.gasInput, speed = carManager.carRigidbody == null ? 0 : carManager.carRigidbody.Velocity.Length(); // m/s
        int gear = carManager.gear;
        var gearbox = carManager.transmission;
        if (carManager.IsDrivenHere)
        {
            _heardRpm = Alive.IsAlive(carManager.engineCalculator) ? carManager.engineCalculator.currentRPM * Slipping() : 0;
            Write(_heardRpm, speed, gas, gear, gearbox != null && gearbox.IsShifting);
            return;
        }
        var telemetry = carManager.carInternalState;
        bool hasTelemetry = telemetry != null && telemetry.HasSpawned;
        float rpm = hasTelemetry ? telemetry!.RPM : EstimateProxyRpm(speed, gas, gear);
        // The gearbox's own shifting state is used only for the driver. Here a new gear counts as
        // a shift for as long as the gearbox's delay, counted from the moment the change is seen.
        if (gear != _lastGear)
        {
            _lastGear = gear;
            _shiftEndTime = Clock.Time + (gearbox != null ? gearbox.ShiftDelay : UnknownShiftDelay);
        }
        _heardRpm = Settle(_heardRpm, rpm);
        Write(_heardRpm, speed, gas, gear, Clock.Time < _shiftEndTime);
    }

    /// <summary>
    /// The smoothing depends on elapsed time, not on frames: 0.12 s closes 63% of the gap at any
    /// frame rate. At 60 frames a second that is about 13% per frame.
    /// </summary>
    const float RpmSettles = 0.12f; // seconds; the rpm of other cars arrives about eight times a second
    float _heardRpm;

    /// <summary>Smooths the rpm of other cars, which would otherwise rise in audible steps.</summary>
    internal static float Settle(float heardRpm, float rpm) => heardRpm + (rpm - heardRpm) * (1 - MathF.Exp(-Clock.FrameTime / RpmSettles));

    const float Flare = 0.08f, FlaresAfter = 0.18f, Shake = 0.012f, ShakesPerSecond = 6.5f, Catches = 5; // shares of the rpm, seconds, per second
    float _slip, _slipTime;

    /// <summary>Factor on the rpm while the clutch slips: a real engine revs up, is caught and shakes, but the simulation keeps it at one value.</summary>
    float Slipping()
    {
        _slip = Maths.MoveTowards(_slip, carManager.isLaunchCoupling ? 1 : 0, Catches * Clock.FrameTime);
        // The time restarts only when the slip is back at 0, so the flare fades out with the slip
        // and does not jump.
        _slipTime = _slip == 0 ? 0 : _slipTime + Clock.FrameTime;
        float part = _slipTime / FlaresAfter;
        // The first term peaks after 0.18 s. The slip is at 0.9 by then, so the rpm is about 7%
        // too high; after 0.54 s it is about 3%. The sine adds up to 1.2% either way. Without slip
        // the factor is 1.
        return 1 + _slip * (Flare * part * MathF.Exp(1 - part) + Shake * MathF.Sin(_slipTime * ShakesPerSecond * MathF.Tau));
    }

    /// <summary>Estimates the engine's rpm when only speed, pedal and gear are known.</summary>
    public float EstimateProxyRpm(float speedMps, float gas, int gear)
    {
        var values = carManager.carValuesManager;
        if (values == null) return 0;
        float idle = values.IdleRPM, max = values.MaxRPM;
        // In neutral the wheels say nothing about the engine, so the pedal decides: with 800 and
        // 6800 rpm, half gas gives 3800.
        if (gear == 0) return idle + Maths.Clamp01(gas) * (max - idle);
        float[] ratios = values.CustomGearRatios ?? [];
        // Reverse borrows the first gear's ratio with a negative sign. A gear outside the list
        // gets 0.
        float ratio = gear == -1 && ratios.Length > 0 ? -MathF.Abs(ratios[0]) : gear >= 1 && gear <= ratios.Length ? ratios[gear - 1] : 0;
        float rpm = CarCalculationUtility.CalculateRPMFromSpeed(speedMps, ratio, values.FinalDriveRatio, values.WheelRadius);
        // The upper limit is never below idle, because Math.Clamp throws if its limits are
        // reversed.
        return Math.Clamp(rpm, idle, MathF.Max(max, idle));
    }

    void Write(float rpm, float metresPerSecond, float gas, int gear, bool isShifting)
    {
        // A synthesiser that is switched off gets no values and keeps its last ones.
        if (synthesiser == null || !synthesiser.Object.IsActive) return;
        (synthesiser.Rpm, synthesiser.Speed, synthesiser.Load) = (rpm, metresPerSecond * UnitSettingsUtility.MsToKph, gas);
        (synthesiser.IsShifting, synthesiser.IsReversing) = (isShifting, gear == -1);
    }
}
