using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Saves;

/// <summary>Moves saves aside that cannot be opened any more, and always keeps a copy.</summary>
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

    /// <summary>Losses are mostly noticed during loading, when no message can be read, so the player is told again at its end.</summary>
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
            SealedFile.Delete(filePath); // also deletes the spare copy
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Warn($"[LocalSave] Failed deleting '{filePath}': {fault.Message}");
        }
    }

    /// <summary>
    /// Called once at the start, before anything is loaded. Throws, with a message for the player, if this version must not overwrite the saves.
    /// </summary>
    public static void EnsureReadable()
    {
        if (!Preferences.IsReadable) throw new IOException($"The saves in {Storage.DataFolder} cannot be read now.");
        string[] saves = [UserDetailsPath, ProgressionPath, GameSettingsJsonHandler.GetFilePath(), .. CarJsonHandler.GetAllCarFiles()];
        foreach (string path in saves) SealedFile.EnsureReadable(path);
    }

    /// <summary>Moves a save aside that cannot be decrypted, unless the key itself cannot be read at the moment.</summary>
    public static void HandleDecryptFailure(string filePath)
    {
        if (Preferences.IsReadable) TryDeleteFile(filePath);
    }

    /// <summary>
    /// Called once at the start, before anything is loaded. If the installation's key is lost, its saves can never be opened again: they are moved aside, and
    /// the player starts from the beginning.
    /// </summary>
    public static void RunBootKeyLossSweepIfNeeded()
    {
        InstallKeyStore.ForgetForeignKey(OpensUserDetails);
        if (!InstallKeyStore.TryGetInstallKey(out _) && Preferences.IsReadable && HasAnyEncryptedFiles())
        {
            GameLog.Warn("[LocalSave] Install key missing but encrypted saves exist. Wiping encrypted saves (treat as new install).");
            HandleInstallKeyLossSweep();
        }
        InstallKeyStore.GetOrCreateInstallKey(); // throws while the key may exist but cannot be read
    }

    static bool OpensUserDetails(byte[] key) => Array.Exists([UserDetailsPath, SealedFile.CopyOf(UserDetailsPath)], path => File.Exists(path)
        && LocalSaveCrypto.TryDecryptToUtf8Json(File.ReadAllBytes(path), UserDetailsJsonHandler.FileName, key, out _));

    /// <summary>Leaves the settings alone: their handler notices by itself that they cannot be opened.</summary>
    public static void HandleInstallKeyLossSweep()
    {
        foreach (string path in FindEncryptedFiles()) TryDeleteFile(path);
        NoteLoss();
    }

    public static bool HasAnyEncryptedFiles() => FindEncryptedFiles().Any();

    static IEnumerable<string> FindEncryptedFiles() =>
        CarJsonHandler.GetAllCarFiles().Prepend(ProgressionPath).Prepend(UserDetailsPath).Where(LocalSaveCrypto.LooksEncryptedFile);
}
