using Kestrava.Engine;

namespace Kestrava.Game.Backend;

/// <summary>Tells the session manager what happens on the notification channel, without either knowing the other.</summary>
public static class NetworkCoordinationBus
{
    public enum SignalType
    {
        RealtimeReady,
        RealtimeUnavailable,
        RealtimeRecoveryRequired, // the channel will not come back by itself
        SessionReplacementDetected, // the same account logged in elsewhere
        WakeMenuRetryRequested, // the game came back to the front while reconnecting is forbidden
    }

    /// <summary>With a short reason.</summary>
    public static event Action<SignalType, string>? SignalRaised;

    /// <summary>The session manager sets it while another machine holds the session; the channel stays closed meanwhile.</summary>
    public static bool ShouldSuppressSessionReplacementReconnect { get; private set; }

    /// <summary>Why the player hears nothing of others, in his words.</summary>
    public static string WhySilent => ShouldSuppressSessionReplacementReconnect ? "On another device" : "No connection";

    public static void RaiseSignal(SignalType signalType, string reason) => SignalRaised?.Invoke(signalType, reason);
    public static void SetSessionReplacementReconnectSuppressed(bool suppressed) => ShouldSuppressSessionReplacementReconnect = suppressed;

    static NetworkCoordinationBus() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        SignalRaised = null;
        ShouldSuppressSessionReplacementReconnect = false;
    }
}
