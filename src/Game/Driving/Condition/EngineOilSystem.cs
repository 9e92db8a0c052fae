/*
 * Wears the oil of a combustion engine on the peer that simulates the car and turns its condition
 * into a performance modifier. The exact condition is held in _runtimeOilCondition, copied to the
 * car values for saving, and published to the telemetry in coarser steps for the other peers.
 * OnEngineValuesChanged seeds it once from the car values, then NetworkTick wears it down.
 * TakeOver empties it when authority changes, and the next tick seeds it again from the telemetry.
 * Oil changes from any peer end in Change on the simulating one.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;

namespace Kestrava.Game.Driving.Condition;

/// <summary>Oil wears with the engine's revs: 255 is fresh, 0 worn out. Worn oil costs power.</summary>
public sealed partial class EngineOilSystem : EngineCondition
{
    const byte NetworkOilPublishThresholdSteps = 4;
    const int Old = 76, TellsEvery = 25; // of 255: the driver is warned at Old, where the lost power is noticeable, and again after each further step

    public float idleToRedlineRatio = 0.1f;
    public float redlineBytesPerHour = 125;
    public Curve qualityToPerformance = CreateDefaultCurve();

    bool _initialized;
    /// <summary>
    /// _byteRemainder holds the wear that does not yet make up a whole step, since one tick wears
    /// far less than that.
    /// </summary>
    float _byteRemainder, _lastAppliedPerformance = 1, _idleRpm, _invRpmRange;
    /// <summary>
    /// Null until this peer has seeded it, and again after each change of authority.
    /// </summary>
    byte? _runtimeOilCondition;
    byte _lastPublishedOilCondition = 255;
    int tellsAt = Old;

    static Curve CreateDefaultCurve() => HeatSystem.Smooth(new(0, 0.25f), new(0.1f, 0.55f), new(0.3f, 0.85f), new(0.6f, 1), new(1, 1));

    public bool CanChangeOilFromCurrentDriver =>
        VehicleTuningAccess.CanDriverService(carManager.vehicleManager) && (GameState.IsInMenu || HasAuthorityState);

    public float OilQuality01 => IsTelemetryReadable ? GetOilConditionByte() / 255f : 1;

    /// <summary>
    /// The simulating peer prefers its own value, because the telemetry may lag behind it by up to
    /// three steps. Before the telemetry has spawned, only the car values can answer.
    /// </summary>
    public byte GetOilConditionByte() =>
        !IsTelemetryReadable ? carValuesManager.OilConditionByte
        : HasStateAuthority && _runtimeOilCondition is { } condition ? condition : Telemetry.OilCondition;

    public float EvaluatePerformance(byte condition) => Maths.Clamp01(qualityToPerformance.Evaluate(condition / 255f));

    protected override string PerformanceKey => "oil";

    // ---- taking over

    protected override void OnEngineValuesChanged()
    {
        if (qualityToPerformance.Length < 2) qualityToPerformance = CreateDefaultCurve();
        _idleRpm = carValuesManager.IdleRPM;
        float range = carValuesManager.MaxRPM - _idleRpm;
        // Without a valid range the load stays 0, and the oil wears as at idle.
        _invRpmRange = range > 0 ? 1 / range : 0;
        // Later changes of the engine only refresh the rev range; seeding again would write the
        // car values over the telemetry.
        if (_initialized) return;
        _initialized = true;
        Telemetry.OilCondition = carValuesManager.OilConditionByte;
        Seed(carValuesManager.OilConditionByte);
    }

    protected override void TakeOver()
    {
        (_runtimeOilCondition, tellsAt) = (null, Old); // the next driver is warned again
        // AuthorityChanged calls this before OnEngineValuesChanged, whose first run writes this
        // byte to the telemetry. Without the copy, a peer new to the car would replace the worn
        // condition with its own value.
        if (IsTelemetryReadable) carValuesManager.OilConditionByte = Telemetry.OilCondition;
    }

    void Seed(byte condition)
    {
        // The telemetry already holds this condition when Seed is called, so it counts as
        // published.
        _runtimeOilCondition = _lastPublishedOilCondition = carValuesManager.OilConditionByte = condition;
        ApplyPerformance(condition);
    }

    // ---- wearing

    protected override void NetworkTick()
    {
        if (GameState.IsInMenu || !_initialized || !IsICE || !HasAuthorityState) return;
        if (_runtimeOilCondition == null) Seed(Telemetry.OilCondition);
        // Comes before the ignition check, so the driver is warned with the engine off too.
        WarnWhenOld(_runtimeOilCondition!.Value);
        if (!carManager.IsIgnitionOn) return;
        float load = Maths.Clamp01((Telemetry.RPM - _idleRpm) * _invRpmRange);
        // At redline 125 steps an hour, one every 28.8 s; at idle a tenth of that, one every 288
        // s. Half load gives 0.1 + 0.9 × 0.5 = 0.55, or about 69 an hour.
        _byteRemainder += MathF.Max(redlineBytesPerHour, 0) * (idleToRedlineRatio + (1 - idleToRedlineRatio) * load) / 3600 * Clock.FixedStep;
        int whole = (int)_byteRemainder;
        if (whole < 1) return;
        _byteRemainder -= whole;
        byte condition = (byte)Math.Max(_runtimeOilCondition.Value - whole, 0);
        // Only oil that is already at 0 gets here unchanged; it needs no saving or publishing.
        if (condition == _runtimeOilCondition) return;
        _runtimeOilCondition = carValuesManager.OilConditionByte = condition;
        carValuesManager.MaybeAutoSaveOil();
        // On a flat stretch of the curve the modifier stays the same and need not be combined
        // again.
        if (!Maths.Approximately(EvaluatePerformance(condition), _lastAppliedPerformance)) ApplyPerformance(condition);
        Publish(condition, force: false);
    }

    /// <summary>No gauge shows the oil, so without a warning the driver would not know why the car is slow.</summary>
    void WarnWhenOld(byte condition)
    {
        if (condition > Old) tellsAt = Old;
        else if (condition <= tellsAt && IsDrivenHere && NotificationPanel.Instance is NotificationPanel { Current: null } panel)
        {
            // Counts down from the condition at which the notice was shown: 76, then 51, 26 and 1.
            // If another notice holds the panel until 70, this one waits and the next is due at
            // 45.
            tellsAt = condition - TellsEvery;
            // Fresh oil or a change of authority sets tellsAt back to Old, which ends the notice
            // early.
            panel.Show(NotificationType.NotificationTime1, "NEEDS OIL", "Old oil costs power. Have it changed.", NotificationIcon.Warning, 5,
                isOpen: () => IsDrivenHere && tellsAt < Old);
        }
    }

    void ApplyPerformance(byte condition) =>
        carManager.SetPerformanceModifier(PerformanceKey, _lastAppliedPerformance = EvaluatePerformance(condition));

    void Publish(byte condition, bool force)
    {
        if (!Telemetry.CanWriteState) return;
        int change = Math.Abs(condition - _lastPublishedOilCondition);
        // After 200 was published, 199 to 197 stay local and 196 goes out. The two ends go out at
        // once, so that peers see fully worn or fresh oil exactly.
        bool isDue = change >= NetworkOilPublishThresholdSteps || condition is 0 or 255 && change > 0;
        if (force || isDue) Telemetry.OilCondition = _lastPublishedOilCondition = condition;
    }

    // ---- changing the oil

    public void ChangeOilFull() => SetOilConditionByte(255, saveImmediately: true);

    /// <summary>
    /// Clamping first keeps the cast within a byte: 1.2 becomes 255 and −0.5 becomes 0.
    /// </summary>
    public void SetOilCondition01(float oil01, bool saveImmediately) =>
        SetOilConditionByte((byte)Maths.RoundToInt(Maths.Clamp01(oil01) * 255), saveImmediately);

    /// <summary>May be called on any peer; the one that simulates the car applies it.</summary>
    public void SetOilConditionByte(byte oilCondition, bool saveImmediately)
    {
        if (!IsICE) return;
        if (HasAuthorityState) Change(oilCondition, saveImmediately);
        else if (HasSpawned) RPC_RequestSetOilCondition(oilCondition, saveImmediately);
        else
        {
            // Not spawned yet, so the value waits in the car values, from which the first seeding
            // takes it.
            carValuesManager.OilConditionByte = oilCondition;
            Save(saveImmediately);
        }
    }

    void Change(byte condition, bool saveImmediately)
    {
        // Compares with the telemetry while this peer has not seeded its own value yet.
        if (condition != (_runtimeOilCondition ?? Telemetry.OilCondition))
        {
            _runtimeOilCondition = carValuesManager.OilConditionByte = condition;
            Publish(condition, force: true);
            ApplyPerformance(condition);
            Save(saveImmediately);
        }
        else if (saveImmediately) carValuesManager.SaveOilStateOnly();
    }

    void Save(bool immediately)
    {
        if (immediately) carValuesManager.SaveOilStateOnly();
        else carValuesManager.MaybeAutoSaveOil();
    }

    /// <summary>Accepted only from the driver, and only for better oil.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestSetOilCondition(byte oilCondition, bool saveImmediately, CallInfo call)
    {
        if (!IsICE || !HasAuthorityState || !VehicleTuningAccess.IsDriverSource(carManager.vehicleManager, call.Sender)) return;
        // Equal oil passes as well: Change then alters nothing but still saves if asked to.
        if (oilCondition >= (_runtimeOilCondition ?? Telemetry.OilCondition)) Change(oilCondition, saveImmediately);
    }
}
