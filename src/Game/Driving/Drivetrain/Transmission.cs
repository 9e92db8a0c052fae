/*
 * Holds the gear that the mode asks for and, in Drive, picks one itself. RefreshFromValues must
 * load the ratios first; until that succeeds, PhysicsStep does nothing. SetTransmissionMode only
 * records the mode and sets modeChanged, and the next physics step moves the gear through
 * HoldsGearByMode. In Drive, a car with an ICETorqueCalculator then gets a gear choice at
 * intervals, while any other car is kept in first gear.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>The automatic gearbox. The driver chooses a mode; in Drive the gearbox chooses the gear according to its shift style.</summary>
public sealed partial class Transmission : TransmissionBase
{
    public enum TransmissionMode { Reverse, Neutral, Drive, Manual }

    const float ENGINE_MIN_RPM = CarCalculationUtility.ENGINE_MIN_RPM;

    public ShiftStyle shiftStyle = ShiftStyle.Comfort;
    public float decelIntentThreshold = 0.08f;
    public float downshiftHysteresisRpm = 150, upshiftHysteresisRpm = 120; // how much better another gear must be
    public float logicUpdateInterval = 0.05f; // s

    /// <summary>
    /// Reused at each refresh, so an EV's single ratio needs no new array.
    /// </summary>
    readonly float[] _evGearRatios = new float[1];
    CarValuesManager carValuesManager => carManager.carValuesManager;
    ICETorqueCalculator? iceEngineCalculator;
    bool isInitialized, modeChanged;
    float ENGINE_MAX_RPM;
    float logicTimer;
    float _currentShiftDelay; // seconds without drive at each gear change
    double _lastShiftTime = -999;
    int _lastShiftDirection;

    public TransmissionMode currentMode { get; private set; } = TransmissionMode.Drive;

    /// <summary>Raised for any car.</summary>
    public static event Action<TransmissionMode>? OnTransmissionModeChanged;

    /// <summary>
    /// A shift at 10.0 s with a delay of 0.3 s counts as shifting until 10.3 s. The start value of
    /// −999 keeps a new car from counting as shifting.
    /// </summary>
    public override bool IsShifting => Clock.Time - _lastShiftTime < _currentShiftDelay;
    public override float ShiftDelay => _currentShiftDelay;

    public override void SetTransmissionMode(TransmissionMode mode)
    {
        if (mode == currentMode) return;
        currentMode = mode;
        modeChanged = true;
        // Listeners hear of the mode before the gear has moved, and they are not told which car it
        // was.
        OnTransmissionModeChanged?.Invoke(mode);
    }

    // ---- the car's values

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.DrivetrainFlags, RefreshFromValues);
    }

    public void RefreshFromValues(CarValuesManager values)
    {
        // Null for any other kind of calculator, which ProcessTransmissionLogic takes as the sign
        // to stay in first gear.
        iceEngineCalculator = engineCalculator as ICETorqueCalculator;
        isInitialized = values.VehicleType == VehicleType.EV ? TakeDriveRatio(values.EvDriveRatio) : TakeGears(values.CustomGearRatios);
        if (!isInitialized) return;
        _currentShiftDelay = CarCalculationUtility.CalculateShiftDelay(values.Clutch);
        if (values.MaxRPM > 0) ENGINE_MAX_RPM = values.MaxRPM;
        RefreshTorqueTable(force: true);
        RefreshStyle(force: true);
    }

    bool TakeDriveRatio(float ratio)
    {
        if (ratio <= 0) return false;
        // A ratio of 9 gives one forward gear of 9 and a reverse of −9.
        _evGearRatios[0] = ratio;
        gearRatiosInternal = _evGearRatios;
        reverseGearRatio = -ratio;
        // Must follow the new ratios, because the setter clamps to their number: with an empty
        // array, 1 would become 0.
        currentGear = 1;
        return true;
    }

    bool TakeGears(float[]? ratios)
    {
        if (!CarDriveReady.HasLeadingDriveGears(ratios)) return false;
        gearRatiosInternal = ratios;
        // Reverse is as short as first gear; Abs keeps it negative whatever the sign of the ratio.
        reverseGearRatio = -MathF.Abs(ratios[0]);
        return true;
    }

    // ---- every physics step

    protected override void PhysicsStep()
    {
        if (isInitialized) ProcessTransmissionLogic();
    }

    protected override void ProcessTransmissionLogic()
    {
        if (HoldsGearByMode()) return;
        if (iceEngineCalculator == null)
        {
            ShiftToGear(1);
            return;
        }
        logicTimer += Clock.FixedStep;
        if (logicTimer < logicUpdateInterval) return;
        // With steps of 0.02 s and an interval of 0.05 s, the third step gets here and passes on
        // 0.06 s, the time that really went by.
        float since = logicTimer;
        logicTimer = 0;
        ChooseGear(since);
    }

    /// <summary>True in the modes in which the gearbox does not choose gears itself.</summary>
    bool HoldsGearByMode()
    {
        if (currentMode is TransmissionMode.Neutral or TransmissionMode.Reverse)
        {
            ShiftToGear(currentMode == TransmissionMode.Neutral ? 0 : -1);
            modeChanged = false;
            return true;
        }
        // Only a fresh change of mode lifts the gear to first: Reverse to Drive goes from −1 to 1,
        // while Drive to Manual keeps fourth. Without the flag, a driver in Manual could not stay
        // in neutral or reverse.
        if (modeChanged && currentGear < 1) ShiftToGear(1);
        modeChanged = false;
        return currentMode == TransmissionMode.Manual;
    }
}
