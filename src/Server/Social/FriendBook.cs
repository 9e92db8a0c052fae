/*
 * Manages friend requests and friendships, and searches for players by id or by the beginning of
 * their name. An open request is one row, while a friendship is two, one for each direction, so
 * that reading one side is enough. Ask and Accept both end in Join when two players become
 * friends; Drop and End remove rows. Each change writes its messages inside the same write and
 * delivers them once that has returned, through Tell, which first deletes older news about the
 * same player.
 */
using Kestrava.Realtime;
using Kestrava.Server.Data;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Social;

sealed record Friend(string FriendId, string Username, long Xp, int SelectedProfilePictureId, DateTime LastLoginAt);
/// <summary>
/// The other player is the receiver in a list of sent requests and the sender in a list of received
/// ones.
/// </summary>
sealed record FriendRequest(string RequestId, string OtherUserId, string OtherUsername, int SelectedProfilePictureId);
sealed record FriendsAtOnce(List<Friend> Friends, List<FriendRequest> SentRequests, List<FriendRequest> ReceivedRequests, List<Whereabouts> Presence);
sealed record Found(string UserId, string Username, long Xp, int SelectedProfilePictureId, Friendship FriendshipStatus, string? RequestId);
/// <summary>
/// Both totals are 0 when the caller did not ask for them; HasMore is right either way.
/// </summary>
sealed record FoundPage(long TotalRecords, long TotalPages, bool HasMore, List<Found> Players);

/// <summary>How a player relates to the one who asks. Games rely on the numbers.</summary>
enum Friendship { None, Friends, RequestSent, RequestReceived }

/// <summary>Friendships: asking, answering, ending, and finding people.</summary>
sealed class FriendBook(Database database, Inbox inbox)
{
    const string News = "friend_update";
    const int MostRequests = 100, MostFriends = 500;
    const int ShortestQuery = 3, LongestPage = 100;
    const string LastLetter = "\U0010FFFF"; // end of a search by prefix; emoji sort behind the letters of all languages

    // ---- reading

    public Task<FriendsAtOnce> Everything(string user) => database.Read(async change =>
        new FriendsAtOnce(await All(change, user), await Sent(change, user), await Received(change, user), await Presence.OfFriends(change, user)));

    /// <summary>
    /// These open a read of their own; the static ones below work within a given read, so that
    /// Everything gathers its lists in a single one.
    /// </summary>
    public Task<List<Friend>> All(string user) => database.Read(change => All(change, user));
    public Task<List<FriendRequest>> Sent(string user) => database.Read(change => Sent(change, user));
    public Task<List<FriendRequest>> Received(string user) => database.Read(change => Received(change, user));

    /// <summary>
    /// Looks at one direction only, which suffices because Join writes both.
    /// </summary>
    static Task<List<Friend>> All(Change change, string user) => change.All(
        $"SELECT id, name, xp, picture, last_login_at FROM friends JOIN users ON id = friend_id WHERE user_id = {user} ORDER BY name_key",
        row => new Friend(row.GetString(0), row.GetString(1), row.GetInt64(2), row.GetInt32(3), row.GetTime(4)));

    static Task<List<FriendRequest>> Sent(Change change, string user) => change.All(
        $"SELECT r.id, users.id, name, picture FROM friend_requests r JOIN users ON users.id = receiver WHERE sender = {user} ORDER BY name_key", ReadRequest);

    static Task<List<FriendRequest>> Received(Change change, string user) => change.All(
        $"SELECT r.id, users.id, name, picture FROM friend_requests r JOIN users ON users.id = sender WHERE receiver = {user} ORDER BY name_key", ReadRequest);

    /// <summary>
    /// Both queries above must select their columns in this order.
    /// </summary>
    static FriendRequest ReadRequest(System.Data.IDataRecord row) => new(row.GetString(0), row.GetString(1), row.GetString(2), row.GetInt32(3));

    // ---- asking and answering

    /// <summary>Players who ask each other become friends at once.</summary>
    public async Task<(string RequestId, bool AreFriends)> Ask(string sender, string receiver)
    {
        if (sender == Limits.Id(receiver)) throw new Refused(400, "You cannot be your own friend.");
        var (request, areFriends, messages) = await database.Write<(string, bool, Message[])>(async change =>
        {
            // Both players arrive at the same id, the smaller one in ordinal order: for k7 and m2
            // it is k7, whoever asks. Holding one's own id instead would let the two requests pass
            // each other.
            await change.Hold(new("users"), string.CompareOrdinal(sender, receiver) < 0 ? sender : receiver); // both may ask at the same moment
            await inbox.Mind(change, sender, receiver);
            string name = await NameOf(change, sender);
            string receiverName = await NameOf(change, receiver);
            if (await AreFriends(change, sender, receiver)) throw new Refused(409, "You are already friends.");
            // The other player has asked before, so that request is used up and its id returned,
            // instead of adding a second one in the opposite direction.
            if (await change.Text($"DELETE FROM friend_requests WHERE sender = {receiver} AND receiver = {sender} RETURNING id") is { } asked)
            {
                // The two are swapped on purpose: the one who asked first counts as the sender and
                // gets the message from Join. The player asking now gets the second message.
                var joined = await Join(change, asked, receiver, sender, name);
                return (asked, true, [joined, await Tell(change, sender, "accepted", asked, receiver, receiverName)]);
            }
            // Comes after the check for a request from the other side, so a player with 100 open
            // requests can still become friends this way.
            if (await change.Number($"SELECT count(*) FROM friend_requests WHERE sender = {sender}") >= MostRequests)
                throw new Refused(409, "Too many requests are waiting for an answer.");
            string id = Secrets.NewLongId();
            // No inserted row means a conflict with a request that is already there.
            if (await change.Run($"INSERT INTO friend_requests (id, sender, receiver) VALUES ({id}, {sender}, {receiver}) ON CONFLICT DO NOTHING") == 0)
                throw new Refused(409, "You have already asked.");
            return (id, false, [await Tell(change, receiver, "received", id, sender, name)]);
        });
        foreach (var message in messages) inbox.Deliver(message);
        return (request, areFriends);
    }

    /// <summary>Only the player who was asked may accept.</summary>
    public async Task Accept(string user, string request) => inbox.Deliver(await database.Write(async change =>
    {
        // The condition on the receiver keeps senders from accepting their own requests, and the
        // deletion makes a second attempt end in 409.
        string sender = await change.Text($"DELETE FROM friend_requests WHERE id = {Limits.Id(request)} AND receiver = {user} RETURNING sender")
            ?? throw Over();
        return await Join(change, request, sender, user, await NameOf(change, user));
    }));

    /// <summary>Declines a received request, or withdraws a sent one.</summary>
    public async Task Drop(string user, string request) => inbox.Deliver(await database.Write(async change =>
    {
        // Returns both ids in one text with a space between them, so ids must not contain spaces.
        string sides = await change.Text($"""
            DELETE FROM friend_requests WHERE id = {Limits.Id(request)} AND (receiver = {user} OR sender = {user}) RETURNING sender || ' ' || receiver
            """) ?? throw Over();
        // The user is one of the two, so a text that begins with this id marks the sender; no id
        // may be the beginning of another. From "k7 m2", k7 is the sender and m2 hears
        // "cancelled"; if m2 drops the request, k7 hears "rejected".
        bool isSender = sides.StartsWith(user, StringComparison.Ordinal);
        return await Tell(change, sides.Split(' ')[isSender ? 1 : 0], isSender ? "cancelled" : "rejected", request, user, await NameOf(change, user));
    }));

    /// <summary>Either the game retries after a lost response, or the other player was faster. This status makes games reload their friends.</summary>
    static Refused Over() => new(409, "This request no longer exists.");

    /// <summary>
    /// Removes both directions in one statement, whichever of the two players ends it. No deleted
    /// row means that there was no friendship, and nobody is told.
    /// </summary>
    public async Task End(string user, string friend) => inbox.Deliver(await database.Write(async change =>
    {
        int ended = await change.Run(
            $"DELETE FROM friends WHERE (user_id = {user} AND friend_id = {Limits.Id(friend)}) OR (user_id = {friend} AND friend_id = {user})");
        return ended == 0 ? throw new Refused(404, "You are not friends.") : await Tell(change, friend, "removed", null, user, await NameOf(change, user));
    }));

    /// <summary>
    /// Here the sender is the one who asked and gets the message, and the receiver is the one who
    /// agreed.
    /// </summary>
    static async Task<Message> Join(Change change, string request, string sender, string receiver, string receiverName)
    {
        // For k7 and m2 the first pass checks the limit of k7 and adds m2 to that list, the second
        // does the reverse. Either player with 500 friends stops the whole step, so callers must
        // run it inside their write.
        foreach (var (one, other) in new[] { (sender, receiver), (receiver, sender) })
        {
            if (await change.Number($"SELECT count(*) FROM friends WHERE user_id = {one}") >= MostFriends)
                throw new Refused(409, "There is no room for more friends.");
            await change.Run($"INSERT INTO friends (user_id, friend_id) VALUES ({one}, {other}) ON CONFLICT DO NOTHING");
        }
        return await Tell(change, sender, "accepted", request, receiver, receiverName);
    }

    /// <summary>
    /// Keeps only the latest notification from each player, so that nobody can fill another player's inbox by asking and withdrawing again and again.
    /// </summary>
    static async Task<Message> Tell(Change change, string user, string op, string? requestId, string otherUserId, string otherUsername)
    {
        // Finds older news by the text of the stored payload: for k7 it looks for
        // "other_user_id":"k7". It therefore depends on how Inbox.Put spells the property
        // otherUserId, and on no space after the colon.
        await change.Run($"""
            DELETE FROM notifications WHERE user_id = {user} AND type = {News} AND payload LIKE {$"%\"other_user_id\":\"{otherUserId}\"%"}
            """);
        return await Inbox.Put(change, user, News, new { op, requestId, otherUserId, otherUsername });
    }

    /// <summary>
    /// One direction is enough, because both rows are added and removed together.
    /// </summary>
    public static async Task<bool> AreFriends(Change change, string one, string other) =>
        await change.Text($"SELECT friend_id FROM friends WHERE user_id = {one} AND friend_id = {other}") is not null;

    /// <summary>
    /// Also serves as a check that a player exists: callers that ignore the name still rely on the
    /// 404.
    /// </summary>
    public static async Task<string> NameOf(Change change, string user) =>
        await change.Text($"SELECT name FROM users WHERE id = {user}") ?? throw new Refused(404, "Nobody has this id.");

    // ---- finding people

    public Task<FoundPage> Search(string user, string? query, Friendship? only, int size, int page, bool withTotal)
    {
        // The length is checked after trimming and Spelling.Plain, so what counts is the text that
        // is really searched for.
        string begin = Spelling.Plain(query?.Trim() ?? "");
        if (begin.Length < ShortestQuery) throw new Refused(400, $"Query must be at least {ShortestQuery} characters.");
        size = Math.Clamp(size, 1, LongestPage);
        // Pages start at 1: page 3 with 20 players skips 40. A page above 100 is treated as 100,
        // which bounds the rows to skip at 9,900.
        int start = (Math.Clamp(page, 1, LongestPage) - 1) * size;
        // These stay FormattableString because a plain string would already have the user id
        // written into its text, instead of keeping it as a separate value.
        FormattableString friends = $"SELECT friend_id FROM friends WHERE user_id = {user}",
            asked = $"SELECT receiver FROM friend_requests WHERE sender = {user}",
            askers = $"SELECT sender FROM friend_requests WHERE receiver = {user}";
        // Without a filter the fragment is empty. None has to exclude friends and requests in both
        // directions, since no row says that two players are strangers.
        FormattableString those = only switch
        {
            Friendship.None => $"AND users.id NOT IN ({friends} UNION ALL {asked} UNION ALL {askers})",
            Friendship.Friends => $"AND users.id IN ({friends})",
            Friendship.RequestSent => $"AND users.id IN ({asked})",
            Friendship.RequestReceived => $"AND users.id IN ({askers})",
            _ => $"",
        };
        return database.Read(async change =>
        {
            // each of the two columns has an index, but a query for both would sort all players whose name matches
            bool isId = await change.Text($"SELECT id FROM users WHERE id = {begin}") is not null;
            // An exact id wins over names. Otherwise the range stands for a prefix: "ann" finds
            // "ann" and "anna" but not "ano", which sorts behind the upper end. The cast is needed
            // because two interpolated strings would give the conditional the type string.
            FormattableString called = isId ? (FormattableString)$"users.id = {begin}" : $"name_key >= {begin} AND name_key < {begin + LastLetter}";
            FormattableString where = $"WHERE users.id <> {user} AND {called} {those}";
            // Fetches one row more than the page holds, 21 for 20, to learn whether another page
            // follows. The limit sits in the inner query, so the joins look up just these rows;
            // the outer query sorts again because a join promises no order.
            var found = await change.All($"""
                SELECT users.id, name, xp, picture, f.friend_id, s.id, r.id
                FROM (SELECT users.* FROM users {where} ORDER BY name_key LIMIT {size + 1} OFFSET {start}) users
                LEFT JOIN friends f ON f.user_id = {user} AND f.friend_id = users.id
                LEFT JOIN friend_requests s ON s.sender = {user} AND s.receiver = users.id
                LEFT JOIN friend_requests r ON r.receiver = {user} AND r.sender = users.id ORDER BY name_key
                """, ReadFound);
            // Counting stops at 100 pages, for example at 2,000 players with 20 on a page, since
            // no later page can be requested. A broad query thus does not count all its matches.
            long total = withTotal ? await change.Number($"SELECT count(*) FROM (SELECT 1 FROM users {where} LIMIT {size * LongestPage}) found") : 0;
            bool hasMore = found.Count > size;
            // Rounds up: 41 players with 20 on a page make 60 / 20 = 3 pages, and none make 0. The
            // extra row is cut off before the list is returned.
            return new FoundPage(total, (total + size - 1) / size, hasMore, hasMore ? found[..size] : found);
        });
    }

    static Found ReadFound(System.Data.IDataRecord row)
    {
        // Columns 4 to 6 come from the left joins and are null where no row matched. Friendship is
        // checked first, then a sent request, then a received one, and the id of the request
        // follows the same preference for the sent one.
        string? sent = row.GetText(5), received = row.GetText(6);
        var friendship = !row.IsDBNull(4) ? Friendship.Friends
            : sent is not null ? Friendship.RequestSent
            : received is not null ? Friendship.RequestReceived : Friendship.None;
        return new(row.GetString(0), row.GetString(1), row.GetInt64(2), row.GetInt32(3), friendship, sent ?? received);
    }
}
