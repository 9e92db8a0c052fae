/*
 * Turns the local player's driving into a score for the objective of the current round. Each
 * physics step follows the car in use, clears the measurements if the round is new, lets ScoreFor
 * measure and passes the result to Submit, which hands only improvements to RoomFlash. Crashes
 * arrive between steps through OnImpact, and props, speed traps, flips and drift combos through
 * the static Notify methods. The values in round and the static counters belong to one round and
 * are cleared together in BeginRound.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;
using static Kestrava.Game.Roadside.Challenge.RoomFlash;

namespace Kestrava.Game.Roadside.Challenge;

/// <summary>Measures how the local player drives, and reports every improvement to the room's challenge.</summary>
public sealed class RoomFlashReporter : Component
{
    const float DamageMinImpact = 2.5f; // m/s along the normal of the contact
    const float ReverseMinSpeed = 1, NoBrakeMinSpeed = 20, ConstantMinSpeed = 12, ConstantSpeedBand = 2; // m/s
    const float BrakePressedThreshold = 0.05f;

    /// <summary>What was measured in the current round so far.</summary>
    struct Round
    {
        public int bestScore, damageScore, spins;
        public float reverseDistance, noBrakeDistance, noDamageDistance; // metres
        public float airtime, constantTimer; // s
        public float constantReference; // m/s
        public float spinAccum; // degrees
        /// <summary>
        /// Null until the first measurement, so that the direction the car faces at the start does
        /// not count as a turn.
        /// </summary>
        public float? lastYaw;
    }

    /// <summary>
    /// Static, so that the Notify methods work without a reference to this component. They also
    /// count between rounds, which is why BeginRound must clear them.
    /// </summary>
    static int _breakProps, _speedTraps, _flips, _bestDriftCombo;

    CarManager? _carManager;
    int _lastRoundId = -1;
    Round round;

    public static void NotifyBreakProp() => _breakProps++;
    public static void NotifySpeedTrap() => _speedTraps++;
    public static void NotifyFlip() => _flips++;
    public static void NotifyDriftCombo(int finalPoints) => _bestDriftCombo = Math.Max(_bestDriftCombo, finalPoints);

    protected override void Disabled() => Watch(null);

    protected override void PhysicsStep()
    {
        Watch(VehicleManager.UsedInstance != null ? VehicleManager.UsedInstance.carManager : null);
        if (Instance == null) _lastRoundId = -1; // the next room counts its rounds from 1 again
        if (_carManager == null || !IsRoundActive) return;
        if (Instance!.RoundId != _lastRoundId) BeginRound();
        Submit(ScoreFor(Instance.Objective, _carManager, _carManager.carRigidbody));
    }

    static bool IsRoundActive => Instance != null && Instance.HasSpawned && Instance.State == FlashState.Active;

    /// <summary>
    /// Moves the event handlers from the old car to the new one. The early return makes it cheap to
    /// call in every step and keeps a car from being subscribed twice; null only detaches.
    /// </summary>
    void Watch(CarManager? car)
    {
        if (ReferenceEquals(car, _carManager)) return;
        if (_carManager is CarManager old)
        {
            old.OnCarCollision -= OnImpact;
            old.carRolloverRecovery.OnRolled -= NotifyFlip;
        }
        _carManager = car;
        if (car == null) return;
        car.OnCarCollision += OnImpact;
        car.carRolloverRecovery.OnRolled += NotifyFlip;
    }

    void BeginRound()
    {
        _lastRoundId = Instance!.RoundId;
        round = default;
        _breakProps = _speedTraps = _flips = _bestDriftCombo = 0;
    }

    /// <summary>
    /// Several cases add one step of time or distance to round, so this must run just once per
    /// physics step. The result may fall, for example to 0 when a drift ends, because Submit keeps
    /// the best.
    /// </summary>
    int ScoreFor(FlashObjective objective, CarManager car, Rigidbody body)
    {
        var travel = body.Velocity with { Y = 0 };
        float speed = travel.Length(), metres = speed * Clock.FixedStep;
        switch (objective)
        {
            case FlashObjective.TopSpeed:
                var telemetry = car.carInternalState;
                return Maths.FloorToInt((telemetry.HasSpawned ? telemetry.Speed : speed) * UnitSettingsUtility.MsToKph);
            case FlashObjective.CarDamage: return round.damageScore;
            case FlashObjective.BreakProps: return _breakProps;
            case FlashObjective.SpeedTrap: return _speedTraps;
            case FlashObjective.Flips: return _flips;
            case FlashObjective.DriftCombo: return _bestDriftCombo;
            case FlashObjective.Drift:
                return car.driftDetector.IsDrifting ? Maths.FloorToInt(car.driftDetector.CurrentDriftDistance) : 0;
            case FlashObjective.Jump: return IsAirborne(car) ? Maths.FloorToInt(car.jumpDetector.CurrentAirDistance) : 0;
            case FlashObjective.Airtime:
                // Landing clears the time, while lying on the body or being kinematic only pauses
                // it. The score is in tenths of a second, so 2.34 s gives 23.
                if (!IsAirborne(car)) round.airtime = 0;
                else if (!car.jumpDetector.LiesOnBody && !body.IsKinematic) round.airtime += Clock.FixedStep;
                return Maths.RoundToInt(round.airtime * 10);
            case FlashObjective.NoDamageDistance: return Maths.FloorToInt(round.noDamageDistance += metres);
            case FlashObjective.NoBrakeDistance:
                bool rolls = speed >= NoBrakeMinSpeed && InputManager.BrakeInput < BrakePressedThreshold;
                // Braking or dropping below the minimum speed starts the distance again from 0.
                return Maths.FloorToInt(round.noBrakeDistance = rolls ? round.noBrakeDistance + metres : 0);
            case FlashObjective.ReverseDistance:
                // The dot product is the speed along the car's nose, negative in reverse. Driving
                // forwards adds nothing but keeps the metres so far.
                if (Vector3.Dot(travel, Maths.SafeNormalize(body.Forward with { Y = 0 })) < -ReverseMinSpeed) round.reverseDistance += metres;
                return Maths.FloorToInt(round.reverseDistance);
            case FlashObjective.ConstantSpeed: return Maths.RoundToInt(HoldSpeed(speed) * 10);
            case FlashObjective.Spins: return CountSpins(Maths.ToEuler(body.Rotation).Y);
            default: return 0;
        }
    }

    static bool IsAirborne(CarManager car) => car.jumpDetector.IsAirborne;

    float HoldSpeed(float speed)
    {
        // Compares with the speed at which the hold began, not with the last step, so a slow drift
        // cannot go on unnoticed. From a reference of 20 m/s, 21.9 still counts, while 22.1
        // restarts the timer and becomes the new reference.
        if (speed >= ConstantMinSpeed && MathF.Abs(speed - round.constantReference) <= ConstantSpeedBand) return round.constantTimer += Clock.FixedStep;
        round.constantReference = speed;
        return round.constantTimer = 0;
    }

    /// <summary>Counts whole turns. Turning back undoes one that was begun.</summary>
    int CountSpins(float yaw)
    {
        round.spinAccum += Maths.DeltaAngle(round.lastYaw ?? yaw, yaw);
        round.lastYaw = yaw;
        if (MathF.Abs(round.spinAccum) < 360) return round.spins;
        // Takes off one turn and keeps the rest: 365 degrees counts one spin and leaves 5, and
        // -365 leaves -5.
        round.spinAccum -= MathF.Sign(round.spinAccum) * 360;
        return ++round.spins;
    }

    void OnImpact(in Contact contact)
    {
        if (!IsRoundActive || contact.Points.Length == 0) return;
        float impact = MathF.Abs(Vector3.Dot(contact.Points[0].Normal, contact.RelativeVelocity));
        if (impact < DamageMinImpact) return;
        // A hard enough hit ends the clean distance whatever the objective; the best already
        // reported stays in bestScore.
        round.noDamageDistance = 0;
        if (Instance!.Objective != FlashObjective.CarDamage) return;
        // Ten points for each m/s, rounded down: an impact of 3.27 m/s adds 32.
        round.damageScore += Maths.FloorToInt(impact * 10);
        Submit(round.damageScore);
    }

    void Submit(int score)
    {
        // Without a signed-in account bestScore stays as it is, so the score can still be sent in
        // a later step.
        if (score <= round.bestScore || UserDetails.Instance?.Account is not { UserId: { Length: > 0 } user } account) return;
        round.bestScore = score;
        Instance!.TrySubmitLocalScore(score, user, string.IsNullOrEmpty(account.Username) ? "Player" : account.Username);
    }
}
