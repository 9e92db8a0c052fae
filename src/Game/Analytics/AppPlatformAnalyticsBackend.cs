/*
 * Turns analytics calls into JSON objects and queues them as lines of a local file through one
 * LocalRecord. Events, transactions, user ids and properties pass through Add, which drops them
 * while collection is off. Event values are first reduced to a text, a 64-bit whole number or a
 * finite double.
 */
using System.Globalization;
using System.Text.Json.Nodes;

namespace Kestrava.Game.Analytics;

/// <summary>Writes events to a local file, with texts, whole numbers and fractions as values. On a desktop computer they are not sent anywhere.</summary>
public sealed class AppPlatformAnalyticsBackend : IAnalyticsBackend
{
    public const string FileName = "analytics.jsonl";

    readonly LocalRecord record = new(FileName);
    bool isCollecting = true;

    public bool IsReady => true;
    internal Task Written => record.Written;

    public void Log(string eventName, IReadOnlyList<AnalyticsParam>? parameters)
    {
        var line = new JsonObject { ["event"] = eventName };
        // The indexer replaces, so of two parameters with the same key the last one stays.
        foreach (var parameter in parameters ?? []) line[parameter.Key] = ToAppPlatformParameter(parameter);
        Add("event", line);
    }

    public void LogAppleTransaction(string transactionId) => Add("transaction", new() { ["id"] = transactionId });
    public void SetUserId(string? userId) => Add("user", new() { ["id"] = userId ?? "" });
    public void SetUserProperty(string key, string value) => Add("property", new() { [key] = value });
    public void SetCollectionEnabled(bool enabled) => isCollecting = enabled;
    /// <summary>
    /// Goes past Add, so the file is cleared even while collection is off.
    /// </summary>
    public void ResetData() => record.Clear();

    void Add(string kind, JsonObject line)
    {
        if (isCollecting) record.Add(kind, line);
    }

    /// <summary>
    /// The order of the cases matters: what fits no number falls through to text. A ulong of
    /// 9223372036854775808 is above long.MaxValue and becomes a text, as do NaN and the infinities,
    /// for which JSON has no number.
    /// </summary>
    internal static JsonValue ToAppPlatformParameter(AnalyticsParam parameter) => parameter.Value switch
    {
        null => JsonValue.Create(""),
        string text => JsonValue.Create(text),
        bool flag => JsonValue.Create(flag ? "true" : "false"),
        sbyte or byte or short or ushort or int or uint or long => JsonValue.Create(Convert.ToInt64(parameter.Value, CultureInfo.InvariantCulture)),
        ulong and <= long.MaxValue => JsonValue.Create(Convert.ToInt64(parameter.Value, CultureInfo.InvariantCulture)),
        float or double or decimal when Convert.ToDouble(parameter.Value, CultureInfo.InvariantCulture) is var number && double.IsFinite(number) =>
            JsonValue.Create(number),
        var other => JsonValue.Create(Convert.ToString(other, CultureInfo.InvariantCulture) ?? ""),
    };
}
