/*
 * Plays one long evening of two peers over a bad line, once with each of them as the one who is
 * cut off. An action runs inside one player's game through Do or Try, the town's clock moves on,
 * often with the line cut, and Both then waits until the two games describe the street or the race
 * in the same words. The static helpers answer for whichever game they are asked in. Seats, owners
 * and cash carry over from step to step, so a step that is inserted or moved changes what the
 * later ones must expect.
 */
using System.Collections.Concurrent;
using Kestrava.Engine.Input;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Events;
using Kestrava.Game.Vehicles;
using Kestrava.Tests;
using Kestrava.Tests.Driving;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Tests.Sessions;

/// <summary>
/// Ann and Bob spend an evening together, with 200 ms of delay and a tenth of all datagrams lost. In the middle of everything they do, one of them is cut
/// off for six seconds. Like real players, they try again when something had no effect.
/// </summary>
public sealed class BadLineTests : IDisposable
{
    const int Price = 5000, Fee = 5000;
    const double Tunnel = 6; // s

    readonly PeerTown town = new(new(Delay: 0.2, Jitter: 0.03, Loss: 0.1));
    PeerWorld ann = null!, bob = null!;

    /// <summary>
    /// AppContext keeps its data once per process, so both games reach the same dictionary although
    /// their static members differ. xUnit creates the class anew for each case, which therefore
    /// begins with an empty book.
    /// </summary>
    public BadLineTests() => AppContext.SetData(Book, new ConcurrentDictionary<string, bool>());
    public void Dispose() => town.Dispose();

    // ---- in each player's own game

    const string Book = "the notary's book";

    /// <summary>
    /// GetOrAdd keeps the first verdict on a deal: if one game writes true and the other comes
    /// later with false, both get true. So the two sides cannot end a deal differently, however
    /// late one of them asks.
    /// </summary>
    static Task<bool?> AskNotary(string deal, bool cameAbout) =>
        Task.FromResult<bool?>(((ConcurrentDictionary<string, bool>)AppContext.GetData(Book)!).GetOrAdd(deal, cameAbout));

    static CharacterManager Me => CharacterManager.LocalInstance!;
    static OnlineEventUIController Screens => OnlineEventUIController.Instance!;
    /// <summary>
    /// Null as long as no manager can be resolved. Race and IsRacing read from it without a check,
    /// so ask them only after Prepare has opened the raceway.
    /// </summary>
    static OnlineRaceEventManager Races => OnlineRaceEventManager.TryResolveManager(EventMode.OnlineSpeedRace, out var manager) ? manager : null!;
    static EventSceneRegistry.Binding Course => EventSceneRegistry.Bindings.First(static binding => binding.Mode == EventMode.OnlineSpeedRace);
    static VehicleManager? CarOf(string owner) => VehicleManager.FindVehicleOwnedBy(owner);

    static void Prepare()
    {
        Walkers.Prepare();
        Raceway.Open(Fee);
        new SceneObject("market").Add<MarketplaceUIController>();
        CarDeals.Notary = AskNotary;
        RoomRunner.PlayerLeft += static player =>
        {
            // The event names a player of the room, but cars are found by the user id of their
            // owner, so the id is looked up first.
            VehicleManager.OnRemoteUserLeft(RoomRunner.UserIdOf(player));
            VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        };
    }

    /// <summary>All cars with their owners, the people in them and the peer with authority, and which are for sale.</summary>
    static string Street() => string.Join(", ", VehicleManager.All.Select(static car =>
    {
        // An empty car leaves nothing after the colon, so the expected text is "coupe of ann: "
        // with its last space, and "coupe of ann:  for sale" has two.
        string people = string.Join('+', car.GetSeatOccupants().Select(static one => one.Character.UserId));
        return $"{car.Name} of {car.VehicleOwnerUserId}: {people}{(car.IsForSale ? " for sale" : "")}";
    }).Order());

    /// <summary>
    /// A spawned session comes before the result screen, so "result" also says that the race itself
    /// is gone.
    /// </summary>
    static string Race() => Races.Session is var race && race != null && race.HasSpawned
        ? $"{race.SessionState} with {race.ParticipantCount} for {race.bettingState.TotalPot}" : Screens.resultView.IsVisible ? "result" : "no race";

    /// <summary>
    /// The session can be active while the countdown still runs, and gas given then would not yet
    /// be a race.
    /// </summary>
    static bool IsRacing() => Races.Session != null && Races.Session.SessionState == RaceSessionState.Active && !Races.HasCountdown;

    // ---- what both see in the end

    void Both(string what, Func<string> sight, string expected, double seconds = 30) =>
        Assert.True(town.RunUntil(() => ann.Ask(sight) == expected && bob.Ask(sight) == expected, seconds),
            $"{what}: expected \"{expected}\", but Ann sees \"{ann.Ask(sight)}\" and Bob \"{bob.Ask(sight)}\" "
            + $"({ann.Ask(Race)} | {bob.Ask(Race)} | {ann.Ask(Street)} | {bob.Ask(Street)})");

    /// <summary>Repeats an action once a second until it has worked.</summary>
    void Try(PeerWorld player, string what, Action press, Func<bool> isSo, double seconds = 30)
    {
        // The state is checked before each press, so an action that has worked is not repeated.
        // RunUntil may fail here without harm, because the assertion after the loop decides.
        for (int second = 0; second < seconds && !player.Ask(isSo); second++)
        {
            player.Do(press);
            town.RunUntil(() => player.Ask(isSo), 1);
        }
        Assert.True(player.Ask(isSo), $"{what}: {ann.Ask(Race)} | {bob.Ask(Race)} | {ann.Ask(Street)} | {bob.Ask(Street)}");
    }

    [Theory]
    [InlineData("ann")]
    [InlineData("bob")]
    public void Two_players_stay_in_sync_when_one_repeatedly_loses_the_connection(string inTunnel)
    {
        ann = town.EnterOnFoot("ann", 0, Prepare);
        bob = town.EnterOnFoot("bob", 4, Prepare);
        // The clock goes on for both during the interruption, so the steps after this call happen
        // while one player is cut off.
        void EnterTunnel() => PeerTown.Interrupt(inTunnel == "ann" ? ann : bob, Tunnel);

        // they meet
        ann.Do(static () =>
        {
            // Ann gets a second car now, because she sells the coupe later and then needs one to
            // switch to.
            CarRegistryHolder.Registry!.TryGetCarById("hatch", out var model);
            CarOwnershipManager.AcquireCar(model);
        });
        ann.Do(Walkers.BringCar);
        // Slightly more than the delay of 0.2 s, so the line is cut when the first news of the car
        // has just had time to arrive.
        town.Run(0.3);
        EnterTunnel();
        Both("Ann comes in her car", Street, "coupe of ann: ann");

        // Bob rides along, then takes the wheel
        EnterTunnel();
        Try(bob, "Bob gets in", static () => Me.EnterVehicle(CarOf("ann")!, 1), static () => Me.IsInVehicle);
        Both("Bob rides along", Street, "coupe of ann: ann+bob");
        ann.Do(static () => Me.ExitVehicle());
        // Less than the delay of 0.2 s, so the line is cut while the news that Ann got out is
        // still on its way.
        town.Run(0.1);
        EnterTunnel();
        // Bob already sits in the car, so IsInVehicle would be true before he moves. UsedInstance
        // shows that he has the wheel.
        Try(bob, "Bob takes the wheel", static () => Me.SwitchToSeat(0), static () => VehicleManager.UsedInstance != null);
        Both("Bob drives", Street, "coupe of ann: bob");
        bob.Do(static () => Me.ExitVehicle());
        Both("The car stands there", Street, "coupe of ann: ");

        // Ann sells the car to Bob, and takes her other one
        ann.Do(static () => MarketplaceService.TryListCurrentOwnedVehicleForLobbySale(CarOf("ann"), new(Price, CurrencyType.Cash)));
        Both("It is for sale", Street, "coupe of ann:  for sale");
        bob.Do(static () => MarketplaceService.TryBuyVehicleLobby(CarOf("ann")));
        town.Run(0.3);
        EnterTunnel();
        Both("It is sold", Street, "coupe of bob: ");
        // The price went from Bob to Ann once: 45000 and 35000 are 40000 each, plus and minus
        // 5000. A purchase carried out twice would show here.
        Assert.Equal((45000, 35000), (ann.Ask(static () => CurrencyManager.Cash), bob.Ask(static () => CurrencyManager.Cash)));
        // Single holds because the coupe is sold and the hatch is the one car that Ann has left.
        ann.Do(static () => _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(UserDetails.Instance!.OwnedCarKeys.Single()));
        Both("Both have a car", Street, "coupe of bob: , hatch of ann: ");
        Try(ann, "Ann gets in", static () => Me.EnterVehicle(CarOf("ann")!, 0), static () => VehicleManager.UsedInstance != null);
        Try(bob, "Bob gets in", static () => Me.EnterVehicle(CarOf("bob")!, 0), static () => VehicleManager.UsedInstance != null);

        // a race for money, and another one
        ann.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Course.EventKey, default)));
        Try(bob, "Bob comes into the lobby", static () => Races.TryJoinLobby(Course), static () => Screens.lobbyView.IsVisible);
        for (int race = 0; race < 2; race++)
        {
            EnterTunnel();
            foreach (var driver in (PeerWorld[])[ann, bob])
                Assert.True(town.RunUntil(() => driver.Ask(IsRacing), 30), $"No start: {ann.Ask(Race)} | {bob.Ask(Race)}");
            // Bob starts two seconds before Ann and with more gas, so that he wins and the cash
            // has one possible outcome.
            bob.Do(static () => InputManager.GasInput = 1);
            town.Run(1);
            EnterTunnel();
            town.Run(1);
            ann.Do(static () => InputManager.GasInput = 0.6f);
            Both("Both are home", Race, "result", 60);
            foreach (var driver in (PeerWorld[])[ann, bob]) driver.Do(static () => InputManager.GasInput = 0);
            // The loser is down by the fee and the winner up by it: 40000 and 40000 after the
            // first race, 35000 and 45000 after the second.
            Assert.Equal((45000 - (race + 1) * Fee, 35000 + (race + 1) * Fee),
                (ann.Ask(static () => CurrencyManager.Cash), bob.Ask(static () => CurrencyManager.Cash)));
            if (race > 0) break;
            town.Run(4); // they read the result, and their cars come to a stop
            foreach (var driver in (PeerWorld[])[ann, bob]) Tap(driver, Key.Enter); // a rematch
            EnterTunnel();
            foreach (var driver in (PeerWorld[])[ann, bob])
                Try(driver, "The rematch", static () => Devices.ReportKey(Key.Enter, Clock.UnscaledTime % 2 < 1),
                    static () => Screens.lobbyView.IsVisible);
        }

        // Bob leaves
        bob.Do(static () => VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles("bob"));
        // Bob's game has begun to clear his cars when the line may fail, and then he is gone for
        // good. Ann's game must remove his car and his character on its own.
        EnterTunnel();
        town.Run(0.3);
        town.Vanish(bob);
        Assert.True(town.RunUntil(() => ann.Ask(Street) == "hatch of ann: ann"
            && ann.Ask(static () => CharacterManager.FindByUserId("bob") == null), 30), ann.Ask(Street));
    }

    void Tap(PeerWorld player, Key key)
    {
        foreach (bool isDown in (bool[])[true, false])
        {
            // The key travels as an int and becomes a Key again inside the player's game, and the
            // lambda captures nothing from the test. One frame down and one frame up let the game
            // see both changes.
            player.Do(static press => Devices.ReportKey((Key)press.Item1, press.Item2), ((int)key, isDown));
            town.Run(1 / 60.0);
        }
    }
}
