namespace Kestrava.Realtime;

/// <summary>
/// Unique in a room without asking it: made of the slot of the player who spawned the object, and a count that goes on for the slot's next player. Objects of
/// scenes have an id made from their name instead, which is the same on every peer. 0 is no object.
/// </summary>
public readonly record struct ObjectId(uint Value)
{
    const uint SceneMark = 1u << 31;
    const int SlotBits = 4;

    internal ObjectId(int slot, uint count) : this(count << SlotBits | (uint)slot) { }

    public static ObjectId InSceneCalled(string name) => new(StableHash.Of(name) | SceneMark);

    public bool IsNone => Value == 0;
    public bool InScene => (Value & SceneMark) != 0;

    internal int Slot => (int)(Value & (1u << SlotBits) - 1);
    internal uint Count => (Value & ~SceneMark) >> SlotBits;

    /// <summary>The objects of one spawn are numbered consecutively.</summary>
    internal ObjectId Part(int index) => new((Value & ~SceneMark) + ((uint)index << SlotBits) & ~SceneMark | Value & SceneMark);
}
