/*
 * Runs the real game up to the vinyl editor, covers a car with decals and measures the main
 * thread's work in each frame of a gesture. Tell repeats a gesture with a simulated mouse and
 * keeps the calmest time of each frame; selecting layers is timed separately at the end. The steps
 * depend on each other: menus need frames to open, and a gesture acts on whatever is selected at
 * that moment.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Liveries;
using Kestrava.Game.Menus;
using Kestrava.Game.Workshop;

namespace Kestrava.Benchmarks.Workshop;

/// <summary>How long the main thread works while a decal is dragged over a hundred others, turned, released, painted sharp, or selected.</summary>
static class LiveryBenchmark
{
    const int Others = 100, Layers = 200, Frames = 120, Rounds = 3;

    public static void Run()
    {
        // Set before the game starts, so that it works in a temporary folder, which is deleted
        // after Quit.
        Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        WorkshopBenchmark.StartWithCar("hatch");
        MenuTransitionManager.Instance!.GoCustomize();
        WorkshopBenchmark.Steps(60);
        var workshop = PersistentReferenceHolder.Instance!.customizePanel!.Get<CustomizePanelManager>()!;
        workshop.SelectCategory((int)CustomizationCategoryType.Vinyl);
        WorkshopBenchmark.Steps(60);
        var editors = new List<VinylSceneController>(); // number plates have their own editor
        workshop.Object.FindInChildren(editors);
        // Single throws unless exactly one editor is active, so a wrong one is not measured
        // unnoticed.
        var editor = editors.Single(static editor => editor.IsActiveAndEnabled);
        var all = References.VinylDatabase!.vinyls;
        // A grid of ten by ten, 0.3 apart: decal 37 sits at x = 0.6, y = -0.6.
        editor.PlaceGroup(Enumerable.Range(0, Others).Select(i => new VinylDecalData
        {
            netId = all[i % all.Count].netId, isText = all[i % all.Count].isText, text = "Kestrava",
            scale = new(0.4f), rotation = i * 7, color = new(1, i / 100f, 0, 1),
            position = new(i % 10 * 0.3f - 1.5f, i / 10 * 0.3f - 1.5f, 0),
        }));
        editor.ClearSelection();
        editor.PlaceVinyl(all[8], new() { color = Vector4.One });
        WorkshopBenchmark.Steps(60);

        Tell("dragged", editor.OnMoveButtonDown);
        Tell("rotated", editor.OnRotateButtonDown);
        editor.ClearSelection();
        // Toggles indices 0, 5 and so on up to 95, twenty decals in all.
        for (int i = 0; i < 20; i++) editor.ToggleGroupSelection(i * 5);
        Tell("dragged with 19 others", editor.OnMoveButtonDown);
        editor.PlaceGroup(Enumerable.Repeat(new VinylDecalData { netId = all[0].netId }, Layers));
        // Each choice includes two frames, so that work put off to the next frame counts too.
        double[] choices = [.. Enumerable.Range(0, 30).Select(i => WorkshopBenchmark.Worked(() =>
        {
            editor.SelectVinylAtIndex(i * 7);
            WorkshopBenchmark.Steps(2);
        }))];
        Measure.Tell($"selecting one of {editor.GetVinylCount()} layers", choices.Order().ElementAt(choices.Length / 2), "ms", 16);
        GameLoop.Quit();
        Directory.Delete(Storage.DataFolder, recursive: true);

        void Tell(string what, Action take)
        {
            // Least time of each frame number over the three rounds: a disturbance in one round
            // drops out, while work that returns at the same frame stays.
            double[] calmest = [.. Enumerable.Repeat(double.MaxValue, Frames)];
            for (int round = 0; round < Rounds; round++)
            {
                // The pointer must be at its start, and the game must have seen it, before the
                // gesture begins.
                Point(0);
                WorkshopBenchmark.Steps(2);
                take();
                var before = editor.GetVinylDataAtIndex(editor.selectedVinylIndex)!;
                for (int i = 0; i < Frames; i++)
                {
                    // Released at frame 90, so the last 30 frames show the cost of letting go and
                    // painting.
                    if (i == Frames * 3 / 4) editor.EndGesture();
                    Point(i);
                    calmest[i] = Math.Min(calmest[i], WorkshopBenchmark.Worked(static () => WorkshopBenchmark.Steps(1)));
                    Thread.Sleep(2); // gives the paint thread time to work
                }
                var after = editor.GetVinylDataAtIndex(editor.selectedVinylIndex)!;
                // Had the decal neither moved nor turned, the times would be those of an idle
                // editor, so the run stops here.
                if (before.position == after.position && before.rotation == after.rotation) throw new InvalidOperationException("The pointer missed the car");
            }
            Measure.Tell($"slowest frame while a decal is {what}", calmest.Max(), "ms", 4);
            Measure.Tell("median of these frames", calmest.Order().ElementAt(Frames / 2), "ms", 2);
        }
    }

    /// <summary>
    /// Swings around (760, 320), by 100 pixels across and 30 up and down at different speeds, so
    /// the pointer keeps moving; step 0 is (760, 350).
    /// </summary>
    static void Point(int step) =>
        Devices.ReportMouse(new Vector2(760 + 100 * MathF.Sin(step / 9f), 320 + 30 * MathF.Cos(step / 7f)), Vector2.Zero);
}
