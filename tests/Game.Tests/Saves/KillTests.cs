using System.Diagnostics;

namespace Kestrava.Game.Tests.Saves;

public sealed class KillTests : SaveFolder
{
    static int Kills => int.TryParse(Environment.GetEnvironmentVariable("KESTRAVA_KILLS"), out int kills) ? kills : 8;

    [Fact]
    public void A_game_that_is_killed_while_it_saves_loses_nothing()
    {
        var before = (Player: 0, Car: 0);
        for (int kill = 0; kill < Kills; kill++)
        {
            int said = SaveUntilKilled();
            Start();
            var now = EndlessSaver.Read();
            Assert.InRange(now.Player, before.Player, said + 1000);
            Assert.InRange(now.Car, Math.Max(said, before.Car), said + 1000); // what was reported as saved is there
            before = now;
        }
        Assert.Empty(Directory.GetFiles(Folder, "*.bak", SearchOption.AllDirectories).Except([PathOf("preferences.json.bak")]));
    }

    /// <summary>Returns the last number that the game said it had saved.</summary>
    int SaveUntilKilled()
    {
        using var game = Process.Start(new ProcessStartInfo("dotnet", [typeof(EndlessSaver).Assembly.Location, Folder]) { RedirectStandardOutput = true })!;
        int said = int.Parse(game.StandardOutput.ReadLine()!); // it has begun to save
        Thread.Sleep(Random.Shared.Next(20));
        game.Kill();
        string rest = game.StandardOutput.ReadToEnd();
        game.WaitForExit();
        string[] lines = rest.Split('\n', StringSplitOptions.RemoveEmptyEntries);
        return lines.Length > 1 ? int.Parse(lines[^2]) : said; // the last line may be cut off
    }
}
