using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.World.Spawning;

/// <summary>Detects when a car or a character on foot is under water, and requests a respawn on land.</summary>
public sealed class SubmergedRespawnDetector : Component
{
    const float OutOfWaterCheckInterval = 0.3f, NearWaterCheckInterval = 0.05f, FailedRespawnRetrySeconds = 1;

    public VehicleManager? vehicleManager;     // set for a car, which is measured by its body's box
    public CharacterManager? characterManager; // set for a character on foot
    public float submergeFraction = 0.75f;     // share of the body's height that must be under water

    GameSpawner? _subscribedSpawner;
    bool _waitingForRespawnFinish;
    double _nextCheckTime;
    Vector3 low, high; // corners of the car's body, in its own axes

    protected override void Started()
    {
        if (vehicleManager == null) return;
        foreach (var hull in vehicleManager.vehicleRigidbody!.Colliders)
            if (hull is ConvexCollider { IsTrigger: false } body)
                foreach (var point in body.Points) (low, high) = (Vector3.Min(low, point), Vector3.Max(high, point));
    }

    protected override void Enabled() => Subscribe();

    protected override void Disabled()
    {
        if (_subscribedSpawner is GameSpawner spawner) spawner.OnSubmergedRespawnFinished -= HearFinished;
        _subscribedSpawner = null;
        _waitingForRespawnFinish = false;
    }

    void Subscribe()
    {
        var spawner = GameSpawner.Instance;
        if (spawner == _subscribedSpawner) return;
        if (_subscribedSpawner is GameSpawner old) old.OnSubmergedRespawnFinished -= HearFinished;
        _subscribedSpawner = spawner;
        if (spawner != null) spawner.OnSubmergedRespawnFinished += HearFinished;
    }

    void HearFinished(bool succeeded)
    {
        _waitingForRespawnFinish = false;
        if (!succeeded) _nextCheckTime = Clock.FixedTime + FailedRespawnRetrySeconds;
    }

    protected override void PhysicsStep()
    {
        if (Clock.FixedTime < _nextCheckTime) return;
        _nextCheckTime = Clock.FixedTime + OutOfWaterCheckInterval;
        if (!References.HasWaterLevel) return;
        var (bottom, line) = vehicleManager != null ? MeasureCar() : MeasureWalker();
        if (References.WaterLevelY < bottom) return;
        _nextCheckTime = Clock.FixedTime + NearWaterCheckInterval;
        if (!(References.WaterLevelY < line)) AskForRespawn(); // written so that NaN counts as sunk
    }

    /// <summary>The lowest point of the car, and the water level at which it counts as submerged, whatever its orientation.</summary>
    (float Bottom, float Line) MeasureCar()
    {
        var body = vehicleManager!.vehicleRigidbody!;
        Vector3 half = (high - low) / 2, up = Vector3.Transform(Vector3.UnitY, Quaternion.Conjugate(body.Rotation));
        float middle = body.Position.Y + Vector3.Dot(up, (low + high) / 2), reach = Vector3.Dot(Vector3.Abs(up), half);
        return (middle - reach, middle + (2 * submergeFraction - 1) * reach);
    }

    (float Bottom, float Line) MeasureWalker()
    {
        if (characterManager == null || characterManager.IsInVehicle) return (float.MaxValue, float.MaxValue);
        var capsule = characterManager.capsule;
        float foot = characterManager.Transform.Position.Y + capsule.Centre.Y - capsule.Height / 2;
        return (foot, foot + submergeFraction * capsule.Height);
    }

    void AskForRespawn()
    {
        if (_waitingForRespawnFinish) return;
        Subscribe();
        if (_subscribedSpawner == null) return;
        _waitingForRespawnFinish = true;
        if (_subscribedSpawner.TryStartSubmergedRespawn(characterManager, vehicleManager)) return;
        _waitingForRespawnFinish = false;
        _nextCheckTime = Clock.FixedTime + FailedRespawnRetrySeconds;
    }
}
