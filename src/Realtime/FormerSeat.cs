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
    const uint LastTick = int.MaxValue; // games count them in 31 bits
    const uint MostBrought = LastTick / 2; // half a year; whoever opens a room must leave it time to live

    internal bool IsNone => Number == 0;
    /// <summary>With which a room goes on when he is the first to come.</summary>
    internal uint TickToGoOnFrom => Math.Min(Tick, MostBrought);
    internal bool IsPossible => Number > 0 && LastNumber >= Number && LastNumber - Number <= MostAfterHim
        && Slot is >= 0 and < Room.MostPlayers && Tick <= LastTick;
}
