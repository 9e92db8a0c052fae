/*
 * Scales one audio source by the volume of its category, on being enabled and at each settings
 * change while enabled. The source's own volume is read once, before the first scaling, and every
 * result is computed from that stored value.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Spare;

/// <summary>Multiplies the volume of the audio source on the same object by the player's volume for that kind of sound.</summary>
public sealed class AudioCategorySource : Component
{
    public AudioVolumeCategory category = AudioVolumeCategory.Ambience;
    public AudioSource? targetSource;

    float baseVolume = 1;
    bool hasCachedBaseVolume;

    protected override void Created()
    {
        if (targetSource == null) targetSource = Get<AudioSource>();
        CacheBaseVolume();
    }

    protected override void Enabled()
    {
        AudioSettingsRuntime.SettingsChanged += OnSettingsChanged;
        CacheBaseVolume();
        Apply();
    }

    protected override void Disabled() => AudioSettingsRuntime.SettingsChanged -= OnSettingsChanged;

    void CacheBaseVolume()
    {
        // After Apply the source holds a scaled volume. Reading it again would compound the
        // scaling: 0.8 at half volume would become 0.4, then 0.2.
        if (hasCachedBaseVolume || targetSource == null) return;
        baseVolume = Math.Max(targetSource.Volume, 0);
        hasCachedBaseVolume = true;
    }

    void OnSettingsChanged(AudioSettingsRuntime.SettingsChange change) => Apply();

    void Apply()
    {
        if (targetSource != null) targetSource.Volume = baseVolume * AudioSettingsApplier.GetCategoryVolume(category);
    }
}
