using System.Data.Common;
using System.Text;
using Microsoft.Data.Sqlite;
using Npgsql;

namespace Kestrava.Server.Tests;

/// <summary>
/// A new database that is deleted after its test: a file, or one in a PostgreSQL, where the tests then make and drop their own:
/// <c>KESTRAVA_POSTGRES="Host=127.0.0.1;Username=postgres;Password=…" ./test Server</c>
/// </summary>
sealed class Book : IDisposable
{
    static readonly string? postgres = Environment.GetEnvironmentVariable("KESTRAVA_POSTGRES");

    readonly string name = $"kestrava_test_{Guid.NewGuid():N}";

    public Book()
    {
        if (postgres is null) Place = Path.Combine(Directory.CreateTempSubdirectory("kestrava-server").FullName, "test.db");
        else
        {
            Run(new NpgsqlConnection(postgres), $"CREATE DATABASE {name}");
            Place = new NpgsqlConnectionStringBuilder(postgres) { Database = name }.ConnectionString;
        }
    }

    /// <summary>Whether several servers may use it.</summary>
    public bool IsShared => postgres is not null;

    /// <summary>The database as the server's settings name it.</summary>
    public string Place { get; }

    public object? Write(string sql) => Run(postgres is null ? new SqliteConnection($"Data Source={Place}") : new NpgsqlConnection(Place), sql);

    /// <summary>The whole content, as a thief of the database would have it.</summary>
    public string ReadAll() => postgres is null
        ? string.Concat(Directory.GetFiles(Path.GetDirectoryName(Place)!).Select(static file => Encoding.Latin1.GetString(ReadShared(file))))
        : (string)Write("SELECT CAST(schema_to_xml('public', true, false, '') AS text)")!;

    static byte[] ReadShared(string file)
    {
        using var stream = new FileStream(file, FileMode.Open, FileAccess.Read, FileShare.ReadWrite);
        byte[] bytes = new byte[stream.Length];
        stream.ReadExactly(bytes);
        return bytes;
    }

    static object? Run(DbConnection connection, string sql)
    {
        using var _ = connection;
        connection.Open();
        using var command = connection.CreateCommand();
        command.CommandText = sql;
        return command.ExecuteScalar();
    }

    public void Dispose()
    {
        if (postgres is null)
        {
            SqliteConnection.ClearAllPools();
            Directory.Delete(Path.GetDirectoryName(Place)!, recursive: true);
        }
        else
        {
            NpgsqlConnection.ClearAllPools();
            Run(new NpgsqlConnection(postgres), $"DROP DATABASE {name} WITH (FORCE)");
        }
    }
}
