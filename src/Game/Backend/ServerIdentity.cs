using System.Collections.Concurrent;
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Kestrava.Game.Backend;

/// <summary>
/// Private servers create their own certificate, which no authority knows. The game trusts the first one that it sees in a run, and the secret with which it
/// logs in is made for that server only, so that a man in the middle learns nothing that opens the real account. If a certificate from an authority is put in
/// front of the server later, accounts stay valid, since the server also proves its own certificate.
/// </summary>
static class ServerIdentity
{
    const string OfAuthority = "known to an authority"; // instead of a hash, since such certificates are renewed regularly

    static readonly ConcurrentDictionary<string, string> met = [], lasting = []; // by address: the certificate shown, and the identity secrets are made for

    /// <summary>How a server introduces itself.</summary>
    /// <param name="Certificate">the server's own certificate</param>
    /// <param name="Proof">the name under which players reach it, signed with that certificate's key</param>
    public sealed record Introduction(byte[]? Certificate, byte[]? Proof);

    static string Address => APIManager.ServerUri!.Authority;
    public static bool IsKnown => lasting.ContainsKey(Address);

    /// <param name="server">the server of this connection; the game may have switched to another one by now</param>
    public static bool Accept(Uri server, X509Certificate? certificate, X509Chain? chain, SslPolicyErrors faults)
    {
        bool isOnlyOutOfDate = IsOnlyOutOfDate(chain, faults);
        if (certificate is null || isOnlyOutOfDate && !IsFromTomorrow(certificate)) return false;
        string shown = faults == SslPolicyErrors.None || isOnlyOutOfDate ? OfAuthority : HashOf(certificate);
        if (met.GetOrAdd(server.Authority, shown) != shown) return false;
        if (shown != OfAuthority) lasting[server.Authority] = shown;
        return true;
    }

    /// <summary>
    /// The date is the only fault of the certificate, so it is still the same server. Treated as another one, it would give the player a new account.
    /// </summary>
    static bool IsOnlyOutOfDate(X509Chain? chain, SslPolicyErrors faults) => faults == SslPolicyErrors.RemoteCertificateChainErrors
        && chain is { ChainStatus: { Length: > 0 } told } && told.All(static fault => fault.Status == X509ChainStatusFlags.NotTimeValid);

    /// <summary>
    /// A certificate that is not valid yet means that the player's clock is wrong, and is accepted. An expired one may be in other hands, so the player stays
    /// offline until it is renewed.
    /// </summary>
    static bool IsFromTomorrow(X509Certificate certificate) => ((X509Certificate2)certificate).NotBefore > DateTime.Now;

    /// <summary>
    /// Finds the lasting identity of a server with a certificate from an authority: its own certificate if it proves that, else only its name.
    /// </summary>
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

    /// <summary>Switches to another machine of the same server, which must show the same certificate.</summary>
    public static void MoveTo(Uri other)
    {
        if (met.TryGetValue(Address, out string? shown)) met[other.Authority] = shown;
        if (lasting.TryGetValue(Address, out string? known)) lasting[other.Authority] = known;
    }

    /// <summary>The secret by which this server knows the device.</summary>
    public static string SecretFor(string deviceId) => lasting.TryGetValue(Address, out string? server)
        ? Convert.ToHexStringLower(HMACSHA256.HashData(Encoding.UTF8.GetBytes(deviceId), Encoding.UTF8.GetBytes(server))) : deviceId;
}
