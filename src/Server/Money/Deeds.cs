using System.Text.Json;
using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <summary>
/// What must not happen twice. A game whose answer got lost asks again with the same key, on any machine, and reads the first answer.
/// </summary>
sealed class Deeds(Database database) : BackgroundService
{
    static readonly TimeSpan memory = TimeSpan.FromDays(1), sweep = TimeSpan.FromHours(1);

    public Task<T> Once<T>(Player player, Func<Change, Task<T>> deed) => database.Write(async change =>
    {
        if (player.Key is null) return await deed(change);
        string key = $"{player.Id} {player.Key}";
        if (await change.Run($"INSERT INTO deeds (key, answer, done_at) VALUES ({key}, '', {Moment.Now}) ON CONFLICT DO NOTHING") == 0)
            return JsonSerializer.Deserialize<T>((await change.Text($"SELECT answer FROM deeds WHERE key = {key}"))!, Json.Options)!;
        var answer = await deed(change);
        await change.Run($"UPDATE deeds SET answer = {JsonSerializer.Serialize(answer, Json.Options)} WHERE key = {key}");
        return answer;
    });

    protected override async Task ExecuteAsync(CancellationToken stopping)
    {
        using var timer = new PeriodicTimer(sweep);
        do await database.Write(change => change.Run($"DELETE FROM deeds WHERE done_at < {Moment.Ago(memory)}"));
        while (await timer.WaitForNextTickAsync(stopping));
    }
}
