namespace Kestrava.Engine.Rooms;

/// <summary>A player of the room. Numbers are positive and never used again in a room; 0 is nobody.</summary>
public readonly record struct PlayerRef(int Number)
{
    public static PlayerRef None => default;

    public bool IsNone => Number == 0;
    public override string ToString() => IsNone ? "nobody" : $"player {Number}";
}
