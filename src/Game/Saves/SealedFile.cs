using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>An encrypted save, and beside it a copy from which it is restored when it is damaged or missing.</summary>
static class SealedFile
{
    public static string CopyOf(string path) => $"{path}.copy";
    public static bool Exists(string path) => File.Exists(path) || File.Exists(CopyOf(path));

    /// <summary>False if neither the file nor its copy can be opened. A file that cannot be opened is moved aside.</summary>
    public static bool TryRead(string path, string seal, out string? json)
    {
        if (LocalSaveJsonCache.TryGetUpToDateJson(path, out json)) return true;
        if (!TryOpen(path, seal, out json, out byte[] bytes))
        {
            if (LocalSaveCrypto.IsOfNewerGame(bytes)) return false; // must stay as it is
            bool hasCopy = TryOpen(CopyOf(path), seal, out json, out byte[] copy);
            LocalSaveMaintenance.HandleDecryptFailure(path);
            if (!hasCopy)
            {
                LocalSaveMaintenance.NoteLoss();
                return false;
            }
            GameLog.Warn($"[LocalSave] '{path}' is damaged or gone and comes back from its copy");
            Write(path, copy);
        }
        LocalSaveJsonCache.SetJson(path, json);
        return true;
    }

    static bool TryOpen(string path, string seal, out string? json, out byte[] bytes)
    {
        bytes = File.Exists(path) ? File.ReadAllBytes(path) : [];
        return LocalSaveCrypto.TryDecryptToUtf8Json(bytes, seal, out json);
    }

    /// <summary>False if it could not be written; the old file then stays.</summary>
    public static bool Write(string path, byte[] bytes)
    {
        if (!LocalSaveFileUtil.WriteBytesAtomic(path, bytes)) return false;
        LocalSaveFileUtil.WriteBytesAtomic(CopyOf(path), bytes, isSpare: true);
        return true;
    }

    public static void Delete(string path)
    {
        File.Delete(path);
        File.Delete(CopyOf(path));
        LocalSaveJsonCache.Invalidate(path);
    }

    /// <summary>Throws if a save cannot be read at the moment or was written by a newer version, because continuing would overwrite it.</summary>
    public static void EnsureReadable(string path)
    {
        if (!File.Exists(path) && !File.Exists(path = CopyOf(path))) return;
        try
        {
            Span<byte> start = stackalloc byte[LocalSaveCrypto.HeaderBytes];
            using var file = File.OpenRead(path);
            if (!LocalSaveCrypto.IsOfNewerGame(start[..file.ReadAtLeast(start, start.Length, throwOnEndOfStream: false)])) return;
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            throw new IOException($"{path} cannot be read now: {fault.Message}");
        }
        throw new IOException("Your saves were written by a newer version of the game. Please use that version: this one would lose data.");
    }
}
