/*
 * Checks the packed and saved forms of the navigation data: normals in 32 bits, height ranges in
 * two 16-bit halves, grid keys in 64 bits, and the binary file of a network. Values go through the
 * packing and back, and the results are compared with exact words or within the error that the
 * packing allows. The file test also uses the loaded network for lookups, which shows that the
 * edges and samples still fit together.
 */
using Kestrava.Game.Navigation;

namespace Kestrava.Game.Tests.Navigation;

public class NavNetworkTests
{
    /// <summary>
    /// The low half follows x and the high half z, with 32768 as the middle: x = 1 gives 65535 and
    /// x = -1 gives 0. Straight up is a case of its own and packs to 0, while a vector without
    /// length gives the middle of both halves.
    /// </summary>
    [Theory]
    [InlineData(0, 1, 0, 0, 0)]
    [InlineData(1, 0, 0, 65535, 32768)]
    [InlineData(0, 0, 1, 32768, 65535)]
    [InlineData(-1, 0, 0, 0, 32768)]
    [InlineData(0, -1, 0, 65535, 65535)]
    [InlineData(0, 0, 0, 32768, 32768)]
    public void A_normal_is_packed_into_two_halves_of_16_bits(float x, float y, float z, uint low, uint high) =>
        Assert.Equal(low | high << 16, NavNormalEncoding.Pack(new(x, y, z)));

    [Fact]
    public void A_packed_normal_unpacks_to_the_same_direction()
    {
        for (int i = 0; i < 500; i++)
        {
            // y climbs from -1 to exactly 1 (499 / 249.5 - 1) while the angle turns by 2.4 radians
            // a step, so the points spiral over the whole sphere. Both poles are included, and
            // with them the packed 0 for straight up.
            float y = i / 249.5f - 1, r = MathF.Sqrt(1 - y * y);
            var normal = new Vector3(r * MathF.Sin(i * 2.4f), y, r * MathF.Cos(i * 2.4f));
            Assert.True(Vector3.Distance(normal, NavNormalEncoding.Unpack(NavNormalEncoding.Pack(normal))) < 0.0015f);
        }
    }

    [Fact]
    public void Packed_heights_round_outwards_and_grid_cells_round_down()
    {
        var network = new NavNetwork { worldBounds = new(new(0, 100, 0), new(500, 120, 500)) };
        // The second vector of the bounds holds half extents, so the heights reach from -20 to 220
        // and one step is 240 / 65535, about 0.004 metres. Rounding outwards keeps the packed
        // range from cutting off a part of the real one. Heights outside the bounds are clamped to
        // 0 and 65535.
        NavQuery.UnpackVerticalBounds(network, NavQuery.PackVerticalBounds(network.worldBounds, 12.3f, 45.6f), out float low, out float high);
        Assert.InRange(low, 12.29f, 12.3f);
        Assert.InRange(high, 45.6f, 45.61f);
        Assert.Equal(65535u << 16, NavQuery.PackVerticalBounds(network.worldBounds, -100, 900));

        Assert.Equal((-1, 1), (NavQuery.CellCoordinate(-0.5f, 32), NavQuery.CellCoordinate(32, 32)));
        // The first coordinate fills the upper 32 bits and the second the lower ones without its
        // sign: (-1, 2) is -4294967296 + 2. If the sign of the second were extended, it would
        // overwrite the first.
        Assert.Equal((-4294967294, 4294967295), (NavQuery.CellKey(-1, 2), NavQuery.CellKey(0, -1)));
    }

    [Fact]
    public void A_saved_navigation_network_loads_unchanged_and_finds_its_segments()
    {
        var network = new NavNetwork
        {
            edges =
            [
                new(0, 1, 0, 3, new(-1, 1), 20, 1, 10, 0, NavEdgeFlags.Intersection, 0, 0),
                new(1, 0, 3, 2, new(-2, 2), 9, 1, 10, 0, NavEdgeFlags.Road, -1, 1),
            ],
            samples =
            [
                new(default, 0, 0, default), new(default, 8, 0, default), new(default, 20, 0, default),
                new(default, 0, 0, new(-3, 3)), new(default, 9, 0, default),
            ],
            sampleBlockFirstEdges = [0, 0],
        };
        using var stream = new MemoryStream();
        network.Write(new(stream));
        byte[] file = stream.ToArray();
        var read = NavNetwork.Read(new(new MemoryStream(file)));

        Assert.True(read.IsUsable);
        Assert.Equal(network.edges, read.edges);
        Assert.Equal([0, 0, 0, 1, 1], Enumerable.Range(0, 5).Select(sample => NavQuery.FindEdgeForSample(read, sample)));
        // The samples of this edge lie at 0, 8 and 20. A distance on a sample belongs to the
        // segment that begins there, so 8 gives 1, and distances outside the edge are clamped to
        // its first or last segment.
        Assert.Equal([0, 0, 1, 1], ((float[])[-5, 8, 12, 99]).Select(s => NavQuery.FindSegment(read, read.edges[0], s)));
        // A sample without a corridor of its own takes that of its edge, here (-1, 1). The first
        // sample of the other edge has its own, which wins over the edge's (-2, 2).
        Assert.Equal(new(-1, 1), NavQuery.EdgeSample(read, 0, 99).corridor);
        Assert.Equal(new(-3, 3), NavQuery.EdgeSample(read, 1, 0).corridor);

        Assert.Throws<EndOfStreamException>(() => NavNetwork.Read(new(new MemoryStream(file[..60]))));
        // Four bytes are enough here, because a wrong version is reported through UsabilityError
        // before more is read. A file that is cut short throws instead.
        Assert.Equal("Navigation data version 18 is stale; rebuild version 19.", NavNetwork.Read(new(new MemoryStream([18, 0, 0, 0]))).UsabilityError);
        Assert.Equal("Navigation data is empty; rebuild the network.", new NavNetwork { edges = read.edges, samples = [default] }.UsabilityError);
    }
}
