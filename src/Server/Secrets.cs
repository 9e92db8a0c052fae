using System.Security.Cryptography;
using System.Text;

namespace Kestrava.Server;

/// <summary>Creates secrets, and the hashes that are stored in their place.</summary>
static class Secrets
{
    const string Letters = "abcdefghjkmnpqrstuvwxyz123456789";
    const int IdLetters = 8; // as many as a car replicates of the ids of its owner and pictures
    const int LongIdLetters = 20, SignatureLetters = 16;

    public static string NewId() => RandomNumberGenerator.GetString(Letters, IdLetters);
    public static string NewLongId() => RandomNumberGenerator.GetString(Letters, LongIdLetters);
    public static string NewToken() => RandomNumberGenerator.GetHexString(48, lowercase: true);

    public static string Sign(string key, string text) =>
        Convert.ToHexString(HMACSHA256.HashData(Encoding.UTF8.GetBytes(key), Encoding.UTF8.GetBytes(text)))[..SignatureLetters];

    /// <summary>Only for long random secrets such as tokens and device ids, which cannot be guessed. A password needs a slow hash with salt.</summary>
    public static string Hash(string secret) => Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(secret)));
}
