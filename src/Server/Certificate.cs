using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Kestrava.Server.Data;

namespace Kestrava.Server;

/// <summary>The self-signed TLS certificate of this server. It is created once and shared by all servers that use the same database.</summary>
static class Certificate
{
    const int Years = 30;

    public static Task<X509Certificate2> Load(Database database) => database.Write(async change =>
    {
        if (await change.Text($"SELECT name FROM secrets WHERE name = 'certificate'") is null)
            await change.Run($"INSERT INTO secrets (name, value) VALUES ('certificate', {Convert.ToBase64String(Make())}) ON CONFLICT DO NOTHING");
        string? kept = await change.Text($"SELECT value FROM secrets WHERE name = 'certificate'");
        return X509CertificateLoader.LoadPkcs12(Convert.FromBase64String(kept!), null);
    });

    /// <summary>
    /// Games tie their accounts to this certificate. When a proxy in front shows another one, this signature proves that the server's certificate belongs to
    /// the host name that players use.
    /// </summary>
    public static byte[]? Sign(X509Certificate2 own, string? name)
    {
        if (name is null) return null;
        using var key = own.GetECDsaPrivateKey()!;
        return key.SignData(Encoding.UTF8.GetBytes($"Players reach this server as {name.ToLowerInvariant()}"), HashAlgorithmName.SHA256);
    }

    /// <summary>A client that connects only to this server, or to others with the same database.</summary>
    public static HttpClient NewClient(X509Certificate2 own) => new(new SocketsHttpHandler
    {
        SslOptions = { RemoteCertificateValidationCallback = (_, shown, _, _) => shown?.GetRawCertData().AsSpan().SequenceEqual(own.RawData) == true },
    });

    static byte[] Make()
    {
        using var key = ECDsa.Create(ECCurve.NamedCurves.nistP256);
        var request = new CertificateRequest("CN=Kestrava", key, HashAlgorithmName.SHA256);
        using var certificate = request.CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(-1), DateTimeOffset.UtcNow.AddYears(Years));
        return certificate.Export(X509ContentType.Pkcs12);
    }
}
