using Kestrava.Engine.Rooms;
using Kestrava.Engine.Sound;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Vehicles;

/// <summary>The horn. Everyone in the room hears it for as long as the driver holds the button.</summary>
public sealed partial class VehicleSoundManager : NetworkedComponent
{
    public AudioClip? hornClip;
    public AudioSource? source;

    /// <summary>The driver is holding the button.</summary>
    [Replicated(OnChanged = nameof(SoundHorn))] public partial bool IsHornHeld { get; private set; }

    public void HornDown() => HoldHorn(true);
    public void HornUp() => HoldHorn(false);

    void HoldHorn(bool isHeld)
    {
        if (!HasStateAuthority) return;
        IsHornHeld = isHeld;
        SoundHorn(); // the driver hears it at once
    }

    CarManager? car;
    bool wasSilent;

    protected override void Spawned()
    {
        car = Get<VehicleManager>() is VehicleManager vehicle ? vehicle.carManager : null;
        SoundHorn();
    }

    /// <summary>The driver who held the button has left the car or the room.</summary>
    protected override void AuthorityChanged()
    {
        if (HasStateAuthority) IsHornHeld = false;
        SoundHorn();
    }

    /// <summary>Silences the horn while the driver's connection is down, since the button may have been released.</summary>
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

    /// <summary>Sounds the horn once, on this peer only.</summary>
    public void PlayHorn()
    {
        if (source != null) source.PlayOneShot(hornClip, GetVehicleSfxVolume());
    }

    public static float GetVehicleSfxVolume() => AudioSettingsRuntime.GetVehicleSfxVolume();
}
