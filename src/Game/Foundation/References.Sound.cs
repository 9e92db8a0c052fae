using Kestrava.Engine.Sound;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.Foundation;

// what everybody hears
public static partial class References
{
    public static Mixer CarAudioMixer => GameMixer.Current.Mixer;

    /// <summary>Plays the taps of all buttons.</summary>
    public static AudioSource? UiButtonTapAudioSource { get; set; }
}
