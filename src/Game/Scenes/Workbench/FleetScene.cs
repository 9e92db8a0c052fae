/*
 * Shows cars one at a time on a wide asphalt ground and can also put their pictures together into
 * one sheet. Each registered scene calls Build with an hour and, for the dressed ones, a fixed
 * list of cars. Build sets up sky, ground, lamps after dark and a camera, and adds a FleetParade
 * to the camera's object. The parade's routine then builds a car, moves the camera round it and
 * destroys it before the next. SheetFile decides whether it only shows the cars or also writes the
 * sheet and quits, so it must be set before the routine starts.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;
using SkiaSharp;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>Every car from three sides, one after the other, at three hours of the day: for looking at shapes and paint.</summary>
public static class FleetScene
{
    /// <summary>The file for one picture of the whole fleet, with a row for each car; the game then quits. Null: the cars are only shown in turn.</summary>
    public static string? SheetFile { get; set; }

    /// <summary>
    /// Only the builders are stored here; cars and content are made when a scene is loaded.
    /// </summary>
    public static void Register()
    {
        SceneLoader.Register("Fleet", () => Build(hour: 16.5f));
        SceneLoader.Register("Golden Fleet", () => Build(hour: 19.1f));
        SceneLoader.Register("Night Fleet", () => Build(hour: 23));
        SceneLoader.Register("Dressed Fleet", () => Build(hour: 16.5f, dressed));
        SceneLoader.Register("Dressed Night Fleet", () => Build(hour: 23, dressed));
    }

    /// <summary>
    /// Pairs a car's id with what it wears. The order is that of the parade, and so of the rows on
    /// the sheet; whatever a dress does not set keeps its default.
    /// </summary>
    static readonly (string, CarDress?)[] dressed =
    [
        ("hothatch", new() { Rim = 15, Rims = new("#E8E9EA"), Disc = 2, Caliper = 2, Spoiler = 2, Exhaust = 3, HeadHood = 1,
            Strobe = 1, StrobeColor = new("#FF8A1E"), Neon = 0, NeonColor = new("#B4FF1E"), Flag = "FI_flag",
            Plate = "LicensePlate_EU_written", Body = new("#1257B8"), Calipers = new("#F8BC1D") }),
        ("muscle", new() { Rim = 13, Rims = new("#B08A3A"), Disc = 5, Caliper = 3, Spoiler = 0, Exhaust = 1, FrontHood = 2,
            Neon = 1, NeonColor = new("#FF3A10"), Flag = "US_flag", Plate = "LicensePlate_US-2_written", Body = new("#17181B") }),
        ("trackcoupe", new() { Rim = 14, Rims = new("#C8102E"), Disc = 3, Caliper = 4, Spoiler = 5, Exhaust = 4,
            Strobe = 2, StrobeColor = new("#F4FBFF"), Neon = 3, NeonColor = new("#8A2BFF"), Flag = "IT_flag", Plate = "LicensePlate_EU_written" }),
        ("pickup", new() { Rim = 4, Disc = 0, Caliper = 1, Exhaust = 1, Towbar = 1, Lightbar = 0, Strobe = 0, StrobeColor = new("#FFB020"), Neon = 2,
            NeonColor = new("#FF9A1E"), Flag = "CA_flag", Plate = "LicensePlate_US_written", Body = new("#5B2A1C") }),
        ("saloon", new() { Rim = 1, Rims = new("#1B1D20"), Disc = 1, Caliper = 3, Spoiler = 3, Exhaust = 2, FrontHood = 0, Neon = 1, NeonColor = new("#20A0FF"),
            Flag = "JP_flag", Plate = "LicensePlate_JP_written", Body = new("#E6E7E9"), Calipers = new("#D11D18") }),
        ("suv", new() { Rim = 12, Rims = new("#D8D9DB"), Disc = 4, Caliper = 2, Towbar = 0, Lightbar = 1, Exhaust = 1, Neon = 4, NeonColor = new("#14E0A0"),
            Flag = "BR_flag", Plate = "LicensePlate_BR_written", Body = new("#3E4A34") }),
    ];

    static void Build(float hour, (string Car, CarDress? Dress)[]? cars = null)
    {
        new SceneObject("sky").Add<Sky>().TimeOfDay = hour;
        var ground = new SceneObject("ground");
        // Half the height of the box, so that a box centred on its object has its top at height 0,
        // where the cars stand.
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.Add<MeshRenderer>().Mesh = Solids.Box(new(400, 1, 400), Surface.Asphalt);
        // Decides both whether lamps hang and whether the cars are built lit. Of the hours
        // registered above, only 23 counts as dark; 19.1 does not.
        bool isDark = hour > 20;
        if (isDark) HangLamps();
        var eye = new SceneObject("camera");
        eye.Add<Camera>().FieldOfView = 24;
        // Without a list, the parade takes each car of the catalogue, undressed.
        eye.Add<FleetParade>(parade =>
            (parade.IsDark, parade.Cars) = (isDark, cars ?? [.. new GameContent().Cars.Cars.Select(car => (car!.carId, (CarDress?)null))]));
    }

    static void HangLamps()
    {
        // Two lamps hang at opposite corners and point at the origin: for -1 the lamp is at (-5,
        // 6, -4) and looks along (5, -6, 4).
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
        /// The short time is for pictures, where the view only has to settle; the long one is for a
        /// person looking on.
        /// </summary>
        const float Settling = 0.3f, Watching = 2;      // s

        public bool IsDark;
        public (string Id, CarDress? Dress)[] Cars = [];

        protected override void Started() => StartRoutine(Show());

        IEnumerator<Wait> Show()
        {
            // One window-sized cell for each view and car: 6 cars in a window of 1280 by 720 need
            // 3840 by 4320 pixels. Without a file name, sheet and canvas are both null, and the
            // routine checks either of them to tell the two modes apart.
            using var sheet = SheetFile is null ? null : new SKBitmap(Renderer.Width * sides.Length, Renderer.Height * Cars.Length);
            using var canvas = sheet is null ? null : new SKCanvas(sheet);
            for (int row = 0; row < Cars.Length; row++)
            {
                var car = ShowCar.Build(Cars[row].Id, lit: IsDark, dress: Cars[row].Dress);
                for (int column = 0; column < sides.Length; column++)
                {
                    LookAtCar(CarContent.Car(Cars[row].Id), sides[column]);
                    yield return Wait.RealSeconds(canvas is null ? Watching : Settling);
                    // The window is read only once the frame has been drawn, so the picture shows
                    // the new view.
                    yield return Wait.EndOfFrame;
                    if (canvas is null) continue;
                    using var picture = Renderer.ReadWindow();
                    // If no picture could be read, the cell stays empty and the other cells keep
                    // their places.
                    if (picture is not null) canvas.DrawBitmap(picture, new SKPoint(column * Renderer.Width, row * Renderer.Height), SKSamplingOptions.Default);
                }
                // The cars share one spot, so each has to go before the next is built.
                car.Destroy();
            }
            // Without a sheet the parade ends after one round, and the game keeps running.
            if (sheet is null) yield break;
            canvas!.Flush();
            // The braces close the file before the game is told to quit. A file of the same name
            // is overwritten.
            using (var file = File.Create(SheetFile!)) sheet.Encode(file, SKEncodedImageFormat.Png, 100);
            GameLoop.Quit();
        }

        void LookAtCar(CarModel car, float side)
        {
            var middle = (car.Low + car.High) / 2;
            // The distance grows with the car's diagonal, so that small and large cars fill the
            // view alike. A diagonal of 5 m puts the camera 7 m back and 0.91 m above the middle.
            float distance = (car.High - car.Low).Length() * 1.4f;
            var from = middle + Vector3.Transform(new(0, distance * 0.13f, -distance), Maths.Euler(0, side, 0));
            // The parade sits on the camera's object, so moving its own transform moves the
            // camera.
            Transform.SetPose(from, Maths.LookRotation(middle - from));
        }
    }
}
