using Kestrava.Server.Accounts;

namespace Kestrava.Server.Rooms;

/// <summary>The name of a private room is its key. Friends mistype it now and then; whoever tries one after the other gets no answer any more.</summary>
sealed class Guesses
{
    const int OfPlayer = 10, OfPlace = 60; // a minute

    readonly Throttle players = new(OfPlayer, TimeSpan.FromMinutes(1)), places = new(OfPlace, TimeSpan.FromMinutes(1));

    public void Count(string user, string place, bool isRight)
    {
        if (players.IsUsedUp(user) || places.IsUsedUp(place)) throw new Refused(429, "Too many tries. Please wait a minute.");
        if (isRight) return;
        players.Allows(user);
        places.Allows(place);
    }
}
