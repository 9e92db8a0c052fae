/*
 * Turns the events of one bound car into camera effects. BindCarManager moves the subscriptions
 * from the old car to the new. Crashes and prop hits meet in AddImpactShake, which scales and
 * limits them before they reach the host, while bumps go to it directly. Nitro switches the host's
 * effect and sets a flag, from which UpdateNitroFovBoost eases the extra field of view.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Game.Cameras;

// Camera effects for the car's crashes, bumps and nitro.
public sealed partial class VehicleCameraMode
{
    const float IMPACT_SHAKE_COOLDOWN = 0.12f; // s

    public bool triggerImpactShake = true;
    public float impactShakeMinSpeed = 2, impactShakeMaxSpeed = 25; // m/s
    public float propImpactShakeScale = 0.3f;
    public int propShakeLayers = 1 << Layers.Prop;
    public bool triggerBumpShake = true, bumpShakeLogs;
    public bool triggerNitroEffects = true;
    public float nitroFovBoost = 8, nitroFovSmoothIn = 0.2f, nitroFovSmoothOut = 0.4f; // degrees, s

    double lastImpactShakeTime = -999;
    bool nitroIsActive;
    float currentNitroFovBoost, nitroFovVel;

    /// <summary>Subscribes to the events of another car, or of none.</summary>
    public void BindCarManager(CarManager? newCarManager)
    {
        // Binding the same car again must not go through the steps below, as they would switch off
        // a nitro effect that is still running.
        if (ReferenceEquals(newCarManager, carManager)) return;
        if (carManager is CarManager old)
        {
            old.OnCarCollision -= OnCarCollision;
            old.OnPropImpact -= OnPropImpact;
            // The old car's parts are checked for null one by one; a new car must have all three
            // set, as they are used unchecked below.
            if (old.motionSync is MotionSync oldMotion) oldMotion.Jumped -= StartAnew;
            if (old.nitroSystem is NitroSystem oldNitro) oldNitro.OnNitroActiveChanged -= OnNitroChanged;
            if (old.wheelBumpDetector is WheelBumpDetector oldWheels) oldWheels.OnWheelBump -= OnWheelBump;
            OnNitroChanged(false); // the old car's nitro may still be active
        }
        carManager = newCarManager;
        if (carManager == null) return;
        carManager.OnCarCollision += OnCarCollision;
        carManager.OnPropImpact += OnPropImpact;
        carManager.motionSync.Jumped += StartAnew;
        carManager.nitroSystem.OnNitroActiveChanged += OnNitroChanged;
        carManager.wheelBumpDetector.OnWheelBump += OnWheelBump;
    }

    void ClearEffects()
    {
        lastImpactShakeTime = -999;
        nitroIsActive = false;
        currentNitroFovBoost = nitroFovVel = currentLeanRoll = leanRollVel = 0;
    }

    void OnCarCollision(in Contact contact)
    {
        if (!triggerImpactShake || host == null || contact.Points.Length == 0) return;
        // Only the speed along the contact's normal counts, so scraping along a wall shakes
        // little: 20 m/s at 30 degrees to the surface gives 10.
        float speed = MathF.Abs(Vector3.Dot(contact.Points[0].Normal, contact.RelativeVelocity));
        bool isProp = (propShakeLayers >> contact.Other.Object.Layer & 1) != 0;
        AddImpactShake(speed, isProp ? propImpactShakeScale : 1);
    }

    void OnPropImpact(CarManager.CarPropImpactEvent impact)
    {
        if (triggerImpactShake && host != null) AddImpactShake(impact.impactSpeed, propImpactShakeScale);
    }

    void AddImpactShake(float speed, float scale)
    {
        // Car and prop impacts share one cooldown, and only a shake that was passed on starts it.
        if (scale <= 0 || speed <= impactShakeMinSpeed || Clock.Time - lastImpactShakeTime < IMPACT_SHAKE_COOLDOWN) return;
        float range = MathF.Max(impactShakeMaxSpeed, impactShakeMinSpeed + 0.01f) - impactShakeMinSpeed;
        // With the default speeds, 13.5 m/s gives (13.5 − 2) / 23 = 0.5, or 0.15 for a prop. The
        // range is at least about 0.01, so equal speed limits do not divide by zero.
        float strength = Maths.Clamp01((speed - impactShakeMinSpeed) / range) * scale;
        if (strength <= 0) return;
        host!.AddCrashShake(strength);
        host.AddCrashVolumeEffect(strength);
        lastImpactShakeTime = Clock.Time;
    }

    public void OnWheelBump(float intensity)
    {
        if (bumpShakeLogs) Engine.Log.Info($"[BumpShake] OnWheelBump intensity={intensity:F2} triggerBump={triggerBumpShake} unifiedCam={host != null}");
        if (triggerBumpShake && host != null) host.AddBumpShake(intensity);
    }

    void OnNitroChanged(bool isActive)
    {
        if (!triggerNitroEffects) return;
        nitroIsActive = isActive;
        if (host != null) host.SetNitroEffect(isActive);
    }

    void UpdateNitroFovBoost(float deltaTime)
    {
        if (!triggerNitroEffects) return;
        float target = nitroIsActive ? nitroFovBoost : 0;
        // Without elapsed time the boost takes its target at once. Otherwise it rises and falls
        // with separate smoothing times, 0.2 s in and 0.4 s out by default.
        currentNitroFovBoost = deltaTime <= 0 ? target
            : Damp(currentNitroFovBoost, target, ref nitroFovVel, nitroIsActive ? nitroFovSmoothIn : nitroFovSmoothOut, deltaTime);
    }
}
