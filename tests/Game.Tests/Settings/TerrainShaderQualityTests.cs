/*
 * Checks that terrain chunks share one copy of their source material, and that the shader level
 * picks the copy's shader and layer keywords. Registering a chunk puts the copy into its renderer,
 * and the copy lives until the last chunk using it is unregistered. The tests therefore unregister
 * every chunk they add, and Dispose sets the static level back to high.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Tests.Settings;

/// <summary>How many of its layers the land shows.</summary>
public sealed class TerrainShaderQualityTests : IDisposable
{
    readonly Material source = new(Shader.Land, "meadow");

    public TerrainShaderQualityTests() => GameLoop.Begin();

    public void Dispose() => TerrainShaderQuality.SetLevel(ShaderQualityRuntime.High);

    MeshRenderer Register(string chunk)
    {
        var ground = new SceneObject(chunk).Add<MeshRenderer>();
        // The source fills two slots, which must both get the same copy, and the empty third slot
        // must do no harm.
        ground.Materials = [source, source, null];
        TerrainShaderQuality.RegisterChunk(ground.Object);
        return ground;
    }

    [Fact]
    public void Chunks_share_one_material_copy_until_the_last_is_unregistered()
    {
        MeshRenderer first = Register("first"), second = Register("second");
        var copy = first.Materials[0]!;
        Assert.NotSame(source, copy);
        Assert.All([first.Materials[1], second.Materials[0]], material => Assert.Same(copy, material));

        TerrainShaderQuality.UnregisterChunk(first.Object);
        Assert.True(copy != null);
        TerrainShaderQuality.UnregisterChunk(second.Object);
        // The variable still refers to the object. The comparison turns true because the engine
        // treats a destroyed material as null.
        Assert.True(copy == null);
    }

    [Theory] // a property may hold any number; 8 layers have maps
    [InlineData(1, 2)]
    [InlineData(3.5f, 4)]
    [InlineData(20, 8)]
    public void Higher_shader_levels_add_normal_and_mask_maps_to_terrain_layers(float count, int layers)
    {
        // Set before registering, because the copy is made from the source at that point. A count
        // of 1 is raised to 2, 3.5 becomes 4, and 20 is cut to 8.
        source.SetFloat("_LYRX_Layer_Count", count);
        var ground = Register("chunk");
        var copy = ground.Materials[0]!;
        foreach (var (level, shader, normals, masks) in ((int, Shader, int, int)[])
            [(0, Shader.SimpleLand, 0, 0), (1, Shader.Land, layers, 0), (2, Shader.Land, layers, layers)])
        {
            // The copy fetched before the loop is checked at each level, so the change has to
            // happen in place and not through a new material.
            TerrainShaderQuality.SetLevel(level);
            Assert.Same(shader, copy.Shader);
            // Looks at 16 layers, beyond the 8 that have maps, to notice keywords set for too
            // many.
            Assert.Equal(normals, Enumerable.Range(0, 16).Count(i => copy.IsKeywordEnabled($"_LYRX_LAYER_{i}_NORMAL")));
            Assert.Equal(masks, Enumerable.Range(0, 16).Count(i => copy.IsKeywordEnabled($"_LYRX_LAYER_{i}_MASK")));
        }
        TerrainShaderQuality.UnregisterChunk(ground.Object);
    }
}
