using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// The time for a player whom no network tells it. While the game runs, it counts by itself. How long it was closed, only the device's clock knows, which
/// may be years off and can be turned: so it is asked once, at the start, and what it has gone on by is believed, not what it says. Each time costs up to a
/// day of those in which a player is trusted, and driving brings them back: whoever plays never notices, and whoever only turns the clock soon waits as
/// others do.
/// </summary>
public static class OfflineClock
{
    public const double MostTrustedDays = 7;
    const double MinutesForADay = 2; // at the wheel: one event an evening will do

    static double countedFrom; // seconds since the start
    static TimeSpan? closed; // by the device's clock; null until it is asked
    static DateTime? begun;  // for a player who has never been told or kept the time

    static float PlayTime => ProgressionSaveData.Instance?.Statistics.PlayTimeMinutes ?? 0;

    public static DateTime UtcNow => UserDetails.Instance is { KeptTicks: > 0 } player
        ? new DateTime(player.KeptTicks, DateTimeKind.Utc) + Counted + GoneMeanwhile(player) : (begun ??= Clock.UtcNow - Counted) + Counted;

    static TimeSpan Counted => TimeSpan.FromSeconds(Clock.SinceStart - countedFrom);

    /// <summary>What the game did not count itself.</summary>
    static TimeSpan GoneMeanwhile(UserDetails player)
    {
        if (APIManager.IsTimeAwaited) return TimeSpan.Zero;
        var told = closed ??= Clock.UtcNow - new DateTime(player.KeptDeviceTicks, DateTimeKind.Utc) - Counted;
        double trusted = TrustedDays(player);
        return told < TimeSpan.Zero ? TimeSpan.Zero : trusted >= 1 || told.TotalDays < trusted ? told : TimeSpan.FromDays(trusted);
    }

    static double TrustedDays(UserDetails player) =>
        Math.Min(player.TrustedDays + Math.Max(PlayTime - player.KeptMinutes, 0) / MinutesForADay, MostTrustedDays);

    /// <summary>What is over is over, also when the clock is turned back or the game ends.</summary>
    public static void Keep()
    {
        if (UserDetails.Instance is not { } player || APIManager.IsTimeAwaited) return;
        var now = APIManager.NetworkUtcNow;
        double used = APIManager.HasNetworkTime || player.KeptTicks == 0 ? 0 : Math.Min(GoneMeanwhile(player).TotalDays, 1);
        player.TrustedDays = TrustedDays(player) - used;
        (player.KeptTicks, player.KeptDeviceTicks, player.KeptMinutes, countedFrom) = (now.Ticks, Clock.UtcNow.Ticks, PlayTime, Clock.SinceStart);
        closed = TimeSpan.Zero;
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    static OfflineClock() => Statics.ResetWith(static () => (countedFrom, closed, begun) = (0, null, null));
}
