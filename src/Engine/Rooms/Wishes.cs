namespace Kestrava.Engine.Rooms;

/// <summary>
/// Requests to objects over which another player has authority. A call reaches whoever has it at that moment, but that player may be leaving, or handing the
/// object over. So it is repeated, at once for each new holder, until the object's own state shows the answer.
/// </summary>
static class Wishes
{
    const float AsksAgainAfter = 0.5f; // seconds

    sealed record Wish(NetworkedComponent Of, string Name, Func<bool> IsSo, Action Ask, Action? GivenUp)
    {
        public double TimeLeft, NextAsking;
        public PlayerRef Heard; // who had authority when the last request was sent
    }

    static readonly List<Wish> open = [];

    public static void Add(NetworkedComponent of, string name, Func<bool> isSo, Action ask, float patience, Action? givenUp)
    {
        Remove(of, name);
        if (!of.HasSpawned || isSo()) return;
        open.Add(new(of, name, isSo, ask, givenUp) { TimeLeft = patience, NextAsking = patience - AsksAgainAfter, Heard = of.NetworkedObject.StateAuthority });
        ask(); // the answer may come within the call, when this peer holds the object itself
    }

    public static void Remove(NetworkedComponent of, string name) => open.RemoveAll(wish => wish.Of == of && wish.Name == name);

    public static bool IsOpen(NetworkedComponent of, string name)
    {
        foreach (var wish in open)
            if (wish.Of == of && wish.Name == name) return true;
        return false;
    }

    /// <summary>Once for each tick of the room.</summary>
    public static void Tick()
    {
        if (open.Count == 0) return;
        foreach (var wish in open.ToArray())
            if (open.Contains(wish)) Try(wish, Pursue); // otherwise withdrawn by the answer to another one
    }

    /// <summary>Called when the player leaves the room, where nobody can answer any more.</summary>
    public static void GiveUp()
    {
        var unanswered = open.ToArray();
        open.Clear();
        foreach (var wish in unanswered) Try(wish, static wish => wish.GivenUp?.Invoke());
    }

    static void Try(Wish wish, Action<Wish> step)
    {
        try
        {
            step(wish);
        }
        catch (Exception fault)
        {
            open.Remove(wish);
            Log.Fault(wish.Of, fault);
        }
    }

    static void Pursue(Wish wish)
    {
        wish.TimeLeft -= RoomRunner.TickLength;
        bool isGranted = wish.Of.HasSpawned && wish.IsSo(), isHopeless = !wish.Of.HasSpawned || wish.TimeLeft <= 0;
        if (isGranted || isHopeless)
        {
            open.Remove(wish);
            if (!isGranted) wish.GivenUp?.Invoke();
        }
        else if (wish.TimeLeft <= wish.NextAsking || wish.Heard != wish.Of.NetworkedObject.StateAuthority)
        {
            (wish.NextAsking, wish.Heard) = (wish.TimeLeft - AsksAgainAfter, wish.Of.NetworkedObject.StateAuthority);
            wish.Ask();
        }
    }

    public static void Clear() => open.Clear();
}
