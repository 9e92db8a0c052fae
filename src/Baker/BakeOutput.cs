using System.Diagnostics;
using Kestrava.Baker.Surfaces;
using SkiaSharp;

namespace Kestrava.Baker;

/// <summary>Where a step writes its files. All members are thread-safe.</summary>
public sealed class BakeOutput(string step, string repository, string folder)
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(2); // between two progress lines of one step

    readonly Lock reporting = new();
    long lastReport = Stopwatch.GetTimestamp();

    public string Repository => repository;

    public void Write(string file, Action<BinaryWriter> write)
    {
        string path = Path.Combine(folder, file);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var writer = new BinaryWriter(File.Create(path));
        write(writer);
    }

    /// <summary>Draws a picture and writes it as a PNG.</summary>
    internal void WritePicture(string file, int width, int height, Action<Artist> draw, bool hasHoles = false)
    {
        using var picture = new SKBitmap(width, height, SKColorType.Rgba8888, hasHoles ? SKAlphaType.Premul : SKAlphaType.Opaque);
        using var canvas = new SKCanvas(picture);
        if (hasHoles) canvas.Clear();
        draw(new(canvas));
        canvas.Flush();
        using var data = picture.Encode(SKEncodedImageFormat.Png, 100);
        Write(file, writer => writer.Write(data.AsSpan()));
    }

    /// <summary>Reports the progress of a long step from time to time.</summary>
    public void Report(int done, int all)
    {
        lock (reporting)
        {
            if (done >= all || Stopwatch.GetElapsedTime(lastReport) < patience) return;
            lastReport = Stopwatch.GetTimestamp();
            Console.WriteLine($"  {step}: {done} of {all}");
        }
    }
}
