using System.Reflection;
using Kestrava.Server.Accounts;

namespace Kestrava.Server;

/// <summary>
/// Who asks, proven by his token. Whatever takes one as a parameter is open to players who are logged in, and to nobody else.
/// </summary>
/// <param name="Key">of a wish that must not be fulfilled twice</param>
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
