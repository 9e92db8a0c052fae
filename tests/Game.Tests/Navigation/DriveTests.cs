using System.Text.RegularExpressions;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game.Foundation;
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

    [Fact]
    public void A_developer_can_read_why_a_route_has_changed()
    {
        List<string> lines = [];
        void Listen(LogLevel level, string line)
        {
            lock (lines)
                if (line.StartsWith("[Road Navigation] ", StringComparison.Ordinal)) lines.Add(line["[Road Navigation] ".Length..]);
        }
        bool wereOpen = BuildLoggingRuntime.LogsEnabled;
        Log.Written += Listen;
        try
        {
            RouteDrives.Run(Island(), count: 1, seed: 2, dreaming: true);
            Assert.Empty(lines);

            BuildLoggingRuntime.LogsEnabled = NavLog.EnableLogs = NavLog.VerboseEndpointDiagnostics = NavLog.VerboseGeometryDiagnostics = true;
            RouteDrives.Run(Island(), count: 6, seed: 2, dreaming: true);
        }
        finally
        {
            BuildLoggingRuntime.LogsEnabled = wereOpen;
            NavLog.EnableLogs = NavLog.VerboseEndpointDiagnostics = NavLog.VerboseGeometryDiagnostics = false;
            Log.Written -= Listen;
        }
        foreach (var kind in lines.GroupBy(line => string.Join(' ', line.Split(' ').Take(3)))) output.WriteLine($"{kind.Count()} × {kind.First()}");
        Assert.Contains(lines, line => Regex.IsMatch(line, @"^Repath v=\d+, reason=Deviation, previous=\w+, dt=-?[\d.]+s, .*start=\d+@[\d.]+/t-?[\d.]+, .*source=\w+"));
        Assert.Contains(lines, line => Regex.IsMatch(line, @"^Intersection \d+ eliminated maneuver \d+, .*, phase=post, reason=diverged, .*canExclude=y"));
        Assert.Contains(lines, line => line.StartsWith("Drive verdict\ncompletion: earlyRemainFail=0 PASS", StringComparison.Ordinal));
    }
}
