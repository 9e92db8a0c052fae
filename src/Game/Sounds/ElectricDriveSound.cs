/*
 * Hums at the motor's speed by feeding an ElectricVoice every frame. Frame takes the rpm from
 * ReadRpm, smooths it for cars driven elsewhere, stops the source below AudibleRpm, and otherwise
 * sets volume, position and output group for the listener. The groups and the view come from
 * CarSoundManager.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds.Engines;

namespace Kestrava.Game.Sounds;

/// <summary>The hum of an electric car: for the driver from the motor itself, for everyone else from the replicated telemetry. At rest it is silent.</summary>
public sealed class ElectricDriveSound : Component
{
    const float Loudness = 1.6f; // at full volume
    const float AudibleRpm = 20;

    [Needed] public CarManager carManager = null!;
    [Needed] public CarSoundManager carSoundManager = null!;
    [Needed] public AudioSource Source = null!;

    ElectricVoice? voice;
    float heardRpm;

    protected override void Started()
    {
        var model = carManager.carValuesManager.carScriptableData;
        // A car without a model gets the character for an empty id.
        Source.Voice = voice = new(ElectricCharacter.Of(model is null ? "" : model.carId), (uint)Id);
    }

    protected override void Frame()
    {
        // With the ignition off the rpm falls to 0 at once, without smoothing, so the hum stops in
        // the same frame.
        heardRpm = !carManager.IsIgnitionOn ? 0 : carManager.IsDrivenHere ? ReadRpm() : EngineSoundManager.Settle(heardRpm, ReadRpm());
        voice!.Controls = new(heardRpm, carManager.gasInput);
        if (heardRpm < AudibleRpm)
        {
            if (Source.IsPlaying) Source.Stop();
            return;
        }
        bool isCurrent = CarSoundManager.IsCurrentVehicle(carManager), isInterior = carSoundManager.GetUseInterior();
        voice.Inside = isInterior ? 1 : 0;
        // Only the player's own car seen from outside is played without a position.
        Source.SpatialBlend = isCurrent && !isInterior ? 0 : 1;
        Source.Volume = Loudness * AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Engine);
        Source.Output = !isCurrent ? carSoundManager.engineOpponentMixer
            : isInterior ? carSoundManager.enginePlayerInteriorMixer : carSoundManager.enginePlayerExteriorMixer;
        if (!Source.IsPlaying) Source.Play();
    }

    float ReadRpm()
    {
        // A calculator that is gone, or telemetry that has not spawned, counts as standing still.
        if (carManager.IsDrivenHere)
            return Alive.IsAlive(carManager.engineCalculator) ? carManager.engineCalculator.currentRPM : 0;
        var telemetry = carManager.carInternalState;
        return telemetry != null && telemetry.HasSpawned ? telemetry.RPM : 0;
    }
}
