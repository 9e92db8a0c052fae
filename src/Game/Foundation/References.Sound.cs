using Kestrava.Engine.Sound;
using Kestrava.Game.Sounds;

namespace Kestrava.Game.Foundation;

// sound
public static partial class References
{
    public static Mixer CarAudioMixer => GameMixer.Current.Mixer;

    /// <summary>Plays the sounds of all buttons.</summary>
    public static AudioSource? UiButtonTapAudioSource { get; set; }
}
