using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Bends that are passed sideways pay points; most points at the finish win, if one gets there in time.</summary>
public sealed class OnlineDriftRaceEventManager : OnlineSpeedRaceEventManager, IEventTimerProvider, IEventScoreProvider
{
    EventTriggerObject[] bonuses = [];
    int score, scorePerTrigger;

    public override EventMode Mode => EventMode.OnlineDriftRace;
    protected override int Score => score;

    // ---- for the screens

    event Action<float>? TimerUpdated;
    event Action<int>? ScoreUpdated, BonusScoreAwarded;

    public bool HasScore => Mine is { HasBegun: true, IsRacing: true } && !HasCountdown;
    public int CurrentScore => score;
    public int OneStarTarget => 0; // the others are the measure
    public int TwoStarTarget => 0;
    public int ThreeStarTarget => 0;
    public bool HasCountdownTimer => HasScore;
    public float TimeRemaining => HasCountdownTimer ? RaceSessionInstance.SecondsUntil(Session!.RaceEndTick) : 0;
    public string DisplayFormat => "";

    public void RegisterTimerListener(Action<float>? listener) => TimerUpdated += listener;
    public void UnregisterTimerListener(Action<float>? listener) => TimerUpdated -= listener;
    public void RegisterTimerExpiredListener(Action? listener) { } // the result says it
    public void UnregisterTimerExpiredListener(Action? listener) { }
    public void RegisterScoreListener(Action<int>? listener) => ScoreUpdated += listener;
    public void UnregisterScoreListener(Action<int>? listener) => ScoreUpdated -= listener;
    public void RegisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded += listener;
    public void UnregisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded -= listener;

    protected override void Frame()
    {
        base.Frame();
        if (HasCountdownTimer) TimerUpdated?.Invoke(TimeRemaining);
    }

    // ---- the course

    protected override void TakeCourse(Part part, EventCourseManifest course)
    {
        base.TakeCourse(part, course);
        (bonuses, score, scorePerTrigger) = (course.BonusObjects, 0, Math.Max(part.Definition.scorePerTrigger, 0));
        foreach (var bend in bonuses)
        {
            bend.ResetForSession();
            bend.Register(HandleBonus);
        }
        if (part.Car != null) part.Car.carManager.driftController.SetDriftMode(true);
    }

    protected override void OnRaceBegan(Part part)
    {
        base.OnRaceBegan(part);
        ScoreUpdated?.Invoke(score);
    }

    bool HandleBonus(EventTriggerObject bend, VehicleManager car)
    {
        if (Mine is not { IsRacing: true } || !car.carManager.driftDetector.IsDrifting) return false;
        score += scorePerTrigger;
        BonusScoreAwarded?.Invoke(scorePerTrigger);
        ScoreUpdated?.Invoke(score);
        return true;
    }

    protected override void LeaveCourse(Part part)
    {
        foreach (var bend in bonuses)
            if (bend != null) bend.Unregister(HandleBonus);
        bonuses = [];
        if (part.Car != null) part.Car.carManager.driftController.SetDriftMode(false);
        base.LeaveCourse(part);
    }
}
