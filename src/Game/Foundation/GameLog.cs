using System.Runtime.CompilerServices;
using Kestrava.Engine;

namespace Kestrava.Game.Foundation;

/// <summary>The game's own log lines. They are composed and written only while <see cref="BuildLoggingRuntime.LogsEnabled"/> is set.</summary>
public static class GameLog
{
    public static void Info(LogLine line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Info(line.Finish());
    }

    public static void Warn(LogLine line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Warn(line.Finish());
    }

    public static void Error(LogLine line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Error(line.Finish());
    }

    /// <summary>For errors that should never happen. They become part of crash reports even if logging is off.</summary>
    public static void Fault(Exception fault, LogLine line)
    {
        Log.Report(fault);
        Error(line);
    }
}

/// <summary>The text of a log line. It is composed only while logging is on, and costs nothing otherwise.</summary>
[InterpolatedStringHandler]
public ref struct LogLine
{
    DefaultInterpolatedStringHandler text;

    public LogLine(int literals, int values, out bool isWanted)
    {
        isWanted = BuildLoggingRuntime.LogsEnabled;
        if (isWanted) text = new(literals, values);
    }

    public static implicit operator LogLine(string line) => $"{line}";

    public void AppendLiteral(string literal) => text.AppendLiteral(literal);
    public void AppendFormatted<T>(T value, string? format = null) => text.AppendFormatted(value, format);

    internal string Finish() => text.ToStringAndClear();
}
