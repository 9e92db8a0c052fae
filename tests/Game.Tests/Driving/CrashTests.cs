using Kestrava.Engine.Physics;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

public class CrashTests
{
    static void LayPlain() => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(2000, 10, 2000), new(0, -5, 0)));

    /// <summary>A wall beside the road that the car meets at an angle.</summary>
    [Theory]
    [InlineData(10), InlineData(35)]
    public void A_car_that_grazes_a_wall_is_heard_until_it_stands(float degrees)
    {
        var drive = new TestDrive("hatch", layGround: () =>
        {
            LayPlain();
            new SceneObject("wall").Add<BoxCollider>(wall => (wall.Size, wall.Centre) = (new(1, 4, 400), new(4, 2, 0)));
        }, yaw: degrees);
        int hits = 0;
        drive.Car.OnCarCollision += (in Contact _) => hits++;
        drive.Body.Velocity = drive.Body.Forward * 22;
        byte loudest = 0;
        drive.Run(3, () => default, () =>
        {
            loudest = Math.Max(loudest, drive.Car.ScrapeAmount);
            return false;
        });
        Assert.True(hits > 0);
        Assert.True(loudest > 60, $"{loudest}");
        drive.Run(6, () => new(Brake: drive.Last.Speed > 1 ? 1 : 0));
        Assert.Equal(0, drive.Car.ScrapeAmount);
    }

    /// <summary>As the island has them: walls without a thickness.</summary>
    static CollisionMesh Pillar(float radius, Vector3 foot)
    {
        const int Sides = 8;
        var corners = new Vector3[Sides * 2];
        var indices = new List<int>();
        for (int i = 0; i < Sides; i++)
        {
            var (sin, cos) = MathF.SinCos(MathF.Tau * (i + 0.5f) / Sides);
            corners[i] = foot + new Vector3(cos * radius, -1, sin * radius);
            corners[i + Sides] = corners[i] + new Vector3(0, 6, 0);
            int next = (i + 1) % Sides;
            indices.AddRange([i, i + Sides, next + Sides, i, next + Sides, next]);
        }
        return new(corners, [.. indices]);
    }

    [Theory]
    [InlineData(1.2f, 6), InlineData(0.4f, 17), InlineData(0.3f, 28)]
    public void Nothing_narrow_is_climbed(float width, float speed)
    {
        var drive = new TestDrive("hatch", layGround: () =>
        {
            LayPlain();
            new SceneObject("pillar").Add<MeshCollider>(pillar => pillar.Mesh = Pillar(width / 2, new(0, 0, 15)));
        });
        drive.Body.Velocity = drive.Body.Forward * speed;
        float steepest = 0;
        drive.Run(4, () => new(Gas: 1), () =>
        {
            steepest = MathF.Max(steepest, MathF.Abs(drive.Last.Pitch));
            return false;
        });
        Assert.True(steepest < 15, $"{steepest}");
    }
}
