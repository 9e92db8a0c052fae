using Kestrava.Server.Accounts;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Limits how often a player may ask for a seat, because a room sends its whole state to everyone who joins. A private room is protected only by its name:
/// friends may mistype it now and then, but whoever tries many names is blocked.
/// </summary>
sealed class Knocks
{
    const int OfPlayer = 30, WrongOfPlayer = 10, WrongOfPlace = 60; // per minute

    readonly Throttle players = new(OfPlayer, TimeSpan.FromMinutes(1));
    readonly Throttle wrongOfPlayers = new(WrongOfPlayer, TimeSpan.FromMinutes(1)), wrongOfPlaces = new(WrongOfPlace, TimeSpan.FromMinutes(1));

    public void Count(string user)
    {
        if (!players.Allows(user)) throw new Refused(429, "Too many rooms. Please wait a minute.");
    }

    public void CountGuess(string user, string place, bool isRight)
    {
        if (wrongOfPlayers.IsUsedUp(user) || wrongOfPlaces.IsUsedUp(place)) throw new Refused(429, "Too many attempts. Please wait a minute.");
        if (isRight) return;
        wrongOfPlayers.Allows(user);
        wrongOfPlaces.Allows(place);
    }
}
