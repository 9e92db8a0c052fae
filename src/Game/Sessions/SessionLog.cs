using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Sessions;

/// <summary>Log output of the session code: plain sentences, and key=value lines that can be searched.</summary>
static class SessionLog
{
    const string Area = "NETCODE", Script = "NetworkConnectionManager";

    public static void Info(string line) => GameLog.Info($"[{Script}] {line}");
    public static void Warn(string line) => GameLog.Warn($"[{Script}] {line}");

    public static void Diagnose(NetworkLine line) => NetworkDiagnostics.LogInfo(Area, Script, line);
    public static void DiagnoseWarning(NetworkLine line) => NetworkDiagnostics.LogWarning(Area, Script, line);
}
