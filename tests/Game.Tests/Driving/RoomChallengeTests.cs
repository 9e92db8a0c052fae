/*
 * Plays several rounds of a room challenge with one car and checks the score that the reporter
 * hands in for the local player. The rounds share the car, the reporter and the flash variable,
 * which Score reads anew on each call, so their order matters.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Saves;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

public sealed class RoomChallengeTests : IDisposable
{
    /// <summary>
    /// xUnit calls this after the test, even a failed one, so the loop begins anew for the next.
    /// </summary>
    public void Dispose()
    {
        GameLoop.Begin();
    }

    [Fact]
    public void Only_a_better_score_in_the_current_round_is_reported()
    {
        var drive = new TestDrive("coupe");
        UserDetails.Instance = new() { Account = new() { UserId = "ann", Username = "Ann" } };
        RoomRunner.AddTemplate("flash", static () =>
        {
            var made = new SceneObject("flash");
            made.Add<NetworkedObject>();
            made.Add<RoomFlash>();
            return made;
        });
        var flash = RoomRunner.Spawn("flash").Get<RoomFlash>()!;
        new SceneObject("reporter").Add<RoomFlashReporter>();
        RoomFlashReporter.NotifyBreakProp(); // before the round: does not count

        flash.StartRound(RoomFlash.FlashObjective.TopSpeed);
        // 30 m/s is 108 km/h, the unit of this score; the range allows for slowing down.
        drive.Body.Velocity = new(0, 0, 30);
        drive.Run(0.2f);
        int best = Score();
        Assert.InRange(best, 105, 108);
        drive.Run(2, () => new(Brake: 1));
        Assert.Equal((best, "Ann"), (Score(), flash.Winners[0].displayName));

        flash.StartRound(RoomFlash.FlashObjective.BreakProps);
        drive.Run(0.1f);
        Assert.Equal(0, Score());
        RoomFlashReporter.NotifyBreakProp();
        drive.Run(0.1f);
        Assert.Equal(1, Score());

        flash.StartRound(RoomFlash.FlashObjective.Spins);
        for (int turn = 0; turn < 150; turn++) // two whole turns and a bit, then some of it back
        {
            // Sixty steps make a turn: the angle peaks at 2.15 turns and returns to 1.85, yet the
            // score stays 2.
            drive.Body.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, (turn < 130 ? turn : 260 - turn) * MathF.Tau / 60);
            drive.Run(1 / 60f);
        }
        Assert.Equal(2, Score());

        RoomRunner.Despawn(flash.NetworkedObject);
        drive.Run(0.1f);
        flash = RoomRunner.Spawn("flash").Get<RoomFlash>()!; // another room, in a round of the same number
        // Three starts bring the new room to the round number the old one had reached, so the
        // number alone cannot tell them apart.
        for (int round = 0; round < 3; round++) flash.StartRound(RoomFlash.FlashObjective.BreakProps);
        drive.Run(0.1f);
        RoomFlashReporter.NotifyBreakProp();
        drive.Run(0.1f);
        Assert.Equal(1, Score());

        flash.StartRound(RoomFlash.FlashObjective.Airtime);
        drive.Body.Transform.SetPose(new(0, 1.6f, 0), Quaternion.CreateFromAxisAngle(Vector3.UnitZ, MathF.PI));
        (drive.Body.Velocity, drive.Body.AngularVelocity) = (Vector3.Zero, Vector3.Zero);
        drive.Run(5); // on its roof it does not fly, nor while it is put back on its wheels
        Assert.InRange(Score(), 0, 8);

        int Score() => flash.TryGetPlayerScoreAndRank(RoomRunner.LocalPlayer, out int score, out _) ? score : 0;
    }
}
