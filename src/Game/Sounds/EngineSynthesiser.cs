using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Sounds.Engines;

namespace Kestrava.Game.Sounds;

/// <summary>
/// A running engine as an object in the scene. It plays while its object is active, controlled by the values below.
/// </summary>
[ExecutionOrder(10)] // after the components that write the values
public sealed class EngineSynthesiser : Component
{
    public const float Loudness = 1.8f; // at full volume; at the usual half of it, the engine is well balanced with tyres and wind
    const float StarterSeconds = 0.9f, RiseSeconds = 0.4f; // the recording of the start turns into the live engine
    const float Kph = 3.6f; // of one m/s
    const float OwnWidth = 0.15f; // stereo width of the player's own engine, which has two pipes and echoes from the road
    const float FliesOff = 15; // metres; a listener further away, such as the drone, hears the player's engine from where the car is

    [Needed] public AudioSource Source = null!;
    public string carId = "";

    // ---- written every frame
    public float Rpm, Load;
    public float Speed; // km/h
    public bool IsShifting, IsReversing;

    // ---- written when they change
    public float RevLimit; // 0: the engine's own
    public float TopSpeed = 300; // km/h
    public float MasterVolume = 1;
    public bool IsOwnCar = true, IsInterior;
    public bool IsDynamic; // heard from the position of the car, not from all around
    public MixerGroup? OwnCarOutput, OtherCarOutput;

    /// <summary>The exhaust pops with a visible flame.</summary>
    public event Action? CracklePlayed;

    EngineVoice? voice;
    int flamesSeen;
    double startedAt = double.NegativeInfinity;

    /// <summary>Delays the engine's sound until the recorded starter has turned it.</summary>
    public void WaitForStarter() => startedAt = Clock.Time;

    protected override void Enabled()
    {
        voice ??= new(EngineRange.Of(carId), (uint)Id);
        Source.Voice = voice;
        Follow();
        Source.Play();
    }

    protected override void Disabled() => Source.Stop();

    protected override void Frame()
    {
        Follow();
        if (voice!.Flames == flamesSeen) return;
        flamesSeen = voice.Flames;
        CracklePlayed?.Invoke();
    }

    void Follow()
    {
        voice!.Controls = new(Rpm, Load, IsShifting);
        if (RevLimit > 0) voice.LimitRpm = RevLimit;
        (voice.MetresPerSecond, voice.TopMetresPerSecond, voice.IsReversing) = (Speed / Kph, MathF.Max(TopSpeed / Kph, 1), IsReversing);
        (float behind, float metres) = FindListener();
        (voice.Inside, voice.Behind) = (IsInterior ? 1 : 0, behind);
        Source.Volume = Loudness * MasterVolume * Maths.Clamp01((float)(Clock.Time - startedAt - StarterSeconds) / RiseSeconds);
        (Source.SpatialBlend, Source.Width) = (IsDynamic ? 1 : Maths.Clamp01(metres / FliesOff - 1), OwnWidth);
        Source.Output = IsOwnCar ? OwnCarOutput : OtherCarOutput;
    }

    /// <summary>0 if the listener is in front of the bonnet, 1 behind the tail pipe; and the distance.</summary>
    (float Behind, float Metres) FindListener()
    {
        if (AudioListener.Ears is not { } ears) return (0.5f, 0);
        var way = Transform.InverseTransformDirection(ears.Position - Transform.Position);
        float metres = way.Length();
        return (0.5f - 0.5f * way.Z / MathF.Max(metres, 1), metres);
    }
}
