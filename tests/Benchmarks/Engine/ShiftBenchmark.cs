/*
 * Measures what it costs to move a whole physics scene when the floating origin shifts, and what
 * the following step costs. Run lays out ground and cars, lets them settle and then calls Shift
 * repeatedly, which moves the scene back and forth instead of ever further away.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Benchmarks.Engine;

/// <summary>The origin moves under 16 ground chunks of 2,000 triangles and 32 cars.</summary>
static class ShiftBenchmark
{
    public static void Run()
    {
        GameLoop.Begin();
        var ground = new SceneObject("ground");
        // A grid of four by four. The 64 m between chunks equal the 32 cells of 2 m in AddChunk,
        // so the two must change together for the edges to meet.
        for (int i = 0; i < 16; i++) AddChunk(ground, i % 4 * 64, i / 4 * 64);
        var cars = new List<SceneObject>();
        for (int i = 0; i < 32; i++)
        {
            var car = new SceneObject("car");
            car.Transform.Position = new(i % 8 * 6 + 5, 1, i / 8 * 8 + 5);
            car.Add<Rigidbody>().Mass = 1400;
            car.Add<BoxCollider>().Size = new(1.8f, 1, 4.4f);
            cars.Add(car);
        }
        // One simulated second, in which the cars drop from their starting height onto the ground.
        for (int i = 0; i < 60; i++) GameLoop.Step(1f / 60);

        float side = 256;
        void Shift()
        {
            // Flips the sign at each call: first -256, then 256, so two calls cancel out.
            var distance = new Vector3(side = -side, 0, 0);
            PhysicsWorld.Shift(distance, () =>
            {
                ground.Transform.Position -= distance;
                foreach (var car in cars) car.Transform.Position -= distance;
            });
        }
        Measure.Tell("shifting the floating origin", Measure.Median(Shift), "µs", 100);
        double still = Measure.Median(() => GameLoop.Step(1f / 60)), shifted = Measure.Median(() => { Shift(); GameLoop.Step(1f / 60); });
        Measure.Tell($"extra cost of the next frame (usually {still:0} µs)", shifted - still, "µs", 100);
        Measure.Tell("allocated per frame", Measure.Garbage(() => GameLoop.Step(1f / 60)), "bytes", 0);
    }

    static void AddChunk(SceneObject parent, float x, float z)
    {
        const int cells = 32;
        var vertices = new List<Vector3>();
        var indices = new List<int>();
        for (int k = 0; k <= cells; k++)
            for (int i = 0; i <= cells; i++)
            {
                vertices.Add(new(x + i * 2, MathF.Sin(i + k) * 0.05f, z + k * 2));
                // Here a is the vertex itself and b its neighbour in the next row, 33 further on.
                // The first cell gives the triangles 0, 33, 1 and 1, 33, 34. The last row and
                // column only close cells, which leaves 32 * 32 * 2 = 2048 triangles.
                int a = k * (cells + 1) + i, b = a + cells + 1;
                if (i < cells && k < cells) indices.AddRange([a, b, a + 1, a + 1, b, b + 1]);
            }
        new SceneObject("chunk", parent).Add<MeshCollider>(chunk => chunk.Mesh = new(vertices.ToArray(), indices.ToArray()));
    }
}
