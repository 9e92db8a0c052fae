/*
 * Keeps clans, their members and open invitations in the database, and tells players about
 * invitations and the answers to them. Founding a clan and accepting an invitation both go through
 * Join, which enforces the size limit and turns down the player's other invitations. Messages are
 * written to the inbox inside the same write as the change they report, and delivered after that
 * write has returned. Promote and Leave update the clan's row before they look at roles, so that
 * two of them cannot both act on the same old state.
 */
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Social;

sealed record Clan(string ClanId, string Name, string Description, int PrivacyLevel, DateTime CreatedAt, DateTime UpdatedAt, long MemberCount);
/// <summary>
/// MemberId is the id of the membership row; Promote expects the UserId.
/// </summary>
sealed record ClanMember(string MemberId, string UserId, string Username, int SelectedProfilePictureId, int Role, DateTime JoinedAt);
sealed record ClanInvite(string InviteId, string ClanId, string ClanName, string InviterUsername);
sealed record OwnClan(string ClanId, string Name, int Role, DateTime JoinedAt);

/// <summary>Clans. Every player is in one at most; members invite, leaders rule, and there is always a leader.</summary>
sealed class ClanBook(Database database, Inbox inbox)
{
    /// <summary>
    /// Roles are compared and sorted as numbers, so a higher number must mean a higher rank.
    /// </summary>
    const int Newcomer = 0, Leader = 2; // officers are in between
    const int LongestName = 32, LongestDescription = 500, HighestPrivacy = 2;
    const int MostMembers = 100, MostInvites = 100; // open invitations per member

    /// <summary>
    /// The clan's row is written first, then the founder joins as its leader. A founder who is
    /// already in a clan is refused by Join, inside the same write.
    /// </summary>
    public async Task<string> Found(string user, string? name, string? description, int privacy)
    {
        string clan = Secrets.NewId();
        var news = await database.Write(async change =>
        {
            string tidy = await FreeName(change, name, clan);
            await change.Run($"""
                INSERT INTO clans (id, name, name_key, description, privacy, created_at, updated_at)
                VALUES ({clan}, {tidy}, {AccountBook.Key(tidy)}, {Describe(description)}, {Privacy(privacy)}, {Moment.Now}, {Moment.Now})
                """);
            return await Join(change, clan, user, Leader);
        });
        // Founding also rejects the invitations the founder had left open, and these messages go
        // to their inviters.
        news.ForEach(inbox.Deliver);
        return clan;
    }

    // ---- invitations

    public Task<List<ClanInvite>> Invites(string user) => database.Read(change => change.All($"""
        SELECT i.id, clans.id, clans.name, users.name FROM clan_invites i JOIN clans ON clans.id = clan_id JOIN users ON users.id = inviter
        WHERE receiver = {user} ORDER BY clans.name
        """, row => new ClanInvite(row.GetString(0), row.GetString(1), row.GetString(2), row.GetString(3))));

    /// <summary>The players who have not answered an invitation to this clan yet, whichever member sent it.</summary>
    public Task<List<string>> Invited(string user, string clan) => database.Read(async change =>
    {
        // The role does not matter here; the call refuses players who are not in the clan.
        await RoleOf(change, Limits.Id(clan), user);
        return await change.All($"SELECT receiver FROM clan_invites WHERE clan_id = {clan}", row => row.GetString(0));
    });

    public async Task<string> Invite(string user, string receiver, string clan)
    {
        var (invite, message) = await database.Write(async change =>
        {
            await inbox.Mind(change, user, Limits.Id(receiver));
            await RoleOf(change, Limits.Id(clan), user);
            // The name is discarded: the call is there to refuse an id that belongs to nobody.
            _ = await FriendBook.NameOf(change, Limits.Id(receiver));
            if (await change.Text($"SELECT clan_id FROM clan_members WHERE user_id = {receiver}") is { } own)
                throw new Refused(409, own == clan ? "This player is already in your clan." : "This player is in another clan.");
            // Counts the invitations of this member to this clan: with 99 waiting one more passes,
            // with 100 it is refused.
            if (await change.Number($"SELECT count(*) FROM clan_invites WHERE clan_id = {clan} AND inviter = {user}") >= MostInvites)
                throw new Refused(409, "Too many invitations are waiting for an answer.");
            string id = Secrets.NewLongId();
            // No inserted row means that the insert met a conflict, which is reported as an
            // invitation that already exists.
            if (await change.Run($"""
                INSERT INTO clan_invites (id, clan_id, receiver, inviter) VALUES ({id}, {clan}, {receiver}, {user}) ON CONFLICT DO NOTHING
                """) == 0) throw new Refused(409, "This player is already invited.");
            return (id, await Tell(change, receiver, "invited", id, clan, inviter: user, other: user));
        });
        inbox.Deliver(message);
        return invite;
    }

    /// <summary>Only the invited player may answer.</summary>
    public async Task Answer(string user, string invite, bool accept) => (await database.Write(async change =>
    {
        // Deleting and reading in one statement checks the receiver and uses the invitation up, so
        // a second answer gets 404. It must happen before Join, which would otherwise find this
        // invitation among the open ones and report it as rejected.
        var asked = await change.First($"DELETE FROM clan_invites WHERE id = {Limits.Id(invite)} AND receiver = {user} RETURNING clan_id, inviter",
            row => new { Clan = row.GetString(0), Inviter = row.GetString(1) }) ?? throw new Refused(404, "This invitation no longer exists.");
        // Accepting may bring rejections for other clans along; declining starts with an empty
        // list. The answer to this invitation is added last in both cases.
        var news = accept ? await Join(change, asked.Clan, user, Newcomer) : [];
        news.Add(await Tell(change, asked.Inviter, accept ? "accepted" : "rejected", invite, asked.Clan, asked.Inviter, other: user));
        return news;
    })).ForEach(inbox.Deliver);

    /// <summary>
    /// The message goes to user, while other is the player it is about. Names are looked up now and
    /// stored in the message, so the clan and both players must still exist when this runs.
    /// </summary>
    static async Task<Message> Tell(Change change, string user, string op, string inviteId, string clanId, string inviter, string other) =>
        await Inbox.Put(change, user, "clan_update", new
        {
            op,
            inviteId,
            clanId,
            ClanName = await change.Text($"SELECT name FROM clans WHERE id = {clanId}"),
            InviterUsername = await FriendBook.NameOf(change, inviter),
            OtherUserId = other,
            OtherUsername = await FriendBook.NameOf(change, other),
        }, other);

    // ---- the clan

    public Task<OwnClan> Of(string user) => database.Read(async change => await change.First(
        $"SELECT clans.id, name, role, joined_at FROM clan_members JOIN clans ON clans.id = clan_id WHERE user_id = {user}",
        row => new OwnClan(row.GetString(0), row.GetString(1), row.GetInt32(2), row.GetTime(3))) ?? throw new Refused(404, "You are not in a clan."));

    /// <summary>
    /// The number of members is counted on each call and not stored with the clan.
    /// </summary>
    public Task<Clan> Show(string clan) => database.Read(async change => await change.First($"""
        SELECT id, name, description, privacy, created_at, updated_at, (SELECT count(*) FROM clan_members WHERE clan_id = clans.id)
        FROM clans WHERE id = {Limits.Id(clan)}
        """, row => new Clan(row.GetString(0), row.GetString(1), row.GetString(2), row.GetInt32(3), row.GetTime(4), row.GetTime(5), row.GetInt64(6)))
        ?? throw new Refused(404, "There is no such clan."));

    /// <summary>Values that are null stay unchanged.</summary>
    public Task Edit(string user, string clan, string? name, string? description, int? privacy) => database.Write(async change =>
    {
        // Also covers a clan that does not exist: nobody has a role in it, so RoleOf refuses.
        if (await RoleOf(change, Limits.Id(clan), user) < Leader) throw new Refused(403, "Only leaders change their clan.");
        if (name is not null)
        {
            // The clan itself is left out of the search for the name, so it may keep its name or
            // take another spelling with the same key.
            string tidy = await FreeName(change, name, clan);
            await change.Run($"UPDATE clans SET name = {tidy}, name_key = {AccountBook.Key(tidy)} WHERE id = {clan}");
        }
        if (description is not null) await change.Run($"UPDATE clans SET description = {Describe(description)} WHERE id = {clan}");
        if (privacy is not null) await change.Run($"UPDATE clans SET privacy = {Privacy(privacy.Value)} WHERE id = {clan}");
        // Runs even when all three values are null, so an empty edit still moves the time of the
        // last change.
        await change.Run($"UPDATE clans SET updated_at = {Moment.Now} WHERE id = {clan}");
    });

    /// <summary>
    /// Highest role first, then the longest membership: the same order in which Leave picks a new
    /// leader.
    /// </summary>
    public Task<List<ClanMember>> Members(string clan) => database.Read(change => change.All($"""
        SELECT m.id, user_id, name, picture, role, joined_at FROM clan_members m JOIN users ON users.id = user_id
        WHERE clan_id = {Limits.Id(clan)} ORDER BY role DESC, joined_at
        """, row => new ClanMember(row.GetString(0), row.GetString(1), row.GetString(2), row.GetInt32(3), row.GetInt32(4), row.GetTime(5))));

    /// <summary>Nobody can promote anybody above their own role, or change the role of somebody above them.</summary>
    public Task Promote(string user, string clan, string member, int role) => database.Write(async change =>
    {
        Limits.Between(role, Newcomer, Leader, "The role");
        await change.Run($"UPDATE clans SET updated_at = {Moment.Now} WHERE id = {Limits.Id(clan)}"); // locks the clan, or two leaders could demote each other
        // Both roles must be read after the update above, or they could be outdated by the time
        // they are compared. A player who is not in this clan is refused here, on either side.
        int own = await RoleOf(change, clan, user), now = await RoleOf(change, clan, Limits.Id(member));
        // Equal rank is enough. An officer with role 1 may raise a newcomer to 1 or lower another
        // officer to 0, but may neither grant 2 nor touch a leader. Newcomers may change nobody,
        // not even themselves.
        if (own == Newcomer || role > own || now > own) throw new Refused(403, "This is above your own role.");
        // The count includes the member who is about to be demoted: 1 means that no leader would
        // remain, while with 2 the demotion passes.
        if (now == Leader && role < Leader && await change.Number($"SELECT count(*) FROM clan_members WHERE clan_id = {clan} AND role = {Leader}") == 1)
            throw new Refused(409, "A clan needs a leader.");
        await change.Run($"UPDATE clan_members SET role = {role} WHERE clan_id = {clan} AND user_id = {member}");
    });

    /// <summary>
    /// If no leader is left, the highest in rank becomes leader; a clan without members is deleted. Nothing happens when the player has left already.
    /// </summary>
    public Task Leave(string user) => database.Write(async change =>
    {
        if (await change.Text($"SELECT clan_id FROM clan_members WHERE user_id = {user}") is not { } clan) return;
        await change.Run($"UPDATE clans SET updated_at = {Moment.Now} WHERE id = {clan}"); // locks the clan, or two leaders could leave at once
        await change.Run($"DELETE FROM clan_members WHERE user_id = {user}");
        // Needs no check whether a leader is left: one who remains sorts first and just gets the
        // same role again. If the only leader goes and roles 1, 1 and 0 remain, the officer who
        // joined earlier gets 2. No updated row means that the clan is empty.
        if (await change.Run($"""
            UPDATE clan_members SET role = {Leader}
            WHERE id = (SELECT id FROM clan_members WHERE clan_id = {clan} ORDER BY role DESC, joined_at LIMIT 1)
            """) > 0) return;
        // The clan goes last, so that no invitation is left pointing to a clan that is gone. The
        // invited players get no message.
        await change.Run($"DELETE FROM clan_invites WHERE clan_id = {clan}");
        await change.Run($"DELETE FROM clans WHERE id = {clan}");
    });

    /// <summary>
    /// Doubles as the check for membership. It reads a list because 0 is a real role: a missing row
    /// must not pass for a newcomer.
    /// </summary>
    static async Task<int> RoleOf(Change change, string clan, string user)
    {
        var roles = await change.All($"SELECT role FROM clan_members WHERE clan_id = {clan} AND user_id = {user}", row => row.GetInt32(0));
        return roles.Count == 1 ? roles[0] : throw new Refused(403, "Only clan members can do this.");
    }

    /// <returns>messages to those who invited the player to other clans, because these invitations are now rejected</returns>
    static async Task<List<Message>> Join(Change change, string clan, string user, int role)
    {
        // The newcomer is not counted yet, so a clan with 99 members takes one more and a clan
        // with 100 refuses.
        if (await change.Number($"SELECT count(*) FROM clan_members WHERE clan_id = {clan}") >= MostMembers) throw new Refused(409, "This clan is full.");
        // The refusal relies on a conflict with an existing row: the insert then changes nothing
        // and reports 0.
        if (await change.Run($"""
            INSERT INTO clan_members (id, clan_id, user_id, role, joined_at)
            VALUES ({Secrets.NewLongId()}, {clan}, {user}, {role}, {Moment.Now}) ON CONFLICT DO NOTHING
            """) == 0) throw new Refused(409, "You are already in a clan.");
        // A player in a clan can accept no other invitation, so the open ones are removed, and the
        // returned rows tell whom to inform.
        var left = await change.All($"DELETE FROM clan_invites WHERE receiver = {user} RETURNING id, clan_id, inviter",
            row => new { Id = row.GetString(0), Clan = row.GetString(1), Inviter = row.GetString(2) });
        var news = new List<Message>();
        foreach (var invite in left) news.Add(await Tell(change, invite.Inviter, "rejected", invite.Id, invite.Clan, invite.Inviter, other: user));
        return news;
    }

    /// <summary>
    /// Returns the tidied name, which callers must store together with its key, because the
    /// comparison uses the key. The id of the clan is excluded; for a clan being founded it matches
    /// no row yet.
    /// </summary>
    static async Task<string> FreeName(Change change, string? wish, string clan)
    {
        string name = Limits.Name(wish, LongestName) ?? throw new Refused(400, "A clan needs a name.");
        return await change.Text($"SELECT id FROM clans WHERE name_key = {AccountBook.Key(name)} AND id <> {clan}") is null
            ? name : throw new Refused(409, "This name is taken.");
    }

    /// <summary>
    /// Text for which Limits.Name returns null is stored as an empty description, so the column
    /// gets no null from here.
    /// </summary>
    static string Describe(string? text) => Limits.Name(text, LongestDescription) ?? "";
    static int Privacy(int level) => Limits.Between(level, 0, HighestPrivacy, "The privacy level");
}
