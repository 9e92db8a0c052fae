using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Sounds;

/// <summary>What is heard in every scene: the player's volumes, the music, and the taps of the buttons.</summary>
public static class LastingSounds
{
    const float MusicBesideEngines = 0.4f;
    const float BothAtOnce = 3; // s; the pieces have beats of their own, and longer they would stumble over each other

    /// <param name="leadsToMenu">the menu comes next, and its music plays on the way there</param>
    public static SceneObject Build(bool leadsToMenu = false)
    {
        var sounds = new SceneObject("sounds");
        sounds.Add<AudioSettingsApplier>();
        References.UiButtonTapAudioSource = AddSource(sounds, GameMixer.Current.Ui);

        sounds.Add<SimpleMusicController>(player =>
        {
            (player.sourceA, player.sourceB) = (AddSource(sounds, GameMixer.Current.Music), AddSource(sounds, GameMixer.Current.Music));
            (player.baseVolume, player.gameplayCrossfadeSeconds, player.leadsToMenu) = (MusicBesideEngines, BothAtOnce, leadsToMenu);
            player.menuTracks = [AudioClip.Music("music/menu")];
            player.lowTracks = [AudioClip.Music("music/coast"), AudioClip.Music("music/harbour")];
            player.mediumTracks = [AudioClip.Music("music/cruise"), AudioClip.Music("music/dusk")];
            player.highTracks = [AudioClip.Music("music/race"), AudioClip.Music("music/chase")];
        });
        return sounds;
    }

    static AudioSource AddSource(SceneObject sounds, MixerGroup group) => sounds.Add<AudioSource>(source => source.Output = group);
}
