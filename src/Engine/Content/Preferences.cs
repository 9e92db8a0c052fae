using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;

namespace Kestrava.Engine.Content;

/// <summary>
/// Small texts and numbers by key. A damaged file is restored from its copy; if both are damaged, they are renamed and the game starts without them. A file
/// that merely cannot be opened is never treated as empty: <see cref="IsReadable"/> is false, and nothing overwrites it.
/// </summary>
public static class Preferences
{
    static readonly Lock gate = new();
    static Dictionary<string, string>? values;
    static bool isChanged, isReadable;

    static string FilePath => Path.Combine(Storage.DataFolder, "preferences.json");
    static string CopyPath => FilePath + ".bak";

    public static bool IsReadable
    {
        get
        {
            lock (gate) return Values is not null && isReadable;
        }
    }

    public static string GetText(string key, string fallback = "")
    {
        lock (gate) return Values.GetValueOrDefault(key, fallback);
    }

    public static int GetInt(string key, int fallback = 0) =>
        int.TryParse(GetText(key), NumberStyles.Integer, CultureInfo.InvariantCulture, out int value) ? value : fallback;

    public static bool Has(string key)
    {
        lock (gate) return Values.ContainsKey(key);
    }

    public static void SetText(string key, string value)
    {
        lock (gate)
        {
            if (Values.TryGetValue(key, out string? old) && old == value) return;
            Values[key] = value;
            isChanged = true;
        }
    }

    public static void SetInt(string key, int value) => SetText(key, value.ToString(CultureInfo.InvariantCulture));

    public static void Delete(string key)
    {
        lock (gate) isChanged |= Values.Remove(key);
    }

    /// <summary>Writes what changed. False when it could not be written; the values stay in memory.</summary>
    public static bool Flush()
    {
        lock (gate)
        {
            if (!isChanged) return true;
            if (!IsReadable || Storage.IsOfAnotherGame) return false;
            try
            {
                byte[] text = Sign(JsonSerializer.SerializeToUtf8Bytes(Values));
                Storage.WriteAtomically(FilePath, text);
                Storage.WriteAtomically(CopyPath, text);
                isChanged = false;
                return true;
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
            {
                Log.Error($"Preferences could not be written to {FilePath}: {fault.Message}");
                return false;
            }
        }
    }

    static Dictionary<string, string> Values => values ??= Open();

    static Dictionary<string, string> Open()
    {
        isReadable = true;
        foreach (string path in (string[])[FilePath, CopyPath])
        {
            if (!File.Exists(path)) continue;
            try
            {
                if (JsonSerializer.Deserialize<Dictionary<string, string>>(CheckSignature(File.ReadAllBytes(path))) is not { } read) continue;
                (isChanged, isReadable) = (path == CopyPath, true); // the next flush repairs the file
                return read;
            }
            catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or JsonException or InvalidDataException)
            {
                Log.Error($"Preferences could not be read from {path}: {fault.Message}");
                isReadable &= fault is JsonException or InvalidDataException;
            }
        }
        if (isReadable) SetAside();
        return [];
    }

    static void SetAside()
    {
        foreach (string path in (string[])[FilePath, CopyPath])
            if (File.Exists(path)) Storage.Replace(path, $"{path}.damaged");
    }

    // The last line is a hash of everything before it. Without it, a damaged character within a text would go unnoticed.

    static byte[] Sign(byte[] text) => [.. text, (byte)'\n', .. Encoding.ASCII.GetBytes(Convert.ToHexString(SHA256.HashData(text)))];

    static ReadOnlySpan<byte> CheckSignature(ReadOnlySpan<byte> signed)
    {
        int end = signed.LastIndexOf((byte)'\n');
        if (end < 0 || !signed.SequenceEqual(Sign(signed[..end].ToArray()))) throw new InvalidDataException("it was changed or damaged");
        return signed[..end];
    }

    internal static void Reopen()
    {
        lock (gate)
        {
            values = null;
            isChanged = false;
        }
    }
}
