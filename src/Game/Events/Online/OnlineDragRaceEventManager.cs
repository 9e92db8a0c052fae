using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Events.Online;

/// <summary>Straight on, with the wheel locked: only speed decides.</summary>
public sealed class OnlineDragRaceEventManager : OnlineSpeedRaceEventManager
{
    public override EventMode Mode => EventMode.OnlineDragRace;

    protected override void OnRaceBegan(Part part)
    {
        base.OnRaceBegan(part);
        if (part.Car != null) part.Car.SetSteeringLocked(true);
    }

    protected override void LeaveCourse(Part part)
    {
        if (part.Car != null) part.Car.SetSteeringLocked(false);
        base.LeaveCourse(part);
    }
}
