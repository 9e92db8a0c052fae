using System.Threading.Channels;
using Microsoft.Data.Sqlite;

namespace Kestrava.Server.Data;

/// <summary>
/// A file has one writer. Whoever comes while he writes is served in his next round, and all of one round share a commit: the disk is the slow part,
/// and one visit serves them all. Nobody hears of success before it is on the disk.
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
            while (round.Count < MostTogether && waiting.Reader.TryRead(out var deed)) round.Add((deed, null)); // whatever happens now, each gets his answer
            try
            {
                await using var transaction = connection.BeginTransaction();
                var change = new Change(connection, transaction);
                for (int i = 0; i < round.Count; i++) round[i] = (round[i].Deed, await Try(change, round[i].Deed));
                transaction.Commit();
            }
            catch (Exception trouble) // of the disk: nothing of this round has happened
            {
                for (int i = 0; i < round.Count; i++) round[i] = (round[i].Deed, round[i].Trouble ?? trouble);
            }
            foreach (var (deed, trouble) in round)
                if (trouble is null) deed.Done.SetResult();
                else deed.Done.SetException(trouble);
            round.Clear();
        }
    }

    /// <summary>A deed that fails takes back its own changes and nobody else's.</summary>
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
