using System.Numerics;
using Kestrava.Baker.Cars.Designs;

namespace Kestrava.Baker.Cars.Wheels;

/// <summary>The parts of wheels that all cars share. Rims and tyres look to the left, discs and calipers to the right.</summary>
static class WheelParts
{
    public const float RimRadius = 19 * 0.0254f / 2, HalfWidth = 0.230f / 2;

    // between these heights of its sidewall a tyre is blended
    const float LowestSidewall = 0.023f, TallestSidewall = 0.184f;

    static readonly Matrix4x4 toTheLeft = Matrix4x4.CreateRotationY(MathF.PI);

    public static IEnumerable<(string Name, Func<int, Shapes.MeshBuilder> Build)> All()
    {
        yield return ("Tire", level => Turned(Tyres.Build(LowestSidewall, level)));
        yield return ("Tire_tall", level => Turned(Tyres.Build(TallestSidewall, level)));
        for (int i = 0; i < RimDesign.All.Length; i++)
        {
            var design = RimDesign.All[i];
            yield return ($"rim_{i}", level => Turned(Rims.Build(design, level)));
        }
        foreach (var pattern in Enum.GetValues<DiscPattern>())
            yield return ($"disc_{(int)pattern}", level => Brakes.BuildDisc(pattern, level));
        for (int i = 0; i < 5; i++)
        {
            int pistons = i == 0 ? 1 : i * 2;
            yield return ($"caliper_{i}", level => Brakes.BuildCaliper(pistons, level));
        }
    }

    static Shapes.MeshBuilder Turned(Shapes.MeshBuilder mesh)
    {
        var turned = new Shapes.MeshBuilder();
        turned.Append(mesh, toTheLeft);
        return turned;
    }
}
