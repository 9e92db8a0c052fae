/*
 * Plays a random but repeatable game between up to three simulated players and demands that their
 * games agree at the end. The seed feeds one generator, which picks who acts, what they do, how
 * long to wait and when a connection breaks. Each deed runs inside the world of one peer, where Me
 * is that peer's own character, so the helpers answer differently from peer to peer. After the
 * last deed the town runs on quietly; then Complaints must be empty and Sight equal for all, and
 * last the positions from Places are compared.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Garage;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World.Teleports;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>Friends with cars of their own who press anything, over a bad connection. Once they stop, all must see the same street.</summary>
public sealed class CarelessRidersTests : IDisposable
{
    /// <summary>
    /// Integer division derives two events from this: cid may come at step 12 (25 / 2) and a player
    /// may die at step 16 (50 / 3).
    /// </summary>
    const int DeedsInEach = 25;

    readonly PeerTown town = new(RoadQuality.Everyday);

    /// <summary>Each of these seeds has failed once.</summary>
    public static TheoryData<int> Seeds => [25, 101, 122, 131, 138, 143, 175, 185, 188, 204, 208];

    public void Dispose() => town.Dispose();

    static CharacterManager Me => CharacterManager.LocalInstance!;

    /// <summary>
    /// Slot 0 is the saloon and slot 1 the coupe. Buy must fill both before the first deed, because
    /// a call picks one by n % 2.
    /// </summary>
    static readonly string[] keys = new string[2]; // of the cars that the player owns

    static void Prepare()
    {
        Walkers.Prepare();
        RoomRunner.PlayerLeft += static player =>
        {
            VehicleManager.OnRemoteUserLeft(RoomRunner.UserIdOf(player));
            VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        };
    }

    static void Buy()
    {
        foreach (var (i, model) in ((string[])["saloon", "coupe"]).Index())
        {
            CarRegistryHolder.Registry!.TryGetCarById(model, out var car);
            keys[i] = CarOwnershipManager.AcquireCar(car);
        }
    }

    /// <summary>
    /// Null while this peer knows of no car. Otherwise the remainder picks one: chance 437 with
    /// three cars gives index 2.
    /// </summary>
    static VehicleManager? Some(int chance) => VehicleManager.All.Count > 0 ? VehicleManager.All[chance % VehicleManager.All.Count] : null;

    /// <summary>
    /// An entry that stands twice is twice as likely. The test names index 9, the first call, by
    /// number, so an entry inserted before it changes how each run begins, and a new length changes
    /// what the seeds play. One number serves several choices: 437 gives seat 43 % 4 = 3 to board,
    /// and x 17, z 14 to travel.
    /// </summary>
    static readonly (string Name, Action<int> Do)[] deeds =
    [
        ("board", static n => Board(n, seat: n / 10 % 4)), ("board", static n => Board(n, seat: n / 10 % 4)), ("drive", static n => Board(n, seat: 0)),
        ("by door", static n =>
        {
            // The seat is kept within this car's capacity, whereas Board is given 0 to 3 whatever
            // the car.
            if (Some(n) is VehicleManager car) Me.EnterByDoor(car, n / 10 % car.SeatCapacity);
        }),
        ("leave", static _ => Me.ExitVehicle()), ("leave", static _ => Me.ExitVehicle()),
        ("door key", static _ => Me.vehicleInOutController.TryGetInOutVehicle()),
        ("slide over", static n => Me.SwitchToSeat(n % 4)), ("slide over", static n => Me.SwitchToSeat(n % 4)),
        ("call", static n => _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(keys[n % 2])),
        ("call", static n => _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(keys[n % 2])),
        ("lock", static _ =>
        {
            if (VehicleManager.FindVehicleOwnedBy(Me.UserId) is VehicleManager own) own.ChangeLockState();
        }),
        ("push", static n =>
        {
            // An impulse of n % 8 times the mass changes the speed by 0 to 7 m/s, however heavy
            // the car is.
            if (Me.isDriver && Me.currentVehicle!.HasRuntimeStateAuthority)
                Me.currentVehicle.vehicleRigidbody.AddImpulse(Me.currentVehicle.Transform.Forward * (n % 8 * Me.currentVehicle.vehicleRigidbody.Mass));
        }),
        ("travel", static n => TeleportManager.RequestCurrentPlayerToWorldPose(new(n % 30, 0, n / 30 % 30), Quaternion.Identity)),
        ("haunt", static _ =>
        {
            if (Me.isDriver) IntangibilityUtility.RequestPhaseFor(Me.currentVehicle!, 3, 0.15f);
        }),
    ];

    static void Board(int n, int seat)
    {
        if (Some(n) is VehicleManager car) Me.EnterVehicle(car, seat);
    }

    static void Act((int Deed, int Chance) choice) => deeds[choice.Deed].Do(choice.Chance);

    static string NameOf(CharacterManager? person) => person != null ? person.UserId : "-";

    /// <summary>All cars and people as this peer sees them. In the end, every peer must see the same.</summary>
    static string Sight()
    {
        Thread.Sleep(1); // cars are loaded in the background
        // Sorted by network id, because the texts are compared whole and must not depend on the
        // order in which a peer lists its cars. Positions are left out, as they would hardly match
        // to the last digit; Places compares them with a tolerance.
        var cars = VehicleManager.All.OrderBy(static car => car.NetworkedObject.NetworkId).Select(static car =>
            $"{car.VehicleOwnerUserId}'s {car.Name}{(car.IsLocked ? " locked" : "")}{(car.IsIntangible ? " ghost" : "")}: "
            + string.Join(' ', Enumerable.Range(0, car.SeatCapacity).Select(seat => NameOf(car.GetPassengerInSeat(seat))))
            + $" at {RoomRunner.UserIdOf(car.NetworkedObject.StateAuthority)}");
        var people = ((string[])["ann", "bob", "cid"]).Select(static user => CharacterManager.FindByUserId(user) is not CharacterManager person ? $"no {user}"
            : person.currentVehicle is VehicleManager car ? $"{user} in {car.VehicleOwnerUserId}'s {car.Name} {person.GetCurrentSeatIndex()}"
            : $"{user} on foot{(person.IsIntangible ? " ghost" : "")}");
        return string.Join("; ", [.. cars, .. people]);
    }

    /// <summary>Everything that is wrong in the player's own game.</summary>
    static string Complaints()
    {
        var wrong = new List<string>();
        // The checks below use Me, so without a character there is nothing more to ask.
        if (Me == null) return "no person";
        if (Me.IsVehicleActionPending) wrong.Add("still on the way");
        if (Me.currentVehicle is VehicleManager car)
        {
            int seat = car.GetSeatIndex(Me);
            if (!Me.HasAppliedVehicleSeatPresentation(car, seat)) wrong.Add("not on the seat");
            // The wheel goes with seat 0, but authority with the first entry of the occupants, so
            // the two are checked apart.
            if (car.isUsedByLocalPlayer != (seat == 0)) wrong.Add("wheel");
            bool isFirst = car.GetSeatOccupants()[0].Character == Me;
            if (isFirst != car.HasRuntimeStateAuthority) wrong.Add("authority");
            if (isFirst && car.vehicleRigidbody.IsKinematic) wrong.Add("frozen");
            if (Me.localCharacterController.IsEnabled) wrong.Add("walks in the car");
        }
        else
        {
            if (!Me.localCharacterController.IsEnabled || Me.Object.Parent != null) wrong.Add("cannot walk");
            if (VehicleManager.All.Any(static car => car.isUsedByLocalPlayer)) wrong.Add("wheel on foot");
            if (MathF.Abs(Me.Transform.Position.Y) > 3) wrong.Add($"at height {Me.Transform.Position.Y}");
        }
        foreach (var other in VehicleManager.All)
        {
            // An empty car may stay under its owner's authority, but another peer must have given
            // it up.
            if (other.PassengerCount == 0 && other.HasRuntimeStateAuthority && !other.IsOwnedByLocalPlayer) wrong.Add($"holds {other.Name}");
            if (other.IsIntangible) wrong.Add("ghost");
            if (other.IsKilling) wrong.Add("dying");
        }
        if (VehicleManager.All.Count(static car => car.IsOwnedByLocalPlayer) > 1) wrong.Add("two cars");
        return string.Join(", ", wrong);
    }

    /// <summary>
    /// Cars by network id, then people by name, so that one index means the same thing in two
    /// peers. This holds only once Sight agrees, since missing people are skipped.
    /// </summary>
    static Vector3[] Places() =>
    [
        .. VehicleManager.All.OrderBy(static car => car.NetworkedObject.NetworkId).Select(static car => car.Transform.Position),
        .. ((string[])["ann", "bob", "cid"]).Select(CharacterManager.FindByUserId).Where(static person => person != null)
            .Select(static person => person!.Transform.Position),
    ];

    [Theory, MemberData(nameof(Seeds))]
    public void All_players_see_the_same_cars_and_seats_after_random_actions(int seed)
    {
        // The order of the draws is part of each seed's meaning: one more call of chance anywhere
        // below gives the seeds above other stories.
        var chance = new Random(seed);
        string story = "";
        List<PeerWorld> all = [];
        void Come(string name)
        {
            all.Add(town.EnterOnFoot(name, all.Count * 3, Prepare));
            town.Run(chance.NextDouble());
            all[^1].Do(Buy);
            story += $"{name} comes, ";
        }
        Come("ann");
        Come("bob");
        if (seed % 2 == 1) Come("cid");
        (PeerWorld Who, int At)? lost = null;
        for (int i = 0; i < DeedsInEach; i++)
        {
            // With an even seed cid comes in the middle and has to learn the state that the others
            // have already made.
            if (i == DeedsInEach / 2 && seed % 2 == 0) Come("cid");
            // No second player is lost while one is away. The return is due 0 to 4 steps later, so
            // it can come within the same step.
            if (lost == null && chance.Next(20) == 0)
            {
                lost = (all[chance.Next(all.Count)], i + chance.Next(5));
                story += $"{lost.Value.Who.Ask(static () => Me.UserId)} lost, ";
                PeerTown.Lose(lost.Value.Who);
            }
            // A lost player can be chosen too, and then acts without a connection. The first two
            // deeds are calls, since boarding does nothing while there is no car.
            int who = chance.Next(all.Count), deed = i < 2 ? 9 : chance.Next(deeds.Length);
            if (chance.Next(15) == 0 && lost?.Who != all[who])
            {
                double pause = chance.NextDouble() * 2;
                PeerTown.Interrupt(all[who], pause);
                story += $"cut off {pause:0.0} ";
            }
            Assert.True(all.All(static peer => peer.Ask(static () => Me != null)), $"a player has no person: {story}");
            story += $"{all[who].Ask(static () => Me.UserId)} {deeds[deed].Name} ";
            all[who].Do(Act, (deed, chance.Next(1000)));
            // Four equally likely paces: no wait, 0 to 0.25 s, up to 2 s, up to 4 s. The short
            // ones let a deed start while the one before is still under way.
            double wait = chance.Next(4) switch { 0 => 0, 1 => 0.05 * chance.Next(6), 2 => chance.NextDouble() * 2, _ => chance.NextDouble() * 4 };
            story += FormattableString.Invariant($"{wait:0.00}, ");
            town.Run(wait);
            // The pattern does not match null, so this runs only while someone is lost. The last
            // step brings them back in any case, as the end compares all peers.
            if (lost is var (back, at) && (i >= at || i == DeedsInEach - 1))
            {
                town.Return(back);
                story += $"{back.Ask(static () => Me.UserId)} returns, ";
                lost = null;
            }
            // Happens only with seeds that leave 1 when divided by 3, such as 25, and only if
            // nobody is lost at that step. The dead peer leaves the list, so it is neither chosen
            // nor asked again.
            if (lost == null && seed % 3 == 1 && i == DeedsInEach * 2 / 3)
            {
                var dead = all[chance.Next(all.Count)];
                story += $"{dead.Ask(static () => Me.UserId)} dies, ";
                town.Kill(dead);
                all.Remove(dead);
            }
        }
        town.Run(seed % 3 == 1 ? 20 : 12);
        bool isWell = town.RunUntil(() => all.All(peer => peer.Ask(Complaints) == "" && peer.Ask(Sight) == all[0].Ask(Sight)), 8);
        Assert.True(isWell, $"{story}\n{string.Join("\n", all.Select(peer => $"{peer.Ask(Sight)} — {peer.Ask(Complaints)}"))}");
        town.Run(1);
        var places = all.Select(peer => peer.Ask(Places)).ToArray();
        bool isAgreed = places.All(seen => seen.Zip(places[0], Vector3.Distance).Max() < 0.2f);
        Assert.True(isAgreed, $"{story}\n{all[0].Ask(Sight)}\n{string.Join("\n", places.Select(seen => string.Join(' ', seen)))}");
    }
}
