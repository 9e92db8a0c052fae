using Kestrava.Server.Accounts;

namespace Kestrava.Server.Rooms;

/// <summary>
/// How often somebody may ask for a seat: each time a room tells him all that is there. The name of a private room is its key. Friends mistype it now and
/// then; whoever tries one after the other gets no answer any more.
/// </summary>
sealed class Knocks
{
    const int OfPlayer = 30, WrongOfPlayer = 10, WrongOfPlace = 60; // a minute

    readonly Throttle players = new(OfPlayer, TimeSpan.FromMinutes(1));
    readonly Throttle wrongOfPlayers = new(WrongOfPlayer, TimeSpan.FromMinutes(1)), wrongOfPlaces = new(WrongOfPlace, TimeSpan.FromMinutes(1));

    public void Count(string user)
    {
        if (!players.Allows(user)) throw new Refused(429, "Too many rooms. Please wait a minute.");
    }

    public void CountGuess(string user, string place, bool isRight)
    {
        if (wrongOfPlayers.IsUsedUp(user) || wrongOfPlaces.IsUsedUp(place)) throw new Refused(429, "Too many tries. Please wait a minute.");
        if (isRight) return;
        wrongOfPlayers.Allows(user);
        wrongOfPlaces.Allows(place);
    }
}
