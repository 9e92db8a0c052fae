using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Kestrava.Server.Data;

namespace Kestrava.Server;

/// <summary>What this server shows to games, so that nobody on the way can read along. It makes its own; all machines of one database share it.</summary>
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
    /// Accounts hang on this certificate, also when another one stands in front: then players hear of it, and that it belongs to the name under which they
    /// came.
    /// </summary>
    public static byte[]? Sign(X509Certificate2 own, string? name)
    {
        if (name is null) return null;
        using var key = own.GetECDsaPrivateKey()!;
        return key.SignData(Encoding.UTF8.GetBytes($"Players reach this server as {name.ToLowerInvariant()}"), HashAlgorithmName.SHA256);
    }

    /// <summary>Talks to this machine, or to another one of the same database, and to nobody else.</summary>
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
