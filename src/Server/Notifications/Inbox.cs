using System.Text.Json;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Social;

namespace Kestrava.Server.Notifications;

sealed record Notification(string Id, string Type, JsonElement Payload, DateTime CreatedAt);

/// <summary>
/// What players have to hear. A notification stays until the game says that it has booked it, and games remember what they have booked: none is lost
/// and none counts twice, whoever fails in between.
/// </summary>
sealed class Inbox(Database database, Channels channels)
{
    const int MostAtOnce = 200, MostUnread = 1000, MostOfStrangers = 500; // friends get through when strangers have had their share
    const int MostOfOne = 25; // unread letters
    const int LettersPerMinute = 12; // from one player to another

    readonly Throttle letters = new(LettersPerMinute, TimeSpan.FromMinutes(1));

    public Task<List<Notification>> Read(string user) => database.Read(change => Read(change, user));

    public static Task<List<Notification>> Read(Change change, string user) => change.All(
        $"SELECT id, type, payload, created_at FROM notifications WHERE user_id = {user} ORDER BY created_at LIMIT {MostAtOnce}",
        row => new Notification(row.GetString(0), row.GetString(1), JsonDocument.Parse(row.GetString(2)).RootElement, row.GetTime(3)));

    public Task Forget(string user, string[]? ids) => database.Write(async change =>
    {
        foreach (string id in (ids ?? []).Take(MostAtOnce)) await change.Run($"DELETE FROM notifications WHERE id = {id} AND user_id = {user}");
    });

    /// <summary>Called before a player does what another one must hear of, wanted or not.</summary>
    public async Task Mind(Change change, string sender, string receiver)
    {
        if (!letters.Allows($"{sender} {receiver}")) throw new Refused(429, "Too many tries. Please wait a minute.");
        int most = await FriendBook.AreFriends(change, sender, receiver) ? MostUnread : MostOfStrangers;
        if (await change.Number($"SELECT count(*) FROM notifications WHERE user_id = {receiver}") >= most)
            throw new Refused(409, "This player cannot be reached now.");
        if (await change.Number($"SELECT count(*) FROM notifications WHERE user_id = {receiver} AND sender = {sender}") >= MostOfOne)
            throw new Refused(409, "This player has not read your last news yet.");
    }

    /// <summary>Writes it down in the same transaction as the deed that it tells of. Afterwards <see cref="Deliver"/> it.</summary>
    public static async Task<Message> Put(Change change, string user, string type, object payload, string? sender = null)
    {
        var notification = new Notification(Secrets.NewLongId(), type, JsonSerializer.SerializeToElement(payload, Json.Options), Moment.Read(Moment.Now));
        await change.Run($"""
            INSERT INTO notifications (id, user_id, type, payload, created_at, sender)
            VALUES ({notification.Id}, {user}, {type}, {notification.Payload.GetRawText()}, {Moment.Now}, {sender})
            """);
        return new(user, "notification", notification);
    }

    /// <summary>Tells a player who is online at once. Whoever is not finds it when he comes.</summary>
    public void Deliver(Message message) => channels.Tell(message);
}
