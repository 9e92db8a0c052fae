using System.Buffers.Binary;
using System.Globalization;
using System.Net.Sockets;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The time by which daily rewards are given. Once it has come from the network, it no longer depends on the device's clock, which the player can change. The
/// same request tells the country.
/// </summary>
public sealed partial class APIManager
{
    const int TimePort = 123, TimeMessageLength = 48, TransmitTime = 40; // of SNTP; the last one is the position of the seconds in the response
    const uint SecondsTo1970 = 2_208_988_800; // from 1900, where SNTP time begins
    const string TimeAndCountryPath = "/where"; // responds with "loc=DE" and a date header
    static readonly TimeSpan timePatience = TimeSpan.FromSeconds(3), countryPatience = TimeSpan.FromSeconds(5);

    static DateTime networkUtcAtSync;
    static double _networkTimeSyncedAtRealtime; // seconds since the start
    bool _isNetworkTimeSyncing;

    /// <summary>Raised once, when the network time is known.</summary>
    public static event Action? OnNetworkTimeReady;
    /// <summary>With the country in which the game was installed.</summary>
    public static event Action<string>? OnCountryIso2Ready;

    public static bool HasNetworkTime { get; private set; }

    /// <summary>True at the start of the game, while the server may still send the time. Until then, nothing expires by the device's clock.</summary>
    public static bool IsTimeAwaited { get; private set; }

    public static DateTime NetworkUtcNow => HasNetworkTime
        ? networkUtcAtSync.AddSeconds(Math.Max(0, Clock.SinceStart - _networkTimeSyncedAtRealtime))
        : OfflineClock.UtcNow;

    public static float NetworkTimeAgeSeconds => HasNetworkTime ? (float)(Clock.SinceStart - _networkTimeSyncedAtRealtime) : float.PositiveInfinity;

    public static bool HasCountryIso2 => !string.IsNullOrWhiteSpace(UserDetails.Instance?.CountryIso2);

    // ---- time

    /// <param name="isDoubtful">the machine may have slept, during which some clocks stand still</param>
    void TryStartNetworkTimeSync(bool isDoubtful = false)
    {
        if (_isNetworkTimeSyncing || HasNetworkTime && !isDoubtful) return;
        _isNetworkTimeSyncing = true;
        RunApiBackgroundTask(AskForTimeAndCountryAsync(), "Time and country");
    }

    async Task AskForTimeAndCountryAsync()
    {
        DateTimeOffset? date = null;
        using var patience = new CancellationTokenSource(countryPatience, Clock.Source);
        try
        {
            using var answer = await s_httpClient.GetAsync(BaseAddress + TimeAndCountryPath, patience.Token);
            date = answer.Headers.Date;
            if (date is { } now) ApplyNetworkTime(now.UtcDateTime, "HTTP_Date");
            if (answer.IsSuccessStatusCode) ApplyCountry(ReadCountry(await answer.Content.ReadAsStringAsync()));
        }
        catch (Exception trouble) when (trouble is HttpRequestException or OperationCanceledException)
        {
            GameLog.Warn($"[APIManager] Country probe failed: {trouble.Message}");
        }
        if (date is null && await Task.Run(() => TryFetchNtpUtc(new Uri(BaseAddress).Host, TimePort)) is { } time) ApplyNetworkTime(time, "NTP");
        _isNetworkTimeSyncing = IsTimeAwaited = false;
    }

    /// <summary>Null without a sensible response.</summary>
    internal static async Task<DateTime?> TryFetchNtpUtc(string server, int port)
    {
        var question = new byte[TimeMessageLength];
        question[0] = 0x1B; // version 3, from a client
        using var patience = new CancellationTokenSource(timePatience);
        try
        {
            using var socket = new UdpClient();
            socket.Connect(server, port);
            await socket.SendAsync(question, patience.Token);
            byte[] answer = (await socket.ReceiveAsync(patience.Token)).Buffer;
            if (answer.Length < TimeMessageLength) return null;
            uint seconds = BinaryPrimitives.ReadUInt32BigEndian(answer.AsSpan(TransmitTime));
            return seconds > SecondsTo1970 ? DateTime.UnixEpoch.AddSeconds(seconds - SecondsTo1970) : null;
        }
        catch (Exception trouble) when (trouble is SocketException or OperationCanceledException)
        {
            return null;
        }
    }

    internal static void ApplyNetworkTime(DateTime utc, string source)
    {
        bool isFirst = !HasNetworkTime;
        GameLog.Info(string.Create(CultureInfo.InvariantCulture,
            $"[APIManager] Network time synced via {source}. Offset={(utc - Clock.UtcNow).TotalSeconds:F3}s"));
        (networkUtcAtSync, _networkTimeSyncedAtRealtime, HasNetworkTime, IsTimeAwaited) = (utc, Clock.SinceStart, true, false);
        if (isFirst) OnNetworkTimeReady?.Invoke();
    }

    static void ResetClock()
    {
        HasNetworkTime = IsTimeAwaited = false;
        OnNetworkTimeReady = null;
        OnCountryIso2Ready = null;
    }

    // ---- country

    /// <summary>Takes the country from the machine's settings, until the network tells it. True when something changed.</summary>
    static bool TryRefreshCountryIso2(UserDetails details) => MachineCulture.Country != "IV" && KeepCountry(details, MachineCulture.Country);

    static void ApplyCountry(string? country)
    {
        if (country is null || UserDetails.Instance is not { } details) return;
        if (KeepCountry(details, country)) UserDetailsJsonHandler.SaveUserDetails(details);
        OnCountryIso2Ready?.Invoke(details.CountryIso2!);
    }

    /// <summary>The first country stays for good, since the player's licence plates are based on it.</summary>
    static bool KeepCountry(UserDetails details, string country)
    {
        if (country.Length != 2 || country == details.CurrentCountryIso2) return false;
        details.CurrentCountryIso2 = country;
        if (string.IsNullOrWhiteSpace(details.CountryIso2)) details.CountryIso2 = country;
        return true;
    }

    /// <summary>Reads the line "loc=DE" of a text. A server without a configured country sends "IV", which is ignored.</summary>
    internal static string? ReadCountry(string text)
    {
        const string Key = "loc=";
        int start = text.IndexOf(Key, StringComparison.Ordinal);
        if (start < 0) return null;
        string country = text[(start + Key.Length)..].Split('\n')[0].Trim();
        return country.Length == 2 && country != "IV" && country.All(char.IsLetter) ? country.ToUpperInvariant() : null;
    }
}
