using System.Diagnostics;
using Kestrava.Engine.Content;

namespace Kestrava.Benchmarks.Market;

/// <summary>Several server processes on this computer, as if they ran on several machines.</summary>
sealed class Machines(string database, int count) : IDisposable
{
    const int FirstPort = 17410; // the system gives ports above 32,768 to outgoing connections
    const string NoLimit = "1000000";
    static readonly string program = Path.GetFullPath(Path.Combine(Storage.BakedFolder, "../../src/Server/bin/Release/net10.0/Kestrava.Server.dll"));

    readonly Process?[] running = new Process?[count];

    public int[] Ports { get; } = [.. Enumerable.Range(FirstPort, count)];

    public void StartAll()
    {
        for (int i = 0; i < count; i++) Start(i);
    }

    /// <summary>Starts a server, and returns when it accepts requests.</summary>
    public void Start(int number)
    {
        var process = running[number] = Process.Start(new ProcessStartInfo("dotnet", [program, "--port", $"{Ports[number]}", "--database", database,
            "--words", Path.Combine(Storage.BakedFolder, "rooms", "words.json"), "--logins-per-minute", NoLimit, "--requests-per-second", NoLimit])
        { RedirectStandardOutput = true })!;
        while (process.StandardOutput.ReadLine() is { } line)
            if (line.StartsWith("Ready", StringComparison.Ordinal)) return;
        throw new InvalidOperationException("The server ended at once.");
    }

    /// <summary>Kills a server without warning.</summary>
    public void Kill(int number)
    {
        if (running[number] is not { } process) return;
        process.Kill();
        process.WaitForExit(); // its port is free only then
        process.Dispose();
        running[number] = null;
    }

    public void Dispose()
    {
        for (int i = 0; i < count; i++) Kill(i);
    }
}
