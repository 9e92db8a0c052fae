using Kestrava.Engine.Objects;

namespace Kestrava.Engine;

/// <summary>The engine's log. Exceptions go to standard error with the name of the object; tests can subscribe.</summary>
public static class Log
{
    /// <summary>Raised for every line; the developer tools subscribe here.</summary>
    public static event Action<LogLevel, string>? Written;

    /// <summary>Raised for every exception that was caught.</summary>
    public static event Action<Exception>? Faulted;

    public static void Info(string line) => Write(LogLevel.Info, line);
    public static void Warn(string line) => Write(LogLevel.Warning, line);
    public static void Error(string line) => Write(LogLevel.Error, line);

    internal static void Fault(EngineObject? source, Exception fault)
    {
        string where = source is Component component ? $"{component.GetType().Name} on \"{component.Object.Path}\"" : $"{(object?)source ?? "engine"}";
        Error($"{where}: {fault}");
        Report(fault);
    }

    /// <summary>For an exception that was caught elsewhere and is logged there in other words.</summary>
    public static void Report(Exception fault) => Faulted?.Invoke(fault);

    static void Write(LogLevel level, string line)
    {
        try
        {
            (level == LogLevel.Info ? Console.Out : Console.Error).WriteLine(line);
        }
        catch (IOException)
        {
            // the terminal has been closed, or the disk that holds the log is full
        }
        Written?.Invoke(level, line);
    }
}

public enum LogLevel { Info, Warning, Error }
