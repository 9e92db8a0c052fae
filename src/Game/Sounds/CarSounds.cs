/*
 * Builds the sound objects of a car and wires them to its managers. Add creates a child object
 * that carries the sources, fills in the clips, output groups and loops of CarSoundManager, and
 * then adds either the electric hum or an engine synthesiser, depending on the vehicle type. The
 * order matters: the output groups are assigned before the engine is bound, because binding
 * already routes the synthesiser. BuildEngine can also be used alone and returns an engine that
 * its caller must place and switch on.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Sounds.Road;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sounds;

/// <summary>Gives a car its sounds: which source plays what, how loud and how far.</summary>
public static class CarSounds
{
    /// <summary>
    /// Given to each source made here, so the horn, engine and tyres of a car share the same reach.
    /// </summary>
    const float FullWithin = 8, SilentBeyond = 220; // metres
    const float UsualWeight = 1450; // kg

    /// <summary>
    /// The hub must already have its vehicle manager and contact detector, as both are used here.
    /// </summary>
    public static void Add(SceneObject car, CarManager hub, CarScriptableData model)
    {
        var place = new SceneObject("sounds", car);
        place.Transform.LocalPosition = new(0, 0.5f, 0);
        var mixer = GameMixer.Current;

        var sounds = place.Add<CarSoundManager>();
        (sounds.carManager, sounds.oneShotSource) = (hub, AddSource(place, 1));
        (sounds.sfxExteriorMixer, sounds.sfxInteriorMixer) = (mixer.SfxExterior, mixer.SfxInterior);
        (sounds.enginePlayerExteriorMixer, sounds.enginePlayerInteriorMixer) = (mixer.EngineExterior, mixer.EngineInterior);
        sounds.engineOpponentMixer = mixer.EngineOpponent;
        // The index is the level that TryPlayImpactSound sends, so the files have to run from the
        // softest, 0, to the hardest, 4. A different count shifts the speed at which each clip is
        // chosen.
        sounds.impactClips = [.. Enumerable.Range(0, 5).Select(level => AudioClip.Baked($"sounds/car/impact-{level}"))];
        (sounds.bumpClip, sounds.asphaltClip) = (AudioClip.Baked("sounds/car/bump"), AudioClip.Baked("sounds/car/asphalt"));
        (sounds.gravelClip, sounds.grassClip) = (AudioClip.Baked("sounds/car/gravel"), AudioClip.Baked("sounds/car/grass"));
        (sounds.signalOnClip, sounds.signalStopClip) = (AudioClip.Baked("sounds/car/signal-on"), AudioClip.Baked("sounds/car/signal-stop"));
        AddLoops(place, sounds);

        var echo = place.Add<TunnelEcho>();
        (echo.carManager, echo.contactDetector) = (hub, hub.carContactDetector);
        (echo.outsideSnapshot, echo.streetSnapshot, echo.tunnelSnapshot) = (mixer.Outside, mixer.Street, mixer.Tunnel);

        var horn = car.Add<VehicleSoundManager>();
        (horn.source, horn.hornClip) = (AddSource(place, 1), AudioClip.Baked("sounds/car/horn"));
        horn.source.Output = mixer.SfxExterior;
        // At 1450 kg the pitch is 1, at 2900 kg about 0.71. The weight has to be above 0.
        horn.source.Pitch = MathF.Sqrt(UsualWeight / model.weight); // heavier cars have a deeper horn
        hub.vehicleManager.vehicleSoundManager = horn;

        hub.carSoundManager = sounds;
        // An electric car gets no EngineSoundManager, so that field stays null and its users have
        // to check it.
        if (model.vehicleType == VehicleType.EV) AddElectricDrive(place, hub, sounds);
        else AddEngine(place, hub, sounds, model.carId);
    }

    /// <summary>
    /// A blend of 1 is used for what other players can hear as well, 0 for the wind, road and
    /// brakes of the player's own car.
    /// </summary>
    static AudioSource AddSource(SceneObject place, float spatialBlend)
    {
        var source = place.Add<AudioSource>();
        (source.SpatialBlend, source.FullWithin, source.SilentBeyond) = (spatialBlend, FullWithin, SilentBeyond);
        return source;
    }

    /// <summary>Synthesised sounds follow the car's state by themselves; recorded ones only get louder and faster.</summary>
    static void AddLoops(SceneObject place, CarSoundManager sounds)
    {
        // Equal limits keep volume and pitch constant; the ratio only starts and stops the loop.
        // The voice shapes the skid itself from the slip that TellVoices passes on.
        sounds.tireSkid = new() { source = AddSource(place, 1), minVolume = 1.5f, maxVolume = 1.5f, minPitch = 1, maxPitch = 1 };
        // The object's id is passed to the tyre, scrape, water and wind voices alike, and differs
        // from car to car.
        sounds.tireSkid.source.Voice = new TyreVoice((uint)place.Id);
        // m/s
        sounds.sideScrape = new() { source = AddSource(place, 1), minVolume = 1, minPitch = 1, maxPitch = 1, minVal = 1, maxVal = 15 };
        sounds.sideScrape.source.Voice = new ScrapeVoice((uint)place.Id);
        // The upper limit stays at the default of 120, so the loop starts above about 5.3 km/h and
        // ends at about 3.6. Volume and pitch do not depend on the ratio.
        sounds.water = new() { source = AddSource(place, 1), minVolume = 0.7f, maxVolume = 0.7f, minPitch = 1, maxPitch = 1, minVal = 3 }; // km/h
        sounds.water.source.Voice = new WaterVoice((uint)place.Id);
        // Nitro is either 0 or 1, so it plays at 1.8 or not at all.
        sounds.nitro = new() { source = AddSource(place, 1), maxVolume = 1.8f, minPitch = 1, maxPitch = 1 };
        sounds.nitro.source.Clip = AudioClip.Baked("sounds/car/nitro");

        sounds.wind = new() { source = AddSource(place, 0), minVolume = 1, minPitch = 1, maxPitch = 1, minVal = 30, maxVal = 250 }; // km/h
        (sounds.wind.source.Voice, sounds.wind.source.Width) = (new WindVoice((uint)place.Id), 0.9f); // heard from all sides
        // No clip is set, because CarSoundManager picks it every frame from the ground under the
        // wheels.
        sounds.surface = new() { source = AddSource(place, 0), maxVolume = 0.8f, minPitch = 0.6f, maxPitch = 1.3f };
        (sounds.surface.minVal, sounds.surface.maxVal, sounds.surface.source.Width) = (5, 200, 0.7f); // km/h
        sounds.brake = new() { source = AddSource(place, 0), maxVolume = 0.2f, minPitch = 0.8f, maxPitch = 1.1f };
        (sounds.brake.minVal, sounds.brake.maxVal) = (10, 100); // per cent
        sounds.brake.source.Clip = AudioClip.Baked("sounds/car/brake");
    }

    static void AddEngine(SceneObject place, CarManager hub, CarSoundManager sounds, string carId)
    {
        var engine = place.Add<EngineSoundManager>();
        var synthesiser = BuildEngine(carId);
        // Keeps the engine's local pose, so that it sits at the car's sounds and not where it was
        // built.
        synthesiser.SetParent(place, keepWorldPose: false);
        (engine.carManager, engine.carSoundManager) = (hub, sounds);
        // Needs both managers from the line above: binding asks the car whether it is electric and
        // takes the output groups from the sound manager. It may also switch the engine on at
        // once.
        engine.BindRuntimeEngineSound(synthesiser.Get<EngineSynthesiser>()!);
        // The recordings belong to an engine range, so cars of the same range share their starter
        // and stop clips.
        string folder = $"sounds/engines/{Engines.EngineRange.Of(carId).Name}";
        (engine.startupExterior, engine.startupInterior) = (AudioClip.Baked($"{folder}/start"), AudioClip.Baked($"{folder}/start-inside"));
        (engine.stopExterior, engine.stopInterior) = (AudioClip.Baked($"{folder}/stop"), AudioClip.Baked($"{folder}/stop-inside"));
        (hub.engineSoundManager, sounds.engineSoundManager) = (engine, engine);
    }

    /// <summary>Only the engine, switched off.</summary>
    public static SceneObject BuildEngine(string carId)
    {
        var engine = new SceneObject("engine sound");
        // Switched off before the synthesiser is added, so it is inactive while its car and source
        // are still unset. UpdateSoundActivation switches it on with the ignition.
        engine.SetActive(false);
        var synthesiser = engine.Add<EngineSynthesiser>();
        (synthesiser.carId, synthesiser.Source) = (carId, AddSource(engine, 1));
        return engine;
    }

    /// <summary>
    /// The component creates its voice itself in Started, when it can read the car's model.
    /// </summary>
    static void AddElectricDrive(SceneObject place, CarManager hub, CarSoundManager sounds)
    {
        var drive = place.Add<ElectricDriveSound>();
        (drive.carManager, drive.carSoundManager, drive.Source) = (hub, sounds, AddSource(place, 1));
    }
}
