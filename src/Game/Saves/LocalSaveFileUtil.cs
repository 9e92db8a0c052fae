using System.Collections.Concurrent;
using System.Globalization;
using System.Text;
using Kestrava.Engine.Content;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>Writes saves so that a crash leaves either the old file or the new one, and backs files up.</summary>
public static class LocalSaveFileUtil
{
    /// <summary>Shown to the player.</summary>
    public const string NoRoom = "Your progress cannot be saved. Is the disk full?";

    const int MostNumberedBackups = 999;

    static readonly ConcurrentDictionary<string, Lock> gates = new(StringComparer.Ordinal); // by path: writes of the same file share a temporary file

    /// <summary>False if writing failed; the old file then stays. Spare copies are not flushed to the disk, to save time.</summary>
    public static bool WriteBytesAtomic(string? filePath, byte[]? bytes, bool isSpare = false)
    {
        if (string.IsNullOrEmpty(filePath) || bytes is null) return false;
        lock (gates.GetOrAdd(filePath, static _ => new Lock()))
        {
            try
            {
                Storage.WriteAtomically(filePath, bytes, flush: !isSpare);
                return true;
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                GameLog.Error($"WriteBytesAtomic: File.Replace failed, leaving original file: {filePath} ({fault.Message})");
                return false;
            }
        }
    }

    public static bool WriteTextAtomic(string? filePath, string? text) => text is not null && WriteBytesAtomic(filePath, Encoding.UTF8.GetBytes(text));

    /// <summary>Best effort: the caller continues without a backup.</summary>
    public static void TryCreateBackup(string? filePath)
    {
        try
        {
            if (File.Exists(filePath)) File.Copy(filePath, GetUniqueBackupPath(filePath));
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[LocalSave] No backup of '{filePath}': {fault.Message}");
        }
    }

    public static string GetUniqueBackupPath(string filePath)
    {
        string stamped = $"{filePath}.{Clock.UtcNow.ToString("yyyyMMddHHmmssfff", CultureInfo.InvariantCulture)}";
        if (!File.Exists($"{stamped}.bak")) return $"{stamped}.bak";
        for (int counter = 1; counter <= MostNumberedBackups; counter++)
            if (!File.Exists($"{stamped}.{counter}.bak")) return $"{stamped}.{counter}.bak";
        return $"{stamped}.{Guid.NewGuid():N}.bak";
    }
}
