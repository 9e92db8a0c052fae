/*
 * Checks that listed materials are swapped for simple-lit versions at the lowest shader level and
 * come back above it. Two pieces of static state decide this: the signatures passed to ResetCache
 * and the level passed to SetLevel. A renderer takes part once its object is registered. The
 * constructor lists only the wall material, and Dispose empties the list and returns to the high
 * level, so that the next test starts without swapped materials.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Game.Roadside;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Tests.Settings;

/// <summary>Which materials are replaced by cheaper ones at the lowest shader level.</summary>
public sealed class ShaderDowngradeTests : IDisposable
{
    readonly Material wall = new(Shader.Walls, "wall"), other = new(Shader.Lit, "other");

    public ShaderDowngradeTests()
    {
        GameLoop.Begin();
        List(wall);
    }

    public void Dispose()
    {
        List();
        ShaderDowngradeRuntime.SetLevel(ShaderQualityRuntime.High);
    }

    /// <summary>
    /// Materials are listed by signature and not by reference, so a renamed copy can match too.
    /// Without arguments the list is empty and nothing is downgraded.
    /// </summary>
    static void List(params Material[] materials) =>
        ShaderDowngradeRuntime.ResetCache(new() { signatures = [.. materials.Select(ShaderDowngradeRuntime.ComputeSignature)] });

    /// <summary>
    /// The materials are assigned before Register, which must find them there. A null is an empty
    /// slot and has to be tolerated.
    /// </summary>
    static MeshRenderer Show(params Material?[] materials)
    {
        var house = new SceneObject("house").Add<MeshRenderer>();
        house.Materials = materials;
        ShaderDowngradeRuntime.Register(house.Object);
        return house;
    }

    [Fact]
    public void Only_listed_materials_are_downgraded_and_only_at_the_lowest_level()
    {
        var house = Show(wall, null, other);
        // Levels out of range act like the nearest end: -3 downgrades like 0, and 5 restores like
        // the highest. The order also goes down again after a restore.
        foreach (var (level, isCheap) in ((int, bool)[])[(0, true), (1, false), (-3, true), (5, false)])
        {
            ShaderDowngradeRuntime.SetLevel(level);
            Assert.Equal(isCheap, ReferenceEquals(Shader.SimpleLit, house.Materials[0]!.Shader));
            Assert.Equal(!isCheap, ReferenceEquals(wall, house.Materials[0]));
            Assert.Same(other, house.Materials[2]);
        }
    }

    [Fact]
    public void Copies_of_a_material_share_one_cheap_version_with_the_same_colours()
    {
        other.SetColor("_BaseColor", 0.2f, 0.4f, 0.6f);
        List(other);
        ShaderDowngradeRuntime.SetLevel(0);
        // The level is already 0 here, so registration alone must make the swap, and the copy must
        // get the same cheap material despite its other name.
        MeshRenderer first = Show(other), second = Show(other.Copy("other (Instance)"));
        Assert.Same(first.Material, second.Material);
        Assert.NotSame(other, first.Material);
        Assert.Equal(other.GetColor("_BaseColor"), first.Material!.GetColor("_BaseColor"));
        Assert.Equal(other.RenderQueue, first.Material.RenderQueue);
    }

    [Fact]
    public void A_material_replaced_after_the_downgrade_is_not_overwritten()
    {
        var house = Show(wall);
        ShaderDowngradeRuntime.SetLevel(0);
        // Raising the level may only take back materials that the downgrade put in place, and this
        // one came from elsewhere.
        house.Material = other;
        ShaderDowngradeRuntime.SetLevel(2);
        Assert.Same(other, house.Material);
    }

    [Fact]
    public void Roadside_materials_stay_valid_when_the_world_is_loaded_again()
    {
        var worn = RoadsideThings.LevelsOf("ramp")[0].Materials;
        // The downgrade writes into the array that the roadside things keep, so the originals are
        // copied out first for the last comparison.
        Material[] own = [.. worn!];
        List(own);
        ShaderDowngradeRuntime.SetLevel(0);
        List(); // the menu
        List(own);
        // The engine's comparison also counts a destroyed material as null, so this catches a
        // cheap version that was dropped with the old list but left in the array.
        Assert.All(worn, static material => Assert.True(material != null && ReferenceEquals(Shader.SimpleLit, material.Shader)));
        ShaderDowngradeRuntime.SetLevel(2);
        Assert.Equal(own, worn);
    }

    [Fact]
    public void A_new_material_list_restores_the_original_materials()
    {
        var house = Show(wall);
        ShaderDowngradeRuntime.SetLevel(0);
        Assert.NotSame(wall, house.Material);
        // The level stays at 0. The wall gets its own material back only because the new list no
        // longer names it.
        List(other);
        Assert.Same(wall, house.Material);
    }
}
