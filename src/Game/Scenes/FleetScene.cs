/*
 * Shows the car catalogue in three scenes that differ in the hour. Build sets up sky, ground and
 * camera, and FleetParade then runs a routine that builds a car, views it from each side and
 * destroys it before the next. If SheetFile is set, each view is also copied into one large
 * bitmap, which is saved as a PNG before the game quits. SheetFile is read when the routine begins
 * and again when the file is created, so set it before the scene loads and leave it alone.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation.Catalogues;
using SkiaSharp;

namespace Kestrava.Game.Scenes;

/// <summary>Every car from three sides, one after the other, at three hours of the day: for looking at shapes and paint.</summary>
public static class FleetScene
{
    /// <summary>Where the whole fleet is drawn on one sheet, a row for each car; the game quits then. None: the cars just change.</summary>
    public static string? SheetFile { get; set; }

    /// <summary>
    /// Only registers the scenes; Build runs when one of them is loaded.
    /// </summary>
    public static void Register()
    {
        SceneLoader.Register("Fleet", () => Build(hour: 16.5f));
        SceneLoader.Register("Golden Fleet", () => Build(hour: 19.1f));
        SceneLoader.Register("Night Fleet", () => Build(hour: 23));
    }

    static void Build(float hour)
    {
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        var ground = new SceneObject("ground");
        // Half the height of the box, which puts its top at height 0.
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<MeshRenderer>().Mesh = Solids.Box(new(400, 1, 400), Surface.Asphalt);
        // Of the registered hours, only 23 is past 20, so the other two scenes get no lamps.
        bool isDark = hour > 20;
        if (isDark) HangLamps();
        var eye = new SceneObject("camera");
        // LookAtCar chooses its distance to suit this narrow angle; change the two together.
        eye.Add<Camera>().FieldOfView = 24;
        eye.Add<FleetParade>().IsDark = isDark;
    }

    static void HangLamps()
    {
        // The sign flips x and z together, so the lamps stand at opposite corners, (-5, 6, -4) and
        // (5, 6, 4). Each looks along its negated position, towards the origin.
        foreach (int side in (ReadOnlySpan<int>)[-1, 1])
        {
            var lamp = new SceneObject("lamp");
            lamp.Transform.SetPose(new(side * 5, 6, side * 4), Maths.LookRotation(new(-side * 5, -6, -side * 4)));
            lamp.Add<Lamp>(light => (light.Color, light.Strength, light.Range) = (new(1, 0.74f, 0.45f), 6, 20));
        }
    }

    /// <summary>Shows one car after the other, from the front at an angle, from the front and from behind.</summary>
    sealed class FleetParade : Component
    {
        static readonly float[] sides = [150, 180, 25]; // degrees, from behind the car to the right
        /// <summary>
        /// The short wait is for the sheet, the long one for a person watching.
        /// </summary>
        const float Settling = 0.3f, Watching = 2;      // s

        public bool IsDark;

        protected override void Started() => StartRoutine(Show());

        IEnumerator<Wait> Show()
        {
            string[] cars = [.. new GameContent().Cars.Cars.Select(car => car!.carId)];
            // One column for each side and one row for each car: 10 cars in a window of 1280 x 720
            // need 3840 x 7200 pixels.
            using var sheet = SheetFile is null ? null : new SKBitmap(Renderer.Width * sides.Length, Renderer.Height * cars.Length);
            using var canvas = sheet is null ? null : new SKCanvas(sheet);
            for (int row = 0; row < cars.Length; row++)
            {
                var car = ShowCar.Build(cars[row], lit: IsDark);
                for (int column = 0; column < sides.Length; column++)
                {
                    LookAtCar(CarContent.Car(cars[row]), sides[column]);
                    yield return Wait.RealSeconds(canvas is null ? Watching : Settling);
                    // The window is read only once the frame with the new view has been drawn.
                    yield return Wait.EndOfFrame;
                    if (canvas is null) continue;
                    using var picture = Renderer.ReadWindow();
                    // Row 1, column 2 of that example lands at (2560, 720). If no picture could be
                    // read, its cell stays empty.
                    if (picture is not null) canvas.DrawBitmap(picture, new SKPoint(column * Renderer.Width, row * Renderer.Height), SKSamplingOptions.Default);
                }
                car.Destroy();
            }
            if (sheet is null) yield break;
            canvas!.Flush();
            // The block closes the file before the game is told to quit.
            using (var file = File.Create(SheetFile!)) sheet.Encode(file, SKEncodedImageFormat.Png, 100);
            GameLoop.Quit();
        }

        void LookAtCar(CarModel car, float side)
        {
            var middle = (car.Low + car.High) / 2;
            // Scales with the diagonal of the car's bounds, so that large and small cars fill the
            // picture alike. A car of 2 x 1.4 x 4.5 has a diagonal of about 5.1 and is seen from
            // about 7.2 away.
            float distance = (car.High - car.Low).Length() * 1.4f;
            // At 0 degrees the eye is behind the car, along negative z, and slightly above its
            // middle; the angle swings it around.
            var from = middle + Vector3.Transform(new(0, distance * 0.13f, -distance), Maths.Euler(0, side, 0));
            Transform.SetPose(from, Maths.LookRotation(middle - from));
        }
    }
}
