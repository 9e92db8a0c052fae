/*
 * Sends cars into walls, posts and trees and checks that they slide along, stop, or get free
 * again. Each test builds its surroundings in the callback that TestDrive takes for the ground,
 * then gives the body a speed or a new place and runs it with chosen pedals. The condition passed
 * as until often returns false on purpose: it is called as the run goes on, so it serves to record
 * the worst value. Being caught on a wall shows as a sudden loss of more than a third of the
 * speed. Post makes the obstacles for the later tests.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Game.Events.Courses;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Driving;

public class CrashTests
{
    /// <summary>
    /// The top of the box lies at height 0, with 1000 m of ground in each direction.
    /// </summary>
    static void LayPlain() => new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(2000, 10, 2000), new(0, -5, 0)));

    /// <summary>A wall beside the road that the car meets at an angle.</summary>
    [Theory]
    [InlineData(10), InlineData(35)]
    public void Scraping_along_a_wall_makes_a_sound_until_the_car_stops(float degrees)
    {
        var drive = new TestDrive("hatch", layGround: () =>
        {
            LayPlain();
            // The wall is 1 m thick, so its near face stands at X = 3.5.
            new SceneObject("wall").Add<BoxCollider>(wall => (wall.Size, wall.Centre) = (new(1, 4, 400), new(4, 2, 0)));
        }, yaw: degrees);
        int hits = 0;
        drive.Car.OnCarCollision += (in Contact _) => hits++;
        // 22 m/s are about 79 km/h.
        drive.Body.Velocity = drive.Body.Forward * 22;
        byte loudest = 0;
        drive.Run(3, () => default, () =>
        {
            loudest = Math.Max(loudest, drive.Car.ScrapeAmount);
            return false;
        });
        Assert.True(hits > 0);
        Assert.True(loudest > 60, $"{loudest}");
        // The brake pedal also reverses a standing car, so it is let go below 1 m/s. Otherwise the
        // car would move off again and might go on scraping.
        drive.Run(6, () => new(Brake: drive.Last.Speed > 1 ? 1 : 0));
        Assert.Equal(0, drive.Car.ScrapeAmount);
    }

    /// <summary>Anything that juts out of a wall would catch cars that only graze it.</summary>
    [Fact]
    public void A_car_slides_along_the_walls_of_the_coast_road()
    {
        var course = CourseData.ReadAll().Single(static course => course.Name == "Silver Strand");
        // Positions in this test are relative to the first place on the grid, so points of the
        // course have it subtracted before they are used.
        var origin = course.Grid[0].Position;
        var drive = new TestDrive("hatch", layGround: () => BakedGround.Lay(origin, course.Line, 30), yaw: course.Grid[0].Yaw);
        int grazed = 0, held = 0;
        // Tries every fifth point of the line. The one after it gives the direction of the road,
        // hence the limit of i + 1.
        for (int i = 0; i + 1 < course.Line.Length; i += 5)
        {
            var way = Maths.SafeNormalize(course.Line[i + 1] - course.Line[i]);
            foreach (int side in (int[])[-1, 1])
                if (Graze(course.Line[i] - origin, way, side * Vector3.Normalize(Vector3.Cross(Vector3.UnitY, way))) is { } isHeld)
                    (grazed, held) = (grazed + 1, held + (isHeld ? 1 : 0));
        }
        // Guards against a test that finds hardly any walls and so passes without having tried
        // anything.
        Assert.True(grazed > 20, $"{grazed} walls");
        // Whole-number division: of 57 walls, 5 may hold the car.
        Assert.True(held <= grazed / 10, $"{held} of {grazed} hold a car"); // trees and rocks may

        // Sends the car at the wall beside one point of the road and tells whether it was held.
        // The result is null where there is no wall within 7 m or it does not run along the road;
        // such places are not counted.
        bool? Graze(Vector3 lane, Vector3 way, Vector3 aside)
        {
            const float speed = 22, angle = 0.2f; // m/s, radians
            if (!PhysicsWorld.Raycast(lane + Vector3.UnitY / 2, aside, 7, out var wall, 1 << Layers.Default)) return null;
            // The cross product with the upward axis lies level and along the wall, but may point
            // either way, so it is turned to agree with the road.
            var along = Vector3.Cross(wall.Normal, Vector3.UnitY);
            if (Vector3.Dot(along, way) < 0) along = -along;
            // Leaves out walls more than about 26 degrees off the road, which a car would hit
            // rather than graze.
            if (Vector3.Dot(along, way) < 0.9f) return null;
            // 0.2 radians are about 11 degrees, so some 4.4 of the 22 m/s go into the wall. Y is
            // taken from the road, so that the car follows its slope.
            var heading = Vector3.Normalize((along * MathF.Cos(angle) - wall.Normal * MathF.Sin(angle)) with { Y = way.Y });
            // Starts 1.5 m from the wall. The ray ran 0.5 m above the lane, so taking off 0.4
            // leaves the car just over the ground.
            drive.Body.Teleport(wall.Point + wall.Normal * 1.5f - Vector3.UnitY * 0.4f, Maths.LookRotation(heading));
            (drive.Body.Velocity, drive.Body.AngularVelocity) = (heading * speed, default);
            float before = speed, worst = 0;
            // Both new values are worked out before either is assigned, so the loss is measured
            // against the previous speed.
            drive.Run(0.8f, until: () =>
            {
                (worst, before) = (MathF.Max(worst, before - drive.Last.Speed), drive.Last.Speed);
                return false;
            });
            return worst > speed / 3;
        }
    }

    /// <summary>A guard rail leads to the higher wall of a bridge, and where a square of the island ends a wall goes on in the next.</summary>
    [Theory]
    [InlineData(1.25f, false), InlineData(0.85f, true)]
    public void A_car_slides_over_the_joint_between_two_walls(float nextTop, bool isInNextMesh)
    {
        const float joint = 60, speed = 17, front = 4; // metres, m/s, metres to the right
        var drive = new TestDrive("hatch", layGround: () =>
        {
            LayPlain();
            // Two upright faces that meet at Z = 60. The second is either higher or, at equal
            // height, in a mesh of its own.
            Vector3[] corners = [.. Wall(0, joint, 0.85f), .. Wall(joint, 120, nextTop)];
            int[] first = [0, 2, 1, 0, 3, 2], next = [4, 6, 5, 4, 7, 6];
            // Separate meshes get the same corners but only their own triangles, so the joint is
            // an edge that neither knows to be shared.
            foreach (int[] triangles in isInNextMesh ? (int[][])[first, next] : [[.. first, .. next]])
                new SceneObject("wall").Add<MeshCollider>(wall => wall.Mesh = new(corners, triangles));
        });
        var held = new List<float>();
        // Sixteen starts, from 5 to 8.75 m, so that the steps of the simulation fall differently
        // around the joint.
        for (float before = 5; before < 9; before += 0.25f)
        {
            var heading = Vector3.Normalize(new Vector3(0.32f, 0, 1));
            // The starts lie on one line through X = 3, Z = 58: from 5 m away the car begins at X
            // = 1.4, Z = 53 and gets there after 5 m forward and 1.6 m sideways.
            drive.Body.Teleport(new(front - 1 - before * 0.32f, 0.05f, joint - before - 2), Maths.LookRotation(heading));
            (drive.Body.Velocity, drive.Body.AngularVelocity) = (heading * speed, default);
            float last = speed, worst = 0;
            drive.Run(1, until: () =>
            {
                (worst, last) = (MathF.Max(worst, last - drive.Last.Speed), drive.Last.Speed);
                return false;
            });
            Assert.True(drive.Last.Position.X < front, "It went through");
            if (worst > speed / 3) held.Add(before);
        }
        // Collected instead of checked one by one, so that a failure lists the starts that were
        // held.
        Assert.Empty(held);

        static Vector3[] Wall(float from, float to, float top) => [new(front, -0.3f, from), new(front, top, from), new(front, top, to), new(front, -0.3f, to)];
    }

    /// <summary>As the island has them: walls without a thickness.</summary>
    static CollisionMesh Post(int sides, float radius, Vector3 foot)
    {
        // The lower ring of corners comes first, then the upper one in the same order, so corner i
        // + sides is right above corner i.
        var corners = new Vector3[sides * 2];
        var indices = new List<int>();
        for (int i = 0; i < sides; i++)
        {
            // The half step turns flat sides to the axes: four sides have corners at 45, 135, 225
            // and 315 degrees. With three, a corner at 180 points at a car coming from −Z.
            var (sin, cos) = MathF.SinCos(MathF.Tau * (i + 0.5f) / sides);
            // Reaches from 1 m below the foot to 3 m above it, so no gap opens at the ground.
            corners[i] = foot + new Vector3(sin * radius, -1, cos * radius);
            corners[i + sides] = corners[i] + new Vector3(0, 4, 0);
            // The last side joins up with the first corner.
            int next = (i + 1) % sides;
            indices.AddRange([i, next + sides, i + sides, i, next, next + sides]);
        }
        return new(corners, [.. indices]);
    }

    [Theory]
    [InlineData(3, 0.25f, 6), InlineData(3, 0.25f, 17), InlineData(8, 0.15f, 28), InlineData(4, 0.7f, 17)]
    public void A_car_stopped_by_a_trunk_or_pillar_can_reverse_away(int sides, float radius, float speed)
    {
        var drive = new TestDrive("hatch", layGround: () =>
        {
            LayPlain();
            // Stands 12 m ahead and 0.2 m off the middle, so the car does not meet it quite
            // head-on.
            new SceneObject("post").Add<MeshCollider>(post => post.Mesh = Post(sides, radius, new(0.2f, 0, 12)));
        });
        drive.Body.Velocity = drive.Body.Forward * speed;
        float steepest = 0;
        // The gas stays down after the impact, which presses the car against the post and would
        // show it climbing or being pushed through.
        drive.Run(3, () => new(Gas: 1), () =>
        {
            steepest = MathF.Max(steepest, MathF.Abs(drive.Last.Pitch));
            return false;
        });
        Assert.True(steepest < 25, $"It climbed to {steepest} degrees");
        Assert.True(drive.Last.Position.Z < 11, $"It went through, to {drive.Last.Position}");
        // Once the car stands, the brake pedal drives it backwards. It has to get 4 m clear of
        // where it could have stopped at most.
        drive.Run(4, () => new(Brake: 1));
        Assert.True(drive.Last.Position.Z < 7, $"It is held at {drive.Last.Position}");
    }

    /// <summary>Deep in a trunk, or between two of them, the shortest way out of one leads into the other.</summary>
    [Theory]
    [InlineData(27, 65), InlineData(37, 45)]
    public void A_car_that_crashes_into_the_woods_can_drive_out_again(int wood, float speed)
    {
        const float apart = 6; // metres
        // The number seeds the dice, so a wood is the same on each run and a failure can be
        // repeated.
        var dice = new Random(wood);
        var drive = new TestDrive("supercar", layGround: () =>
        {
            LayPlain();
            for (int x = -8; x < 8; x++)
                for (int z = 0; z < 16; z++)
                    if (dice.Next(10) < 7)
                    {
                        // Seven in ten squares of 6 m get a trunk, at a random place within the
                        // square. Trunks of neighbouring squares can therefore stand close
                        // together.
                        var foot = new Vector3((x + dice.NextSingle()) * apart, 0, 12 + (z + dice.NextSingle()) * apart);
                        new SceneObject("trunk").Add<MeshCollider>(trunk => trunk.Mesh = Post(3, 0.25f, foot));
                    }
        });
        drive.Body.Velocity = drive.Body.Forward * speed;
        drive.Run(4, () => new(Gas: 1));
        var end = drive.Last.Position;
        // Measured from where the crash ended, in any direction. It also ends the runs below as
        // soon as the car is free.
        bool IsAway() => Vector3.Distance(drive.Last.Position, end) > 0.6f;
        drive.Run(3, () => new(Brake: 1), IsAway);
        // Tried only if reversing was not enough, and from wherever reversing has left the car.
        if (!IsAway()) drive.Run(3, () => new(Gas: 1), IsAway);
        Assert.True(IsAway(), $"It is held at {end}");
    }

    /// <summary>The gap is shorter than the car, which came in sideways: neither gas nor reverse alone leads out of it.</summary>
    [Fact]
    public void A_car_wedged_between_a_wall_and_a_post_can_get_free()
    {
        var drive = new TestDrive("saloon", layGround: () =>
        {
            LayPlain();
            // The near face of the wall is at Z = 22.25 and the post reaches to about 17.65, which
            // leaves a gap of some 4.6 m.
            new SceneObject("wall").Add<BoxCollider>(wall => (wall.Size, wall.Centre) = (new(20, 4, 1), new(0, 2, 22.75f)));
            new SceneObject("post").Add<MeshCollider>(post => post.Mesh = Post(8, 0.15f, new(0, 0, 17.5f)));
        });
        drive.Body.Teleport(new(0, 0.05f, 20), System.Numerics.Quaternion.Identity);
        // Lets the car settle between the two before its place is noted, so that being pushed into
        // position does not count as getting away.
        drive.Run(0.5f);
        var start = drive.Last.Position;
        bool IsAway() => Vector3.Distance(drive.Last.Position, start) > 1;
        drive.Run(3, () => new(Gas: 1), IsAway);
        Assert.False(IsAway()); // otherwise it would not be stuck
        drive.Run(3, () => new(Brake: 1), IsAway);
        if (!IsAway()) drive.Run(3, () => new(Gas: 1), IsAway);
        Assert.True(IsAway(), $"It is held at {drive.Last.Position}");
    }
}
