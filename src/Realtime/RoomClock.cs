namespace Kestrava.Realtime;

/// <summary>
/// Guesses the room's tick from what arrives: the tick in a packet is as old as half of the way there and back. It counts the own steps and
/// only now and then leaves one out or adds one, so that nothing timed by it trembles. It never runs backwards.
/// </summary>
sealed class RoomClock
{
    const double Weight = 0.05; // of each new packet in the averages
    const double Tolerance = 0.75; // ticks
    const double Leap = 15; // ticks; a larger difference is taken over at once

    int ahead; // of the room's tick before the own steps
    double journey; // ticks there and back
    double error; // ticks by which the guess is behind, on average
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

    /// <summary>
    /// A packet came that left at a tick of the room. The last answer took so many ticks there and back; -1 when there was none yet.
    /// </summary>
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
