using Kestrava.Engine.Rooms;
using Kestrava.Engine.Sound;
using Kestrava.Game.Settings;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>The horn. Whoever drives the car sounds it for everybody in the room, for as long as the button is held.</summary>
public sealed partial class VehicleSoundManager : NetworkedComponent
{
    public AudioClip? hornClip;
    public AudioSource? source;

    bool _hornPlaying;

    public void HornDown()
    {
        if (HasStateAuthority && !_hornPlaying) SoundForAll(true);
    }

    public void HornUp()
    {
        if (HasStateAuthority && _hornPlaying) SoundForAll(false);
    }

    void SoundForAll(bool isOn)
    {
        SetHornLocal(isOn);
        RPC_SetHorn(isOn);
    }

    [RemoteCall(Senders.StateAuthority, Receivers.All)]
    void SetHorn(bool isOn)
    {
        if (!HasStateAuthority) SetHornLocal(isOn); // who holds the button hears it already
    }

    /// <summary>Whoever held the button has gone.</summary>
    protected override void AuthorityChanged() => SetHornLocal(false);

    void SetHornLocal(bool isOn)
    {
        _hornPlaying = isOn;
        if (isOn) StartHornLocal();
        else StopHornLocal();
    }

    void StartHornLocal()
    {
        if (source == null || hornClip is null) return;
        (source.Volume, source.Loops, source.Clip) = (GetVehicleSfxVolume(), true, hornClip);
        if (!source.IsPlaying) source.Play();
    }

    void StopHornLocal()
    {
        if (source == null) return;
        if (source.IsPlaying) source.Stop();
        source.Loops = false;
    }

    /// <summary>Once, on this peer alone.</summary>
    public void PlayHorn()
    {
        if (source != null) source.PlayOneShot(hornClip, GetVehicleSfxVolume());
    }

    public static float GetVehicleSfxVolume() => AudioSettingsRuntime.GetVehicleSfxVolume();
}
