/*
 * Decides when the automatic gearbox shifts, and in which direction. ChooseGear first refreshes
 * the style and the torque table, because all later steps read them. It then turns pedals and
 * speed into a Wish, lets FindBestGear compare the gears, and corrects the result for coasting,
 * wheelspin and the limiter. ShiftTowards has the last word: it checks delays and hysteresis, then
 * moves one gear at most. The previous speed and the last shift are remembered between calls.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>
/// Choice of gear. The pedals set a target rpm. Each gear near the current one gets a cost: how far it would be from the target, plus penalties for rpm
/// that are too low or too high. The cheapest gear wins, if it is better by enough.
/// </summary>
public sealed partial class Transmission
{
    const float MIN_UPSHIFT_RPM = 2000, COAST_HOLD_RPM = 2500;
    const float LIMITER_HEADROOM_RPM = 250;
    const float LimiterGas = 0.2f, WHEELSPIN_GAS_THRESHOLD = 0.1f;
    const int MAX_GEAR_SCAN_STEP = 2;
    const float SHIFT_REVERSAL_DELAY = 0.7f; // seconds before it may shift back again
    const float DownshiftRoom = 0.15f; // share of the rpm that a downshift uphill leaves free; with less it would have to shift up again at once

    // kickdown: above 80 % gas, every style revs higher
    const float KickdownTarget = 0.82f, KickdownFloor = 0.5f; // shares of the highest rpm
    /// <summary>
    /// At full gas, these values and the two shares above replace those of the style; only the
    /// penalty for low rpm stays the style's own.
    /// </summary>
    const float KickdownSafeMargin = 200, KickdownShiftPenalty = 35, KickdownLimiterPenalty = 9;

    const float OverrevPenalty = 100000, OverrevPenaltyPerRpm = 200;

    float _currentDecelIntent; // 0 to 1
    /// <summary>
    /// Speed at the previous call, from which ReadPedals derives the acceleration.
    /// </summary>
    float _prevSpeedAbsMps;

    /// <summary>What the pedals currently ask for: target rpm, limits and penalties.</summary>
    readonly record struct Wish(
        float TargetRpm, float FloorRpm, float SafeDownshiftRpm, float ShiftPenalty, float LimiterPenalty, float LimiterStart, float Gas);

    void ChooseGear(float since)
    {
        if (gearRatiosInternal.Length == 0 || IsShifting) return;
        RefreshStyle(force: false);
        RefreshTorqueTable(force: false);

        // Needs a combustion engine: without iceEngineCalculator this line throws.
        float engineRpm = iceEngineCalculator!.PhysicsRPM;
        float limiter = iceEngineCalculator.revLimiterThreshold > 0 ? iceEngineCalculator.revLimiterThreshold : ENGINE_MAX_RPM;
        // Upshifts are pressed for a little before the limiter: at 7000 rpm from 6750.
        var wish = ReadPedals(MathF.Max(ENGINE_MIN_RPM + 1, limiter - LIMITER_HEADROOM_RPM), since);
        float rpm = Math.Clamp(engineRpm, ENGINE_MIN_RPM, ENGINE_MAX_RPM);
        int target = FindBestGear(rpm, wish);

        bool isSpinning = wish.Gas > WHEELSPIN_GAS_THRESHOLD && DoDrivenWheelsSpin();
        bool isAtLimiter = engineRpm >= wish.LimiterStart;
        // && binds first: either high revs without gas, or a clear wish to slow down at whatever
        // rpm.
        bool isCoasting = rpm > COAST_HOLD_RPM && wish.Gas <= 0.001f || _currentDecelIntent > decelIntentThreshold;
        // Forbids upshifts but still allows downshifts. Spinning wheels raise the rpm without the
        // car going faster, so an upshift would follow a false speed.
        if (isCoasting || isSpinning) target = Math.Min(target, currentGear);
        // Comes after the cap above on purpose of order: at the limiter with gas, an upshift wins
        // even over a coasting verdict.
        if (!isSpinning && isAtLimiter && wish.Gas > LimiterGas && currentGear < gearRatiosInternal.Length) target = Math.Max(target, currentGear + 1);
        if (target != currentGear) ShiftTowards(target, rpm, wish, isAtLimiter, isSpinning);
    }

    // ---- what the driver wants

    Wish ReadPedals(float limiterStart, float since)
    {
        float gas = Maths.Clamp01(carManager.gasInput), brake = Maths.Clamp01(InputManager.BrakeInput);
        var telemetry = carManager.carInternalState;
        float speed = telemetry.HasSpawned ? telemetry.Speed : 0;
        // since is the time since the previous call in seconds and must be above 0.
        float acceleration = (speed - _prevSpeedAbsMps) / since;
        _prevSpeedAbsMps = speed;

        // 0 up to 80 % gas, 0.5 at 90 %, 1 at full gas.
        float kickdown = Maths.Clamp01((gas - 0.8f) * 5);
        float accelTarget = Maths.Lerp(_accelTargetRpm, KickdownTarget * ENGINE_MAX_RPM, kickdown);
        float accelFloor = Maths.Lerp(_accelFloorRpm, KickdownFloor * ENGINE_MAX_RPM, kickdown);

        // Lifting off counts as braking only if the car really slows: nothing below 2 m/s, full
        // weight from 8 m/s. Without gas, at 5 m/s and half of _aRef, this is 0.5 * 0.5 = 0.25.
        float slowing = (1 - gas) * Maths.Clamp01((speed - 2) / 6) * Maths.Clamp01(-acceleration / _aRef);
        _currentDecelIntent = MathF.Max(slowing, brake);
        // The sign picks the accelerating or the slowing values, the strength how far to move
        // there from cruising. Comfort at 7000 rpm with half gas and no slowing: halfway from 2100
        // to 4970, so 3535.
        float intent = Math.Clamp(gas - _currentDecelIntent, -1, 1), strength = MathF.Abs(intent);
        return new(
            TargetRpm: Maths.Lerp(_cruiseTargetRpm, intent >= 0 ? accelTarget : _decelTargetRpm, strength),
            FloorRpm: Maths.Lerp(_cruiseFloorRpm, intent >= 0 ? accelFloor : _decelFloorRpm, strength),
            SafeDownshiftRpm: Maths.Lerp(_safeDownshiftRpmBase, ENGINE_MAX_RPM - KickdownSafeMargin, kickdown),
            ShiftPenalty: Maths.Lerp(_shiftPenaltyBase, KickdownShiftPenalty, kickdown),
            LimiterPenalty: Maths.Lerp(_limiterPenaltyPerRpmBase, KickdownLimiterPenalty, kickdown),
            limiterStart, gas);
    }

    bool DoDrivenWheelsSpin()
    {
        foreach (var axle in carManager.axles)
            if (axle.isPowered && (axle.leftWheel.SkidsForward || axle.rightWheel.SkidsForward)) return true;
        return false;
    }

    // ---- the cheapest gear

    int FindBestGear(float rpm, in Wish wish)
    {
        int current = currentGear;
        float ratio = GetGearRatio(current);
        // Neutral and reverse are left alone, and the division below needs a ratio other than 0.
        if (current < 1 || ratio == 0) return current;

        // Road speed stays the same across a shift, so rpm scales with the ratio: 6000 rpm at
        // ratio 2 becomes 4500 at ratio 1.5.
        float shaftSpeed = rpm / ratio, wheelTorque = ratio * EvaluateTorqueFast(rpm);
        int best = current;
        // The current gear pays no shift penalty, so another gear must be better by more than that
        // penalty.
        float lowest = Cost(rpm, wish);
        int last = Math.Min(gearRatiosInternal.Length, current + MAX_GEAR_SCAN_STEP);
        for (int gear = Math.Max(current - MAX_GEAR_SCAN_STEP, 1); gear <= last; gear++)
        {
            float predicted = shaftSpeed * GetGearRatio(gear);
            if (gear == current || gear > current && predicted < MIN_UPSHIFT_RPM) continue;
            if (predicted < ENGINE_MIN_RPM || predicted > ENGINE_MAX_RPM) continue;
            if (gear < current && GetGearRatio(gear) * EvaluateTorqueFast(predicted) <= wheelTorque) continue; // the lower gear would not pull harder
            float cost = ComputeGearCost(predicted, gear < current, wish);
            if (cost < lowest) (lowest, best) = (cost, gear);
        }
        return best;
    }

    float ComputeGearCost(float predictedRpm, bool isDownshift, in Wish wish)
    {
        // Too fast a downshift is priced out rather than skipped: 10 rpm above the safe limit
        // costs 100000 + 2000.
        float overrev = isDownshift ? predictedRpm - wish.SafeDownshiftRpm : 0;
        return wish.ShiftPenalty + Cost(predictedRpm, wish) + (overrev > 0 ? OverrevPenalty + OverrevPenaltyPerRpm * overrev : 0);
    }

    /// <summary>
    /// In rpm. With target 4000, floor 2500 and a low-rpm penalty of 1.35, an engine at 2000 costs
    /// 2000 + 500 * 1.35 = 2675. Without gas, the limiter term vanishes.
    /// </summary>
    float Cost(float rpm, in Wish wish) =>
        MathF.Abs(rpm - wish.TargetRpm)
        + MathF.Max(wish.FloorRpm - rpm, 0) * _lugPenaltyPerRpm
        + MathF.Max(rpm - wish.LimiterStart, 0) * wish.LimiterPenalty * wish.Gas;

    // ---- the change itself, one gear at a time

    void ShiftTowards(int target, float rpm, in Wish wish, bool isAtLimiter, bool isSpinning)
    {
        double sinceLast = Clock.Time - _lastShiftTime;
        if (sinceLast <= _currentShiftDelay) return;
        int direction = Math.Sign(target - currentGear);
        // Judges the neighbouring gear, not the target, since a target two gears away is reached
        // by separate shifts, each decided anew.
        float predicted = rpm / GetGearRatio(currentGear) * GetGearRatio(currentGear + direction);
        // Such an upshift skips the hysteresis, the ground check and the reversal delay, but not
        // the shift delay above.
        bool isLimiterUpshift = direction > 0 && isAtLimiter && wish.Gas > LimiterGas;
        bool isWanted = direction < 0 ? WantsDownshift(rpm, predicted, wish)
            : !isSpinning && (isLimiterUpshift ? predicted > ENGINE_MIN_RPM : WantsUpshift(rpm, predicted, wish));
        bool changesItsMind = direction == -_lastShiftDirection && sinceLast < SHIFT_REVERSAL_DELAY;
        if (!isWanted || changesItsMind && !isLimiterUpshift) return;
        ShiftToGear(currentGear + direction);
        (_lastShiftTime, _lastShiftDirection) = (Clock.Time, direction);
    }

    bool WantsUpshift(float rpm, float predicted, in Wish wish)
    {
        // In Comfort at 7000 rpm, a climb that takes 0.3 of the power raises the target by 0.3 *
        // 2870 = 861 rpm, which delays the upshift.
        float target = wish.TargetRpm + ClimbShare(predicted) * (_accelTargetRpm - _cruiseTargetRpm); // the climb counts like gas
        return carManager.wheelsGrounded && !carManager.isLaunchCoupling && predicted >= MIN_UPSHIFT_RPM
            && MathF.Abs(predicted - target) + upshiftHysteresisRpm < MathF.Abs(rpm - target);
    }

    /// <summary>
    /// A safe limit of 6550 falls to 5567.5 uphill once the climb takes 15 % or more. Below that
    /// limit, either too low an rpm or a clear gain towards the target is enough.
    /// </summary>
    bool WantsDownshift(float rpm, float predicted, in Wish wish) =>
        predicted <= wish.SafeDownshiftRpm * (1 - MathF.Min(ClimbShare(predicted), DownshiftRoom))
        && (rpm < wish.FloorRpm || MathF.Abs(predicted - wish.TargetRpm) + downshiftHysteresisRpm < MathF.Abs(rpm - wish.TargetRpm));

    /// <summary>The share of the engine's power at this rpm that the climb takes. Without it, cars would shift to and fro uphill.</summary>
    float ClimbShare(float rpm)
    {
        var body = carManager.carRigidbody;
        // 1500 kg rising at 2 m/s need about 29 kW; an engine giving 300 N·m at 3000 rpm has about
        // 94 kW, so the share is 0.31. Downhill counts as 0, and the share can exceed 1.
        float climbing = body.Mass * PhysicsWorld.Gravity * MathF.Max(body.Velocity.Y, 0); // W
        return climbing / MathF.Max(EvaluateTorqueFast(rpm) * rpm * MathF.Tau / 60, 1);
    }

    // ---- the engine's torque as a table

    const float TORQUE_LUT_STEP_RPM = 25;

    float[]? _torqueLut;
    Curve? _cachedTorqueCurve;

    void RefreshTorqueTable(bool force)
    {
        var curve = engineCalculator.TorqueCurve;
        // Only the curve is compared, so new rpm limits with the same curve need force.
        if (!force && curve == _cachedTorqueCurve && _torqueLut is not null) return;
        _cachedTorqueCurve = curve;
        _torqueLut = null;
        if (curve is null || ENGINE_MIN_RPM >= ENGINE_MAX_RPM) return;
        // A range of 6000 rpm makes 240 steps and 241 entries; the last is read exactly at
        // ENGINE_MAX_RPM, even if the range is no multiple of 25.
        int last = Maths.CeilToInt((ENGINE_MAX_RPM - ENGINE_MIN_RPM) / TORQUE_LUT_STEP_RPM);
        _torqueLut = new float[last + 1];
        for (int i = 0; i <= last; i++) _torqueLut[i] = curve.Evaluate(MathF.Min(ENGINE_MIN_RPM + TORQUE_LUT_STEP_RPM * i, ENGINE_MAX_RPM));
    }

    float EvaluateTorqueFast(float rpm)
    {
        if (_torqueLut is not { } table) return engineCalculator.EvaluateTorque(rpm);
        // With a lowest rpm of 1000, 1060 rpm gives 2.4: 60 % of entry 2 and 40 % of entry 3.
        float at = (rpm - ENGINE_MIN_RPM) / TORQUE_LUT_STEP_RPM;
        int low = (int)at;
        // Covers everything below the table and also its first 25 rpm, which are not interpolated.
        if (low < 1) return table[0];
        return low >= table.Length - 1 ? table[^1] : float.Lerp(table[low], table[low + 1], at - low);
    }
}
