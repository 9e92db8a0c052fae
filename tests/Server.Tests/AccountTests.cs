namespace Kestrava.Server.Tests;

public sealed class AccountTests : IAsyncLifetime
{
    const string Device = "5f1c7c1e-9f0e-4c58-8b53-2f4b5b0f8a11";

    readonly string folder = Directory.CreateTempSubdirectory("kestrava-server").FullName;
    Database database = null!;
    Accounts accounts = null!;

    string File => Path.Combine(folder, "test.db");

    public async Task InitializeAsync()
    {
        database = new(File);
        await database.CreateTables();
        accounts = new(database);
    }

    public Task DisposeAsync()
    {
        Microsoft.Data.Sqlite.SqliteConnection.ClearAllPools();
        Directory.Delete(folder, recursive: true);
        return Task.CompletedTask;
    }

    [Fact]
    public async Task ADeviceIsAlwaysTheSamePlayer()
    {
        var first = await accounts.LogIn(Device, " Ann\n");
        var again = await accounts.LogIn(Device, "somebody else");
        Assert.Equal((true, false, "Ann"), (first.IsNew, again.IsNew, again.Profile.Username));
        Assert.Equal(first.Profile.UserId, again.Profile.UserId);
        Assert.Equal(first.Profile.UserId, await accounts.Recognise(first.Token.AccessToken));
        Assert.Null(await accounts.Recognise("' OR 1 = 1 --"));
        Assert.Equal(400, (await Assert.ThrowsAsync<Refused>(() => accounts.LogIn("short", null))).Status);
        Assert.Equal(401, (await Assert.ThrowsAsync<Refused>(() => accounts.Renew("a device that never logged in"))).Status);
    }

    [Fact]
    public async Task NoSecretIsKept()
    {
        var (_, token, _) = await accounts.LogIn(Device, "Ann");
        Microsoft.Data.Sqlite.SqliteConnection.ClearAllPools(); // writes everything into the file
        string kept = string.Concat(Directory.GetFiles(folder).Select(file => System.Text.Encoding.Latin1.GetString(System.IO.File.ReadAllBytes(file))));
        Assert.Contains("Ann", kept);
        Assert.DoesNotContain(Device, kept);
        Assert.DoesNotContain(token.AccessToken, kept);
    }

    [Fact]
    public async Task OnlyOurTicketsOpenRooms()
    {
        var tickets = await Ticket.LoadKey(database);
        string ticket = tickets.Write("quay", "ann");
        Assert.Equal(new("quay", "ann"), (await Ticket.LoadKey(database)).Read(ticket)); // also after a restart
        Assert.Null(tickets.Read(ticket.Replace("ann", "bob")));
        Assert.Null(tickets.Read("quay ann soon x"));
        Assert.Null(tickets.Read(""));
    }
}
