using System.Text;
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Analytics;

/// <summary>
/// A log file in the data folder with one JSON line for each event. It never leaves this machine. When it gets too long, it becomes the ".old" file and a new
/// one is begun.
/// </summary>
sealed class LocalRecord(string name)
{
    const long LongestFile = 1 << 20; // bytes

    readonly string path = Path.Combine(Storage.DataFolder, name);
    readonly Lock queue = new();
    Task writing = Task.CompletedTask;

    /// <summary>Completes when all lines so far have been written.</summary>
    public Task Written => writing;

    public void Add(string kind, JsonObject line)
    {
        line.Insert(0, "at", DateTime.UtcNow.ToString("O"));
        line.Insert(1, "kind", kind);
        string text = line.ToJsonString() + "\n";
        Queue(() =>
        {
            if (File.Exists(path) && new FileInfo(path).Length > LongestFile) File.Move(path, path + ".old", overwrite: true);
            File.AppendAllText(path, text, new UTF8Encoding(false));
        });
    }

    public void Clear() => Queue(() => File.Delete(path));

    void Queue(Action change)
    {
        lock (queue) writing = writing.ContinueWith(_ => Try(change), TaskScheduler.Default);
        GameLoop.KeepAliveFor(writing);
    }

    static void Try(Action action)
    {
        try
        {
            action();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            Log.Warn($"[LocalRecord] {fault.Message}");
        }
    }
}
