using System.Data;
using Microsoft.Data.Sqlite;

namespace Kestrava.Server;

/// <summary>Everything that lasts, in one file. Every change is one transaction, so a killed server leaves no half-done deed.</summary>
sealed class Database(string file)
{
    const string Tables = """
        CREATE TABLE IF NOT EXISTS users (id text PRIMARY KEY, name text NOT NULL, device_hash text NOT NULL UNIQUE, created_at text NOT NULL);
        CREATE TABLE IF NOT EXISTS sessions (token_hash text PRIMARY KEY, user_id text NOT NULL REFERENCES users, expires_at text NOT NULL);
        CREATE INDEX IF NOT EXISTS sessions_by_user ON sessions (user_id);
        CREATE TABLE IF NOT EXISTS secrets (name text PRIMARY KEY, value text NOT NULL);
        """;

    readonly SemaphoreSlim pen = new(1); // the file has one writer; queueing here is fairer than its own retries

    public Task CreateTables()
    {
        if (Path.GetDirectoryName(file) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        return Write(change => change.Run($"{new Change.Text(Tables)}"));
    }

    /// <summary>Runs a change as a whole or not at all.</summary>
    public async Task<T> Write<T>(Func<Change, Task<T>> work)
    {
        await pen.WaitAsync();
        try
        {
            await using var connection = await Open();
            await using var transaction = connection.BeginTransaction();
            var result = await work(new(connection, transaction));
            await transaction.CommitAsync();
            return result;
        }
        finally
        {
            pen.Release();
        }
    }

    public async Task<T> Read<T>(Func<Change, Task<T>> work)
    {
        await using var connection = await Open();
        return await work(new(connection, null));
    }

    async Task<SqliteConnection> Open()
    {
        var connection = new SqliteConnection($"Data Source={file}");
        await connection.OpenAsync();
        await new Change(connection, null).Run($"PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; PRAGMA foreign_keys=ON");
        return connection;
    }
}

/// <summary>A connection inside a transaction. Values in the text become parameters, so no text of a player is ever read as SQL.</summary>
sealed class Change(SqliteConnection connection, SqliteTransaction? transaction)
{
    /// <summary>The only kind of value that goes into a statement as it is.</summary>
    public readonly record struct Text(string Sql);

    public async Task<int> Run(FormattableString sql)
    {
        await using var command = Command(sql);
        return await command.ExecuteNonQueryAsync();
    }

    public async Task<List<T>> All<T>(FormattableString sql, Func<IDataRecord, T> read)
    {
        await using var command = Command(sql);
        await using var rows = await command.ExecuteReaderAsync();
        var all = new List<T>();
        while (await rows.ReadAsync()) all.Add(read(rows));
        return all;
    }

    public async Task<T?> First<T>(FormattableString sql, Func<IDataRecord, T> read) where T : class => (await All(sql, read)).FirstOrDefault();

    SqliteCommand Command(FormattableString sql)
    {
        var command = connection.CreateCommand();
        command.Transaction = transaction;
        var names = new object?[sql.ArgumentCount];
        for (int i = 0; i < names.Length; i++)
        {
            object? value = sql.GetArgument(i);
            names[i] = value is Text text ? text.Sql : $"@p{i}";
            if (value is not Text) command.Parameters.AddWithValue($"@p{i}", value ?? DBNull.Value);
        }
        command.CommandText = string.Format(sql.Format, names);
        return command;
    }
}
