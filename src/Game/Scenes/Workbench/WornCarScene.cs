/*
 * Shows one car with parts fitted all over and logs how many draw calls it takes. The four scenes
 * share Build and differ in the hour and the place of the eye. Build makes sky, ground, camera and
 * car, and leaves the rest to Dresser, which fits the parts once the scene starts and then counts.
 * The count compares a frame with the car to one without it, so nothing else in the picture may
 * change in between.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>A real car with something fitted in every place, seen from the front, from behind and from afar, by day and by night.</summary>
public static class WornCarScene
{
    public static void Register()
    {
        SceneLoader.Register("Worn Car", static () => Build(hour: 16.5f, new(-4.2f, 1.5f, 5.4f)));
        SceneLoader.Register("Worn Car Behind", static () => Build(hour: 16.5f, new(3.6f, 1.7f, -5.6f)));
        SceneLoader.Register("Worn Car Far", static () => Build(hour: 16.5f, new(-40, 12, 50)));
        SceneLoader.Register("Worn Night Car", static () => Build(hour: 23, new(-4.2f, 1.5f, 5.4f)));
    }

    static void Build(float hour, Vector3 eye)
    {
        GameState.IsInMenu = true;
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        var content = new GameContent();
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(holder => holder.content = content);
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        var ground = new SceneObject("ground");
        // Half of the box's thickness, so that the car stands on a plain at height 0.
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<MeshRenderer>().Mesh = Solids.Box(new(400, 1, 400), Surface.Asphalt);
        ground.Add<BoxCollider>().Size = new(400, 1, 400);
        var camera = new SceneObject("camera");
        // The direction goes from the eye to a point 0.6 m above the origin, about the middle of
        // the car's body.
        camera.Transform.SetPose(eye, Maths.LookRotation(new Vector3(0, 0.6f, 0) - eye));
        // From afar the angle is narrowed to keep the car large enough to see: the far eye is
        // about 65 m away, where 8 degrees take in some 9 m; the near ones are about 7 m away.
        camera.Add<Camera>().FieldOfView = eye.Length() > 20 ? 8 : 42;
        CarTemplate.Register(content.Cars);
        content.Cars.TryGetCarById("hothatch", out var model);
        var car = CarTemplate.Build(model!, CarChassis.Of(model!));
        // The dresser has an object of its own because it switches the car off while counting, and
        // its routine must go on to switch it on again.
        new SceneObject("dresser").Add<Dresser>(dresser => dresser.Car = car.Get<CarManager>()!);
    }

    /// <summary>One part of every kind.</summary>
    public static void WearEverything(CarValuesManager values)
    {
        (values.FrontBumperId, values.RearBumperId, values.SideSkirtId, values.FenderId) = (2, 2, 2, 1);
        // Both axles get the rear wheel's values with another rim, so what the front wheel had
        // before is replaced as a whole.
        values.FrontWheel = values.RearWheel = values.RearWheel with { rimId = 15 };
        (values.SpoilerId, values.ExhaustId, values.TowbarId, values.FrontHoodId, values.HeadHoodId) = (2, 3, 0, 0, 1);
        (values.BrakeDiscId, values.BrakeCaliperId) = (5, 3);
        (values.StrobeLightId, values.StrobeGroupMask, values.StrobeLightColor) = (1, 3, new(1, 0.55f, 0.1f, 1));
        (values.NeonLightId, values.NeonLightColor, values.FlagId) = (0, new(0.3f, 1, 0.2f, 1), 12);
        values.SetLicensePlateTemplate(2);
    }

    sealed class Dresser : Component
    {
        [Needed] public CarManager Car = null!;

        protected override void Started()
        {
            var values = Car.carValuesManager;
            // The values are initialised first, so that the parts are fitted to a car that is
            // ready for them.
            values.InitializeCar();
            WearEverything(values);
            StartRoutine(CountDrawCalls());
        }

        /// <summary>Counts only the picture itself, without shadows, once with the car and once without it.</summary>
        IEnumerator<Wait> CountDrawCalls()
        {
            yield return Wait.RealSeconds(6); // by then all parts are loaded and joined
            // Shadows draw the same things again and would swell the count.
            DrawingSettings.Shadows = false;
            // One wait moves past the frame in which the setting changed, the next to the end of a
            // frame drawn wholly with it. The same pair follows after the car is hidden.
            yield return Wait.NextFrame;
            yield return Wait.EndOfFrame;
            int all = Renderer.DrawCalls;
            Car.Object.SetActive(false);
            yield return Wait.NextFrame;
            yield return Wait.EndOfFrame;
            // The counter now holds the frame without the car: with 240 calls before and 150 now,
            // the car takes 90 of 240.
            Log.Info($"The car takes {all - Renderer.DrawCalls} of {all} draw calls");
            Car.Object.SetActive(true);
            // The setting is shared by the whole program, so it is switched back on after
            // counting.
            DrawingSettings.Shadows = true;
        }
    }
}
