using System.Diagnostics;
using System.Net.Http.Headers;
using System.Net.Http.Json;
using System.Text.Json.Nodes;

namespace Kestrava.Benchmarks.Market;

/// <summary>One player on the market. When a server does not answer, the request goes to the next one with the same key, until there is an answer.</summary>
sealed class Customer(int[] ports, int number)
{
    const int Earned = 40_000;

    static readonly HttpClient http = new(new SocketsHttpHandler
    {
        MaxConnectionsPerServer = 500,
        SslOptions = { RemoteCertificateValidationCallback = (_, _, _, _) => true },
    }) { Timeout = TimeSpan.FromSeconds(5) };

    readonly HashSet<string> news = [];
    string token = "";
    int turn;
    long expected;

    public string Id { get; private set; } = "";
    public int Repeats { get; private set; }
    public List<double> Waits { get; } = []; // milliseconds until a request had its answer
    public int News => news.Count;
    public long Expected => Interlocked.Read(ref expected);

    /// <summary>Adds to the money that this customer must have according to the server's answers.</summary>
    public void Book(long amount) => Interlocked.Add(ref expected, amount);

    public async Task LogIn()
    {
        var login = (await Call(HttpMethod.Post, "/login", new { device_id = $"the device of customer {number}", username = $"Customer {number}" })).Body!;
        Id = login["user_id"]!.GetValue<string>();
        token = login["token"]!["access_token"]!.GetValue<string>();
        await Call(HttpMethod.Post, "/users/me/cars", new { cars = new[] { new { car_name = $"car~{number}", car_data = new { colour = "blue" } } } });
        await Call(HttpMethod.Post, "/users/me/currency/change", new { cash_delta = Earned }); // starting money cannot be given to others
        expected = await Cash();
        Waits.Clear();
    }

    public async Task<long> Cash() => (await Call(HttpMethod.Get, "/users/me/currency")).Body!["cash"]!.GetValue<long>();
    public async Task<JsonArray> Cars() => (await Call(HttpMethod.Get, "/users/me/cars")).Body!.AsArray();

    /// <summary>Some notifications are read twice, as after a lost answer; they are told apart by their ids.</summary>
    public async Task ReadNews()
    {
        var unread = (await Call(HttpMethod.Get, "/users/me/notifications")).Body!.AsArray();
        string[] read = [.. unread.Select(notification => notification!["id"]!.GetValue<string>())];
        news.UnionWith(read);
        if (read.Length > 0) await Call(HttpMethod.Post, "/users/me/notifications/booked", new { notification_ids = read });
    }

    public async Task<(int Status, JsonNode? Body)> Call(HttpMethod method, string path, object? body = null)
    {
        string key = Guid.NewGuid().ToString("N");
        for (var clock = Stopwatch.StartNew(); clock.Elapsed < TimeSpan.FromMinutes(1); Repeats++)
        {
            try
            {
                int port = ports[(number + turn++) % ports.Length];
                using var request = new HttpRequestMessage(method, $"https://127.0.0.1:{port}{path}");
                if (body is not null) request.Content = JsonContent.Create(body);
                request.Headers.Authorization = new AuthenticationHeaderValue("Bearer", token);
                request.Headers.Add("Idempotency-Key", key);
                using var answer = await http.SendAsync(request);
                if ((int)answer.StatusCode < 500)
                {
                    string text = await answer.Content.ReadAsStringAsync();
                    Waits.Add(clock.Elapsed.TotalMilliseconds);
                    return ((int)answer.StatusCode, text.Length > 0 ? JsonNode.Parse(text) : null);
                }
            }
            catch (Exception trouble) when (trouble is HttpRequestException or TaskCanceledException) { }
            await Task.Delay(50);
        }
        throw new TimeoutException($"{method} {path} had no answer for a minute.");
    }
}
