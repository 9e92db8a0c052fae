/*
 * Checks networked objects in a room with a single player, where the object's holder and its
 * observer are the same. The constructor begins the loop, registers the templates for doors and
 * boxes and then starts the room as "ann". The tests spawn from those templates by name, change
 * properties or make remote calls, and step the loop where these have to take effect.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>What a player sees who is alone in a room.</summary>
public class AloneTests
{
    public AloneTests()
    {
        GameLoop.Begin();
        RoomRunner.AddTemplate("door", () =>
        {
            var door = new SceneObject("door");
            door.Add<Door>();
            return door;
        });
        RoomRunner.AddTemplate("box", () =>
        {
            var box = new SceneObject("box");
            box.Add<DrivenBox>();
            return box;
        });
        RoomRunner.StartAlone("ann");
    }

    /// <summary>
    /// Values are read back as the network would carry them, not as they were assigned: the angle
    /// is rounded to about a thousandth, the owner's name is cut to eight characters, and NaN
    /// leaves the earlier weight of 3 in place.
    /// </summary>
    [Fact]
    public void Replicated_properties_keep_values_of_every_type()
    {
        var door = RoomRunner.Spawn("door", made => made.Get<Door>()!.OwnerId = "ann").Get<Door>()!;
        door.Angle = -12.3456f;
        door.Gear = -1;
        door.Age = 1e100;
        door.OwnerId = "0123456789";
        door.Weight = 3;
        door.Weight = float.NaN;
        door.Hinge = door.Hinges[2] = new(new(1, 2, 3), 200, true, Wood.Pine);
        door.Key = door.NetworkedObject;
        door.Visits[new(7)] = new() { Who = "Ålesund 🚗🚗", Times = -3 };

        Assert.Equal(-12.346f, door.Angle, 1e-4f);
        Assert.Equal((-1, 1e100, "01234567", 3f), (door.Gear, door.Age, door.OwnerId, door.Weight));
        Assert.Equal(new Hinge(new(1, 2, 3), 200, true, Wood.Pine), door.Hinges[2]);
        Assert.Equal(door.Hinge, door.Hinges[2]);
        Assert.True(door.Key == door.NetworkedObject);
        // The text is cut before the first car. Each car takes two chars in .NET, and no half of
        // one may remain.
        Assert.Equal(new Visit { Who = "Ålesund ", Times = -3 }, door.Visits[new(7)]);
    }

    [Fact]
    public void A_written_vocabulary_is_read_back_with_the_same_edition()
    {
        using var file = new MemoryStream();
        NetworkedKind.Vocabulary.Write(file);
        // Writing leaves the stream at its end, so without this there would be nothing to read.
        file.Position = 0;
        Assert.Equal(NetworkedKind.Vocabulary.Edition, Vocabulary.Read(file).Edition);
    }

    [Fact]
    public void Hooks_and_remote_calls_of_a_networked_object_run_in_order()
    {
        // This list is static and outlives a test, so entries of an earlier one would spoil the
        // comparison below.
        Shout.Heard.Clear();
        var door = RoomRunner.Spawn("door", made => made.Get<Door>()!.OwnerId = "ann").Get<Door>()!;
        GameLoop.Step(1 / 60f);
        door.IsOpen = true;
        door.RPC_Knock(2, "hey", new(Vector3.UnitY, 0, false, Wood.Oak));
        GameLoop.Step(1 / 60f);
        GameLoop.Step(1 / 60f);
        door.RPC_AskToOpen(false, 2);
        Shout.Rpc_SendGlobal("hello");
        door.NetworkedObject.ReleaseAuthority();
        door.IsOpen = true; // has no effect without authority
        GameLoop.Step(1 / 60f);
        door.NetworkedObject.RequestAuthority();
        GameLoop.Step(1 / 60f);
        RoomRunner.Despawn(door.NetworkedObject);

        // The whole record is compared, so both a missing hook and one that runs too early or
        // twice will fail. The list can still be read after the despawn, unlike the replicated
        // properties.
        Assert.Equal([
            "spawned", "knock 2 hey 1 Oak from player 1", "swings True", "changed IsOpen", "held by nobody", "swings False", "changed IsOpen",
            "held by player 1", "despawned with ann"], door.Heard);
        Assert.Equal(["player 1: hello"], Shout.Heard);
        // The variable still holds the C# object. The comparison treats a despawned component as
        // null, while reading its replicated property throws an exception that names the property.
        Assert.True(door == null);
        Assert.Contains("Door.IsOpen", Assert.Throws<InvalidOperationException>(() => door!.IsOpen).Message);
    }

    [Fact]
    public void A_frame_with_networked_objects_allocates_no_memory()
    {
        var boxes = Enumerable.Range(0, 8).Select(_ => RoomRunner.Spawn("box").Get<DrivenBox>()!).ToArray();
        void Drive()
        {
            foreach (var box in boxes) box.Owner = "ann";
            GameLoop.Step(1 / 60f);
        }
        // Warms up first, so that one-time costs such as compiling methods and growing buffers
        // fall outside the measurement.
        for (int frame = 0; frame < 300; frame++) Drive();
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int frame = 0; frame < 100; frame++) Drive();
        // The counter covers this thread only. 1000 bytes over 100 frames tolerate a stray
        // allocation, but not even one small object per frame.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1000);
        Assert.Equal("ann", boxes[0].Owner);
        // After 400 frames the place must be close to 400, which proves that the boxes were really
        // being driven while memory was measured.
        Assert.InRange(boxes[0].Place, 390, 400);
    }
}
