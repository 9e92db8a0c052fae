using System.Collections.Concurrent;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Kestrava.Game.Backend;

/// <summary>
/// Servers among friends make their own certificate, which no authority knows. The game keeps to the one that it met first in this run, and the
/// secret with which it logs in is made for that server alone: a stranger who stands in between learns nothing that opens the real account.
/// </summary>
static class ServerIdentity
{
    const string OfAuthority = "known to an authority"; // such a certificate is renewed now and then

    static readonly ConcurrentDictionary<string, string> met = []; // by address

    public static bool IsKnown => Met is not null;
    static string? Met => met.GetValueOrDefault(APIManager.ServerAddress!);

    public static bool Accept(X509Certificate? certificate, SslPolicyErrors faults)
    {
        if (certificate is null) return false;
        string shown = faults == SslPolicyErrors.None ? OfAuthority : certificate.GetCertHashString(HashAlgorithmName.SHA256);
        return met.GetOrAdd(APIManager.ServerAddress!, shown) == shown;
    }

    /// <summary>Another machine of the same server: it must show the same certificate.</summary>
    public static void MoveTo(string address)
    {
        if (Met is { } shown) met[address] = shown;
    }

    /// <summary>What this server gets to know of the device.</summary>
    public static string SecretFor(string deviceId) => Met is null or OfAuthority ? deviceId
        : Convert.ToHexStringLower(HMACSHA256.HashData(Encoding.UTF8.GetBytes(deviceId), Encoding.UTF8.GetBytes(Met)));
}
