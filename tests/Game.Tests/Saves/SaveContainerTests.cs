/*
 * Checks the encryption of saves and the handling of the key behind it. The container tests pass a
 * fixed key and a save name to LocalSaveCrypto directly, while the last test lets InstallKeyStore
 * create a key in the test's folder and then damages its file.
 */
using Kestrava.Engine.Content;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Tests.Saves;

/// <summary>The encrypted container of every save.</summary>
public sealed class SaveContainerTests : SaveFolder
{
    static readonly byte[] key = [.. Enumerable.Range(0, 32).Select(i => (byte)i)];

    [Fact]
    public void A_save_opens_only_with_its_own_name_and_key_and_if_undamaged()
    {
        byte[] file = LocalSaveCrypto.EncryptUtf8Json("{\"a\":\"é\"}", "car:x", key);
        // Equal input must give different bytes each time, so files can't be compared to tell
        // whether two saves hold the same text.
        Assert.NotEqual(file, LocalSaveCrypto.EncryptUtf8Json("{\"a\":\"é\"}", "car:x", key));
        Assert.True(LocalSaveCrypto.TryDecryptToUtf8Json(file, "car:x", key, out string? text));
        Assert.Equal("{\"a\":\"é\"}", text);

        Assert.False(LocalSaveCrypto.TryDecryptToUtf8Json(file, "car:y", key, out text));
        Assert.Null(text);
        Assert.False(LocalSaveCrypto.TryDecryptToUtf8Json(file, "car:x", [.. key.Reverse()], out _));
        // A key of 31 bytes must give false like any other wrong key, not an exception.
        Assert.False(LocalSaveCrypto.TryDecryptToUtf8Json(file, "car:x", key[1..], out _));
        for (int i = 0; i < file.Length; i++)
        {
            // Flips one bit, and the second XOR restores it, so each pass tests damage to a single
            // byte.
            file[i] ^= 1;
            Assert.False(LocalSaveCrypto.TryDecryptToUtf8Json(file, "car:x", key, out _), $"byte {i}");
            file[i] ^= 1;
        }
        Assert.False(LocalSaveCrypto.TryDecryptToUtf8Json(file[..53], "car:x", key, out _)); // no ciphertext at all
        Assert.Empty(LocalSaveCrypto.EncryptUtf8Json("", "car:x", key));
    }

    /// <summary>Players have files in this format, which other tools have written.</summary>
    [Fact]
    public void Files_in_the_existing_format_still_open()
    {
        // These bytes are fixed because a round trip would still pass if writing and reading
        // changed together.
        byte[] file = Convert.FromHexString(
            "5341564501A0A1A2A3A4A5A6A7A8A9AAABACADAEAF8AD06BE73B72A80A8F0E217C5BCA5A33"
            + "53BED00CF34D2E168819094332B27A2EC0009232436B6E16A1CA67CE81080A17");
        Assert.True(LocalSaveCrypto.TryDecryptToUtf8Json(file, "settings.json", key, out string? text));
        Assert.Equal("{\"quality\":3}", text);
    }

    /// <summary>
    /// Length decides as well as spelling: four characters give 3 bytes, 44 with one padding sign
    /// give 32, and 44 without padding give 33.
    /// </summary>
    [Theory]
    [InlineData("not base64 at all", false)]
    [InlineData("AAAA", false)]
    [InlineData("AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8=", true)]
    [InlineData("AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8g", false)]
    [InlineData("", false)]
    public void A_valid_key_is_32_bytes_in_base64(string text, bool isKey) => Assert.Equal(isKey, InstallKeyStore.TryDecodeKey(text, out _));

    [Fact]
    public void The_key_survives_any_damage_to_one_of_its_files()
    {
        byte[] made = InstallKeyStore.GetOrCreateInstallKey();
        byte[] whole = File.ReadAllBytes(PathOf("preferences.json"));
        for (int i = 0; i < whole.Length; i += 7)
        {
            // Starts from the whole file each time, so damage doesn't add up; every seventh byte
            // is tried, and each time the first key must come back.
            byte[] damaged = [.. whole];
            damaged[i] ^= 1;
            File.WriteAllBytes(PathOf("preferences.json"), damaged);
            Storage.DataFolder = Folder;
            Assert.Equal(made, InstallKeyStore.GetOrCreateInstallKey());
        }
    }
}
