namespace Kestrava.Engine.Time;

/// <summary>What a routine waits for before it goes on.</summary>
public readonly struct Wait
{
    internal enum Kind : byte { Frame, EndOfFrame, Seconds, RealSeconds, Until, Routine }

    internal readonly Kind For;
    internal readonly float Length;
    internal readonly object? Subject;

    Wait(Kind kind, float length = 0, object? subject = null) => (For, Length, Subject) = (kind, length, subject);

    public static Wait NextFrame => default;
    /// <summary>Until this frame is drawn.</summary>
    public static Wait EndOfFrame => new(Kind.EndOfFrame);
    /// <summary>Seconds of game time.</summary>
    public static Wait Seconds(float seconds) => new(Kind.Seconds, seconds);
    public static Wait RealSeconds(float seconds) => new(Kind.RealSeconds, seconds);
    /// <summary>The condition is checked once per frame.</summary>
    public static Wait Until(Func<bool> isTrue) => new(Kind.Until, 0, isTrue);
    public static Wait ForEnd(Routine? routine) => new(Kind.Routine, 0, routine);
}
