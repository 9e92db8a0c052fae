namespace Kestrava.Pilot;

/// <summary>The time of the machine, as if it had slept for a while, or as if its clock had been set.</summary>
sealed class MovedClock : TimeProvider
{
    public TimeSpan Slept, SetAhead;

    public override DateTimeOffset GetUtcNow() => System.GetUtcNow() + Slept + SetAhead;
    public override long GetTimestamp() => System.GetTimestamp() + (long)(Slept.TotalSeconds * TimestampFrequency);
}
