/*
 * Brings a database to the present schema, whether it is empty or holds data of an earlier
 * version. Create does this in one transaction: it takes a lock, creates missing tables and
 * indexes from All, and then adds the columns that older tables lack. HasColumn guards the ALTER
 * statements, so a later start finds nothing to add. The order matters, because the column checks
 * ask what the steps before them left behind. A new column for an existing table therefore belongs
 * both in All, for new databases, and in added, for old ones.
 */
using Kestrava.Server.Accounts;

namespace Kestrava.Server.Data;

/// <summary>The same tables for SQLite and PostgreSQL. Times are stored as text that sorts chronologically.</summary>
static class Tables
{
    const long Start = 7400; // lock for servers that start at the same time

    /// <summary>
    /// A failure in any step rolls back tables, columns and migrated amounts together, and the next
    /// start begins again from the old state. In PostgreSQL, Database.Write may also run the whole
    /// body again after a conflict.
    /// </summary>
    public static Task Create(Database database) => database.Write(async change =>
    {
        // Has to come first: in PostgreSQL a second server waits here until the first has
        // committed, and then finds the columns in place. Without it, both could see a column
        // missing and both try to add it.
        await change.TakeTurn(Start);
        // SQLite needs no clause, because its default collation already compares the bytes of the
        // text.
        string inOrder = database.IsEmbedded ? "" : "COLLATE \"C\""; // sort by code point, which the search for names relies on
        string bytes = database.IsEmbedded ? "blob" : "bytea";
        // Both placeholders are replaced wherever they stand in capitals, so All must not use
        // these words for anything else. Tables that exist are left as they are, even when their
        // columns differ, which is why the steps below are needed.
        await change.Run($"{new Change.Sql(All.Replace("IN_ORDER", inOrder).Replace("BYTES", bytes))}");
        await SeparateFreeMoney(change, database.IsEmbedded);
        // Asked before the loop, which adds this very column; afterwards the answer would always
        // be that it exists. The result is false for a new database, because All has just created
        // sessions with the column.
        bool toldOtherLogin = !await HasColumn(change, database.IsEmbedded, "sessions", "logged_in_at");
        // Entries are nullable or bring a default, because the rows already there need a value for
        // the new column. Names and types cannot be parameters, hence Sql.
        foreach (var (table, column, kind) in added)
            if (!await HasColumn(change, database.IsEmbedded, table, column))
                await change.Run($"ALTER TABLE {new Change.Sql(table)} ADD COLUMN {new Change.Sql(column)} {new Change.Sql(kind)}");
        // Waits until the loop is through, because presence.login may itself have been added
        // there.
        if (toldOtherLogin) await change.Run($"UPDATE presence SET login = ''");
    });

    /// <summary>Columns that databases of earlier versions lack.</summary>
    static readonly (string Table, string Column, string Kind)[] added =
    [
        ("users", "opening_cash", $"bigint NOT NULL DEFAULT {AccountBook.OpeningCash}"), ("notifications", "sender", "text"), ("presence", "login", "text"),
        ("sessions", "logged_in_at", "text NOT NULL DEFAULT ''"), ("stakes", "entry", "bigint NOT NULL DEFAULT 0"), ("stakes", "races_since", "text"),
    ];

    /// <summary>
    /// Looks into the database's own catalogue. A table that does not exist has no rows there, so
    /// the answer is false and not an error.
    /// </summary>
    static async Task<bool> HasColumn(Change change, bool isEmbedded, string table, string column)
    {
        var columns = new Change.Sql(isEmbedded
            ? $"pragma_table_info('{table}') WHERE name"
            : $"information_schema.columns WHERE table_name = '{table}' AND column_name");
        return await change.Number($"SELECT count(*) FROM {columns} = {column}") > 0;
    }

    /// <summary>Migrates databases of earlier versions: everything above an account's opening cash counts as earned.</summary>
    static async Task SeparateFreeMoney(Change change, bool isEmbedded)
    {
        // This one column stands for the whole migration, because its steps commit together.
        // Without the return, a later start would overwrite the free amounts with the balances of
        // that moment. New databases stop here too, since All creates the column.
        if (await HasColumn(change, isEmbedded, "users", "free_cash")) return;
        foreach (string currency in (string[])["cash", "gold", "gem"])
            await change.Run($"ALTER TABLE users ADD COLUMN {new Change.Sql($"free_{currency}")} bigint NOT NULL DEFAULT 0");
        // Gold and gems count in full, cash only beyond the opening amount. If OpeningCash were
        // 1000, a balance of 1500 would give 500, and one of 800 would give 0, not -200.
        await change.Run($"""
            UPDATE users SET free_gold = gold, free_gem = gem,
                free_cash = CASE WHEN cash > {AccountBook.OpeningCash} THEN cash - {AccountBook.OpeningCash} ELSE 0 END
            """);
        // Reached only together with the migration above, not on later starts.
        await change.Run($"DROP TABLE IF EXISTS deeds");
    }

    /// <summary>
    /// Statements run from top to bottom, so for PostgreSQL a table has to follow those it
    /// references, as listings follows cars. The constraints hold whatever the calling code does:
    /// cash, gold, gem and xp cannot fall below zero, a car has at most one listing, and a player
    /// is in at most one clan. Although email is UNIQUE, many accounts can lack one, because nulls
    /// do not collide.
    /// </summary>
    static string All => $"""
        CREATE TABLE IF NOT EXISTS users (
            id text PRIMARY KEY, name text NOT NULL, name_key text IN_ORDER NOT NULL UNIQUE, picture integer NOT NULL,
            email text UNIQUE, password text, is_funded integer NOT NULL,
            cash bigint NOT NULL CHECK (cash >= 0), gold bigint NOT NULL CHECK (gold >= 0),
            gem bigint NOT NULL CHECK (gem >= 0), xp bigint NOT NULL CHECK (xp >= 0),
            created_at text NOT NULL, last_login_at text NOT NULL,
            free_cash bigint NOT NULL DEFAULT 0, free_gold bigint NOT NULL DEFAULT 0, free_gem bigint NOT NULL DEFAULT 0,
            opening_cash bigint NOT NULL DEFAULT {AccountBook.OpeningCash});
        CREATE TABLE IF NOT EXISTS devices (hash text PRIMARY KEY, user_id text NOT NULL REFERENCES users);
        CREATE TABLE IF NOT EXISTS sessions (
            token_hash text PRIMARY KEY, user_id text NOT NULL REFERENCES users, expires_at text NOT NULL, logged_in_at text NOT NULL DEFAULT '');
        CREATE INDEX IF NOT EXISTS sessions_by_user ON sessions (user_id);

        CREATE TABLE IF NOT EXISTS wishes (
            player text NOT NULL REFERENCES users, key text NOT NULL, device text NOT NULL, answer text NOT NULL, done_at text NOT NULL,
            PRIMARY KEY (player, key));
        CREATE INDEX IF NOT EXISTS wishes_by_time ON wishes (player, done_at);
        CREATE TABLE IF NOT EXISTS claims (
            player text NOT NULL REFERENCES users, name text NOT NULL, note text NOT NULL, paid_at text NOT NULL, PRIMARY KEY (player, name));
        CREATE TABLE IF NOT EXISTS things (player text NOT NULL REFERENCES users, name text NOT NULL, count bigint NOT NULL, PRIMARY KEY (player, name));
        CREATE TABLE IF NOT EXISTS allowances (
            user_id text PRIMARY KEY REFERENCES users, told_at text NOT NULL,
            cash bigint NOT NULL, gold bigint NOT NULL, gem bigint NOT NULL, xp bigint NOT NULL);

        CREATE TABLE IF NOT EXISTS cars (
            id text PRIMARY KEY, owner text NOT NULL REFERENCES users, name text NOT NULL, data text NOT NULL, updated_at text NOT NULL, UNIQUE (owner, name));
        CREATE INDEX IF NOT EXISTS cars_by_name ON cars (name);
        CREATE TABLE IF NOT EXISTS sold_cars (owner text NOT NULL REFERENCES users, name text NOT NULL, PRIMARY KEY (owner, name));
        CREATE TABLE IF NOT EXISTS listings (
            id text PRIMARY KEY, car_id text NOT NULL UNIQUE REFERENCES cars, seller text NOT NULL REFERENCES users,
            price bigint NOT NULL CHECK (price > 0), created_at text NOT NULL);
        CREATE INDEX IF NOT EXISTS listings_by_time ON listings (created_at);
        CREATE INDEX IF NOT EXISTS listings_by_price ON listings (price);
        CREATE INDEX IF NOT EXISTS listings_by_seller ON listings (seller);
        CREATE TABLE IF NOT EXISTS deals (id text PRIMARY KEY, came_about integer NOT NULL);
        CREATE TABLE IF NOT EXISTS pots (id text PRIMARY KEY, winner text, opened_at text NOT NULL);
        CREATE INDEX IF NOT EXISTS pots_by_time ON pots (opened_at);
        CREATE INDEX IF NOT EXISTS pots_by_winner ON pots (winner, opened_at);
        CREATE TABLE IF NOT EXISTS stakes (
            pot text NOT NULL REFERENCES pots, player text NOT NULL REFERENCES users, cash bigint NOT NULL CHECK (cash >= 0), is_racing integer NOT NULL,
            entry bigint NOT NULL DEFAULT 0, races_since text, PRIMARY KEY (pot, player));
        CREATE INDEX IF NOT EXISTS stakes_by_player ON stakes (player);
        CREATE TABLE IF NOT EXISTS verdicts (
            pot text NOT NULL REFERENCES pots, player text NOT NULL REFERENCES users, winner text, said_at text NOT NULL, PRIMARY KEY (pot, player));
        CREATE TABLE IF NOT EXISTS rivals (
            pot text NOT NULL REFERENCES pots, player text NOT NULL REFERENCES users, ids text NOT NULL, PRIMARY KEY (pot, player));
        CREATE TABLE IF NOT EXISTS vinyls (
            id text PRIMARY KEY, hash text NOT NULL UNIQUE, owner text NOT NULL REFERENCES users, size bigint NOT NULL,
            png BYTES NOT NULL, uploaded_at text NOT NULL);
        CREATE INDEX IF NOT EXISTS vinyls_by_owner ON vinyls (owner, uploaded_at);
        CREATE INDEX IF NOT EXISTS vinyls_by_size ON vinyls (owner, size);

        CREATE TABLE IF NOT EXISTS notifications (
            id text PRIMARY KEY, user_id text NOT NULL REFERENCES users, type text NOT NULL, payload text NOT NULL, created_at text NOT NULL,
            sender text);
        CREATE INDEX IF NOT EXISTS notifications_by_user ON notifications (user_id, created_at);

        CREATE TABLE IF NOT EXISTS friends (user_id text NOT NULL REFERENCES users, friend_id text NOT NULL REFERENCES users, PRIMARY KEY (user_id, friend_id));
        CREATE TABLE IF NOT EXISTS friend_requests (
            id text PRIMARY KEY, sender text NOT NULL REFERENCES users, receiver text NOT NULL REFERENCES users, UNIQUE (sender, receiver));
        CREATE INDEX IF NOT EXISTS friend_requests_by_receiver ON friend_requests (receiver);
        CREATE TABLE IF NOT EXISTS presence (
            user_id text PRIMARY KEY REFERENCES users, channel text NOT NULL, machine text NOT NULL,
            room text, region text, is_private integer NOT NULL, entered_at text, seen_at text NOT NULL, login text);
        CREATE INDEX IF NOT EXISTS presence_by_room ON presence (room);
        CREATE TABLE IF NOT EXISTS journeys (
            one text NOT NULL REFERENCES users, other text NOT NULL REFERENCES users, traveller text NOT NULL, begun_at text NOT NULL,
            PRIMARY KEY (one, other));

        CREATE TABLE IF NOT EXISTS rooms (
            key text PRIMARY KEY, machine text NOT NULL, address text NOT NULL, version text, region text, told text, seen_at text NOT NULL);
        CREATE TABLE IF NOT EXISTS machines (address text PRIMARY KEY, seen_at text NOT NULL);

        CREATE TABLE IF NOT EXISTS clans (
            id text PRIMARY KEY, name text NOT NULL, name_key text NOT NULL UNIQUE, description text NOT NULL, privacy integer NOT NULL,
            created_at text NOT NULL, updated_at text NOT NULL);
        CREATE TABLE IF NOT EXISTS clan_members (
            id text PRIMARY KEY, clan_id text NOT NULL REFERENCES clans, user_id text NOT NULL UNIQUE REFERENCES users,
            role integer NOT NULL, joined_at text NOT NULL);
        CREATE INDEX IF NOT EXISTS clan_members_by_clan ON clan_members (clan_id);
        CREATE TABLE IF NOT EXISTS clan_invites (
            id text PRIMARY KEY, clan_id text NOT NULL REFERENCES clans, receiver text NOT NULL REFERENCES users, inviter text NOT NULL REFERENCES users,
            UNIQUE (clan_id, receiver));
        CREATE INDEX IF NOT EXISTS clan_invites_by_receiver ON clan_invites (receiver);

        CREATE TABLE IF NOT EXISTS secrets (name text PRIMARY KEY, value text NOT NULL);
        DROP TABLE IF EXISTS earnings;
        """;
}
