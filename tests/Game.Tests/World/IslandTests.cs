using System.Diagnostics;
using Kestrava.Baker.Places;
using Kestrava.Baker.World;

namespace Kestrava.Game.Tests.World;

/// <summary>The whole island, made anew once for these tests.</summary>
public sealed class MadeIsland
{
    public readonly GeneratedWorld World = GeneratedWorld.Make();
}

public class IslandTests(MadeIsland made) : IClassFixture<MadeIsland>
{
    readonly GeneratedWorld world = made.World;

    [Fact]
    public void The_network_keeps_every_rule_of_the_navigation()
    {
        Assert.Empty(new NavCheck(world.Network, world.Island.Roads).Faults);
        Assert.True(world.Network.IsUsable);
    }

    [Fact]
    public void Arrivals_courses_and_traps_lie_where_the_game_can_use_them() =>
        Assert.Empty(PlacementCheck.Faults(world.Island, world.Network, world.Placements));

    [Fact]
    public void Every_lane_can_be_driven_without_a_hole_a_step_or_an_obstacle()
    {
        var chunks = new Chunks();
        IslandBake.Build(world, chunks, new Stock(chunks));
        var check = new DriveCheck();
        foreach (var chunk in chunks.All) check.Add(chunk);
        check.Drive(world.Network);
        Assert.Empty(check.Faults);
    }

    /// <summary>Two players would otherwise drive on different islands.</summary>
    [Fact]
    public void One_core_makes_the_same_island_as_many()
    {
        var start = new ProcessStartInfo("dotnet", [typeof(GeneratedWorld).Assembly.Location, "fingerprint"]) { RedirectStandardOutput = true };
        start.Environment["DOTNET_PROCESSOR_COUNT"] = "1";
        using var alone = Process.Start(start)!;
        Assert.Equal($"{world.Fingerprint:x8}", alone.StandardOutput.ReadToEnd().Trim());
    }
}
