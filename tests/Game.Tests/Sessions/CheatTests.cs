/*
 * Lets one peer abuse what it has authority over, and checks mostly in the other peer's game that
 * this is refused, limited or undone. The constructor puts Ann and Eve into one town, each in her
 * own car, and the tests go on from there. Code given to Do and Ask runs inside that peer's game,
 * so Me and Own mean Eve's things in hers and Ann's in the other. Nothing reaches the other game
 * until the clock moves, so each misdeed is followed by town.Run or RunUntil. Lie writes car
 * values past the usual way.
 */
using System.Numerics;
using System.Reflection;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Social.Emoji;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Sessions;

/// <summary>Eve has a modified game, which misuses everything that it has authority over. Ann drives beside her and must not notice.</summary>
public sealed class CheatTests : IDisposable
{
    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly PeerWorld ann, eve;

    static CharacterManager Me => CharacterManager.LocalInstance!;
    /// <summary>
    /// Valid only while the player of this game sits in a car; after ExitVehicle the tests find
    /// cars by their owner instead.
    /// </summary>
    static VehicleManager Own => Me.currentVehicle!;
    static CharacterManager Ann => CharacterManager.FindByUserId("ann")!;

    public void Dispose() => town.Dispose();

    public CheatTests()
    {
        eve = town.EnterOnFoot("eve", 20, static () => Walkers.Prepare());
        ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare());
        foreach (var peer in (PeerWorld[])[eve, ann]) peer.Do(Walkers.BringCar);
        // Both views are awaited, because Eve's game uses Ann's character and car at once, and
        // they reach it over the network.
        Assert.True(town.RunUntil(() => ann.Ask(IsAtHerWheel) && eve.Ask(static () => VehicleManager.All.Count == 2 && Ann.isDriver), 10), "They do not drive");
    }

    /// <summary>
    /// The driver's seat alone would not do, since Ann could also be put at the wheel of a car that
    /// is not hers.
    /// </summary>
    static bool IsAtHerWheel() => Me.isDriver && Own.IsOwnedByLocalPlayer;

    [Fact]
    public void A_cheater_cannot_seat_another_player_in_a_car()
    {
        // The switch is started but not awaited, so that Eve's first attempts fall into the middle
        // of it, while Ann changes from one car to the other.
        ann.Do(static () =>
        {
            CarRegistryHolder.Registry!.TryGetCarById("hatch", out var model);
            _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(CarOwnershipManager.AcquireCar(model));
        });
        EveWantsHerFor(4, () => Assert.True(ann.Ask(IsAtHerWheel), "Ann sits somewhere else"));
        Assert.Equal("hatch", ann.Ask(static () => Own.carManager.carValuesManager.carId));
        Assert.Equal("hatch", eve.Ask(static () => Ann.currentVehicle!.carManager.carValuesManager.carId));

        // Taken before Ann gets out, so the 5 metres below include her step out of the car. If she
        // were drawn along by Eve's car, she would go beyond them.
        var place = ann.Ask(static () => Own.Transform.Position);
        ann.Do(static () => Me.ExitVehicle());
        EveWantsHerFor(2, () => Assert.InRange((ann.Ask(static () => Me.Transform.Position) - place).Length(), 0, 5));
        Assert.False(ann.Ask(static () => Me.IsInVehicle));
    }

    void EveWantsHerFor(double seconds, Action look)
    {
        for (double time = 0; time < seconds; time += 0.1)
        {
            // Repeated every 0.1 s, about forty times in 4 s, with a look after each attempt, so
            // that even a short success is noticed.
            eve.Do(static () => Own.AssignPassengerToSeat(Ann, 1));
            town.Run(0.1);
            look();
        }
    }

    /// <summary>A game with authority over another player's character would leave its own car when that character gets out.</summary>
    [Fact]
    public void A_cheater_cannot_hand_their_character_to_another_player()
    {
        // The number is asked for in Ann's game before Eve's code runs, and is handed over as an
        // argument, because the static lambda cannot capture it.
        eve.Do(static number => Me.NetworkedObject.HandAuthorityTo(new(number)), ann.Ask(static () => Me.NetworkedObject.InputAuthority.Number));
        eve.Do(static () => Own.GetOffVehicle(Me));
        town.Run(3);
        // The seat and References.CurrentVehicle are separate records of Ann's car, and Eve's exit
        // could clear one of them and leave the other.
        Assert.True(ann.Ask(static () => IsAtHerWheel() && References.CurrentVehicle.VehicleManager == Own), "Ann has lost sight of her car");
    }

    [Fact]
    public void Repeated_teleport_requests_from_one_player_are_limited()
    {
        ann.Do(static () => new SceneObject("ways").Add<TeleportManager>());
        ann.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        int asked = 0;
        for (int request = 0; request < 100; request++)
        {
            // The last argument is different each time, so dropping equal requests would not be
            // enough to pass.
            eve.Do(static number => TeleportManager.Rpc_ReceiveTeleportRequest(Ann.NetworkedObject.InputAuthority, RoomRunner.LocalPlayer, number), request);
            town.Run(0.05);
            // Each question is declined as soon as it appears. Otherwise the first one would stay
            // open and could hide that there is no limit: 100 requests in 5 s may lead to 5
            // questions at most.
            if (ann.Ask(IsAskedAndSaysNo)) asked++;
        }
        Assert.InRange(asked, 1, 5);

        static bool IsAskedAndSaysNo()
        {
            // The decline button tells a question from a plain notice.
            bool isAsked = NotificationPanel.Instance!.Current is { ShowDeclineButton: true };
            if (isAsked) NotificationPanel.Instance.TriggerDecline();
            return isAsked;
        }
    }

    static VehicleManager EvesCar => VehicleManager.FindVehicleOwnedBy("eve")!;

    /// <summary>Eve gives her car impossible values, leaves it, and waits until somebody drives off in it.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Driving_a_car_with_impossible_values_does_not_break_the_game(bool isEngine)
    {
        eve.Do(static isEngine =>
        {
            var values = Own.carManager.carValuesManager;
            var setup = values.SuspensionSettings;
            // 1e30 is still a finite float, so a check for infinity or NaN alone does not catch
            // it. The 2.5e9 below is above the largest int, 2147483647.
            setup.front.damping.rideHeight = setup.rear.damping.stiffness = 1e30f;
            Lie(values, isEngine ? () => values.MaxRPM = 2.5e9f : () => values.SuspensionSettings = setup);
        }, isEngine);
        town.Run(1);
        // Eve has to leave as well, so that Ann can take the wheel and her game has to compute
        // with Eve's values.
        foreach (var peer in (PeerWorld[])[ann, eve]) peer.Do(static () => Me.ExitVehicle());
        town.Run(2);
        // This counter covers the whole process and does not fall when memory is collected, so a
        // large array shows even if it is dropped at once. One float for each of 2.5e9 rpm would
        // be 10 GB.
        long before = GC.GetTotalAllocatedBytes();
        ann.Do(static () => Me.EnterVehicle(EvesCar, 0));
        town.Run(2);
        ann.Do(static () => InputManager.GasInput = 1);
        town.Run(1);
        // One bad coordinate makes the whole length NaN or infinite, so this covers all three
        // axes.
        Assert.True(ann.Ask(static () => float.IsFinite(Me.Transform.Position.Length())));
        Assert.InRange(GC.GetTotalAllocatedBytes() - before, 0, 200_000_000); // a torque is stored for every rpm, which must not fill the memory
    }

    /// <summary>Tyres as wide as a field would leave marks as wide, and brake discs could be higher than houses.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Oversized_wheels_and_brake_discs_of_a_cheater_are_limited(bool hasWideTires)
    {
        // The discs must exist in Ann's game first, or the largest scale would be taken from a car
        // without them.
        Assert.True(town.RunUntil(() => ann.Ask(static () => Below(EvesCar.Object).Count(static part => part.Name.StartsWith("disc_")) == 4), 20));
        eve.Do(static hasWideTires =>
        {
            var values = Own.carManager.carValuesManager;
            // Widths are given in thousandths: 384 becomes 0.384 in a later test, so 90,000 would
            // be 90 without a limit.
            Lie(values, hasWideTires ? () => values.RearWheel = new(3, 90_000, 1, 1) : () => values.BrakeDiscDiameter = 1e7f);
        }, hasWideTires);
        town.Run(2);
        // The length of a scale of 1 on all axes is about 1.7, so 10 leaves room for normal parts
        // and none for a disc of 1e7.
        Assert.InRange(ann.Ask(static () => Below(EvesCar.Object).Max(static part => part.Transform.LocalScale.Length())), 0, 10);
        Assert.InRange(ann.Ask(static () => EvesCar.carManager.axles[1].leftWheel.Width), 0, 1);
    }

    /// <summary>
    /// Goes down the whole tree and gives each child before its own children. The root itself is
    /// left out.
    /// </summary>
    static IEnumerable<SceneObject> Below(SceneObject root) => root.Children.SelectMany(static child => Below(child).Prepend(child));

    /// <summary>Otherwise a cheater could block other players' view with them.</summary>
    [Fact]
    public void Emojis_appear_only_above_the_player_who_sends_them()
    {
        foreach (var peer in (PeerWorld[])[ann, eve]) peer.Do(static () => new SceneObject("emojis").Add<EmojiEffectManager>());
        // Eve drives off first, so that an emoji near Ann cannot also be within 4 metres of Eve.
        eve.Do(static () => InputManager.GasInput = 1);
        town.Run(5);
        eve.Do(static () =>
        {
            // One honest emoji comes before three false ones, so the list is not empty even if the
            // false ones are dropped altogether.
            SceneLoader.FindFirst<EmojiEffectManager>()!.TriggerEmojiByIndex(0);
            Vector3 here = Me.Transform.Position, there = Ann.Transform.Position;
            // The three calls try different ways to reach Ann: a start at her place, then a start
            // at Eve's with the way to Ann in one argument or ten times that way in another.
            Me.RPC_SpawnEmoji(0, WorldOriginManager.WorldFromLocal(there), default, 0, default);
            Me.RPC_SpawnEmoji(0, WorldOriginManager.WorldFromLocal(here), there - here, 0, default);
            Me.RPC_SpawnEmoji(0, WorldOriginManager.WorldFromLocal(here), default, 0, (there - here) * 10);
        });
        town.Run(0.5);
        float[] away = ann.Ask(static () =>
        {
            var emojis = new List<EmojiBillboardParticle>();
            SceneLoader.FindAll(emojis);
            var eve = CharacterManager.FindByUserId("eve")!.Transform.Position;
            return emojis.Select(emoji => Vector3.Distance(emoji.Transform.Position, eve)).ToArray();
        });
        Assert.NotEmpty(away);
        Assert.All(away, static metres => Assert.InRange(metres, 0, 4));
    }

    /// <summary>
    /// Eve takes authority over the car's internal state while it is parked, and ignores requests for it; or she makes the car refer to another one.
    /// </summary>
    [Theory, InlineData(true), InlineData(false)]
    public void A_driver_gets_the_cars_internal_state_even_if_a_cheater_holds_it(bool areKept)
    {
        ann.Do(static () => Me.ExitVehicle());
        town.Run(3);
        if (areKept)
        {
            eve.Do(static () =>
            {
                RoomRunner.RequestAuthority(AnnsCar.InternalStateId);
                RoomRunner.IsHeld = true;
            });
        }
        else
        {
            eve.Do(static () =>
            {
                // This has to come first, or Eve's game would give up the empty car before she
                // could write to it.
                AnnsCar.SuppressEmptyParkRelease();
                AnnsCar.NetworkedObject.RequestAuthority();
            });
            // Authority is granted over the network, so Eve has to wait for it before she changes
            // the reference.
            Assert.True(town.RunUntil(() => eve.Ask(static () => AnnsCar.HasRuntimeStateAuthority)));
            eve.Do(static () =>
            {
                AnnsCar.InternalStateId = 1;
                // Eve lets go of the car itself, so what Ann meets is only the wrong reference
                // that was left in it.
                AnnsCar.NetworkedObject.ReleaseAuthority();
            });
        }
        town.Run(1);
        ann.Do(static () => Me.EnterVehicle(AnnsCar, 0));
        Assert.True(town.RunUntil(() => ann.Ask(IsAtHerWheel)));
        ann.Do(static () => InputManager.GasInput = 1);
        town.Run(3);
        // Speed is read from the internal state, so this shows that Ann's game can really drive
        // with it and not only that she sits in the car.
        Assert.InRange(ann.Ask(static () => Own.carManager.carInternalState.Speed), 5, 100);
    }

    /// <summary>
    /// Counted by the handler in Ann's game, so it has to be read through ann.Ask.
    /// </summary>
    static int news;

    [Fact]
    public void Constant_changes_to_another_players_car_are_applied_at_a_limited_rate()
    {
        ann.Do(static () => EvesCar.carManager.carValuesManager.OnValuesChanged += static _ => news++);
        // 180 widths, one per frame, make 3 seconds of changes, of which at most 15 may be
        // applied.
        for (int width = 205; width < 385; width++)
        {
            eve.Do(static width => Own.carManager.carValuesManager.RearWheel = new(width % 2, width, 30, 19), width);
            town.Run(1 / 60.0);
        }
        // Gives the last change time to get through the limit. It must not be lost: the final
        // width of 384 has to arrive as 0.384.
        town.Run(1.5);
        Assert.InRange(ann.Ask(static () => news), 1, 15);
        Assert.Equal(0.384f, ann.Ask(static () => EvesCar.carManager.axles[1].leftWheel.Width));
    }

    static void Lie(CarValuesManager values, Action lie)
    {
        // The method is found by its name, so renaming it breaks these tests when they run, not
        // when they are compiled.
        typeof(CarValuesManager).GetMethod("Silently", BindingFlags.Instance | BindingFlags.NonPublic)!.Invoke(values, [lie]);
        // The flags are set by hand, so that the consumers of the values take up the change.
        values.ChangeFlags = CarValuesManager.AllConsumerFlags;
    }

    static VehicleManager AnnsCar => VehicleManager.FindVehicleOwnedBy("ann")!;

    /// <summary>The workshop saves the looks of the car as it stands there, so nobody else may change them.</summary>
    [Fact]
    public void A_car_keeps_its_owners_setup_after_a_cheater_changed_it()
    {
        // Describe finds the car by its owner and not by its driver, so it also works in Eve's
        // game and while nobody sits in the car.
        string before = ann.Ask(Describe);
        ann.Do(static () => Me.ExitVehicle());
        town.Run(3);
        eve.Do(static () =>
        {
            AnnsCar.SuppressEmptyParkRelease(); // an unmodified game gives up authority at once
            AnnsCar.NetworkedObject.RequestAuthority();
        });
        Assert.True(town.RunUntil(() => eve.Ask(static () => AnnsCar.HasRuntimeStateAuthority)));
        eve.Do(static () =>
        {
            var values = AnnsCar.carManager.carValuesManager;
            Lie(values, () => (values.Weight, values.SpoilerId, values.NetworkedPaints[0]) = (9000, 3, default));
        });
        // The false values need a moment to go out before Eve gives up her authority over the car.
        town.Run(0.2);
        eve.Do(static () => AnnsCar.NetworkedObject.ReleaseAuthority());
        ann.Do(static () => Me.EnterVehicle(AnnsCar, 0));
        Assert.True(town.RunUntil(() => ann.Ask(IsAtHerWheel)));
        // Ann's setup has to be back as soon as she is at the wheel. Eve's game gets another half
        // second to receive it.
        Assert.Equal(before, ann.Ask(Describe));
        town.Run(0.5);
        Assert.Equal(before, eve.Ask(Describe));

        static string Describe() => AnnsCar.carManager.carValuesManager is var car ? $"{car.Weight} kg, spoiler {car.SpoilerId}, {car.GetPaint(0)}" : "";
    }
}
