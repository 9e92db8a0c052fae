using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Saves;

/// <summary>Takes saves out of the way that cannot be opened any more, always with a copy beside them.</summary>
public static class LocalSaveMaintenance
{
    public static string UserDetailsPath => PersistentDataPathHelper.GetSaveFilePath(UserDetailsJsonHandler.FileName);
    public static string ProgressionPath => PersistentDataPathHelper.GetSaveFilePath(ProgressionJsonHandler.FileName);
    public static string CarConfigsFolder => CarJsonHandler.GetSaveFolder();

    const string Loss = "Saves that could not be opened were set aside, not deleted.";
    const float ReadingTime = 8; // seconds

    static bool hasLoss;

    static LocalSaveMaintenance() => Statics.ResetWith(static () => hasLoss = false);

    public static void NoteLoss()
    {
        hasLoss = true;
        TellOfLoss();
    }

    /// <summary>Most is lost behind the loading screen, where nobody can read it: at its end the player hears of it.</summary>
    public static void TellOfLoss()
    {
        if (hasLoss) InfoToast.Show(Loss, ReadingTime);
    }

    public static void TryDeleteFile(string filePath)
    {
        try
        {
            if (!File.Exists(filePath)) return;
            File.Move(filePath, LocalSaveFileUtil.GetUniqueBackupPath(filePath)); // needs no room on the disk, as a copy would
            SealedFile.Delete(filePath); // its copy with it
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[LocalSave] Failed deleting '{filePath}': {fault.Message}");
        }
    }

    /// <summary>Once at the start, before anything is loaded: throws, with a sentence for the player, when this game must not touch what is there.</summary>
    public static void EnsureReadable()
    {
        if (!Preferences.IsReadable) throw new IOException($"The saves in {Storage.DataFolder} cannot be read now.");
        string[] saves = [UserDetailsPath, ProgressionPath, GameSettingsJsonHandler.GetFilePath(), .. CarJsonHandler.GetAllCarFiles()];
        foreach (string path in saves) SealedFile.EnsureReadable(path);
    }

    /// <summary>For a save that does not open. While the key itself is out of reach, that is no fault of the save, and it stays.</summary>
    public static void HandleDecryptFailure(string filePath)
    {
        if (Preferences.IsReadable) TryDeleteFile(filePath);
    }

    /// <summary>
    /// Once at the start, before anything is loaded. With the key of this installation lost, all its saves are sealed for good, and the
    /// game begins anew.
    /// </summary>
    public static void RunBootKeyLossSweepIfNeeded()
    {
        InstallKeyStore.ForgetForeignKey(OpensUserDetails);
        if (!InstallKeyStore.TryGetInstallKey(out _) && Preferences.IsReadable && HasAnyEncryptedFiles())
        {
            GameLog.Warn("[LocalSave] Install key missing but encrypted saves exist. Wiping encrypted saves (treat as new install).");
            HandleInstallKeyLossSweep();
        }
        InstallKeyStore.GetOrCreateInstallKey(); // throws while the key may only be out of reach
    }

    static bool OpensUserDetails(byte[] key) => Array.Exists([UserDetailsPath, SealedFile.CopyOf(UserDetailsPath)], path => File.Exists(path)
        && LocalSaveCrypto.TryDecryptToUtf8Json(File.ReadAllBytes(path), UserDetailsJsonHandler.FileName, key, out _));

    /// <summary>The settings stay: their handler finds out by itself.</summary>
    public static void HandleInstallKeyLossSweep()
    {
        foreach (string path in FindEncryptedFiles()) TryDeleteFile(path);
        NoteLoss();
    }

    public static bool HasAnyEncryptedFiles() => FindEncryptedFiles().Any();

    static IEnumerable<string> FindEncryptedFiles() =>
        CarJsonHandler.GetAllCarFiles().Prepend(ProgressionPath).Prepend(UserDetailsPath).Where(LocalSaveCrypto.LooksEncryptedFile);
}
