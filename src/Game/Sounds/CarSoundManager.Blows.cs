/*
 * Turns contacts and wheel slip of one car into sounds and gamepad vibration. Contacts that are
 * hard enough pass through TryPlayImpactSound, which sends a clip level by RPC_PlayImpact;
 * OnImpactSound plays the level that comes back through the car manager's event. Skids and scrapes
 * are continuous, so HearScrape only notes time and speed, and CalculateAndNetworkAudioState
 * condenses them with the wheel slip into two bytes. Bumps are played directly where they are
 * detected. ListenToBlows and StopListeningToBlows must stay mirror images, or handlers outlive
 * the component.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Sounds;

/// <summary>Sounds of skids, impacts and scrapes. Only the peer that simulates the car can detect these.</summary>
public sealed partial class CarSoundManager
{
    const float SlipFrom = 0.5f, SlipFactor = 0.5f; // m/s; a skid is audible from here on, and at full volume 2 m/s later
    const float LeastScrapeSpeed = 1.5f; // m/s along the wall
    const float LeastImpact = 2.5f, LeastSideImpact = 6; // m/s
    const float SoftestImpact = 2, ImpactRange = 23; // m/s
    const double ImpactCooldown = 0.15; // s
    const float ImpactPitchSpread = 0.2f, BumpPitchSpread = 0.12f;
    const double TogetherSeconds = 0.06;
    const float WeakestBlow = 0.35f, StrongestBump = 0.3f, BlowFelt = 0.25f, BumpFelt = 0.1f; // shares of a gamepad's full vibration; seconds

    const double ScrapeLasts = 0.12; // seconds that a scrape lasts without contact, because a body bounces along a wall

    /// <summary>
    /// Negative infinity makes the time since the last event infinite, so a new car does not scrape
    /// and its first impact is not held back by the cooldown.
    /// </summary>
    double _lastScrapeTime = double.NegativeInfinity;
    float _scrapeIntensity; // m/s
    double _lastImpactTime = double.NegativeInfinity, _lastBumpTime = double.NegativeInfinity;

    void ListenToBlows()
    {
        carManager.OnImpactSound += OnImpactSound;
        carManager.OnCarCollision += OnCarCollision;
        carManager.carContactDetector.OnCollisionStaying += HearScrape;
        carManager.OnPropImpact += OnPropImpact;
        carManager.wheelBumpDetector.OnWheelBump += OnWheelBump;
    }

    void StopListeningToBlows()
    {
        carManager.OnImpactSound -= OnImpactSound;
        carManager.OnCarCollision -= OnCarCollision;
        carManager.carContactDetector.OnCollisionStaying -= HearScrape;
        carManager.OnPropImpact -= OnPropImpact;
        carManager.wheelBumpDetector.OnWheelBump -= OnWheelBump;
    }

    // ---- skid and scrape, replicated to every peer

    public void CalculateAndNetworkAudioState()
    {
        float skid = 0;
        // The worst wheel counts, not the sum, so the result stays within 0 to 1 and fits the byte
        // below however many wheels slide.
        foreach (var axle in carManager.axles)
            foreach (var wheel in axle.Wheels) skid = MathF.Max(skid, CalculateWheelSkidIntensity(wheel));
        // With the limits 1 and 15 m/s that CarSounds sets, a scrape at 8 m/s gives 0.5 and is
        // sent as 127. It drops to 0 once no contact has renewed the time for ScrapeLasts.
        float scrape = Clock.Time - _lastScrapeTime < ScrapeLasts ? sideScrape.RatioOf(_scrapeIntensity) : 0;
        carManager.SetAudioState((byte)(skid * 255), (byte)(scrape * 255));
    }

    /// <summary>
    /// Multiplies slip by force, so a wheel must both slide and carry load to be heard. With the
    /// default limits, 6000 N sideways gives 0.5 and a slip of 1.5 m/s gives 0.5, which makes 0.25.
    /// </summary>
    public float CalculateWheelSkidIntensity(Wheel wheel)
    {
        if (!wheel.IsGrounded) return 0;
        float lateral = Maths.InverseLerp(tireSkid.latForceMin, tireSkid.latForceMax, MathF.Abs(wheel.Side.Force));
        float longitudinal = Maths.InverseLerp(tireSkid.fwdForceMin, tireSkid.fwdForceMax, MathF.Abs(wheel.Forward.Force));
        // Lengthways the slip is the tread's speed minus the road's: a wheel locked at 20 m/s
        // slips by 20, and so does one that spins at 20 m/s on the spot.
        float slip = MathF.Max(MathF.Abs(wheel.Side.Speed), MathF.Abs(wheel.AngularVelocity * wheel.Radius - wheel.Forward.Speed));
        return Maths.Clamp01((slip - SlipFrom) * SlipFactor) * MathF.Max(lateral, longitudinal);
    }

    // ---- impacts

    void OnCarCollision(in Contact contact)
    {
        if (!carManager.HasRuntimeStateAuthority || contact.Points.Length == 0) return;
        Vector3 normal = contact.Points[0].Normal, velocity = contact.RelativeVelocity;
        float into = Vector3.Dot(velocity, normal);
        bool isSide = IsSideScrape(normal);
        TryPlayImpactSound(MathF.Abs(into), isSide);
        // The first touch counts as scraping too, in addition to the contacts reported while the
        // collision lasts.
        HearScrape(contact);
    }

    /// <summary>Called for every contact, so that a car that has stopped at the wall is silent.</summary>
    void HearScrape(in Contact contact)
    {
        if (!carManager!.HasRuntimeStateAuthority || contact.Points.Length == 0) return;
        Vector3 normal = contact.Points[0].Normal, velocity = contact.RelativeVelocity;
        // Taking away the part of the velocity along the normal leaves the sliding speed: with
        // velocity (3, 0, 20) and normal (1, 0, 0) it is 20 m/s.
        float along = (velocity - Vector3.Dot(velocity, normal) * normal).Length();
        if (along > LeastScrapeSpeed && IsSideScrape(normal)) (_lastScrapeTime, _scrapeIntensity) = (Clock.Time, along);
    }

    void OnPropImpact(CarManager.CarPropImpactEvent impact)
    {
        if (carManager.HasRuntimeStateAuthority) TryPlayImpactSound(impact.impactSpeed, IsSideScrape(impact.normal));
    }

    /// <summary>
    /// Judges the normal in the car's own axes: it must point more sideways than lengthways and not
    /// be mostly vertical. (0.9, 0.1, 0.3) is a side; (0.2, 0.97, 0) is not, since 0.2 is less than
    /// half of 0.97.
    /// </summary>
    public bool IsSideScrape(Vector3 normal)
    {
        var local = carManager.Transform.InverseTransformDirection(normal);
        float x = MathF.Abs(local.X);
        return x > MathF.Abs(local.Z) && local.Y > -0.7f && x > 0.5f * MathF.Abs(local.Y);
    }

    public void TryPlayImpactSound(float impactSpeed, bool isSide)
    {
        if (impactSpeed < (isSide ? LeastSideImpact : LeastImpact) || impactClips.Length == 0) return;
        // Soft blows have already returned above, so they do not start the cooldown. Car and prop
        // impacts share it.
        if (Clock.Time - _lastImpactTime < ImpactCooldown) return;
        float strength = Maths.Clamp01((impactSpeed - SoftestImpact) / ImpactRange);
        // With five clips, 14 m/s gives a strength of 0.52 and level 2. At 25 m/s the product is
        // 5, one past the end, which the clamp turns into 4.
        int level = Math.Clamp(Maths.FloorToInt(strength * impactClips.Length), 0, impactClips.Length - 1);
        _lastImpactTime = Clock.Time;
        carManager.RPC_PlayImpact((byte)level, isSide);
    }

    void OnImpactSound(byte level, bool isSide)
    {
        // The level arrives as a plain number and is checked against this car's own clips before
        // it is used as an index.
        if (level >= impactClips.Length || oneShotSource == null) return;
        float volume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.VehicleSfx);
        oneShotSource.PlayOneShot(impactClips[level], (0.6f + level * 0.1f) * volume, Around(ImpactPitchSpread));
        // With five clips the softest level vibrates at 0.48 and the hardest at 1.
        ShakeHands(Maths.Lerp(WeakestBlow, 1, (level + 1f) / impactClips.Length), BlowFelt);
    }

    /// <summary>Vibrates the player's gamepad if they sit in this car and have haptic feedback on.</summary>
    void ShakeHands(float strength, float seconds)
    {
        if (_isCurrentVehicle && ControlSettingsRuntime.GetIsHapticFeedbackEnabled()) Devices.Shake(strength, seconds);
    }

    /// <summary>Wheels that land together make only one sound.</summary>
    void OnWheelBump(float intensity)
    {
        if (Clock.Time - _lastBumpTime < TogetherSeconds) return;
        _lastBumpTime = Clock.Time;
        // Comes before the check of the source, so a bump is felt even in a car that has no source
        // for short sounds.
        ShakeHands(StrongestBump * intensity, BumpFelt);
        if (oneShotSource == null) return;
        float volume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.VehicleSfx);
        oneShotSource.PlayOneShot(bumpClip, volume, Around(BumpPitchSpread));
    }

    /// <summary>A random pitch, so that repeated sounds differ.</summary>
    static float Around(float spread) => 1 + spread * (2 * Random.Shared.NextSingle() - 1);
}
