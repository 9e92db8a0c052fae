using Kestrava.Server.Data;

namespace Kestrava.Server.Tests;

/// <summary>What players may type who set up a server for their friends.</summary>
public sealed class SettingsTests
{
    /// <summary>If such mistakes were ignored, the server would use its usual port, or an empty database.</summary>
    [Theory]
    [InlineData("7500")]
    [InlineData("--port")]
    [InlineData("--prot", "7500")]
    [InlineData("--port=7500", "friends.db")]
    [InlineData("--port", "--region", "us")]
    public void Invalid_command_line_arguments_are_refused(params string[] words) => Assert.Throws<FormatException>(() => new Settings(words));

    [Fact]
    public void Settings_are_accepted_with_an_equals_sign_or_a_space()
    {
        var settings = new Settings(["--port=7500", "--database", "Host=192.0.2.9;Database=kestrava"]);
        Assert.Equal((7500, "Host=192.0.2.9;Database=kestrava"), (settings.Port, settings.Database));
    }

    [Fact]
    public async Task A_database_path_may_contain_special_characters()
    {
        var folder = Directory.CreateTempSubdirectory("Tom & Ann's; games = fun ");
        string file = Path.Combine(folder.FullName, "server.db");
        await using (var database = new Database(file)) await Tables.Create(database);
        Assert.True(new FileInfo(file).Length > 0);
        Microsoft.Data.Sqlite.SqliteConnection.ClearAllPools();
        folder.Delete(recursive: true);
    }
}
