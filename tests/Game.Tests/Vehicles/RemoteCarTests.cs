/*
 * Measures how truly a car driven by one player appears to another. The larger tests use a
 * RemoteDrive: Drive lets time pass over an everyday connection, and Compare then returns samples
 * of the shown car set against the driven one. The others check single parts without a connection:
 * guessing motion past the last update, packing a snapshot for sending, and finding the snapshots
 * around a given time.
 */
using Kestrava.Engine.Physics;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Realtime;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>How well others see a car drive, over a connection with delay, jitter and loss.</summary>
public sealed class RemoteCarTests
{
    [Fact]
    public void Other_players_see_a_car_move_accurately_and_smoothly()
    {
        using var drive = new RemoteDrive(RoadQuality.Everyday);
        Assert.True(Vector3.Distance(new(30, 0, 20), drive.FirstSeen) < 0.2f, $"{drive.FirstSeen}"); // there from its first moment on
        drive.Drive(20);
        var sights = drive.Compare();
        // Makes sure that the drive was fast enough for the limits below to mean something.
        Assert.True(sights.Max(sight => sight.Speed) > 25);
        // The error is split in two: metres off the path, and seconds behind on it. A delay is
        // accepted here, a wrong path is not.
        Assert.True(sights.Max(sight => sight.Off) < 0.1f, $"{sights.Max(sight => sight.Off)} m off");
        Assert.True(sights.Max(sight => sight.Behind) < 0.35f, $"{sights.Max(sight => sight.Behind)} s behind");
        // Uneven has a sign, so without the absolute value faster and slower moments would cancel
        // out.
        Assert.True(sights.Average(sight => MathF.Abs(sight.Uneven)) < 0.3f, $"{sights.Average(sight => MathF.Abs(sight.Uneven))} m/s uneven");
    }

    [Fact]
    public void In_races_other_cars_are_shown_at_their_current_position()
    {
        using var drive = new RemoteDrive(RoadQuality.Everyday, showsPresent: true);
        drive.Drive(20);
        var sights = drive.Compare();
        // Here delay counts as error too, so the plain distance is measured. In return, twice as
        // much unevenness is allowed as for a car shown with delay.
        Assert.True(sights.Average(sight => sight.Away) < 0.15f && sights.Max(sight => sight.Away) < 0.6f, $"{sights.Max(sight => sight.Away)} m away");
        Assert.True(sights.Average(sight => MathF.Abs(sight.Uneven)) < 0.6f, $"{sights.Average(sight => MathF.Abs(sight.Uneven))} m/s uneven");
    }

    [Fact]
    public void A_position_correction_does_not_make_a_remote_car_hit_harder()
    {
        using var drive = new RemoteDrive(RoadQuality.Everyday, showsPresent: true);
        drive.Drive(14);
        drive.Hang(0.35f);
        float hardest = 0;
        // Watches one second after the hang, frame by frame, because the correction may show in a
        // single frame only.
        for (int frame = 0; frame < 60; frame++)
        {
            drive.Drive(1 / 60f);
            hardest = Math.Max(hardest, drive.Push);
        }
        var sights = drive.Compare();
        float fastest = sights.Max(static sight => sight.Speed);
        Assert.True(sights.Max(static sight => sight.Uneven) > 100); // the car that is shown has leapt back
        Assert.True(hardest < fastest + 3, $"{hardest} m/s, though it drove no faster than {fastest}");
    }

    /// <summary>What a friend sees who follows the car over the ramp, 0.1 s after its last update.</summary>
    [Theory]
    [InlineData(-9, 0, 2)] // it is still on the ramp
    [InlineData(-1, 6, 2.55f)] // it flies on from its end
    [InlineData(-1, 0, 1.95f)]
    public void A_car_does_not_drop_through_the_end_of_a_ramp(float z, float rises, float height)
    {
        TestDrive.Open(static () =>
        {
            new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(100, 10, 100), new(0, -5, 0)));
            new SceneObject("ramp").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4, 2, 20), new(0, 1, -10)));
        });
        // The block's top is at height 2 and ends at z = 0. In 0.1 s the car moves 2 m: from -9 to
        // -7 it is still carried, from -1 to 1 it flies. Gravity then takes 0.05 m, so rising at 6
        // m/s gives 2 + 0.6 - 0.05 = 2.55, and level flight 1.95.
        var last = new Snapshot { Position = new(0, 2, z), Rotation = Quaternion.Identity, Velocity = new(0, rises, 20) };
        Assert.Equal(height, GuessedMotion.Continue(last, last, 0.1f).Position.Y, 0.01f);
    }

    [Fact]
    public void A_compressed_snapshot_keeps_its_pose()
    {
        var body = new Snapshot
        {
            OwnerTick = 70_000, Rotation = Quaternion.Normalize(new(-0.1f, 0.7f, 0.2f, -0.6f)), Velocity = new(61, -3, 0.5f), AngularVelocity = new(0, 2, -1),
        };
        var net = NetSnapshot.Of(body, new(-0.1f, 12.345f, 4000.5f), cellSize: 250);
        // Cells round down, also below zero: -0.1 lies in cell -1, and 4000.5 / 250 in cell 16,
        // with 0.5 m left over.
        Assert.Equal((-1, 16), (net.CellX, net.CellZ));
        Assert.True(Vector3.Distance(new(-0.1f, 12.345f, 4000.5f), net.ToWorldPosition(250)) < 0.001f);
        // A quaternion and its negative are the same rotation, so the sign of the dot product does
        // not matter.
        Assert.True(MathF.Abs(Quaternion.Dot(body.Rotation, net.Rotation)) > 0.99999f);
        // Only the low 16 bits of the tick are sent: 70000 becomes 4464.
        Assert.Equal(70_000u & 0xFFFF, net.OwnerTick);
    }

    [Fact]
    public void The_snapshot_buffer_finds_the_two_snapshots_around_a_time()
    {
        var ring = new SnapshotRing(64);
        for (int tick = 1; tick <= 70; tick++) Assert.True(ring.TryAppend(new() { OwnerTick = tick, OwnerTimeSec = tick }));
        Assert.False(ring.TryAppend(new() { OwnerTick = 70 }));
        // Seventy went in and 64 fit, so ticks 7 to 70 remain. Index 0 is the newest, which makes
        // index 63 tick 7.
        Assert.Equal((64, 7), (ring.Count, ring[63].OwnerTick));
        Assert.True(ring.TryFindBracket(68.25, out var from, out var to, out float t));
        Assert.Equal((68, 69, 0.25f), (from.OwnerTick, to.OwnerTick, t));
        // Times outside 7 to 70 have no snapshot on one side, so nothing is found rather than the
        // nearest one.
        Assert.False(ring.TryFindBracket(71, out _, out _, out _));
        Assert.False(ring.TryFindBracket(6, out _, out _, out _));
    }
}
