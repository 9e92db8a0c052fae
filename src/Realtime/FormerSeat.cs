namespace Kestrava.Realtime;

/// <summary>
/// Where a player sat in a room that has ended under him. The next one gives him the same place, so whatever names him or his objects goes on being
/// true.
/// </summary>
/// <param name="Number">his own; 0 when he comes from nowhere</param>
/// <param name="Slot">from which his objects are numbered</param>
/// <param name="LastNumber">the highest of any player there, as far as he heard: nobody gets it twice</param>
/// <param name="Tick">of the room when he left it</param>
/// <param name="Proof">what that room gave him to show for it</param>
public readonly record struct FormerSeat(int Number, int Slot, int LastNumber, uint Tick, byte[]? Proof = null)
{
    const int MostAfterHim = 10_000; // newcomers while he was there
    const uint MostTicksAhead = 1 << 30; // half a year; games count them in 31 bits

    internal bool IsNone => Number == 0;
    internal bool IsPossible(uint now) => Number > 0 && LastNumber >= Number && LastNumber - Number <= MostAfterHim
        && Slot is >= 0 and < Room.MostPlayers && Tick <= now + MostTicksAhead;
}
