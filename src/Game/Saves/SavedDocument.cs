using Kestrava.Engine;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>
/// A record that is loaded once and saved whole. Text and seal are made at once on the main thread; the disk is written in the background,
/// and however often a save is asked for meanwhile, one more follows.
/// </summary>
sealed class SavedDocument<T>(string fileName, Action<T> afterLoad, SavedDocument<T>.Messages messages) where T : class
{
    /// <summary>What the log says when something fails; the reason follows.</summary>
    public sealed record Messages(string Save, string SaveSync, string Load);

    bool isSaving, isPending;

    public string FilePath => PersistentDataPathHelper.GetSaveFilePath(fileName);

    /// <summary>After every save.</summary>
    public event Action? Saved;

    /// <summary>Null when there is none, or none that can be read; a file that does not open is then moved aside.</summary>
    public T? Load()
    {
        try
        {
            if (!File.Exists(FilePath) || !TryReadJson(out string? json)) return null;
            object? read = LocalSaveJsonSerializer.Deserialize<T>(json!);
            if (read is not T document) return null;
            afterLoad(document);
            return document;
        }
        catch (Exception fault)
        {
            GameLog.Error($"{messages.Load}{fault}");
            return null;
        }
    }

    bool TryReadJson(out string? json)
    {
        if (LocalSaveJsonCache.TryGetUpToDateJson(FilePath, out json)) return true;
        if (!LocalSaveCrypto.TryDecryptToUtf8Json(File.ReadAllBytes(FilePath), fileName, out json))
        {
            LocalSaveMaintenance.HandleDecryptFailure(FilePath);
            return false;
        }
        LocalSaveJsonCache.SetJson(FilePath, json);
        return true;
    }

    /// <summary>Saves what <paramref name="current"/> gives at that moment. The game does not end before it is done.</summary>
    public void Save(Func<T?> current)
    {
        if (isSaving) isPending = true;
        else if (current() is T) GameLoop.KeepAliveFor(SaveUntilQuiet(current));
    }

    async Task SaveUntilQuiet(Func<T?> current)
    {
        isSaving = true;
        try
        {
            do
            {
                isPending = false;
                byte[] sealedJson = Seal(current()!, out string json);
                string path = FilePath;
                if (await Task.Run(() => LocalSaveFileUtil.WriteBytesAtomic(path, sealedJson))) LocalSaveJsonCache.SetJson(path, json);
                Saved?.Invoke();
            }
            while (isPending);
        }
        catch (Exception fault)
        {
            GameLog.Error($"{messages.Save}{fault}");
        }
        finally
        {
            isSaving = false;
        }
    }

    /// <summary>Writes before it returns, for the moment before the game may be gone.</summary>
    public bool SaveSync(T document)
    {
        try
        {
            byte[] sealedJson = Seal(document, out string json);
            if (!LocalSaveFileUtil.WriteBytesAtomic(FilePath, sealedJson)) return false;
            LocalSaveJsonCache.SetJson(FilePath, json);
            return true;
        }
        catch (Exception fault)
        {
            GameLog.Error($"{messages.SaveSync}{fault}");
            return false;
        }
    }

    byte[] Seal(T document, out string json)
    {
        json = LocalSaveJsonSerializer.Serialize(document);
        return LocalSaveCrypto.EncryptUtf8Json(json, fileName);
    }

    /// <summary>For a game that begins in the same process as another.</summary>
    public void Forget()
    {
        isSaving = isPending = false;
        Saved = null;
    }

    public void Delete()
    {
        try
        {
            File.Delete(FilePath);
            LocalSaveJsonCache.Invalidate(FilePath);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Error($"[LocalSave] Failed to delete '{FilePath}': {fault.Message}");
        }
    }
}
