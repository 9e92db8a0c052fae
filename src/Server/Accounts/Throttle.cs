namespace Kestrava.Server.Accounts;

/// <summary>Lets the same thing happen only so often. Forgets everything at the end of each stretch.</summary>
sealed class Throttle(int most, TimeSpan stretch)
{
    readonly Dictionary<string, int> counts = [];
    long end; // on the clock that nobody sets

    /// <summary>Counts one more.</summary>
    public bool Allows(string what)
    {
        lock (counts)
        {
            Turn();
            return (counts[what] = counts.GetValueOrDefault(what) + 1) <= most;
        }
    }

    /// <summary>Whether there is none left, without counting.</summary>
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
