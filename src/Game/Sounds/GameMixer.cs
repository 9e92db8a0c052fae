using Kestrava.Engine.Sound;

namespace Kestrava.Game.Sounds;

/// <summary>The groups through which the game's sounds go, and the ways in which the surroundings answer.</summary>
public sealed class GameMixer
{
    const float CarWall = 2500; // hertz that still pass well through doors and windows

    static GameMixer? latest;

    public readonly Mixer Mixer = new("CarAudioMixer");
    public readonly MixerGroup EngineExterior, EngineInterior, EngineOpponent, SfxExterior, SfxInterior, Ui, Ambience, Music;
    public readonly Snapshot Outside, Street, Tunnel;

    GameMixer()
    {
        // Cars, music and buttons bring the player's volume along: a group that turned them down once more would make half of it a quarter.
        foreach (string spoken in (string[])["EngineVolumeExteriorDb", "EngineVolumeInteriorDb", "TireVolumeExteriorDb", "TireVolumeInteriorDb",
            "UiVolumeDb", "MusicVolumeDb"]) Mixer.AddParameter(spoken);
        EngineExterior = Mixer.AddGroup();
        EngineOpponent = Mixer.AddGroup();
        EngineInterior = Mixer.AddGroup(); // engines know themselves how they sound from the seat
        SfxExterior = Mixer.AddGroup();
        SfxInterior = Mixer.AddGroup(muffledAbove: CarWall);
        Ui = Mixer.AddGroup();
        Ambience = Mixer.AddGroup("AmbienceVolumeDb");
        Music = Mixer.AddGroup();
        Ui.OutlivesTime = Music.OutlivesTime = true;

        MixerGroup[] cars = [EngineExterior, EngineOpponent, EngineInterior, SfxExterior, SfxInterior];
        Outside = new("Outside", EchoSeconds: 0.8f, [.. cars.Select(group => new GroupLevel(group, 0, -25)), new(Ambience, 0, -20)]);
        Street = new("Street", EchoSeconds: 0.9f, [.. cars.Select(group => new GroupLevel(group, 0, -15)), new(Ambience, 0, -18)]);
        Tunnel = new("Tunnel", EchoSeconds: 2.6f, [.. cars.Select(group => new GroupLevel(group, -1.5f, -7)), new(Ambience, -14, -30)]);
        Mixer.BlendTo(Outside, 0);
    }

    /// <summary>The one that plays, made when somebody first asks for it.</summary>
    public static GameMixer Current
    {
        get
        {
            if (latest is null || Audio.Mixer != latest.Mixer) Audio.Mixer = (latest = new()).Mixer;
            return latest;
        }
    }
}
