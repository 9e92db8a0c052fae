using System.Numerics;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Land;

/// <summary>
/// Lays a road over steep land the way a surveyor does: never tighter than a car can turn, hardly steeper than allowed. Where the straight way is too steep
/// it runs along the slope and turns back, which makes hairpins.
/// </summary>
public sealed class Surveyor
{
    const float Step = 14;       // metres laid at once
    const float Cell = 11;       // places nearer than this count as the same
    const int Headings = 24;
    const float Apart = 30;      // metres that separate roads keep from one another
    static readonly float[] Bends = [0, 1 / 70f, -1 / 70f, 1 / 32f, -1 / 32f, 1 / 17f, -1 / 17f]; // 1 / radius

    static readonly int Columns = (int)(Plan.Width / Cell) + 1, Rows = (int)(Plan.Depth / Cell) + 1;

    readonly record struct Pose(Vector2 Point, float Heading, int Before, float Cost);

    readonly HeightField ground = new(16); // smoothed, without the small bumps
    readonly bool[] taken = new bool[Columns * Rows];

    public Surveyor(HeightField land) => ground.Fill(p =>
    {
        float sum = 0f;
        for (int x = -2; x <= 2; x++)
            for (int z = -2; z <= 2; z++) sum += land.At(p + V(x, z) * 16);
        return sum / 25;
    });

    /// <summary>Later roads keep away from this one, except where they begin and end.</summary>
    public void Avoid(Vector2[] line, float apart = Apart)
    {
        foreach (var p in line)
            for (float x = -apart; x <= apart; x += Cell / 2)
                for (float z = -apart; z <= apart; z += Cell / 2)
                    if (x * x + z * z < apart * apart) taken[Place(p + V(x, z))] = true;
    }

    /// <param name="room">metres that the road may stray from the straight line</param>
    public (float, float, float)[] FindWay(Vector2 from, float heading, Vector2 to, float grade, float room)
    {
        var poses = new List<Pose> { new(from, heading * MathF.PI / 180, -1, 0) };
        var queue = new PriorityQueue<int, float>();
        float[] cheapest = new float[Columns * Rows * Headings];
        Array.Fill(cheapest, float.MaxValue);
        float goalHeight = ground.At(to);
        queue.Enqueue(0, 0);
        while (queue.TryDequeue(out int index, out _))
        {
            var pose = poses[index];
            if (Vector2.Distance(pose.Point, to) < Step * 1.3f) return Trace(poses, index, to);
            if (index > 0 && pose.Cost > cheapest[Key(pose)]) continue;
            float height = ground.At(pose.Point);
            foreach (float bend in Bends)
            {
                float turned = pose.Heading + bend * Step;
                float direction = (pose.Heading + turned) / 2;
                var point = pose.Point + V(MathF.Sin(direction), MathF.Cos(direction)) * Step;
                if (point.X < 100 || point.Y < 100 || point.X > Plan.Width - 100 || point.Y > Plan.Depth - 100) continue;
                float there = ground.At(point);
                float tooSteep = Math.Max(0, MathF.Abs(there - height) / Step - grade * 0.9f);
                float side = MathF.Abs(ground.At(point + Right(point - pose.Point)) - there) / Step; // slope across the road needs expensive walls
                float crowded = taken[Place(point)] && Vector2.Distance(point, from) > 60 && Vector2.Distance(point, to) > 75 ? 60f : 0;
                if (ToSegment(point, from, to).Distance > room) crowded += 5;
                int wet = there < 2.5f ? 9 : 0;
                float cost = pose.Cost + Step * (1 + tooSteep * tooSteep * 900 + MathF.Abs(bend) * 4 + side * 0.5f + crowded + wet);
                var next = new Pose(point, turned, index, cost);
                int key = Key(next);
                if (cost >= cheapest[key]) continue;
                cheapest[key] = cost;
                poses.Add(next);
                queue.Enqueue(poses.Count - 1, cost + 1.15f * Math.Max(Vector2.Distance(point, to), MathF.Abs(there - goalHeight) / grade));
            }
        }
        throw new InvalidOperationException($"No way from {from} to {to}");
    }

    /// <summary>Hairpins one above another on an open slope, each as high as the road before it has climbed.</summary>
    public List<(float, float, float)> Climb(Vector2 from, Vector2 up, float width, float grade, int hairpins)
    {
        const float radius = 18, turn = 2 * radius + 2;
        var side = Right(up) * (-width / 2);
        var way = new List<(float, float, float)>();
        float height = ground.At(from);
        float along = 0f;
        for (int turns = 0; turns < hairpins; turns++, side = -side)
        {
            float start = height;
            height += grade * (width + MathF.PI * radius);
            float middle = along - 40;
            while (ground.At(from + up * middle) < (start + height) / 2) middle += 3;
            along += 14;
            while (ground.At(from + up * along + side) < height) along += 3;
            // Between its ends the road bends with the hill.
            if (turns > 0) Add(from + up * middle, 500);
            Add(from + up * along + side, radius);
            Add(from + up * (along += turn) + side, radius);
        }
        return way;

        void Add(Vector2 p, float bend) => way.Add((p.X, p.Y, bend));
    }

    static int Place(Vector2 p) =>
        Math.Clamp((int)(p.Y / Cell), 0, Rows - 1) * Columns + Math.Clamp((int)(p.X / Cell), 0, Columns - 1);

    static int Key(Pose pose) =>
        Place(pose.Point) * Headings + ((int)MathF.Floor(pose.Heading / MathF.Tau * Headings + 0.5f) % Headings + Headings) % Headings;

    static (float, float, float)[] Trace(List<Pose> poses, int index, Vector2 to)
    {
        var way = new List<(float, float, float)> { (to.X, to.Y, 0) };
        for (index = poses[index].Before; index >= 0; index = poses[index].Before)
            way.Add((poses[index].Point.X, poses[index].Point.Y, 30));
        way.Reverse();
        return [.. way];
    }
}
