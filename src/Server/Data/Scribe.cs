using System.Threading.Channels;
using Microsoft.Data.Sqlite;

namespace Kestrava.Server.Data;

/// <summary>
/// The only writer of an SQLite file. Changes that arrive while it writes are collected for the next round and share one commit, because the disk is the slow
/// part. No change is reported as done before it is on the disk.
/// </summary>
sealed class Scribe : IAsyncDisposable
{
    const int MostTogether = 200;

    readonly Channel<Deed> waiting = Channel.CreateUnbounded<Deed>(new() { SingleReader = true });
    readonly SqliteConnection connection;
    readonly Task rounds;

    sealed record Deed(Func<Change, Task> Work, TaskCompletionSource Done);

    public Scribe(SqliteConnection connection)
    {
        this.connection = connection;
        connection.Open();
        using var command = connection.CreateCommand();
        command.CommandText = "PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; PRAGMA foreign_keys=ON";
        command.ExecuteNonQuery();
        rounds = Task.Run(Work);
    }

    public async Task<T> Write<T>(Func<Change, Task<T>> deed)
    {
        T result = default!;
        var done = new TaskCompletionSource(TaskCreationOptions.RunContinuationsAsynchronously);
        await waiting.Writer.WriteAsync(new(async change => result = await deed(change), done));
        await done.Task;
        return result;
    }

    async Task Work()
    {
        var round = new List<(Deed Deed, Exception? Trouble)>();
        while (await waiting.Reader.WaitToReadAsync())
        {
            while (round.Count < MostTogether && waiting.Reader.TryRead(out var deed)) round.Add((deed, null)); // from here on, each of them must be answered
            try
            {
                await using var transaction = connection.BeginTransaction();
                var change = new Change(connection, transaction);
                for (int i = 0; i < round.Count; i++) round[i] = (round[i].Deed, await Try(change, round[i].Deed));
                transaction.Commit();
            }
            catch (Exception trouble) // the disk failed, and the whole round was rolled back
            {
                for (int i = 0; i < round.Count; i++) round[i] = (round[i].Deed, round[i].Trouble ?? trouble);
            }
            foreach (var (deed, trouble) in round)
                if (trouble is null) deed.Done.SetResult();
                else deed.Done.SetException(trouble);
            round.Clear();
        }
    }

    /// <summary>Uses a savepoint, so that a change that fails rolls back only itself.</summary>
    static async Task<Exception?> Try(Change change, Deed deed)
    {
        await change.Run($"SAVEPOINT deed");
        Exception? trouble = null;
        try
        {
            await deed.Work(change);
        }
        catch (Exception fault)
        {
            trouble = fault;
            await change.Run($"ROLLBACK TO deed");
        }
        await change.Run($"RELEASE deed");
        return trouble;
    }

    public async ValueTask DisposeAsync()
    {
        waiting.Writer.Complete();
        await rounds;
        await connection.DisposeAsync();
    }
}
