/*
 * Puts the player and their car where a command wants them, and prints what is found there. Begin
 * must come first for most of it: it waits for the menu, saves name and car, and starts play until
 * InCar has a car to give. Actions of the game that take time are started, then PlayedGame.Await
 * or PlayedGame.Until lets frames run until they are done or patience ends, and a Failure tells
 * why a step did not work. Places are in world coordinates here, so positions of transforms go
 * through WorldOriginManager before they are shown or compared.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage.Market;
using Kestrava.Game.Garage.Showroom;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Pilot;

/// <summary>Shortcuts that give the player a name and a car, and put them anywhere.</summary>
static class Traveller
{
    const int Tries = 3;
    const double Patience = 120; // s

    /// <summary>
    /// The type pattern turns a missing instance into null, so callers can ask for a car without
    /// risking an exception; InCar is for those that cannot go on without one.
    /// </summary>
    public static VehicleManager? CarOrNone => VehicleManager.UsedInstance is VehicleManager car ? car : null;
    public static VehicleManager InCar => CarOrNone ?? throw new Failure("The player sits in no car; \"begin\" brings the player onto the road");
    public static Vector3 Place => WorldOriginManager.WorldFromLocal(InCar.Transform.Position);
    public static float Yaw => Maths.ToEuler(InCar.Transform.Rotation).Y;
    public static float Speed => InCar.vehicleRigidbody.Velocity.Length(); // m/s

    public static string Whereabouts
    {
        // The cases are tried in order: a player on foot, no car values at all, a car that is only
        // looked at, and a car in use. Speed goes through InCar, so it may be read only in the
        // last case.
        get
        {
            if (CharacterManager.LocalInstance is CharacterManager { IsInVehicle: false } walker) return $"on foot at {Show(walker.Transform)}";
            if (References.CurrentVehicle.CarValuesManager is not CarValuesManager values) return "nowhere";
            // A car that the registry does not know is shown by its id instead of its name.
            string name = CarRegistryHolder.TryGetCarById(values.carId, out var model) ? model.carName : values.carId;
            // Speed is in m/s, so 10 m/s is shown as 36 km/h.
            return CarOrNone is not { } car ? $"looks at a {name}"
                : $"{name} at {Show(car.Transform)}, {Speed * 3.6f:0} km/h, fuel {values.CurrentFuelLiters:0.0} l, grime {values.Grime01:0.00}";
        }
    }

    public static string Show(Transform body)
    {
        var place = WorldOriginManager.WorldFromLocal(body.Position);
        return $"{place.X:0} {place.Y:0} {place.Z:0}, yaw {Maths.ToEuler(body.Rotation).Y:0}";
    }

    /// <summary>Waits for the menu; false when it does not come in time.</summary>
    public static bool WaitForMenu() =>
        PlayedGame.Until(static () => GameState.IsInMenu && LoadingScreenSingleton.Instance is LoadingScreenSingleton { isVisible: false }, Patience);

    /// <summary>Brings the player onto the road. New players skip the introduction.</summary>
    public static void Begin(string? name, string? carId)
    {
        if (!WaitForMenu()) throw new Failure("The menu did not come");
        var player = UserDetails.Instance!;
        if (name is not null) Rename(player, name);
        // A player who is through the introduction and names no car keeps the selected one.
        // Otherwise a car is acquired, "hatch" if none was named, because skipping the
        // introduction must still leave the player with something to drive.
        if (carId is not null || player.IntroFlowStep != IntroFlowStep.Complete)
        {
            player.SelectedOwnedCarKey = Own(carId ?? "hatch");
            player.IntroFlowStep = IntroFlowStep.Complete;
        }
        // Name, car and introduction step are saved before play starts, so the session begins with
        // a save that already holds them.
        UserDetailsJsonHandler.SaveUserDetails(player);
        NetworkConnectionManager.Instance!.StartPlayNow();
        if (!PlayedGame.Until(static () => CarOrNone is not null, Patience)) throw new Failure("No car came");
        // The car exists by now; five more seconds of play pass before the next command can use
        // it.
        PlayedGame.Run(5);
    }

    /// <summary>Gives the player a car, and returns its key.</summary>
    public static string Own(string carId) => CarOwnershipManager.AcquireCar(CarRegistryHolder.Registry!.TryGetCarById(carId, out var car) ? car
        : throw new Failure($"There is no car \"{carId}\", only {string.Join(' ', CarRegistryHolder.GetCarList().Select(static one => one?.carId))}"));

    static void Rename(UserDetails player, string name)
    {
        // Login gets 10 s. If it does not come, the name is changed on this machine alone and the
        // profile is marked as unsent.
        if (PlayedGame.IsLive && PlayedGame.Until(static () => APIManager.IsLoggedIn, 10))
        {
            // The server is asked before the local name changes, so a refused name throws and
            // leaves the account as it was.
            var change = APIManager.Instance!.ChangeUsernameAsync(name);
            PlayedGame.Await(change);
            if (!change.Result.IsSuccess) throw new Failure(change.Result.Reason);
        }
        (player.Account.Username, player.Account.HasUnsentProfile) = (name, !APIManager.IsLoggedIn);
    }

    /// <summary>The height of the highest surface there, which may be a roof.</summary>
    static float GroundAt(Vector3 place)
    {
        // The ray starts at a height of 600 m and is twice as long, so it finds ground between 600
        // and -600 m.
        const float Sky = 600; // m
        // The surroundings are warmed up and get half a second of play before the ray is cast, as
        // it can only hit colliders that are there.
        PlayedGame.Await(References.WorldStartupCoordinator!.WarmupAtPositionAsync(place, 20));
        PlayedGame.Run(0.5);
        // Converted after the wait, because physics works in local coordinates and these depend on
        // where the origin is now.
        var from = WorldOriginManager.LocalFromWorld(place with { Y = Sky });
        return PhysicsWorld.Raycast(from, -Vector3.UnitY, 2 * Sky, out var hit, GroundedPlacementUtility.GroundMask)
            ? WorldOriginManager.WorldFromLocal(hit.Point).Y : throw new Failure("There is no ground");
    }

    /// <summary>
    /// A height of exactly 0 asks for the ground to be looked up; any other height is passed on as
    /// it is. The vector is a copy, so the caller's own place keeps its 0.
    /// </summary>
    public static void PutAt(Vector3 place, float yaw)
    {
        if (place.Y == 0) place.Y = GroundAt(place);
        // Each try starts a new teleport, and the first that succeeds ends the method. After three
        // refusals it gives up.
        for (int tries = 0; tries < Tries; tries++)
        {
            var travel = TeleportManager.TeleportVehicleToGroundedPoseWorldAsync(InCar, place, Maths.Euler(0, yaw, 0),
                MotionSync.TeleportMotionPolicy.Zero, 3, lockXZ: true);
            PlayedGame.Await(travel);
            if (travel.Result) return;
        }
        throw new Failure("There is no ground");
    }

    /// <summary>Gets the player out, if they sit in a car.</summary>
    static CharacterManager GetOut()
    {
        // The walker exists while seated too, so the same object tells before and after whether
        // the player is in a car.
        var walker = (CharacterManager)CharacterManager.LocalInstance!;
        if (walker.IsInVehicle)
        {
            // Board taps the same key to get in, so it may be tapped here only when the player is
            // seated.
            Hands.Tap("G");
            // Both conditions count: the player must be out, and the action of getting out must be
            // over, before a teleport may follow.
            if (!PlayedGame.Until(() => !walker.IsInVehicle && !walker.IsVehicleActionPending, 10)) throw new Failure("The player did not get out");
        }
        return walker;
    }

    public static void StandAt(Vector3 place, float yaw)
    {
        // Out of the car first, since the teleport below is meant for the player on foot. Unlike
        // PutAt, it is tried once.
        GetOut();
        if (place.Y == 0) place.Y = GroundAt(place);
        var travel = TeleportManager.TeleportCurrentPlayerToWorldPoseAsync(place, Maths.Euler(0, yaw, 0));
        PlayedGame.Await(travel);
        if (!travel.Result) throw new Failure("There is no ground");
    }

    static PlayerRouteNavigation Guide => PlayerRouteNavigation.Instance ?? throw new Failure("Only the road has a map that leads");

    public static void SetGoal(float x, float z)
    {
        // The goal lies on the map plane, so x and z are enough; a point that no road reaches is
        // refused here.
        if (!Guide.SetDestination(new RoutePointQuery(x, z))) throw new Failure("No road leads there");
        TellWay();
    }

    /// <summary>Follows the route on the map, also when it changes.</summary>
    public static void FollowMap(double seconds)
    {
        if (Guide.Follower is not { HasRoute: true }) throw new Failure("The map leads nowhere; see \"goal\"");
        // Each round drives along one version of the route. The end is fixed once on the game's
        // clock, so a new route does not bring new time.
        for (double end = Clock.Time + seconds; Guide.Follower is { HasRoute: true } follower && Clock.Time < end;)
        {
            // Remembered before the line is built, so that a change during the drive can be told
            // from a drive that ended by itself.
            int version = Guide.RouteVersion;
            new Driver(LineOf(follower)).Drive(() => Guide.RouteVersion != version || Guide.Follower is not { HasRoute: true }, end - Clock.Time);
            // The same version means that the driver finished, ran out of time or lost the route,
            // so there is no new line to follow. Had it gone from 4 to 5, the next round would
            // build a line from where the car is then.
            if (Guide.RouteVersion == version) break;
            Console.WriteLine($"  {(Guide.Follower is { HasRoute: true } ? "another way" : "the map is done")}, {Whereabouts}");
        }
        TellWay();
    }

    /// <summary>
    /// Turns the rest of the route into points for the driver, starting with the car's own place so
    /// that the line meets the car.
    /// </summary>
    static Vector3[] LineOf(RouteFollower follower)
    {
        const float Step = 4; // m
        var line = new List<Vector3> { Place };
        // The last step is cut to the end of the route: from 10 m to 25 m it samples 14, 18, 22
        // and 25. Distances that give no point are left out.
        for (float at = follower.PresentationFocusDistance + Step; at < follower.PresentationEndDistance + Step; at += Step)
            if (follower.TrySamplePresentationDistance(MathF.Min(at, follower.PresentationEndDistance), out var point)) line.Add(point.worldPosition);
        return [.. line];
    }

    static void TellWay() =>
        Console.WriteLine($"  {(Guide.Follower is { HasRoute: true } ? $"{Guide.RemainingDistance:0} m to go" : "no goal")}, {Whereabouts}");

    /// <summary>Walks to a player's car, wherever it stands, and gets in by its door.</summary>
    public static void Board(string player)
    {
        const float Aside = 1.6f; // m from the middle of the car
        // Cars know the user id of their owner, not the name, so the players in the room link the
        // two. Case does not matter, and the first match is taken.
        var car = VehicleManager.All.FirstOrDefault(car => RoomRunner.Players.Any(one =>
                RoomRunner.UserIdOf(one) == car.VehicleOwnerUserId && RoomRunner.NameOf(one, "").Equals(player, StringComparison.OrdinalIgnoreCase)))
            ?? throw new Failure($"{player} has no car here");
        var walker = GetOut();
        // The offset is in the car's own axes, so the point lies beside the car whichever way it
        // faces.
        var door = WorldOriginManager.WorldFromLocal(car.Transform.TransformPoint(new(-Aside, 0, 0)));
        var travel = TeleportManager.TeleportCurrentPlayerToWorldPoseAsync(door, car.Transform.Rotation);
        PlayedGame.Await(travel);
        PlayedGame.Run(1);
        Hands.Tap("G");
        // Waits for the end of the action as well as for the seat, so the caller does not start
        // while the player is still climbing in.
        if (!PlayedGame.Until(() => walker.IsInVehicle && !walker.IsVehicleActionPending, 10)) throw new Failure("The player did not get in");
        PlayedGame.Run(1);
    }

    public static void List(int price)
    {
        // The car being driven is the one for sale, so this throws when the player is on foot; the
        // price is in cash.
        var listing = MarketplaceService.TryListCurrentOwnedVehicleForSaleAsync(InCar, new(price, CurrencyType.Cash));
        PlayedGame.Await(listing);
        if (!listing.Result) throw new Failure("The server does not list it");
    }

    public static void TellConditions()
    {
        // Cars in the world are read from their live state, whoever owns them; the garage below is
        // read from the save files. A car of the player that is out on the road can therefore show
        // up twice, with different figures.
        foreach (var car in VehicleManager.All)
        {
            var values = car.carManager.carValuesManager;
            Console.WriteLine($"  {values.ownedCarKey} of {car.VehicleOwnerUserId}: fuel {values.CurrentFuelLiters:0.0} l {values.CurrentFuelType}, "
                + $"grime {values.Grime01:0.00}, oil {values.OilCondition01:0.00}, {car.carManager.carInternalState.Temperature:0} °C, "
                + $"{(car.carManager.carDentDeformer?.HasAnyDent(0.0005f) == true ? "dented" : "whole")}");
        }
        // Grime and oil are saved on a scale up to 255, so 51 is printed as 0.20. Keys without
        // saved values are passed over.
        foreach (string key in UserDetails.Instance!.OwnedCarKeys)
            if (CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key)) is { } saved)
                Console.WriteLine($"  in the garage {key}: fuel {saved.currentFuelLiters:0.0} l {saved.fuelType}, "
                    + $"grime {saved.grimeAmount / 255f:0.00}, oil {saved.oilCondition / 255f:0.00}");
    }

    /// <summary>Prints all own cars as they are saved, with paint, decals and parts, and open sales.</summary>
    public static void TellGarage()
    {
        var player = UserDetails.Instance!;
        foreach (string key in player.OwnedCarKeys)
        {
            // A key whose save cannot be loaded still gets its line, marked as such, which makes a
            // lost car visible.
            var saved = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key));
            var looks = saved?.carValues?.visual;
            // Needs a save with equipped upgrades, so the list is empty without one and the parts
            // printed below can rely on it.
            var tiers = Enum.GetValues<UpgradePartType>().Where(part => saved?.upgrades?.HasEquippedUpgrade() == true && saved.upgrades.HasUpgrade(part, 1));
            Console.WriteLine($"  {(key == player.SelectedOwnedCarKey ? "→" : " ")} {key}{(saved is null ? " WITHOUT A SAVE" : "")}: "
                + $"{string.Join(' ', (looks?.paints ?? []).Select(static paint => paint?.colorHex))}, {looks?.vinyls?.Length} decals, "
                + $"spoiler {looks?.spoilerId}, {string.Join(' ', tiers.Select(part => $"{part} {saved!.upgrades!.GetEquippedTier(part)}"))}");
        }
        if (player.OpenDeals.Count > 0) Console.WriteLine($"  open: {string.Join(", ", player.OpenDeals)}");
    }

    public static void TellBuilds()
    {
        foreach (var car in VehicleManager.All)
        {
            var values = car.carManager.carValuesManager;
            var (front, rear) = (values.SuspensionSettings.front, values.SuspensionSettings.rear);
            // The weight from the car values stands next to the mass that physics uses, so a
            // difference between the two can be seen.
            Console.WriteLine($"  {values.ownedCarKey} of {car.VehicleOwnerUserId}: {values.Weight:0} kg, {car.carManager.carRigidbody.Mass:0} kg on the road, "
                + $"brakes {values.Brakes:0.00}, tyres {values.Tires:0.00}, clutch {values.Clutch:0.00}, turbo {values.Turbo:0.00}, intake {values.Intake:0.00}, "
                + $"drives {values.DriveTrain}, differential {values.Differential}");
            Console.WriteLine($"    front {front}");
            Console.WriteLine($"    rear {rear}");
        }
    }

    /// <summary>Measures acceleration and braking, in seconds and metres.</summary>
    public static void TakeTimes()
    {
        // About 27.8 m/s, since Speed is in m/s.
        const float Hundred = 100 / 3.6f; // m/s
        // The clock starts with the key, so the car should stand still on a straight, free stretch
        // when this is called.
        double start = Clock.Time;
        Hands.Press("W", true);
        // Gives up after 40 s. The car is braked all the same, so it is not left rolling.
        bool isFast = PlayedGame.Until(static () => Speed >= Hundred, 40);
        Hands.Press("W", false);
        double took = Clock.Time - start;
        // Taken just before braking. The distance is a straight line from here, so a curve would
        // make it look shorter.
        var from = Place;
        Hands.Press("S", true);
        // Below 0.5 m/s counts as standing, as the speed need not become exactly 0.
        PlayedGame.Until(static () => Speed < 0.5f, 20);
        Hands.Press("S", false);
        Console.WriteLine($"  {(isFast ? $"0 to 100 in {took:0.00} s, back to 0 in {Vector3.Distance(from, Place):0.0} m" : "never got to 100")}, {Whereabouts}");
    }

    public static void ListServices()
    {
        var layout = MapRegistry.ActiveLayout ?? throw new Failure("Only the road has services");
        foreach (var place in layout.Holograms)
        {
            // The maintenance case must stand before the general workshop, which would match it
            // too and hide which service it is. Holograms of other kinds get no name and are not
            // listed.
            string? name = place switch
            {
                TuningHologram { tuningType: TuningHologramType.Maintenance } service => service.maintenanceTab.ToString(),
                TuningHologram workshop => workshop.tuningType.ToString(),
                CarSellHologram => "Sell",
                PodiumShowroomZone => "Showroom",
                _ => null,
            };
            if (name is not null) TellWayTo(place, name);
        }
    }

    public static void ListFinds()
    {
        var layout = MapRegistry.ActiveLayout ?? throw new Failure("Only the road has traps and finds");
        // The type argument gives the different kinds of places one common base, so they can be
        // joined in a single loop.
        foreach (var place in layout.SpeedTraps.Concat<HologramObject>(layout.JumpTraps).Concat(layout.Gifts)) TellWayTo(place, place.Name);
        var finds = new List<CollectibleObject>();
        SceneLoader.FindAll(finds);
        // Finds come from the loaded scene instead of the layout, and those already collected are
        // left out.
        foreach (var find in finds.Where(static find => !find.IsCollected)) TellWayTo(find, $"{find.set!.id} {find.collectibleId}");
    }

    static void TellWayTo(HologramObject place, string name)
    {
        // Printed as place and yaw in the order that PutAt takes them, so a listed place can be
        // used to go there.
        MapLayoutData.GetWorldPose(place.Transform, out var at, out var turn);
        Console.WriteLine($"  {name}: put {at.X:0.0} {at.Y:0.0} {at.Z:0.0} {Maths.ToEuler(turn).Y:0}");
    }
}
