using Kestrava.Engine.Rooms;
using Kestrava.Engine.Sound;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Vehicles;

/// <summary>The horn. Whoever drives the car sounds it for everybody in the room, for as long as the button is held.</summary>
public sealed partial class VehicleSoundManager : NetworkedComponent
{
    public AudioClip? hornClip;
    public AudioSource? source;

    /// <summary>The driver's hand is on it.</summary>
    [Replicated(OnChanged = nameof(SoundHorn))] public partial bool IsHornHeld { get; private set; }

    public void HornDown() => HoldHorn(true);
    public void HornUp() => HoldHorn(false);

    void HoldHorn(bool isHeld)
    {
        if (!HasStateAuthority) return;
        IsHornHeld = isHeld;
        SoundHorn(); // who holds the button hears it at once
    }

    CarManager? car;
    bool wasSilent;

    protected override void Spawned()
    {
        car = Get<VehicleManager>() is VehicleManager vehicle ? vehicle.carManager : null;
        SoundHorn();
    }

    /// <summary>Whoever held the button has gone.</summary>
    protected override void AuthorityChanged()
    {
        if (HasStateAuthority) IsHornHeld = false;
        SoundHorn();
    }

    /// <summary>Of a hand that nothing is heard of any more nobody knows what it does.</summary>
    protected override void Frame()
    {
        if (HasSpawned && IsHornHeld && car != null && car.motionSync.IsSilent != wasSilent) SoundHorn();
    }

    void SoundHorn()
    {
        if (source == null || hornClip is null) return;
        wasSilent = car != null && car.motionSync.IsSilent;
        bool isHeard = IsHornHeld && !wasSilent && RoomRunner.IsHere(NetworkedObject.StateAuthority);
        if (isHeard == source.IsPlaying && isHeard == source.Loops) return;
        (source.Volume, source.Loops, source.Clip) = (GetVehicleSfxVolume(), isHeard, hornClip);
        if (isHeard) source.Play();
        else source.Stop();
    }

    /// <summary>Once, on this peer alone.</summary>
    public void PlayHorn()
    {
        if (source != null) source.PlayOneShot(hornClip, GetVehicleSfxVolume());
    }

    public static float GetVehicleSfxVolume() => AudioSettingsRuntime.GetVehicleSfxVolume();
}
