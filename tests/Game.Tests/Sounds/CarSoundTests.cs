/*
 * Checks what cars sound like, either by measuring rendered samples or by looking at sources,
 * outputs and events. To measure, a test puts a new tape into Audio.Recording, lets time run and
 * reads the tape, which holds only what was rendered since; a new tape therefore leaves out
 * whatever came before. References.SetCurrentVehicle decides whether the car counts as the
 * player's own, which changes what may be heard. Many limits are ratios of two measurements
 * instead of fixed levels.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Tests.Driving;
using Kestrava.Tests.Sound;

namespace Kestrava.Game.Tests.Sounds;

public class CarSoundTests
{
    static CarSoundManager Sounds(TestDrive drive) => drive.Car.carSoundManager;

    /// <summary>
    /// The root of the mean square, because samples swing around zero: 0.5 and -0.5 give 0.5, where
    /// a plain mean gives 0.
    /// </summary>
    static float Level(ReadOnlySpan<float> samples) => (float)Math.Sqrt(Loudness.MeanSquare(samples));

    /// <summary>The pitch of an engine is its firing order: half as many beats a turn as it has cylinders.</summary>
    [Theory]
    [InlineData("muscle", 4)]
    [InlineData("roadster", 2)]
    public void The_pitch_of_the_engine_follows_its_rpm(string car, int firingOrder)
    {
        var drive = new TestDrive(car);
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var tape = Audio.Recording = new();
        // Log may hold steps from before the tape started, so this index ties the two: step 150 of
        // the run is entry from + 150 and sample 150 * 800 = 120,000.
        int from = drive.Log.Count;
        drive.Run(7, static () => new(Gas: 1));

        float[] heard = tape.Left;
        int found = 0;
        for (int step = 150; step < 400; step += 25) // every 0.4 s
        {
            // Turns a second times beats a turn: 3000 rpm with a firing order of 4 is 3000 / 60 *
            // 4 = 200 Hz. The peak within 190 to 210 Hz must then be over six times as strong as
            // those in 164 to 180 and 220 to 236 Hz, so broad noise does not count as a pitch.
            float hertz = drive.Log[from + step].Rpm / 60 * firingOrder;
            double[] power = Spectrum.Power(heard.AsSpan(step * 800 - 4096, 8192));
            double below = Spectrum.Strongest(power, hertz * 0.82, hertz * 0.9);
            double above = Spectrum.Strongest(power, hertz * 1.1, hertz * 1.18);
            if (Spectrum.Strongest(power, hertz * 0.95, hertz * 1.05) > 6 * Math.Max(below, above)) found++;
        }
        Assert.InRange(found, 8, 10); // it may be shifting in one or two of them
    }

    /// <summary>Another player's game may send any figures for its car.</summary>
    [Fact]
    public void An_engine_far_above_its_rpm_limit_is_still_audible()
    {
        float[] heard = new float[Rate.Hertz];
        // The voice is rendered directly, without a car or a game loop, at more than 32 times its
        // limit. The first 24,000 samples are not measured, so a burst at the start cannot pass
        // for a lasting sound.
        new EngineVoice(EngineRange.HotHatch) { LimitRpm = 1000, Controls = new(Rpm: 32_764, Throttle: 1) }.Render(heard);
        Assert.InRange(Level(heard.AsSpan(24_000)), 0.02f, 1);
    }

    /// <summary>
    /// A level of -1 means that no sound is played. An impact from the side needs more speed: 5
    /// gives none there, though 2.6 is enough otherwise. The 90 shows that the level does not rise
    /// above 4.
    /// </summary>
    [Theory]
    [InlineData(2.4f, false, -1)]
    [InlineData(2.6f, false, 0)]
    [InlineData(5, true, -1)]
    [InlineData(6.7f, true, 1)]
    [InlineData(20.5f, false, 4)]
    [InlineData(90, false, 4)]
    public void The_impact_sound_depends_on_the_speed_of_the_impact(float speed, bool isSide, int level)
    {
        var drive = new TestDrive("saloon");
        int heard = -1;
        drive.Car.OnImpactSound += (blow, _) => heard = blow;
        Sounds(drive).TryPlayImpactSound(speed, isSide);
        Assert.Equal(level, heard);
        heard = -1;
        drive.Run(0.1f);
        Sounds(drive).TryPlayImpactSound(30, isSide); // too soon after another
        // The wait between two sounds lies between 0.1 and 0.2 s. After an audible first blow this
        // one is dropped and the third, 0.2 s after the first, gives 4, so a dropped blow does not
        // start the wait anew. After a silent first blow this one plays, and the third, 0.1 s
        // later, is dropped.
        Assert.Equal(level < 0 ? 4 : -1, heard);
        heard = -1;
        drive.Run(0.1f);
        Sounds(drive).TryPlayImpactSound(30, isSide);
        Assert.Equal(level < 0 ? -1 : 4, heard);
    }

    [Fact]
    public void Wind_and_road_noise_play_only_for_the_own_car_but_skids_for_every_car()
    {
        var drive = new TestDrive("coupe");
        var sounds = Sounds(drive);
        References.SetCurrentVehicle(null);
        drive.Run(3, static () => new(Gas: 1));
        Assert.False(sounds.wind.source!.IsPlaying || sounds.surface.source!.IsPlaying);
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        drive.Run(1, static () => new(Gas: 1));
        Assert.True(sounds.wind.source.IsPlaying && sounds.surface.source!.IsPlaying);

        References.SetCurrentVehicle(null);
        bool squealed = false;
        // The last argument is asked while the car drives, and true ends the run, so a short
        // squeal is enough.
        drive.Run(2, static () => new(Steer: 1, Handbrake: true), () => squealed |= sounds.tireSkid.source!.IsPlaying);
        Assert.True(squealed);
        Assert.False(sounds.wind.source.IsPlaying);
        // Ends as soon as the car nearly stands, because a brake held longer would make it
        // reverse.
        drive.Run(9, static () => new(Brake: 1), () => drive.Last.Speed < 0.5f);
        drive.Run(0.5f);
        Assert.False(sounds.tireSkid.source!.IsPlaying);
    }

    [Fact]
    public void The_brake_sound_stops_while_the_car_reverses()
    {
        var drive = new TestDrive("coupe");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var brake = Sounds(drive).brake.source!;
        drive.Run(2, static () => new(Gas: 1));
        drive.Run(0.2f, static () => new(Brake: 1));
        Assert.True(brake.IsPlaying);
        // The same pedal first stops the car and then drives it backwards, where the brake sound
        // must end. The gas pedal below slows the reversing car, so there it counts as braking.
        drive.Run(5, static () => new(Brake: 1));
        Assert.True(drive.Last.Speed > 3 && !brake.IsPlaying);
        drive.Run(0.2f, static () => new(Gas: 1));
        Assert.True(brake.IsPlaying);
    }

    [Fact]
    public void The_interior_view_routes_all_car_sounds_to_the_interior_mix()
    {
        var drive = new TestDrive("hatch");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var (sounds, mixer) = (Sounds(drive), GameMixer.Current);
        var engine = drive.Car.Object.FindInChildren<EngineSynthesiser>()!;
        foreach (bool isInside in (bool[])[true, false])
        {
            drive.Car.vehicleManager.vehicleVisualChanger!.ChangeVisual(isInside);
            drive.Run(0.1f);
            // The engine has mixes of its own, apart from those of the other sources. Going back
            // outside is tested too, so a route that is set only once would fail.
            var expected = isInside ? mixer.SfxInterior : mixer.SfxExterior;
            Assert.All([sounds.oneShotSource!, sounds.wind.source!, sounds.tireSkid.source!],
                source => Assert.Same(expected, source.Output));
            Assert.Same(isInside ? mixer.EngineInterior : mixer.EngineExterior, engine.Source.Output);
        }
    }

    [Fact]
    public void The_own_engine_gets_quieter_only_when_the_camera_is_far_away()
    {
        var drive = new TestDrive("muscle");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var eye = new SceneObject("drone").Add<AudioListener>().Transform;
        float behind = HeardFrom(10), above = HeardFrom(100);
        Assert.InRange(HeardFrom(4), 0.7f * behind, 1.4f * behind); // by distance alone it would be 2.5 times as loud
        // Distance alone would make it a tenth at 100 m of what it is at 10 m, which lies within
        // this range.
        Assert.InRange(above, 0.03f * behind, 0.15f * behind);

        float HeardFrom(float metres)
        {
            eye.Position = drive.Car.Transform.Position - metres * drive.Car.Transform.Forward;
            // Half a second passes before the new tape, so that the listener's jump to its new
            // place is not measured.
            drive.Run(0.5f);
            var tape = Audio.Recording = new();
            drive.Run(3); // an idling V8 is never even
            return Level(tape.Left);
        }
    }

    [Fact]
    public void A_full_grid_does_not_drown_the_own_engine()
    {
        GameLoop.Begin();
        new SceneObject("eye").Add<AudioListener>().Transform.Position = new(0, 2, -5.5f);
        float own = Heard(Build(EngineRange.Saloon, default, isOwn: true));
        EngineCharacter[] grid = [EngineRange.Coupe, EngineRange.Muscle, EngineRange.TrackCoupe, EngineRange.Supercar, EngineRange.HotHatch];
        // Five cars stand 4 m to the side, at z from -20 to 16 in steps of 9, so some are behind
        // the listener and some in front. Together they may be about as loud as the own engine,
        // not several times louder.
        float others = Heard([.. grid.Select(static (car, row) => Build(car, new(4, 0, 9 * row - 20), isOwn: false))]);
        Assert.InRange(others, 0.5f * own, 1.3f * own);

        static EngineSynthesiser Build(EngineCharacter car, Vector3 place, bool isOwn)
        {
            var engine = CarSounds.BuildEngine(car.Name).Get<EngineSynthesiser>()!;
            // Each engine runs at full load and 0.7 of its own limit, 4200 rpm for a limit of
            // 6000, so cars with different limits are compared at like effort.
            engine.Transform.Position = place;
            (engine.IsOwnCar, engine.IsDynamic, engine.Load, engine.Rpm) = (isOwn, !isOwn, 1, 0.7f * car.LimitRpm);
            (engine.MasterVolume, engine.OwnCarOutput, engine.OtherCarOutput) = (0.5f, GameMixer.Current.EngineExterior, GameMixer.Current.EngineOpponent);
            return engine;
        }

        static float Heard(params EngineSynthesiser[] engines)
        {
            // Engines are switched off again after their measurement, so the own one is silent
            // while the grid is heard. The first 60 steps are not measured.
            foreach (var engine in engines) engine.Object.SetActive(true);
            for (int i = 0; i < 60; i++) GameLoop.Step(TestDrive.Step);
            var tape = Audio.Recording = new();
            for (int i = 0; i < 120; i++) GameLoop.Step(TestDrive.Step);
            foreach (var engine in engines) engine.Object.SetActive(false);
            return Level(tape.Left) + Level(tape.Right);
        }
    }

    [Fact]
    public void Impacts_vibrate_the_gamepad_if_enabled()
    {
        var drive = new TestDrive("saloon");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var felt = new List<float>();
        void Feel(float strength, float seconds) => felt.Add(strength);
        Devices.Shaken += Feel;
        var settings = GameSettingsJsonHandler.GetData();
        // The first case lacks a pad in use and the second the setting. The last two have both, so
        // exactly two shakes are felt, the weaker one first.
        foreach (var (isWanted, hasPad, speed) in (ReadOnlySpan<(bool, bool, float)>)[(true, false, 30), (false, true, 30), (true, true, 3), (true, true, 30)])
        {
            settings.ImpactVibration = isWanted;
            if (hasPad) Devices.ReportPad(PadButton.South, true);
            else Devices.ReportKey(Key.W, true);
            // Longer than the wait after an impact sound, so no blow is dropped for coming too
            // soon.
            drive.Run(0.3f);
            Sounds(drive).TryPlayImpactSound(speed, isSide: false);
        }
        settings.ImpactVibration = false;
        // Shaken is static, so the handler would outlive the test. It is removed before the
        // asserts, because a failing one ends the test there.
        Devices.Shaken -= Feel;
        Assert.Equal(2, felt.Count);
        Assert.True(felt[0] < felt[1] && felt[1] == 1);
    }

    /// <summary>Loudest where the car drives in, then a rush that ends with the water.</summary>
    [Fact]
    public void Water_is_heard_while_a_car_drives_through_it()
    {
        var drive = new TestDrive("dot");
        References.SetCurrentVehicle(null);
        var sea = new SceneObject("sea").Add<Sky>();
        Heard(-10);
        Assert.False(IsWaterHeard());
        // The sea rises to the car instead of the car driving in, and the tape starts right after,
        // so it holds the splash.
        float splash = Heard(0.4f);
        Assert.True(IsWaterHeard());
        drive.Run(1);
        float rush = Heard(0.4f);
        Assert.True(IsWaterHeard() && rush < 0.85f * splash, $"{rush} {splash}"); // tyres and wind are in both
        Assert.InRange(splash, 0.03f, 0.15f);
        drive.Run(0.2f);
        sea.SeaLevel = -10;
        drive.Run(0.2f);
        Assert.False(IsWaterHeard());

        bool IsWaterHeard() => Sounds(drive).water.source != null && Sounds(drive).water.source!.IsPlaying;

        float Heard(float level)
        {
            sea.SeaLevel = level;
            var tape = Audio.Recording = new();
            drive.Run(0.4f, null, () =>
            {
                // Set again and again, so splash and rush are measured at the same speed; false
                // lets the run go on to its end.
                drive.Body.Velocity = new(0, 0, 12);
                return false;
            });
            return Level(tape.Left);
        }
    }

    [Fact]
    public void Houses_on_both_sides_make_the_echo_louder()
    {
        var drive = new TestDrive("dot");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        short[] clap = new short[2400];
        // Only these 600 samples carry sound. Answer leaves out the first 12,000 of its tape, so
        // what it measures is not the clap itself but what comes after it.
        clap.AsSpan(0, 600).Fill(16_000);
        float Answer()
        {
            drive.Run(3);
            var tape = Audio.Recording = new();
            Sounds(drive).PlayOneShot(new("clap", clap), AudioVolumeCategory.Engine);
            drive.Run(0.6f);
            return Level(tape.Left.AsSpan(12_000));
        }
        float inTheOpen = Answer();
        var houses = new SceneObject("houses");
        // The walls are 2 m thick and centred 9 m from the car, so their faces are 8 m away on
        // either side.
        foreach (int side in (int[])[-1, 1])
            houses.Add<BoxCollider>(wall => (wall.Centre, wall.Size) = (drive.Car.Transform.Position + new Vector3(9 * side, 5, 0), new(2, 12, 60)));
        Assert.InRange(Answer() / inTheOpen, 2, 8);
    }

    [Fact]
    public void Switching_off_the_ignition_silences_the_engine()
    {
        var drive = new TestDrive("muscle");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var tape = Audio.Recording = new();
        drive.Run(1);
        drive.Car.SetIgnitionState(false);
        drive.Run(3);
        drive.Car.SetIgnitionState(true);
        drive.Run(3);
        float[] heard = tape.Left;
        // The tape covers 1 s of running, 3 s off and 3 s on again. Each span is taken late in its
        // phase, so the engine has had time to die down or come up.
        float running = Level(heard.AsSpan(24_000, 24_000)), off = Level(heard.AsSpan(168_000, 24_000));
        float again = Level(heard.AsSpan(^24_000..));
        Assert.True(off < 0.02f * running);
        Assert.InRange(again, 0.5f * running, 2 * running);
    }

    [Fact]
    public void An_electric_car_is_silent_at_rest_and_hums_while_driving()
    {
        var drive = new TestDrive("dot");
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        var tape = Audio.Recording;
        // A null tape gets one second in any case. After that, seconds are tried, each on a new
        // tape, until one is silent as a whole or the tries reach ten.
        for (int tries = 0; tape is null || tries < 10 && tape.Left.Max() > 1e-6f; tries++) // it settles on its wheels, which may be heard late
        {
            tape = Audio.Recording = new();
            drive.Run(1);
        }
        Assert.Equal(0, tape.Left.Max(), 1e-6f);
        tape = Audio.Recording = new();
        drive.Run(3, static () => new(Gas: 1));
        Assert.True(drive.Car.Object.FindInChildren<EngineSynthesiser>() == null);
        Assert.True(Level(tape.Left.AsSpan(^24_000..)) > 0.01f);
    }

    [Fact]
    public void The_exhaust_pops_after_lifting_off_the_gas_but_not_too_often()
    {
        var drive = new TestDrive("coupe");
        Audio.Recording = new(); // needed, because the pops are triggered by the rendered sound
        var pops = new List<double>();
        drive.Car.OnExhaustPop += () => pops.Add(Clock.Time);
        for (int i = 0; i < 4; i++)
        {
            drive.Run(3, static () => new(Gas: 1));
            drive.Run(1.5f);
        }
        Assert.NotEmpty(pops);
        // The 1e-6 allows for rounding in the times. A single pop passes this loop unchecked, and
        // NotEmpty rules out that there was none.
        for (int i = 1; i < pops.Count; i++) Assert.True(pops[i] - pops[i - 1] >= 0.2 - 1e-6);
    }

    [Fact]
    public void The_rpm_of_another_players_engine_is_estimated_from_speed_and_gear()
    {
        var drive = new TestDrive("saloon");
        var (engine, values) = (drive.Car.engineSoundManager!, drive.Car.carValuesManager);
        // Gear 0 gives MaxRPM here, while gear 99, which has no ratio, falls back to IdleRPM. A
        // speed of 90 in first gear ends at MaxRPM.
        Assert.Equal(values.MaxRPM, engine.EstimateProxyRpm(30, 1, 0));
        Assert.Equal(values.IdleRPM, engine.EstimateProxyRpm(30, 1, 99));
        Assert.Equal(values.MaxRPM, engine.EstimateProxyRpm(90, 0, 1));
        // Gears count from 1 and the ratios from 0, so gear 3 is at index 2.
        float third = values.CustomGearRatios![2];
        float expected = CarCalculationUtility.CalculateRPMFromSpeed(20, third, values.FinalDriveRatio, values.WheelRadius);
        Assert.Equal(expected, engine.EstimateProxyRpm(20, 0, 3));
    }

    /// <summary>Two triggers that overlap; the car stands in both, then in one, then outside.</summary>
    [Fact]
    public void Tunnel_reverb_lasts_until_the_car_has_left_every_part_of_the_tunnel()
    {
        var drive = new TestDrive("dot", layGround: static () =>
        {
            new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), new(0, -5, 0)));
            // Each trigger is 30 wide, so they cover x from -15 to 15 and from 5 to 35. The car
            // stands at 10 in both, at 30 only in the second and at 60 in neither.
            foreach (float x in (float[])[0, 20])
                new SceneObject("tunnel") { Tag = "Tunnel" }.Add<BoxCollider>(box =>
                    (box.Size, box.Centre, box.IsTrigger) = (new(30, 8, 30), new(x, 4, 0), true));
        });
        var noise = new Noise(3);
        var bang = new AudioClip("bang", [.. Enumerable.Range(0, 2400).Select(_ => (short)(9000 * noise.Next()))]);

        float both = Ring(10), one = Ring(30), outside = Ring(60), again = Ring(10);
        Assert.InRange(one, both / 2, both * 2); // the engine idles beside it, never twice the same
        Assert.InRange(again, both / 2, both * 2);
        Assert.True(outside < 0.1f * both);

        float Ring(float x)
        {
            drive.Body.Teleport(new(x, 0.1f, 0), Quaternion.Identity);
            Audio.Recording = new();
            drive.Run(1.5f);
            var tape = Audio.Recording = new();
            Sounds(drive).PlayOneShot(bang, AudioVolumeCategory.VehicleSfx);
            drive.Run(0.9f);
            // Only the end of the tape counts, well after the 2400 samples of the bang, so the
            // level is that of the reverb.
            return Level(tape.Left.AsSpan(^14_400..));
        }
    }
}
