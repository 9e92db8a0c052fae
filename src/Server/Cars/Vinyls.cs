/*
 * Stores uploaded PNG pictures under the SHA-256 of their bytes and tells games which ones the
 * server has. Look answers by hash, Show returns the bytes by id, and Url builds the path that
 * goes with an id. Keep checks the header and the hash before it starts a write, then inserts the
 * picture and deletes the oldest ones until both storage limits hold again, all in that one write.
 */
using System.Buffers.Binary;
using System.Security.Cryptography;
using Kestrava.Server.Data;

namespace Kestrava.Server.Cars;

sealed record VinylQuestion(string? CarName, int VinylType, string? FileHash);
sealed record VinylAnswer(string? CarName, int VinylType, string? FileHash, bool Exists, string? VinylTextureId, string? VinylTextureUrl);

/// <summary>Pictures that players painted on their cars. Identical files are stored once for all players, and never change.</summary>
sealed class Vinyls(Database database)
{
    public const int LargestFile = 4 << 20;
    const int LargestSide = 2048; // pixels; games show no larger ones
    const long MostOfOnePlayer = 256 << 20, MostTogether = 10L << 30; // bytes; above these the oldest are deleted, of this player or of whoever stores most
    /// <summary>
    /// Ends after the table name so that a WHERE can follow; coalesce turns the null sum of no rows
    /// into 0.
    /// </summary>
    static readonly Change.Sql sum = new("SELECT CAST(coalesce(sum(size), 0) AS bigint) FROM vinyls");
    const int MostQuestions = 500;
    const int HeaderLength = 24, WidthAt = 16, HeightAt = 20;
    static ReadOnlySpan<byte> Signature => [0x89, (byte)'P', (byte)'N', (byte)'G', 13, 10, 26, 10, 0, 0, 0, 13, (byte)'I', (byte)'H', (byte)'D', (byte)'R'];

    public static string Url(string id) => $"/vinyls/{id}";

    public Task<byte[]> Show(string id) => database.Read(async change =>
        await change.First($"SELECT png FROM vinyls WHERE id = {Limits.Id(id)}", row => (byte[])row.GetValue(0))
        ?? throw new Refused(404, "There is no such picture."));

    /// <summary>Each answer repeats its question, so that the game can match them.</summary>
    public Task<List<VinylAnswer>> Look(VinylQuestion?[]? questions) => database.Read(async change =>
    {
        var answers = new List<VinylAnswer>();
        // A null list gives no answers, and questions after the 500th get none.
        foreach (var question in (questions ?? []).Take(MostQuestions))
        {
            var (car, type, hash) = question ?? throw new Refused(400, "This is no question.");
            string? id = await change.Text($"SELECT id FROM vinyls WHERE hash = {hash ?? ""}");
            answers.Add(new(car, type, hash, id is not null, id, id is null ? null : Url(id)));
        }
        return answers;
    });

    public async Task<string> Keep(string user, byte[] png, string? claimedHash)
    {
        CheckPicture(png);
        string hash = Convert.ToHexStringLower(SHA256.HashData(png));
        // Compared character by character, so the claim must be lowercase hex; a null one is
        // refused too.
        if (hash != claimedHash) throw new Refused(400, "This picture was damaged on its way.");
        database.AskForRoom();
        return await database.Write(async change =>
        {
            // For a file that is already stored nothing is inserted: the first uploader stays its
            // owner, and it counts towards that player's limit only.
            await change.Run($"""
                INSERT INTO vinyls (id, hash, owner, size, png, uploaded_at)
                VALUES ({Secrets.NewId()}, {hash}, {user}, {png.Length}, {png}, {Moment.Now}) ON CONFLICT (hash) DO NOTHING
                """);
            while (await change.Number($"{sum} WHERE owner = {user}") > MostOfOnePlayer) await DropOldest(change, user);
            // Sum and owner are read again for each deletion, as the player who stores most may
            // change on the way.
            while (await change.Number($"{sum}") > MostTogether)
                await DropOldest(change, (await change.Text($"SELECT owner FROM vinyls GROUP BY owner ORDER BY sum(size) DESC LIMIT 1"))!);
            // Read back by hash, since the id generated above is not stored when the file was
            // there before.
            return (await change.Text($"SELECT id FROM vinyls WHERE hash = {hash}"))!;
        });
    }

    static Task<int> DropOldest(Change change, string user) =>
        change.Run($"DELETE FROM vinyls WHERE id = (SELECT id FROM vinyls WHERE owner = {user} ORDER BY uploaded_at LIMIT 1)");

    /// <summary>Checks only the size that the header claims: games decode pictures with care.</summary>
    static void CheckPicture(ReadOnlySpan<byte> png)
    {
        if (png.Length > LargestFile) throw new Refused(413, "This picture is too large.");
        // The length comes first: the height takes four bytes from 20 on, so the reads below need
        // all 24.
        if (png.Length < HeaderLength || !png.StartsWith(Signature)) throw new Refused(400, "This is not a picture.");
        uint width = BinaryPrimitives.ReadUInt32BigEndian(png[WidthAt..]), height = BinaryPrimitives.ReadUInt32BigEndian(png[HeightAt..]);
        if (width is 0 or > LargestSide || height is 0 or > LargestSide) throw new Refused(413, "This picture is too large.");
    }
}
