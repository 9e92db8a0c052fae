using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Cars.Wheels;

namespace Kestrava.Baker.Cars;

/// <summary>Writes the files of all cars and of the parts that they share.</summary>
static class CarBaker
{
    /// <summary>One file for each car, and one for each of its parts that players change.</summary>
    public static void BakeCars(BakeOutput output)
    {
        int done = 0;
        Parallel.ForEach(Fleet.All, design =>
        {
            var car = CarFactory.Build(design);
            foreach (var part in car.Parts.Where(part => PartName.Slots.Contains(part.Name)))
                output.Write($"{car.Id}/{part.Name.Replace(' ', '_')}_0.part", file => CarFile.Write(file, part));
            car.Parts = [.. car.Parts.Where(part => !PartName.Slots.Contains(part.Name))];
            output.Write($"{car.Id}.car", file => CarFile.Write(file, car));
            output.Report(Interlocked.Increment(ref done), Fleet.All.Length);
        });
    }

    /// <summary>Wheels, brakes and whatever else fits every car.</summary>
    public static void BakeParts(BakeOutput output) => Parallel.ForEach(WheelParts.All(), shared =>
    {
        var part = new CarPart
        {
            Name = shared.Name,
            Levels = [.. Enumerable.Range(0, CarPart.LevelCount).Select(level => shared.Build(level).ToMesh(shared.Name, CarMaterial.Of))],
        };
        output.Write($"{shared.Name}.part", file => CarFile.Write(file, part));
    });
}
