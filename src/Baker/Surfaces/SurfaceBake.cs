/*
 * Bakes the grains of surfaces into one file. Step ties Make to an output folder and a list of
 * source paths. Make has Draw paint a layer for each value of Grain, several at a time, then
 * writes the layers one after another. A layer's place in the file is the rank of its Grain among
 * the sorted values, so renumbering the enum moves layers.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Surfaces;

/// <summary>Makes the texture that gives all surfaces their grain, one layer for each <see cref="Grain"/>.</summary>
public static class SurfaceBake
{
    public static readonly BakeStep Step = new(GrainTexture.Folder, Make, "src/Baker/Surfaces", "src/Baker/World/Planning/PlanPlaces.cs",
        "src/Baker/World/Roads/Signposts.cs", "src/Engine/Drawing/GrainTexture.cs", "src/Game/CarLooks/Dashboard/DriversDials.cs");

    static void Make(BakeOutput output)
    {
        var grains = Enum.GetValues<Grain>();
        byte[][] layers = new byte[grains.Length][];
        // Tasks finish in any order, but each fills only the slot of its own index, so no lock is
        // needed and the file keeps its order. If a painter throws, the write below is not
        // reached.
        Parallel.For(0, grains.Length, i => layers[i] = Draw(grains[i]));
        output.Write(GrainTexture.FileName, file => Array.ForEach(layers, file.Write));
    }

    /// <summary>
    /// A new Grain without an arm here still compiles and fails only when it is baked.
    /// </summary>
    static byte[] Draw(Grain grain) => grain switch
    {
        Grain.Asphalt => Grains.Asphalt(),
        Grain.Slabs => Grains.Slabs(),
        Grain.Plaster => Grains.Plaster(),
        Grain.Mesh => Grains.Mesh(),
        Grain.Tiles => Grains.Tiles(),
        Grain.Bark => Grains.Bark(),
        Grain.Weave => Grains.Weave(),
        Grain.Wear => Grains.Wear(),
        Grain.Meadow => Grains.Meadow(),
        Grain.Rock => Grains.Rock(),
        Grain.Waves => Grains.Waves(),
        Grain.Brick => Grains.Brick(),
        Grain.Ribs => Grains.Ribs(),
        Grain.Twig => Foliage.Twig(),
        Grain.Bough => Foliage.Bough(),
        Grain.Frond => Foliage.Frond(),
        Grain.People => Foliage.People(),
        Grain.Plate => CarPictures.Plate(),
        Grain.Screen => CarPictures.Screen(),
        Grain.Signs => Signs.Traffic(),
        Grain.Boards => Signs.Boards(),
        Grain.Names => Shops.Names(),
        Grain.Posters => Shops.Posters(),
        Grain.Shop => Shops.Goods(),
        Grain.Turf => GroundGrains.Turf(),
        Grain.Soil => GroundGrains.Soil(),
        Grain.Pebbles => GroundGrains.Pebbles(),
        Grain.Sand => GroundGrains.Sand(),
        Grain.Litter => GroundGrains.Litter(),
        Grain.Scree => GroundGrains.Scree(),
        Grain.Shingle => GroundGrains.Shingle(),
        Grain.Furrows => GroundGrains.Furrows(),
        _ => throw new ArgumentOutOfRangeException(nameof(grain), grain, "Nobody draws this grain"),
    };
}
