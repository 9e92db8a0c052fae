using System.Text.Json;
using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Saves;

/// <summary>
/// A record that is loaded once and saved as a whole. All changes within one frame are saved together: the record is serialised and encrypted on the main
/// thread at the end of the frame, and written in the background. All requests made during a save lead to just one more.
/// </summary>
sealed class SavedDocument<T>(string fileName, Action<T> afterLoad, SavedDocument<T>.Messages messages) where T : class
{
    /// <summary>What the log says when something fails; the reason follows.</summary>
    public sealed record Messages(string Save, string SaveSync, string Load);

    const float ReadingTime = 5; // seconds
    const double TellsAgainAfter = 120; // seconds; a loading screen may have hidden the first message
    const double TriesAgainAfter = 5;   // seconds; there may be room on the disk by then

    readonly Lock disk = new();
    bool _isSaving, _pendingSave;
    Func<T?>? withoutRoom; // returns the document that could not be written
    int lastSealed, lastWritten; // so that a late background write never replaces what was saved after it
    double toldAt = double.NegativeInfinity;
    Task running = Task.CompletedTask;

    /// <summary>Awaited before every write, for data that must be on the disk first.</summary>
    public Func<Task>? After;

    /// <summary>Completes when all requested saves are on the disk. Retries a save that could not be written.</summary>
    public Task Finish(Func<T?> current) => running.IsCompleted && lastWritten < lastSealed ? Save(current) : running;

    public string FilePath => PersistentDataPathHelper.GetSaveFilePath(fileName);
    public bool Exists => SealedFile.Exists(FilePath);

    /// <summary>After every save.</summary>
    public event Action? Saved;

    /// <summary>Null when there is none, or none that can be read; a file that does not open is then moved aside.</summary>
    public T? Load()
    {
        try
        {
            if (!Exists || !SealedFile.TryRead(FilePath, fileName, out string? json)) return null;
            object? read = LocalSaveJsonSerializer.Deserialize<T>(json!);
            if (read is not T document) return null;
            afterLoad(document);
            return document;
        }
        catch (JsonException fault)
        {
            GameLog.Fault(fault, $"{messages.Load}{fault}");
            LocalSaveFileUtil.TryCreateBackup(FilePath); // the next save replaces it
            return null;
        }
    }

    /// <summary>Saves what <paramref name="current"/> returns at the time of writing. The game does not quit before this is done.</summary>
    public Task Save(Func<T?> current)
    {
        if (_isSaving) _pendingSave = true;
        else if (current() is T) GameLoop.KeepAliveFor(running = SaveUntilQuiet(current));
        return running;
    }

    async Task SaveUntilQuiet(Func<T?> current)
    {
        _isSaving = true;
        do
        {
            await Task.Yield(); // related changes, such as a payment and what was bought, happen within one frame
            _pendingSave = false;
            try
            {
                await SaveOnce(current);
            }
            catch (Exception fault)
            {
                GameLog.Fault(fault, $"{messages.Save}{fault}");
            }
        }
        while (_pendingSave);
        _isSaving = false;
    }

    async Task SaveOnce(Func<T?> current)
    {
        byte[] sealedJson = Seal(current()!, out string json);
        var (path, number) = (FilePath, ++lastSealed);
        if (After is not null) await After();
        if (await Worker.Run(() => Write(path, sealedJson, number))) LocalSaveJsonCache.SetJson(path, json);
        else if (lastWritten < number) HandleFullDisk(current);
        Saved?.Invoke();
    }

    void HandleFullDisk(Func<T?> current)
    {
        if (GameLoop.IsQuitting) return;
        bool isWaiting = withoutRoom is not null;
        withoutRoom = current;
        if (!isWaiting) GameLoop.KeepAliveFor(TryAgain());
        if (Clock.SinceStart < toldAt + TellsAgainAfter) return;
        toldAt = Clock.SinceStart;
        InfoToast.Show(LocalSaveFileUtil.NoRoom, ReadingTime);
    }

    /// <summary>Retries after a while, or when the game quits, which is the last chance.</summary>
    async Task TryAgain()
    {
        for (double next = Clock.SinceStart + TriesAgainAfter; !GameLoop.IsQuitting && Clock.SinceStart < next;) await Task.Yield();
        var current = withoutRoom!;
        withoutRoom = null;
        _ = Finish(current);
    }

    /// <summary>Writes before it returns, for moments after which the game may be killed.</summary>
    public bool SaveSync(T document)
    {
        try
        {
            byte[] sealedJson = Seal(document, out string json);
            if (!Write(FilePath, sealedJson, ++lastSealed))
            {
                HandleFullDisk(() => document);
                return false;
            }
            LocalSaveJsonCache.SetJson(FilePath, json);
            return true;
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"{messages.SaveSync}{fault}");
            return false;
        }
    }

    bool Write(string path, byte[] sealedJson, int number)
    {
        lock (disk)
        {
            if (number < lastWritten || !SealedFile.Write(path, sealedJson)) return false;
            lastWritten = number;
            return true;
        }
    }

    byte[] Seal(T document, out string json)
    {
        json = LocalSaveJsonSerializer.Serialize(document);
        return LocalSaveCrypto.EncryptUtf8Json(json, fileName);
    }

    /// <summary>For a new game in the same process, as in tests.</summary>
    public void Forget()
    {
        _isSaving = _pendingSave = false;
        withoutRoom = null;
        toldAt = double.NegativeInfinity;
        running = Task.CompletedTask; // the last save may have been interrupted
        Saved = null;
    }
}
