using System.Text.Json;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Social;

namespace Kestrava.Server.Notifications;

sealed record Notification(string Id, string Type, JsonElement Payload, DateTime CreatedAt);

/// <summary>
/// Notifications for players. Each one is kept until the game confirms that it was booked, and games remember what they have booked, so none is lost or counted
/// twice, whatever fails in between.
/// </summary>
sealed class Inbox(Database database, Channels channels)
{
    const int MostAtOnce = 200, MostUnread = 1000, MostOfStrangers = 500; // strangers cannot fill the inbox, so friends always get through
    const int MostOfOne = 25; // unread messages from the same sender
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

    /// <summary>Call this before anything that sends a player an unasked notification: it refuses when the sender or the inbox has reached a limit.</summary>
    public async Task Mind(Change change, string sender, string receiver)
    {
        if (!letters.Allows($"{sender} {receiver}")) throw new Refused(429, "Too many attempts. Please wait a minute.");
        int most = await FriendBook.AreFriends(change, sender, receiver) ? MostUnread : MostOfStrangers;
        if (await change.Number($"SELECT count(*) FROM notifications WHERE user_id = {receiver}") >= most)
            throw new Refused(409, "This player cannot be reached now.");
        if (await change.Number($"SELECT count(*) FROM notifications WHERE user_id = {receiver} AND sender = {sender}") >= MostOfOne)
            throw new Refused(409, "This player has not read your last message yet.");
    }

    /// <summary>Stores a notification in the same transaction as the change that it reports. Call <see cref="Deliver"/> afterwards.</summary>
    public static async Task<Message> Put(Change change, string user, string type, object payload, string? sender = null)
    {
        var notification = new Notification(Secrets.NewLongId(), type, JsonSerializer.SerializeToElement(payload, Json.Options), Moment.Read(Moment.Now));
        await change.Run($"""
            INSERT INTO notifications (id, user_id, type, payload, created_at, sender)
            VALUES ({notification.Id}, {user}, {type}, {notification.Payload.GetRawText()}, {Moment.Now}, {sender})
            """);
        return new(user, "notification", notification);
    }

    /// <summary>Sends it at once to a player who is online. Others find it in their inbox later.</summary>
    public void Deliver(Message message) => channels.Tell(message);
}
