using System.Data;
using System.Globalization;

namespace Kestrava.Server;

/// <summary>Times as they stand in the tables: UTC, and sorting as time does.</summary>
static class Moment
{
    const string Form = "yyyy-MM-ddTHH:mm:ss.fffZ";

    public static string Now => After(TimeSpan.Zero);
    public static string After(TimeSpan time) => (DateTime.UtcNow + time).ToString(Form, CultureInfo.InvariantCulture);
    public static string Ago(TimeSpan time) => After(-time);
    public static DateTime Read(string text) => DateTime.ParseExact(text, Form, CultureInfo.InvariantCulture, DateTimeStyles.AdjustToUniversal | DateTimeStyles.AssumeUniversal);
    public static DateTime GetTime(this IDataRecord row, int column) => Read(row.GetString(column));
    public static string? GetText(this IDataRecord row, int column) => row.IsDBNull(column) ? null : row.GetString(column);
}
