/*
 * Tests three developer tools without a screen: a benchmark that alternates two objects, a manager
 * that switches between setups, and a component that makes ground from anchors. The constructor
 * begins the game loop anew for each case, and Live moves time on in steps of 0.1 s, which is why
 * both frame rates are expected at 10.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Game.Foundation.DeveloperTools;

namespace Kestrava.Game.Tests.Foundation;

public sealed class DeveloperToolTests
{
    public DeveloperToolTests() => GameLoop.Begin();

    static void Live(float seconds)
    {
        // Half a step is taken off the target, so that rounding in the sum cannot add or lose a
        // step: Live(5) makes 50 steps, Live(0.1f) makes one.
        for (float lived = 0; lived < seconds - 0.05f; lived += 0.1f) GameLoop.Step(0.1f);
    }

    [Fact]
    public void The_benchmark_shows_two_objects_in_turn_and_reports_the_result()
    {
        SceneObject a = new("A"), b = new("B");
        var text = Canvas.New("result").Area.Child<Text>();
        new SceneObject("bench").Add<PerformanceBenchmark>(bench =>
            (bench.objectA, bench.objectB, bench.resultText, bench.testDuration, bench.totalCycles) = (a, b, text, 5, 1));
        // The checks fall at 19, 22, 27 and 33 s in total: first both objects are shown, then only
        // A, then only B, and then the single cycle is over.
        Live(19);
        Assert.Equal((true, true), (a.IsActive, b.IsActive));
        Live(3);
        Assert.Equal((true, false), (a.IsActive, b.IsActive));
        Live(5);
        Assert.Equal((false, true), (a.IsActive, b.IsActive));
        Live(6);
        Assert.Equal((true, false), (a.IsActive, b.IsActive));
        Assert.StartsWith("BENCHMARK COMPLETE", text.Content);
        Assert.Contains("FPS: 10.0", text.Content);
    }

    [Fact]
    public void A_key_cycles_through_the_performance_test_setups()
    {
        SceneObject cars = new("cars"), lamps = new("lamps");
        var costs = new SceneObject("costs").Add<PerformanceTestManager>();
        Live(0.1f);
        Assert.Contains("None", costs.performanceText!.Content);
        costs.setups =
        [
            new() { setupName = "cars", objectsToDisable = [lamps] },
            new() { setupName = "lamps", objectsToEnable = [lamps], objectsToDisable = [cars] },
        ];
        // The first setup does not mention the cars, so they stay as they were.
        costs.ApplySetup(0);
        Assert.Equal((true, false), (cars.IsActive, lamps.IsActive));
        Devices.ReportKey(Key.F1, true);
        Live(1.2f);
        Assert.Equal((false, true), (cars.IsActive, lamps.IsActive));
        Assert.Equal(10, costs._fps, 0.1f);
        Assert.Contains("<b>GPU:</b> N/A", costs.performanceText.Content); // nothing is drawn here
    }

    /// <summary>
    /// The first number is the expected count of triangles, two fewer than the corners. The first
    /// outline crosses itself in the order given, so the corners must be sorted. Two corners
    /// enclose nothing.
    /// </summary>
    [Theory] // x and z of the corners, as they were placed
    [InlineData(2, 0, 0, 4, 4, 0, 4, 4, 0)]
    [InlineData(3, 0, 0, 8, 0, 8, 8, 0, 8, 3, 4)] // one that points inwards
    [InlineData(0, 0, 0, 4, 4)]
    public void Generated_ground_fills_the_area_between_its_anchors_and_faces_up(int triangles, params int[] corners)
    {
        var ground = Templates.Build(() =>
        {
            var top = new SceneObject("ground");
            for (int i = 0; i < corners.Length; i += 2)
            {
                var corner = new SceneObject("corner", top);
                corner.Transform.LocalPosition = new(corners[i], 0, corners[i + 1]);
                corner.Add<Anchor>();
            }
            top.Add<GroundMaker>();
            return top;
        });
        var shown = ground.Get<MeshRenderer>();
        Assert.Equal(triangles, shown == null ? 0 : shown.Mesh!.Triangles);
        for (int i = 0; i < triangles * 3; i += 3)
        {
            var (a, b, c) = (At(i), At(i + 1), At(i + 2));
            // Y is positive only if the winding faces up, and a triangle without area fails too.
            Assert.True(Vector3.Cross(b - a, c - a).Y > 0);
        }

        Vector3 At(int index) => shown!.Mesh!.Vertices[shown.Mesh.Indices[index]].Position;
    }
}
