/*
 * Checks that route guidance follows a player on foot and not the car left behind. The constructor
 * begins a game loop; a test then puts a walker into the static resolver, installs the small town
 * as the baked network and sets a destination. Moving the walker and stepping the loop drives the
 * follower from there. Dispose takes the walker out again and ends the loop, because both outlive
 * the test object.
 */
using Kestrava.Game.Foundation;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.World;

namespace Kestrava.Game.Tests.Navigation;

public sealed class GuidanceTests : IDisposable
{
    sealed class Walker : IWorldWalker
    {
        public Vector3 Position { get; set; }
        public Vector3 Velocity => default;
    }

    public GuidanceTests() => GameLoop.Begin();

    public void Dispose()
    {
        WorldTrackedTargetResolver.LocalWalker = null;
        GameLoop.Quit();
    }

    [Fact]
    public void The_remaining_distance_updates_for_a_walking_player_until_arrival()
    {
        var walker = new Walker();
        WorldTrackedTargetResolver.LocalWalker = walker;
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        var way = new SceneObject("way").Add<PlayerRouteNavigation>();
        way.Follower!.SetPose(new(0, 0, 20), Vector3.UnitZ); // where the player left the car
        Assert.True(way.SetDestination(new Vector3(0, 0, 220)));
        foreach (float metres in (float[])[50, 150, 215])
        {
            walker.Position = new(0, 0, metres);
            // The distance is read before the step, so it must follow the new position at once.
            // The last position, 215, is 5 metres short of 220: the route still exists here, and
            // the step after it ends the route as an arrival.
            Assert.Equal(220 - metres, way.RemainingDistance, 0.1f);
            Assert.True(way.Follower.HasRoute);
            GameLoop.Step(1 / 60f);
        }
        Assert.False(way.Follower.HasRoute);
    }

    [Fact]
    public void The_route_of_a_walking_player_starts_at_the_player_not_at_the_car()
    {
        var walker = new Walker { Position = new(0, 0, 150) };
        WorldTrackedTargetResolver.LocalWalker = walker;
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        var way = new SceneObject("way").Add<PlayerRouteNavigation>();
        way.Follower!.SetPose(new(0, 0, 20), Vector3.UnitZ); // the player's car
        GameLoop.Step(1 / 60f);
        Assert.True(way.SetDestination(new Vector3(0, 0, 220)));
        Assert.InRange(BeginningOf(way), 140, 160);
        // The player walks back from 150 to 60, behind the point where the route began. One step
        // has to move the beginning of the line there.
        walker.Position = new(0, 0, 60);
        GameLoop.Step(1 / 60f);
        Assert.InRange(BeginningOf(way), 50, 70);

        static float BeginningOf(PlayerRouteNavigation way)
        {
            var line = new Vector3[8];
            way.Follower!.CopyPresentationPolyline(line);
            return line[0].Z;
        }
    }
}
