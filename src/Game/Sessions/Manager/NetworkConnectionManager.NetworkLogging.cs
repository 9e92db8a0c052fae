using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>What the manager writes down: sentences for people, and lines of keys and values that can be searched.</summary>
public sealed partial class NetworkConnectionManager
{
    const string Area = "NETCODE", Script = nameof(NetworkConnectionManager);

    static void Info(string line) => GameLog.Info($"[{Script}] {line}");
    static void Warn(string line) => GameLog.Warn($"[{Script}] {line}");
    static void Fail(string line) => GameLog.Error($"[{Script}] {line}");

    internal static void Diagnose(NetworkLine line) => NetworkDiagnostics.LogInfo(Area, Script, line);
    internal static void DiagnoseWarning(NetworkLine line) => NetworkDiagnostics.LogWarning(Area, Script, line);
    internal static void DiagnoseError(NetworkLine line) => NetworkDiagnostics.LogError(Area, Script, line);
}
