namespace Kestrava.Server.Accounts;

/// <summary>Lets the same thing happen only so often. Forgets everything at the end of each stretch.</summary>
sealed class Throttle(int most, TimeSpan stretch)
{
    readonly Dictionary<string, int> counts = [];
    DateTime end;

    public bool Allows(string what)
    {
        lock (counts)
        {
            if (DateTime.UtcNow > end)
            {
                counts.Clear();
                end = DateTime.UtcNow + stretch;
            }
            return (counts[what] = counts.GetValueOrDefault(what) + 1) <= most;
        }
    }
}
