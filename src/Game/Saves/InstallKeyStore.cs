using System.Security.Cryptography;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Saves;

/// <summary>
/// The secret of this installation, from which the keys of all saves are derived. Without it no save can be opened, so there is a spare copy in a file of its
/// own, which is written only once.
/// </summary>
public static class InstallKeyStore
{
    public const int InstallKeyBytes = 32;
    const string PreferenceKey = "ykoye_crja_zlldkqw_zyb_h41_o6";

    static string SparePath => PersistentDataPathHelper.GetSaveFilePath("saves.key");

    public static bool TryGetInstallKey(out byte[]? key) => (key = KnownKeys.FirstOrDefault()) is not null;

    /// <summary>The key, and the spare one, which differs from it if the preferences were copied from another machine.</summary>
    public static IEnumerable<byte[]> KnownKeys
    {
        get
        {
            if (TryDecodeKey(Preferences.GetText(PreferenceKey), out byte[]? key)) yield return key!;
            if (TryDecodeKey(ReadSpare(), out byte[]? spare)) yield return spare!;
        }
    }

    static string ReadSpare()
    {
        try
        {
            return File.Exists(SparePath) ? File.ReadAllText(SparePath) : "";
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            return "";
        }
    }

    /// <summary>Preferences that were copied from another machine contain its key. It is deleted if only the spare key opens the saves.</summary>
    public static void ForgetForeignKey(Predicate<byte[]> opensSaves)
    {
        if (TryDecodeKey(Preferences.GetText(PreferenceKey), out byte[]? key) && !opensSaves(key!)
            && TryDecodeKey(ReadSpare(), out byte[]? spare) && opensSaves(spare!)) Preferences.Delete(PreferenceKey);
    }

    /// <summary>Creates a key if there is none. Throws while the preferences cannot be read, because they may contain one.</summary>
    public static byte[] GetOrCreateInstallKey()
    {
        bool isKept = TryDecodeKey(Preferences.GetText(PreferenceKey), out byte[]? key);
        if (isKept && File.Exists(SparePath)) return key!;
        if (!Preferences.IsReadable) throw new IOException("The key of the saves cannot be read");
        if (!isKept && !TryGetInstallKey(out key)) key = RandomNumberGenerator.GetBytes(InstallKeyBytes);
        string text = Convert.ToBase64String(key!);
        Preferences.SetText(PreferenceKey, text);
        if (!Preferences.Flush() || !LocalSaveFileUtil.WriteTextAtomic(SparePath, text)) throw new IOException("The key of the saves cannot be written");
        return key!;
    }

    public static bool TryDecodeKey(string? b64, out byte[]? key)
    {
        byte[] decoded = new byte[InstallKeyBytes + 1]; // room to notice a longer one
        bool isKey = Convert.TryFromBase64String(b64 ?? "", decoded, out int length) && length == InstallKeyBytes;
        key = isKey ? decoded[..InstallKeyBytes] : null;
        return isKey;
    }
}
