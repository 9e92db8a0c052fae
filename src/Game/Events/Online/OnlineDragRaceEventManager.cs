/*
 * Locks the car's steering once the race begins and frees it when the session is detached, on top
 * of what the speed race does at both points; without a car neither step applies.
 */
using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Events.Online;

/// <summary>A race in a straight line with the steering locked.</summary>
public sealed class OnlineDragRaceEventManager : OnlineSpeedRaceEventManager
{
    public override EventMode Mode => EventMode.OnlineDragRace;

    protected override void OnRaceBegan(SessionContext context)
    {
        base.OnRaceBegan(context);
        if (context.Car != null) context.Car.SetSteeringLocked(true);
    }

    protected override void OnSessionDetached(SessionContext context)
    {
        if (context.Car != null) context.Car.SetSteeringLocked(false);
        base.OnSessionDetached(context);
    }
}
