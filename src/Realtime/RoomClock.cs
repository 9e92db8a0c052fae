namespace Kestrava.Realtime;

/// <summary>
/// Estimates the room's current tick: the one in a packet is half a round trip old. The clock counts this game's own steps and only now and then skips or adds
/// one, so that everything timed by it runs smoothly. It never runs backwards.
/// </summary>
sealed class RoomClock
{
    const double Weight = 0.05; // of each new packet in the averages
    const double Tolerance = 0.75; // ticks
    const double Leap = 15; // ticks; larger errors are corrected at once

    int ahead; // the room's tick minus our own steps
    double journey; // round trip in ticks
    double error; // ticks by which the estimate is behind, on average
    bool hasHeard;

    public uint Steps { get; private set; }
    public uint Tick { get; private set; }

    public void Begin(uint roomTick)
    {
        (ahead, Tick) = ((int)(roomTick - Steps), Math.Max(Tick, roomTick));
        hasHeard = false;
    }

    public void Step()
    {
        Steps++;
        Tick = Math.Max(Tick, (uint)(Steps + ahead));
    }

    /// <summary>Takes in the tick at which the room sent a packet, and the latest round trip in ticks, or -1 when there was none yet.</summary>
    public void Hear(uint roomTick, int newJourney)
    {
        if (newJourney < 0) return;
        journey = hasHeard ? journey + (newJourney - journey) * Weight : newJourney;
        double newError = roomTick + journey / 2 - (Steps + ahead);
        error = hasHeard && Math.Abs(newError) < Leap ? error + (newError - error) * Weight : newError;
        hasHeard = true;
        if (Math.Abs(error) < Tolerance) return;
        int correction = Math.Abs(error) < Leap ? Math.Sign(error) : (int)error;
        ahead += correction;
        error -= correction;
    }
}
