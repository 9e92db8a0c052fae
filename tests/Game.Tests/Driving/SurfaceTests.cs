/*
 * Checks how a place on the ground gets its surface tag, and what the skidmark code makes of that
 * tag. The constructor builds a map chunk with a road collider below it, and the tests query the
 * resolvers with points, wheels or material names. xUnit creates a new instance for each test
 * case, so changes to the map or the surface list do not carry over.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Game.Driving.Surfaces;

namespace Kestrava.Game.Tests.Driving;

public class SurfaceTests
{
    readonly SceneObject chunk;
    readonly Collider road;
    readonly ChunkSurfaceResolver map;

    public SurfaceTests()
    {
        // The loop is begun before any scene object is made. The chunk stands at x = 100, so a
        // lookup that forgot to convert world places to the chunk's own would miss the cells.
        GameLoop.Begin();
        chunk = new SceneObject("chunk");
        chunk.Transform.Position = new(100, 0, 0);
        map = chunk.Add<ChunkSurfaceResolver>();
        road = new SceneObject("road", chunk) { Tag = GroundTags.Asphalt }.Add<BoxCollider>();
    }

    [Theory] // place in the world; the cells are 5 m wide, and their rows go along x
    [InlineData(101, 1, GroundTags.Grass, SurfaceTagResolver.Source.ChunkSurfaceResolver)]
    [InlineData(106, 1, GroundTags.Sand, SurfaceTagResolver.Source.ChunkSurfaceResolver)]
    [InlineData(900, 1, GroundTags.Sand, SurfaceTagResolver.Source.ChunkSurfaceResolver)] // beyond the edge
    [InlineData(101, 6, GroundTags.Asphalt, SurfaceTagResolver.Source.ColliderTag)] // a cell without a name
    [InlineData(106, 6, GroundTags.Asphalt, SurfaceTagResolver.Source.ColliderTag)] // a cell that is not in the palette
    public void The_surface_tag_comes_from_the_map_cell_or_else_from_the_collider(float x, float z, string tag, SurfaceTagResolver.Source source)
    {
        // Two by two cells over 10 m: x = 106, z = 1 is 6 m into the chunk, so column 1, row 0,
        // index 1, Sand. At x = 900 the column is held at the last one. With z = 6 the indices are
        // 2 and 3, whose values 2 (an empty name) and 255 (past the palette) leave the choice to
        // the road's own tag.
        map.Configure(Vector2.Zero, new(10, 10), 2, 2, "", [GroundTags.Grass, GroundTags.Sand, ""], [0, 1, 2, 255]);
        Assert.Equal(tag, SurfaceTagResolver.ResolveTag(road, new(x, 0, z), GroundTags.Rock, out var found));
        Assert.Equal(source, found);
        // Without a collider only the fallback is left.
        Assert.Equal(GroundTags.Rock, SurfaceTagResolver.ResolveTag(null, default, GroundTags.Rock));
    }

    [Fact]
    public void Each_wheel_gets_the_surface_of_the_triangle_below_it()
    {
        var drive = new Kestrava.Tests.Driving.TestDrive("hatch", layGround: () =>
        {
            // The square is split along x = z. The first triangle holds the front left corner and
            // is grass, the second the rear right and is asphalt, so the two wheels checked below
            // stand on different triangles of one collider.
            var mesh = new CollisionMesh(
                [new(-50, 0, -50), new(-50, 0, 50), new(50, 0, 50), new(50, 0, -50)], [0, 1, 2, 0, 2, 3], [(byte)Surface.Grass, (byte)Surface.Asphalt]);
            new SceneObject("field").Add<MeshCollider>(ground => ground.Mesh = mesh);
        });
        var front = drive.Car.axles[0];
        Assert.Equal(GroundTags.Grass, SurfaceTagResolver.ResolveTag(front.leftWheel, GroundTags.Untagged));
        Assert.Equal(GroundTags.Asphalt, SurfaceTagResolver.ResolveTag(drive.Car.axles[1].rightWheel, GroundTags.Untagged));

        var marks = new SceneObject("marks").Add<SkidmarkManager>();
        // Both wheels get the same zero arguments and differ in tag and load share, and one mark
        // in total is expected.
        foreach (var wheel in (ReadOnlySpan<Kestrava.Game.Driving.Wheels.Wheel>)[front.leftWheel, drive.Car.axles[1].rightWheel])
            marks.AddSkidmark(0, SurfaceTagResolver.ResolveTag(wheel, ""), default, Vector3.UnitY, 0, wheel.SpringForce / wheel.SpringMaxForce, 0.2f);
        Assert.Equal(1, marks.ActiveMarkCount); // soft ground keeps the track of a wheel that only rolls
    }

    [Theory]
    [InlineData("Sandy road", GroundTags.Asphalt)] // roads are looked for first
    [InlineData("Old CLIFF", GroundTags.Rock)]
    [InlineData("Mud", GroundTags.Ground)]
    [InlineData("Plaster", "")]
    public void The_surface_tag_is_derived_from_the_material_name(string name, string tag)
    {
        // An unknown name gives false and an empty string, not null. Case does not matter.
        Assert.Equal(tag.Length > 0, SurfaceTagMap.TryGetKnownLayerTag(name, out string found));
        Assert.Equal(tag, found);
        Assert.Equal((true, GroundTags.Rock), (SurfaceTagMap.HasTagForTerrainLayer(Surface.Stone), SurfaceTagMap.GetTagForTerrainLayer(Surface.Stone)));
        Assert.False(SurfaceTagMap.HasTagForTerrainLayer(Surface.Plaster));
    }

    /// <summary>
    /// The response is the share of the way from threshold to full: (0.6 - 0.2) / (1 - 0.2) = 0.5,
    /// held at 1 above. Where both limits are equal it is a step, without a division by zero.
    /// </summary>
    [Theory] // input, threshold, full response
    [InlineData(0.49f, 0.5f, 0.5f, 0)]
    [InlineData(0.5f, 0.5f, 0.5f, 1)]
    [InlineData(0.6f, 0.2f, 1, 0.5f)]
    [InlineData(7, 0.2f, 1, 1)]
    public void A_surface_effect_grows_from_its_threshold_to_full_strength(float input, float threshold, float full, float response) =>
        Assert.Equal(response, SkidmarkManager.SurfaceType.EvaluateResponse(input, threshold, full), 1e-5f);

    [Fact]
    public void Unknown_surfaces_use_the_first_surface_type()
    {
        var marks = chunk.Add<SkidmarkManager>();
        Assert.Equal(GroundTags.Asphalt, marks.GetSurfaceType("Ground_Moon").tag);
        // Sand is listed twice, and the earlier entry has to win. A null tag falls back to the
        // first entry, as an unknown one does.
        marks.surfaces = [new() { tag = GroundTags.Grass }, new() { tag = GroundTags.Sand, markColor = Vector4.One }, new() { tag = GroundTags.Sand }];
        marks.RebuildSurfaceLookup();
        Assert.Equal((GroundTags.Grass, Vector4.One), (marks.GetSurfaceType(null).tag, marks.GetSurfaceType(GroundTags.Sand).markColor));
    }
}
