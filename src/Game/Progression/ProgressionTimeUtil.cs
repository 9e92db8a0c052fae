using System.Globalization;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Progression;

/// <summary>How times stand in the progress document: round-trip texts in UTC, such as 2026-01-31T18:00:00.0000000Z.</summary>
public static class ProgressionTimeUtil
{
    public static bool TryParseUtcTimestamp(string? value, out DateTime utcTime)
    {
        utcTime = DateTime.MinValue;
        if (!DateTime.TryParse(value, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var time)) return false;
        utcTime = time.Kind == DateTimeKind.Utc ? time : time.ToUniversalTime();
        return true;
    }

    public static string ToTimestamp(DateTime utcTime) => utcTime.ToString("O", CultureInfo.InvariantCulture);

    /// <summary>Zero if the time has passed, or if the text is not a time.</summary>
    public static TimeSpan TimeUntil(string? timestamp)
    {
        var left = TryParseUtcTimestamp(timestamp, out var time) ? time - APIManager.NetworkUtcNow : TimeSpan.Zero;
        return left > TimeSpan.Zero ? left : TimeSpan.Zero;
    }
}
