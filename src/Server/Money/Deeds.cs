using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <summary>
/// Runs requests that must not take effect twice. A game that missed the response retries with the same key, on any server, and gets the first answer again.
/// Each device sends one request after the other, so its last answer is kept for as long as the device is offline; older ones are deleted after a week, within
/// which a player may restore older saves.
/// </summary>
sealed class Deeds(Database database)
{
    const int MostKept = 2000; // answers per player, far more than games need in a week: only after a flood of requests are some deleted earlier
    const int CountsEvery = 20; // requests; counting all stored answers takes longer than a change of money
    static readonly TimeSpan memory = TimeSpan.FromDays(7);
    static readonly JsonSerializerOptions exactly = new(Json.Options)
    {
        RespectRequiredConstructorParameters = true, UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow,
    };

    int wishes; // since this server started

    public Task<T> Once<T>(Player player, Func<Change, Task<T>> deed, bool isLong = false) => database.Write(async change =>
    {
        if (player.Key is null) return await deed(change);
        string device = player.Key.Split('.')[0]; // keys consist of the device's id and a part of their own
        if (await change.Run($"""
            INSERT INTO wishes (player, key, device, answer, done_at) VALUES ({player.Id}, {player.Key}, {device}, '', {Moment.Now}) ON CONFLICT DO NOTHING
            """) == 0)
            return Read<T>((await change.Text($"SELECT answer FROM wishes WHERE player = {player.Id} AND key = {player.Key}"))!);
        var answer = await deed(change);
        await change.Run($"""
            UPDATE wishes SET answer = {JsonSerializer.Serialize(answer, Json.Options)} WHERE player = {player.Id} AND key = {player.Key};
            DELETE FROM wishes WHERE player = {player.Id} AND device = {device} AND done_at < {Moment.Ago(memory)}
            """);
        if (Interlocked.Increment(ref wishes) % CountsEvery == 0)
            await change.Run($"""
                DELETE FROM wishes WHERE player = {player.Id}
                AND done_at < (SELECT done_at FROM wishes WHERE player = {player.Id} ORDER BY done_at DESC LIMIT 1 OFFSET {MostKept})
                """);
        return answer;
    }, isLong);

    static T Read<T>(string answer)
    {
        try
        {
            return JsonSerializer.Deserialize<T>(answer, exactly)!;
        }
        catch (JsonException)
        {
            throw new Refused(409, "This key belongs to another wish."); // retrying would not help
        }
    }
}
