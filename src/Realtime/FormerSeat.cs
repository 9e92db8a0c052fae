namespace Kestrava.Realtime;

/// <summary>
/// A player's place in a room that has failed. The next room gives them the same one, so that everything that refers to the player or to their objects stays
/// valid.
/// </summary>
/// <param name="Number">the player's own; 0 for players who come from no other room</param>
/// <param name="Slot">part of the ids of the player's objects</param>
/// <param name="LastNumber">the highest of any player in that room, as far as this one knows, so that it is not given out again</param>
/// <param name="Tick">the room's tick when the player left it</param>
/// <param name="Proof">the room's signature for this seat</param>
public readonly record struct FormerSeat(int Number, int Slot, int LastNumber, uint Tick, byte[]? Proof = null)
{
    const int MostAfterHim = 10_000; // players who joined after this one
    const uint LastTick = int.MaxValue; // games count them in 31 bits
    const uint MostBrought = LastTick / 2; // half a year; a room that continues from a player's tick must have enough of them left

    internal bool IsNone => Number == 0;
    /// <summary>The tick from which the next room continues when this player is the first to join.</summary>
    internal uint TickToGoOnFrom => Math.Min(Tick, MostBrought);
    internal bool IsPossible => Number > 0 && LastNumber >= Number && LastNumber - Number <= MostAfterHim
        && Slot is >= 0 and < Room.MostPlayers && Tick <= LastTick;
}
