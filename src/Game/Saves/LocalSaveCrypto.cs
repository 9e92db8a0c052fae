/*
 * Turns the text of a save into a signed binary container and back. Two keys are derived from the
 * installation's key, one for AES-CBC and one for the HMAC-SHA256 tag, which is computed over the
 * ciphertext. Reading checks length, magic, version and tag before it decrypts. The overloads
 * without a key parameter ask InstallKeyStore: writing may create a key there, while reading tries
 * the known ones in turn.
 */
using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Saves;

/// <summary>
/// Encrypts the text of a save and signs it together with its name. It does not open if a byte was changed, on another installation, or under another name.
/// <code>"SAVE" | version 1 | 16 bytes vector | ciphertext | 32 bytes tag</code>
/// </summary>
public static class LocalSaveCrypto
{
    public const int IvBytes = 16, MacBytes = 32;
    public const byte Version = 1;

    /// <summary>
    /// Four bytes of magic and one of version.
    /// </summary>
    internal const int HeaderBytes = 5;
    /// <summary>
    /// 5 + 16 + 32 = 53 bytes, a container without any ciphertext.
    /// </summary>
    const int LeastBytes = HeaderBytes + IvBytes + MacBytes;
    /// <summary>
    /// Different labels give different keys from the same secret. Changing one makes existing saves
    /// impossible to open.
    /// </summary>
    const string EncryptionLabel = "enc", MacLabel = "mac";

    static ReadOnlySpan<byte> Magic => "SAVE"u8;

    /// <summary>Empty for an empty text. The first call of an installation creates its key.</summary>
    public static byte[] EncryptUtf8Json(string? json, string? aad) =>
        string.IsNullOrEmpty(json) ? [] : EncryptUtf8Json(json, aad, InstallKeyStore.GetOrCreateInstallKey());

    public static byte[] EncryptUtf8Json(string? json, string? aad, byte[]? installKey)
    {
        // An empty result means that nothing was encrypted, be it for lack of text or for a key
        // that is not 32 bytes long.
        if (string.IsNullOrEmpty(json) || installKey is not { Length: InstallKeyStore.InstallKeyBytes }) return [];
        byte[] iv = RandomNumberGenerator.GetBytes(IvBytes);
        using var aes = Aes.Create();
        aes.Key = DeriveKey(installKey, EncryptionLabel);
        // The default padding fills up to whole blocks of 16 bytes and always adds some: 10 bytes
        // of text become 16, and 16 become 32.
        byte[] ciphertext = aes.EncryptCbc(Encoding.UTF8.GetBytes(json), iv);
        byte[] tag = ComputeMac(DeriveKey(installKey, MacLabel), Encoding.UTF8.GetBytes(aad ?? ""), iv, ciphertext);
        return [.. Magic, Version, .. iv, .. ciphertext, .. tag];
    }

    /// <summary>False without the installation's key; never creates one.</summary>
    public static bool TryDecryptToUtf8Json(byte[]? fileBytes, string? aad, out string? json)
    {
        json = null;
        // The key from the preferences comes first, then the spare. A wrong key fails at the tag,
        // so the next can be tried.
        foreach (byte[] installKey in InstallKeyStore.KnownKeys)
            if (TryDecryptToUtf8Json(fileBytes, aad, installKey, out json)) return true;
        return false;
    }

    public static bool TryDecryptToUtf8Json(byte[]? fileBytes, string? aad, byte[]? installKey, out string? json)
    {
        json = null;
        if (installKey is not { Length: InstallKeyStore.InstallKeyBytes } || !LooksEncrypted(fileBytes)) return false;
        // Padded ciphertext has at least one block, so the smallest container that can open has 69
        // bytes.
        if (fileBytes![Magic.Length] != Version || fileBytes.Length == LeastBytes) return false;

        // In a file of 69 bytes the vector is at 5 to 20, the ciphertext at 21 to 36 and the tag
        // at 37 to 68.
        byte[] iv = fileBytes[HeaderBytes..(HeaderBytes + IvBytes)], ciphertext = fileBytes[(HeaderBytes + IvBytes)..^MacBytes];
        byte[] tag = ComputeMac(DeriveKey(installKey, MacLabel), Encoding.UTF8.GetBytes(aad ?? ""), iv, ciphertext);
        // Checked before decrypting, so changed bytes never reach the cipher, and in a time that
        // does not depend on where the tags differ.
        if (!CryptographicOperations.FixedTimeEquals(tag, fileBytes.AsSpan(^MacBytes..))) return false;
        try
        {
            using var aes = Aes.Create();
            aes.Key = DeriveKey(installKey, EncryptionLabel);
            json = Encoding.UTF8.GetString(aes.DecryptCbc(ciphertext, iv));
            return json.Length > 0;
        }
        catch (CryptographicException fault)
        {
            GameLog.Warn($"[LocalSaveCrypto] Decrypt exception (AAD='{aad}'): {fault.Message}");
            return false;
        }
    }

    /// <summary>
    /// Checks length and magic only, so true does not mean that the file will open.
    /// </summary>
    public static bool LooksEncrypted(byte[]? fileBytes) => fileBytes is { Length: >= LeastBytes } && fileBytes.AsSpan().StartsWith(Magic);

    /// <summary>Needs only the first bytes of the file.</summary>
    internal static bool IsOfNewerGame(ReadOnlySpan<byte> file) => file.Length >= HeaderBytes && file.StartsWith(Magic) && file[Magic.Length] > Version;

    /// <summary>Looks at the first bytes only.</summary>
    public static bool LooksEncryptedFile(string filePath)
    {
        try
        {
            using var file = new FileStream(filePath, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete);
            Span<byte> start = stackalloc byte[Magic.Length + 1];
            // The version byte must be present but may have any value, so files of other versions
            // count as encrypted too.
            return file.Read(start) == start.Length && start.StartsWith(Magic);
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }

    internal static byte[] DeriveKey(byte[] installKey, string label) => HMACSHA256.HashData(installKey, Encoding.UTF8.GetBytes(label));

    internal static byte[] ComputeMac(byte[] macKey, byte[]? aadUtf8, byte[] iv, byte[] ciphertext)
    {
        byte[] length = new byte[sizeof(int)];
        // The length of the name is signed as well, so that bytes cannot move between the name and
        // the vector and still give the same tag. A null name signs like an empty one.
        BinaryPrimitives.WriteInt32LittleEndian(length, aadUtf8?.Length ?? 0);
        using var mac = IncrementalHash.CreateHMAC(HashAlgorithmName.SHA256, macKey);
        mac.AppendData(Magic);
        mac.AppendData([Version]);
        mac.AppendData(length);
        mac.AppendData(aadUtf8 ?? []);
        mac.AppendData(iv);
        mac.AppendData(ciphertext);
        return mac.GetHashAndReset();
    }
}
