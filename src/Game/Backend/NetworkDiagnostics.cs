using System.Runtime.CompilerServices;
using Kestrava.Engine;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Backend;

/// <summary>
/// One log line for each event on the network, written as "event | key=value key=value", so that one filter finds the whole story of a run.
/// While this is off, nothing is formatted.
/// </summary>
public static class NetworkDiagnostics
{
    public static bool Enabled => BuildLoggingRuntime.LogsEnabled;

    public static void LogInfo(string area, string scriptName, NetworkLine message)
    {
        if (Enabled) Log.Info($"[NETWORK][{area}][{scriptName}] {message.Finish()}");
    }

    public static void LogWarning(string area, string scriptName, NetworkLine message)
    {
        if (Enabled) Log.Warn($"[NETWORK][{area}][{scriptName}] {message.Finish()}");
    }

    public static void LogError(string area, string scriptName, NetworkLine message)
    {
        if (Enabled) Log.Error($"[NETWORK][{area}][{scriptName}] {message.Finish()}");
    }

    /// <summary>Fits a text into one field of a line.</summary>
    public static string SanitizeValue(string? value) =>
        string.IsNullOrWhiteSpace(value) ? "none" : value.Trim().Replace(' ', '_').Replace('|', '/');
}

/// <summary>The interpolated text of a diagnostic line. Values are made safe for their field; <c>:raw</c> leaves one as it is.</summary>
[InterpolatedStringHandler]
public ref struct NetworkLine
{
    DefaultInterpolatedStringHandler text;

    public NetworkLine(int literals, int values, out bool isWanted)
    {
        isWanted = NetworkDiagnostics.Enabled;
        if (isWanted) text = new(literals, values);
    }

    public static implicit operator NetworkLine(string line) => $"{line:raw}";

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);
    public void AppendFormatted(string? value) => text.AppendFormatted(NetworkDiagnostics.SanitizeValue(value));
    public void AppendFormatted(string? value, string format) => text.AppendFormatted(value);
    public void AppendFormatted(bool value) => text.AppendFormatted(value ? "true" : "false");
    public void AppendFormatted<T>(T value) => text.AppendFormatted(value);

    internal string Finish() => text.ToStringAndClear();
}
