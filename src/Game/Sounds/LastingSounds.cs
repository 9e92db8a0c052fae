using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Sounds;

/// <summary>Sounds that exist in every scene: the player's volumes, the music, and the taps of the buttons.</summary>
public static class LastingSounds
{
    const float MusicBesideEngines = 0.28f, MusicAlone = 0.56f;
    const float BothAtOnce = 3; // seconds of crossfade; the tracks have different beats, which would clash if it lasted longer

    /// <param name="leadsToMenu">the menu comes next, so its music already plays</param>
    public static SceneObject Build(bool leadsToMenu = false)
    {
        var sounds = new SceneObject("sounds");
        sounds.Add<AudioSettingsApplier>();
        References.UiButtonTapAudioSource = AddSource(sounds, GameMixer.Current.Ui);

        sounds.Add<SimpleMusicController>(player =>
        {
            (player.sourceA, player.sourceB) = (AddSource(sounds, GameMixer.Current.Music), AddSource(sounds, GameMixer.Current.Music));
            (player.baseVolume, player.gameplayCrossfadeSeconds, player.leadsToMenu) = (MusicBesideEngines, BothAtOnce, leadsToMenu);
            player.menuFactor = MusicAlone / MusicBesideEngines;
            player.menuTracks = [AudioClip.Music("music/menu")];
            player.lowTracks = [AudioClip.Music("music/coast"), AudioClip.Music("music/harbour")];
            player.mediumTracks = [AudioClip.Music("music/cruise"), AudioClip.Music("music/dusk")];
            player.highTracks = [AudioClip.Music("music/race"), AudioClip.Music("music/chase")];
        });
        return sounds;
    }

    static AudioSource AddSource(SceneObject sounds, MixerGroup group) => sounds.Add<AudioSource>(source => source.Output = group);
}
