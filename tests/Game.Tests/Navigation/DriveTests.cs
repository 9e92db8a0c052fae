using Kestrava.Engine.Content;
using Kestrava.Game.Navigation;
using Kestrava.Game.Navigation.RoadFollowing;
using Kestrava.Tests.Navigation;
using Xunit.Abstractions;

namespace Kestrava.Game.Tests.Navigation;

public sealed class DriveTests(ITestOutputHelper output)
{
    static NavNetwork Island()
    {
        using var file = PackedFile.Open(Path.Combine(Storage.BakedFolder, "island", "network"));
        return NavNetwork.Read(file);
    }

    [Fact]
    public void Who_forgets_his_way_is_led_back_to_it()
    {
        NavRoadFollow.EnableAutoIntersectionTurns = true;
        var drives = RouteDrives.Run(Island(), count: 60, seed: 2, dreaming: true);
        NavRoadFollow.EnableAutoIntersectionTurns = false;
        foreach (var drive in drives)
            output.WriteLine($"{drive.Length:F0} m, arrived {drive.HasArrived}, hands off {drive.HandsOffSeconds:F0} s, {drive.WorstHandsOff:F1} m, {drive.Metrics.repathCount} new routes\n{drive.Verdict}");
        Assert.True(drives.Count(drive => drive.HasArrived) >= 58, $"{drives.Count(drive => drive.HasArrived)} of 60 arrived");
    }

    [Fact]
    public void Whoever_follows_the_line_arrives_wherever_he_wants_on_the_island()
    {
        var drives = RouteDrives.Run(Island(), count: 200, seed: 1);
        foreach (var drive in drives.Where(drive => !drive.HasArrived || !drive.IsClean))
            output.WriteLine($"{drive.Length:F0} m, arrived {drive.HasArrived}\n{drive.Verdict}\n{drive.Metrics}\n");
        Assert.Equal(200, drives.Length);
        Assert.True(drives.Count(drive => drive.HasArrived) >= 198, $"{drives.Count(drive => drive.HasArrived)} of 200 arrived");
        Assert.All(drives.Where(drive => drive.HasArrived), drive => Assert.True(drive.IsClean, drive.Verdict));
    }
}
