using System.Collections.Concurrent;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Kestrava.Game.Backend;

/// <summary>
/// Servers among friends make their own certificate, which no authority knows. The game keeps to the one that it met first in this run, and the
/// secret with which it logs in is made for that server alone: a stranger who stands in between learns nothing that opens the real account. The account
/// stays when a certificate of an authority stands in front one day: then the server shows its own one besides.
/// </summary>
static class ServerIdentity
{
    const string OfAuthority = "known to an authority"; // such a certificate is renewed now and then

    static readonly ConcurrentDictionary<string, string> met = [], lasting = []; // by address: the certificate that was shown, and what accounts hang on

    /// <summary>What a server tells of itself.</summary>
    /// <param name="Certificate">its own</param>
    /// <param name="Proof">the name under which players reach it, signed with that certificate's key</param>
    public sealed record Introduction(byte[]? Certificate, byte[]? Proof);

    static string Address => APIManager.ServerUri!.Authority;
    public static bool IsKnown => lasting.ContainsKey(Address);

    /// <param name="server">to which this line was opened: by now the game may speak to another one</param>
    public static bool Accept(Uri server, X509Certificate? certificate, X509Chain? chain, SslPolicyErrors faults)
    {
        bool isOnlyOutOfDate = IsOnlyOutOfDate(chain, faults);
        if (certificate is null || isOnlyOutOfDate && !IsFromTomorrow(certificate)) return false;
        string shown = faults == SslPolicyErrors.None || isOnlyOutOfDate ? OfAuthority : HashOf(certificate);
        if (met.GetOrAdd(server.Authority, shown) != shown) return false;
        if (shown != OfAuthority) lasting[server.Authority] = shown;
        return true;
    }

    /// <summary>Taken for another server, this one would give the player a new account.</summary>
    static bool IsOnlyOutOfDate(X509Chain? chain, SslPolicyErrors faults) => faults == SslPolicyErrors.RemoteCertificateChainErrors
        && chain is { ChainStatus: { Length: > 0 } told } && told.All(static fault => fault.Status == X509ChainStatusFlags.NotTimeValid);

    /// <summary>Then the player's clock is wrong. One that has run out may be in other hands: until it is renewed, one plays offline.</summary>
    static bool IsFromTomorrow(X509Certificate certificate) => ((X509Certificate2)certificate).NotBefore > DateTime.Now;

    /// <summary>Whoever cannot prove that he is a server which we know gets a secret for his name alone.</summary>
    public static void Learn(Introduction? told, string name)
    {
        if (met.GetValueOrDefault(Address) == OfAuthority) lasting[Address] = TryRead(told, name) ?? name;
    }

    static string? TryRead(Introduction? told, string name)
    {
        if (told is not { Certificate: { } bytes, Proof: { } proof }) return null;
        try
        {
            using var certificate = X509CertificateLoader.LoadCertificate(bytes);
            using var key = certificate.GetECDsaPublicKey();
            return key?.VerifyData(Statement(name), proof, HashAlgorithmName.SHA256) == true ? HashOf(certificate) : null;
        }
        catch (CryptographicException)
        {
            return null;
        }
    }

    static byte[] Statement(string name) => Encoding.UTF8.GetBytes($"Players reach this server as {name.ToLowerInvariant()}");
    static string HashOf(X509Certificate certificate) => certificate.GetCertHashString(HashAlgorithmName.SHA256);

    /// <summary>Another machine of the same server: it must show the same certificate.</summary>
    public static void MoveTo(Uri other)
    {
        if (met.TryGetValue(Address, out string? shown)) met[other.Authority] = shown;
        if (lasting.TryGetValue(Address, out string? known)) lasting[other.Authority] = known;
    }

    /// <summary>What this server gets to know of the device.</summary>
    public static string SecretFor(string deviceId) => lasting.TryGetValue(Address, out string? server)
        ? Convert.ToHexStringLower(HMACSHA256.HashData(Encoding.UTF8.GetBytes(deviceId), Encoding.UTF8.GetBytes(server))) : deviceId;
}
