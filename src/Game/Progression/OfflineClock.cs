using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// Keeps the time for players who are offline. While the game runs, it counts by itself. How long the game was closed is known only from the device's clock,
/// which may be years off or set forward on purpose. So that clock is read once, at the start, and only the time that has passed on it is used, not the date it
/// shows. Each use costs up to one of a few trusted days, which are regained while the game is open: regular players never notice, and players who only
/// set the clock forward soon have to wait like everyone else.
/// </summary>
public static class OfflineClock
{
    public const double MostTrustedDays = 7;
    const double MinutesForADay = 1; // with the game open, to regain a trusted day; a visit to the garage is enough

    static double countedFrom; // seconds since the start
    static TimeSpan? closed; // how long the game was closed, by the device's clock; null until that is read
    static DateTime? begun;  // start time for a player who has no saved time yet

    public static DateTime UtcNow => UserDetails.Instance is { KeptTicks: > 0 } player
        ? new DateTime(player.KeptTicks, DateTimeKind.Utc) + Counted + GoneMeanwhile(player) : (begun ??= Clock.UtcNow - Counted) + Counted;

    static TimeSpan Counted => TimeSpan.FromSeconds(Clock.SinceStart - countedFrom);

    /// <summary>The time that passed while the game was closed. Zero until the player has enough trusted days for it.</summary>
    static TimeSpan GoneMeanwhile(UserDetails player)
    {
        if (APIManager.IsTimeAwaited) return TimeSpan.Zero;
        var told = closed ??= Clock.UtcNow - new DateTime(player.KeptDeviceTicks, DateTimeKind.Utc) - Counted;
        return told > TimeSpan.Zero && TrustedDays(player) >= CostOf(told) ? told : TimeSpan.Zero;
    }

    static double CostOf(TimeSpan gone) => Math.Min(gone.TotalDays, 1);
    static double TrustedDays(UserDetails player) => Math.Min(player.TrustedDays + Counted.TotalMinutes / MinutesForADay, MostTrustedDays);

    /// <summary>Saves the current time, so that it never goes back, even if the clock is set back or the game ends.</summary>
    public static void Keep()
    {
        if (UserDetails.Instance is not { } player || APIManager.IsTimeAwaited) return;
        var now = APIManager.NetworkUtcNow;
        bool isOffline = !APIManager.HasNetworkTime && player.KeptTicks > 0;
        var gone = isOffline ? GoneMeanwhile(player) : TimeSpan.Zero;
        var left = isOffline && closed > gone ? closed.Value - gone : TimeSpan.Zero; // not trusted yet; counts as soon as it is
        player.TrustedDays = TrustedDays(player) - CostOf(gone);
        (player.KeptTicks, player.KeptDeviceTicks, countedFrom, closed) = (now.Ticks, (Clock.UtcNow - left).Ticks, Clock.SinceStart, left);
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    static OfflineClock() => Statics.ResetWith(static () => (countedFrom, closed, begun) = (0, null, null));
}
