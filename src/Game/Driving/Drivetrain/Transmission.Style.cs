/*
 * Holds the tuning of each shift style and scales it to the engine in use. GetConfig gives the raw
 * numbers, mostly shares of the highest rpm, and RefreshStyle turns them into the rpm fields that
 * the gear choice reads. ChooseGear calls RefreshStyle first each time, so a new style or engine
 * takes effect at the next choice.
 */
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>Shift styles of the gearbox, from low revs (Eco) to high revs (Track).</summary>
public sealed partial class Transmission
{
    public enum ShiftStyle { Eco, Comfort, Sport, Race, Track }

    public readonly record struct ShiftStyleConfig(
        float aRef, // m/s²; slowing down this hard counts as fully intended
        float cruiseTargetFrac, float accelTargetFrac, float decelTargetFrac, // shares of the engine's highest speed
        float cruiseFloorFrac, float accelFloorFrac, float decelFloorFrac,
        float safeDownshiftMarginRpm,
        float shiftPenalty, // another gear must be better by this many rpm
        float lugPenaltyPerRpm, float limiterPenaltyPerRpm);

    /// <summary>
    /// From Eco down to Track, targets, floors and the limiter penalty rise, while aRef, the
    /// downshift margin, the shift penalty and the low-rpm penalty fall. Keep that order when
    /// tuning; the arguments are positional.
    /// </summary>
    static readonly ShiftStyleConfig EcoConfig = new(3, 0.25f, 0.65f, 0.4f, 0.18f, 0.25f, 0.25f, 500, 100, 1.5f, 4);
    static readonly ShiftStyleConfig ComfortConfig = new(2.5f, 0.3f, 0.71f, 0.48f, 0.2f, 0.27f, 0.28f, 450, 95, 1.35f, 5);
    static readonly ShiftStyleConfig SportConfig = new(1.6f, 0.35f, 0.78f, 0.6f, 0.23f, 0.3f, 0.34f, 350, 70, 1.15f, 6);
    static readonly ShiftStyleConfig RaceConfig = new(1.2f, 0.45f, 0.8f, 0.65f, 0.35f, 0.4f, 0.45f, 250, 50, 1, 8);
    static readonly ShiftStyleConfig TrackConfig = new(0.9f, 0.55f, 0.82f, 0.72f, 0.45f, 0.5f, 0.55f, 150, 30, 0.8f, 10);

    /// <summary>
    /// Eco also serves values outside the enum.
    /// </summary>
    public static ShiftStyleConfig GetConfig(ShiftStyle style) => style switch
    {
        ShiftStyle.Comfort => ComfortConfig,
        ShiftStyle.Sport => SportConfig,
        ShiftStyle.Race => RaceConfig,
        ShiftStyle.Track => TrackConfig,
        _ => EcoConfig,
    };

    // ---- the style scaled to this engine

    ShiftStyle _cachedShiftStyle;
    /// <summary>
    /// Starts at 0, so the first refresh goes through even for Eco, which equals the cached style's
    /// default.
    /// </summary>
    float _cachedEngineMaxRpm;
    float _aRef;
    float _cruiseTargetRpm, _accelTargetRpm, _decelTargetRpm;
    float _cruiseFloorRpm, _accelFloorRpm, _decelFloorRpm;
    float _safeDownshiftRpmBase, _shiftPenaltyBase, _lugPenaltyPerRpm, _limiterPenaltyPerRpmBase;

    void RefreshStyle(bool force)
    {
        if (!force && shiftStyle == _cachedShiftStyle && Maths.Approximately(ENGINE_MAX_RPM, _cachedEngineMaxRpm)) return;
        (_cachedShiftStyle, _cachedEngineMaxRpm) = (shiftStyle, ENGINE_MAX_RPM);
        var style = GetConfig(shiftStyle);
        // At 7000 rpm, Comfort gets targets of 2100 for cruising, 4970 for accelerating and 3360
        // for slowing.
        float max = ENGINE_MAX_RPM;
        _aRef = style.aRef;
        (_cruiseTargetRpm, _accelTargetRpm, _decelTargetRpm) = (style.cruiseTargetFrac * max, style.accelTargetFrac * max, style.decelTargetFrac * max);
        (_cruiseFloorRpm, _accelFloorRpm, _decelFloorRpm) = (style.cruiseFloorFrac * max, style.accelFloorFrac * max, style.decelFloorFrac * max);
        // The margin is in rpm, not a share: at 7000, Eco allows downshifts up to 6500 and Track
        // up to 6850.
        _safeDownshiftRpmBase = max - style.safeDownshiftMarginRpm;
        (_shiftPenaltyBase, _lugPenaltyPerRpm, _limiterPenaltyPerRpmBase) = (style.shiftPenalty, style.lugPenaltyPerRpm, style.limiterPenaltyPerRpm);
    }
}
