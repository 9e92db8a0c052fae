namespace Kestrava.Realtime;

/// <summary>
/// All that a room knows of one sort of component: how its words travel and who may send its calls. The game's compiler generates these
/// tables, so a server needs no game code.
/// </summary>
public sealed record ComponentForm(uint Number, string Name, WordForm[] Words, CallForm[] Calls)
{
    /// <summary>The holder of such an object hands it over as soon as somebody asks.</summary>
    public bool GivesWay { get; init; }

    /// <summary>Only players marked as interested hear every change at once; the others hear them less often.</summary>
    public bool IsDetail { get; init; }

    /// <summary>Each such object costs every game in the room much time and memory; nobody needs many of them.</summary>
    public bool IsCostly { get; init; }

    public CallForm? FindCall(uint key)
    {
        foreach (var call in Calls)
            if (call.Key == key) return call;
        return null;
    }
}

/// <summary>How one word travels: its bits, and whether they are a float, which must then be a finite one.</summary>
public readonly record struct WordForm(byte Bits, bool IsFloat = false);

/// <summary>A remote call: its number on the wire, who may send it and where it runs.</summary>
public sealed record CallForm(uint Key, string Name, Senders From, Receivers To);

[Flags]
public enum Senders : byte { StateAuthority = 1, InputAuthority = 2, Anyone = 4 }

public enum Receivers : byte { All, Others, StateAuthority, InputAuthority, OnePlayer }
