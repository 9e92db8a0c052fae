/*
 * Builds the panels of a race with others from one fixed set of racers, with callbacks that do
 * nothing. Entrances go through AddEntrance and lobbies through AddLobby, while the two results go
 * straight to RaceScreens. The racers must be declared above pot, which takes them as it is made;
 * further down they would still be null.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The panels of races against others, to be looked at by themselves.</summary>
static class ExampleRaces
{
    static readonly Racer[] racers =
    [
        new("Mirela", 618, 1500, false, IsYou: true, IsHost: true), new("Jonas", 571, 1500, true), new("tvora_k", 559, 1000, true),
        new("Ada Lind", 604, 1000, false), new("Bo", 488, 1000, true),
    ];

    static readonly Reward[] awards = [Cash(12_000), Cash(8_000), Cash(5_000), Cash(2_000), Cash(1_000)];

    /// <summary>
    /// The 6000 is the sum of the racers' third numbers, 1500 + 1500 + 1000 + 1000 + 1000. The
    /// raised lobby shows 6500, higher by the 500 that follows here.
    /// </summary>
    static readonly LobbyPage pot = new(Icons.Drift, "Quay Dance", true, "Iron Quay", racers, 8, 6000, 500, true, []);

    static Reward Cash(int amount) => new(amount, 0, 0, 0);

    public static void BuildEntrance(Area screen) => AddEntrance(screen, true, "Entry Fee :  <sprite=0> 1,000", "Create", 0);

    /// <summary>Somebody else has chosen already.</summary>
    public static void BuildEntranceJoin(Area screen) => AddEntrance(screen, false, "Entry Fee :  <sprite=0> 0", "Join", 3);

    static void AddEntrance(Area screen, bool isPot, string fee, string go, int waiting)
    {
        DrivingHud.AddDriver(screen, 8);
        RaceScreens.AddEntrance(screen, Icons.Drift, "Quay Dance", "Drift race, Iron Quay", isPot, fee, go, static _ => { }, waiting);
    }

    public static void BuildPotLobby(Area screen) => AddLobby(screen, pot, 12);
    public static void BuildPotLobbyRaised(Area screen) =>
        AddLobby(screen, pot with { Racers = [.. racers.Select(static racer => racer with { IsReady = true })], TotalPot = 6500, CanRaise = false }, 4);

    /// <summary>
    /// The range keeps the first racer alone, so the entry marked as you has to stay at the head of
    /// the list.
    /// </summary>
    public static void BuildNormalLobby(Area screen) =>
        AddLobby(screen, new(Icons.Cruise, "Motorway Mile", false, "Motorway Mile", racers[..1], 8, 0, 0, false, awards), 0);

    /// <summary>
    /// The lobby is built first, because the countdown is set on what AddLobby returns.
    /// </summary>
    static void AddLobby(Area screen, LobbyPage lobby, int seconds) =>
        RaceScreens.ShowCountdown(RaceScreens.AddLobby(screen, lobby, static _ => { }), seconds, "Waiting for a second driver");

    public static void BuildWin(Area screen) => RaceScreens.AddResult(screen, "Quay Dance", true, 1, 5, Cash(6_000), static _ => { });
    public static void BuildLoss(Area screen) => RaceScreens.AddResult(screen, "Motorway Mile", false, 4, 5, default, static _ => { });
}
