namespace Kestrava.Game.Economy;

/// <summary>What the device knows of an account's money on the server.</summary>
public sealed class AccountBook
{
    public string Device { get; set; } = Guid.NewGuid().ToString("N")[..16]; // prefix of the keys of all its requests
    public Balances Told { get; set; } // the balances that the server last reported
    public long? FreeCash { get; set; } // how much of that cash may go to other players; null until the server has reported it
    public Dictionary<string, int>? Things { get; set; } // the backpack as the server counts it; null until it has reported it
    public List<Wish> Wishes { get; set; } = []; // the oldest first
    public HashSet<string> ReleasedCarKeys { get; set; } = new(StringComparer.Ordinal); // cars to report as gone at the next login to this account
    public Dictionary<string, AgreedLooks> Looks { get; set; } = new(StringComparer.Ordinal); // by car key, see CarLooksBook
    public string NextReport { get; set; } = NewNumber(); // for the key of the next report; copies of these saves use the same, so it is booked once

    public string TakeReportKey()
    {
        string key = $"{Device}.{NextReport}";
        NextReport = NewNumber();
        return key;
    }

    public static string NewNumber() => Guid.NewGuid().ToString("N");
}
