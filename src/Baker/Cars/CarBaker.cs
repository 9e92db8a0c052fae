/*
 * Bakes the car models and the things that cars share, as two separate steps. The first builds
 * each design of the fleet and writes its body apart from its exchangeable parts; the second
 * writes flags, plates, paint patterns, dashboard digits, wheels and fittings. Both work through
 * their models in parallel, so the loop bodies must not share state without a guard.
 */
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Cars.Fittings;
using Kestrava.Baker.Cars.Wheels;
using Kestrava.Baker.Surfaces;
using Kestrava.Game.CarLooks.Dashboard;
using SkiaSharp;

namespace Kestrava.Baker.Cars;

/// <summary>Writes the files of all cars and of the parts that they share.</summary>
static class CarBaker
{
    static readonly string[] inputs =
    [
        "content/cars", "src/Baker/Cars", "src/Baker/Shapes", "src/Game/CarLooks/CarFile.cs", "src/Game/CarLooks/CarModel.cs", "src/Game/CarLooks/CarPart.cs",
        "src/Game/CarLooks/CarMaterial.cs", "src/Game/CarLooks/PaintSheet.cs", "src/Game/CarLooks/PartName.cs",
        "src/Engine/Drawing/Mesh.cs", "src/Engine/Drawing/Vertex.cs", "src/Engine/Drawing/Surface.cs",
    ];

    /// <summary>
    /// Static fields are set in the order they are written, so these must stay below inputs or they
    /// would receive null.
    /// </summary>
    public static readonly BakeStep Cars = new("cars", BakeCars, inputs), Parts = new("parts", BakeParts, inputs);

    /// <summary>One file for each car, and one for each of its parts that players change.</summary>
    static void BakeCars(BakeOutput output)
    {
        int done = 0;
        Parallel.ForEach(Fleet.All, design =>
        {
            var (car, kits) = CarFactory.Build(design);
            var standard = car.Parts.Where(part => PartName.Slots.Contains(part.Name)).ToArray();
            // The exchangeable parts leave the car before it is written, so they are stored only
            // in files of their own.
            car.Parts = [.. car.Parts.Except(standard)];
            // Variant 0 is the standard set, because it is put in front; the kits follow from 1 in
            // their order.
            foreach (var (variant, parts) in kits.Prepend(standard).Index())
                foreach (var part in parts)
                    output.Write($"{car.Id}/{part.Name.Replace(' ', '_')}_{variant}.part", file => CarFile.Write(file, part));
            output.Write($"{car.Id}.car", file => CarFile.Write(file, car));
            // Loops finish in any order, so the atomic counter reports how many cars are done, not
            // which one.
            output.Report(Interlocked.Increment(ref done), Fleet.All.Length);
        });
    }

    /// <summary>Wheels, brakes, accessories that fit the sockets of every car, and the pictures on flags, plates and paint.</summary>
    static void BakeParts(BakeOutput output)
    {
        FlagPictures.Write(output);
        PlatePictures.Write(output);
        PaintPatterns.Write(output);
        output.WritePicture("dash/digits.png", DashDigits.Signs.Length * 64, 96, DrawDigits);
        Parallel.ForEach(WheelParts.All().Concat(Fitting.All()), shared =>
        {
            // A shared part is built anew for each level of detail, from 0 up to LevelCount - 1.
            var part = new CarPart
            {
                Name = shared.Name,
                Levels = [.. Enumerable.Range(0, CarPart.LevelCount).Select(level => shared.Build(level).ToMesh(shared.Name, CarMaterial.Of))],
            };
            output.Write($"{shared.Name}.part", file => CarFile.Write(file, part));
        });
    }

    static void DrawDigits(Artist artist)
    {
        artist.Canvas.Clear(SKColors.Black);
        // Each sign has a cell 64 pixels wide, in the order of Signs: the third covers 128 to 192
        // and is placed at 160.
        for (int i = 0; i < DashDigits.Signs.Length; i++) artist.Write(DashDigits.Signs[i].ToString(), i * 64 + 32, 82, 60, 92, SKColors.White);
    }
}
