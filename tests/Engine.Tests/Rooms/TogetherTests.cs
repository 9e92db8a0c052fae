/*
 * Runs several complete game worlds against one room over a simulated bad connection and compares
 * what their players see. A test enters worlds by name, acts inside one with Do, reads from it
 * with Ask, and lets time pass with Run or RunUntil, because nothing reaches another world at
 * once. Boxes are spawned from a template that each world registers, while the clock is part of
 * each world's scene and is matched by its key. DrivenBox records changes of authority, pauses
 * between updates and repeated requests, which the tests read afterwards.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>A box that the peer with authority pushes along, with a gauge on board over which another peer can have authority.</summary>
public partial class DrivenBox : NetworkedComponent
{
    [Replicated] public partial float Place { get; set; }
    [Replicated] public partial string Owner { get; set; }

    /// <summary>
    /// Looks in the world where it is called. There is no box until a spawn has arrived, so tests
    /// wait for HasBox first.
    /// </summary>
    public static DrivenBox Only => SceneLoader.FindFirst<DrivenBox>()!;
    public readonly List<string> Seen = [];
    public int LongestPause, TimesAsked;
    /// <summary>
    /// Ticks since the last change of state arrived.
    /// </summary>
    int pause;

    /// <summary>
    /// The pause grows on every peer, but only the one with authority moves the box. Place
    /// therefore advances by one per tick, and the difference between two copies is their delay in
    /// ticks.
    /// </summary>
    protected override void NetworkTick()
    {
        pause++;
        if (HasStateAuthority) Place++;
    }

    /// <summary>
    /// The wish counts as fulfilled when the replicated Owner reads "bob" here, not when the call
    /// is sent. Each repetition goes to whoever has state authority by then, so a request that met
    /// nobody can still succeed later.
    /// </summary>
    public void WishToOwn() => Insist("own", static () => Only.Owner == "bob", () =>
    {
        TimesAsked++;
        RPC_Sell("bob");
    }, patience: 4, givenUp: () => Seen.Add("given up"));

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void Sell(string to) => Owner = to;

    protected override void AuthorityChanged() => Seen.Add(NetworkedObject.StateAuthority.ToString());

    /// <summary>
    /// The pause is compared before it is reset, otherwise the maximum would stay 0.
    /// </summary>
    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        LongestPause = Math.Max(LongestPause, pause);
        pause = 0;
    }
}

[Detail]
public partial class Gauge : NetworkedComponent
{
    [Replicated] public partial int Speed { get; set; }
}

/// <summary>An object that stands in the scene of every game.</summary>
[GivesWay]
public partial class SceneClock : NetworkedComponent
{
    [Replicated] public partial int Rounds { get; set; }
}

/// <summary>Several whole games share a room over a bad connection.</summary>
public sealed class TogetherTests : IDisposable
{
    readonly PeerTown town = new(RoadQuality.Everyday);

    public void Dispose() => town.Dispose();

    PeerWorld Enter(string name) => town.Enter(name, static () =>
    {
        RoomRunner.AddTemplate("box", static () =>
        {
            var box = new SceneObject("box");
            box.Add<NetworkedObject>();
            box.Add<DrivenBox>();
            // The gauge has its own NetworkedObject, so authority over it is separate from
            // authority over the box.
            var gauge = new SceneObject("gauge", box);
            gauge.Add<NetworkedObject>();
            gauge.Add<Gauge>();
            return box;
        });
        Templates.Build(static () =>
        {
            var clock = new SceneObject("clock");
            // Each world builds its own clock, and the equal key makes them the same object in the
            // room.
            clock.Add<NetworkedObject>(networked => networked.SceneKey = "clock");
            clock.Add<SceneClock>();
            return clock;
        });
    });

    static bool HasBox() => SceneLoader.FindFirst<DrivenBox>() != null;
    static bool DrivesBox() => DrivenBox.Only.HasStateAuthority;

    [Fact]
    public void Two_players_can_take_turns_driving_without_a_freeze()
    {
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        town.Run(1);
        ann.Do(static () => RoomRunner.Spawn("box"));
        Assert.True(town.RunUntil(() => bob.Ask(HasBox)));

        // Ann hands over to Bob and Bob back to Ann. The next driver asks only after seeing that
        // nobody holds the box, since a request does not take it from a peer that still does.
        foreach (var (driver, next) in new[] { (ann, bob), (bob, ann) })
        {
            town.Run(1);
            driver.Do(static () => DrivenBox.Only.NetworkedObject.ReleaseAuthority());
            Assert.True(town.RunUntil(() => next.Ask(static () => DrivenBox.Only.NetworkedObject.StateAuthority.IsNone)));
            next.Do(static () => DrivenBox.Only.NetworkedObject.RequestAuthority());
            Assert.True(town.RunUntil(() => next.Ask(DrivesBox)));
        }

        var carl = Enter("carl");
        carl.Do(static () => RoomRunner.IsHeld = true); // the scenes are still loading
        town.Run(1);
        // While held, Carl's game already counts three players but must not build the box. The
        // short limit after that shows that the spawn was waiting and did not have to be sent
        // anew.
        Assert.Equal((3, false), carl.Ask(static () => (RoomRunner.Players.Count, HasBox())));
        carl.Do(static () => RoomRunner.IsHeld = false);
        Assert.True(town.RunUntil(() => carl.Ask(HasBox), mostSeconds: 0.1));
        town.Run(1);
        // Ann drives at this point, so her Place is the newest and the smallest one belongs to the
        // copy furthest behind.
        var places = new[] { ann, bob, carl }.Select(world => world.Ask(static () => DrivenBox.Only.Place)).ToArray();
        Assert.InRange(places[0] - places.Min(), 1, 30); // half a second behind at most
        foreach (var world in new[] { ann, bob })
        {
            // Both worlds saw Ann's release, Bob's start, Bob's release and Ann's start. The spawn
            // itself leaves no entry.
            Assert.Equal("nobody player 2 nobody player 1", world.Ask(static () => string.Join(" ", DrivenBox.Only.Seen)));
            Assert.InRange(world.Ask(static () => DrivenBox.Only.LongestPause), 1, 45); // ticks
            Assert.InRange(world.Ask(static () => RoomRunner.CurrentTick) - (int)town.Room.Room.Tick, -2, 2);
        }
    }

    /// <summary>Three frames a second, with eight steps in each: less than half of the time that passes.</summary>
    [Fact]
    public void A_player_with_a_low_frame_rate_keeps_up_with_the_rooms_tick()
    {
        // At 60 ticks a second, a frame comes every 20 ticks and makes 8 steps, so counting steps
        // alone would lose 12 ticks per frame. The peer has to catch up from what it receives.
        const int frame = Room.TicksPerSecond / 3, stepsOfFrame = 8;
        var room = new LocalRoom(new(), RoadQuality.Everyday);
        var slow = room.Join("ann");
        for (int tick = 0; tick < 30 * Room.TicksPerSecond; tick++)
        {
            room.Step();
            if (tick % frame != 0) continue;
            slow.Receive();
            for (int step = 0; step < stepsOfFrame; step++) slow.Step();
            // The first five seconds are left out, while the peer is still settling. After that it
            // may be 20 ticks ahead or 40 behind.
            if (tick > 5 * Room.TicksPerSecond) Assert.InRange((int)room.Room.Tick - (int)slow.Peer.Tick, -frame, 2 * frame);
        }
    }

    [Fact]
    public void Other_players_can_take_over_the_objects_of_a_lost_player()
    {
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        town.Run(1);
        ann.Do(static () => SceneLoader.FindFirst<SceneClock>()!.Rounds = 7);
        ann.Do(static () => RoomRunner.Spawn("box", static box => box.Object.FindInChildren<Gauge>()!.Speed = 88));
        Assert.True(town.RunUntil(() => bob.Ask(HasBox)));
        town.Vanish(ann);

        // Bob does not ask for the clock: it comes to him when he becomes master. The box does
        // not, so he requests it below.
        Assert.True(town.RunUntil(() => bob.Ask(static () => RoomRunner.IsMaster && SceneLoader.FindFirst<SceneClock>()!.HasStateAuthority)));
        Assert.Equal(7, bob.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.Rounds));
        bob.Do(static () => DrivenBox.Only.NetworkedObject.RequestAuthority());
        Assert.True(town.RunUntil(() => bob.Ask(DrivesBox)));
        // The speed that Ann set before the spawn survives her. Taking the box does not bring the
        // gauge along, hence the false.
        Assert.Equal((88, false), bob.Ask(static () =>
        {
            var gauge = DrivenBox.Only.Object.FindInChildren<Gauge>()!;
            return (gauge.Speed, gauge.HasStateAuthority);
        }));
        bob.Do(static () => RoomRunner.Despawn(DrivenBox.Only.NetworkedObject));
        // No time passes before this check, so the despawn must take effect at once for the peer
        // that calls it.
        Assert.False(bob.Ask(HasBox));
    }

    /// <summary>The first player has a modified game, in which the clock is something else.</summary>
    [Fact]
    public void A_scene_object_from_a_modified_game_is_replaced_after_its_player_left()
    {
        // The key is the same as in the other worlds, but the component is a Gauge, so Ann's
        // SceneClock cannot attach to it and stays unspawned until this player is gone.
        var changed = town.Enter("changed", static () => Templates.Build(static () =>
        {
            var clock = new SceneObject("clock");
            clock.Add<NetworkedObject>(networked => networked.SceneKey = "clock");
            clock.Add<Gauge>();
            return clock;
        }));
        town.Run(1);
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        town.Run(1);
        Assert.False(ann.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.HasSpawned));
        town.Vanish(changed);
        Assert.True(town.RunUntil(() => ann.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.HasStateAuthority)));
        ann.Do(static () => SceneLoader.FindFirst<SceneClock>()!.Rounds = 7);
        Assert.True(town.RunUntil(() => bob.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.HasSpawned)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.Rounds == 7)));
    }

    static readonly ManualResetEventSlim disk = new(); // each game has its own

    /// <summary>A box whose looks are read from a slow disk, which fails in the end.</summary>
    static void AddHeavyBox() => RoomRunner.AddTemplate("heavy box", static () =>
    {
        Shout.Heard.Add("the heavy box came");
        var box = new SceneObject("heavy box");
        box.Add<NetworkedObject>();
        return box;
    }, static () =>
    {
        disk.Wait();
        throw new IOException("on purpose");
    });

    [Fact]
    public void A_slowly_loading_object_blocks_no_frame_and_keeps_the_message_order()
    {
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        ann.Do(AddHeavyBox);
        bob.Do(AddHeavyBox);
        town.Run(1);
        bob.Do(static () => Worker.IsAwaited = false);
        // Ann's disk is never set, so her own Spawn must not wait for the loading.
        ann.Do(static () =>
        {
            var heavy = RoomRunner.Spawn("heavy box");
            Shout.Rpc_SendGlobal("there it is");
            RoomRunner.Despawn(heavy);
            RoomRunner.Spawn("box");
        });
        town.Run(1);
        // The shout and the second box were sent after the heavy one and have to wait behind it,
        // even though they need no disk.
        Assert.Equal((0, false), bob.Ask(static () => (Shout.Heard.Count, HasBox())));

        bob.Do(static () => disk.Set());
        bob.Do(static () => Worker.IsAwaited = true);
        Assert.True(town.RunUntil(() => bob.Ask(HasBox)));
        // The shout comes after the box that it followed, and the despawn is carried out too,
        // although it was sent before Bob had built anything.
        Assert.Equal(["the heavy box came", "player 1: there it is"], bob.Ask(static () => Shout.Heard));
        Assert.False(bob.Ask(static () => SceneLoader.FindFirst<NetworkedObject>()!.Object.Name == "heavy box"));
    }

    /// <summary>
    /// Sorted, because worlds may find their boxes in different orders. User ids are used since
    /// they outlast a player's number; a box without authority ends in "at " and nothing more.
    /// </summary>
    static string Boxes() => string.Join(", ", Of(static _ => true)
        .Select(static box => $"{box.Owner} at {RoomRunner.UserIdOf(box.NetworkedObject.StateAuthority)}").Order());

    /// <summary>
    /// Bob takes over two of the boxes that Ann had, and removes three. Only those that belong to her come back with her,
    /// because one of them may be her character.
    /// </summary>
    [Fact]
    public void A_returning_player_sees_what_others_did_to_their_objects()
    {
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        town.Run(1);
        ann.Do(static () =>
        {
            // The names decide the rights: "hers", "herself" and "parked by her" contain "her" and
            // get Ann's input authority, the other three get none.
            foreach (string name in (string[])["taken", "removed", "hers", "herself", "parked by her", "left alone"])
                RoomRunner.Spawn("box", box => box.Get<DrivenBox>()!.Owner = name, name.Contains("her") ? RoomRunner.LocalPlayer : default);
            Of(static box => box.Owner == "parked by her").ForEach(static box => box.NetworkedObject.ReleaseAuthority());
        });
        Assert.True(town.RunUntil(() => bob.Ask(Boxes) == "hers at ann, herself at ann, left alone at ann, parked by her at , removed at ann, taken at ann"));
        PeerTown.Lose(ann);
        Assert.True(town.RunUntil(() => bob.Ask(static () => RoomRunner.Players.Count == 1)));
        // Five of the six boxes are requested. "left alone" is skipped to show what happens to a
        // box that nobody touched.
        bob.Do(static () => Of(static box => box.Owner != "left alone").ForEach(static box => box.NetworkedObject.RequestAuthority()));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Of(static box => box.HasStateAuthority).Count == 5)));
        bob.Do(static () => Of(static box => box.Owner is "removed" or "hers" or "parked by her")
            .ForEach(static box => RoomRunner.Despawn(box.NetworkedObject)));
        bob.Do(static () => Of(static box => box.Owner == "taken").ForEach(static box =>
        {
            box.Owner = "moved";
            box.NetworkedObject.ReleaseAuthority();
        }));
        town.Run(1);
        town.Return(ann);
        town.Run(6);
        // "removed" stays gone because it has no input authority, while "hers" and "parked by her"
        // return although Bob despawned them. "herself" goes back from Bob to Ann, and "taken"
        // keeps the name and the missing authority that Bob gave it.
        Assert.Equal("hers at ann, herself at ann, left alone at ann, moved at , parked by her at ann", bob.Ask(Boxes));
        Assert.Equal(bob.Ask(Boxes), ann.Ask(Boxes));
    }

    /// <summary>
    /// Returns a new list, so callers can despawn boxes while they go through it.
    /// </summary>
    static List<DrivenBox> Of(Predicate<DrivenBox> which)
    {
        var boxes = new List<DrivenBox>();
        SceneLoader.FindAll(boxes);
        return boxes.FindAll(which);
    }

    [Fact]
    public void An_unanswered_request_is_repeated_to_the_next_peer_with_authority()
    {
        var (ann, bob, carl) = (Enter("ann"), Enter("bob"), Enter("carl"));
        town.Run(1);
        ann.Do(static () => RoomRunner.Spawn("box"));
        Assert.True(town.RunUntil(() => bob.Ask(HasBox) && carl.Ask(HasBox)));
        ann.Do(static () => DrivenBox.Only.NetworkedObject.ReleaseAuthority());
        bob.Do(static () => DrivenBox.Only.WishToOwn()); // to a peer that has just given up authority
        town.Run(1);
        Assert.Equal("", bob.Ask(static () => DrivenBox.Only.Owner));

        carl.Do(static () => DrivenBox.Only.NetworkedObject.RequestAuthority());
        Assert.True(town.RunUntil(() => ann.Ask(static () => DrivenBox.Only.Owner == "bob")));
        town.Run(1);
        // The count is taken once Bob has had a second to see the new owner. If it still rose
        // afterwards, or "given up" appeared, the request would not have ended with its success.
        int asked = bob.Ask(static () => DrivenBox.Only.TimesAsked);
        town.Run(4);
        Assert.Equal((asked, false), bob.Ask(static () => (DrivenBox.Only.TimesAsked, DrivenBox.Only.Seen.Contains("given up"))));

        // Another owner makes the wish unfulfilled again, and the release leaves nobody to answer
        // it, so this time the patience must run out.
        carl.Do(static () => DrivenBox.Only.Owner = "carl");
        carl.Do(static () => DrivenBox.Only.NetworkedObject.ReleaseAuthority());
        town.Run(1);
        bob.Do(static () => DrivenBox.Only.WishToOwn());
        Assert.True(town.RunUntil(() => bob.Ask(static () => DrivenBox.Only.Seen.Contains("given up"))));
    }

    [Fact]
    public void Other_peers_see_the_right_player_for_calls_objects_and_departures()
    {
        var (ann, bob) = (Enter("ann"), Enter("bob"));
        Assert.True(town.RunUntil(() => bob.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.HasSpawned)));
        // Ann has not released the clock. Bob gets it anyway because SceneClock is marked
        // GivesWay, whereas a box would have to be released first.
        bob.Do(static () => SceneLoader.FindFirst<SceneClock>()!.NetworkedObject.RequestAuthority()); // it gives way
        bob.Do(static () => RoomRunner.SetPlayerObject(RoomRunner.Spawn("box", inputAuthority: RoomRunner.LocalPlayer)));
        bob.Do(static () => Shout.Rpc_SendGlobal("hello"));
        Assert.True(town.RunUntil(() => ann.Ask(static () => Shout.Heard.Count == 1)));
        town.Run(1);

        Assert.Equal("player 2: hello", ann.Ask(static () => Shout.Heard[0]));
        Assert.True(ann.Ask(static () => RoomRunner.GetPlayerObject(new(2)) == DrivenBox.Only.NetworkedObject));
        Assert.Equal("player 2", ann.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.NetworkedObject.StateAuthority.ToString()));

        // The first handler throws on purpose, and an ordinary event would stop there. The second
        // must still run, and must still find the user id of the player who left.
        ann.Do(static () => RoomRunner.PlayerLeft += static _ => throw new InvalidOperationException("on purpose"));
        ann.Do(static () => RoomRunner.PlayerLeft += static player => Shout.Heard.Add($"{RoomRunner.UserIdOf(player)} left"));
        town.Vanish(bob);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Shout.Heard[^1] == "bob left")));
        Assert.True(town.RunUntil(() => ann.Ask(static () => SceneLoader.FindFirst<SceneClock>()!.HasStateAuthority)));
    }
}
