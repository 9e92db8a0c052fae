using Kestrava.Engine;

namespace Kestrava.Game.Foundation;

/// <summary>The game's own log lines. They are written only while <see cref="BuildLoggingRuntime.LogsEnabled"/>.</summary>
public static class GameLog
{
    public static void Info(string line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Info(line);
    }

    public static void Warn(string line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Warn(line);
    }

    public static void Error(string line)
    {
        if (BuildLoggingRuntime.LogsEnabled) Log.Error(line);
    }
}
