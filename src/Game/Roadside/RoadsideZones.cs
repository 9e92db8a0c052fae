/*
 * Turns the poses placed on a map into gifts, pieces of collectible sets, speed traps and jump
 * traps, each a scene object with a trigger collider. Add is the entry point and fills the gift
 * and trap lists of the layout as it goes. The managers come last, because the gift manager's
 * database is built from the finished gift list. Numbers in names and ids follow the order of the
 * placements, so a changed order moves an id to another place.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside;

/// <summary>Puts gifts, sets of things to find, and traps where the island has a place for them.</summary>
public static class RoadsideZones
{
    const int Gifts = 50, GiftCash = 200, InSet = 12;
    const float Reach = 2.2f; // metres within which a thing is collected

    /// <summary>The sets of things to find, with the cash for each piece and the prize for all of them.</summary>
    static readonly (string Thing, string Title, int Cash, RewardGrant Prize)[] sets =
    [
        ("spark plug", "Spark plugs", 250, new() { kind = RewardKind.Gold, amount = 25 }),
        ("piston", "Pistons", 250, new() { kind = RewardKind.Gem, amount = 20 }),
        ("cup", "Cups", 400, new() { kind = RewardKind.Cash, amount = 15000 }),
        ("record", "Records", 400, new() { kind = RewardKind.Car }),
    ];

    const string PrizeCar = "roadster";

    public static void Add(MapLayoutData layout, WorldPlacements placements, SceneObject parent)
    {
        // With 60 gift poses, the first 50 become gifts and the remaining 10 become collectibles
        // numbered from 0.
        for (int i = 0; i < placements.Gifts.Length; i++)
            if (i < Gifts) layout.Gifts.Add(AddGift(placements.Gifts[i], i, parent));
            else AddCollectible(placements.Gifts[i], i - Gifts, parent);
        for (int i = 0; i < placements.SpeedTraps.Length; i++) layout.SpeedTraps.Add(AddSpeedTrap(placements.SpeedTraps[i], i, parent));
        for (int i = 0; i < placements.Jumps.Length; i++) layout.JumpTraps.Add(AddJumpTrap(placements.Jumps[i], i, parent));

        var services = new SceneObject("services of the roadside", parent);
        services.Add<GiftManager>(gifts =>
        {
            gifts.coinReward = GiftCash;
            gifts.giftDatabase.gifts = [.. layout.Gifts.Select(static gift => new GiftDefinition { giftId = gift.giftId })];
        });
        services.Add<CollectibleManager>();
        new SceneObject("speed traps", parent).Add<SpeedTrapManager>();
        new SceneObject("jump traps", parent).Add<JumpTrapManager>();
    }

    // ---- things to find

    static GiftObject AddGift(PlacedPose pose, int number, SceneObject parent)
    {
        var place = Place($"gift {number + 1}", pose, parent);
        FindLook.Add("gift", place, number);
        // The object's name doubles as the gift id, and Add copies that id into the database, so
        // both agree.
        return place.Add<GiftObject>(gift => gift.giftId = place.Name);
    }

    static void AddCollectible(PlacedPose pose, int number, SceneObject parent)
    {
        // Four sets of 12 give room for 48 pieces; poses beyond that stay empty. With fewer than
        // 48, some set cannot be completed.
        if (number >= sets.Length * InSet) return;
        var place = Place($"find {number + 1}", pose, parent);
        FindLook.Add(sets[number % sets.Length].Thing, place, number);
        // Pieces are dealt to the sets in turn: number 5 goes to set 5 % 4 = 1, the pistons, as
        // piece 5 / 4 + 1 = 2. Ids therefore repeat between sets and identify a piece only
        // together with its set.
        place.Add<CollectibleObject>(find => (find.set, find.collectibleId) = (SetOf(number % sets.Length), $"{number / sets.Length + 1}"));
    }

    static CollectibleSet SetOf(int index)
    {
        var (thing, title, cash, prize) = sets[index];
        // The car is looked up while pieces are being placed, so the registry must know it before
        // Add runs.
        if (prize.kind == RewardKind.Car && CarRegistryHolder.TryGetCarById(PrizeCar, out var car)) prize.car = car;
        return new() { id = thing, title = title, requiredCount = InSet, pickupReward = new() { amount = cash }, completionReward = prize };
    }

    static SceneObject Place(string name, PlacedPose pose, SceneObject parent)
    {
        var place = PlaceOnly(name, pose, parent);
        // The ball's centre is 0.8 m above the pose, so at ground level it reaches about 2.05 m,
        // not the full 2.2.
        place.Add<SphereCollider>(ball => (ball.IsTrigger, ball.Radius, ball.Centre) = (true, Reach, new(0, 0.8f, 0)));
        return place;
    }

    static SceneObject PlaceOnly(string name, PlacedPose pose, SceneObject parent)
    {
        var place = new SceneObject(name, parent);
        place.Transform.SetLocalPose(pose.Position, pose.Rotation);
        return place;
    }

    // ---- traps

    static SpeedTrapObject AddSpeedTrap(PlacedPose pose, int number, SceneObject parent)
    {
        var place = PlaceOnly($"speed trap {number + 1}", pose, parent);
        float half = HalfOfRoad(pose);
        // Across the road the box spans the given half width to both sides; it is only 2 m long
        // and starts half a metre below the pose.
        place.Add<BoxCollider>(line => (line.IsTrigger, line.Size, line.Centre) = (true, new(2 * half, 4, 2), new(0, 1.5f, 0)));
        var sign = TrapLook.AddSpeedTrap(place, half);
        return place.Add<SpeedTrapObject>(trap => trap.ui = sign);
    }

    /// <summary>Metres from the middle of the road to beyond its outermost lane: a runway is more than twice as wide as a country road.</summary>
    static float HalfOfRoad(PlacedPose pose)
    {
        const float usual = 3.7f, shoulder = 0.8f;
        bool isOnLane = NavQuery.TrySnapNearby(References.NavNetwork, pose.Position, Vector3.Transform(Vector3.UnitZ, pose.Rotation), 8, 4, 45,
            out var lane, NavEdgeFlags.Road);
        // The lane's outer bound is taken relative to where the pose lies across it: a bound of 5
        // and an offset of 1 give 4 + 0.8 = 4.8 m. Without a lane nearby the result is 4.5 m.
        return (isOnLane ? lane.corridor.Y - lane.location.t : usual) + shoulder;
    }

    /// <summary>The zone on the ramp prepares the measurement, and the landing completes it.</summary>
    static JumpTrapObject AddJumpTrap(PlacedPose pose, int number, SceneObject parent)
    {
        var place = PlaceOnly($"jump {number + 1}", pose, parent);
        // The box runs from 7 m before the pose to 1 m beyond it. JumpTrapObject.IsPassedBy asks
        // for more than 4 m beyond, so a hop inside the box does not end the jump.
        place.Add<BoxCollider>(ramp => (ramp.IsTrigger, ramp.Size, ramp.Centre) = (true, new(7, 6, 8), new(0, 2.5f, -3)));
        var sign = TrapLook.AddJumpTrap(place);
        return place.Add<JumpTrapObject>(trap => trap.ui = sign);
    }
}
