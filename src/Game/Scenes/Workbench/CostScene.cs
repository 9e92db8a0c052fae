/*
 * Builds two test yards in which the cost of drawing can be measured. Register ties each to a
 * scene name, and nothing is built until that scene is loaded. Both start with BuildYard for sky,
 * ground and camera, and then park cars in groups. The measuring components switch whole groups on
 * and off, so whatever is to be measured must hang under the right group.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation.DeveloperTools;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>
/// Shows how much time things add to a frame. <c>--scene Costs</c> steps through the contents of a yard with F1; <c>--scene "Costs compared"</c> shows a
/// plain car and a dressed one in turn.
/// </summary>
public static class CostScene
{
    const int Cars = 12, AcrossYard = 4;
    const float Spacing = 6; // m

    public static void Register()
    {
        SceneLoader.Register("Costs", BuildSetups);
        SceneLoader.Register("Costs compared", BuildComparison);
    }

    static void BuildSetups()
    {
        BuildYard(hour: 21);
        SceneObject one = new("one car"), many = new("cars"), lamps = new("lamps");
        Park(one, 0);
        // Starts at 1 because place 0 is taken by the single car, which belongs to its own group.
        // Together the two groups make 12 cars.
        for (int i = 1; i < Cars; i++) Park(many, i);
        for (int i = 0; i < Cars; i++)
        {
            var lamp = new SceneObject("lamp", lamps);
            // Each lamp hangs 5 m up, half a spacing beside its car: for car 5, which stands at
            // (6, 0, 6), that is (9, 5, 6).
            lamp.Transform.SetPose(PlaceOf(i) + new Vector3(Spacing / 2, 5, 0), Maths.Euler(90, 0, 0));
            lamp.Add<Lamp>().Range = 20;
        }
        // Each setup differs from the one before by a single group, so the difference between
        // their times is the cost of that group. The groups left out are named as disabled, or
        // they would stay on from another setup.
        new SceneObject("figures").Add<PerformanceTestManager>(costs => costs.setups =
        [
            new() { setupName = "Empty yard", objectsToDisable = [one, many, lamps] },
            new() { setupName = "One car", objectsToEnable = [one], objectsToDisable = [many, lamps] },
            new() { setupName = $"{Cars} cars", objectsToEnable = [one, many], objectsToDisable = [lamps] },
            new() { setupName = $"{Cars} cars under lamps", objectsToEnable = [one, many, lamps] },
        ]);
    }

    static void BuildComparison()
    {
        BuildYard(hour: 16);
        SceneObject plain = new("Plain"), dressed = new("Dressed");
        // Both cars stand on the same spot, so that they are seen from the same angle when shown
        // in turn.
        Park(plain, 0);
        Park(dressed, 0, new() { Rim = 13, Spoiler = 0, Exhaust = 1, FrontHood = 2, Strobe = 1, Neon = 1, Flag = "US_flag" });
        var result = Canvas.New("Result").Area.Child<Text>();
        result.Area.Hang(new(0, 1), 420, 260, x: 16, y: 16);
        (result.Align, result.AlignDown) = (0, 0);
        new SceneObject("comparison").Add<PerformanceBenchmark>(costs => (costs.objectA, costs.objectB, costs.resultText) = (plain, dressed, result));
    }

    static void BuildYard(float hour)
    {
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        // The outline leaves room around the cars, which stand between 0 and 18 m across and 0 and
        // 12 m deep, and also lies under the camera.
        LayGround([new(-14, 0, -10), new(-14, 0, 22), new(8, 0, 30), new(22, 0, 22), new(22, 0, -10)]);
        var eye = new SceneObject("camera");
        eye.Transform.SetPose(new(-9, 4.5f, -9), Maths.Euler(14, 42, 0));
        eye.Add<Camera>();
    }

    static void LayGround(Vector3[] corners)
    {
        var ground = new SceneObject("ground");
        foreach (var corner in corners)
        {
            var anchor = new SceneObject("corner", ground);
            anchor.Transform.LocalPosition = corner;
            anchor.Add<Anchor>();
        }
        // Added only when the corner anchors are in place below it.
        ground.Add<GroundMaker>();
    }

    /// <summary>
    /// Fills rows of four, with whole-number division giving the row: car 11 is in column 3 of row
    /// 2, at (18, 0, 12).
    /// </summary>
    static Vector3 PlaceOf(int car) => new(car % AcrossYard * Spacing, 0, car / AcrossYard * Spacing);

    static void Park(SceneObject group, int place, CarDress? dress = null)
    {
        var car = ShowCar.Build("muscle", lit: true, dress: dress);
        car.SetParent(group);
        car.Transform.Position = PlaceOf(place);
    }
}
