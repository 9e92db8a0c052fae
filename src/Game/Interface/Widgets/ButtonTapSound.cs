using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Lets a button be heard.</summary>
public sealed class ButtonTapSound : Component
{
    public Button? button;
    public AudioClip? tapClip;
    public float volumeScale = 1;

    public bool IsConfigured => button != null && tapClip is not null;

    protected override void Enabled()
    {
        if (IsConfigured) button!.Clicked += PlayTapSound;
    }

    protected override void Disabled()
    {
        if (button != null) button.Clicked -= PlayTapSound;
    }

    public void PlayTapSound()
    {
        var source = References.UiButtonTapAudioSource;
        if (source != null) source.PlayOneShot(tapClip, AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Ui) * volumeScale);
    }
}
