/*
 * Checks the ways in which a player proves who he is: a device id, an email with a password, a
 * session token, a signed room ticket and a secret derived from the server's identity. The tests
 * with Caller send requests to a running server, whose login and refresh answers carry a token
 * that UseToken takes over for later calls. The ticket test works on its own Book database
 * instead, without requests. The last two tests run ServerIdentity in the order Accept, Learn,
 * SecretFor; they share the static APIManager.ServerAddress, which they set first and put back at
 * the end.
 */
using System.Net.Security;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Kestrava.Game.Backend;
using Kestrava.Server.Data;
using Kestrava.Server.Rooms;

namespace Kestrava.Server.Tests;

public sealed class AccountTests : Town
{
    [Fact]
    public async Task A_device_always_logs_in_to_the_same_account()
    {
        var stranger = new Caller(Address);
        // The space and the line break around the name must be gone in the answer, which has
        // "Ann".
        var login = new { device_id = "5f1c7c1e-9f0e-4c58-8b53-2f4b5b0f8a11", username = " Ann\n" };
        var first = await stranger.Post("/login", login);
        // The device id alone decides: the other name is ignored, so this is no new user and the
        // name stays Ann.
        var again = await stranger.Post("/login", new { login.device_id, username = "somebody else" });
        Assert.True(first["is_new_user"]!.GetValue<bool>());
        Assert.False(again["is_new_user"]!.GetValue<bool>());
        Assert.Equal("Ann", again["username"]!.GetValue<string>());
        Assert.Equal(40_000, first["startup"]!["cash"]!.GetValue<int>());
        Assert.NotEqual("guest", first["login_type"]!.GetValue<string>());

        // The name is a, a Cyrillic letter, n, n. Without the foreign letter it is "ann", which
        // counts as the same name as "Ann", so the server has to add something to it.
        var other = await stranger.Post("/login", new { device_id = "another secret device", username = "a\u0430nn" });
        Assert.StartsWith("ann", other["username"]!.GetValue<string>()); // names are unique, whatever their capitals; a Cyrillic letter makes no other name
        Assert.NotEqual("ann", other["username"]!.GetValue<string>());

        // The refresh needs just the device id. Asking for /users/me with the new token shows that
        // it belongs to the same account.
        var renewed = await stranger.Post("/auth/refresh", new { login.device_id });
        stranger.UseToken(renewed);
        Assert.Equal(first["user_id"]!.GetValue<string>(), (await stranger.Get("/users/me"))["user_id"]!.GetValue<string>());
    }

    [Fact]
    public async Task A_password_gives_access_to_the_account_on_another_device()
    {
        var ann = await Enter("Ann");
        // device_id stands here because a with expression can change members of an anonymous type
        // but not add them.
        var key = new { device_id = "", email = "ann@example.org", password = "a long way home" };
        await ann.Post("/users/me/upgrade/password", key);

        var elsewhere = new Caller(Address);
        var wrong = await elsewhere.Call("POST", "/login", key with { device_id = "Ann's new telephone", password = "a short way home" });
        Assert.Equal(403, wrong.Status);
        // The right password ties the new device to Ann's account, so the next login works with
        // the device id alone.
        var login = await elsewhere.Post("/login", key with { device_id = "Ann's new telephone" });
        Assert.Equal(ann.Id, login["user_id"]!.GetValue<string>());
        var alone = await elsewhere.Post("/login", new { device_id = "Ann's new telephone" }); // from now on without the password
        Assert.Equal(ann.Id, alone["user_id"]!.GetValue<string>());

        var thief = await Enter("Thief");
        // An email address belongs to one account, so a second one cannot claim it.
        Assert.Equal(409, (await thief.Call("POST", "/users/me/upgrade/password", key)).Status);
        // After five wrong guesses even the right password, which the last request has, gets 429.
        for (int i = 0; i < 5; i++) await elsewhere.Call("POST", "/login", key with { device_id = "a device that guesses", password = $"guess number {i}" });
        Assert.Equal(429, (await elsewhere.Call("POST", "/login", key with { device_id = "a device that guesses" })).Status);
    }

    /// <summary>The thief has found a token. Everything done with it must end with the token.</summary>
    [Fact]
    public async Task A_stolen_token_cannot_set_a_password_and_ends_when_one_is_set()
    {
        var (ann, thief) = (await Enter("Ann"), new Caller(Address));
        thief.UseToken(ann.Token);
        var password = new { email = "ann@example.org", password = "a long way home" };
        Write($"UPDATE sessions SET expires_at = '{DateTime.UtcNow.AddHours(1):yyyy-MM-ddTHH:mm:ss.fffZ}'"); // as if Ann had driven for an hour
        // The token still reads, as the 200 below shows, but it is too old to set a password. That
        // takes a token from a recent login or refresh.
        Assert.Equal(401, (await thief.Call("POST", "/users/me/upgrade/password", password)).Status);
        ann.UseToken(await ann.Post("/auth/refresh", new { device_id = "the secret device of Ann" }));
        Assert.Equal(200, (await thief.Call("GET", "/users/me")).Status);
        // This ends the session that the thief still had and answers with a token for Ann, which
        // she must take over.
        ann.UseToken(await ann.Post("/users/me/upgrade/password", password));
        Assert.Equal((200, 401), ((await ann.Call("GET", "/users/me")).Status, (await thief.Call("GET", "/users/me")).Status));
    }

    [Fact]
    public async Task The_database_contains_no_secrets_in_plain_text()
    {
        var ann = await Enter("Ann");
        ann.UseToken(await ann.Post("/users/me/upgrade/password", new { email = "ann@example.org", password = "a long way home" }));
        await Restart();
        string kept = Book.ReadAll();
        // The address is expected here. It proves that ReadAll sees the account at all; an empty
        // dump would pass the checks below.
        Assert.Contains("ann@example.org", kept);
        Assert.DoesNotContain("secret device", kept);
        Assert.DoesNotContain("long way", kept);
        Assert.DoesNotContain(ann.Token, kept);
        Assert.Equal(ann.Id, (await ann.Get("/users/me"))["user_id"]!.GetValue<string>()); // the token outlives the restart
    }

    [Fact]
    public async Task Only_tickets_signed_by_the_server_are_accepted()
    {
        using var book = new Book();
        // Disposed before the book, in reverse order of declaration, so the database is closed
        // when the book deletes it.
        await using var database = new Database(book.Place);
        await Tables.Create(database);
        var tickets = await Ticket.LoadKey(database);
        string ticket = tickets.Write("quay", "ann", "Ann of the sea");
        // The second load must find the key that the first one stored. With a new key, a restart
        // would make the tickets in players' hands worthless.
        var afterRestart = await Ticket.LoadKey(database);
        Assert.True(afterRestart.Read(ticket) is { Room: "quay", UserId: "ann", Name: "Ann of the sea", Key.Length: 32 });
        // The user id stands readable in the ticket, but the signature covers it, so Read returns
        // null for an exchanged id, as it does for malformed or empty text.
        Assert.Null(tickets.Read(ticket.Replace("ann", "bob")));
        Assert.Null(tickets.Read("quay ann soon x"));
        Assert.Null(tickets.Read(""));
    }

    /// <summary>One day a load balancer may stand in front of the server, with a certificate of an authority. Players must keep their accounts.</summary>
    [Fact]
    public void Accounts_survive_a_load_balancer_in_front_of_the_server()
    {
        string? before = APIManager.ServerAddress;
        using var key = ECDsa.Create();
        using var own = new CertificateRequest("CN=Kestrava", key, HashAlgorithmName.SHA256)
            .CreateSelfSigned(DateTimeOffset.UtcNow, DateTimeOffset.UtcNow.AddDays(1));
        var told = new ServerIdentity.Introduction(own.RawData, Certificate.Sign(own, "play.example.org"));
        // Without an introduction the self-signed certificate is met directly, with chain errors;
        // with one, the connection has a certificate that the system accepts, as behind a load
        // balancer.
        string secretBehind(string address, string name, ServerIdentity.Introduction? introduction)
        {
            APIManager.ServerAddress = address;
            Assert.True(ServerIdentity.Accept(APIManager.ServerUri!, own, null,
                introduction is null ? SslPolicyErrors.RemoteCertificateChainErrors : SslPolicyErrors.None));
            ServerIdentity.Learn(introduction, name);
            return ServerIdentity.SecretFor("device");
        }

        string direct = secretBehind("192.0.2.1", "192.0.2.1", null);
        // The introduction is signed for this very name, so the secret stays the one of the direct
        // connection. Under another name the same introduction does not count.
        Assert.Equal(direct, secretBehind("play.example.org", "play.example.org", told));
        Assert.NotEqual(direct, secretBehind("thief.example.org", "thief.example.org", told)); // the thief only repeats the answer of the real server
        Assert.NotEqual("device", secretBehind("unknown.example.org", "unknown.example.org", new(null, null)));
        APIManager.ServerAddress = before;
    }

    /// <summary>By a clock that is years behind, no certificate is valid yet.</summary>
    [Theory]
    [InlineData(0, true, true)]
    [InlineData(400, true, true)]
    [InlineData(-400, true, false)]
    [InlineData(0, false, true)]
    [InlineData(-400, false, true)]
    public void A_wrong_clock_keeps_the_account_and_an_expired_certificate_is_refused(int daysAhead, bool isTrusted, bool isAccepted)
    {
        string? before = APIManager.ServerAddress;
        using var key = ECDsa.Create();
        // With 400 the certificate begins in 399 days, as a clock far behind sees it; with -400 it
        // ended 310 days ago.
        using var shown = new CertificateRequest("CN=play.example.net", key, HashAlgorithmName.SHA256)
            .CreateSelfSigned(DateTimeOffset.UtcNow.AddDays(daysAhead - 1), DateTimeOffset.UtcNow.AddDays(daysAhead + 90));
        // Custom root trust makes the result independent of the machine's own roots, and without a
        // revocation check nothing is fetched from the network.
        using var chain = new X509Chain();
        (chain.ChainPolicy.TrustMode, chain.ChainPolicy.RevocationMode) = (X509ChainTrustMode.CustomRootTrust, X509RevocationMode.NoCheck);
        if (isTrusted) chain.ChainPolicy.CustomTrustStore.Add(shown);
        var faults = chain.Build(shown) ? SslPolicyErrors.None : SslPolicyErrors.RemoteCertificateChainErrors;

        APIManager.ServerAddress = $"play{daysAhead}{isTrusted}.example.net"; // a server that this run has not met yet
        // The dates matter just for a trusted certificate, and there only the end: one that is not
        // valid yet passes, an expired one does not.
        Assert.Equal(isAccepted, ServerIdentity.Accept(APIManager.ServerUri!, shown, chain, faults));
        ServerIdentity.Learn(null, "play.example.net");
        // A trusted certificate binds the secret to the server's name, so it may be renewed; an
        // untrusted one binds it to its own hash. After a refusal SecretFor returns the device id
        // unchanged.
        string expected = isTrusted ? "play.example.net" : shown.GetCertHashString(HashAlgorithmName.SHA256);
        string secret = isAccepted ? Convert.ToHexStringLower(HMACSHA256.HashData("device"u8, Encoding.UTF8.GetBytes(expected))) : "device";
        Assert.Equal(secret, ServerIdentity.SecretFor("device"));
        APIManager.ServerAddress = before;
    }
}
