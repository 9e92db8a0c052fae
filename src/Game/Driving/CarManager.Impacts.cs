using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Progression;
using Kestrava.Realtime;

namespace Kestrava.Game.Driving;

/// <summary>Impacts on the car, and the sounds that every peer plays for them.</summary>
public sealed partial class CarManager
{
    public readonly record struct CarPropImpactEvent(Vector3 point, Vector3 normal, Vector3 relativeVelocity, float impactSpeed); // m/s

    const float CrashMinImpactSpeed = 8; // m/s
    const float CrashStatCooldown = 1; // seconds; crashes that follow sooner are not counted

    double nextCrashTime; // unscaled

    public event CarContactHandler? OnCarCollision; // the body met something
    public event Action<Collider>? OnCarCollisionExit;
    public event Action<CarPropImpactEvent>? OnPropImpact;
    public event Action<byte, bool>? OnImpactSound; // how loud, and whether from the side
    public event Action? OnExhaustPop;

    void ListenToContacts()
    {
        carContactDetector.OnCollisionDetected += TellCollision;
        carContactDetector.OnCollisionExited += TellCollisionExit;
    }

    void StopListeningToContacts()
    {
        carContactDetector.OnCollisionDetected -= TellCollision;
        carContactDetector.OnCollisionExited -= TellCollisionExit;
    }

    void TellCollision(in Contact contact)
    {
        OnCarCollision?.Invoke(contact);
        bool isCrash = contact.RelativeVelocity.Length() >= CrashMinImpactSpeed && Clock.UnscaledTime >= nextCrashTime;
        if (!isCrash || !IsDrivenHere) return;
        nextCrashTime = Clock.UnscaledTime + CrashStatCooldown;
        StatisticsTracker.AddCrash(1);
    }

    void TellCollisionExit(Collider other) => OnCarCollisionExit?.Invoke(other);

    /// <summary>The car hit a prop that gives way.</summary>
    public void ReportPropImpact(Vector3 point, Vector3 normal, Vector3 relativeVelocity)
    {
        if (OnPropImpact is null) return;
        var direction = normal.LengthSquared() > 0.0001f ? Maths.SafeNormalize(normal) : Vector3.Zero;
        float speed = direction == Vector3.Zero ? relativeVelocity.Length() : MathF.Abs(Vector3.Dot(relativeVelocity, direction));
        OnPropImpact.Invoke(new(point, direction, relativeVelocity, speed));
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All)]
    void PlayImpact(byte level, bool isSide) => OnImpactSound?.Invoke(level, isSide);

    [RemoteCall(Senders.StateAuthority, Receivers.All)]
    void PlayExhaustPop() => OnExhaustPop?.Invoke();

    /// <summary>Sent to everyone: a peer that simulated the car earlier still shows the dents from that time.</summary>
    [RemoteCall(Senders.StateAuthority, Receivers.All)]
    void Repair() => carDentDeformer.ResetDents();

    /// <summary>Only on this peer, for the car in the menu.</summary>
    public void PlayExhaustPopLocal() => OnExhaustPop?.Invoke();

    // ---- volume of skidding and scraping

    public void SetAudioState(byte skidAmount, byte scrapeAmount)
    {
        if (HasRuntimeStateAuthority) (SkidAmount, ScrapeAmount) = (skidAmount, scrapeAmount);
    }

    public bool TryGetAudioState(out float skidRatio, out float scrapeRatio)
    {
        (skidRatio, scrapeRatio) = HasNetworkState ? (SkidAmount / 255f, ScrapeAmount / 255f) : (0, 0);
        return HasNetworkState;
    }
}
