using Kestrava.Engine;

namespace Kestrava.Game.Backend;

/// <summary>Reports events of the notification channel to the session manager, without either knowing the other.</summary>
public static class NetworkCoordinationBus
{
    public enum SignalType
    {
        RealtimeReady,
        RealtimeUnavailable,
        RealtimeRecoveryRequired, // the channel will not come back by itself
        SessionReplacementDetected, // the same account logged in elsewhere
        WakeMenuRetryRequested, // the player came back to the game while reconnecting is disabled
    }

    /// <summary>With a short reason.</summary>
    public static event Action<SignalType, string>? SignalRaised;

    /// <summary>Set by the session manager while another device has the session. The channel stays closed meanwhile.</summary>
    public static bool ShouldSuppressSessionReplacementReconnect { get; private set; }

    /// <summary>Why nothing is known of other players, as a text for the player.</summary>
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
