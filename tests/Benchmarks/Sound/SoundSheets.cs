/*
 * Writes the level tables to a text file and the console, then draws three sheets of pictures into
 * the same folder. Order maps and idle waves play an engine alone through Stage, while the drives
 * record a whole car from Audio.Recording and also save it as a WAV file. Run creates the folder
 * first, since everything after it writes there.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Tests.Driving;
using Kestrava.Tests.Sound;
using SkiaSharp;

namespace Kestrava.Benchmarks.Sound;

/// <summary>Makes sounds visible: a table of levels and pictures, in artifacts/sound. All of it comes out of the game's own mixer.</summary>
static class SoundSheets
{
    static readonly string folder = Path.Combine(Storage.BakedFolder, "..", "sound");

    public static void Run()
    {
        Directory.CreateDirectory(folder);
        using var levels = new StringWriter();
        EngineTable.Write(levels);
        SoundTable.Write(levels);
        File.WriteAllText(Path.Combine(folder, "levels.txt"), levels.ToString());
        Console.WriteLine(levels);
        DrawOrderMaps();
        DrawIdling();
        DrawDrives("muscle", "hatch", "electric");
        Console.WriteLine($"  Pictures and levels are in {Path.GetFullPath(folder)}");
    }

    /// <summary>Revolutions against orders: lines that belong to the crank lie flat, resonances of the pipes cross them.</summary>
    static void DrawOrderMaps()
    {
        const int halfOrders = 25, across = 4;
        // The number of rows is rounded up: nine engines, four across, need three rows.
        using var picture = new Picture(12 + across * 350, 12 + (EngineRange.All.Length + across - 1) / across * 265);
        foreach (var (n, engine) in EngineRange.All.Index())
        {
            // The columns below lie between 1.6 and 8.36 s, inside the sweep's even climb from 1
            // to 9 s, so revolutions grow steadily to the right.
            var (samples, cycles) = Stage.Run(new(engine), 9, time => EngineTable.Sweep(engine, time));
            float[][] columns = [.. Enumerable.Range(0, 160)
                .Select(i => Orders.At(samples, cycles, (int)(Rate.Hertz * (1.6 + i * 0.0425)), halfOrders))];
            var place = SKRect.Create(30 + n % across * 350, 30 + n / across * 265, 316, 225);
            // Entry 0 is left out: y = 0 shows entry 1, the half order 0.5, and y = 0.5 shows
            // entry 13, order 6.5. Min keeps y = 1 inside the array.
            picture.Map(place, $"{engine.Name}: {engine.Layout.Name}",
                (x, y) => columns[(int)(x * columns.Length)][Math.Min((int)(y * (halfOrders - 1)) + 1, halfOrders - 1)], 45);
            // Order 2 is entry 4, which fills the height from 3/24 to 4/24; its label goes to the
            // middle, 3.5/24, and 4 pixels lower to centre the digits.
            for (int order = 2; order <= 12; order += 2)
                picture.Text($"{order}", place.Left - 18, place.Bottom - place.Height * (2 * order - 0.5f) / (halfOrders - 1) + 4, 10);
        }
        picture.Save(Path.Combine(folder, "orders.png"));
    }

    /// <summary>Half a second of each engine at idle: every pulse can be counted.</summary>
    static void DrawIdling()
    {
        using var picture = new Picture(1300, 10 + 85 * EngineRange.All.Length);
        foreach (var (n, engine) in EngineRange.All.Index())
        {
            // The last half second of three, when the start of the sound is over.
            float[] part = Stage.Run(new(engine), 3, _ => new(engine.IdleRpm, 0)).Samples[^(Rate.Hertz / 2)..];
            // Averages 16 samples into one point and puts silence at 1, the middle of the curve's
            // range of 2. Half the peak gives 1.5, three quarters of the height.
            float[] wave = [.. part.Chunk(16).Select(chunk => 1 + chunk.Average() / part.Max())];
            picture.Curve(SKRect.Create(20, 24 + 85 * n, 1260, 66), wave, 2, new SKColor(255, 190, 90));
            picture.Text($"{engine.Name}: {engine.Layout.Name}", 22, 18 + 85 * n);
        }
        picture.Save(Path.Combine(folder, "idle.png"));
    }

    /// <summary>Revolutions (blue) and speed (green) of a short drive over the sound that the car made of it.</summary>
    static void DrawDrives(params string[] cars)
    {
        using var picture = new Picture(1300, 12 + 330 * cars.Length);
        foreach (var (n, car) in cars.Index())
        {
            var drive = new TestDrive(car);
            new SceneObject("volumes").Add<AudioSettingsApplier>();
            References.SetCurrentVehicle(drive.Car.vehicleManager);
            // A new tape for each car, so that no drive holds sound of the one before.
            var tape = Audio.Recording = new();
            // Log entries from before the recording are skipped in the curves, so that they start
            // together with the spectrogram.
            int from = drive.Log.Count;
            drive.Run(1);
            drive.Run(11, () => new(Gas: 1));
            drive.Run(2);
            drive.Run(2, () => new(Brake: 0.6f));
            drive.Run(1, () => new(Gas: 0.5f, Steer: 1, Handbrake: true));
            drive.Run(3, () => new(Gas: 1, Steer: 0.6f));
            drive.Run(3, () => new(Brake: 1));
            tape.Save(Path.Combine(folder, $"drive {car}.wav"));

            var place = SKRect.Create(20, 32 + 330 * n, 1260, 290);
            string loudness = $"{Loudness.Of(tape.Left, tape.Right):0.0} LUFS";
            // The picture shows the left channel alone, while the loudness comes from both.
            picture.Spectrogram(place, tape.Left, $"{car}: gears, lift, brake, handbrake turn, slide, stop; {loudness}", 30, 12_000, 4096);
            // The electric car gets a wider scale, since Curve would cut revolutions above the
            // highest value to a flat line.
            float mostRpm = car == "electric" ? 30_000 : 12_000;
            picture.Curve(place, [.. drive.Log.Skip(from).Select(sample => sample.Rpm)], mostRpm, new SKColor(120, 230, 255));
            picture.Curve(place, [.. drive.Log.Skip(from).Select(sample => sample.Speed)], 150, new SKColor(160, 255, 160));
        }
        picture.Save(Path.Combine(folder, "drive.png"));
    }
}
