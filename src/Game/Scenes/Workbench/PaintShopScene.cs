/*
 * Shows one car model many times, once for each paint in a list. ShowFinishes makes that list from
 * the finishes in one colour, ShowPatterns from the patterns in one finish, and both give it to
 * Build. Build sets up the menu state, the catalogues, the ground and the car template before it
 * makes the first car, then places the cars in a grid and fits the camera to the number of rows.
 * Each car carries a Painter, which applies its paint when it starts.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>The same car in every finish, and in every pattern, side by side: each must be easy to tell apart from the others.</summary>
public static class PaintShopScene
{
    const int Columns = 4;
    const float Across = 5.2f, Behind = 7.4f; // metres from car to car

    public static void Register()
    {
        SceneLoader.Register("Finishes", static () => ShowFinishes(hour: 15.5f));
        SceneLoader.Register("Finishes at dusk", static () => ShowFinishes(hour: 19.6f));
        SceneLoader.Register("Finishes at night", static () => ShowFinishes(hour: 23));
        SceneLoader.Register("Patterns", static () => ShowPatterns());
    }

    static void ShowFinishes(float hour)
    {
        var blue = new NetworkColor("#1479C9");
        // Takes the finishes from the enum, so a new one appears without a change here.
        Build(hour, [.. Enum.GetValues<MaterialType>().Select(finish => new PaintData(blue, finish, BaseMaterialType.CustomizableMaterial))]);
    }

    static void ShowPatterns()
    {
        var content = new GameContent();
        // A default colour with an alpha of 0 counts as not set and is replaced by red. The finish
        // is Gloss throughout, so that only the pattern and its colour differ.
        Build(15.5f, [.. content.PaintTextures.textures.Select(pattern => new PaintData(pattern.defaultColor.a > 0 ? pattern.defaultColor : new("#C4262E"),
            MaterialType.Gloss, BaseMaterialType.CustomizableMaterial) { customMaterialId = pattern.id })]);
    }

    static void Build(float hour, PaintData[] paints)
    {
        GameState.IsInMenu = true;
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        var content = new GameContent();
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(holder => holder.content = content);
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        var ground = new SceneObject("ground");
        // The box is 1 high and centred at -0.5, so its top is at 0, where the cars are placed.
        // The collider repeats the size of the mesh; change both together.
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<MeshRenderer>().Mesh = Solids.Box(new(400, 1, 400), Surface.Asphalt);
        ground.Add<BoxCollider>().Size = new(400, 1, 400);
        CarTemplate.Register(content.Cars);
        // The result is not checked, so the catalogue must contain "coupe"; the lines below take
        // the model as present.
        content.Cars.TryGetCarById("coupe", out var model);
        var chassis = CarChassis.Of(model!);
        // Rounds up, so that a row begun counts as a full one: 9 paints give (9 + 3) / 4 = 3 rows.
        int rows = (paints.Length + Columns - 1) / Columns;
        for (int i = 0; i < paints.Length; i++)
        {
            var car = CarTemplate.Build(model!, chassis);
            // Dividing by 2f keeps the fraction and centres the four columns at -7.8, -2.6, 2.6
            // and 7.8. Later rows go towards negative z, away from the camera.
            car.Transform.SetPose(new((i % Columns - (Columns - 1) / 2f) * Across, 0, -(i / Columns) * Behind), Maths.Euler(0, 35, 0));
            car.Add<Painter>(painter => painter.Paint = paints[i]);
            // Applies to the scenes at 19.6 and 23. Each car gets its own lamp, 5 metres up and
            // shifted towards the camera, to light the side that is seen.
            if (hour > 19) HangLamp(car.Transform.Position + new Vector3(-1.6f, 5, 3.4f));
        }
        var camera = new SceneObject("camera");
        // Aims at the middle of the grid and moves up by 1 and back by 2 for each row. With 3 rows
        // the middle is at z = -7.4 and the eye at y = 10.6, z = 15.6.
        Vector3 middle = new(0, 0.4f, -(rows - 1) * Behind / 2), eye = middle + new Vector3(0, 7.2f + rows, 17 + rows * 2);
        camera.Transform.SetPose(eye, Maths.LookRotation(middle - eye));
        camera.Add<Camera>().FieldOfView = 34;
    }

    static void HangLamp(Vector3 place)
    {
        var lamp = new SceneObject("lamp");
        lamp.Transform.SetPose(place, Maths.Euler(90, 0, 0));
        lamp.Add<Lamp>(light => (light.Color, light.Strength, light.Range) = (new(1, 0.78f, 0.52f), 5, 16));
    }

    sealed class Painter : Component
    {
        public PaintData Paint;

        /// <summary>
        /// Needs a CarManager on the same object. The order matters: the car's values are
        /// initialized, then the paint is set, and only then are the visuals refreshed from it.
        /// </summary>
        protected override void Started()
        {
            var hub = Object.Get<CarManager>()!;
            hub.carValuesManager.InitializeCar();
            hub.carValuesManager.SetPaint(0, Paint);
            hub.carPaintManager.ApplyVisualProperties();
        }
    }
}
