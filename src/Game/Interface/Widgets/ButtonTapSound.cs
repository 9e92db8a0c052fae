/*
 * Plays a clip through one shared interface source at the Ui volume, and stays silent while that
 * source is missing. Add attaches a component that listens to its button's Clicked event between
 * Enabled and Disabled; Play needs no component. Button and clip must both be set when Enabled
 * runs, because they are checked just once there.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Plays a sound when a button is pressed.</summary>
public sealed class ButtonTapSound : Component
{
    public const string Tap = "sounds/interface/tap", Confirm = "sounds/interface/confirm", Back = "sounds/interface/back", Refuse = "sounds/interface/refuse";
    public const string Count = "sounds/interface/count", Go = "sounds/interface/go"; // countdown
    public const string Gate = "sounds/interface/gate", Earned = "sounds/interface/earned", Triumph = "sounds/interface/triumph"; // while driving

    public Button? button;
    public AudioClip? tapClip;
    public float volumeScale = 1;

    public bool IsConfigured => button != null && tapClip is not null;

    public static void Add(Button button, string clip) =>
        button.Object.Add<ButtonTapSound>(sound => (sound.button, sound.tapClip) = (button, AudioClip.Baked(clip)));

    /// <summary>Plays a sound that does not belong to a button.</summary>
    public static void Play(string clip)
    {
        if (References.UiButtonTapAudioSource is AudioSource source && source != null)
            source.PlayOneShot(AudioClip.Baked(clip), AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Ui));
    }

    protected override void Enabled()
    {
        if (IsConfigured) button!.Clicked += PlayTapSound;
    }

    protected override void Disabled()
    {
        // Removing a handler that was never added does nothing, so IsConfigured need not be asked
        // again. The button must still be the one that Enabled subscribed to.
        if (button != null) button.Clicked -= PlayTapSound;
    }

    public void PlayTapSound()
    {
        var source = References.UiButtonTapAudioSource;
        if (source != null) source.PlayOneShot(tapClip, AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Ui) * volumeScale);
    }
}
