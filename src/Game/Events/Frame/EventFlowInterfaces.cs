namespace Kestrava.Game.Events.Frame;

/// <summary>The clock of a running event.</summary>
public interface IEventTimerProvider
{
    bool HasCountdownTimer { get; }
    float TimeRemaining { get; } // s
    string DisplayFormat { get; }
    void RegisterTimerListener(Action<float>? listener);
    void UnregisterTimerListener(Action<float>? listener);
    void RegisterTimerExpiredListener(Action? listener);
    void UnregisterTimerExpiredListener(Action? listener);
}

/// <summary>The seconds before the start.</summary>
public interface IEventCountdownProvider
{
    bool HasCountdown { get; }
    float CountdownRemaining { get; } // s
    void RegisterCountdownListener(Action<float>? listener);
    void UnregisterCountdownListener(Action<float>? listener);
    void RegisterCountdownFinishedListener(Action? listener);
    void UnregisterCountdownFinishedListener(Action? listener);
}

/// <summary>Points, and how many of them each star requires.</summary>
public interface IEventScoreProvider
{
    bool HasScore { get; }
    int CurrentScore { get; }
    int OneStarTarget { get; }
    int TwoStarTarget { get; }
    int ThreeStarTarget { get; }
    void RegisterScoreListener(Action<int>? listener);
    void UnregisterScoreListener(Action<int>? listener);
    void RegisterBonusScoreListener(Action<int>? listener);
    void UnregisterBonusScoreListener(Action<int>? listener);
}

/// <summary>Gates that are passed in order. Listeners receive how many have been passed, and the total.</summary>
public interface ICheckpointProgressProvider
{
    float CheckpointBonusSeconds { get; }
    void RegisterCheckpointListener(Action<int, int>? listener);
    void UnregisterCheckpointListener(Action<int, int>? listener);
}

/// <summary>Ends its event in its own way when the player wants to leave.</summary>
public interface IEventExitRequestHandler
{
    void RequestExit();
}
