namespace Kestrava.Realtime;

/// <summary>
/// Unique in a room without asking anybody: the slot of the player who spawned it, then a count that outlives him. Objects that stand in a
/// scene belong to the room instead and are known by name, the same on every peer. 0 is no object.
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

    /// <summary>The objects of one spawn are numbered in a row.</summary>
    internal ObjectId Part(int index) => new((Value & ~SceneMark) + ((uint)index << SlotBits) & ~SceneMark | Value & SceneMark);
}
