using System.Data;
using System.Data.Common;
using System.Runtime.CompilerServices;
using Npgsql;

namespace Kestrava.Server.Data;

/// <summary>Runs SQL, usually within a transaction. Interpolated values become parameters, so text from players is never read as SQL.</summary>
sealed class Change(DbConnection connection, DbTransaction? transaction)
{
    /// <summary>The only kind of value that is inserted as it is: for SQL written in this program, never for anything from outside.</summary>
    public readonly record struct Sql(string Text);

    /// <summary>Joins pieces with commas.</summary>
    public static FormattableString List(IEnumerable<FormattableString> pieces)
    {
        object[] all = [.. pieces];
        return FormattableStringFactory.Create(string.Join(", ", all.Select(static (_, i) => $"{{{i}}}")), all);
    }

    /// <summary>Returns the number of changed rows.</summary>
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
    public async Task<string?> Text(FormattableString sql) => await First(sql, row => row.GetString(0));
    public async Task<long> Number(FormattableString sql) => (await All(sql, row => row.GetInt64(0))).FirstOrDefault();

    /// <summary>Locks a row until this transaction ends; others that lock it wait, and then see the result. SQLite has only one writer anyway.</summary>
    public async Task Hold(Sql table, string id)
    {
        if (connection is NpgsqlConnection) await Run($"SELECT 1 FROM {table} WHERE id = {id} FOR NO KEY UPDATE");
    }

    /// <summary>Transactions that pass the same number run one after the other.</summary>
    public async Task TakeTurn(long matter)
    {
        if (connection is NpgsqlConnection) await Run($"SELECT pg_advisory_xact_lock({matter})");
    }

    DbCommand Command(FormattableString sql)
    {
        var command = connection.CreateCommand();
        command.Transaction = transaction;
        command.CommandText = Write(sql, command);
        return command;
    }

    /// <summary>Statements can be nested, each with its own values.</summary>
    static string Write(FormattableString sql, DbCommand command)
    {
        var names = new object?[sql.ArgumentCount];
        for (int i = 0; i < names.Length; i++)
            names[i] = sql.GetArgument(i) switch
            {
                Sql piece => piece.Text,
                FormattableString piece => Write(piece, command),
                var value => Bind(value, command),
            };
        return string.Format(sql.Format, names);
    }

    static string Bind(object? value, DbCommand command)
    {
        var parameter = command.CreateParameter();
        if (value is string text && !IsText(text)) throw new Refused(400, "This is no text.");
        (parameter.ParameterName, parameter.Value) = ($"@p{command.Parameters.Count}", value ?? DBNull.Value);
        command.Parameters.Add(parameter);
        return parameter.ParameterName;
    }

    /// <summary>False for NUL characters and lone surrogates, which not every database accepts and not every client can read.</summary>
    static bool IsText(string text)
    {
        if (text.Contains('\0')) return false;
        for (int i = text.AsSpan().IndexOfAnyInRange('\ud800', '\udfff'); i >= 0 && i < text.Length; i++)
            if (char.IsSurrogate(text[i]) && (i + 1 == text.Length || !char.IsSurrogatePair(text[i], text[++i]))) return false;
        return true;
    }
}
