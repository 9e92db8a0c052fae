using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Sessions;

/// <summary>What the way into a room writes down: sentences for people, and lines of keys and values that can be searched.</summary>
static class SessionLog
{
    const string Area = "NETCODE", Script = "NetworkConnectionManager";

    public static void Info(string line) => GameLog.Info($"[{Script}] {line}");
    public static void Warn(string line) => GameLog.Warn($"[{Script}] {line}");

    public static void Diagnose(NetworkLine line) => NetworkDiagnostics.LogInfo(Area, Script, line);
    public static void DiagnoseWarning(NetworkLine line) => NetworkDiagnostics.LogWarning(Area, Script, line);
}
