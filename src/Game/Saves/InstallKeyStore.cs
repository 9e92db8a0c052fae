using System.Security.Cryptography;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Saves;

/// <summary>The secret of this installation, from which the keys of all saves are made. Without it no save opens.</summary>
public static class InstallKeyStore
{
    public const int InstallKeyBytes = 32;
    const string PreferenceKey = "ykoye_crja_zlldkqw_zyb_h41_o6";

    public static bool TryGetInstallKey(out byte[]? key) => TryDecodeKey(Preferences.GetText(PreferenceKey), out key);

    /// <summary>Makes a key when there is none. Preferences that cannot be read now may hold one, so then it refuses.</summary>
    public static byte[] GetOrCreateInstallKey()
    {
        if (TryGetInstallKey(out byte[]? key)) return key!;
        if (!Preferences.IsReadable) throw new IOException("The key of the saves cannot be read");
        key = RandomNumberGenerator.GetBytes(InstallKeyBytes);
        Preferences.SetText(PreferenceKey, Convert.ToBase64String(key));
        if (!Preferences.Flush()) throw new IOException("The key of the saves cannot be written");
        return key;
    }

    public static bool TryDecodeKey(string? b64, out byte[]? key)
    {
        byte[] decoded = new byte[InstallKeyBytes + 1]; // room to notice a longer one
        bool isKey = Convert.TryFromBase64String(b64 ?? "", decoded, out int length) && length == InstallKeyBytes;
        key = isKey ? decoded[..InstallKeyBytes] : null;
        return isKey;
    }
}
