using System.Data.Common;
using Microsoft.Data.Sqlite;
using Npgsql;

namespace Kestrava.Server.Data;

/// <summary>
/// Everything that lasts: in one file for a few hundred friends, or in a PostgreSQL that many machines share. Every change is one transaction, so a
/// killed server leaves no half-done deed.
/// </summary>
sealed class Database : IAsyncDisposable
{
    const int Attempts = 20;
    const int LongestPause = 5; // ms, times the number of the attempt
    const int Patience = 3000; // ms; then the player hears that the server is busy, and his game asks again
    const long Reserve = 1 << 30; // bytes of the disk

    // For a PostgreSQL, which takes 100 lines as it comes: enough for three machines. It keeps the plans of questions, for they are always the same.
    const string Usual = "Maximum Pool Size=25;Max Auto Prepare=100;No Reset On Close=true";

    readonly string place;
    readonly Scribe? scribe;
    bool isFull;

    /// <param name="place">a file, or how to reach a PostgreSQL: "Host=…;Database=…"</param>
    public Database(string place)
    {
        IsEmbedded = !place.Contains('=') || Path.IsPathRooted(place);
        this.place = IsEmbedded ? place : new NpgsqlConnectionStringBuilder($"{Usual};{place}").ConnectionString;
        if (!IsEmbedded) return;
        try
        {
            CreateFile();
            scribe = new((SqliteConnection)Connect());
        }
        catch (SqliteException broken)
        {
            throw new IOException($"{place} is no database that can be used ({broken.Message})", broken);
        }
    }

    public bool IsEmbedded { get; }
    public string Place => place;

    /// <summary>Runs a change as a whole or not at all, again when another one got in its way.</summary>
    public Task<T> Write<T>(Func<Change, Task<T>> deed) => scribe is not null ? scribe.Write(deed) : Try(async () =>
    {
        await using var connection = await Open();
        await using var transaction = await connection.BeginTransactionAsync();
        var result = await deed(new(connection, transaction));
        await transaction.CommitAsync();
        return result;
    });

    public Task Write(Func<Change, Task> deed) => Write(async change =>
    {
        await deed(change);
        return true;
    });

    public Task<T> Read<T>(Func<Change, Task<T>> question) => Try(async () =>
    {
        await using var connection = await Open();
        return await question(new(connection, null));
    });

    static async Task<T> Try<T>(Func<Task<T>> deed)
    {
        long end = Environment.TickCount64 + Patience;
        for (int attempt = 1; ; attempt++)
        {
            try
            {
                return await deed();
            }
            catch (DbException trouble) when (WillPass(trouble) && attempt < Attempts && Environment.TickCount64 < end)
            {
                await Task.Delay(Random.Shared.Next(LongestPause * attempt));
            }
        }
    }

    /// <summary>Also when somebody took the same name or sold the same car a moment ago: now the deed sees it, and answers accordingly.</summary>
    static bool WillPass(DbException trouble) =>
        trouble.IsTransient || trouble.SqlState is PostgresErrorCodes.UniqueViolation or PostgresErrorCodes.ForeignKeyViolation;

    /// <summary>The last room on the disk is for what must go on: money, purchases, logins. Whoever brings new accounts, cars or pictures asks first.</summary>
    public void AskForRoom()
    {
        bool wasFull = isFull;
        isFull = IsEmbedded && new DriveInfo(Path.GetDirectoryName(Path.GetFullPath(place))!).AvailableFreeSpace < Reserve;
        if (!isFull) return;
        if (!wasFull) Console.Error.WriteLine($"Less than 1 GB is free beside {place}: new players, cars and pictures are refused until there is more.");
        throw new Refused(503, "The server is full. Please tell its owner.");
    }

    public async Task<DbConnection> Open()
    {
        var connection = Connect();
        await connection.OpenAsync();
        return connection;
    }

    public ValueTask DisposeAsync() => scribe?.DisposeAsync() ?? ValueTask.CompletedTask;

    /// <summary>Nobody else on this machine may read it: it holds the key that opens rooms.</summary>
    void CreateFile()
    {
        if (Path.GetDirectoryName(place) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        var owners = new FileStreamOptions { Mode = FileMode.OpenOrCreate, Access = FileAccess.ReadWrite, Share = FileShare.ReadWrite };
        if (!OperatingSystem.IsWindows()) owners.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using var _ = File.Open(place, owners);
    }

    DbConnection Connect() => IsEmbedded ? new SqliteConnection(new SqliteConnectionStringBuilder { DataSource = place }.ConnectionString) : new NpgsqlConnection(place);
}
