using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Bends that are passed sideways pay points; most points at the finish win, if one gets there in time.</summary>
public sealed class OnlineDriftRaceEventManager : OnlineSpeedRaceEventManager
{
    EventTriggerObject[] bonuses = [];
    int score, scorePerTrigger;

    public override EventMode Mode => EventMode.OnlineDriftRace;
    protected override int Score => score;

    /// <summary>Points so far.</summary>
    public int LocalScore => score;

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

    bool HandleBonus(EventTriggerObject bend, VehicleManager car)
    {
        if (Mine is not { IsRacing: true } || !car.carManager.driftDetector.IsDrifting) return false;
        score += scorePerTrigger;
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
