/*
 * Checks that materials keep their values across shader changes and copies, that shaders are found
 * by name, and that a mesh is split into parts by surface. The parts' names must match the shader
 * names of the materials chosen for them, in the same order, since part and material are paired by
 * position.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Engine.Tests.Drawing;

public class MaterialTests
{
    [Fact]
    public void Material_values_survive_a_change_to_a_shader_without_them()
    {
        var map = new Texture(1, 1);
        var material = new Material(Shader.CarPaint);
        material.SetFloat("_MicroflakeStrength", 0.4f);
        material.SetTexture("_OverlayMap", map);
        material.SetScaleOffset("_OverlayMap", new(2, 3, 0, 0));

        // Lit does not know the flake strength, so the material reports it as missing but must
        // keep the value for the way back.
        material.Shader = Shader.Lit;
        Assert.False(material.HasProperty("_MicroflakeStrength"));
        Assert.True(material.HasProperty("_BaseMap_ST"));

        material.Shader = Shader.CarPaint;
        Assert.Equal(0.4f, material.GetFloat("_MicroflakeStrength"));
        Assert.Equal(map, material.GetTexture("_OverlayMap"));
        // Scale and offset are stored as one vector under the texture's name with _ST added.
        Assert.Equal(new Vector4(2, 3, 0, 0), material.GetVector("_OverlayMap_ST"));
    }

    [Fact]
    public void A_material_copy_is_independent_and_reads_destroyed_textures_as_null()
    {
        var map = new Texture(1, 1);
        var material = new Material(Shader.Lit, "wall") { RenderQueue = 2100 };
        material.SetColor("_BaseColor", 1, 0, 0);
        material.SetTexture("_BaseMap", map);
        material.SetKeyword("_EMISSION", true);

        var copy = material.Copy("wall at night");
        copy.SetColor("_BaseColor", 0, 0, 1);
        copy.SetKeyword("_EMISSION", false);
        Assert.Equal(new(1, 0, 0, 1), material.GetColor("_BaseColor"));
        Assert.True(material.IsKeywordEnabled("_EMISSION"));
        Assert.Equal(2100, copy.RenderQueue);

        // The copy refers to the same texture, so destroying it shows there too, as null.
        map.Destroy();
        Assert.Null(copy.GetTexture("_BaseMap"));
    }

    [Theory]
    [InlineData("Lit", true)]
    [InlineData("Car Paint", true)]
    [InlineData("No such shader", false)]
    public void Shaders_are_found_by_name(string name, bool exists) => Assert.Equal(exists, Shader.Find(name) is not null);

    [Fact]
    public void A_mesh_gets_a_part_and_a_material_for_each_kind_of_surface()
    {
        var box = Solids.Box(Vector3.One, Surface.Plaster);
        var mesh = new Mesh { Vertices = [.. box.Vertices], Indices = [.. box.Indices] };
        // A side has 4 vertices and 2 triangles, so the leaf part gets 6 of the box's 6 × 6 = 36
        // indices.
        for (int i = 0; i < 4; i++) mesh.Vertices[i].Surface = (int)Surface.Leaf; // one side of six
        mesh.SplitBySurface();

        Assert.Equal(["Leaves", "Walls"], mesh.SubMeshes.Select(part => part.Name).Order());
        Assert.Equal(6, mesh.SubMeshes.Single(part => part.Name == "Leaves").IndexCount);
        Assert.Equal(36, mesh.SubMeshes.Sum(part => part.IndexCount));
        Assert.Equal(mesh.SubMeshes.Select(part => part.Name), MeshParts.MaterialsFor(mesh).Select(material => material!.Shader!.Name));
    }
}
