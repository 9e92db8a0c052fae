using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.World;
using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>
/// <c>./play --scene Quality</c> takes a picture of the same place with each quality preset, measures how long a frame takes, and quits.
/// </summary>
public sealed class QualityScene : Component
{
    const string Folder = "artifacts/quality";
    const float Settling = 2, Sample = 6; // seconds

    static readonly string[] presets = ["low", "medium", "high", "ultra"];
    static readonly RoadMoment moment = new("Grand Tour", 0.4f, 17, "supercar");

    [Needed] public WorldChunkStreamingManager Streaming = null!;

    public static void Register() => SceneLoader.Register("Quality", static () =>
    {
        IslandScene.Hour = moment.Hour;
        var streaming = IslandScene.AddWorld();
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
            GameSettingsData.Instance = new() { Quality = level }; // the player's own stay in their file
            GraphicsSettingsRuntime.ApplySavedSettings();
            DrawingSettings.FrameCap = 0;
            yield return Wait.RealSeconds(Settling);
            yield return Wait.Until(() => Streaming.IsSettled && meadow.IsGrown);
            var (frame, start) = (Clock.Frame, Clock.SinceStart);
            yield return Wait.RealSeconds(Sample);
            double time = (Clock.SinceStart - start) / (Clock.Frame - frame) * 1000;
            times.Add(string.Create(CultureInfo.InvariantCulture, $"{presets[level],-7} {time,6:0.0} ms a frame, {Renderer.DrawCalls} draw calls, {Renderer.Triangles:N0} triangles"));
            yield return Wait.EndOfFrame;
            Renderer.SavePicture(Path.Combine(Folder, presets[level] + ".png"));
        }
        File.WriteAllLines(Path.Combine(Folder, "frame-times.txt"), times);
        GameLoop.Quit();
    }
}
