namespace Kestrava.Server.Accounts;

/// <summary>Limits how often the same thing may happen within a fixed span of time. All counts start again when it ends.</summary>
sealed class Throttle(int most, TimeSpan stretch)
{
    readonly Dictionary<string, int> counts = [];
    long end; // in ms of the monotonic clock, which nobody can set

    /// <summary>Counts one more attempt. False once there are too many.</summary>
    public bool Allows(string what)
    {
        lock (counts)
        {
            Turn();
            return (counts[what] = counts.GetValueOrDefault(what) + 1) <= most;
        }
    }

    /// <summary>Whether the limit is reached, without counting an attempt.</summary>
    public bool IsUsedUp(string what)
    {
        lock (counts)
        {
            Turn();
            return counts.GetValueOrDefault(what) >= most;
        }
    }

    void Turn()
    {
        if (Environment.TickCount64 < end) return;
        counts.Clear();
        end = Environment.TickCount64 + (long)stretch.TotalMilliseconds;
    }
}
