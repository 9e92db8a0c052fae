/*
 * Checks how WantedChunks scores the chunks to load from position, speed and an optional far
 * camera, and what Trim leaves of them. Find fills Scores, Trim then cuts them down to
 * maxLoadedChunks, and Score reads one chunk, with 0 for one that is not wanted.
 */
using Kestrava.Game.World;

namespace Kestrava.Game.Tests.World;

public class WantedChunksTests
{
    const float Size = 250;
    readonly WantedChunks wanted = new();

    float Score(int x, int z) => wanted.Scores.GetValueOrDefault(new(x, z));

    [Fact]
    public void A_player_at_rest_requests_the_surrounding_chunks_nearest_border_first()
    {
        wanted.Find(new(125, 0, 125), default, Size);
        Assert.Equal(9, wanted.Scores.Count);
        Assert.Equal((1000, 700), (Score(0, 0), Score(1, 1)));

        wanted.Find(new(240, 0, 125), default, Size);
        // At x 240 the border is 10 m away, 0.04 of a chunk. Within 0.45 the neighbour gains up to
        // 100, here about 91; from the middle, at 0.5, it gains nothing.
        Assert.Equal(700 + 100 * (1 - 0.04f / 0.45f), Score(1, 0), 2);
    }

    [Theory]
    [InlineData(20, 0, 3, 0, 590)]    // 700 m ahead
    [InlineData(0, -3, 0, -2, 0)]     // too slow to look ahead
    [InlineData(200, 0, 4, 0, 500)]   // never further than four
    [InlineData(30, 30, 1, 0, 760)]   // beside a diagonal path
    [InlineData(30, 30, 2, 1, 600)]   // one step behind it
    public void A_moving_player_requests_the_chunks_ahead(float speedX, float speedZ, int x, int z, float score)
    {
        wanted.Find(new(125, 0, 125), new(speedX, 0, speedZ), Size);
        Assert.Equal(score, Score(x, z));
    }

    [Fact]
    public void Excess_chunk_requests_are_dropped_but_never_the_surrounding_chunks()
    {
        wanted.maxLoadedChunks = 11;
        wanted.Find(new(125, 0, 125), new(200, 0, 0), Size);
        wanted.Trim(chunk => chunk.x == 4);
        // The nine surrounding chunks leave room for two more. Chunk 3 gives way although it is
        // nearer than 4, because the callback protects 4.
        Assert.Equal(11, wanted.Scores.Count);
        Assert.Equal((0, 500), (Score(3, 0), Score(4, 0))); // the last one is already on its way
        Assert.Equal(700, Score(-1, -1));
        Assert.Equal(new(0, 0), wanted.InLoadingOrder(new(125, 0, 125), new(200, 0, 0), Size)[0]);
    }

    [Fact]
    public void A_camera_far_from_the_player_gets_its_surrounding_chunks_without_taking_the_players()
    {
        wanted.maxLoadedChunks = 9;
        wanted.Find(new(125, 0, 125), default, Size, farCamera: new(2125, 0, 125));
        wanted.Trim(static _ => false);
        // Columns -1 to 1 and 7 to 9 do not overlap, so both sets of nine stay despite the limit
        // of 9.
        Assert.Equal(18, wanted.Scores.Count);
        Assert.Equal((1000, 1000), (Score(0, 0), Score(8, 0)));
    }
}
