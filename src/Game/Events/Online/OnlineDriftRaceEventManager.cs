using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Bends that are passed sideways pay points; most points at the finish win, if one gets there in time.</summary>
public sealed class OnlineDriftRaceEventManager : OnlineSpeedRaceEventManager, IEventTimerProvider
{
    EventTriggerObject[] bonuses = [];
    int score, scorePerTrigger;

    public override EventMode Mode => EventMode.OnlineDriftRace;
    protected override int Score => score;

    // ---- for the screens

    event Action<float>? TimerUpdated;

    public bool HasCountdownTimer => Mine is { HasBegun: true, IsRacing: true } && !HasCountdown;
    public float TimeRemaining => HasCountdownTimer ? RaceSessionInstance.SecondsUntil(Session!.RaceEndTick) : 0;
    public string DisplayFormat { get; private set; } = "";

    public void RegisterTimerListener(Action<float>? listener) => TimerUpdated += listener;
    public void UnregisterTimerListener(Action<float>? listener) => TimerUpdated -= listener;
    public void RegisterTimerExpiredListener(Action? listener) { } // the result says it
    public void UnregisterTimerExpiredListener(Action? listener) { }

    protected override void Frame()
    {
        base.Frame();
        if (HasCountdownTimer) TimerUpdated?.Invoke(TimeRemaining);
    }

    void CountTo(int points)
    {
        score = points;
        DisplayFormat = $"{points} points, {{0:0.0}}s";
    }

    // ---- the course

    protected override void TakeCourse(Part part, EventCourseManifest course)
    {
        base.TakeCourse(part, course);
        (bonuses, scorePerTrigger) = (course.BonusObjects, Math.Max(part.Definition.scorePerTrigger, 0));
        CountTo(0);
        foreach (var bend in bonuses)
        {
            bend.ResetForSession();
            bend.Register(HandleBonus);
        }
        if (part.Car != null) part.Car.carManager.driftController.SetDriftMode(true);
    }

    bool HandleBonus(EventTriggerObject bend, VehicleManager car)
    {
        if (Mine is not { IsRacing: true } || !car.carManager.driftDetector.IsDrifting) return false;
        CountTo(score + scorePerTrigger);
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
