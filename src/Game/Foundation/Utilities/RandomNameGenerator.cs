/*
 * Hashes the seed text and takes an adjective, a noun and a number of two digits from the hash.
 * GenerateFromSeed mixes the number of the attempt into the hash until a name is short enough; the
 * picture id comes straight from the unmixed hash.
 */
namespace Kestrava.Game.Foundation.Utilities;

/// <summary>Generates a player's first name and picture from a seed text. The same text always gives the same result.</summary>
public static class RandomNameGenerator
{
    public const int MaxGeneratedNameLength = 16, SeededProfilePictureCount = 100;
    const int SuffixMin = 10; // the smallest number of two digits
    const int MostAttempts = 512;

    /// <summary>
    /// Adding, removing or moving a word here or in Nouns gives existing seeds other names.
    /// </summary>
    static readonly string[] Adjectives =
    [
        "Arctic", "Blazing", "Bold", "Brave", "Cosmic", "Crimson", "Dark", "Diamond", "Fierce", "Ghost", "Golden", "Hollow", "Iron", "Lone", "Lunar",
        "Midnight", "Neon", "Obsidian", "Phantom", "Quantum", "Rapid", "Red", "Rogue", "Shadow", "Silent", "Silver", "Sly", "Solar", "Sonic", "Stealth",
        "Steel", "Stellar", "Swift", "Wild", "Wise",
    ];

    static readonly string[] Nouns =
    [
        "Ace", "Bear", "Cobra", "Dragon", "Eagle", "Falcon", "Fox", "Hawk", "Hornet", "Hunter", "Jaguar", "King", "Knight", "Leopard", "Lion", "Mantis",
        "Panther", "Phoenix", "Puma", "Racer", "Raven", "Reaper", "Serpent", "Shade", "Shark", "Specter", "Storm", "Tiger", "Titan", "Viper", "Wolf", "Wyvern",
    ];

    public static string GenerateFromSeed(string? seed)
    {
        uint hash = ComputeStableHash(seed);
        // Some pairs are too long: "ObsidianPhoenix10" has 17 characters, so the next attempt is
        // made.
        for (int attempt = 0; attempt < MostAttempts; attempt++)
            if (BuildNameFromHash(MixSeedAttempt(hash, attempt)) is { Length: <= MaxGeneratedNameLength } name) return name;
        // "ArcticAce10" keeps to the limit; the first words of both lists must stay short enough
        // for that.
        return $"{Adjectives[0]}{Nouns[0]}{SuffixMin}";
    }

    public static int GenerateSeededProfilePictureId(string? seed) => (int)(ComputeStableHash(seed) % SeededProfilePictureCount);

    /// <summary>FNV-1a over the characters.</summary>
    public static uint ComputeStableHash(string? seed)
    {
        // string.GetHashCode would not do, because it differs from one run of the program to the
        // next.
        uint hash = 0x811C9DC5;
        foreach (char character in seed ?? "") hash = (hash ^ character) * 16777619;
        return hash;
    }

    /// <summary>
    /// Attempt 0 leaves the hash unchanged.
    /// </summary>
    internal static uint MixSeedAttempt(uint baseHash, int attempt) => baseHash ^ (uint)attempt * 0x9E3779B1;

    internal static string BuildNameFromHash(uint hash)
    {
        // A hash of 1000 leaves 20 for the adjective and 28 for the noun, with 0 over for the
        // number: "RapidTitan10".
        var (rest, adjective) = Math.DivRem(hash, (uint)Adjectives.Length);
        var (number, noun) = Math.DivRem(rest, (uint)Nouns.Length);
        // The remainder is 0 to 89, so the number is 10 to 99.
        return $"{Adjectives[adjective]}{Nouns[noun]}{SuffixMin + number % (9 * SuffixMin)}";
    }
}
