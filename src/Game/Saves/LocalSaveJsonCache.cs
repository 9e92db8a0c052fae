using Kestrava.Engine;

namespace Kestrava.Game.Saves;

/// <summary>Caches the decrypted text of files that this process has read or written, until something else changes them.</summary>
public static class LocalSaveJsonCache
{
    const int MaxEntries = 128;

    readonly record struct Entry(long LastWriteTicksUtc, string Json);

    static readonly Dictionary<string, Entry> cache = new(MaxEntries, StringComparer.Ordinal);

    public static bool TryGetUpToDateJson(string filePath, out string? json)
    {
        json = null;
        if (!cache.TryGetValue(filePath, out var entry) || entry.LastWriteTicksUtc != GetLastWriteTicksUtcSafe(filePath)) return false;
        json = entry.Json;
        return true;
    }

    /// <summary>An empty text removes the file from the cache.</summary>
    public static void SetJson(string filePath, string? json)
    {
        if (string.IsNullOrEmpty(json))
        {
            Invalidate(filePath);
            return;
        }
        if (cache.Count >= MaxEntries && !cache.ContainsKey(filePath)) cache.Clear();
        cache[filePath] = new(GetLastWriteTicksUtcSafe(filePath), json);
    }

    public static void Invalidate(string filePath) => cache.Remove(filePath);
    static LocalSaveJsonCache() => Statics.ResetWith(Clear);

    public static void Clear() => cache.Clear();
    internal static int Count => cache.Count;

    /// <summary>−1 for a file that isn't there.</summary>
    static long GetLastWriteTicksUtcSafe(string filePath)
    {
        try
        {
            return File.Exists(filePath) ? File.GetLastWriteTimeUtc(filePath).Ticks : -1;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            return -1;
        }
    }
}
