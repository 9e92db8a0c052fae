using System.Runtime.CompilerServices;
using Kestrava.Engine;

namespace Kestrava.Game.Foundation;

/// <summary>The game's own log lines. They are put together and written only while <see cref="BuildLoggingRuntime.LogsEnabled"/>.</summary>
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

    /// <summary>Something that should never happen: the report of a crash has it, also when nobody reads the log.</summary>
    public static void Fault(Exception fault, LogLine line)
    {
        Log.Report(fault);
        Error(line);
    }
}

/// <summary>What stands between the quotes of a log line: while nobody listens, it costs nothing.</summary>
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
