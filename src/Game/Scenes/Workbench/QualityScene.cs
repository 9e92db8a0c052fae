using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>
/// <c>./play --scene Quality</c> takes a picture of the same place with each quality preset, measures how long a frame takes, and quits.
/// In between it changes the level of the shaders alone: block by block, so that a busy machine slows down all of them.
/// </summary>
public sealed class QualityScene : Component
{
    const string Folder = "artifacts/quality";
    const float Settling = 2, Sample = 6; // seconds
    const int Rounds = 8, Block = 6;      // of frames

    static readonly string[] presets = ["low", "medium", "high", "ultra"];
    static readonly RoadMoment moment = new("Grand Tour", 0.4f, 17, "supercar");

    [Needed] public WorldChunkStreamingManager Streaming = null!;

    public static void Register() => SceneLoader.Register("Quality", static () =>
    {
        IslandWorldScene.Hour = moment.Hour;
        var streaming = IslandWorldScene.AddWorld();
        Ride.Begin(moment).Object.Add<QualityScene>(scene => scene.Streaming = streaming);
    }, BakedWorld.Load);

    protected override void Started() => StartRoutine(Compare());

    IEnumerator<Wait> Compare()
    {
        Directory.CreateDirectory(Folder);
        var meadow = SceneLoader.FindFirst<Meadow>()!;
        List<string> times = [];
        for (int level = 0; level < presets.Length; level++)
        {
            GameSettingsData.Instance = new() { Quality = level }; // the player's own settings stay in their file
            GraphicsSettingsRuntime.ApplySavedSettings();
            DrawingSettings.FrameCap = 0;
            yield return Wait.RealSeconds(Settling);
            yield return Wait.Until(() => Streaming.IsSettled && meadow.IsGrown);
            var (frame, start) = (Clock.Frame, Clock.SinceStart);
            yield return Wait.RealSeconds(Sample);
            double time = (Clock.SinceStart - start) / (Clock.Frame - frame) * 1000;
            times.Add(string.Create(CultureInfo.InvariantCulture,
                $"{presets[level],-7} {time,6:0.0} ms a frame, {Renderer.DrawCalls} draw calls, {Renderer.Triangles:N0} triangles"));
            yield return Wait.EndOfFrame;
            Renderer.SavePicture(Path.Combine(Folder, presets[level] + ".png"));
        }
        GameSettingsData.Instance = new() { Quality = 2 };
        GraphicsSettingsRuntime.ApplySavedSettings();
        DrawingSettings.FrameCap = 0;
        List<double>[] blocks = [.. Enumerable.Range(0, ShaderQualityRuntime.High + 1).Select(static _ => new List<double>())]; // seconds for a frame
        for (int round = 0; round <= Rounds; round++)
            for (int level = 0; level < blocks.Length; level++)
            {
                ShaderQualityRuntime.Apply(level);
                for (int i = 0; i < 2; i++) yield return Wait.EndOfFrame;
                double start = Clock.SinceStart;
                for (int i = 0; i < Block; i++) yield return Wait.EndOfFrame;
                if (round == 0) Renderer.SavePicture(Path.Combine(Folder, $"shaders-{level}.png")); // not measured, since shaders were compiled as well
                else blocks[level].Add((Clock.SinceStart - start) / Block);
            }
        var middles = blocks.Select(static (block, level) =>
            string.Create(CultureInfo.InvariantCulture, $"level {level} {block.Order().ElementAt(block.Count / 2) * 1000:0.0} ms"));
        times.Add($"shaders alone: {string.Join(", ", middles)}");
        File.WriteAllLines(Path.Combine(Folder, "frame-times.txt"), times);
        GameLoop.Quit();
    }
}
