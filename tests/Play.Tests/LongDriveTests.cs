using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Cameras;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Play.Tests;

/// <summary>
/// One drive through the whole game, frame by frame and without a screen: menu, road, a long straight, a wall, the beach, the sea, quitting
/// and starting again.
/// </summary>
[Collection(BlindGame.Alone)]
public sealed class LongDriveTests : WholeGame
{
    /// <summary>Holds the gas and looks at every frame.</summary>
    static void Drive(float seconds, Action look)
    {
        for (int i = 0; i < seconds * 60; i++)
        {
            InputManager.GasInput = 1;
            GameLoop.Step(1f / 60);
            look();
            Thread.Sleep(1);
        }
    }

    /// <summary>Along the first course, past many shifts of the origin: the camera stays behind the car.</summary>
    static void FollowTheRoad(float metres, float speed)
    {
        var line = BakedWorld.Placements.Tours.First(static tour => tour.Name == "Grand Tour").Line;
        var camera = UnifiedCameraSystem.Instance!.Transform;
        var body = Car.vehicleRigidbody!;
        body.IsKinematic = true;
        var cells = new HashSet<(int, int)>();
        int next = 1;
        for (float s = 0; s < metres; s += speed / 60)
        {
            while (Vector3.Distance(line[next], Place) < 8 || Vector3.Dot(line[next] - Place, line[next + 1] - line[next]) < 0) next++;
            var way = Vector3.Normalize(line[next] - Place);
            body.Transform.SetPose(Car.Transform.Position + way * speed / 60, Maths.LookRotation(way));
            GameLoop.Step(1f / 60);
            cells.Add(WorldOriginManager.CurrentCell);
            var off = camera.Position - Car.Transform.Position;
            Assert.True(off.Length() < 25, $"The camera is {off} from the car at {Place}");
            Thread.Sleep(2);
        }
        body.IsKinematic = false;
        Assert.True(cells.Count > 6);
    }

    [Fact]
    public void A_player_can_drive_crash_fall_into_the_sea_and_restart_the_game()
    {
        StartGame();
        string key = DriveOut();

        // gas alone is enough for the first road, and players do not start inside one another
        var start = Place;
        Drive(12, static () => { });
        Assert.True(Vector3.Distance(start, Place) > 150, $"From {start} to {Place}");

        FollowTheRoad(metres: 3000, speed: 60);

        // the front of a house by the road, at an angle
        Put(new(5560, 4, 2002), 20);
        int hits = 0;
        Car.carManager!.OnCarCollision += (in Contact _) => hits++;
        Car.vehicleRigidbody!.Velocity = Car.Transform.Forward * 18;
        Drive(2, static () => { });
        Assert.True(hits > 0, $"Nothing was hit on the way to {Place}");

        // a car that falls into the sea is put back
        Put(new(5600, 4, 1960), 180);
        bool wasWet = false;
        Drive(8, () => wasWet |= Place.Y < -0.5f);
        Assert.True(wasWet && Place.Y > 1, $"{Place}, {wasWet}");

        // and so is a player who walks into it
        var me = CharacterManager.LocalInstance!;
        me.ExitVehicle();
        Until(() => !me.IsInVehicle, "the street");
        var sea = WorldOriginManager.LocalFromWorld(new(4523, -16, 2206));
        Assert.True(TeleportManager.TeleportCharacterToPose(me, sea, Quaternion.Identity, MotionSync.TeleportMotionPolicy.Zero, 0));
        Until(() => me.Transform.Position.Y > 1, "dry land");

        GameLoop.Quit();
        StartGame();
        Assert.Equal(key, UserDetails.Instance!.SelectedOwnedCarKey);
    }
}
