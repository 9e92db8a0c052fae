using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// The time for a player without a network. It is that of his device, which he can turn forward, so each of its days has to be driven for: whoever drives
/// a little every evening never notices, and whoever only turns the clock waits as before.
/// </summary>
public static class OfflineClock
{
    const double MinutesForADay = 20; // at the wheel

    static double countedFrom; // seconds since the start; what was waited before is kept with the player

    static float PlayTime => ProgressionSaveData.Instance?.Statistics.PlayTimeMinutes ?? 0;

    public static DateTime UtcNow
    {
        get
        {
            if (UserDetails.Instance is not { RenewedAtTicks: > 0 } player) return Clock.UtcNow;
            double days = Math.Max(PlayTime - player.RenewedAtMinutes, 0) / MinutesForADay;
            var latest = new DateTime(player.RenewedAtTicks, DateTimeKind.Utc).AddDays(days)
                .AddSeconds(player.WaitedSeconds + Clock.SinceStart - countedFrom);
            return Clock.UtcNow < latest ? Clock.UtcNow : latest;
        }
    }

    /// <summary>Tasks or rewards have come anew. The next day has to be driven for.</summary>
    public static void NoteRenewal(DateTime utc)
    {
        if (UserDetails.Instance is not { } player) return;
        (player.RenewedAtTicks, player.RenewedAtMinutes, player.WaitedSeconds, countedFrom) = (utc.Ticks, PlayTime, 0, Clock.SinceStart);
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    /// <summary>The game may end: its next start goes on where this one stops, or the time that is left would jump back.</summary>
    public static void Keep()
    {
        if (UserDetails.Instance is not { RenewedAtTicks: > 0 } player) return;
        player.WaitedSeconds += Clock.SinceStart - countedFrom;
        if (APIManager.HasNetworkTime)
            player.WaitedSeconds = Math.Max(player.WaitedSeconds, (APIManager.NetworkUtcNow - new DateTime(player.RenewedAtTicks, DateTimeKind.Utc)).TotalSeconds);
        countedFrom = Clock.SinceStart;
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    static OfflineClock() => Statics.ResetWith(static () => countedFrom = 0);
}
