/*
 * Turns times into fixed-width UTC text and back. With a shared database, Follow reads its clock
 * once, and later times are that reading plus the milliseconds elapsed since; otherwise the
 * machine's own clock counts. Follow therefore has to finish before times are written that other
 * servers will compare.
 */
using System.Data;
using System.Globalization;
using Kestrava.Server.Data;

namespace Kestrava.Server;

/// <summary>Times as stored in the tables: UTC, as text that sorts chronologically. Servers that share a database use its clock.</summary>
static class Moment
{
    const string Form = "yyyy-MM-ddTHH:mm:ss.fffZ";

    static Told? told;

    sealed record Told(DateTime Time, long At); // At: ms of the monotonic clock, which nobody can set

    /// <summary>
    /// Heard 12:00:00.000 at tick 5000, tick 7500 gives 12:00:02.500.
    /// </summary>
    static DateTime Time => told is { } heard ? heard.Time.AddMilliseconds(Environment.TickCount64 - heard.At) : DateTime.UtcNow;

    public static async Task Follow(Database database)
    {
        if (database.IsEmbedded) return;
        string? time = await database.Read(change => change.Text($"""SELECT to_char(clock_timestamp() AT TIME ZONE 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')"""));
        told = new(Read(time!), Environment.TickCount64);
    }

    public static long Seconds => new DateTimeOffset(Time, TimeSpan.Zero).ToUnixTimeSeconds();
    public static string Now => After(TimeSpan.Zero);
    public static string After(TimeSpan time) => Write(Time + time);
    public static string Ago(TimeSpan time) => After(-time);
    /// <summary>
    /// A DateTime of unspecified kind is taken as local time and shifted.
    /// </summary>
    public static string Write(DateTime time) => time.ToUniversalTime().ToString(Form, CultureInfo.InvariantCulture);
    /// <summary>
    /// Throws FormatException unless the text matches Form exactly, milliseconds included.
    /// </summary>
    public static DateTime Read(string text) =>
        DateTime.ParseExact(text, Form, CultureInfo.InvariantCulture, DateTimeStyles.AdjustToUniversal | DateTimeStyles.AssumeUniversal);
    public static DateTime GetTime(this IDataRecord row, int column) => Read(row.GetString(column));
    public static string? GetText(this IDataRecord row, int column) => row.IsDBNull(column) ? null : row.GetString(column);
}
