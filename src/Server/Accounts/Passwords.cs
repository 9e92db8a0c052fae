/*
 * Turns passwords into salted PBKDF2 hashes and checks passwords against them. Hash and Fits both
 * hand their work to InTurn, which refuses a call when too many are inside, waits for a slot of
 * the semaphore and then computes on the thread pool. The counter and the semaphore are static, so
 * both kinds of work share one limit.
 */
using System.Security.Cryptography;

namespace Kestrava.Server.Accounts;

/// <summary>Stores passwords as slow, salted hashes. Only a few are computed at a time, so that a flood of logins cannot keep the CPU busy.</summary>
static class Passwords
{
    const int Rounds = 200_000; // 45 ms
    const int SaltBytes = 16, HashBytes = 32;
    const int MostWaiting = 50;

    /// <summary>
    /// Eight processors give two slots; below four, Max keeps one.
    /// </summary>
    static readonly SemaphoreSlim turn = new(Math.Max(1, Environment.ProcessorCount / 4));
    static int waiting;

    public static Task<string> Hash(string password)
    {
        byte[] salt = RandomNumberGenerator.GetBytes(SaltBytes);
        return InTurn(() => $"{Convert.ToHexString(salt)} {Convert.ToHexString(Reckon(password, salt))}");
    }

    public static Task<bool> Fits(string password, string kept) => InTurn(() =>
    {
        string[] parts = kept.Split(' ');
        return CryptographicOperations.FixedTimeEquals(Reckon(password, Convert.FromHexString(parts[0])), Convert.FromHexString(parts[1]));
    });

    static async Task<T> InTurn<T>(Func<T> work)
    {
        // Running calls count too, so the 51st at once is refused. Counting before comparing keeps
        // simultaneous callers from passing the limit together.
        if (Interlocked.Increment(ref waiting) > MostWaiting)
        {
            Interlocked.Decrement(ref waiting);
            throw new Refused(503, "Many players are logging in. Please try again in a moment.");
        }
        await turn.WaitAsync();
        try
        {
            return await Task.Run(work);
        }
        finally
        {
            turn.Release();
            Interlocked.Decrement(ref waiting);
        }
    }

    static byte[] Reckon(string password, byte[] salt) => Rfc2898DeriveBytes.Pbkdf2(password, salt, Rounds, HashAlgorithmName.SHA256, HashBytes);
}
