using Kestrava.Engine.Sound;

namespace Kestrava.Game.Sounds;

/// <summary>The mixer groups of the game's sounds, and the levels and echo for each kind of surroundings.</summary>
public sealed class GameMixer
{
    const float CarWall = 2500; // hertz; lower sounds still pass well through doors and windows
    const float OtherEngines = -5; // decibels; otherwise the other cars on a grid drown the player's own engine

    static GameMixer? latest;

    public readonly Mixer Mixer = new("CarAudioMixer");
    public readonly MixerGroup EngineExterior, EngineInterior, EngineOpponent, SfxExterior, SfxInterior, Ui, Ambience, Music;
    public readonly Snapshot Outside, Street, Tunnel;

    GameMixer()
    {
        // Cars, music and buttons already apply the player's volume. If their groups applied it again, half the volume would become a quarter.
        foreach (string spoken in (string[])["EngineVolumeExteriorDb", "EngineVolumeInteriorDb", "TireVolumeExteriorDb", "TireVolumeInteriorDb",
            "UiVolumeDb", "MusicVolumeDb"]) Mixer.AddParameter(spoken);
        EngineExterior = Mixer.AddGroup();
        EngineOpponent = Mixer.AddGroup();
        EngineInterior = Mixer.AddGroup(); // not muffled, because engines are synthesised differently for the inside
        SfxExterior = Mixer.AddGroup();
        SfxInterior = Mixer.AddGroup(muffledAbove: CarWall);
        Ui = Mixer.AddGroup();
        Ambience = Mixer.AddGroup("AmbienceVolumeDb");
        Music = Mixer.AddGroup();
        Ui.OutlivesTime = Music.OutlivesTime = true;

        MixerGroup[] cars = [EngineExterior, EngineOpponent, EngineInterior, SfxExterior, SfxInterior];
        Outside = new("Outside", EchoSeconds: 0.8f, [.. Cars(0, -25), new(Ambience, 0, -20)]);
        Street = new("Street", EchoSeconds: 0.9f, [.. Cars(0, -15), new(Ambience, 0, -18)]);
        Tunnel = new("Tunnel", EchoSeconds: 2.2f, [.. Cars(-1.5f, -9), new(Ambience, -14, -30)]); // a louder echo would make a steady engine swell and fade
        Mixer.BlendTo(Outside, 0);

        IEnumerable<GroupLevel> Cars(float direct, float echo) => cars.Select(group =>
            group == EngineOpponent ? new GroupLevel(group, direct + OtherEngines, echo + OtherEngines) : new(group, direct, echo));
    }

    /// <summary>The active mixer, created on first use.</summary>
    public static GameMixer Current
    {
        get
        {
            if (latest is null || Audio.Mixer != latest.Mixer) Audio.Mixer = (latest = new()).Mixer;
            return latest;
        }
    }
}
