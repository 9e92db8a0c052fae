using Kestrava.Baker.World.Planning;

namespace Kestrava.Baker.World.Land;

/// <summary>
/// Running water wears the land down: each point sinks towards the neighbour it drains to, faster where more land
/// drains through it. Valleys branch like real ones, and nothing but the sea is left without an outlet.
/// </summary>
public sealed class Erosion
{
    const float Strength = 0.006f;
    const float AreaExponent = 0.45f;
    const float SpringCells = 8;    // with more land than this above it, water runs in a bed; with less it seeps away
    const float SoilCreep = 0.07f;  // share of the neighbours' mean taken over each round: rounds the ridges

    static readonly Noise Chance = new(Plan.Seed + 2);

    readonly HeightField land;
    readonly int[] receiver;   // the point that each point drains to; -1 in the sea
    readonly int[] order;      // from the coast upwards
    readonly float[] filled;
    readonly bool[] seen;
    int count;

    /// <summary>Square metres that drain through each point, after the last round.</summary>
    public readonly float[] Catchment;

    public Erosion(HeightField land)
    {
        this.land = land;
        int size = land.Heights.Length;
        receiver = new int[size];
        order = new int[size];
        filled = new float[size];
        seen = new bool[size];
        Catchment = new float[size];
    }

    public int ReceiverOf(int point) => receiver[point];

    public void Run(int rounds)
    {
        for (int round = 0; round < rounds; round++)
        {
            FindDrainage(round + 1);
            GatherWater();
            WearDown();
            Soften(SoilCreep);
        }
        // Beds that run diagonally across the grid would be cut off by the corners between them.
        Soften(0.5f);
        Soften(0.5f);
        FindDrainage(0);
        GatherWater();
    }

    // The points around one, and how far away each is in cells.
    int Around(int point, Span<(int Point, float Away)> found)
    {
        int column = point % land.Columns, row = point / land.Columns, n = 0;
        for (int z = Math.Max(row - 1, 0); z <= Math.Min(row + 1, land.Rows - 1); z++)
            for (int x = Math.Max(column - 1, 0); x <= Math.Min(column + 1, land.Columns - 1); x++)
                if (x != column || z != row) found[n++] = (z * land.Columns + x, x != column && z != row ? 1.4142f : 1);
        return n;
    }

    // Flood the land from the sea upwards; basins fill to their rim, so that every point finds a way out.
    void FindDrainage(int round)
    {
        float[] heights = land.Heights;
        var queue = new PriorityQueue<int, float>(heights.Length / 8);
        Span<(int Point, float Away)> around = stackalloc (int, float)[8];
        count = 0;
        for (int i = 0; i < heights.Length; i++)
        {
            receiver[i] = -1;
            filled[i] = heights[i];
            seen[i] = heights[i] <= 0;
            if (seen[i]) queue.Enqueue(i, heights[i]);
        }
        while (queue.TryDequeue(out int point, out _))
        {
            if (heights[point] > 0) order[count++] = point;
            foreach (var (other, _) in around[..Around(point, around)])
            {
                if (seen[other]) continue;
                seen[other] = true;
                filled[other] = Math.Max(heights[other], filled[point] + 0.002f);
                receiver[other] = point;
                queue.Enqueue(other, filled[other]);
            }
        }
        // Outside basins water takes the steepest way, not the way the flood came. A little randomness in every round keeps the valleys from following the
        // eight directions of the grid.
        Parallel.For(0, count, i =>
        {
            Span<(int Point, float Away)> near = stackalloc (int, float)[8];
            int point = order[i];
            float steepest = 0f;
            foreach (var (other, away) in near[..Around(point, near)])
            {
                float fall = (filled[point] - filled[other]) / away;
                if (round > 0) fall *= 0.4f + Chance.Cell(point * 9 + (other - point) % 7, round);
                if (fall > steepest) (steepest, receiver[point]) = (fall, other);
            }
        });
    }

    void GatherWater()
    {
        Array.Fill(Catchment, land.Cell * land.Cell);
        for (int i = count - 1; i >= 0; i--) Catchment[receiver[order[i]]] += Catchment[order[i]];
    }

    void WearDown()
    {
        float[] heights = land.Heights;
        for (int i = 0; i < count; i++)
        {
            int point = order[i], to = receiver[point];
            float bed = Math.Max(heights[to], 0);
            if (heights[point] <= bed) continue;
            var hard = Plan.HardRock;
            float rock = Geometry.SmoothStep(hard.Radius, hard.Radius * 0.6f,
                System.Numerics.Vector2.Distance(land.Position(point % land.Columns, point / land.Columns), new(hard.X, hard.Z)));
            float wear = (1 - 0.93f * rock) * Strength * MathF.Pow(Math.Max(Catchment[point] - SpringCells * land.Cell * land.Cell, 0),
                AreaExponent) / land.Cell * 8;
            heights[point] = (heights[point] + wear * bed) / (1 + wear);
        }
    }

    void Soften(float share)
    {
        float[] heights = land.Heights;
        int width = land.Columns;
        float[] before = (float[])heights.Clone();
        Parallel.For(1, land.Rows - 1, row =>
        {
            for (int i = row * width + 1; i < row * width + width - 1; i++)
                if (before[i] > 0)
                    heights[i] += share * ((before[i - 1] + before[i + 1] + before[i - width] + before[i + width]) / 4 - before[i]);
        });
    }
}
