using System.Diagnostics;

namespace Kestrava.Baker;

/// <summary>Where a step puts what it makes. All of it may be called from several threads.</summary>
public sealed class BakeOutput(string step, string repository, string folder)
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(2); // between two lines about one step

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

    /// <summary>Tells now and then how far a long step has come.</summary>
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
