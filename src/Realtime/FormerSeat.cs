namespace Kestrava.Realtime;

/// <summary>
/// Where a player sat in a room that has ended under him. The next one gives him the same place, so whatever names him or his objects goes on being
/// true.
/// </summary>
/// <param name="Number">his own; 0 when he comes from nowhere</param>
/// <param name="Slot">from which his objects are numbered</param>
/// <param name="LastNumber">the highest of any player there, as far as he heard: nobody gets it twice</param>
/// <param name="Tick">of the room when he left it</param>
public readonly record struct FormerSeat(int Number, int Slot, int LastNumber, uint Tick)
{
    const int HighestNumber = 1 << 20;

    internal bool IsNone => Number == 0;
    internal bool IsPossible => Number > 0 && Number <= LastNumber && LastNumber <= HighestNumber && Slot is >= 0 and < Room.MostPlayers;
}
