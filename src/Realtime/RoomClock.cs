namespace Kestrava.Realtime;

/// <summary>
/// Guesses the room's tick from what arrives: the tick in a packet is as old as half of the way there and back. It never runs backwards, and
/// follows small differences slowly, so that nothing drawn by it trembles.
/// </summary>
sealed class RoomClock
{
    const double Follow = 0.02; // share of the difference taken over with each packet
    const double Leap = 30; // ticks; a larger difference is taken over at once

    double ahead; // of the room's tick before the own steps
    double journey; // ticks there and back
    bool hasHeard;

    public uint Steps { get; private set; }
    public uint Tick { get; private set; }

    public void Begin(uint roomTick) => (ahead, Tick) = (roomTick - (double)Steps, roomTick);

    public void Step()
    {
        Steps++;
        Tick = Math.Max(Tick, (uint)Math.Max(0, Math.Round(Steps + ahead)));
    }

    /// <summary>A packet came that left at a tick of the room, which by then had heard of an own step.</summary>
    public void Hear(uint roomTick, uint confirmedStep)
    {
        if (confirmedStep == 0) return;
        double newJourney = Steps - confirmedStep;
        journey = hasHeard ? journey + (newJourney - journey) * Follow : newJourney;
        double difference = roomTick + journey / 2 - (Steps + ahead);
        ahead += !hasHeard || Math.Abs(difference) > Leap ? difference : difference * Follow;
        hasHeard = true;
    }
}
