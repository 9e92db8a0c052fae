namespace Kestrava.Realtime;

/// <summary>
/// Everything a room knows about one type of component: how its words are sent and who may send its calls. These tables are generated when the game is
/// compiled, so a server needs no game code.
/// </summary>
public sealed record ComponentForm(uint Number, string Name, WordForm[] Words, CallForm[] Calls)
{
    /// <summary>The player with authority over such an object hands it over to anybody who asks.</summary>
    public bool GivesWay { get; init; }

    /// <summary>Only players marked as interested get every change at once; the others get updates less often.</summary>
    public bool IsDetail { get; init; }

    /// <summary>Each such object costs every game in the room much time and memory, so a player can have only a few.</summary>
    public bool IsCostly { get; init; }

    public CallForm? FindCall(uint key)
    {
        foreach (var call in Calls)
            if (call.Key == key) return call;
        return null;
    }
}

/// <summary>How one word is sent: its size in bits, and whether it is a float, which must then be finite.</summary>
public readonly record struct WordForm(byte Bits, bool IsFloat = false);

/// <summary>A remote call: its number on the wire, who may send it and where it runs.</summary>
public sealed record CallForm(uint Key, string Name, Senders From, Receivers To);

[Flags]
public enum Senders : byte { StateAuthority = 1, InputAuthority = 2, Anyone = 4 }

public enum Receivers : byte { All, Others, StateAuthority, InputAuthority, OnePlayer }
