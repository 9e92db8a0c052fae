using Kestrava.Game.World.Scenery;

namespace Kestrava.Game.Tests.World;

/// <summary>What makes streets and fields look lived in.</summary>
public sealed class SceneryTests
{
    [Fact]
    public void People_on_benches_touch_the_seat_and_the_ground()
    {
        const float seat = 0.455f; // metres, as the bench is built
        for (int number = 0; number < Sitters.Count; number++)
            foreach (var level in Sitters.LevelsOf(Sitters.Prefix + number))
            {
                var body = level.Mesh.Vertices.Select(static vertex => vertex.Position).ToArray();
                Assert.InRange(body.Min(static at => at.Y), -0.06f, 0.06f);
                var cushion = body.Where(static at => at.Z is > -0.15f and < 0.1f && MathF.Abs(at.X) < 0.2f);
                Assert.InRange(cushion.Min(static at => at.Y), seat - 0.10f, seat + 0.10f);
            }
    }

    [Theory] // two squares of ten metres beside each other, the second one a field; its neighbours are none
    [InlineData(105, 205, false)]
    [InlineData(115, 205, true)]
    [InlineData(125, 205, false)]
    [InlineData(115, 215, false)]
    [InlineData(-9000, 205, false)]
    [InlineData(115, -9000, false)]
    public void A_field_covers_only_its_own_squares(float x, float z, bool isField)
    {
        var map = new FieldMap(new(100, 200), 10, 2, [new Crop(Vector3.One, 0.5f, 1, 1)], [0, 1], []);
        Assert.Equal(isField, map.IsField(new(x, z), out var crop));
        Assert.Equal(isField ? 0.5f : 0, crop.Height);
    }
}
