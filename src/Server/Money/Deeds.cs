using System.Text.Json;
using System.Text.Json.Serialization;
using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <summary>
/// What must not happen twice. A game whose answer got lost asks again with the same key, on any machine, and reads the first answer.
/// </summary>
sealed class Deeds(Database database, ILogger<Deeds> log) : Rounds(beat: TimeSpan.FromHours(1), log)
{
    static readonly TimeSpan memory = TimeSpan.FromDays(1);
    static readonly JsonSerializerOptions exactly = new(Json.Options) { RespectRequiredConstructorParameters = true, UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow };

    public Task<T> Once<T>(Player player, Func<Change, Task<T>> deed) => database.Write(async change =>
    {
        if (player.Key is null) return await deed(change);
        string key = $"{player.Id} {player.Key}";
        if (await change.Run($"INSERT INTO deeds (key, answer, done_at) VALUES ({key}, '', {Moment.Now}) ON CONFLICT DO NOTHING") == 0)
            return Read<T>((await change.Text($"SELECT answer FROM deeds WHERE key = {key}"))!);
        var answer = await deed(change);
        await change.Run($"UPDATE deeds SET answer = {JsonSerializer.Serialize(answer, Json.Options)} WHERE key = {key}");
        return answer;
    });

    static T Read<T>(string answer)
    {
        try
        {
            return JsonSerializer.Deserialize<T>(answer, exactly)!;
        }
        catch (JsonException)
        {
            throw new Refused(409, "This key belongs to another wish."); // asking again would not help
        }
    }

    protected override Task Round() => database.Write(change => change.Run($"DELETE FROM deeds WHERE done_at < {Moment.Ago(memory)}"));
}
