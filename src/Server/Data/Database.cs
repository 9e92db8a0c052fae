using System.Data.Common;
using Microsoft.Data.Sqlite;
using Npgsql;

namespace Kestrava.Server.Data;

/// <summary>
/// Persistent storage: an SQLite file for a few hundred players, or a PostgreSQL database shared by many servers. Every change is one transaction, so a killed
/// server leaves nothing half done.
/// </summary>
sealed class Database : IAsyncDisposable
{
    const int Attempts = 20;
    const int LongestPause = 5; // ms, times the number of the attempt
    const int Patience = 3000; // ms; then the game is told that the server is busy, and retries
    const long Reserve = 1 << 30; // bytes of free disk space

    // Defaults for PostgreSQL, which accepts 100 connections unless configured otherwise: enough for three servers. Connections keep their prepared statements,
    // because the queries are always the same.
    const string Usual = "Maximum Pool Size=25;Max Auto Prepare=100;No Reset On Close=true";

    public const int ManyRows = 100, ManyLetters = 256 << 10; // above these, a change counts as long

    readonly string place;
    readonly Scribe? scribe;
    readonly SemaphoreSlim longTurn = new(1);
    bool isFull;

    /// <param name="place">a file, or the connection string of a PostgreSQL database: "Host=…;Database=…"</param>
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

    /// <summary>Runs a change in one transaction, and retries it when another change got in its way.</summary>
    /// <param name="isLong">a file has a single writer; long changes take turns in its queue, so that payments and logins wait for at most one of them</param>
    public Task<T> Write<T>(Func<Change, Task<T>> deed, bool isLong = false) => scribe is not null ? Write(scribe, deed, isLong) : Try(async () =>
    {
        await using var connection = await Open();
        await using var transaction = await connection.BeginTransactionAsync();
        var result = await deed(new(connection, transaction));
        await transaction.CommitAsync();
        return result;
    });

    async Task<T> Write<T>(Scribe scribe, Func<Change, Task<T>> deed, bool isLong)
    {
        if (!isLong) return await scribe.Write(deed);
        await longTurn.WaitAsync();
        try
        {
            return await scribe.Write(deed);
        }
        finally
        {
            longTurn.Release();
        }
    }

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

    /// <summary>
    /// Also true after a conflict, such as a name that somebody else took a moment ago: the retry sees the new state and answers accordingly.
    /// </summary>
    static bool WillPass(DbException trouble) =>
        trouble.IsTransient || trouble.SqlState is PostgresErrorCodes.UniqueViolation or PostgresErrorCodes.ForeignKeyViolation;

    /// <summary>Reserves the last disk space for money, purchases and logins. Call this before storing new accounts, cars or pictures.</summary>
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

    /// <summary>Readable only by the user who runs the server, because the file holds the key that signs tickets for rooms.</summary>
    void CreateFile()
    {
        if (Path.GetDirectoryName(place) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        var owners = new FileStreamOptions { Mode = FileMode.OpenOrCreate, Access = FileAccess.ReadWrite, Share = FileShare.ReadWrite };
        if (!OperatingSystem.IsWindows()) owners.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using var _ = File.Open(place, owners);
    }

    DbConnection Connect() => IsEmbedded ? new SqliteConnection(new SqliteConnectionStringBuilder { DataSource = place }.ConnectionString) : new NpgsqlConnection(place);
}
