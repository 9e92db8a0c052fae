using System.Reflection;
using Kestrava.Server.Accounts;

namespace Kestrava.Server;

/// <summary>The player who sends a request, identified by their token. An endpoint with such a parameter requires a login.</summary>
/// <param name="Key">the idempotency key of a request that must not take effect twice</param>
sealed record Player(string Id, string Token, string? Key)
{
    const string Scheme = "Bearer ";
    const int LongestKey = 64;

    public static async ValueTask<Player?> BindAsync(HttpContext http, ParameterInfo _)
    {
        string header = http.Request.Headers.Authorization.ToString();
        var sessions = http.RequestServices.GetRequiredService<Sessions>();
        if (!header.StartsWith(Scheme, StringComparison.Ordinal) || await sessions.Recognise(header[Scheme.Length..]) is not { } user)
            throw Sessions.Over();
        string? key = http.Request.Headers["Idempotency-Key"].FirstOrDefault();
        return key?.Length > LongestKey ? throw new Refused(400, "This key is too long.") : new(user, header[Scheme.Length..], key);
    }
}
