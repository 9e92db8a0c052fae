using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using SkiaSharp;

namespace Kestrava.Game.World.Viewing;

/// <summary>
/// Visits several views of the island and draws them all on one sheet: the quickest way to see the effect of a change to the
/// world.
/// </summary>
public sealed class TourSheet : Component
{
    const int Across = 4;       // pictures in a row
    const float Settling = 1;   // seconds for all levels of detail to fade in

    [Needed] public FlightCamera Flight = null!;
    [Needed] public WorldChunkStreamingManager Streaming = null!;

    /// <summary>Names of views, or the name of a course, which stands for all views along it.</summary>
    public string[] Views = [];

    /// <summary>The picture file to write. The game quits afterwards.</summary>
    public string File = "artifacts/tour.png";

    protected override void Started() => StartRoutine(Visit());

    IEnumerator<Wait> Visit()
    {
        string[] names = [.. Views.SelectMany(MomentsOf)];
        int width = Renderer.Width, height = Renderer.Height;
        using var sheet = new SKBitmap(width * Math.Min(Across, names.Length), height * ((names.Length + Across - 1) / Across),
            SKColorType.Rgba8888, SKAlphaType.Opaque);
        using var canvas = new SKCanvas(sheet);
        for (int i = 0; i < names.Length; i++)
        {
            if (!Flight.Visit(names[i])) Log.Warn($"The island has no view \"{names[i]}\"");
            yield return Wait.RealSeconds(0.1f);
            while (!Streaming.IsSettled) yield return Wait.NextFrame;
            yield return Wait.RealSeconds(Settling);
            yield return Wait.EndOfFrame;
            using var picture = Renderer.ReadWindow();
            if (picture is null) break; // there is no window to read
            canvas.DrawBitmap(picture, new SKPoint(i % Across * width, i / Across * height), SKSamplingOptions.Default);
            Log.Info($"{names[i]}: {Renderer.DrawCalls} draw calls, {Renderer.Triangles:N0} triangles");
        }
        canvas.Flush();
        using (var file = System.IO.File.Create(File)) sheet.Encode(file, SKEncodedImageFormat.Png, 100);
        GameLoop.Quit();
    }

    static IEnumerable<string> MomentsOf(string name)
    {
        if (BakedWorld.Views.Any(view => view.Name == name)) return [name];
        var moments = BakedWorld.Views.Where(view => view.Name.StartsWith(name + " ", StringComparison.OrdinalIgnoreCase)
            && char.IsDigit(view.Name[^1])).ToArray();
        return moments.Length > 1 ? moments.Select(view => view.Name) : [name];
    }
}
